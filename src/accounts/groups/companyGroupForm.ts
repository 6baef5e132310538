import type { CompanyGroupRow } from '@/core/records/accounts';
import { defineForm } from '@/framework/form/defineForm';

/** The form of a group of companies: its code, name and description. */
export const CompanyGroupForm = defineForm<CompanyGroupRow>({
  code: 'Scf1701',
  title: 'Cari Grup Şirketi',
  template: ['scf1701', 'SHS'],
  api: 'scf_cari_grupsirket',
});

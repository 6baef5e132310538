import type { CompanyGroupRow } from '@/core/records/accounts';
import { defineForm } from '@/framework/form/defineForm';

export const CompanyGroupForm = defineForm<CompanyGroupRow>({
  code: 'Scf1701',
  title: 'Cari Grup Şirketi',
  template: ['scf1701', 'SHS'],
  api: 'scf_cari_grupsirket',
});

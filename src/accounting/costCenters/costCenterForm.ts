import type { CostCenter } from '@/core/records/accounting';
import { defineForm } from '@/framework/form/defineForm';

const AUTHORITY_GROUP = 3;

export const CostCenterForm = defineForm<CostCenter>({
  code: 'Muh1101',
  title: 'Masraf Merkezi Bilgileri',
  template: ['muh1101', 'SHS'],
  api: 'muh_masrafmerkezi',
  initialValues: form => ({ _key_sis_seviyekodu: form.defaults.authorityCode(AUTHORITY_GROUP) }),
  emptiedInCopy: ['kodu'],
});

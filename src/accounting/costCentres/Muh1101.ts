import { defineForm } from '@/framework/form/define';

/** Group of the authority codes for cost centres. */
const AUTHORITY = 3;

export const Muh1101 = defineForm({
  code: 'Muh1101',
  title: 'Masraf Merkezi Bilgileri',
  template: ['muh1101', 'SHS'],
  api: 'muh_masrafmerkezi',
  first: f => ({ _key_sis_seviyekodu: f.my.authority(AUTHORITY) }),
  clears: ['kodu'],
});

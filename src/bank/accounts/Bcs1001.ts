import { defineForm } from '@/framework/form/define';

/** Group of the authority codes for bank accounts. */
const AUTHORITY = 16;

export const Bcs1001 = defineForm({
  code: 'Bcs1001',
  lead: ['hesapadi'],
  title: 'Banka Hesabı',
  template: ['bcs1001', 'SHS'],
  api: 'bcs_bankahesabi',
  first: f => ({ _key_sis_seviyekodu: f.my.authority(AUTHORITY) }),
  // What is booked on an account is in its currency.
  look: f => ({ _key_sis_doviz: { lock: f.mode !== 'New' && !f.copy } }),
  clears: ['hesapkodu'],
});

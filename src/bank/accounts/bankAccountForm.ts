import type { BankAccount } from '@/core/records/bank';
import { defineForm } from '@/framework/form/defineForm';

const AUTHORITY_GROUP = 16;

export const BankAccountForm = defineForm<BankAccount>({
  code: 'Bcs1001',
  leadingFields: ['hesapadi'],
  title: 'Banka Hesabı',
  template: ['bcs1001', 'SHS'],
  api: 'bcs_bankahesabi',
  initialValues: form => ({ _key_sis_seviyekodu: form.defaults.authorityCode(AUTHORITY_GROUP) }),
  // The movements of a bank account are in its currency, so a stored one can't change it.
  fieldStates: form => ({ _key_sis_doviz: { locked: form.mode !== 'New' && !form.isCopy } }),
  emptiedInCopy: ['hesapkodu'],
});

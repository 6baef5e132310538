import type { FormCase } from '@/framework/form/testing';

export const cases: FormCase[] = [
  {
    form: 'Muh1001',
    does: 'a copy is a new account with a code of its own',
    mode: 'Copy',
    edits: { hesapkodu: '100.09' },
    body: { hesapkodu: '100.09', _key: undefined },
  },
  {
    form: 'Muh1001',
    does: 'no account without a code',
    mode: 'Copy',
    expectedMessage: 'Hesap Kodu alanlarını doldurunuz!',
  },
];

import type { FormCase } from '@/framework/form/testing';

export const cases: FormCase[] = [
  {
    form: 'Scf3001',
    does: 'requires a name, whatever the template says',
    mode: 'Modify',
    edits: { adi: '' },
    expectedMessage: 'Adı alanlarını doldurunuz!',
  },
  {
    form: 'Scf3001',
    does: 'copies without the key',
    mode: 'Copy',
    edits: { kasakartkodu: 'K09' },
    body: { kasakartkodu: 'K09', _key: undefined },
  },
  {
    form: 'Scf3001',
    does: 'doesn’t copy the code',
    mode: 'Copy',
    expectedMessage: 'Kasa Kart Kodu alanlarını doldurunuz!',
  },
];

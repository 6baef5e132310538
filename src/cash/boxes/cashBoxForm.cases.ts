import type { FormCase } from '@/framework/form/testing';

export const cases: FormCase[] = [
  {
    form: 'Scf3001',
    does: 'demands a name, whatever the template says',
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
    does: 'has another code than the box that it is a copy of',
    mode: 'Copy',
    expectedMessage: 'Kasa Kart Kodu alanlarını doldurunuz!',
  },
];

import type { FormCase } from '@/framework/form/testing';

export const cases: FormCase[] = [
  {
    form: 'Scf3101',
    does: 'a copy is a new slip without the numbers of the old one',
    mode: 'Copy',
    edits: { aciklama: 'Yeniden' },
    body: { _key: undefined, belgeno: '', aciklama: 'Yeniden' },
  },
];

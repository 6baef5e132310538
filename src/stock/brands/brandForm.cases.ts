/*
 * Describes checks of the brand form as data: a mode, the edits, and either the body or the
 * message to expect. The two copies belong together: the form empties `kod` in a copy, so only the
 * one that enters a new code gets through.
 */
import type { FormCase } from '@/framework/form/testing';

export const cases: FormCase[] = [
  {
    form: 'Scf2191',
    does: 'adds a brand',
    mode: 'New',
    edits: { kod: 'YENI', marka: 'Yeni' },
    body: { kod: 'YENI', marka: 'Yeni', _key: undefined },
  },
  {
    form: 'Scf2191',
    does: 'changes a brand',
    mode: 'Modify',
    edits: { marka: 'Başka' },
    body: { marka: 'Başka' },
  },
  {
    form: 'Scf2191',
    does: 'demands a name',
    mode: 'Modify',
    edits: { marka: '' },
    expectedMessage: 'Marka alanlarını doldurunuz!',
  },
  {
    form: 'Scf2191',
    does: 'copies without the key',
    mode: 'Copy',
    edits: { kod: 'KOPYA' },
    body: { kod: 'KOPYA', _key: undefined },
  },
  {
    form: 'Scf2191',
    does: 'leaves the code of its source behind, which would be refused',
    mode: 'Copy',
    edits: { marka: 'Kopya' },
    expectedMessage: 'Kod alanlarını doldurunuz!',
  },
];

/*
 * Lists one edit of an existing slip, with the body expected from saving it.
 */
import type { FormCase } from '@/framework/form/testing';

export const cases: FormCase[] = [
  {
    form: 'Scf1301',
    does: 'changes the number and leaves the lines alone',
    mode: 'Modify',
    edits: { belgeno: 'B-1' },
    body: { belgeno: 'B-1', m_kalemler: [], m_silinecek_kalemler: [] },
  },
];

/*
 * Each entry names a form and a mode, with optional parameters and edits, and states the message
 * or the body expected.
 */
import type { FormCase } from '@/framework/form/testing';

/**
 * For Scf2401 the body holds turu S when tipi is serinumarası and L without that parameter;
 * $secilen is expected to be undefined there.
 */
export const cases: FormCase[] = [
  { form: 'Scf2751', does: 'demands a material', mode: 'New', expectedMessage: 'Stok' },
  { form: 'Scf2751', does: 'wants a number of its own for a copy', mode: 'Copy', expectedMessage: 'Fiş No' },
  {
    form: 'Scf2401',
    does: 'adds a serial',
    mode: 'New',
    parameters: { tipi: 'serinumarası' },
    edits: { numarasi: 'YENI-1' },
    body: { turu: 'S', numarasi: 'YENI-1', $secilen: undefined },
  },
  { form: 'Scf2401', does: 'adds a lot', mode: 'New', edits: { numarasi: 'L-1' }, body: { turu: 'L' } },
  {
    form: 'Scf2401',
    does: 'changes nothing before a number is chosen',
    mode: 'New',
    parameters: { hizliSeriGuncelleme: true },
    expectedMessage: 'Seri No alanlarını doldurunuz!',
  },
];

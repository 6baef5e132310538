import { keyOf, type Row } from '@/core/keys';
import { chosenOf } from '../form/offered';

export const UNITS = ['_key_scf_kalem_birimleri', '_key_scf_stokkart_birimleri'];
export const CURRENCY = '_key_sis_doviz';
export const RATE = 'dovizkuru';

/** What a value means nothing without. */
const MEANING: Record<string, string[]> = {
  [RATE]: [CURRENCY],
  miktar: UNITS,
  birimfiyati: [...UNITS, CURRENCY],
};
/** In the order in which they are set: what stands before a value can change it. */
export const WHOLE = [...UNITS, CURRENCY, ...Object.keys(MEANING)];

export const meaningOf = (row: Row, name: string): unknown[] =>
  (MEANING[name] ?? []).map(field => keyOf(chosenOf(row[field])) ?? '');

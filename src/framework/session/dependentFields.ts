import { keyOf, type Row } from '@/core/keys';
import { selectedKey } from '@/framework/form/optionEntries';

export const UNITS = ['_key_scf_kalem_birimleri', '_key_scf_stokkart_birimleri'];
export const CURRENCY = '_key_sis_doviz';
export const RATE = 'dovizkuru';

/** What a value means nothing without. */
const DEPENDS_ON: Record<string, string[]> = {
  [RATE]: [CURRENCY],
  miktar: UNITS,
  birimfiyati: [...UNITS, CURRENCY],
};
/** In the order in which they are set: what stands before a value can change it. */
export const DEPENDENT_FIELDS = [...UNITS, CURRENCY, ...Object.keys(DEPENDS_ON)];

export const unitAndCurrencyOf = (row: Row, name: string): unknown[] =>
  (DEPENDS_ON[name] ?? []).map(field => keyOf(selectedKey(row[field])) ?? '');

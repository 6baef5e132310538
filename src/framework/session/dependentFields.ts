import { keyOf, type Row } from '@/core/keys';
import { selectedKey } from '@/framework/form/optionEntries';

export const UNITS = ['_key_scf_kalem_birimleri', '_key_scf_stokkart_birimleri'];
export const CURRENCY = '_key_sis_doviz';
export const RATE = 'dovizkuru';

/** A value means something only with these: a price with its unit and currency. */
const DEPENDS_ON: Record<string, string[]> = {
  [RATE]: [CURRENCY],
  miktar: UNITS,
  birimfiyati: [...UNITS, CURRENCY],
};
/** These fields in the order in which they have to be set: each can change those after it. */
export const DEPENDENT_FIELDS = [...UNITS, CURRENCY, ...Object.keys(DEPENDS_ON)];

/** Returns the keys of the unit and currency that a field's value depends on. Empty if it needs none. */
export const unitAndCurrencyOf = (row: Row, name: string): unknown[] =>
  (DEPENDS_ON[name] ?? []).map(field => keyOf(selectedKey(row[field])) ?? '');

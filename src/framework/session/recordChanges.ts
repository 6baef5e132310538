import { keyOf, type Row } from '@/core/keys';
import { isAmong, isSameValue } from '@/framework/sending/compare';
import type { SearchResult } from '@/framework/sending/sendOnce';

/** What a save changes in a stored record. */
export interface RecordChanges {
  fields: Row;
  /** Of each list the rows that are new or other, and how many there are if that has changed. */
  lists: Record<string, { rows: Row[]; count?: number }>;
}

const PRODUCT_AND_QUANTITY = /^(_key_kalemturu|_key_scf_stokkart|miktar)$/;
const PRICES = /^(birimfiyati|tutari?|indirim(\d|tutari))$/;

const pickFields = (line: Row, isWanted: (name: string) => boolean): Row =>
  Object.fromEntries(
    Object.entries(line).flatMap(([name, value]) => (isWanted(name) ? [[name, keyOf(value)]] : [])),
  );

/** By this one new record is told from another: what lines cost the server computes in its own way. */
export const productAndQuantity = (line: Row): Row =>
  pickFields(line, name => PRODUCT_AND_QUANTITY.test(name));
export const productQuantityAndPrices = (line: Row): Row =>
  pickFields(line, name => PRODUCT_AND_QUANTITY.test(name) || PRICES.test(name));

export function changesSince(opened: Row, { _key, ...current }: Row): RecordChanges {
  const lists: RecordChanges['lists'] = {};
  const fields: Row = {};
  for (const [name, value] of Object.entries(current)) {
    // What was deleted shows in how many there are.
    if (name.startsWith('m_silinecek')) continue;
    if (!Array.isArray(value)) {
      if (!isSameValue(value, opened[name])) fields[name] = keyOf(value) ?? '';
      continue;
    }
    const before: Row[] = opened[name] ?? [];
    const rows = value.filter(row => !isAmong(row, before));
    const count = value.length === before.length ? undefined : value.length;
    if (rows.length || count !== undefined) lists[name] = { rows, count };
  }
  return { fields, lists };
}

/**
 * Whether a change is in the stored record. If only some of it is, a colleague may have changed it too, and the user has to
 * tell.
 */
export function findChangesIn(stored: Row, { fields, lists }: RecordChanges): SearchResult {
  const parts = [
    ...Object.entries(fields).map(([name, value]) => isSameValue(stored[name], value)),
    ...Object.entries(lists).flatMap(([name, { rows, count }]) => {
      const there: Row[] = stored[name] ?? [];
      return [
        ...(count === undefined ? [] : [there.length === count]),
        ...rows.map(row => isAmong(row, there)),
      ];
    }),
  ];
  if (parts.length && parts.every(Boolean)) return { matches: [stored] };
  return parts.length && !parts.some(Boolean) ? { matches: [] } : { matches: [], candidates: [stored] };
}

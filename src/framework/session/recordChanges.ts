import { keyOf, type Row } from '@/core/keys';
import { isAmong, isSameValue } from '@/framework/sending/compare';
import type { SearchResult } from '@/framework/sending/sendOnce';

/** What a save changes in a stored record. Devices have stored its field names. */
export interface RecordChanges {
  fields: Row;
  /** For each table of lines: the rows that are new or changed, and their number if that has changed. */
  lists: Record<string, { rows: Row[]; count?: number }>;
}

const PRODUCT_AND_QUANTITY = /^(_key_kalemturu|_key_scf_stokkart|miktar)$/;
const PRICES = /^(birimfiyati|tutari?|indirim(\d|tutari))$/;

/** Returns the fields whose names pass the test, references as their keys. */
const pickFields = (line: Row, isWanted: (name: string) => boolean): Row =>
  Object.fromEntries(
    Object.entries(line).flatMap(([name, value]) => (isWanted(name) ? [[name, keyOf(value)]] : [])),
  );

/**
 * Returns what a new record's line is recognised by on the server. Prices are left out: the server computes them in its
 * own way.
 */
export const productAndQuantity = (line: Row): Row =>
  pickFields(line, name => PRODUCT_AND_QUANTITY.test(name));
/** Returns what a changed record's line is compared by. */
export const productQuantityAndPrices = (line: Row): Row =>
  pickFields(line, name => PRODUCT_AND_QUANTITY.test(name) || PRICES.test(name));

/**
 * Returns what has changed since `opened`: each field's new value (references as keys, "" if emptied), and for each
 * table the lines that are new or changed. Of removed lines only the table's new length is known. Fields missing in the
 * second record don't count, nor do other spellings of a value, such as 2.50 and "2.5", or 0 and "".
 */
export function changesSince(opened: Row, { _key, ...current }: Row): RecordChanges {
  const lists: RecordChanges['lists'] = {};
  const fields: Row = {};
  for (const [name, value] of Object.entries(current)) {
    // Lists of deleted rows: `count` shows those already.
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
 * Compares a stored record with changes that were sent without an answer. If it has all of them it is in `matches`;
 * with only some, or if nothing was changed, in `candidates`, as only the user can tell; with none in neither. Asks
 * neither server nor user.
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

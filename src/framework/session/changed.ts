import { keyOf, type Row } from '@/core/keys';
import type { Traces } from '../delivery/deliver';
import { isIn, same } from '../delivery/same';

/** What a save changes in a stored record. */
export interface Changed {
  fields: Row;
  /** Of each list the rows that are new or other, and how many there are if that has changed. */
  lists: Record<string, { rows: Row[]; count?: number }>;
}

const GOODS = /^(_key_kalemturu|_key_scf_stokkart|miktar)$/;
const PRICES = /^(birimfiyati|tutari?|indirim(\d|tutari))$/;

const part = (line: Row, isOf: (name: string) => boolean): Row =>
  Object.fromEntries(
    Object.entries(line).flatMap(([name, value]) => (isOf(name) ? [[name, keyOf(value)]] : [])),
  );

/** By this one new record is told from another: what lines cost the server computes in its own way. */
export const goodsOf = (line: Row): Row => part(line, name => GOODS.test(name));
export const pricedOf = (line: Row): Row => part(line, name => GOODS.test(name) || PRICES.test(name));

export function changedSince(opened: Row, { _key, ...now }: Row): Changed {
  const lists: Changed['lists'] = {};
  const fields: Row = {};
  for (const [name, value] of Object.entries(now)) {
    // What was deleted shows in how many there are.
    if (name.startsWith('m_silinecek')) continue;
    if (!Array.isArray(value)) {
      if (!same(value, opened[name])) fields[name] = keyOf(value) ?? '';
      continue;
    }
    const before: Row[] = opened[name] ?? [];
    const rows = value.filter(row => !isIn(row, before));
    const count = value.length === before.length ? undefined : value.length;
    if (rows.length || count !== undefined) lists[name] = { rows, count };
  }
  return { fields, lists };
}

/**
 * Whether a change is in the stored record. If only some of it is, a colleague may have changed it too, and the user has to
 * tell.
 */
export function tracesOfChange(now: Row, { fields, lists }: Changed): Traces {
  const parts = [
    ...Object.entries(fields).map(([name, value]) => same(now[name], value)),
    ...Object.entries(lists).flatMap(([name, { rows, count }]) => {
      const there: Row[] = now[name] ?? [];
      return [...(count === undefined ? [] : [there.length === count]), ...rows.map(row => isIn(row, there))];
    }),
  ];
  if (parts.length && parts.every(Boolean)) return { own: [now] };
  return parts.length && !parts.some(Boolean) ? { own: [] } : { own: [], like: [now] };
}

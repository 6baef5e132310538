import { isYes } from '@/core/flags';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { formatNumber, integerPart, toBigOrZero } from '@/core/numbers';
import type { OpenOrder } from '@/core/records/restaurant';
import { formatWithSymbol } from '@/restaurant/shared/amounts';
import { type CoverCharge, type Hall, PERSON_NUMBERS, type Row, type Table } from '@/restaurant/shared/types';

/** Returns a copy of the table as a free one, without its order. Cancels nothing on the server. */
export const withoutOrder = (table: Table): Table => ({
  ...table,
  status: 'passive',
  odenmezStatus: 'passive',
  order: undefined,
});

/**
 * Returns copies of the fetched halls for the board: each table gets the key and name of its hall, and no order. Open
 * orders are fetched later.
 */
export const createBoardHalls = (halls: Hall[]): Hall[] =>
  halls.map(hall => ({
    ...hall,
    __masalar: hall.__masalar.map(table =>
      withoutOrder({ ...table, _key_rst_salon: hall._key, salonadi: hall.salonadi }),
    ),
  }));

/** Returns whether an order is as it was. Fields that the new one lacks are ignored. */
const isSameOrder = (a: Row | undefined, b: Row | undefined): boolean =>
  a === b ||
  (!!a && !!b && Object.keys(b).every(name => a[name] === b[name] || String(a[name]) === String(b[name])));

/**
 * Returns a hall with just these open orders: all its other tables are free. Unchanged tables, and an unchanged hall,
 * stay the same objects, so that they aren't drawn again. `emptied`: key of a table that was just cancelled or moved;
 * it is free even if `orders` still has its order.
 */
export function withOrders(hall: Hall, orders: readonly OpenOrder[], emptied?: Key): Hall {
  const byTable = new Map(orders.map(order => [keyText(order._key_rst_masa), order]));
  let changed = false;
  const __masalar = hall.__masalar.map(table => {
    const order = sameKey(table._key, emptied) ? undefined : byTable.get(keyText(table._key));
    if (isSameOrder(table.order, order)) return table;
    changed = true;
    return order ? withOrder(table, order) : withoutOrder(table);
  });
  return changed || !hall.hasLoadedOrders ? { ...hall, __masalar, hasLoadedOrders: true } : hall;
}

/**
 * Returns a copy of the table with this open order, in place of another one; `odenmezStatus` says whether nobody pays
 * for it. Sends nothing.
 */
export const withOrder = (table: Table, order: OpenOrder): Table => ({
  ...table,
  status: 'active',
  odenmezStatus: hasKey(order._key_rst_odenmez) ? 'active' : 'passive',
  order,
});

/** Returns the lines on a person's bill, all of them if `person` is 0. */
export const linesOfPerson = <L extends { kisino: string }>(
  lines: readonly L[],
  person: number,
): readonly L[] => (person ? lines.filter(line => Number(line.kisino) === person) : lines);

/** Returns whether this person's bill was printed. False without an order. */
export const isBillPrinted = (order: OpenOrder | undefined, person: number | string): boolean =>
  isYes(order?.[`hesapalindi${person}`]);

/**
 * Returns the persons at a table who have ordered something, and whether each one's bill was printed. [] without an
 * order.
 */
export const billsOfPersons = (order: OpenOrder | undefined): { person: number; isPrinted: boolean }[] =>
  PERSON_NUMBERS.flatMap(person => {
    const mark = order?.[`hesapalindi${person}`];
    return mark ? [{ person, isPrinted: isBillPrinted(order, person) }] : [];
  });

/**
 * Returns whose order it is: the account, the unpaid account or the hotel room that it is charged to. "" if none is
 * entered.
 */
export const customerName = (order: OpenOrder): string =>
  order.cariunvan || order.odenmezadsoyad || String(order.odano ?? '');

/** Returns whose order it is and what is left to pay, for questions: "Ali Demir · ₺ 385,00". */
export const describeBill = (order: OpenOrder): string =>
  [customerName(order), formatWithSymbol(order.siparistutari)].filter(Boolean).join(' · ');

/** Returns whether two states of a table show the same order with the same amounts. */
export const isSameBill = (a: OpenOrder | undefined, b: OpenOrder | undefined): boolean =>
  sameKey(a?._key, b?._key) &&
  toBigOrZero(a?.siparistutari).eq(toBigOrZero(b?.siparistutari)) &&
  toBigOrZero(a?.onodemetutari).eq(toBigOrZero(b?.onodemetutari));

/** Returns what was paid in advance, as a positive amount: "50.00". */
export const advanceAmount = (order: OpenOrder): string => toBigOrZero(order.onodemetutari).abs().toFixed(2);

/**
 * Returns the cover (kind, amount and name) that is charged with the first order of each new table in this hall.
 * Undefined if the hall charges none by itself; then a waiter can still add one.
 */
export const automaticCover = (hall: Hall): CoverCharge | undefined =>
  isYes(hall.kuverotomatikuygula)
    ? {
        kuvercinsi: hall.kuvercinsi,
        kuvermiktari: hall.kuverdefaultdeger,
        kuveraciklama: hall.kuveraciklama,
      }
    : undefined;

/**
 * Returns what a cover comes to for this table: "120,00". `kind` K: `typed` for each guest, S: `typed` once, Y: `typed`
 * percent of what the table has still to pay. Decimals of `typed` are cut off, because the server takes whole amounts.
 */
export const formatCoverTotal = (kind: string, typed: string, table: Table): string => {
  const each = integerPart(typed);
  const { kisisayisi = 1, siparistutari = 0 } = table.order ?? {};
  if (kind === 'K') return formatNumber(each.times(toBigOrZero(kisisayisi)), 2);
  return formatNumber(kind === 'Y' ? toBigOrZero(siparistutari).times(each).div(100) : each, 2);
};

import { isYes } from '@/core/flags';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { formatNumber, integerPart, toBigOrZero } from '@/core/numbers';
import type { OpenOrder } from '@/core/records/restaurant';
import { formatWithSymbol } from '@/restaurant/shared/amounts';
import { type CoverCharge, type Hall, PERSON_NUMBERS, type Row, type Table } from '@/restaurant/shared/types';

export const withoutOrder = (table: Table): Table => ({
  ...table,
  status: 'passive',
  odenmezStatus: 'passive',
  order: undefined,
});

/** The menu's halls as the board keeps them: every table knows its hall, and none has an order yet. */
export const createBoardHalls = (halls: Hall[]): Hall[] =>
  halls.map(hall => ({
    ...hall,
    __masalar: hall.__masalar.map(table =>
      withoutOrder({ ...table, _key_rst_salon: hall._key, salonadi: hall.salonadi }),
    ),
  }));

const isSameOrder = (a: Row | undefined, b: Row | undefined): boolean =>
  a === b ||
  (!!a && !!b && Object.keys(b).every(name => a[name] === b[name] || String(a[name]) === String(b[name])));

/**
 * A hall with the orders that are open there now. A table whose order is as it was stays the same object, so that its
 * card isn't drawn again. `emptied`: the table that was just cancelled or moved away.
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

export const withOrder = (table: Table, order: OpenOrder): Table => ({
  ...table,
  status: 'active',
  odenmezStatus: hasKey(order._key_rst_odenmez) ? 'active' : 'passive',
  order,
});

export const isBillPrinted = (order: OpenOrder | undefined, person: number | string): boolean =>
  isYes(order?.[`hesapalindi${person}`]);

/** One mark for each person who has ordered: whether the bill was taken. */
export const billsOfPersons = (order: OpenOrder | undefined): { person: number; isPrinted: boolean }[] =>
  PERSON_NUMBERS.flatMap(person => {
    const mark = order?.[`hesapalindi${person}`];
    return mark ? [{ person, isPrinted: isBillPrinted(order, person) }] : [];
  });

/** Whose table it is, as far as somebody said so. */
export const customerName = (order: OpenOrder): string =>
  order.cariunvan || order.odenmezadsoyad || String(order.odano ?? '');

/** The same with its sum: for questions about a bill that the waiter doesn't look at, or that nobody pays. */
export const describeBill = (order: OpenOrder): string =>
  [customerName(order), formatWithSymbol(order.siparistutari)].filter(Boolean).join(' · ');

/** Whether a question about one order names the sums of the other. */
export const isSameBill = (a: OpenOrder | undefined, b: OpenOrder | undefined): boolean =>
  sameKey(a?._key, b?._key) &&
  toBigOrZero(a?.siparistutari).eq(toBigOrZero(b?.siparistutari)) &&
  toBigOrZero(a?.onodemetutari).eq(toBigOrZero(b?.onodemetutari));

/** The server books money that came in advance as negative. */
export const advanceAmount = (order: OpenOrder): string => toBigOrZero(order.onodemetutari).abs().toFixed(2);

/** What a hall charges for every new table. */
export const automaticCover = (hall: Hall): CoverCharge | undefined =>
  isYes(hall.kuverotomatikuygula)
    ? {
        kuvercinsi: hall.kuvercinsi,
        kuvermiktari: hall.kuverdefaultdeger,
        kuveraciklama: hall.kuveraciklama,
      }
    : undefined;

/** The cover charge as it will be sent: the server takes whole amounts. */
export const formatCoverTotal = (kind: string, typed: string, table: Table): string => {
  const each = integerPart(typed);
  const { kisisayisi = 1, siparistutari = 0 } = table.order ?? {};
  if (kind === 'K') return formatNumber(each.times(toBigOrZero(kisisayisi)), 2);
  return formatNumber(kind === 'Y' ? toBigOrZero(siparistutari).times(each).div(100) : each, 2);
};

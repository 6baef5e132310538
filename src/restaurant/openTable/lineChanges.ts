import { hasKey, type Key, keyText } from '@/core/keys';
import { Big, divideOrZero, toBigOrZero } from '@/core/numbers';
import type { OpenOrder, TableOrderLine } from '@/core/records/restaurant';
import { amountBeforeDiscount, discountAmount, isTreat, totalAmount } from '@/restaurant/shared/amounts';
import type { Row } from '@/restaurant/shared/types';

/**
 * Returns the number of the course that the kitchen is called for next, for the whole table: the lowest that a dish
 * has, above the last one that was called. Undefined if there is none.
 */
export function nextCourse(
  order: Pick<OpenOrder, 'sonyazdirilanmars'> | undefined,
  lines: readonly Pick<TableOrderLine, 'kalemturu' | 'mars'>[],
): number | undefined {
  const last = Number(String(order?.sonyazdirilanmars ?? '') || -1);
  const courses = lines.filter(line => line.kalemturu === 'S').map(line => Number(line.mars) || 0);
  const after = courses.filter(course => course > last);
  return after.length ? Math.min(...after) : undefined;
}

/**
 * Returns what a whole line costs in its own currency, with VAT and after its discount: "12.50". "0.00" for a treat;
 * the unit price if the line has no amount. Only money paid in advance is in the main currency.
 */
export function amountInLineCurrency(line: TableOrderLine): string {
  const { tutari, birimfiyati, dovizkuru, onodemebilgi } = line;
  if (isTreat(line)) return '0.00';
  const value = toBigOrZero(tutari).eq(0) ? toBigOrZero(birimfiyati) : toBigOrZero(tutari);
  const rate = toBigOrZero(dovizkuru).eq(0) || hasKey(onodemebilgi) ? new Big(1) : toBigOrZero(dovizkuru);
  return value.div(rate).toFixed(2);
}

interface LineReturn {
  deletes: boolean;
  quantity: string;
  reason: string;
  _key_rst_salon: Key;
  printFromMobile: boolean;
  printerClient: Key;
}

/**
 * Returns the arguments with which the server takes a line off a table. `quantity`: how much of a dish, as a positive
 * number; "0" counts as 1. Discounts, covers and advance payments go as a whole, without a reason, and so do dishes if
 * `deletes` is true.
 */
export function returnArguments(
  line: TableOrderLine,
  { deletes, quantity, reason, ...print }: LineReturn,
): Row {
  const own = { _key: line._key, fromMobile: true };
  const printed = { ...own, ...print };
  if (line.kalemturu === 'O') return printed;
  if (line.kalemturu !== 'S') return own;
  if (deletes) return { ...own, _direksil: true };
  const count = toBigOrZero(quantity).eq(0) ? new Big(1) : toBigOrZero(quantity);
  const iptalmiktari = Number(toBigOrZero(line.miktar).lt(0) ? count.times(-1) : count);
  return { ...printed, iptalmiktari, iptalnedeni: reason };
}

/**
 * Returns the discount in percent, up to 10 decimals, that leaves this amount to pay in place of the present discount:
 * 10 to leave "90" of 100. Money paid in advance isn't discounted. Undefined if nothing was ordered, or if `rest` is
 * more than there is to pay.
 */
export function discountRateToLeave(rest: string, lines: readonly TableOrderLine[]): number | undefined {
  const all = lines.filter(line => line.kalemturu !== 'İ');
  const ordered = totalAmount(all.filter(line => line.kalemturu !== 'O'));
  const off = totalAmount(all).minus(toBigOrZero(rest));
  return ordered.gt(0) && off.gte(0) ? Number(divideOrZero(off.times(100), ordered).toFixed(10)) : undefined;
}

/**
 * Returns a copy of the line with another price for a portion, in the line's currency, and another discount in percent.
 * Its amount follows: for the whole line, after the discount and with VAT, in the main currency.
 */
export function withNewPrice(
  stored: TableOrderLine,
  birimfiyati: string,
  indirimorani: string,
): TableOrderLine {
  const line = { ...stored, birimfiyati, indirimorani };
  const base = amountBeforeDiscount({ ...line, dovizkuru: line.dovizkuru || 1 });
  const discount = discountAmount(base, indirimorani);
  return { ...line, tutari: base.minus(discount).toFixed(2) };
}

const STEPS = [0, 1, 2, 3, 4, 5];

/** Returns a line as the server takes it when it is moved. `now`: time for the kitchen's steps that have none. */
export const lineToMove = (line: Row, now: string): Row => ({
  ...line,
  _key_rst_siparisnotu: Array.isArray(line._key_rst_siparisnotu) ? line._key_rst_siparisnotu : [],
  ...Object.fromEntries(STEPS.map(step => [`surec${step}zamani`, line[`surec${step}zamani`] || now])),
});

/** Returns whether a line is part of another one, such as a dish of a set menu. */
export const belongsToAnotherLine = (line: TableOrderLine): boolean =>
  keyText(line._key_rst_siparis_kalemi_bagli) !== '';

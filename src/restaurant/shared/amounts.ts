import { data } from '@/core/data';
import { type Key, keyNumber } from '@/core/keys';
import { Big, decimalsToShow, formatNumber, integerPart, sumField, toBigOrZero } from '@/core/numbers';
import { zxcommon } from '@/core/zxcommon';
import type { Row } from './types';

/** Formats an amount with two decimals, "2 260,00". It is never broken over two lines. "0,00" for none. */
export const formatMoney = (value: unknown): string =>
  formatNumber(toBigOrZero(value), 2).replace(/ /g, '\u00a0');

/** Returns the key of the main currency as a number, as the restaurant's calls want it. */
export const mainCurrencyKey = (): Key => keyNumber(data.anadovizkey);

/** Formats an amount of the main currency with its name: "385,00 TL". */
export const formatWithCurrency = (value: unknown): string => `${formatMoney(value)} ${data.anadovizadi}`;

/** Formats an amount of the main currency with its symbol, where there is little room: "₺ 385,00". */
export const formatWithSymbol = (value: unknown): string =>
  `${zxcommon.getDovizSymbol(data.anadovizadi)} ${formatMoney(value)}`;

/** Formats a quantity without needless decimals: "2", "0,5". */
export const formatCount = (value: unknown): string => formatNumber(toBigOrZero(value).toFixed());

/** Returns how many decimals of a quantity are shown: two, or more if it was weighed, such as three for "1.254". */
export const quantityDecimals = (quantity: unknown): number => decimalsToShow(quantity, 10, 2)!;

/** Formats a quantity that stands beside a price: "2,00", "1,254". */
export const formatQuantity = (value: unknown): string => formatNumber(value, quantityDecimals(value));

/**
 * Returns how much "one more" or "one less" of a line is: "1" if its quantity is a whole number, else all of it,
 * because it was weighed.
 */
export function quantityOfOne(count: unknown): string {
  const all = toBigOrZero(count).abs();
  return all.eq(integerPart(all)) ? '1' : all.toFixed();
}

/** Returns the total of the lines' amounts, in the main currency. 0 without lines. */
export const totalAmount = (lines: readonly { tutari?: unknown }[] = []): Big => sumField(lines, 'tutari');

interface TaxedPrice {
  kdv?: unknown;
  /** H: the price is without VAT, which is added to it. */
  kdvdurumu?: unknown;
}
/**
 * Returns whether a price of a dish includes VAT: `taxStateOfPrice(dish, 'fiyat3')`. H: without VAT, D: with VAT, "" if
 * unknown.
 */
export const taxStateOfPrice = (row: Row, price: string): 'H' | 'D' | '' =>
  row[price.replace('fiyat', 'kdvdurumu')] ?? '';

/** Returns one of the prices of a dish or line: `listPrice(dish, 'fiyat3')`. 0 if it has none. */
export const listPrice = (row: Row, price: string): Big => toBigOrZero(row[price]);

/** Returns what a guest pays for a price: with VAT, which is added if the price doesn't include it. */
export const priceWithTax = (price: unknown, { kdv, kdvdurumu }: TaxedPrice): Big =>
  toBigOrZero(price).times(kdvdurumu === 'H' ? toBigOrZero(kdv).div(100).plus(1) : 1);

/** Returns the size of a portion: 1 for a usual one, 0.5 for half of it. 1 for what isn't a dish. */
export function portionFactor(porsiyon: unknown): Big {
  const portion = toBigOrZero(porsiyon);
  return portion.eq(0) ? new Big(1) : portion;
}

interface DishPriceFields extends TaxedPrice {
  birimfiyati: unknown;
  porsiyon?: unknown;
}
/** Returns what one portion costs with VAT, in the line's currency, before discounts. */
export const portionPrice = (line: DishPriceFields): Big =>
  priceWithTax(line.birimfiyati, line).times(portionFactor(line.porsiyon));

interface CostFields extends DishPriceFields {
  miktar: unknown;
  dovizkuru: unknown;
}
/** Returns what a line costs with VAT in the main currency, before its discount. */
export const amountBeforeDiscount = (line: CostFields): Big =>
  portionPrice(line).times(toBigOrZero(line.miktar)).times(toBigOrZero(line.dovizkuru)).round(2);

/** Returns what a discount in percent takes off an amount, rounded to two decimals. */
export const discountAmount = (sum: unknown, percent: unknown): Big =>
  toBigOrZero(sum).times(toBigOrZero(percent)).div(100).round(2);

/** Returns whether a line is given away: its discount is 100 percent. */
export const isTreat = (line: { indirimorani: string }): boolean => toBigOrZero(line.indirimorani).eq(100);

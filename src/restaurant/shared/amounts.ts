import { data } from '@/core/data';
import { type Key, keyNumber } from '@/core/keys';
import { Big, decimalsToShow, formatNumber, integerPart, sumField, toBigOrZero } from '@/core/numbers';
import { zxcommon } from '@/core/zxcommon';
import type { Row } from './types';

/** On one line: broken behind the 2, "2 260,00" would be read as another amount. */
export const formatMoney = (value: unknown): string =>
  formatNumber(toBigOrZero(value), 2).replace(/ /g, '\u00a0');

/** The server wants it as a number in all that a restaurant sends. */
export const mainCurrencyKey = (): Key => keyNumber(data.anadovizkey);

/** Bills are in the company's main currency, whatever that is called: "385,00 TL". */
export const formatWithCurrency = (value: unknown): string => `${formatMoney(value)} ${data.anadovizadi}`;

/** The same where there is little room: "₺ 385,00". */
export const formatWithSymbol = (value: unknown): string =>
  `${zxcommon.getDovizSymbol(data.anadovizadi)} ${formatMoney(value)}`;

/** A quantity without needless decimals: "2", not "2,00". */
export const formatCount = (value: unknown): string => formatNumber(toBigOrZero(value).toFixed());

/** Two, and more where the scales have told more: 1,254 kg of meat are no 1,25. */
export const quantityDecimals = (quantity: unknown): number => decimalsToShow(quantity, 10, 2)!;

/** A quantity beside its price: "2,00", "1,254". */
export const formatQuantity = (value: unknown): string => formatNumber(value, quantityDecimals(value));

/** What "one" of a line is: of what was counted a piece, of what was weighed all of it. */
export function quantityOfOne(count: unknown): string {
  const all = toBigOrZero(count).abs();
  return all.eq(integerPart(all)) ? '1' : all.toFixed();
}

export const totalAmount = (lines: readonly { tutari?: unknown }[] = []): Big => sumField(lines, 'tutari');

interface TaxedPrice {
  kdv?: unknown;
  /** H: the price list has the tax on top. */
  kdvdurumu?: unknown;
}
/** The same of one kind of price, "fiyat3". */
export const taxStateOfPrice = (row: Row, price: string): 'H' | 'D' | '' =>
  row[price.replace('fiyat', 'kdvdurumu')] ?? '';

/** Returns one of the prices of a dish or line: `listPrice(dish, 'fiyat3')`. 0 if it has none. */
export const listPrice = (row: Row, price: string): Big => toBigOrZero(row[price]);

/** What a guest pays for a price: its tax is his, also where the price list has it on top. */
export const priceWithTax = (price: unknown, { kdv, kdvdurumu }: TaxedPrice): Big =>
  toBigOrZero(price).times(kdvdurumu === 'H' ? toBigOrZero(kdv).div(100).plus(1) : 1);

/** How much of a dish one portion is. What is no dish has none. */
export function portionFactor(porsiyon: unknown): Big {
  const portion = toBigOrZero(porsiyon);
  return portion.eq(0) ? new Big(1) : portion;
}

interface DishPriceFields extends TaxedPrice {
  birimfiyati: unknown;
  porsiyon?: unknown;
}
/** What one of a dish costs, as large as it was ordered. */
export const portionPrice = (line: DishPriceFields): Big =>
  priceWithTax(line.birimfiyati, line).times(portionFactor(line.porsiyon));

interface CostFields extends DishPriceFields {
  miktar: unknown;
  dovizkuru: unknown;
}
/** What a dish costs in the main currency, before discounts. */
export const amountBeforeDiscount = (line: CostFields): Big =>
  portionPrice(line).times(toBigOrZero(line.miktar)).times(toBigOrZero(line.dovizkuru)).round(2);

/** What a discount in percent takes off a sum. */
export const discountAmount = (sum: unknown, percent: unknown): Big =>
  toBigOrZero(sum).times(toBigOrZero(percent)).div(100).round(2);

/** Whether a dish is given away: it stands on the bill and costs nothing. */
export const isTreat = (line: { indirimorani: string }): boolean => toBigOrZero(line.indirimorani).eq(100);

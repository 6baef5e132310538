import { type CurrencyRateRow, data } from '@/core/data';
import { type Key, sameKey } from '@/core/keys';
import { Big, toBig } from '@/core/numbers';
import { priceDecimals } from '@/core/parameters';
import type { BarcodeResult, PriceCardRow, PriceNumber, ProductRow, ProductUnit } from '@/core/records/stock';

/** One of a unit's ten prices. `state` says whether VAT is in it: D it is, H it isn't. */
export interface Price {
  value: string | undefined;
  state: 'H' | 'D' | undefined;
  currency: string;
}

/** What a code led to, with the prices of the unit that it names. */
export interface Item {
  key: Key;
  barcode: string;
  code: string;
  name: string;
  unit: string;
  /** Counted in the card's main unit, not in boxes of it. */
  isMain: boolean;
  vat: string;
  price(list: PriceNumber): Price;
}

/** A barcode names one unit of its card: a box costs what a box costs. */
export function itemOfBarcode(hit: BarcodeResult): Item {
  const card = hit.stokkart!;
  const units: Partial<ProductUnit>[] = card.m_birimler ?? [];
  const [main = {}] = units;
  const unit = units.find(one => sameKey(one._key, hit._key_secilibirim)) ?? main;
  const names = hit.birimcomboinit ?? [];
  return {
    key: card._key,
    barcode: hit.barkod ?? '',
    code: card.stokkartkodu,
    name: card.aciklama,
    unit: names.find(([key]) => sameKey(key, unit._key))?.[1] ?? '',
    isMain: unit === main,
    vat: card.kdvsatis,
    price: n => ({
      value: unit[`fiyat${n}`],
      state: unit[`kdvdurumu${n}`],
      currency: unit[`_key_sis_doviz${n}`]?.adi ?? '',
    }),
  };
}

export const itemOfRow = (row: ProductRow): Item => ({
  key: row._key,
  barcode: row.barkodu ?? '',
  code: row.stokkartkodu,
  name: row.aciklama,
  unit: row.birimadi ?? '',
  isMain: true,
  vat: row.kdvsatis,
  price: n => ({ value: row[`fiyat${n}`], state: row[`kdvdurumu${n}`], currency: row[`doviz${n}`] ?? '' }),
});

/** A campaign's price of one item. */
export type Campaign = Partial<PriceCardRow>;

export interface Amount {
  /** With and without VAT. */
  gross: Big;
  net: Big;
  currency: string;
  /** Those of the price as the list has it: with or without its tax it has no more. */
  decimals: number;
}

const part = (percent: unknown): Big => (toBig(percent) ?? new Big(0)).div(100);

/** A price on both sides of the tax. One whose state isn't known is shown as it is kept. */
function amountOf(value: Big, state: Price['state'], vat: string, currency: string): Amount {
  const tax = part(vat).plus(1);
  return {
    gross: state === 'H' ? value.times(tax) : value,
    net: state === 'D' ? value.div(tax) : value,
    currency,
    decimals: priceDecimals(value),
  };
}

export function amountIn(item: Item, list: PriceNumber): Amount | undefined {
  const { value, state, currency } = item.price(list);
  const price = toBig(value);
  return price && amountOf(price, state, item.vat, currency);
}

/** What the campaign makes of the list price; nothing when it says no price. One of its own is that of the main unit. */
export function reduced(
  { isMain, vat }: Item,
  price: Amount,
  card: Campaign | undefined,
): Amount | undefined {
  if (!card) return undefined;
  const raised = card.fiyatartieksi === '+';
  const change = part(card.fiyatyuzde)
    .times(raised ? 1 : -1)
    .plus(1);
  if (String(card.fiyatturu) === '2')
    return { ...price, gross: price.gross.times(change), net: price.net.times(change) };
  if (String(card.fiyatturu) !== '1' || !isMain) return undefined;
  const own = raised ? toBig(card.birimfiyat)?.times(change) : toBig(card.birimfiyatindirimli);
  return own && amountOf(own, card.kdv === 'H' ? 'H' : 'D', vat, card.doviz || price.currency);
}

export type RateField = 'kur1' | 'kur2' | 'kur3' | 'kur4';
/** What it costs in the company's own currency; nothing when its rate isn't known. */
export function inMainCurrency(
  { gross, currency }: Amount,
  rates: readonly CurrencyRateRow[],
  column: RateField,
): Big | undefined {
  const rate =
    !currency || currency === data.anadovizadi
      ? new Big(1)
      : toBig(rates.find(row => row.adi === currency)?.[column]);
  return rate?.gt(0) ? gross.times(rate) : undefined;
}

import { data } from '@/core/data';
import { type Row, sameKey } from '@/core/keys';
import { Big, toBig } from '@/core/numbers';
import { priceDecimals } from '@/core/parameters';

/** One of a unit's ten prices. `state` says whether VAT is in it: D it is, H it isn't. */
export interface Price {
  value: unknown;
  state: unknown;
  currency: string;
}

/** What a code led to, with the prices of the unit that it names. */
export interface Item {
  key: unknown;
  barcode: string;
  code: string;
  name: string;
  unit: string;
  /** Counted in the card's main unit, not in boxes of it. */
  isMain: boolean;
  vat: unknown;
  price(list: number): Price;
}

/** A barcode names one unit of its card: a box costs what a box costs. */
export function itemOfBarcode(hit: Row): Item {
  const { stokkart: card } = hit;
  const units: Row[] = card.m_birimler ?? [];
  const [main = {}] = units;
  const unit = units.find(one => sameKey(one._key, hit._key_secilibirim)) ?? main;
  const names: [unknown, string][] = hit.birimcomboinit ?? [];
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

export const itemOfRow = (row: Row): Item => ({
  key: row._key,
  barcode: row.barkodu ?? '',
  code: row.stokkartkodu,
  name: row.aciklama,
  unit: row.birimadi ?? '',
  isMain: true,
  vat: row.kdvsatis,
  price: n => ({ value: row[`fiyat${n}`], state: row[`kdvdurumu${n}`], currency: row[`doviz${n}`] ?? '' }),
});

/** A campaign's price of one item: a price of its own (1), or so many percent more or less (2). */
export interface Campaign {
  fiyatturu: unknown;
  fiyatartieksi?: unknown;
  fiyatyuzde?: unknown;
  birimfiyat?: unknown;
  birimfiyatindirimli?: unknown;
  /** H: without VAT. */
  kdv?: unknown;
  doviz?: string;
}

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
function amountOf(value: Big, state: unknown, vat: unknown, currency: string): Amount {
  const tax = part(vat).plus(1);
  return {
    gross: state === 'H' ? value.times(tax) : value,
    net: state === 'D' ? value.div(tax) : value,
    currency,
    decimals: priceDecimals(value),
  };
}

export function amountIn(item: Item, list: number): Amount | undefined {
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

/** What it costs in the company's own currency; nothing when its rate isn't known. */
export function inMainCurrency({ gross, currency }: Amount, rates: Row[], column: string): Big | undefined {
  const rate =
    !currency || currency === data.anadovizadi
      ? new Big(1)
      : toBig(rates.find(row => row.adi === currency)?.[column]);
  return rate?.gt(0) ? gross.times(rate) : undefined;
}

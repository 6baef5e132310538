import { type CurrencyRateRow, data } from '@/core/data';
import { type Key, sameKey } from '@/core/keys';
import { Big, toBig } from '@/core/numbers';
import { priceDecimals } from '@/core/parameters';
import type { BarcodeResult, PriceCardRow, PriceNumber, ProductRow, ProductUnit } from '@/core/records/stock';

/** One of a unit's ten prices. `state` says whether VAT is in it: D it is, H it isn't. */
export interface ListPrice {
  value: string | undefined;
  vatState: 'H' | 'D' | undefined;
  currency: string;
}

/** What a code led to, with the prices of the unit that it names. */
export interface PricedProduct {
  key: Key;
  barcode: string;
  code: string;
  name: string;
  unit: string;
  /** Counted in the card's main unit, not in boxes of it. */
  isMainUnit: boolean;
  vatRate: string;
  price(list: PriceNumber): ListPrice;
}

/** A barcode names one unit of its card: a box costs what a box costs. */
export function productOfBarcode(barcodeResult: BarcodeResult): PricedProduct {
  const card = barcodeResult.stokkart!;
  const units: Partial<ProductUnit>[] = card.m_birimler ?? [];
  const [main = {}] = units;
  const unit = units.find(one => sameKey(one._key, barcodeResult._key_secilibirim)) ?? main;
  const unitNames = barcodeResult.birimcomboinit ?? [];
  return {
    key: card._key,
    barcode: barcodeResult.barkod ?? '',
    code: card.stokkartkodu,
    name: card.aciklama,
    unit: unitNames.find(([key]) => sameKey(key, unit._key))?.[1] ?? '',
    isMainUnit: unit === main,
    vatRate: card.kdvsatis,
    price: n => ({
      value: unit[`fiyat${n}`],
      vatState: unit[`kdvdurumu${n}`],
      currency: unit[`_key_sis_doviz${n}`]?.adi ?? '',
    }),
  };
}

export const productOfRow = (row: ProductRow): PricedProduct => ({
  key: row._key,
  barcode: row.barkodu ?? '',
  code: row.stokkartkodu,
  name: row.aciklama,
  unit: row.birimadi ?? '',
  isMainUnit: true,
  vatRate: row.kdvsatis,
  price: n => ({ value: row[`fiyat${n}`], vatState: row[`kdvdurumu${n}`], currency: row[`doviz${n}`] ?? '' }),
});

/** A campaign's price of one item. */
export type CampaignPrice = Partial<PriceCardRow>;

export interface ShownPrice {
  /** With and without VAT. */
  withVat: Big;
  withoutVat: Big;
  currency: string;
  /** Those of the price as the list has it: with or without its tax it has no more. */
  decimals: number;
}

const fractionOf = (percent: unknown): Big => (toBig(percent) ?? new Big(0)).div(100);

/** A price on both sides of the tax. One whose state isn't known is shown as it is kept. */
function createShownPrice(
  value: Big,
  vatState: ListPrice['vatState'],
  vatRate: string,
  currency: string,
): ShownPrice {
  const vatFactor = fractionOf(vatRate).plus(1);
  return {
    withVat: vatState === 'H' ? value.times(vatFactor) : value,
    withoutVat: vatState === 'D' ? value.div(vatFactor) : value,
    currency,
    decimals: priceDecimals(value),
  };
}

export function priceInList(product: PricedProduct, list: PriceNumber): ShownPrice | undefined {
  const { value, vatState, currency } = product.price(list);
  const price = toBig(value);
  return price && createShownPrice(price, vatState, product.vatRate, currency);
}

/** What the campaign makes of the list price; nothing when it says no price. One of its own is that of the main unit. */
export function applyCampaign(
  { isMainUnit, vatRate }: PricedProduct,
  price: ShownPrice,
  campaign: CampaignPrice | undefined,
): ShownPrice | undefined {
  if (!campaign) return undefined;
  const isIncrease = campaign.fiyatartieksi === '+';
  const factor = fractionOf(campaign.fiyatyuzde)
    .times(isIncrease ? 1 : -1)
    .plus(1);
  if (String(campaign.fiyatturu) === '2')
    return { ...price, withVat: price.withVat.times(factor), withoutVat: price.withoutVat.times(factor) };
  if (String(campaign.fiyatturu) !== '1' || !isMainUnit) return undefined;
  const campaignPrice = isIncrease
    ? toBig(campaign.birimfiyat)?.times(factor)
    : toBig(campaign.birimfiyatindirimli);
  return (
    campaignPrice &&
    createShownPrice(
      campaignPrice,
      campaign.kdv === 'H' ? 'H' : 'D',
      vatRate,
      campaign.doviz || price.currency,
    )
  );
}

export type RateField = 'kur1' | 'kur2' | 'kur3' | 'kur4';
/** What it costs in the company's own currency; nothing when its rate isn't known. */
export function convertToMainCurrency(
  { withVat, currency }: ShownPrice,
  rates: readonly CurrencyRateRow[],
  rateField: RateField,
): Big | undefined {
  const rate =
    !currency || currency === data.anadovizadi
      ? new Big(1)
      : toBig(rates.find(row => row.adi === currency)?.[rateField]);
  return rate?.gt(0) ? withVat.times(rate) : undefined;
}

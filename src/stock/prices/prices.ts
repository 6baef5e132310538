import { type CurrencyRateRow, data } from '@/core/data';
import { type Key, sameKey } from '@/core/keys';
import { Big, toBig } from '@/core/numbers';
import { priceDecimals } from '@/core/parameters';
import type { BarcodeResult, PriceCardRow, PriceNumber, ProductRow, ProductUnit } from '@/core/records/stock';
import { parseWeight } from '@/framework/barcode/weightBarcodes';

/** One of a unit's ten prices, as it is stored. */
export interface ListPrice {
  value: string | undefined;
  /** Whether `value` includes the VAT. D: it does, H: it doesn't. */
  vatState: 'H' | 'D' | undefined;
  currency: string;
}

/** A product with the prices of one unit. */
export interface PricedProduct {
  key: Key;
  barcode: string;
  code: string;
  name: string;
  unit: string;
  /** How much of the unit the scanned scales label stands for, such as "1.25". Undefined for all other codes. */
  weight?: string;
  /** The unit is the product's main one, not a box of it. */
  isMainUnit: boolean;
  /** VAT rate in percent. */
  vatRate: string;
  /** Returns the price with this number, as it is stored. */
  price(list: PriceNumber): ListPrice;
}

/**
 * Returns the product with the prices of the unit that the scanned code stands for: a box has the price of a box. Those
 * of the main unit if the code names none. `barcodeResult`: the server's answer to the code.
 */
export function productOfBarcode(code: string, barcodeResult: BarcodeResult): PricedProduct {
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
    weight: parseWeight(code, barcodeResult),
    isMainUnit: unit === main,
    vatRate: card.kdvsatis,
    price: n => ({
      value: unit[`fiyat${n}`],
      vatState: unit[`kdvdurumu${n}`],
      currency: unit[`_key_sis_doviz${n}`]?.adi ?? '',
    }),
  };
}

/** Returns the product of a list's row, with the prices of its main unit. */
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

/** A campaign's price for one product. */
export type CampaignPrice = Partial<PriceCardRow>;

/** A price as it is shown, with VAT and without. */
export interface ShownPrice {
  withVat: Big;
  withoutVat: Big;
  currency: string;
  /** Decimals that the stored price has. The computed one is shown with no more. */
  decimals: number;
}

/** Returns a percentage as a number: 0.2 for "20". 0 if it is empty. */
const fractionOf = (percent: unknown): Big => (toBig(percent) ?? new Big(0)).div(100);

/**
 * Returns a stored price with VAT and without, both in its own currency and not rounded. `vatRate`: in percent. If
 * `vatState` isn't known, both are the stored price.
 */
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

/** Returns one of the product's ten prices. Undefined if it has none. */
export function priceInList(product: PricedProduct, list: PriceNumber): ShownPrice | undefined {
  const { value, vatState, currency } = product.price(list);
  const price = toBig(value);
  return price && createShownPrice(price, vatState, product.vatRate, currency);
}

/**
 * Returns the price that a campaign makes of this one: a percentage more or less, or a price of its own, which only
 * holds for the main unit. Undefined without a campaign, or if it has no price for this unit: the caller then shows the
 * list price.
 */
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
/**
 * Returns the price with VAT in the company's main currency, not rounded; unchanged if it is in that currency already.
 * Undefined if `rates` has no rate for its currency. `rateField`: 'kur1' is the buying rate, 'kur2' the selling rate,
 * 'kur3' and 'kur4' those for banknotes.
 */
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

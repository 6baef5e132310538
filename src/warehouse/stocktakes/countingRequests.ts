import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { Big, toBig, toBigOrZero } from '@/core/numbers';
import type { BarcodeResult, ProductRow, ScannedVariant, VariantFeatures } from '@/core/records/stock';
import type { ScanLogEntry, ScanLogText } from '@/framework/barcode/scanQueue';
import type { SelectedQuantity } from '@/framework/list/types';

/** What a request adds to a stocktake. Stored in drafts, so its fields keep their names. */
export type CountedItem = VariantFeatures & {
  /** The stocktake. */
  _key_scf_sayimfisi: Key;
  /** The quantity to add. */
  sayimmiktari: string | number;
  /** The product. Missing for serials and lots, as the server finds out which product they belong to. */
  _key_scf_stokkart?: Key;
  _key_scf_stokkart_birimleri?: Key;
  /** Key of the company's own barcode definition by which the code was read; "B" for an ordinary barcode. */
  turu?: string;
  /** The same key; "" for an ordinary barcode. */
  karebarkod?: string;
  /** The variants among which the quantity is divided. */
  m_varyantlar?: ScannedVariant[];
  /** Only for serials and lots: one serial, one lot, or all serials from `serino1` to `serino2`. */
  islemturu?: 'SERI' | 'LOT' | 'SERIARALIK';
  serino1?: string;
  serino2?: string;
};

/** A row of the product list that the user has picked, with its quantity or those of its variants. */
export type PickedProduct = ProductRow & SelectedQuantity & { m_varyantlar?: ScannedVariant[] };

interface RequestBase {
  method: string;
  /** What the scan log shows once the server has carried out the call. */
  said?: ScanLogText;
  /** What the stocktake held of the product, serial or lot before the call was sent. */
  was?: string;
}
/** A call that adds something to the stocktake. Stored in drafts, so its fields keep their names. */
export interface AddingRequest extends RequestBase {
  args: { kart: CountedItem };
  reads?: undefined;
}
/** A call that looks up a barcode. Stored in drafts, so its fields keep their names. */
interface LookupRequest extends RequestBase {
  args: { kart?: undefined; [more: string]: unknown };
  /** The call only reads, so it can be repeated. */
  reads: true;
}
/** A call to the server that a scanned code needs. */
export type CountingRequest = AddingRequest | LookupRequest;

/** A scanned product whose quantity the user still has to confirm. Stored in drafts, so its fields keep their names. */
export interface ProductToConfirm {
  id: number;
  code: string;
  reading: BarcodeResult;
  /** The quantity, in `unit`. */
  amount: string;
  /** Undefined: the unit that the barcode stands for. */
  unit?: Key;
  /** Key of the company's own barcode definition by which the code was read; "" for an ordinary barcode. */
  definition: string;
  /** What one scan of the code counts, in its unit, if that isn't 1. */
  perLabel?: string;
}

/**
 * Returns the keys of a line's product and unit as one text: "17/3". A stocktake has one line for each such pair.
 * Without a product the text begins with "/".
 */
export const productUnitId = (
  line: Pick<CountedItem, '_key_scf_stokkart' | '_key_scf_stokkart_birimleri'>,
): string =>
  [line._key_scf_stokkart, line._key_scf_stokkart_birimleri].map(key => keyText(keyOf(key))).join('/');

/**
 * Returns how much a request adds to the stocktake's line of a product and unit, in that unit; negative for a
 * correction downwards. `name` is the line's `productUnitId`. Undefined for requests that count a serial or lot, or
 * only read.
 */
export function additionOf({ args: { kart } }: CountingRequest): { name: string; quantity: Big } | undefined {
  const quantity = toBig(kart?.sayimmiktari);
  if (!kart || !quantity || !hasKey(kart._key_scf_stokkart)) return undefined;
  return { name: productUnitId(kart), quantity };
}

/** Returns a quantity as plain text: "12" for "12.0000000000", "" if there is none or it isn't a number. */
export const withoutTrailingZeros = (quantity: unknown): string => toBig(quantity)?.toFixed() ?? '';

/** Multiplies two numbers and returns the result as text. What isn't a number counts as 0. */
export const multiply = (a: unknown, b: unknown): string => toBigOrZero(a).times(toBigOrZero(b)).toFixed();

/** A variant has up to nine properties, such as colour and size. */
const PROPERTY_NUMBERS = [1, 2, 3, 4, 5, 6, 7, 8, 9] as const;
/** Returns the keys of a variant's properties, without those that it doesn't have. */
const propertyKeysOf = (variant: VariantFeatures): Key[] =>
  PROPERTY_NUMBERS.flatMap(no => variant[`_key_scf_stokkart_ozellik${no}`] ?? []).filter(hasKey);
/** Returns the names of a variant's properties as one text: "Kırmızı - M". "" if it has none. */
const variantNameOf = (variant: VariantFeatures): string =>
  PROPERTY_NUMBERS.map(no => variant[`aciklama${no}`])
    .filter(Boolean)
    .join(' - ');

/** Returns the variants that a barcode stands for, each with its quantity: "Kırmızı - M (2)". [] if it names none. */
export const describeScannedVariants = ({ varyantbilgi = [] }: BarcodeResult): string[] =>
  varyantbilgi.map(variant => `${variantNameOf(variant)} (${withoutTrailingZeros(variant.miktar)})`);

/**
 * Returns the fields with which a request says in which stocktake which product is counted, in which unit, and by which
 * barcode definition; "" for an ordinary barcode. The quantity is still missing.
 */
const createLineFields = (
  stocktakeKey: Key,
  product: { _key: Key },
  unitKey: Key | undefined,
  definition: string,
) => ({
  _key_scf_sayimfisi: stocktakeKey,
  _key_scf_stokkart: product._key,
  _key_scf_stokkart_birimleri: unitKey,
  turu: definition || 'B',
  karebarkod: definition,
});

/**
 * Returns the request that counts a serial (`kind` 'SERI'), a lot ('LOT'), or all serials from `number` to `lastNumber`
 * ('SERIARALIK'). The server finds out which product they belong to. Without a `quantity` 1 is counted.
 */
export const createNumberRequest = (
  stocktakeKey: Key,
  kind: 'SERI' | 'LOT' | 'SERIARALIK',
  number: string,
  { lastNumber = '', quantity }: { lastNumber?: string; quantity?: string } = {},
): AddingRequest => ({
  method: 'scf_sayimfisi_kalemi_serilot_ekle',
  args: {
    kart: {
      _key_scf_sayimfisi: stocktakeKey,
      islemturu: kind,
      serino1: number,
      serino2: lastNumber,
      sayimmiktari: quantity ?? 1,
    },
  },
});

/**
 * Returns copies of requests that count one thing together, with a text for the scan log. The text appears when the
 * last of them is done, and its quantity can be corrected there. `requests` mustn't be empty.
 */
export const withLogText = (requests: AddingRequest[], logText: ScanLogText): AddingRequest[] =>
  requests.with(-1, { ...requests.at(-1)!, said: { ...logText, of: requests } });

/** Returns the name of one of the scanned product's units. Undefined if it isn't known. */
export const unitNameOf = ({ birimcomboinit }: BarcodeResult, unit: Key | undefined): string | undefined =>
  birimcomboinit?.find(([key]) => sameKey(key, unit))?.[1];

/**
 * Returns the requests that count a scanned product with its quantity: one for each variant that the barcode stands
 * for, with the variant's own quantity times `amount`; else one for the product. If the code names a serial or lot,
 * too, the request for that comes first: if the server refuses it, the product isn't counted either.
 */
export function requestsToCount(
  stocktakeKey: Key,
  { reading, amount, definition, perLabel, unit = reading._key_secilibirim }: Omit<ProductToConfirm, 'id'>,
): AddingRequest[] {
  const product = reading.stokkart!;
  const logText = {
    name: product.aciklama,
    unit: unitNameOf(reading, unit),
    perLabel,
  };
  const lineFields = createLineFields(stocktakeKey, product, unit, definition);
  const variants = reading.varyantbilgi ?? [];
  if (variants.length)
    return variants.flatMap(variant => {
      const quantity = multiply(variant.miktar, amount);
      const properties = propertyKeysOf(variant).map((key, at) => [
        `_key_scf_stokkart_ozellik${at + 1}`,
        key,
      ]);
      const request: AddingRequest = {
        method: 'scf_sayimfisi_kalemi_varyant_ekle',
        args: {
          kart: {
            ...lineFields,
            sayimmiktari: Number(quantity),
            m_varyantlar: variants,
            ...Object.fromEntries(properties),
          },
        },
      };
      return withLogText([request], { ...logText, amount: quantity, detail: variantNameOf(variant) });
    });
  const request: AddingRequest = {
    method: 'scf_sayimfisi_kalemi_ekle',
    args: { kart: { ...lineFields, sayimmiktari: amount, m_varyantlar: [] } },
  };
  const productText = { ...logText, amount: withoutTrailingZeros(amount), detail: product.stokkartkodu };
  if (!definition || !['S', 'L'].includes(reading.takip ?? '')) return withLogText([request], productText);
  const number = reading.numarasi ?? '';
  const numberText = { ...productText, detail: number };
  if (reading.takip === 'S')
    return [createNumberRequest(stocktakeKey, 'SERI', number), { ...request, said: numberText }];
  const lotRequest = createNumberRequest(stocktakeKey, 'LOT', number, { quantity: amount });
  return withLogText([lotRequest, request], numberText);
}

/**
 * Returns the request that counts a product picked in the product list, with the quantity and unit entered there, or
 * else the sum of its variants in the main unit. Undefined if it has neither.
 */
export function createRequestForPicked(stocktakeKey: Key, row: PickedProduct): AddingRequest | undefined {
  const variants = row.m_varyantlar ?? [];
  const enteredQuantity = toBig(row.selectedMiktar);
  const ownQuantity = enteredQuantity && !enteredQuantity.eq(0) ? enteredQuantity : undefined;
  if (!ownQuantity && !variants.length) return undefined;
  const quantity =
    ownQuantity ?? variants.reduce((sum, variant) => sum.plus(toBigOrZero(variant.miktar)), new Big(0));
  const unitKey = ownQuantity ? row.selectedBirim : row.anabirimkey;
  const logText = {
    name: row.aciklama,
    amount: quantity.toFixed(),
    unit: row.birim_listesi?.find(([key]) => sameKey(key, unitKey))?.[1] ?? row.anabirimadi,
    detail: row.stokkartkodu,
  };
  const request: AddingRequest = {
    method: 'scf_sayimfisi_kalemi_ekle',
    args: {
      kart: {
        ...createLineFields(stocktakeKey, row, unitKey, ''),
        sayimmiktari: variants.length ? Number(quantity) : quantity.toFixed(),
        m_varyantlar: variants,
      },
    },
    said: logText,
  };
  // With several variants the quantity can't be corrected in the log, as it wouldn't be clear whose it is.
  return variants.length ? request : withLogText([request], logText)[0];
}

/**
 * Returns the requests that change the quantity of something counted before to `newQuantity`. As the server only adds,
 * they add the difference: -2 to make 5 a 3. [] if there is none. The log entry then gets the new quantity.
 */
export function requestsToCorrect(
  { id, of, ...logText }: ScanLogEntry,
  newQuantity: string,
): AddingRequest[] {
  const difference = toBigOrZero(newQuantity).minus(toBigOrZero(logText.amount)).toFixed();
  if (difference === '0') return [];
  const requests = (of as AddingRequest[]).map(({ method, args }): AddingRequest => {
    const { kart } = args;
    const sayimmiktari = typeof kart.sayimmiktari === 'number' ? Number(difference) : difference;
    return { method, args: { kart: { ...kart, sayimmiktari } } };
  });
  return requests.with(-1, { ...requests.at(-1)!, said: { ...logText, amount: newQuantity, of } });
}

import { sameKey } from '@/core/keys';
import { Big } from '@/core/numbers';
import type { BarcodeResult, ProductUnitBarcode } from '@/core/records/stock';

/** Finds the barcode of the chosen unit that the scanned code contains, in an answer of `scf_barkod_okut`. */
export const findBarcodeOfUnit = (
  code: string,
  { stokkart, _key_secilibirim }: BarcodeResult,
): ProductUnitBarcode | undefined =>
  stokkart?.m_birimler
    ?.find(one => sameKey(one._key, _key_secilibirim))
    ?.m_barkodlar?.findLast(one => one.barkod && code.includes(one.barkod));

/**
 * Returns the weight in the code of a scales label, such as "1.25"; it stands behind the product's digits.
 * `lookupResult`: the server's answer to the code, which the caller has asked for. Undefined for all other codes.
 */
export function parseWeight(code: string, lookupResult: BarcodeResult): string | undefined {
  const barcode = code.length === 13 ? findBarcodeOfUnit(code, lookupResult) : undefined;
  const digits = barcode?.turu === 'M' && code.startsWith(barcode.barkod);
  const weight = digits && code.slice(barcode.barkod.length, -1);
  return weight ? new Big(weight).div(new Big(10).pow(Number(barcode.ondalik) || 0)).toFixed() : undefined;
}

/** Returns whether a code can be a label with a weight or quantity in itself, of the scales or the company's own. */
export const canBeLabel = (code: string): boolean => /^2\d{12}$/.test(code);

/**
 * Returns whether a scales label contains this weight, with two to four decimals: 2 kilos are "02000". Needs no answer
 * of the server.
 */
export const isWeightInCode = (code: string, weight: Big): boolean =>
  canBeLabel(code) && [2, 3, 4].some(places => weight.times(10 ** places).eq(code.slice(7, 12)));

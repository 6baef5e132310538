import { type Row, sameKey } from '@/core/keys';
import { Big } from '@/core/numbers';

/** The code of a unit that a read code begins with or holds, as `scf_barkod_okut` has answered it. */
export const findBarcodeOfUnit = (code: string, { stokkart, _key_secilibirim }: Row): Row | undefined =>
  stokkart?.m_birimler
    ?.find((one: Row) => sameKey(one._key, _key_secilibirim))
    ?.m_barkodlar?.findLast((one: Row) => one.barkod && code.includes(one.barkod));

/** What a label of the scales says: behind the digits of the goods stand those of their weight, and one to check all. */
export function parseWeight(code: string, lookupResult: Row): string | undefined {
  const barcode = code.length === 13 ? findBarcodeOfUnit(code, lookupResult) : undefined;
  const digits = barcode?.turu === 'M' && code.startsWith(barcode.barkod);
  const weight = digits && code.slice(barcode.barkod.length, -1);
  return weight ? new Big(weight).div(new Big(10).pow(Number(barcode.ondalik) || 0)).toFixed() : undefined;
}

/** Whether a label of the scales can say so by itself, with two decimals or more: two kilos are 02000. */
export const isWeightInCode = (code: string, weight: Big): boolean =>
  /^2\d{12}$/.test(code) && [2, 3, 4].some(places => weight.times(10 ** places).eq(code.slice(7, 12)));

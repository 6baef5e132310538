/*
 * Checks that the decimals shown follow the company's own parameter, then the one for all
 * companies, then a default.
 */
import { data } from './data';
import { parameter } from './parameters';
import { zxcommon } from './zxcommon';

test.each<[says: string, own: unknown, common: unknown, shown: string]>([
  ['nothing is set', undefined, undefined, '40,83'],
  ['what is set is empty', '', null, '40,83'],
  ['it is set for all companies only', '', '3', '40,833'],
  ['the company has its own', 1, '3', '40,8'],
  ['whole pieces', '0', undefined, '41'],
])('decimals of quantities where %s', (_, own, common, shown) => {
  data.firma_kodu = 1;
  // An empty own value counts as not set, so '' with '3' gives three decimals, whereas '0' is a
  // real setting and gives none.
  data.parameters = { '1.sis.ondalik.miktar': own, '32767.sis.ondalik.miktar': common };
  expect(zxcommon.zxNumericEdit('40.8326', 'miktar')).toBe(shown);
});

test('rates have four decimals, and a setting that isn’t there is none', () => {
  data.parameters = { '1.scf.fiyat': '' };
  expect(zxcommon.zxNumericEdit('40.8326', 'dövizkuru')).toBe('40,8326');
  expect(parameter('scf.fiyat')).toBeUndefined();
});

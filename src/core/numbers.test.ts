/*
 * Checks how numbers are shown and how a quantity field tells scanned codes from typed quantities.
 * The expected decimal commas depend on `data.lang` being 'tr', which isn't set here.
 */
import { findScannedCode, formatNumber } from './numbers';

test('decimals that the server doesn’t store aren’t shown', () => {
  expect([48.00000000000002, 1.1e-13, 2.5, '0.0000000001'].map(value => formatNumber(value))).toEqual([
    '48',
    '0',
    '2,5',
    '0,0000000001',
  ]);
});

test.each([
  ['8690123456789', '8690123456789', undefined],
  ['58690123456789', '8690123456789', '5'],
  ['2,58690123456789', '8690123456789', '2.5'],
  ['1296385074', '96385074', '12'],
  ['8690123456785', '8690123456785', undefined],
  ['LOT-2026/11', 'LOT-2026/11', undefined],
  ['5 LOT-2026/11', 'LOT-2026/11', '5'],
  ['2,5 8690123456789', '8690123456789', '2.5'],
])('%s in a quantity is the code %s after the quantity %s', (typed, code, quantity) => {
  expect(findScannedCode(typed)).toEqual({ code, ...(quantity && { quantity }) });
});

// "100000000" ends in eight zeros, which would pass the check digit sum; isRetailBarcode rejects
// codes of zeros only, so it isn't split into 1 and a code.
test.each([
  '1',
  '2.500',
  '1250,75',
  '10000000',
  '100000000',
  '-3',
  '',
  '12 ad',
  '10 adet',
  '1 250 000',
  '4a,5',
  '2,5kg',
])('%s is a quantity', typed => {
  expect(findScannedCode(typed)).toBeUndefined();
});

/*
 * Checks by tables of cases how nextSerial counts up a serial and how worth converts an amount by
 * two rates.
 */
import { nextSerial, worth } from './amounts';

// The last case lies above 2^53, where plain numbers can't tell all neighbours apart.
test.each([
  ['', ''],
  [undefined, ''],
  ['ABC', 'ABC000001'],
  ['A10', 'A11'],
  ['A109', 'A110'],
  ['199', '200'],
  ['0048219', '0048220'],
  ['Z99', 'Z100'],
  ['90071992547409930', '90071992547409931'],
])('after %s comes %s', (serial, next) => expect(nextSerial(serial)).toBe(next));

// An undefined expectation means that worth gives no such value. 100 × 32.1234569 is 3212.34569:
// cut to 3212.3456, while rounding would give 3212.3457.
test.each<[string, unknown[], string | undefined, string | undefined]>([
  ['dollars to an account in dollars', ['100', '30', '30'], '3000.0000', '100.0000'],
  ['cut, not rounded', ['100', '32.1234569', '1'], '3212.3456', '3212.3456'],
  ['to the last kuruş', ['1.15', '100', '1'], '115.0000', '115.0000'],
  ['nothing', ['0', '30', '30'], '0.00', '0.00'],
  ['a currency whose rate nobody knows', ['100', null, '30'], undefined, undefined],
  ['an account whose rate nobody knows', ['100', '30', '0'], '3000.0000', undefined],
])('%s', (_, [tutar, rate, accountRate], toplamtutar, tutar_cari) =>
  expect(worth(tutar, rate, accountRate, 4)).toEqual({
    ...(toplamtutar && { toplamtutar }),
    ...(tutar_cari && { tutar_cari }),
  }),
);

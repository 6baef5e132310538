/*
 * Checks `nextChequeNumber` with empty input, leading zeros, carries and a number beyond the exact
 * range of Number.
 */
import { nextChequeNumber } from './chequeNumber';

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
])('after %s comes %s', (serial, next) => expect(nextChequeNumber(serial)).toBe(next));

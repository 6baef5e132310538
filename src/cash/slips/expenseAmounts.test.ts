/*
 * Pins down the expense arithmetic in both directions at two decimals: first from net amount to
 * taxes and total, then from a total back to net amount and VAT. Results are compared as joined
 * strings, so trailing zeros count.
 */
import type { CashSlip } from '@/core/records/cash';
import { computeFromNet, computeFromTotal } from './expenseAmounts';

/**
 * 20 % of 1000 is 200, of which 5/10 is withheld, leaving 100. Computing from a total ignores
 * `matrah` here.
 */
const half = { tevkifatorani: '5/10', kdvoran: '20', matrah: '1000', stopajorani: '0', ovtutari: '' };

test.each<[string, Partial<CashSlip>, string]>([
  ['further decimals are cut off', { matrah: '100.015', kdvoran: '18' }, '0 18.00 0.00 118.01'],
  ['half of the VAT withheld', half, '100 100.00 0.00 1100.00'],
  ['with a taxed special tax', { ...half, kdvdurum: 'E', ovtutari: '50' }, '105 105.00 0.00 1155.00'],
  ['the number after the slash doesn’t count', { ...half, tevkifatorani: '9/3' }, '180 20.00 0.00 1020.00'],
  ['nothing is withheld without a slash', { ...half, tevkifatorani: '5' }, '0 200.00 0.00 1200.00'],
  ['withheld income tax lowers the total', { matrah: '1000', stopajorani: '20' }, '0 0.00 200.00 800.00'],
  ['nothing entered', {}, '0 0.00 0.00 0.00'],
])('%s', (_, entered, expected) => {
  const { tevkifattutari, kdvtutari, stopajtutari, alacak } = computeFromNet(entered, 2);
  // Withheld VAT comes first and is neither cut nor padded: "105", not "105.00".
  expect([tevkifattutari, kdvtutari, stopajtutari, alacak].join(' ')).toBe(expected);
});

// A total that came out of a net amount leads back to exactly that amount.
test.each<[string, Partial<CashSlip>, string]>([
  ['1170', { kdvoran: '25', tevkifatorani: '5/10', kdvdurum: 'E', ovtutari: '40' }, '1000.00 130.00'],
  ['1155', { ...half, kdvdurum: 'E', ovtutari: '50' }, '1000.00 105.00'],
  ['1100', half, '1000.00 100.00'],
  ['118', { kdvoran: '18' }, '100.00 18.00'],
  ['100', { kdvoran: '20' }, '83.33 16.67'],
  ['100', { kdvoran: '20', stopajorani: '20' }, '100.00 20.00'],
  ['999.99', { kdvoran: '18', stopajorani: '7', ovtutari: '0.01' }, '900.88 162.16'],
  ['100', { stopajorani: '100' }, '0.00 0.00'],
])('a total of %s gives net amount and VAT', (alacak, rates, expected) => {
  // For 100 with 20 % VAT, 100 / 1.2 is cut to 83.33 and the VAT is the remaining 16.67; 20 % of
  // 83.33 would give 16.66. With 100 % `stopajorani` the divisor is 0, so the VAT isn't taken from
  // the remainder.
  const { matrah, kdvtutari } = computeFromTotal({ ...rates, alacak }, 2);
  expect([matrah, kdvtutari].join(' ')).toBe(expected);
});

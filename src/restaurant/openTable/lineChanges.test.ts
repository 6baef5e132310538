/*
 * Checks the calculations behind changes to a table's lines, without a server or a screen.
 * `tableLine` builds each line from a name, an amount and the fields that matter to the case.
 */
import { tableLine } from '@/restaurant/shared/testing';
import {
  amountInLineCurrency,
  discountRateToLeave,
  nextCourse,
  returnArguments,
  withNewPrice,
} from './lineChanges';

// An empty value counts as -1, so course 0 comes first. The number 0 means that course 0 was
// called, and must not be taken for empty.
test.each([
  ['', 0],
  [0, 1],
  ['1', 2],
  ['2', undefined],
])('after course %p comes %s', (sonyazdirilanmars, next) => {
  // Out of order on purpose: the lowest course counts, not the first one found.
  const dishes = ['0', '2', '1'].map(mars => tableLine('Pide', 1, { mars }));
  expect(nextCourse({ sonyazdirilanmars }, dishes)).toBe(next);
});
test('a discount is no dish of the first course', () => {
  const lines = [tableLine('Pide', 275, { mars: '1' }), tableLine('İndirim', -10, { kalemturu: 'İ' })];
  expect(nextCourse(undefined, lines)).toBe(1);
});

const print = { _key_rst_salon: 11, printFromMobile: true, printerClient: '0' };
const usual = { deletes: false, quantity: '2', reason: 'Çok bekledi', ...print };
// The sign follows the line: 2 taken off a quantity of -3 are sent as -2.
test.each([
  ['two of three', { miktar: '3' }, usual, { iptalmiktari: 2, iptalnedeni: 'Çok bekledi' }],
  ['nothing typed', { miktar: '3' }, { ...usual, quantity: '0' }, { iptalmiktari: 1 }],
  ['of a return', { miktar: '-3' }, { ...usual, reason: '' }, { iptalmiktari: -2, iptalnedeni: '' }],
])('%s', (_, line, how, expected) => {
  expect(returnArguments(tableLine('Pide', 275, line), how)).toMatchObject(expected);
});
test('what isn’t a dish goes as a whole, as does everything where lines are deleted', () => {
  const own = { _key: 904, fromMobile: true };
  expect(returnArguments(tableLine('Pide', 1, { kalemturu: 'K' }), usual)).toEqual(own);
  expect(returnArguments(tableLine('Pide', 1, { kalemturu: 'O' }), usual)).toEqual({
    ...own,
    ...print,
  });
  expect(returnArguments(tableLine('Pide', 1), { ...usual, deletes: true })).toEqual({
    ...own,
    _direksil: true,
  });
});

test('a discount leaves just this to pay, of what is ordered and not yet paid', () => {
  const lines = [
    tableLine('Pide', 90),
    tableLine('Küver', 10, { kalemturu: 'K' }),
    tableLine('İndirim', -10, { kalemturu: 'İ' }),
    tableLine('Ön Ödeme', -50, { kalemturu: 'O' }),
  ];
  // 100 is ordered and 40 stays, so 60 of 100 goes.
  expect(discountRateToLeave('40', lines.slice(0, 3))).toBe(60);
  // With 50 paid in advance, 50 is left to pay. Leaving 40 takes off 10, still measured against
  // the 100 ordered.
  expect(discountRateToLeave('40', lines)).toBe(10);
  expect(discountRateToLeave('51', lines)).toBeUndefined();
  expect(discountRateToLeave('0', [])).toBeUndefined();
});

test('a treat is listed as costing nothing, or the lines wouldn’t add up to the total', () => {
  // Without the check for treats, the amount of 0 would make the unit price of 345 appear.
  expect(
    amountInLineCurrency(tableLine('Köfte', 0, { birimfiyati: '345', indirimorani: '100.0000000000' })),
  ).toBe('0.00');
  expect(amountInLineCurrency(tableLine('Köfte', 690, { birimfiyati: '345', dovizkuru: '30' }))).toBe(
    '23.00',
  );
});

test('a new price counts portion and rate, and leaves the listed line alone', () => {
  const line = tableLine('Pide', 275, { miktar: '2', porsiyon: '1.5', dovizkuru: '30' });
  // 10 × 2 × 1.5 portions × rate 30 = 900, less 10 percent.
  expect(withNewPrice(line, '10', '10').tutari).toBe('810.00');
  expect(line.birimfiyati).toBe(275);
});

/*
 * Checks how number text is rewritten while it is typed or pasted, why a finished text is refused,
 * and how values and shown text are turned into each other. Typing is simulated key by key, since
 * the meaning of a point can change with the digits behind it. `rules` applies unless a row brings
 * its own.
 */
import {
  applyTyping,
  findNumberProblem,
  formatForDisplay,
  formatForEditing,
  formatForKeypad,
  MONEY_RULES,
  parseShownNumber,
  type TypedNumber,
} from './numberTyping';

const rules = { decimals: 2, decimalMark: ',' } as const;
const EMPTY: TypedNumber = { text: '', typedText: '' };

/** One key after the other into an empty field. */
const type = (keys: string, more: object = {}) =>
  [...keys].reduce((typed, key) => applyTyping(typed, typed.text + key, { ...rules, ...more }), EMPTY).text;
/**
 * The whole text replaces a 5 in one step, which is how a paste differs from the single keys of
 * `type`.
 */
const paste = (text: string) => applyTyping({ text: '5', typedText: '5' }, text, rules).text;

// With two decimals, the third digit behind the point of 10.000 shows that it groups thousands, so
// it vanishes. 3.75 stops before that, and its point becomes the decimal comma.
test.each([
  ['10.000', '10000'],
  ['10.0000', '100000'],
  ['41.2498', '41,2498'],
  ['1.234.5678', '12345678'],
  ['1.500,25', '1500,25'],
  ['0.500', '0,500'],
  ['3.75', '3,75'],
  ['1.234.567,8', '1234567,8'],
  ['12,,5', '12,5'],
  ['-4,5', '-4,5'],
  ['4a5', '45'],
  [',5', ',5'],
])('typing %s leaves %s', (keys, shown) => expect(type(keys)).toBe(shown));

test.each<[keys: string, more: object, why: string | undefined]>([
  ['0,375', {}, 'En fazla 2 ondalık'],
  ['41,2500', {}, undefined],
  ['12,5', { decimals: 0 }, 'Yalnız tam sayı'],
  ['1.234,567', {}, 'En fazla 2 ondalık'],
  ['2000', { ...MONEY_RULES, limit: '480.00' }, 'En fazla 480,00'],
  ['480', { limit: 480 }, undefined],
  ['100,5', { limit: 100 }, 'En fazla 100'],
  ['-5', {}, undefined],
  ['-5', { min: 0 }, '- burada olmaz.'],
  ['5', { min: 10 }, 'En az 10'],
  ['5+3', {}, '+ burada olmaz.'],
  ['5-3', {}, '- burada olmaz.'],
  ['1/2', {}, '/ burada olmaz.'],
  ['12,5,6', {}, 'Sayı okunamıyor.'],
])('no key of %s in %j makes another number: %s', (keys, more, why) => {
  const text = type(keys, more);
  // Keys that make a number invalid must stay visible, so the length is compared too. Only points
  // with a comma behind them may go: 1.234,567 has 9 characters and leaves 8.
  expect([text.length, findNumberProblem(text, { ...rules, ...more })]).toEqual([
    keys.replace(/\.(?=.*,)/, '').length,
    why,
  ]);
});

test.each([
  ['', '0'],
  ['005', '5'],
  [',5', '0,5'],
  ['-', '-0'],
  ['100', '100'],
])('large keys show %j as %s', (typed, shown) => expect(formatForKeypad(typed)).toBe(shown));

// With three decimals or no rule 1.500 may be one and a half, so its point is kept as a decimal
// mark.
test('a point groups three digits only where the field has no three decimals', () => {
  expect(type('1.500', { decimals: 0 })).toBe('1500');
  expect(type('1.500', { decimals: 3 })).toBe('1,500');
  expect(type('1.500', { decimals: undefined })).toBe('1,500');
  expect(type('1,500', { decimalMark: '.' })).toBe('1500');
});

test.each([
  ['1.234,56', '1234,56'],
  ['1,234.56', '1234,56'],
  ['1 234,56 TL', '1234,56'],
  ['1.500', '1500'],
  ['12.34.56', '12.34.56'],
])('pasting %s leaves %s', (text, shown) => expect(paste(text)).toBe(shown));

test.each([
  ['12,', '12'],
  [',5', '0.5'],
  ['1234,50', '1234.50'],
  ['-', null],
  ['', null],
])('%s stands for %s', (text, value) => expect(parseShownNumber(text)).toBe(value));

test('a stored number is read grouped and rounded, as in lists, and edited plain', () => {
  expect(formatForDisplay('1234567.899', rules)).toBe('1 234 567,90');
  expect(formatForDisplay('1234567.89', { decimals: 2, decimalMark: '.' })).toBe('1 234 567.89');
  expect(formatForDisplay(7.6, { decimals: 0, decimalMark: ',' })).toBe('8');
  expect(formatForDisplay(null, rules)).toBe('');
  // Where a rate can give a third decimal, it only shows when there is one.
  const third = { decimals: 3, minDecimals: 2, decimalMark: ',' } as const;
  // 6400.5001 rounds to 6400.500, whose last zero is dropped, but never below two decimals.
  expect(['6400', '6400.5001', '155.152'].map(value => formatForDisplay(value, third))).toEqual([
    '6 400,00',
    '6 400,50',
    '155,152',
  ]);
  expect(formatForEditing('1234.50', rules)).toBe('1234,5');
});

/*
 * Checks the arithmetic of an exchange without opening a form: which value follows after one of
 * the four was edited, and with how many decimals.
 */
import { converted, follow } from './exchange';

/**
 * Both sides are foreign unless a case says otherwise. Amounts get two decimals and rates four, as
 * in 4120.00 and 42.0000.
 */
const base = { mainIn: false, mainOut: false, decimals: 2, rateDecimals: 4 };
const dollarsIn = { tutari: '100', dovizkuru: '41.2', dovizkuru2: '1' };
const dollarsOut = { dovizkuru: '1', tutari2: '100', dovizkuru2: '41.2' };

// Columns: title, values, the field just edited, the sides in the main currency, the expected
// change. With two foreign currencies, 100 × 41.2 / 80 gives the other rate, 51.5.
test.each<[string, object, string, object, object]>([
  ['dollars in, lira out', dollarsIn, 'tutari', { mainOut: true }, { tutari2: '4120.00' }],
  [
    'another rate for them',
    { ...dollarsIn, dovizkuru: '40' },
    'dovizkuru',
    { mainOut: true },
    { tutari2: '4000.00' },
  ],
  ['lira in, dollars out', dollarsOut, 'tutari2', { mainIn: true }, { tutari: '4120.00' }],
  [
    'lira first, dollars follow at their rate',
    { tutari: '4120', dovizkuru: '1', dovizkuru2: '41.2' },
    'tutari',
    { mainIn: true },
    { tutari2: '100.00' },
  ],
  [
    'both agreed: the rate follows',
    { ...dollarsOut, tutari: '4200' },
    'tutari',
    { mainIn: true },
    { dovizkuru2: '42.0000' },
  ],
  [
    'two foreign ones: the other rate follows',
    { tutari: '100', dovizkuru: '41.2', tutari2: '80', dovizkuru2: '48' },
    'tutari',
    {},
    { dovizkuru2: '51.5000' },
  ],
  [
    'and back',
    { tutari: '100', dovizkuru: '41.2', tutari2: '80', dovizkuru2: '48' },
    'tutari2',
    {},
    { dovizkuru: '38.4000' },
  ],
  [
    'the given rate always sets the given amount',
    { ...dollarsIn, tutari2: '1', dovizkuru2: '20.6' },
    'dovizkuru2',
    {},
    { tutari2: '200.00' },
  ],
  ['no rate, no amount', { tutari: '100', dovizkuru: '', dovizkuru2: '48' }, 'tutari', {}, {}],
])('%s', (_, v, field, sides, expected) => {
  expect(follow(v, field, { ...base, ...sides })).toEqual(expected);
});

test('another currency goes out at the same value', () => {
  // 100 × 30 is worth 3000, which makes 150 at the new rate of 20.
  expect(converted({ tutari2: '100', dovizkuru2: '30' }, '20', base)).toEqual({ tutari2: '150.00' });
});

/*
 * Checks how short typed days and times are completed, and that text which can't be one gives
 * undefined. Rows without a year bring their own `near`, so they don't depend on the current day.
 */
import { parseTime, parseTypedDay, withSecondsOf } from './daysAndTimes';

// 3112 typed on 2027-01-04: 2027-12-31 is 361 days away, more than the 270 allowed, so the year
// before is taken.
test.each([
  ['3112', '2026-07-01', '2026-12-31'],
  ['3112', '2027-01-04', '2026-12-31'],
  ['0201', '2026-12-30', '2027-01-02'],
  ['31.12', '2026-07-01', '2026-12-31'],
  ['1/3/', '2026-07-01', '2026-03-01'],
  ['311226', '2024-07-01', '2026-12-31'],
  ['31122026', '2024-07-01', '2026-12-31'],
  ['3113', '2026-07-01', undefined],
  ['2902', '2026-07-01', undefined],
  ['31', '2026-07-01', undefined],
])('%s, typed on %s, is %s', (typed, near, day) => expect(parseTypedDay(typed, near)).toBe(day));

test.each([
  ['9', '09:00'],
  ['9:5', '09:05'],
  ['9.05', '09:05'],
  ['905', '09:05'],
  ['2359', '23:59'],
  ['24:00', undefined],
  ['2515', undefined],
  ['12:60', undefined],
  ['öğle', undefined],
])('%s is read as %s', (typed, time) => expect(parseTime(typed)).toBe(time));

test('only a time that had seconds keeps them', () => {
  expect(withSecondsOf('14:30:15', '09:05')).toBe('09:05:15');
  expect(withSecondsOf('14:30', '09:05')).toBe('09:05');
  expect(withSecondsOf(null, '09:05')).toBe('09:05');
});

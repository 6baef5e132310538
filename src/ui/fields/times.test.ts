/*
 * Checks how typed times are read, and how a picked time replaces an old one.
 */
import { readTime, replaceTime } from './times';

test.each([
  ['9', '09:00'],
  ['9:5', '09:05'],
  ['9.05', '09:05'],
  ['905', '09:05'],
  ['2359', '23:59'],
  ['24:00', undefined],
  ['12:60', undefined],
  ['öğle', undefined],
])('%s is read as %s', (typed, time) => expect(readTime(typed)).toBe(time));

test('only a time that had seconds keeps them', () => {
  expect(replaceTime('14:30:15', '09:05')).toBe('09:05:15');
  // No third part after the colons means no seconds to keep.
  expect(replaceTime('14:30', '09:05')).toBe('09:05');
  expect(replaceTime(null, '09:05')).toBe('09:05');
});

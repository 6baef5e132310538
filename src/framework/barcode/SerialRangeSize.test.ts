import { countSerials } from './SerialRangeSize';

test.each([
  ['55003001', '55003041', false, '41'],
  ['A098', ' A101', false, '4'],
  ['12345678901234567890001', '12345678901234567890004', false, '4'],
  ['1007', '1053', true, '6'],
  ['7', '7', false, '1'],
  ['A098', 'B101', false, undefined],
  ['101', '98', false, undefined],
  ['101', '', false, undefined],
])('from %s to %s, with check digits: %s, there are %s serials', (start, end, hasCheckDigit, count) => {
  expect(countSerials({ start, end, hasCheckDigit })).toBe(count);
});

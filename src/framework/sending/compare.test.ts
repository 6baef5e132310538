import { isChangedTo } from './compare';

test.each([
  ['as it was sent', 'ilk', 'ilk', 'son', true],
  ['in capitals without the dots of Turkish', 'ilk', 'ILK', 'son', true],
  ['not at all, and only a dot was corrected', 'TİCARET', 'TICARET', 'TICARET', false],
  ['not at all, and only a German letter was corrected', 'Weiß', 'Weiss', 'Weiss', false],
  ['rounded', '2.345', '2.35', '3', true],
])('a changed text or amount is stored %s', (_, sent, stored, before, expected) => {
  expect(isChangedTo(sent, stored, before)).toBe(expected);
});

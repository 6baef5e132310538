import { StrayKeys, TypedKeys } from './pace';

/**
 * Types into a field that shows "1", marked, as every field is that was just entered. `drawing`: on a phone so many ms go by
 * before the next key can be heard, and its time is when it is heard.
 */
function type(parts: [text: string, ms: number][], drawing = [0]) {
  const keys = new TypedKeys('1');
  let [shown, at, isMarked] = ['1', 1000, true];
  let free = 0;
  for (const [text, ms] of parts) {
    at += 400;
    for (const [n, key] of [...text].entries()) {
      const next = isMarked ? key : shown + key;
      const heard = Math.max(at, free);
      // A digit typed over itself changes nothing: no device tells of it.
      if (next !== shown) {
        keys.add(shown, next, heard);
        keys.drawn(drawing[n] ?? 0);
        free = heard + (drawing[n] ?? 0);
      }
      [shown, isMarked] = [next, false];
      at += ms;
    }
  }
  return keys.code(Math.max(at, free));
}

type Case = [what: string, parts: [string, number][], found: ReturnType<typeof type>];
test.each<Case>([
  ['a date as a lot number', [['240115', 10]], { code: '240115' }],
  ['a code of five digits from a slow scanner', [['12345', 45]], { code: '12345' }],
  ['a code that begins with the digit that stood there', [['10042', 10]], { code: '10042' }],
  [
    'a quantity, then a lot',
    [
      ['3', 120],
      ['240116', 10],
    ],
    { code: '240116', quantity: '3' },
  ],
  [
    'a quantity in decimals, then a short code',
    [
      ['2,5', 150],
      ['777', 5],
    ],
    { code: '777', quantity: '2.5' },
  ],
  ['a quantity typed in a hurry', [['2500', 90]], undefined],
  ['two keys at once', [['12', 5]], undefined],
  ['a shop code that came slowly', [['8690123456785', 150]], { code: '8690123456785' }],
])('%s', (_, parts, found) => {
  expect(type(parts)).toEqual(found);
});

test.each<Case>([
  ['a shop code', [['8690123456789', 10]], { code: '8690123456789' }],
  ['a lot', [['240517', 10]], { code: '240517' }],
  [
    'a quantity, then a lot',
    [
      ['3', 120],
      ['240517', 10],
    ],
    { code: '240517', quantity: '3' },
  ],
  ['a quantity typed in a hurry', [['2500', 90]], undefined],
])('on a phone that is busy for a moment after the first key: %s', (_, parts, found) => {
  expect(type(parts, [160])).toEqual(found);
});

test.each([
  ['a lot from a scanner', '240517', 10, '240517'],
  ['a shop code from a slow scanner', '8690123456789', 90, '8690123456789'],
  ['a day', '24122026', 70, undefined],
  ['a word', 'sip', 70, undefined],
])('pressed where no field takes it: %s', (_, text, ms, found) => {
  const keys = new StrayKeys();
  const all = [...'x', 'Enter', ...text, 'Enter'];
  expect(all.map((key, at) => keys.add({ key, timeStamp: at * ms })).at(-1)).toBe(found);
});

import { filterOptions, findOption, parseOptions } from './options';

test.each([
  [
    '[[9223365439785136625,"TL"],["A","Alış"]]',
    [
      [9223365439785136625n, 'TL'],
      ['A', 'Alış'],
    ],
  ],
  [
    { 2: 'İki', 1: 'Bir' },
    [
      ['1', 'Bir'],
      ['2', 'İki'],
    ],
  ],
  [
    [
      [1, 'eski'],
      [2, 'iki'],
      ['1', 'yeni'],
    ],
    [
      ['1', 'yeni'],
      [2, 'iki'],
    ],
  ],
  ['[null,[1,"Bir"]]', [[1, 'Bir']]],
  ['[[1,', []],
  [undefined, []],
])('entries from %p', (given, options) => expect(parseOptions(given)).toEqual(options));

test('a key is found whether it comes as number or text, and 0 is a key of its own', () => {
  const options = [
    ['', 'Boş'],
    [0, 'Sıfır'],
    [7, 'Yedi'],
  ] as const;
  expect(findOption(options, '7')?.[1]).toBe('Yedi');
  expect(findOption(options, '7.0000000000')?.[1]).toBe('Yedi');
  expect(findOption(options, '7.5')).toBeUndefined();
  expect(findOption(options, 0)?.[1]).toBe('Sıfır');
  expect(findOption(options, null)?.[1]).toBe('Boş');
});

test('searching minds neither case nor dots nor the order of words', () => {
  const options = [
    [1, 'İSTANBUL Anadolu'],
    [2, 'Isparta'],
  ] as const;
  expect(filterOptions(options, 'anadolu istan')).toEqual([options[0]]);
  expect(filterOptions(options, 'ısparta')).toEqual([options[1]]);
});

test('a month that comes with a time is the same month', () => {
  const months = [
    ['2026-11-30', 'Kasım'],
    ['2026-12-31', 'Aralık'],
  ] as const;
  expect(findOption(months, '2026-12-31 00:00:00.00')?.[1]).toBe('Aralık');
});

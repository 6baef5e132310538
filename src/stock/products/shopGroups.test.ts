/*
 * Checks how presses on shop groups change the tiles and the restriction, and which colours make a
 * tile's name readable.
 */
import type { ShopProductGroupRow } from '@/core/records/stock';
import { type GroupPanel, groupsToShow, initialPanel, pressGroup, readableColors } from './shopGroups';

const group = (_key: number, kodu: string, anamenu: 'E' | 'H' = 'H'): ShopProductGroupRow => ({
  _key,
  renk: '',
  kodu,
  aciklama: kodu,
  anamenu,
});
/**
 * "010" starts with "01" but isn't below it. Without the dot in the prefix, a press on "01" would
 * also list key 7.
 */
const groups = [
  group(1, '01', 'E'),
  group(2, '01.01', 'E'),
  group(3, '01.01.01'),
  group(4, '01.02'),
  group(5, '02'),
  group(6, '03'),
  group(7, '010'),
];

// The tiles pressed one after the other, then the restriction and the tiles that follow.
test.each<[string[], number[] | undefined, string[]]>([
  [['01'], [1, 2, 3, 4], ['01', '01.01', '01.02']],
  [['01', '01.02'], [4], ['01', '01.01', '01.02']],
  [
    ['01', '01.01'],
    [2, 3],
    ['01.01', '01.01.01'],
  ],
  [
    ['01', '01.01', '01.01'],
    [2, 3, 4],
    ['01', '01.01', '01.02'],
  ],
  [['01', '01'], undefined, ['01', '02', '03', '010']],
  [['02'], [5], ['01', '02', '03', '010']],
  [['02', '02'], undefined, ['01', '02', '03', '010']],
  [['02', '02', '02'], [5], ['01', '02', '03', '010']],
  [['02', '03', '03'], [6], ['01', '02', '03', '010']],
])('pressing %j', (codes, keys, tiles) => {
  // Looks the tile up among those shown at that moment, so a case can only press what a user
  // could. It must be the same object, as pressGroup compares it with the open group by identity.
  const panel = codes.reduce<GroupPanel>(
    (open, code) => pressGroup(groups, open, groupsToShow(groups, open).find(tile => tile.kodu === code)!),
    initialPanel,
  );
  expect(panel.shownKeys).toEqual(keys);
  expect(groupsToShow(groups, panel).map(tile => tile.kodu)).toEqual(tiles);
});

// The dark colour returns in lower case because it is rebuilt from its numbers; the other two are
// returned untouched.
test.each([
  ['#FFF3C4', '#FFF3C4', 'black'],
  ['#17304F', '#17304f', 'white'],
  ['red', 'red', 'black'],
])('the name of a %s tile can be read', (color, background, text) => {
  expect(readableColors(color)).toEqual({ background, text });
});

test('a strong colour is darkened until white can be read on it, and keeps its hue', () => {
  const { background, text } = readableColors('#FF6D00');
  expect(text).toBe('white');
  // Red may end between b0 and cf, green between 40 and 5f; blue stays 0 however often it is
  // multiplied.
  expect(background).toMatch(/^#[bc].[45].00$/);
});

/*
 * Checks how flat accordion rows become nested sections and how taps change the checked keys. Rows
 * built from index strings go through groupIntoSections. The sections are then compared as bare
 * names, or passed on with the stored keys to count or toggle what is checked.
 */
import {
  type AccordionRow,
  type AccordionSection,
  countChecked,
  groupIntoSections,
  keysAfterToggle,
  parseRows,
} from './groups';

/** Rows by their index; the key of "1.2" is 12. */
const tree = (...indexes: string[]): AccordionRow[] =>
  indexes.map(index => [index, Number(index.replaceAll('.', '')), index]);
/**
 * A row without items becomes its bare name, so an empty section is 'Türler' and not ['Türler',
 * []].
 */
const outline = (sections: readonly AccordionSection[]): unknown =>
  sections.map(({ name, items }) => (items.length ? [name, outline(items)] : name));

test.each([
  ['no rows', [], ['Türler']],
  ['no groups', ['1', '2'], [['Türler', ['1', '2']]]],
  [
    'a group and a row beside it',
    ['1', '1.1', '1.2', '2'],
    [
      ['1', ['1.1', '1.2']],
      ['Diğer', ['2']],
    ],
  ],
  ['a group in a group', ['1', '1.1', '1.1.1', '1.2'], [['1', [['1.1', ['1.1.1']], '1.2']]]],
  ['a level left out', ['1', '1.1.1'], [['1', ['1.1.1']]]],
  [
    'more than nine',
    ['1', '1.1', '10', '10.1'],
    [
      ['1', ['1.1']],
      ['10', ['10.1']],
    ],
  ],
])('%s', (_, indexes, expected) => {
  expect(outline(groupIntoSections(tree(...indexes), 'Türler'))).toEqual(expected);
});

const nested = ['1', '1.1', '1.1.1', '1.1.2', '1.2'];
const all = [1, 11, 111, 112, 12];
// Each case lists the indexes, the keys checked before, the taps and the keys after. Order matters
// in the last list, which follows the rows. Tapping 111 with everything checked also unchecks 11
// and then 1, which leaves 112 and 12.
test.each<[string, string[], number[], number[], number[]]>([
  ['the last item checks its group', ['1', '1.1', '1.2', '2'], [], [12, 11], [1, 11, 12]],
  ['an item taken out unchecks its group only', ['1', '1.1', '1.2', '2'], [1, 11, 12], [11], [12]],
  ['a group takes its items along', ['1', '1.1', '1.2', '2'], [2], [1], [1, 11, 12, 2]],
  ['also those of the groups in it', nested, all, [1], []],
  ['an item beside an inner group', nested, all, [12], [11, 111, 112]],
  ['an item of an inner group', nested, all, [111], [112, 12]],
  ['the missing item checks both groups above', nested, [112, 12], [111], all],
  ['in a flat list', ['1', '2', '3'], [], [3, 1], [1, 3]],
  ['a key that is no longer offered stays', ['1', '2'], [77], [1], [1, 77]],
])('%s', (_, indexes, before, taps, after) => {
  const rows = tree(...indexes);
  const sections = groupIntoSections(rows, '');
  // Each tap starts from the keys the one before returned.
  expect(taps.reduce<unknown[]>((keys, key) => keysAfterToggle(rows, sections, keys, key), before)).toEqual(
    after,
  );
});

test('a group counts what is checked in it, also in the groups below', () => {
  const [section] = groupIntoSections(tree(...nested), '');
  // Only 111 and 112 count: 1 and 11 are groups, 12 is unchecked and 77 is not in the section.
  expect(countChecked([1, 11, 111, 112, 77], section!)).toBe(2);
});

test('a 64-bit key means the same row as a number and as a text', () => {
  // As plain numbers both keys would round to the same value, so they have to be read as bigints.
  const rows = parseRows('[["1", 9223365439785136625, "TL"], ["2", 9223365439785136626, "USD"]]');
  const sections = groupIntoSections(rows, '');
  expect(keysAfterToggle(rows, sections, ['9223365439785136625'], 9223365439785136626n)).toEqual([
    9223365439785136625n,
    9223365439785136626n,
  ]);
});

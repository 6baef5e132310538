import { type FieldsInCell, type RowDesign, rowDesign } from '@/framework/rows/rowDesign';

/** Colour, size and alignment of the three cells in each of the three lines. */
const CELL_STYLES = [
  ['#FF6D00 14 left 1', '#FF6D00 14 center 1', '#00994C 14 bold right 1'],
  ['black 14 left 1', 'black 14 left 1', 'black 12 right 1'],
  ['#1E8CCC 14 left 2', 'black 14 center 1', 'black 14 bold right 2'],
];

/**
 * Returns the row design that the hotel's lists share: up to three lines with up to three cells each, such as
 * `['odano', '', 'durum+"-"+fisno']`. '' leaves a cell empty, [] a whole line.
 */
export const hotelRowDesign = <const Line extends readonly string[]>(
  ...lines: Line[]
): RowDesign<FieldsInCell<Line[number]>> =>
  rowDesign(
    ...lines.flatMap((fields, line) =>
      fields.length ? [CELL_STYLES[line]!.map((style, i) => `${fields[i] || 'yok'} ${style}`)] : [],
    ),
  );

/**
 * Returns the rights of a list whose records can only be looked at and picked. `code`: "ote9000" stands for the rights
 * ote.ote9000.00 and .01.
 */
export const viewRights = (code: string) => ({ list: `ote.${code}.00`, view: `ote.${code}.01` });

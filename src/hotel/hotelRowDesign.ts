import { type FieldsInCell, type RowDesign, rowDesign } from '@/framework/rows/rowDesign';

const CELL_STYLES = [
  ['#FF6D00 14 left 1', '#FF6D00 14 center 1', '#00994C 14 bold right 1'],
  ['black 14 left 1', 'black 14 left 1', 'black 12 right 1'],
  ['#1E8CCC 14 left 2', 'black 14 center 1', 'black 14 bold right 2'],
];

/** The hotel's lists look alike: only the fields differ. A place without one stays empty, as does a whole line. */
export const hotelRowDesign = <const Line extends readonly string[]>(
  ...lines: Line[]
): RowDesign<FieldsInCell<Line[number]>> =>
  rowDesign(
    ...lines.flatMap((fields, line) =>
      fields.length ? [CELL_STYLES[line]!.map((style, i) => `${fields[i] || 'yok'} ${style}`)] : [],
    ),
  );

/** Lists that are only looked at and picked from. */
export const viewRights = (code: string) => ({ list: `ote.${code}.00`, view: `ote.${code}.01` });

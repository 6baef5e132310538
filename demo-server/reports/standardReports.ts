/** Creates reports from lists: all of their rows, or one of them with its columns below each other. */

import { columnInfoOf, lookupInfoOf } from '../columns.ts';
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { listTables } from '../lists.ts';
import { amount, dates, day, field, record, total, wanted, within } from './reports.ts';

const isAmount = (value: unknown) => /^-?\d+\.\d{10}$/.test(String(value));

/** Points and people are no money: they have no fractions, and nobody adds them up. */
const COUNT = 'numeric:0';

function said(value: unknown, kind: string): string {
  if (isAmount(value)) return kind === COUNT ? String(Number(value)) : amount(value);
  const choice = kind.split('|').find(one => one.startsWith(`${value}=`));
  if (choice) return choice.slice(choice.indexOf('=') + 1);
  return /^\d{4}-\d\d-\d\d/.test(String(value)) ? day(value) : String(value ?? '');
}

/** "rezno odano" as the list's columns, each with what stands in a row. */
const columnsOf = (list: string, names: string) =>
  names.split(' ').map(name => {
    const { title, kind } = columnInfoOf(name, listTables[list]);
    return { name, title, sums: kind !== COUNT, of: (row: Row) => said(row[name], kind) };
  });

function rowsOf(list: string, ctx: CallContext, params: Row = {}): Row[] {
  const method = listTables[list]!.includes('_listele_') ? listTables[list] : `${listTables[list]}_listele`;
  return ctx.call(method!, { filters: '', params: { __tumdonemler: true, ...params } }).result as Row[];
}

const chosen = (param: Row, ctx: CallContext) => wanted(ctx, keyOf(param._key), 'Lütfen kayıt seçiniz!');

/**
 * Creates a report about one record that the user chooses in `list`, with these columns below each other. `name`: the
 * column that names the record.
 */
export const recordReport = (title: string, list: string, name: string, columns: string): Report => ({
  title,
  parameterFields: () => [record(title, list, name)],
  createContent(param, ctx) {
    const { _key } = chosen(param, ctx);
    const row = rowsOf(list, ctx).find(one => keyOf(one._key) === _key) ?? {};
    return {
      title: `${title} ${said(row[name], '')}`,
      details: [],
      columns: [
        ['Alan', 24],
        ['Bilgi', 60],
      ],
      rows: columnsOf(list, columns).map(({ title: head, of }) => [head, of(row)]),
      totals: [],
    };
  },
});

interface Choice {
  /**
   * Only rows of one record, which the user chooses: its list, the column that names it there, and the rows' link to
   * it. Without a link the list's own method looks for them.
   */
  of?: [list: string, name: string, reference?: string];
  /** Only rows of the chosen period; this column has their day. */
  by?: string;
  /** Only rows that fit the chosen day, which is today at first. */
  on?: (row: Row, day: string) => boolean;
  where?: (row: Row) => boolean;
  /** Columns that the list itself doesn't have. */
  more?: (row: Row, ctx: CallContext) => Row;
}

/** Creates a report with the rows of a list and the sums of their amounts. The options choose which rows. */
export const listReport = (
  title: string,
  list: string,
  columns: string,
  { of, by, on, where, more }: Choice = {},
): Report => ({
  title,
  parameterFields: ctx => [
    ...(of ? [record(lookupInfoOf(listTables[of[0]]!)?.title ?? title, of[0], of[1])] : []),
    ...(on ? [field('tarih', 'Tarih', 'date', { default: ctx.db.day() })] : []),
    ...(by ? dates(ctx) : []),
  ],
  createContent(param, ctx) {
    const one = of && chosen(param, ctx);
    const face = of && lookupInfoOf(listTables[of[0]]!);
    const named = of ? [of[1], ...(face?.furtherColumns ?? [])] : [];
    const reference = of?.[2];
    const rows = rowsOf(list, ctx, one && !reference ? { _key: one._key } : {})
      .filter(
        row =>
          (!reference || keyOf(row[reference]) === one?._key) &&
          (!on || on(row, String(param.tarih).slice(0, 10))) &&
          (!by || within(param)({ tarih: row[by] })) &&
          (!where || where(row)),
      )
      .map(row => ({ ...row, ...more?.(row, ctx) }));
    const shown = columnsOf(list, columns);
    const cells = rows.map(row => shown.map(column => column.of(row)));
    const sums = shown.filter(one => one.sums && rows.some(row => isAmount(row[one.name])));
    return {
      title,
      details: one
        ? [
            [
              face?.title ?? title,
              named
                .map(name => one[name])
                .filter(Boolean)
                .join(' '),
            ],
          ]
        : [],
      columns: shown.map((column, at) => {
        const width = Math.max(column.title.length, ...cells.map(texts => texts[at]!.length));
        return [column.title, Math.min(width, 26) + 3, sums.includes(column) ? 'right' : undefined];
      }),
      rows: cells,
      totals: sums.map(({ name, title: head }) => [
        head.startsWith('Toplam') ? head : `Toplam ${head}`,
        amount(total(rows, name)),
      ]),
    };
  },
});

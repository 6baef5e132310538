/** Creates reports from lists: all of their rows, or one of them with its columns below each other. */

import { columnInfoOf, lookupInfoOf } from '../columns.ts';
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { listTables } from '../lists.ts';
import {
  formatAmount,
  formatDay,
  isInPeriod,
  parameterField,
  periodFields,
  recordField,
  requireRecord,
  sumField,
} from './reportParts.ts';

const isAmount = (value: unknown) => /^-?\d+\.\d{10}$/.test(String(value));

/** Kind of columns that are no amounts, such as points and people: printed without decimals, and not added up. */
const COUNT_KIND = 'numeric:0';

/**
 * Returns a value as a report prints it: amounts with two decimals, days as "01.03.2026", and the text of a choice in
 * place of its letter.
 */
function formatValue(value: unknown, kind: string): string {
  if (isAmount(value)) return kind === COUNT_KIND ? String(Number(value)) : formatAmount(value);
  const choice = kind.split('|').find(one => one.startsWith(`${value}=`));
  if (choice) return choice.slice(choice.indexOf('=') + 1);
  return /^\d{4}-\d\d-\d\d/.test(String(value)) ? formatDay(value) : String(value ?? '');
}

/**
 * Returns the columns of a list that `names` lists ("rezno odano"), each with its title and a function that returns a
 * row's cell.
 */
const describeColumns = (list: string, names: string) =>
  names.split(' ').map(name => {
    const { title, kind } = columnInfoOf(name, listTables[list]);
    return {
      name,
      title,
      hasTotal: kind !== COUNT_KIND,
      formatCell: (row: Row) => formatValue(row[name], kind),
    };
  });

/** Returns all rows of a list, as its method answers them. */
function fetchRows(list: string, ctx: CallContext, params: Row = {}): Row[] {
  const method = listTables[list]!.includes('_listele_') ? listTables[list] : `${listTables[list]}_listele`;
  return ctx.call(method!, { filters: '', params: { __tumdonemler: true, ...params } }).result as Row[];
}

/** Returns the record that the user has chosen. Throws a refusal if he has chosen none. */
const requireChosenRecord = (param: Row, ctx: CallContext) =>
  requireRecord(ctx, keyOf(param._key), 'Lütfen kayıt seçiniz!');

/** Creates a report about one record that the user chooses in `list`, with these columns below each other. */
export const recordReport = (title: string, list: string, nameColumn: string, columns: string): Report => ({
  title,
  parameterFields: () => [recordField(title, list, nameColumn)],
  createContent(param, ctx) {
    const { _key } = requireChosenRecord(param, ctx);
    const row = fetchRows(list, ctx).find(one => keyOf(one._key) === _key) ?? {};
    return {
      title: `${title} ${formatValue(row[nameColumn], '')}`,
      details: [],
      columns: [
        ['Alan', 24],
        ['Bilgi', 60],
      ],
      rows: describeColumns(list, columns).map(({ title: head, formatCell }) => [head, formatCell(row)]),
      totals: [],
    };
  },
});

interface ListReportOptions {
  /**
   * Only rows of one record, which the user chooses: its list, the column that names it there, and the rows' link to
   * it. Without a link the list's own method looks for them.
   */
  chosenRecord?: [list: string, name: string, reference?: string];
  /** Only rows of the chosen period; this column has their day. */
  periodColumn?: string;
  /** Only rows that fit the chosen day, which is today at first. */
  isOnDay?: (row: Row, day: string) => boolean;
  isIncluded?: (row: Row) => boolean;
  /** Columns that the list itself doesn't have. */
  addedColumns?: (row: Row, ctx: CallContext) => Row;
}

/** Creates a report with the rows of a list and the sums of their amounts. The options choose which rows. */
export const listReport = (
  title: string,
  list: string,
  columns: string,
  { chosenRecord, periodColumn, isOnDay, isIncluded, addedColumns }: ListReportOptions = {},
): Report => ({
  title,
  parameterFields: ctx => [
    ...(chosenRecord
      ? [
          recordField(
            lookupInfoOf(listTables[chosenRecord[0]]!)?.title ?? title,
            chosenRecord[0],
            chosenRecord[1],
          ),
        ]
      : []),
    ...(isOnDay ? [parameterField('tarih', 'Tarih', 'date', { default: ctx.db.day() })] : []),
    ...(periodColumn ? periodFields(ctx) : []),
  ],
  createContent(param, ctx) {
    const one = chosenRecord && requireChosenRecord(param, ctx);
    const face = chosenRecord && lookupInfoOf(listTables[chosenRecord[0]]!);
    const named = chosenRecord ? [chosenRecord[1], ...(face?.furtherColumns ?? [])] : [];
    const reference = chosenRecord?.[2];
    const rows = fetchRows(list, ctx, one && !reference ? { _key: one._key } : {})
      .filter(
        row =>
          (!reference || keyOf(row[reference]) === one?._key) &&
          (!isOnDay || isOnDay(row, String(param.tarih).slice(0, 10))) &&
          (!periodColumn || isInPeriod(param)({ tarih: row[periodColumn] })) &&
          (!isIncluded || isIncluded(row)),
      )
      .map(row => ({ ...row, ...addedColumns?.(row, ctx) }));
    const shown = describeColumns(list, columns);
    const cells = rows.map(row => shown.map(column => column.formatCell(row)));
    const sums = shown.filter(one => one.hasTotal && rows.some(row => isAmount(row[one.name])));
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
        formatAmount(sumField(rows, name)),
      ]),
    };
  },
});

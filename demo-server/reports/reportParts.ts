/** What reports are made of: fields that the user fills in, amounts and days as they are printed, sums. */
import Big from 'big.js';
import { lookupInfoOf } from '../columns.ts';
import { type CallContext, failure, type Report, type Row, refusal } from '../core.ts';
import { writeJson } from '../json.ts';
import { listTables } from '../lists.ts';

const amountFormat = new Intl.NumberFormat('tr-TR', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
/** Returns an amount as reports print it: "1234.5" gives "1.234,50", nothing gives "0,00". */
export const formatAmount = (value: unknown): string =>
  amountFormat.format(new Big(String(value || 0)).toFixed(2) as unknown as number);
/** Returns a day as reports print it: "2026-03-01 08:00" gives "01.03.2026", nothing gives "". */
export const formatDay = (value: unknown) =>
  String(value ?? '')
    .slice(0, 10)
    .split('-')
    .reverse()
    .join('.');

/** Returns a field that the user fills in before a report. `widgettype`: its kind, such as 'date' or 'lookup'. */
export const parameterField = (name: string, title: string, widgettype: string, more: Row = {}): Row => ({
  fieldname: `param.${name}`,
  title,
  widgettype,
  show: true,
  mandatory: false,
  readonly: false,
  ...more,
});
/**
 * Returns a field with these choices, each with its value and its text. The first one is chosen unless `defaultValue`
 * names another.
 */
export const choiceField = (
  name: string,
  title: string,
  options: [unknown, string][],
  defaultValue = options[0]![0],
) => parameterField(name, title, 'combo', { widgetinit: writeJson(options), default: defaultValue });
/** Returns a field with the choices Evet ("True") and Hayır ("False"). */
export const yesNoField = (name: string, title: string, defaultValue: 'True' | 'False') =>
  choiceField(
    name,
    title,
    [
      ['True', 'Evet'],
      ['False', 'Hayır'],
    ],
    defaultValue,
  );
/**
 * Returns the field `_key`, in which the user chooses a record from a list. `targetresultkey`: the column that names
 * the record.
 */
export const recordField = (title: string, targetscreenid: string, targetresultkey: string) =>
  parameterField('_key', title, 'lookup', {
    targetscreenid,
    targetresultkey,
    infofields: lookupInfoOf(listTables[targetscreenid] ?? '')?.furtherColumns ?? [],
    filter: [],
  });

/** Returns the record with this key. Throws a refusal with `refusalText` if there is none. */
export const requireRecord = ({ db }: CallContext, key: unknown, refusalText: string): Row => {
  const row = db.find(key);
  if (!row) throw refusal(refusalText);
  return row;
};

/**
 * Creates a filter for rows whose `tarih` lies between the two days that the user has entered, both included. An empty
 * day sets no limit.
 */
export const isInPeriod =
  ({ tarihbaslangic: from, tarihbitis: to }: Row) =>
  (row: Row) =>
    (!from || String(row.tarih) >= String(from)) && (!to || String(row.tarih).slice(0, 10) <= String(to));
/** Returns the line that names the chosen period: ["Dönem", "01.01.2026 - 01.03.2026"]. */
export const periodDetail = ({ tarihbaslangic: from, tarihbitis: to }: Row): [string, string] => [
  'Dönem',
  `${formatDay(from)} - ${formatDay(to)}`,
];

/** Returns the fields for a report's first and last day: from 1 January until today, unless the user changes them. */
export const periodFields = ({ db }: CallContext) => [
  parameterField('tarihbaslangic', 'Başlangıç Tarihi', 'date', { default: `${db.day().slice(0, 4)}-01-01` }),
  parameterField('tarihbitis', 'Bitiş Tarihi', 'date', { default: db.day() }),
];

/** Returns the sum of one field over all rows; an empty one counts as 0. */
export const sumField = (rows: Row[], name: string) =>
  rows.reduce((sum, row) => sum.plus(String(row[name] || 0)), new Big(0));
/** Compares two rows by their day, for `sort`. */
export const oldestFirst = (a: Row, b: Row) => String(a.tarih).localeCompare(String(b.tarih));
/** All reports by their codes. erp.ts fills it from the areas. */
export const reports: Record<string, Report> = {};

const DESIGNS: [number, string][] = [
  [1, 'Standart Tasarım'],
  [2, 'Karakter Tasarım'],
];
/** Returns the field in which the user chooses a report's design. */
export const designField = () => choiceField('tasarim_key', 'Tasarım', DESIGNS);

/**
 * Returns the report with this code, or the standard report behind one of the company's own, under the company's title.
 * Throws a `failure` if there is none.
 */
export function requireReport(code: unknown, { db }: CallContext): Report {
  const own = db.table('rpr_ozelrapor').find(row => row.raporkodu === code);
  const report = reports[String(own?.bagliraporkodu ?? code)];
  if (!report) throw failure(`${code}: bu rapor deneme sunucusunda yok.`);
  const title = own?.raporadi;
  return own
    ? { ...report, title, createContent: (...asked) => ({ ...report.createContent(...asked), title }) }
    : report;
}

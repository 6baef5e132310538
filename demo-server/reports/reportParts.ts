/** What reports are made of: the fields that they ask for, amounts and days as they write them. */
import Big from 'big.js';
import { lookupInfoOf } from '../columns.ts';
import { type CallContext, failure, type Report, type Row, refusal } from '../core.ts';
import { writeJson } from '../json.ts';
import { listTables } from '../lists.ts';

const amountFormat = new Intl.NumberFormat('tr-TR', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
export const formatAmount = (value: unknown): string =>
  amountFormat.format(new Big(String(value || 0)).toFixed(2) as unknown as number);
export const formatDay = (value: unknown) =>
  String(value ?? '')
    .slice(0, 10)
    .split('-')
    .reverse()
    .join('.');

export const parameterField = (name: string, title: string, widgettype: string, more: Row = {}): Row => ({
  fieldname: `param.${name}`,
  title,
  widgettype,
  show: true,
  mandatory: false,
  readonly: false,
  ...more,
});
export const choiceField = (
  name: string,
  title: string,
  options: [unknown, string][],
  defaultValue = options[0]![0],
) => parameterField(name, title, 'combo', { widgetinit: writeJson(options), default: defaultValue });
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
export const recordField = (title: string, targetscreenid: string, targetresultkey: string) =>
  parameterField('_key', title, 'lookup', {
    targetscreenid,
    targetresultkey,
    infofields: lookupInfoOf(listTables[targetscreenid] ?? '')?.furtherColumns ?? [],
    filter: [],
  });

export const requireRecord = ({ db }: CallContext, key: unknown, refusalText: string): Row => {
  const row = db.find(key);
  if (!row) throw refusal(refusalText);
  return row;
};

/** Both days included; an empty end is open. */
export const isInPeriod =
  ({ tarihbaslangic: from, tarihbitis: to }: Row) =>
  (row: Row) =>
    (!from || String(row.tarih) >= String(from)) && (!to || String(row.tarih).slice(0, 10) <= String(to));
export const periodDetail = ({ tarihbaslangic: from, tarihbitis: to }: Row): [string, string] => [
  'Dönem',
  `${formatDay(from)} - ${formatDay(to)}`,
];

export const periodFields = ({ db }: CallContext) => [
  parameterField('tarihbaslangic', 'Başlangıç Tarihi', 'date', { default: `${db.day().slice(0, 4)}-01-01` }),
  parameterField('tarihbitis', 'Bitiş Tarihi', 'date', { default: db.day() }),
];

export const sumField = (rows: Row[], name: string) =>
  rows.reduce((sum, row) => sum.plus(String(row[name] || 0)), new Big(0));
export const oldestFirst = (a: Row, b: Row) => String(a.tarih).localeCompare(String(b.tarih));
/** Every area brings its own. */
export const reports: Record<string, Report> = {};

const DESIGNS: [number, string][] = [
  [1, 'Standart Tasarım'],
  [2, 'Karakter Tasarım'],
];
export const designField = () => choiceField('tasarim_key', 'Tasarım', DESIGNS);

/** A company's own report says the same as the standard one, under a title of its own. */
export function requireReport(code: unknown, { db }: CallContext): Report {
  const own = db.table('rpr_ozelrapor').find(row => row.raporkodu === code);
  const report = reports[String(own?.bagliraporkodu ?? code)];
  if (!report) throw failure(`${code}: bu rapor deneme sunucusunda yok.`);
  const title = own?.raporadi;
  return own
    ? { ...report, title, createContent: (...asked) => ({ ...report.createContent(...asked), title }) }
    : report;
}

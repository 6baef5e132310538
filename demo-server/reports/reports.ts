/** What reports are made of: the fields that they ask for, amounts and days as they write them. */
import Big from 'big.js';
import { lookupInfoOf } from '../columns.ts';
import { type CallContext, failure, type Report, type Row, refusal } from '../core.ts';
import { writeJson } from '../json.ts';
import { listTables } from '../lists.ts';

/**
 * Supplies the parts from which reports are put together. One group describes the form: `field` is
 * the base, on which choices, records and dates build. Another reads what the user has entered,
 * finds the record and filters rows by the period. The rest adds up and prints amounts and days.
 * `reportOf` finds a finished report in the shared `reports`, which must be filled before.
 */
const money = new Intl.NumberFormat('tr-TR', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
/**
 * `Big` rounds the decimal text itself, so "2.345" gives "2,35", and null or "" gives "0,00". A
 * text that is no number throws. The cast is only for TypeScript: `format` receives a string.
 */
export const amount = (value: unknown): string =>
  money.format(new Big(String(value || 0)).toFixed(2) as unknown as number);
/**
 * Turns "2026-03-01 08:00" into "01.03.2026"; null gives "".
 */
export const day = (value: unknown) =>
  String(value ?? '')
    .slice(0, 10)
    .split('-')
    .reverse()
    .join('.');

/**
 * The prefix puts the user's input into `param`, under this name. `more` comes last and may
 * replace the defaults, such as `mandatory`.
 */
export const field = (name: string, title: string, widgettype: string, more: Row = {}): Row => ({
  fieldname: `param.${name}`,
  title,
  widgettype,
  show: true,
  mandatory: false,
  readonly: false,
  ...more,
});
/**
 * `first` is the value of the option chosen at the start, not its position. Without it the first
 * option is taken, so `options` must not be empty then.
 */
export const choice = (name: string, title: string, options: [unknown, string][], first = options[0]![0]) =>
  field(name, title, 'combo', { widgetinit: writeJson(options), default: first });
/**
 * The values are texts, not booleans: 'False' is truthy, so a report has to compare it.
 */
export const yesNo = (name: string, title: string, first: 'True' | 'False') =>
  choice(
    name,
    title,
    [
      ['True', 'Evet'],
      ['False', 'Hayır'],
    ],
    first,
  );
/**
 * The field is always called `_key`, so a form has room for one such record. An unknown list gives
 * no further columns instead of an error.
 */
export const record = (title: string, targetscreenid: string, targetresultkey: string) =>
  field('_key', title, 'lookup', {
    targetscreenid,
    targetresultkey,
    infofields: lookupInfoOf(listTables[targetscreenid] ?? '')?.furtherColumns ?? [],
    filter: [],
  });

/**
 * Refuses with the caller's text, so that reports can go on without checking for a missing record.
 */
export const wanted = ({ db }: CallContext, key: unknown, text: string): Row => {
  const row = db.find(key);
  if (!row) throw refusal(text);
  return row;
};

/** Both days included; an empty end is open. */
export const within =
  ({ tarihbaslangic: from, tarihbitis: to }: Row) =>
  (row: Row) =>
    (!from || String(row.tarih) >= String(from)) && (!to || String(row.tarih).slice(0, 10) <= String(to));
/**
 * An open end stays blank: "01.01.2026 - ".
 */
export const period = ({ tarihbaslangic: from, tarihbitis: to }: Row): [string, string] => [
  'Dönem',
  `${day(from)} - ${day(to)}`,
];

export const dates = ({ db }: CallContext) => [
  field('tarihbaslangic', 'Başlangıç Tarihi', 'date', { default: `${db.day().slice(0, 4)}-01-01` }),
  field('tarihbitis', 'Bitiş Tarihi', 'date', { default: db.day() }),
];

/**
 * Adds with `Big`, which keeps decimal fractions exact; without rows the sum is 0.
 */
export const total = (rows: Row[], name: string) =>
  rows.reduce((sum, row) => sum.plus(String(row[name] || 0)), new Big(0));
export const byDay = (a: Row, b: Row) => String(a.tarih).localeCompare(String(b.tarih));
/** Every area brings its own. */
export const reports: Record<string, Report> = {};

/**
 * The first design is the one chosen at the start.
 */
const DESIGNS: [number, string][] = [
  [1, 'Standart Tasarım'],
  [2, 'Karakter Tasarım'],
];
export const designField = () => choice('tasarim_key', 'Tasarım', DESIGNS);

/** A company's own report says the same as the standard one, under a title of its own. */
export function reportOf(code: unknown, { db }: CallContext): Report {
  // An own code is replaced by the standard code behind it; any other code is looked up as it is.
  const own = db.table('rpr_ozelrapor').find(row => row.raporkodu === code);
  const report = reports[String(own?.bagliraporkodu ?? code)];
  if (!report) throw failure(`${code}: bu rapor deneme sunucusunda yok.`);
  const title = own?.raporadi;
  // A copy, because the standard report in `reports` is shared and must keep its title. The title
  // is set twice: on the report, for the form, and on the content, for the paper.
  return own
    ? { ...report, title, createContent: (...asked) => ({ ...report.createContent(...asked), title }) }
    : report;
}

/**
 * What the demo company is made of: its areas, and their tables in memory. standardMethods.ts answers the calls on them.
 *
 * AN AREA is a folder beside this file whose index.ts exports `area`. Nothing else names it. All of this is a whole one:
 *
 *   import type { Area } from '../core.ts';
 *   import { recordReport } from '../reports/standardReports.ts';
 *
 *   export const area: Area = {
 *     // A form: page title → columns. "*" must be filled, "#" is numbered by the server; more marks in screenTemplates.ts.
 *     // From here the table has its five calls, `ote_blok_listele`, `_getir`, `_ekle`, `_guncelle` and `_sil`,
 *     // a list `ote9050`, and eight invented rows.
 *     forms: {
 *       ote9051: ['ote_blok', { Blok: '*kodu# *aciklama _key_sis_sube katsayisi durum' }],
 *       ote1201: ['ote_fis', {
 *         Genel: '*fisno# *tarih aciklama _key_sis_sube',
 *         'm_kalemler:ote_fis_kalemi Kalemler': '*_key_ote_blok borc alacak aciklama',   // its lines
 *       }],
 *     },
 *     // Lists that have no form, or another code than theirs: code → table.
 *     lists: { ote9052: 'ote_blok' },
 *     // What the columns are called, and what they are, where columns.ts doesn't know it or their names don't say it.
 *     words: `
 *       katsayisi        Kat Sayısı       numeric:0
 *       ote_blok.durum   Durumu           A=Açık|K=Kapalı
 *     `,
 *     // What a lookup calls the record, the column that it shows, and more of them.
 *     records: 'ote_blok   Blok   kodu aciklama',
 *     // Columns that rows take from what they refer to.
 *     joins: { blokadi: ['_key_ote_blok.aciklama'] },
 *     // The rights that exist, after their module: "ote9050*:05" is `ote.ote9050` with the usual .00 to .04 (list, view,
 *     // add, change, remove) and .05; "-" is the code alone.
 *     rights: 'ote ote9050*:05 ote1200*',
 *     // On paper: one row with its columns. `listing` has rows with their sums.
 *     reports: { ote1201a: recordReport('Fiş', 'ote1200', 'fisno', 'tarih aciklama') },
 *     // In the main menu, unless it stands there already.
 *     menu: `
 *       Otel ico_otel
 *         Ote9050 Bloklar
 *     `,
 *   };
 *
 * ROWS come from the names of their columns: `_key_sis_sube` is a branch, `tarih` a day before today, `adsoyad` a
 * person, `toplam` what the lines' `tutari` come to. Say more where it matters:
 * `samples: { ote_blok: [12, 'sirano', { aciklama: 'Deniz|Bahçe|Havuz' }] }` makes 12, with a column more than the form
 * has, and names of their own ("…|…" in turn, [100, 900] an amount between, a function of the row's number and `db`, else
 * the value for all).
 * Rows that tests and rules need one by one are stored by `seed(db)`: `db.add('ote_blok', { kodu: 'A' })` returns the
 * row with its key. A reference is the other row's key (`_key_ote_blok: row._key`), lines are lists called `m_…`.
 *
 * BALANCES AND MOVEMENTS are never stored. `ledgers: { otel: 'ote_fis.m_kalemler' }` makes every line a booking with
 * `borc` and `alacak`, and `balances: { ote_blok: 'otel' }` gives `ote_blok_listele` its `bakiye` and answers
 * `ote_blok_hareket_listele`. A ledger may also be a function of `db`; areas add to the same one.
 *
 * RIGHTS are never made from the client's source: a screen that asks for one that no area names is closed to everybody,
 * and a test says so. What the demo users hold of them stands in system/rights.ts.
 *
 * The rest, for what isn't just a table:
 * - `methods` are calls of their own; they win over the verbs: `(args, ctx) => ({ result })`. Code 200 is added.
 *   `throw refuse('…')` answers 202 with `errors`, `throw fail('…')` 400 with `msg`; then nothing may be stored yet.
 * - `views` are computed lists: a function gives the rows; filters, search, sorts and paging follow by themselves.
 * - `before[table](row, ctx, old)` runs before a row is stored: it completes the row or refuses it.
 * - `stored[table](row, ctx, old)` runs after that, for what other tables keep of it.
 * - `tables` exist although nothing above gives them rows.
 * - `after` names the areas whose rows this one refers to; the trade (accounts, stock, money, documents) always is.
 * - `parameters` and `texts` are company parameters and messages by their code.
 * `ctx` holds the caller (`user`, `login`), the company's tables (`db`), the clock and the evaluator (`list`).
 * What lives as long as a login (open editing sessions) is kept in `ctx.login.notes`.
 */
import Big from 'big.js';
import { companyOf } from './companies.ts';
import { keyOf } from './json.ts';
import type { Row } from './queryRows.ts';

export type { Row } from './queryRows.ts';
export type Reply = { code?: number | string; msg?: string; result?: unknown; [more: string]: unknown };
export type Method = (args: Row, ctx: CallContext) => Reply | undefined;
type StoringHook = (row: Row, ctx: CallContext, old?: Row) => void;
/** Columns by page: see screenTemplates.ts. A screen that depends on more than its table gives its pages itself. */
export type FormPages = [table: string, pages: Record<string, string>];
export type FormTemplate = FormPages | ((ctx: CallContext) => Row[]);
/** Rows to invent: see sampleRows.ts. */
export type SampleRows = [count: number, columns: string, given?: Record<string, unknown>];
/** Where a list takes a column from that its rows don't have: see columns.ts. */
export type ColumnSource = string | ((row: Row, db: Db) => unknown);
export type Area = {
  dependsOn?: string[];
  tables?: string[];
  sampleRows?: Record<string, SampleRows>;
  balances?: Record<string, string>;
  lists?: Record<string, string>;
  rights?: string;
  reports?: Record<string, Report>;
  menu?: string;
  parameters?: Record<string, string | number>;
  messages?: Record<string, string>;
  seed?: (db: Db) => void;
  methods?: Record<string, Method>;
  computedLists?: Record<string, (args: Row, ctx: CallContext) => Row[]>;
  beforeStoring?: Record<string, StoringHook>;
  afterStoring?: Record<string, StoringHook>;
  ledgers?: Record<string, string | ((db: Db) => Row[])>;
  forms?: Record<string, FormTemplate>;
  joinedColumns?: Record<string, ColumnSource[]>;
  columnTitles?: string;
  lookups?: string;
};

export type Report = {
  title: string;
  /** The parameter page's fields, after the design; further pages. */
  parameterFields: (ctx: CallContext) => Row[];
  parameterPages?: (ctx: CallContext) => Row[];
  /** Names the functions that fill branch and warehouse choices on the client. */
  clientFunctions?: string;
  createContent: (param: Row, ctx: CallContext) => ReportContent;
};

/** A report as such, before it becomes a PDF or text for a printer. */
export type ReportContent = {
  title: string;
  /** Above the table: name and value. */
  details: [string, string][];
  /** Title and width in letters; amounts stand at the right. */
  columns: [title: string, width: number, side?: 'right'][];
  rows: string[][];
  /** Below the table. */
  totals: [string, string][];
};

export type Login = {
  id: string;
  user: Row;
  lang: string;
  /** Calls on an open document name no company: it is the one of the call before. */
  company?: number;
  state: Map<string, any>;
};
export type CallContext = {
  db: Db;
  companies: Db[];
  forms: Record<string, FormTemplate>;
  menus: string[];
  user: Row;
  login: Login;
  now: () => Date;
  today: () => string;
  /** The rows as a list call returns them: with joined texts, filtered, sorted, one page. */
  queryRows: (rows: Row[], args: Row) => Row[];
  /** All bookings of a kind: 'cari', 'stok', 'kasa', 'banka' … */
  ledger: (name: string) => Row[];
  /** Another method, with this call's session: `ctx.call('scf_stokkart_getir', { key })`. */
  call: (method: string, args: Row) => Reply;
  /** Something the server doesn't know; tests fail on it. */
  reportUnknown: (what: string) => void;
};

export class ReplyError extends Error {
  reply: Reply;
  constructor(reply: Reply) {
    super(reply.msg);
    this.reply = reply;
  }
}
export const refusal = (...errors: string[]) => new ReplyError({ code: 202, msg: errors[0], errors });
export const failure = (msg: string, code = 400) => new ReplyError({ code, msg });

export const dayOf = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(n => String(n).padStart(2, '0')).join('-');
export const timeOf = (date: Date) =>
  [date.getHours(), date.getMinutes(), date.getSeconds()].map(n => String(n).padStart(2, '0')).join(':');
/** Amounts, quantities and rates travel as texts of ten places. */
export const decimal = (value: number | string) => new Big(value || 0).toFixed(10);

/** Documents and slips, as long as the list asks for no order of its own. */
export const newestFirst = (a: Row, b: Row) =>
  a.tarih === b.tarih ? (a._key < b._key ? 1 : -1) : a.tarih < b.tarih ? 1 : -1;

export type Db = ReturnType<typeof createDb>;
/** Keys lie beyond 2^53 and follow one another, so a key that was a double anywhere hits another record at once. */
export const createKeyIndex = (company: number) => ({
  lastKey: companyOf({ company }).lastKeyBefore,
  rowsByKey: new Map<bigint, Row>(),
});

export function createDb(
  company: number,
  now: () => Date,
  keyIndex = createKeyIndex(company),
  tables = new Map<string, Row[]>(),
) {
  const { rowsByKey } = keyIndex;
  const nextKey = () => ++keyIndex.lastKey;

  /** Makes a row and its lines findable by key; those without one get it here. */
  function indexRow(row: Row): Row {
    row._key ||= nextKey();
    rowsByKey.set(row._key, row);
    for (const field in row)
      if (field.startsWith('m_') && isLines(field, row[field]))
        for (const line of row[field] ?? []) if (isRow(line)) indexRow(line);
    return row;
  }

  return {
    company,
    ...companyOf({ company }).currencyKeys,
    tables,
    now,
    nextKey,
    /** A day counted from today: the company never grows old. */
    day: (offset = 0) => {
      const date = now();
      date.setDate(date.getDate() + offset);
      return dayOf(date);
    },
    table(name: string): Row[] {
      if (!tables.has(name)) tables.set(name, []);
      return tables.get(name)!;
    },
    find: (key: unknown): Row | undefined => rowsByKey.get(keyOf(key)),
    add(table: string, values: Row): Row {
      const row: Row = { _key: 0n, ...values };
      row._cdate ??= `${dayOf(now())} ${timeOf(now())}`;
      const rows = this.table(table);
      if (rows[0] && '_date' in rows[0]) row._date ??= row._cdate;
      // A filter such as `_key_scf_fatura` = 0 must find new rows too, so they get every column of the table.
      for (const [field, value] of Object.entries(rows[0] ?? {})) row[field] ??= emptyValueLike(field, value);
      rows.push(indexRow(row));
      return row;
    },
    indexRow: indexRow,
    remove(table: string, row: Row) {
      const rows = this.table(table);
      const place = rows.indexOf(row);
      if (place < 0) throw failure('Kayıt bulunamadı.');
      rows.splice(place, 1);
      rowsByKey.delete(row._key);
    },
  };
}

const emptyFlags: Row = { iptal: '-', kilitli: 'f', durum: 'A' };
function emptyValueLike(field: string, example: unknown) {
  if (field in emptyFlags) return emptyFlags[field];
  if (isReference(field)) return 0;
  if (Array.isArray(example)) return [];
  if (typeof example === 'number') return 0;
  return isAmount(example) ? decimal(0) : '';
}

export const isReference = (field: string) => field.startsWith('_key_');
export const isLines = (field: string, value: unknown): value is any[] | null =>
  field.startsWith('m_') && (Array.isArray(value) || value === null);

export const isRow = (value: unknown): value is Row =>
  value !== null && typeof value === 'object' && !Array.isArray(value);

export const isAmount = (value: unknown): boolean => /^-?\d+\.\d{10}$/.test(String(value));

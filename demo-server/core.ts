/**
 * The tables of the demo company in memory, and the types of an area. standardMethods.ts answers the calls.
 *
 * AN AREA is a part of the company, such as its hotel: a folder beside this file whose index.ts exports `area`. Nothing else names it.
 * This is a whole one:
 *
 *   import type { Area } from '../core.ts';
 *   import { recordReport } from '../reports/standardReports.ts';
 *
 *   export const area: Area = {
 *     // A form, by the code of its template: table, and the columns of each page. "*" is mandatory, "#" is numbered by the server; more
 *     // marks in screenTemplates.ts. That alone gives the table its five methods, `ote_blok_listele`, `_getir`, `_ekle`, `_guncelle` and
 *     // `_sil`, a list `ote9050`, and eight invented rows.
 *     forms: {
 *       ote9051: ['ote_blok', { Blok: '*kodu# *aciklama _key_sis_sube katsayisi durum' }],
 *       ote1201: ['ote_fis', {
 *         Genel: '*fisno# *tarih aciklama _key_sis_sube',
 *         'm_kalemler:ote_fis_kalemi Kalemler': '*_key_ote_blok borc alacak aciklama',   // its lines
 *       }],
 *     },
 *     // Lists without a form, or with another code than their form's: code and table.
 *     lists: { ote9052: 'ote_blok' },
 *     // Title and kind of columns that columns.ts doesn't know.
 *     columnTitles: `
 *       katsayisi        Kat Sayısı       numeric:0
 *       ote_blok.durum   Durumu           A=Açık|K=Kapalı
 *     `,
 *     // How a lookup calls the table, the column that it shows, and further ones.
 *     lookups: 'ote_blok   Blok   kodu aciklama',
 *     // Columns that lists take from linked records.
 *     joinedColumns: { blokadi: ['_key_ote_blok.aciklama'] },
 *     // All rights that exist, after their module: "ote9050*:05" is `ote.ote9050` with the standard rights .00 to .04 (list, view, add,
 *     // change, remove) and .05; "-" is the code alone.
 *     rights: 'ote ote9050*:05 ote1200*',
 *     // A report about one record with these columns. `listReport` makes one of many rows with their sums.
 *     reports: { ote1201a: recordReport('Fiş', 'ote1200', 'fisno', 'tarih aciklama') },
 *     // Entries of the main menu.
 *     menu: `
 *       Otel ico_otel
 *         Ote9050 Bloklar
 *     `,
 *   };
 *
 * ROWS are invented by the names of their columns: `_key_sis_sube` links to a branch, `tarih` is a day before today, `adsoyad` a person's
 * name, `toplam` the sum of the lines' `tutari`. Where values matter, say more:
 * `sampleRows: { ote_blok: [12, 'sirano', { aciklama: 'Deniz|Bahçe|Havuz' }] }` makes 12 rows, with a column that the form lacks, and
 * these names in turn. [100, 900] is an amount between the two, a function is called with the row's number and `db`, anything else is
 * the value of all rows.
 * Rows that tests or rules need exactly so are stored by `seed(db)`: `db.add('ote_blok', { kodu: 'A' })` returns the row with its key. A
 * link is the other row's key (`_key_ote_blok: row._key`), lines are arrays in fields called `m_…`.
 *
 * BALANCES AND MOVEMENTS are never stored. A ledger is a list of bookings with `borc` (debit) and `alacak` (credit), made from documents:
 * `ledgers: { otel: 'ote_fis.m_kalemler' }` makes each line a booking, and `balances: { ote_blok: 'otel' }` gives `ote_blok_listele` its
 * `bakiye` (balance) and answers `ote_blok_hareket_listele` (movements). A ledger can also be a function of `db`, and several areas can add
 * to the same one.
 *
 * RIGHTS must be named in an area: a screen that asks for another one is closed to everybody, and a test reports it. Which of them the demo
 * users have stands in system/rights.ts.
 *
 * What isn't just a table is explained at the fields of `Area`, such as `methods`.
 */
import Big from 'big.js';
import { companyOf } from './companies.ts';
import { keyOf } from './json.ts';
import type { Row } from './queryRows.ts';

export type { Row } from './queryRows.ts';
/** What a method answers. Without a `code` it is 200, success. */
export type Reply = { code?: number | string; msg?: string; result?: unknown; [more: string]: unknown };
/** Answers a call of the server. To refuse it, it throws a `refusal` or a `failure`. */
export type Method = (args: Row, ctx: CallContext) => Reply | undefined;
/** `old`: the row as it was stored before; undefined for a new one. */
type StoringHook = (row: Row, ctx: CallContext, old?: Row) => void;
/** A table, and its columns by page (see screenTemplates.ts). */
export type FormPages = [table: string, pages: Record<string, string>];
/** A screen that depends on more than its table is a function that returns its pages. */
export type FormTemplate = FormPages | ((ctx: CallContext) => Row[]);
/** How many rows to invent, columns that the form lacks, and values of chosen columns (see sampleRows.ts). */
export type SampleRows = [count: number, columns: string, given?: Record<string, unknown>];
/**
 * Where a list finds a column that its rows don't have: "_key_sis_sube.subeadi", or a function. Undefined: the next
 * source is tried.
 */
export type ColumnSource = string | ((row: Row, db: Db) => unknown);
/** A part of the demo company. The head of this file explains it with an example. */
export type Area = {
  /**
   * Areas whose rows this one refers to, by their folders. Without it `['documents']`, which itself depends on
   * accounts, products, cash boxes and banks.
   */
  dependsOn?: string[];
  /** Tables that exist although no form and no sample rows name them. */
  tables?: string[];
  /** Rows to invent, by table. */
  sampleRows?: Record<string, SampleRows>;
  /** The ledger that has a table's bookings, by table: gives its list a balance, and answers its list of movements. */
  balances?: Record<string, string>;
  /** The table that a list shows, by the list's code, where it isn't the code of the table's form with 0 at its end. */
  lists?: Record<string, string>;
  /** All rights that exist in this area. */
  rights?: string;
  /** By their codes. */
  reports?: Record<string, Report>;
  /** Its entries in the main menu. */
  menu?: string;
  /** Company parameters by their codes. */
  parameters?: Record<string, string | number>;
  /** Texts that the app knows only by their codes. */
  messages?: Record<string, string>;
  /** Stores rows that can't be invented, because tests or rules need them exactly so. */
  seed?: (db: Db) => void;
  /** Answer calls of their own, `(args, ctx) => ({ result })`, before computed lists and the standard methods do. */
  methods?: Record<string, Method>;
  /**
   * Functions that return the rows of a list, by its method. Filters, search, sorting and paging follow by themselves.
   */
  computedLists?: Record<string, (args: Row, ctx: CallContext) => Row[]>;
  /** Completes or refuses a row before it is stored, by table. */
  beforeStoring?: Record<string, StoringHook>;
  /** Changes other tables after a row was stored, by table. */
  afterStoring?: Record<string, StoringHook>;
  /** Bookings by the ledger's name: "table.m_lines", or a function that returns them. Areas add to the same ledger. */
  ledgers?: Record<string, string | ((db: Db) => Row[])>;
  /** By the codes of their templates. */
  forms?: Record<string, FormTemplate>;
  /** Columns that lists take from linked records. */
  joinedColumns?: Record<string, ColumnSource[]>;
  /** Title and kind of columns, a line for each (see columns.ts). */
  columnTitles?: string;
  /** How a lookup calls a table and which columns it shows, a line for each table (see columns.ts). */
  lookups?: string;
};

export type Report = {
  title: string;
  /** Returns the fields that the user fills in before, without the choice of a design. */
  parameterFields: (ctx: CallContext) => Row[];
  /** Returns further pages of parameters. */
  parameterPages?: (ctx: CallContext) => Row[];
  /** Names the app's functions that fill choices of branches and warehouses. */
  clientFunctions?: string;
  /** Returns the report for the parameters that the user has entered. */
  createContent: (param: Row, ctx: CallContext) => ReportContent;
};

/** A report before it becomes a PDF or a text for a printer. */
export type ReportContent = {
  title: string;
  /** Names and values above the table. */
  details: [string, string][];
  /** Widths are in letters. */
  columns: [title: string, width: number, side?: 'right'][];
  rows: string[][];
  /** Names and values below the table. */
  totals: [string, string][];
};

export type Login = {
  id: string;
  /** Row of the table of users. */
  user: Row;
  lang: string;
  /** Company of the last call: 1 or 2. Calls on an open document name none and mean this one. */
  company?: number;
  /** What lasts as long as the login, such as its open documents, under a name that the area chooses. */
  state: Map<string, any>;
};
/** What each method is given besides its arguments. */
export type CallContext = {
  /** The tables of the company that the call is for. */
  db: Db;
  /** The tables of both companies. */
  companies: Db[];
  forms: Record<string, FormTemplate>;
  menus: string[];
  /** The caller's row in the table of users. */
  user: Row;
  login: Login;
  /** Returns the server's time, which tests can set. */
  now: () => Date;
  /** Returns the server's day, such as "2026-03-01". */
  today: () => string;
  /**
   * Returns rows as a list does: filtered, sorted, one page, without their lines and with the columns of linked
   * records.
   */
  queryRows: (rows: Row[], args: Row) => Row[];
  /** Returns all bookings of a ledger, such as 'cari', 'stok', 'kasa' or 'banka'. They are computed anew each time. */
  ledger: (name: string) => Row[];
  /** Calls another method as the same user and returns its reply. Throws if that method refuses. */
  call: (method: string, args: Row) => Reply;
  /** Notes a name that the demo server doesn't have, such as "field renk", and goes on. Tests fail if there is one. */
  reportUnknown: (what: string) => void;
};

/** Ends a call with a reply of its own. What was stored before stays stored, so throw it first. */
export class ReplyError extends Error {
  reply: Reply;
  constructor(reply: Reply) {
    super(reply.msg);
    this.reply = reply;
  }
}
/**
 * Creates the error that refuses a call for a reason that the user is shown: code 202 with `errors`. The caller throws
 * it.
 */
export const refusal = (...errors: string[]) => new ReplyError({ code: 202, msg: errors[0], errors });
/**
 * Creates the error that ends a call with a code and `msg`, such as for a record that isn't there. The caller throws
 * it.
 */
export const failure = (msg: string, code = 400) => new ReplyError({ code, msg });

/** Returns a date's day, such as "2026-03-01". */
export const dayOf = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(n => String(n).padStart(2, '0')).join('-');
/** Returns a date's time, such as "08:05:00". */
export const timeOf = (date: Date) =>
  [date.getHours(), date.getMinutes(), date.getSeconds()].map(n => String(n).padStart(2, '0')).join(':');
/** Returns a number as the server writes amounts, quantities and rates: 3 gives "3.0000000000", '' gives zero. */
export const decimal = (value: number | string) => new Big(value || 0).toFixed(10);

/** Compares two documents or slips for the order that lists have unless they are asked for another one. */
export const newestFirst = (a: Row, b: Row) =>
  a.tarih === b.tarih ? (a._key < b._key ? 1 : -1) : a.tarih < b.tarih ? 1 : -1;

/** The tables of one company. */
export type Db = ReturnType<typeof createDb>;
/**
 * Creates the index of a company's records by their keys. Keys lie beyond 2^53 and follow one another: one that was
 * rounded to a double anywhere hits another record at once.
 */
export const createKeyIndex = (company: number) => ({
  lastKey: companyOf({ company }).lastKeyBefore,
  rowsByKey: new Map<bigint, Row>(),
});

/** Creates a company's tables. `keyIndex` and `tables`: those of a copied company. */
export function createDb(
  company: number,
  now: () => Date,
  keyIndex = createKeyIndex(company),
  tables = new Map<string, Row[]>(),
) {
  const { rowsByKey } = keyIndex;
  const nextKey = () => ++keyIndex.lastKey;

  /** Gives a row and its lines the keys that they lack, makes them findable by key, and returns the row. */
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
    /** Returns the day that is so many days from today: -1 gives yesterday. The company never grows old. */
    day: (offset = 0) => {
      const date = now();
      date.setDate(date.getDate() + offset);
      return dayOf(date);
    },
    /** Returns the rows of a table, to be read or changed. Creates the table if there is none. */
    table(name: string): Row[] {
      if (!tables.has(name)) tables.set(name, []);
      return tables.get(name)!;
    },
    /** Returns the record or line with this key, whatever its table. Undefined if there is none. */
    find: (key: unknown): Row | undefined => rowsByKey.get(keyOf(key)),
    /**
     * Stores a row and returns it, with a new key unless it has one, and with all columns that the table has. Calls no
     * `beforeStoring` and `afterStoring`.
     */
    add(table: string, values: Row): Row {
      const row: Row = { _key: 0n, ...values };
      row._cdate ??= `${dayOf(now())} ${timeOf(now())}`;
      const rows = this.table(table);
      if (rows[0] && '_date' in rows[0]) row._date ??= row._cdate;
      // New rows get all columns of the table, so that a filter such as `_key_scf_fatura` = 0 finds them, too.
      for (const [field, value] of Object.entries(rows[0] ?? {})) row[field] ??= emptyValueLike(field, value);
      rows.push(indexRow(row));
      return row;
    },
    indexRow,
    /** Removes a row. Throws a `failure` if the table doesn't have it. */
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
/** Returns what a column has as long as nobody sets it. `example`: the value in another row. */
function emptyValueLike(field: string, example: unknown) {
  if (field in emptyFlags) return emptyFlags[field];
  if (isReference(field)) return 0;
  if (Array.isArray(example)) return [];
  if (typeof example === 'number') return 0;
  return isAmount(example) ? decimal(0) : '';
}

/** Returns whether a column holds the key of another record. */
export const isReference = (field: string) => field.startsWith('_key_');
/** Returns whether a column holds lines. Null are lines that the client hasn't changed. */
export const isLines = (field: string, value: unknown): value is any[] | null =>
  field.startsWith('m_') && (Array.isArray(value) || value === null);

export const isRow = (value: unknown): value is Row =>
  value !== null && typeof value === 'object' && !Array.isArray(value);

/** Returns whether a value is written as the server writes amounts: "3.0000000000". */
export const isAmount = (value: unknown): boolean => /^-?\d+\.\d{10}$/.test(String(value));

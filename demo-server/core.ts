/**
 * The demo server's tables in memory and the five verbs on them.
 *
 * AN AREA is a folder beside this file whose index.ts exports `area`. Nothing else names it. All of this is a whole one:
 *
 *   import type { Area } from '../core.ts';
 *
 *   export const area: Area = {
 *     // A form: page title → columns. "*" must be filled, "#" is numbered by the server; more marks in forms.ts.
 *     // From here the table has its five calls, `ote_blok_listele`, `_getir`, `_ekle`, `_guncelle` and `_sil`,
 *     // and eight invented rows.
 *     forms: {
 *       ote9051: ['ote_blok', { Blok: '*kodu# *aciklama _key_sis_sube katsayisi durum' }],
 *       ote1201: ['ote_fis', {
 *         Genel: '*fisno# *tarih aciklama _key_sis_sube',
 *         'm_kalemler:ote_fis_kalemi Kalemler': '*_key_ote_blok borc alacak aciklama',   // its lines
 *       }],
 *     },
 *     // Only where the client's list has a code that lists.ts doesn't know: code → table.
 *     lists: { ote9050: 'ote_blok' },
 *     // What the columns are called, and what they are, where words.ts doesn't know it or their names don't say it.
 *     words: `
 *       katsayisi        Kat Sayısı       numeric:0
 *       ote_blok.durum   Durumu           A=Açık|K=Kapalı
 *     `,
 *     // What a lookup calls the record, the column that it shows, and more of them.
 *     records: 'ote_blok   Blok   kodu aciklama',
 *     // Columns that rows take from what they refer to.
 *     joins: { blokadi: ['_key_ote_blok.aciklama'] },
 *     // In the main menu, unless it stands there already.
 *     menu: `
 *       Otel ico_otel
 *         Ote9050 Bloklar
 *     `,
 *   };
 *
 * ROWS come from the names of their columns: `_key_sis_sube` is a branch, `tarih` a day before today, `adsoyad` a
 * person. Say more where it matters: `samples: { ote_blok: [12, 'sirano', { aciklama: 'Deniz|Bahçe|Havuz' }] }` makes 12,
 * with a column more than the form has, and names of their own
 * ("…|…" in turn, [100, 900] an amount between, a function of the row's number and `db`, else the value for all).
 * Rows that tests and rules need one by one are stored by `seed(db)`: `db.add('ote_blok', { kodu: 'A' })` returns the
 * row with its key. A reference is the other row's key (`_key_ote_blok: row._key`), lines are lists called `m_…`.
 *
 * BALANCES AND MOVEMENTS are never stored. `ledgers: { otel: 'ote_fis.m_kalemler' }` makes every line a booking with
 * `borc` and `alacak`, and `balances: { ote_blok: 'otel' }` gives `ote_blok_listele` its `bakiye` and answers
 * `ote_blok_hareket_listele`. A ledger may also be a function of `db`; areas add to the same one.
 *
 * RIGHTS are no part of an area: system/rights.ts has all that exist, and the roles of the demo users.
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
import { bookingsOf, movementsOf, withBalances } from './balances.ts';
import { evaluate, type Row } from './evaluate.ts';
import type { Form } from './forms.ts';
import { keyOf } from './json.ts';
import { lists } from './lists.ts';
import { addDeclared, addFormSamples, type Sample } from './samples.ts';
import { addJoins, addRecords, addWords, type Join, joins } from './words.ts';

export type { Row } from './evaluate.ts';
export type Reply = { code?: number | string; msg?: string; result?: unknown; [more: string]: unknown };
export type Method = (args: Row, ctx: Ctx) => Reply | undefined;
type Step = (row: Row, ctx: Ctx, old?: Row) => void;
export type Area = {
  after?: string[];
  tables?: string[];
  samples?: Record<string, Sample>;
  balances?: Record<string, string>;
  lists?: Record<string, string>;
  menu?: string;
  parameters?: Record<string, string | number>;
  texts?: Record<string, string>;
  seed?: (db: Db) => void;
  methods?: Record<string, Method>;
  views?: Record<string, (args: Row, ctx: Ctx) => Row[]>;
  before?: Record<string, Step>;
  stored?: Record<string, Step>;
  ledgers?: Record<string, string | ((db: Db) => Row[])>;
  forms?: Record<string, Form>;
  joins?: Record<string, Join[]>;
  words?: string;
  records?: string;
};

export type Login = {
  id: string;
  user: Row;
  lang: string;
  /** Calls on an open document name no company: it is the one of the call before. */
  company?: number;
  notes: Map<string, any>;
};
export type Ctx = {
  db: Db;
  companies: Db[];
  forms: Record<string, Form>;
  menus: string[];
  user: Row;
  login: Login;
  now: () => Date;
  today: () => string;
  /** The rows as a list call returns them: with joined texts, filtered, sorted, one page. */
  list: (rows: Row[], args: Row) => Row[];
  /** All bookings of a kind: 'cari', 'stok', 'kasa', 'banka' … */
  ledger: (name: string) => Row[];
  /** Another method, with this call's session: `ctx.call('scf_stokkart_getir', { key })`. */
  call: (method: string, args: Row) => Reply;
  /** Something the server doesn't know; tests fail on it. */
  unknown: (what: string) => void;
};

export class Refusal extends Error {
  reply: Reply;
  constructor(reply: Reply) {
    super(reply.msg);
    this.reply = reply;
  }
}
export const refuse = (...errors: string[]) => new Refusal({ code: 202, msg: errors[0], errors });
export const fail = (msg: string, code = 400) => new Refusal({ code, msg });

export const dayText = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(n => String(n).padStart(2, '0')).join('-');
export const timeText = (date: Date) =>
  [date.getHours(), date.getMinutes(), date.getSeconds()].map(n => String(n).padStart(2, '0')).join(':');
/** Amounts, quantities and rates travel as texts of ten places. */
export const decimal = (value: number | string) => Number(value || 0).toFixed(10);

/** Keys lie beyond 2^53 and follow one another, so a key that was a double anywhere hits another record at once. */
export const TL_KEY = 9223365439785136625n;

export type Db = ReturnType<typeof createDb>;
/** Both companies take their keys from one series and find each other's records: they share definitions. */
export const createKeys = () => ({ last: TL_KEY + 375n, index: new Map<bigint, Row>() });

export function createDb(
  company: number,
  now: () => Date,
  keys = createKeys(),
  tables = new Map<string, Row[]>(),
) {
  const { index } = keys;
  const nextKey = () => ++keys.last;

  /** Makes a row and its lines findable by key; those without one get it here. */
  function remember(row: Row): Row {
    row._key ||= nextKey();
    index.set(row._key, row);
    for (const field in row)
      if (field.startsWith('m_') && isLines(field, row[field]))
        for (const line of row[field] ?? []) if (isRow(line)) remember(line);
    return row;
  }

  return {
    company,
    tables,
    now,
    nextKey,
    /** A day counted from today: the company never grows old. */
    day: (offset = 0) => {
      const date = now();
      date.setDate(date.getDate() + offset);
      return dayText(date);
    },
    table(name: string): Row[] {
      if (!tables.has(name)) tables.set(name, []);
      return tables.get(name)!;
    },
    find: (key: unknown): Row | undefined => index.get(keyOf(key)),
    add(table: string, values: Row): Row {
      const row: Row = { _key: 0n, ...values };
      row._cdate ??= `${dayText(now())} ${timeText(now())}`;
      const rows = this.table(table);
      // A filter such as `_key_scf_fatura` = 0 must find new rows too, so they get every column of the table.
      for (const [field, value] of Object.entries(rows[0] ?? {})) row[field] ??= unset(field, value);
      rows.push(remember(row));
      return row;
    },
    remember,
    remove(table: string, row: Row) {
      const rows = this.table(table);
      const place = rows.indexOf(row);
      if (place < 0) throw fail('Kayıt bulunamadı.');
      rows.splice(place, 1);
      index.delete(row._key);
    },
  };
}

/** Names under which one table is also called. */
const aliases: Record<string, string> = {
  sis_tumtakvim_girdi: 'sis_takvim_girdi',
  scf_seri: 'scf_serilot',
  scf_lot: 'scf_serilot',
  miy_potansiyel: 'scf_carikart',
  ote_hk_oda: 'ote_oda',
  per_kidem_ihbar: 'per_tazminat',
  per_icra_nafaka: 'per_icra_dosyasi',
  per_ekodemekesinti_fisleri: 'per_ekodemekesinti',
};

const unsetFlags: Row = { iptal: '-', kilitli: 'f', durum: 'A' };
function unset(field: string, example: unknown) {
  if (field in unsetFlags) return unsetFlags[field];
  if (isReference(field)) return 0;
  if (Array.isArray(example)) return [];
  if (typeof example === 'number') return 0;
  return isAmount(example) ? decimal(0) : '';
}

const isReference = (field: string) => field.startsWith('_key_');
const isLines = (field: string, value: unknown): value is any[] | null =>
  field.startsWith('m_') && (Array.isArray(value) || value === null);

/** A field of a list row: its own, or the text of the row it refers to. */
function cellOf(db: Db, row: Row, field: string): unknown {
  if (field in row) return row[field];
  for (const path of joins[field] ?? []) {
    if (typeof path === 'function') {
      const value = path(row, db);
      if (value !== undefined) return value;
      continue;
    }
    const names = path.split('.');
    if (!(names[0] in row)) continue;
    return (
      names.reduce<any>((value, name) => {
        const record = typeof value === 'object' ? value : db.find(value);
        return record?.[name];
      }, row) ?? ''
    );
  }
  return undefined;
}

function listRow(db: Db, row: Row): Row {
  const shown: Row = {};
  for (const [field, value] of Object.entries(row)) if (!isLines(field, value)) shown[field] = value;
  for (const field of Object.keys(joins)) {
    const value = cellOf(db, row, field);
    if (value !== undefined) shown[field] = value;
  }
  return shown;
}

/** A read record brings the records it refers to, two levels deep; an unset reference is 0. */
function readRow(db: Db, row: Row, depth = 2): Row {
  const shown: Row = {};
  for (const [field, value] of Object.entries(row)) {
    if (isLines(field, value)) {
      if (depth === 2) shown[field] = value?.map(line => (isRow(line) ? readRow(db, line) : line));
    } else if (isReference(field) && !Array.isArray(value)) {
      const other = db.find(value);
      shown[field] = other && depth > 0 ? readRow(db, other, depth - 1) : (value ?? 0);
    } else shown[field] = value;
  }
  return shown;
}

const isRow = (value: unknown): value is Row =>
  value !== null && typeof value === 'object' && !Array.isArray(value);

/** What a client sends for a record, as it is stored: references become keys again, bookkeeping stays the server's. */
function received(kart: Row): Row {
  const row: Row = {};
  for (const [field, value] of Object.entries(kart)) {
    if (['_key', '_cdate', '_date', '_user', '_owner'].includes(field) || value === undefined) continue;
    if (isReference(field))
      row[field] = Array.isArray(value) && value.length !== 1 ? value.map(keyOf) : keyOf(value);
    else row[field] = value;
  }
  return row;
}

/** An update is a patch: what is absent stays, a null line is untouched, lines without a key are new. */
function patch(db: Db, row: Row, kart: Row, isNew: boolean) {
  const changes = received(kart);
  for (const [field, value] of Object.entries(changes)) {
    const [, name] = /^m_silin(?:ecek|en)?_(.+)$/.exec(field) ?? [];
    if (!name) continue;
    delete changes[field];
    const removed = new Set((Array.isArray(value) ? value : String(value ?? '').split(',')).map(keyOf));
    // "m_silinen_sabitodemekesintiler" are those of "m_sabit_odemekesintiler".
    const plain = (text: string) => text.replaceAll('_', '');
    const names = ['', 'ler', 'lar'].map(end => plain(`m_${name}${end}`));
    const lines = Object.keys(row).find(key => names.includes(plain(key)) && Array.isArray(row[key]));
    if (lines) row[lines] = row[lines].filter((line: Row) => !removed.has(line._key));
  }
  for (const [field, value] of Object.entries(changes)) {
    if (!isLines(field, value)) {
      row[field] = value;
      continue;
    }
    if (value === null) continue;
    const lines: any[] = Array.isArray(row[field]) ? row[field] : [];
    row[field] = lines;
    for (const line of value) {
      if (line === null || line === undefined || line === '') continue;
      if (!isRow(line)) {
        lines.push(line);
        continue;
      }
      const stored = isNew ? undefined : lines.find(own => keyOf(line) && own._key === keyOf(line));
      const target = stored ?? { _key: db.nextKey() };
      patch(db, target, line, !stored);
      if (!stored) lines.push(target);
    }
  }
}

const isAmount = (value: unknown): boolean => /^-?\d+\.\d{10}$/.test(String(value));

/** A column of amounts holds nothing else, however the client wrote them. */
function typed(row: Row, example: Row = {}): void {
  for (const [field, like] of Object.entries(example)) {
    const value = row[field];
    if (isAmount(like) && /^-?\d+(\.\d+)?$/.test(String(value))) row[field] = decimal(value);
    if (Array.isArray(like) && Array.isArray(value))
      for (const line of value) if (isRow(line)) typed(line, like.find(isRow));
  }
}

/** A record that others refer to can't go. */
function isUsed(db: Db, row: Row): boolean {
  const refers = (other: Row): boolean =>
    Object.entries(other).some(([field, value]) =>
      isReference(field)
        ? value === row._key || (Array.isArray(value) && value.includes(row._key))
        : isLines(field, value) && value?.some(line => isRow(line) && refers(line)),
    );
  for (const rows of db.tables.values()) if (rows.some(other => other !== row && refers(other))) return true;
  return false;
}

const balanceViews = (balances: Area['balances'] = {}): Area['views'] =>
  Object.fromEntries(
    Object.entries(balances).flatMap(([table, ledger]) => [
      [`${table}_listele`, (_: Row, ctx: Ctx) => withBalances(table, ledger, ctx)],
      [`${table}_hareket_listele`, (args: Row, ctx: Ctx) => movementsOf(table, ledger, args, ctx)],
    ]),
  );

export function createCore(areas: Area[]) {
  const methods: Record<string, Method> = Object.assign({}, ...areas.map(area => area.methods));
  const views: NonNullable<Area['views']> = Object.assign(
    {},
    ...areas.map(area => balanceViews(area.balances)),
    ...areas.map(area => area.views),
  );
  const forms: Record<string, Form> = Object.assign({}, ...areas.map(area => area.forms));
  for (const { joins: more, words, records, lists: codes, forms: own = {} } of areas) {
    Object.assign(lists, codes);
    if (more) addJoins(more);
    if (words) addWords(words, [...new Set(Object.keys(own).map(name => name.slice(0, 3)))]);
    if (records) addRecords(records);
  }
  const stepsOf = (when: 'before' | 'stored') => {
    const steps = areas.flatMap(area => Object.entries(area[when] ?? {}));
    return (table: string, row: Row, ctx: Ctx, old?: Row) => {
      for (const [name, step] of steps) if (name === table) step(row, ctx, old);
    };
  };
  const check = stepsOf('before');
  const tell = stepsOf('stored');

  const wanted = (table: string, args: Row, { db }: Ctx): Row => {
    const key = args.key ?? args._key ?? args.params?._key;
    const rows = db.table(table);
    // The desk knows a reservation by its number as well.
    const row = db.find(key) ?? rows.find(one => one.rezno && keyOf(one.rezno) === keyOf(key));
    // A table without rows of its own speaks of another one's lines, as `scf_carikart_adresleri` does.
    if (!row || (rows.length && !rows.includes(row))) throw fail('Kayıt bulunamadı.');
    return row;
  };

  const verbs: Record<string, (table: string, args: Row, ctx: Ctx) => Reply> = {
    listele: (table, args, ctx) => ({ result: ctx.list(ctx.db.table(table), args) }),
    getir: (table, args, ctx) => ({ result: readRow(ctx.db, wanted(table, args, ctx)) }),
    ekle(table, { kart }, ctx) {
      const row: Row = {};
      patch(ctx.db, row, kart ?? {}, true);
      typed(row, ctx.db.table(table)[0]);
      check(table, row, ctx);
      const stored = ctx.db.add(table, { ...row, _user: ctx.user._key });
      tell(table, stored, ctx);
      const { _key } = stored;
      return { key: _key, result: { _key }, msg: 'Kayıt eklendi.' };
    },
    guncelle(table, { kart, key }, ctx) {
      const old = wanted(table, { key: key ?? kart }, ctx);
      const row = structuredClone(old);
      patch(ctx.db, row, kart ?? {}, false);
      typed(row, ctx.db.table(table)[0]);
      check(table, row, ctx, old);
      const was = { ...old };
      ctx.db.remember(Object.assign(old, row, { _date: `${ctx.today()} ${timeText(ctx.now())}` }));
      tell(table, old, ctx, was);
      return { key: old._key, result: { _key: old._key }, msg: 'Kayıt güncellendi.' };
    },
    sil(table, args, ctx) {
      const row = wanted(table, args, ctx);
      if (isUsed(ctx.db, row)) throw refuse('Bu kayıt başka kayıtlarda kullanıldığı için silinemez.');
      ctx.db.remove(table, row);
      return { msg: 'Kayıt silindi.' };
    },
  };

  function run(method: string, args: Row, ctx: Ctx): Reply {
    if (Object.hasOwn(methods, method)) return { ...methods[method](args, ctx) };
    if (Object.hasOwn(views, method)) return { result: ctx.list(views[method](args, ctx), args) };
    const [, name, verb] = /^(.+)_(listele|getir|ekle|guncelle|sil)$/.exec(method) ?? [];
    const table = aliases[name] ?? name;
    if (!verb || !ctx.db.tables.has(table)) {
      ctx.unknown(`method ${method}`);
      throw fail(`Bilinmeyen metot: ${method}`);
    }
    return verbs[verb](table, args, ctx);
  }

  return {
    run,
    forms,
    menus: areas.flatMap(area => area.menu ?? []),
    ledger: (db: Db, name: string) =>
      areas.flatMap(({ ledgers }) => {
        const source = ledgers?.[name];
        return typeof source === 'string' ? bookingsOf(db, source) : (source?.(db) ?? []);
      }),
    seed(db: Db) {
      for (const { tables = [], samples = {}, seed } of areas) {
        for (const table of [...tables, ...Object.keys(samples)]) db.table(table);
        seed?.(db);
        addDeclared(db, samples, Object.values(forms));
      }
      addFormSamples(db, Object.values(forms));
    },
    list(db: Db, rows: Row[], args: Row, unknown: (what: string) => void): Row[] {
      const known = (row: Row, field: string) => {
        const value = cellOf(db, row, field);
        if (value === undefined && !(field in row)) unknown(`field ${field}`);
        return value;
      };
      return evaluate(rows, args, known).map(row => listRow(db, row));
    },
  };
}

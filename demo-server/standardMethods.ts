/**
 * Answers the calls of all tables. Each table has five standard methods: `…_listele` (list), `_getir` (read one), `_ekle` (add), `_guncelle`
 * (change) and `_sil` (remove). Areas add methods of their own.
 */
import { bookingsFrom, movementsOf, recordsWithBalances } from './balances.ts';
import {
  addColumnTitles,
  addJoinedColumns,
  addLookups,
  joinedColumns,
  lookupInfoOf,
  tableOfReference,
} from './columns.ts';
import {
  type Area,
  type CallContext,
  type Db,
  decimal,
  type FormTemplate,
  failure,
  isAmount,
  isLines,
  isReference,
  isRow,
  type Method,
  type Reply,
  type Row,
  refusal,
  timeOf,
} from './core.ts';
import { keyOf } from './json.ts';
import { registerLists } from './lists.ts';
import { queryRows } from './queryRows.ts';
import { addRowsOfArea, addRowsToEmptyTables } from './sampleRows.ts';

/** Names under which a table is also called. */
const tableAliases: Record<string, string> = {
  sis_tumtakvim_girdi: 'sis_takvim_girdi',
  scf_seri: 'scf_serilot',
  scf_lot: 'scf_serilot',
  miy_potansiyel: 'scf_carikart',
  ote_hk_oda: 'ote_oda',
  per_kidem_ihbar: 'per_tazminat',
  per_icra_nafaka: 'per_icra_dosyasi',
  per_ekodemekesinti_fisleri: 'per_ekodemekesinti',
};

const COMMON_ARGUMENTS = ['session_id', 'firma_kodu', 'donem_kodu'];
/** The arguments that each standard method knows besides `COMMON_ARGUMENTS`; others are reported as unknown. */
const standardArguments: Record<string, string[]> = {
  listele: ['filters', 'sorts', 'params', 'limit', 'offset'],
  getir: ['key', 'params'],
  ekle: ['kart'],
  guncelle: ['kart'],
  sil: ['key', 'params'],
};
/** Arguments that single methods take besides. */
const extraArguments: Record<string, string> = {
  per_personel_puantaj_listele: 'key',
  ote_acente_kontrat_listele: 'filterDefault',
};

/**
 * Returns a column of a list row: its own, or that of a linked record. '' if the linked record isn't there, undefined
 * if no table has such a column.
 */
function readCell(db: Db, row: Row, field: string): unknown {
  if (field in row) return row[field];
  for (const path of joinedColumns[field] ?? []) {
    if (typeof path === 'function') {
      const value = path(row, db);
      if (value !== undefined) return value;
      continue;
    }
    const names = path.split('.');
    if (!(names[0]! in row)) continue;
    return (
      names.reduce<any>((value, name) => {
        const record = typeof value === 'object' ? value : db.find(value);
        return record?.[name];
      }, row) ?? ''
    );
  }
  return undefined;
}

/** Returns a row as lists send it: without its lines, with the columns of linked records. */
function createListRow(db: Db, row: Row): Row {
  const shown: Row = {};
  for (const [field, value] of Object.entries(row)) if (!isLines(field, value)) shown[field] = value;
  for (const field of Object.keys(joinedColumns)) {
    const value = readCell(db, row, field);
    if (value !== undefined) shown[field] = value;
  }
  return shown;
}

/**
 * Returns the columns by which people know a record and that it takes from others: a reservation has the names of its
 * guests.
 */
function lookupTextsOf(db: Db, reference: string, row: Row): Row {
  const names =
    lookupInfoOf(tableOfReference(reference, table => db.tables.has(table)))?.furtherColumns ?? [];
  return Object.fromEntries(names.map(name => [name, readCell(db, row, name)]).filter(([, text]) => text));
}

/**
 * Returns a record as `…_getir` sends it: with the records that it links to, two levels deep. A link that isn't set is
 * 0.
 */
function createRecord(db: Db, row: Row, depth = 2): Row {
  const shown: Row = {};
  for (const [field, value] of Object.entries(row)) {
    if (isLines(field, value)) {
      if (depth === 2) shown[field] = value?.map(line => (isRow(line) ? createRecord(db, line) : line));
    } else if (isReference(field) && !Array.isArray(value)) {
      const other = db.find(value);
      shown[field] =
        other && depth > 0
          ? { ...lookupTextsOf(db, field, other), ...createRecord(db, other, depth - 1) }
          : (value ?? 0);
    } else shown[field] = value;
  }
  return shown;
}

/**
 * Returns what a client has sent as it is stored: linked records become their keys. Key, times and user are left out,
 * as the server sets them.
 */
function valuesToStore(kart: Row): Row {
  const row: Row = {};
  for (const [field, value] of Object.entries(kart)) {
    if (['_key', '_cdate', '_date', '_user', '_owner'].includes(field) || value === undefined) continue;
    if (isReference(field))
      row[field] = Array.isArray(value) && value.length !== 1 ? value.map(keyOf) : keyOf(value);
    else row[field] = value;
  }
  return row;
}

/**
 * Changes a row by what a client has sent. Missing fields stay as they are, a null line is unchanged, lines without a
 * key are new, and `m_silinen_…` names lines to remove.
 */
function applyChanges(db: Db, row: Row, kart: Row, isNew: boolean) {
  const changes = valuesToStore(kart);
  for (const [field, value] of Object.entries(changes)) {
    const [, name] = /^m_silin(?:ecek|en)?_(.+)$/.exec(field) ?? [];
    if (!name) continue;
    delete changes[field];
    const removed = new Set((Array.isArray(value) ? value : String(value ?? '').split(',')).map(keyOf));
    // "m_silinen_sabitodemekesintiler" names removed lines of "m_sabit_odemekesintiler".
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
      applyChanges(db, target, line, !stored);
      if (!stored) lines.push(target);
    }
  }
}

/**
 * Writes amounts as the server does ("3.0000000000"), however the client wrote them. `example`: another row, which
 * shows the columns with amounts.
 */
function normalizeAmounts(row: Row, example: Row = {}): void {
  for (const [field, like] of Object.entries(example)) {
    const value = row[field];
    if (isAmount(like) && /^-?\d+(\.\d+)?$/.test(String(value))) row[field] = decimal(value);
    if (Array.isArray(like) && Array.isArray(value))
      for (const line of value) if (isRow(line)) normalizeAmounts(line, like.find(isRow));
  }
}

/** Returns whether another record or one of its lines links to this one. */
function isReferredTo(db: Db, row: Row): boolean {
  const refers = (other: Row): boolean =>
    Object.entries(other).some(([field, value]) =>
      isReference(field)
        ? value === row._key || (Array.isArray(value) && value.includes(row._key))
        : isLines(field, value) && value?.some(line => isRow(line) && refers(line)),
    );
  for (const rows of db.tables.values()) if (rows.some(other => other !== row && refers(other))) return true;
  return false;
}

/** Returns the computed lists for tables with balances: their records, and their movements. */
const balanceLists = (balances: Area['balances'] = {}): Area['computedLists'] =>
  Object.fromEntries(
    Object.entries(balances).flatMap(([table, ledger]) => [
      [`${table}_listele`, (_: Row, ctx: CallContext) => recordsWithBalances(table, ledger, ctx)],
      [`${table}_hareket_listele`, (args: Row, ctx: CallContext) => movementsOf(table, ledger, args, ctx)],
    ]),
  );

/** Joins all areas to one server. They must come in the order of `areasInOrder`. */
export function combineAreas(areas: Area[]) {
  const methods: Record<string, Method> = Object.assign({}, ...areas.map(area => area.methods));
  const computedLists: NonNullable<Area['computedLists']> = Object.assign(
    {},
    ...areas.map(area => balanceLists(area.balances)),
    ...areas.map(area => area.computedLists),
  );
  const forms: Record<string, FormTemplate> = Object.assign({}, ...areas.map(area => area.forms));
  registerLists(areas);
  for (const { joinedColumns: sources, columnTitles, lookups, forms: areaForms = {} } of areas) {
    if (sources) addJoinedColumns(sources);
    if (columnTitles)
      addColumnTitles(columnTitles, [...new Set(Object.keys(areaForms).map(name => name.slice(0, 3)))]);
    if (lookups) addLookups(lookups);
  }
  const hooksOf = (when: 'beforeStoring' | 'afterStoring') => {
    const hooks = areas.flatMap(area => Object.entries(area[when] ?? {}));
    return (table: string, row: Row, ctx: CallContext, old?: Row) => {
      for (const [name, step] of hooks) if (name === table) step(row, ctx, old);
    };
  };
  const runBeforeStoring = hooksOf('beforeStoring');
  const runAfterStoring = hooksOf('afterStoring');

  /** Returns the record that a call names. Throws a `failure` if the table doesn't have it. */
  const requireRow = (table: string, args: Row, { db }: CallContext): Row => {
    const key = args.key ?? args._key ?? args.params?._key;
    const rows = db.table(table);
    const row = db.find(key);
    // A table without rows stands for the lines of another one: `scf_carikart_adresleri` are lines of accounts.
    if (!row || (rows.length && !rows.includes(row))) throw failure('Kayıt bulunamadı.');
    return row;
  };

  const standardMethods: Record<string, (table: string, args: Row, ctx: CallContext) => Reply> = {
    listele: (table, args, ctx) => ({ result: ctx.queryRows(ctx.db.table(table), args) }),
    getir: (table, args, ctx) => ({ result: createRecord(ctx.db, requireRow(table, args, ctx)) }),
    ekle(table, { kart }, ctx) {
      const row: Row = {};
      applyChanges(ctx.db, row, kart ?? {}, true);
      normalizeAmounts(row, ctx.db.table(table)[0]);
      runBeforeStoring(table, row, ctx);
      const stored = ctx.db.add(table, { ...row, _user: ctx.user._key });
      runAfterStoring(table, stored, ctx);
      const { _key } = stored;
      return { key: _key, result: { _key }, msg: 'Kayıt eklendi.' };
    },
    guncelle(table, { kart, key }, ctx) {
      const old = requireRow(table, { key: key ?? kart }, ctx);
      const row = structuredClone(old);
      applyChanges(ctx.db, row, kart ?? {}, false);
      normalizeAmounts(row, ctx.db.table(table)[0]);
      runBeforeStoring(table, row, ctx, old);
      const was = { ...old };
      ctx.db.indexRow(Object.assign(old, row, { _date: `${ctx.today()} ${timeOf(ctx.now())}` }));
      runAfterStoring(table, old, ctx, was);
      return { key: old._key, result: { _key: old._key }, msg: 'Kayıt güncellendi.' };
    },
    sil(table, args, ctx) {
      const row = requireRow(table, args, ctx);
      if (isReferredTo(ctx.db, row)) throw refusal('Bu kayıt başka kayıtlarda kullanıldığı için silinemez.');
      ctx.db.remove(table, row);
      return { msg: 'Kayıt silindi.' };
    },
  };

  /**
   * Answers a call: by an area's own method, a computed list or a standard method. Throws a `ReplyError` if it is
   * refused or unknown.
   */
  function run(method: string, args: Row, ctx: CallContext): Reply {
    if (Object.hasOwn(methods, method)) return { ...methods[method]!(args, ctx) };
    const [, name, verb] = /^(.+)_(listele|getir|ekle|guncelle|sil)$/.exec(method) ?? [];
    if (verb)
      for (const given of Object.keys(args))
        if (![...COMMON_ARGUMENTS, ...standardArguments[verb]!, extraArguments[method]].includes(given))
          ctx.reportUnknown(`argument ${given}`);
    if (verb === 'listele' && 'params' in args && !('filters' in args))
      ctx.reportUnknown('params without filters');
    if (Object.hasOwn(computedLists, method))
      return { result: ctx.queryRows(computedLists[method]!(args, ctx), args) };
    const table = tableAliases[name!] ?? name;
    if (!verb || !ctx.db.tables.has(table!)) {
      ctx.reportUnknown(`method ${method}`);
      throw failure(`Bilinmeyen metot: ${method}`);
    }
    return standardMethods[verb]!(table!, args, ctx);
  }

  return {
    run,
    /** Returns the names of all methods that `run` knows. */
    methodNames: (db: Db): string[] => [
      ...Object.keys({ ...methods, ...computedLists }),
      ...[...db.tables.keys(), ...Object.keys(tableAliases)].flatMap(table =>
        Object.keys(standardMethods).map(verb => `${table}_${verb}`),
      ),
    ],
    forms,
    menus: areas.flatMap(area => area.menu ?? []),
    /** Returns all bookings of a ledger. */
    ledger: (db: Db, name: string) =>
      areas.flatMap(({ ledgers }) => {
        const source = ledgers?.[name];
        return typeof source === 'string' ? bookingsFrom(db, source) : (source?.(db) ?? []);
      }),
    /** Fills the tables of a new company. */
    seed(db: Db) {
      for (const { tables = [], sampleRows = {}, seed } of areas) {
        for (const table of [...tables, ...Object.keys(sampleRows)]) db.table(table);
        seed?.(db);
        addRowsOfArea(db, sampleRows, Object.values(forms));
      }
      addRowsToEmptyTables(db, Object.values(forms));
    },
    /** Returns rows as a list sends them. Calls `unknown` for columns that no row has. */
    queryRows(db: Db, rows: Row[], args: Row, unknown: (what: string) => void): Row[] {
      const known = (row: Row, field: string) => {
        const value = readCell(db, row, field);
        if (value === undefined && !(field in row)) unknown(`field ${field}`);
        return value;
      };
      return queryRows(rows, args, known).map(row => createListRow(db, row));
    },
  };
}

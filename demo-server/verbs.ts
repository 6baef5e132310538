/** The five calls that every table has, and all that the areas add to them. */
import { bookingsOf, movementsOf, withBalances } from './balances.ts';
import {
  type Area,
  type Ctx,
  type Db,
  decimal,
  type Form,
  fail,
  isAmount,
  isLines,
  isReference,
  isRow,
  type Method,
  type Reply,
  type Row,
  refuse,
  timeText,
} from './core.ts';
import { evaluate } from './evaluate.ts';
import { keyOf } from './json.ts';
import { addLists } from './lists.ts';
import { addDeclared, addFormSamples } from './samples.ts';
import { addJoins, addRecords, addWords, faceOf, joins, tableOf } from './words.ts';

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

/** What each of the five calls is asked with, and what single ones take besides. */
const SESSION = ['session_id', 'firma_kodu', 'donem_kodu'];
/**
 * Names allowed besides SESSION and the method's entry in own. For any other argument run calls
 * ctx.unknown, but it doesn't itself refuse the call.
 */
const asked: Record<string, string[]> = {
  listele: ['filters', 'sorts', 'params', 'limit', 'offset'],
  getir: ['key', 'params'],
  ekle: ['kart'],
  guncelle: ['kart'],
  sil: ['key', 'params'],
};
/**
 * Keyed by the whole method name, not by table or verb, so the extra argument is known for that
 * single call.
 */
const own: Record<string, string> = {
  per_personel_puantaj_listele: 'key',
  ote_acente_kontrat_listele: 'filterDefault',
};

/** A field of a list row: its own, or the text of the row it refers to. */
function cellOf(db: Db, row: Row, field: string): unknown {
  // The test is for presence, not for a value: a field that the row holds as null is answered as
  // null and no join is tried.
  if (field in row) return row[field];
  // Paths are tried in order. A function that answers undefined passes on to the next path, while
  // the first dotted path whose starting field is in the row ends the search, even if it leads to
  // an empty text.
  for (const path of joins[field] ?? []) {
    if (typeof path === 'function') {
      const value = path(row, db);
      if (value !== undefined) return value;
      continue;
    }
    // With a path such as `_key_sis_sube.subeadi`, the first step reads the key from the row, and
    // the second finds that record and reads its subeadi. A null or a missing record on the way
    // gives undefined, which becomes ''.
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

/**
 * Lists leave out the lines of a record and gain every joined column that has a value for this
 * row. A column that cellOf can't resolve is absent rather than empty.
 */
function listRow(db: Db, row: Row): Row {
  const shown: Row = {};
  for (const [field, value] of Object.entries(row)) if (!isLines(field, value)) shown[field] = value;
  for (const field of Object.keys(joins)) {
    const value = cellOf(db, row, field);
    if (value !== undefined) shown[field] = value;
  }
  return shown;
}

/** What people know a record by, where it follows from others: a reservation is that of its guests. */
function namesOf(db: Db, reference: string, row: Row): Row {
  const names = faceOf(tableOf(reference, table => db.tables.has(table)))?.more ?? [];
  return Object.fromEntries(names.map(name => [name, cellOf(db, row, name)]).filter(([, text]) => text));
}

/** A read record brings the records it refers to, two levels deep; an unset reference is 0. */
function readRow(db: Db, row: Row, depth = 2): Row {
  const shown: Row = {};
  for (const [field, value] of Object.entries(row)) {
    if (isLines(field, value)) {
      // Only a record read at full depth shows its lines, so records reached through a reference
      // come without theirs. Each line starts again at depth 2, which gives its own references the
      // same two levels as those of the record.
      if (depth === 2) shown[field] = value?.map(line => (isRow(line) ? readRow(db, line) : line));
    } else if (isReference(field) && !Array.isArray(value)) {
      const other = db.find(value);
      // The record's own fields come last and win over the names. At depth 0 the key itself stays,
      // which also ends the walk when records refer to each other in a circle.
      shown[field] =
        other && depth > 0
          ? { ...namesOf(db, field, other), ...readRow(db, other, depth - 1) }
          : (value ?? 0);
    } else shown[field] = value;
  }
  return shown;
}

/** What a client sends for a record, as it is stored: references become keys again, bookkeeping stays the server's. */
function received(kart: Row): Row {
  const row: Row = {};
  for (const [field, value] of Object.entries(kart)) {
    // Dropping undefined keeps a stored value from being overwritten in patch, while null goes
    // through and clears a plain field. As `_key` is dropped too, no client can change the key of
    // a record or line.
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
    // Removals are handled in a pass of their own before any line is changed or added. Their
    // fields are deleted from changes, so they are never stored as fields of the record. The keys
    // may come as an array or as text such as "12,15".
    const [, name] = /^m_silin(?:ecek|en)?_(.+)$/.exec(field) ?? [];
    if (!name) continue;
    delete changes[field];
    const removed = new Set((Array.isArray(value) ? value : String(value ?? '').split(',')).map(keyOf));
    // "m_silinen_sabitodemekesintiler" are those of "m_sabit_odemekesintiler".
    const plain = (text: string) => text.replaceAll('_', '');
    // The ending may be missing as well: "m_silinen_kalem" gives mkalem, mkalemler and mkalemlar,
    // and the second equals "m_kalemler" without its underscore.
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
    // The stored list is kept and extended, so lines that the client doesn't mention remain. Only
    // the m_silin fields take lines out.
    const lines: any[] = Array.isArray(row[field]) ? row[field] : [];
    row[field] = lines;
    for (const line of value) {
      if (line === null || line === undefined || line === '') continue;
      if (!isRow(line)) {
        lines.push(line);
        continue;
      }
      // For a new record the keys of sent lines are ignored, so a copy of another record gets
      // lines with fresh keys. A key that matches no stored line also makes a new line, and
      // passing !stored on does the same for the lines inside it.
      const stored = isNew ? undefined : lines.find(own => keyOf(line) && own._key === keyOf(line));
      const target = stored ?? { _key: db.nextKey() };
      patch(db, target, line, !stored);
      if (!stored) lines.push(target);
    }
  }
}

/** A column of amounts holds nothing else, however the client wrote them. */
function typed(row: Row, example: Row = {}): void {
  for (const [field, like] of Object.entries(example)) {
    const value = row[field];
    // The example decides which fields are amounts, so a table without rows leaves everything as
    // sent. Where it has an amount, 12.5 and "12.50" are converted, but "12,5" and "" stay as they
    // are.
    if (isAmount(like) && /^-?\d+(\.\d+)?$/.test(String(value))) row[field] = decimal(value);
    if (Array.isArray(like) && Array.isArray(value))
      for (const line of value) if (isRow(line)) typed(line, like.find(isRow));
  }
}

/** A record that others refer to can't go. */
function isUsed(db: Db, row: Row): boolean {
  // Looks into lines at any depth, since a reference often stands in a line and not in the record
  // itself. The record being checked is skipped below, so referring to itself doesn't block its
  // removal.
  const refers = (other: Row): boolean =>
    Object.entries(other).some(([field, value]) =>
      isReference(field)
        ? value === row._key || (Array.isArray(value) && value.includes(row._key))
        : isLines(field, value) && value?.some(line => isRow(line) && refers(line)),
    );
  for (const rows of db.tables.values()) if (rows.some(other => other !== row && refers(other))) return true;
  return false;
}

/**
 * Gives each ledger's table two list methods, one with balances and one with movements. createCore
 * merges them before the areas' own views, so a view of the same name replaces the one made here.
 */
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
  addLists(areas);
  for (const { joins: more, words, records, forms: own = {} } of areas) {
    if (more) addJoins(more);
    // The words are registered with the distinct three-letter starts of the area's form names:
    // scf2751 gives "scf".
    if (words) addWords(words, [...new Set(Object.keys(own).map(name => name.slice(0, 3)))]);
    if (records) addRecords(records);
  }
  // Steps are kept as pairs instead of being merged by table, so several areas can each have a
  // step for the same table. They run in the order of the areas.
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
    // The record must also be one of this table's rows, so a key that belongs to another table
    // isn't read, changed or deleted under the wrong name.
    const row = db.find(key);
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
      // Amounts are converted before check, so the steps see the values in the form in which
      // they'll be stored. A step that throws leaves nothing added.
      typed(row, ctx.db.table(table)[0]);
      check(table, row, ctx);
      const stored = ctx.db.add(table, { ...row, _user: ctx.user._key });
      tell(table, stored, ctx);
      const { _key } = stored;
      return { key: _key, result: { _key }, msg: 'Kayıt eklendi.' };
    },
    guncelle(table, { kart, key }, ctx) {
      const old = wanted(table, { key: key ?? kart }, ctx);
      // The patch works on a deep copy, so an error in patch or check leaves the stored record and
      // its lines as they were.
      const row = structuredClone(old);
      patch(ctx.db, row, kart ?? {}, false);
      typed(row, ctx.db.table(table)[0]);
      check(table, row, ctx, old);
      // A shallow copy is enough: the assignment below swaps in the cloned line arrays, and this
      // copy goes on holding the former ones. The stored object itself is kept, so its table needs
      // no replacement.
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
    // An area's own method comes first and skips the argument checks. hasOwn keeps a name such as
    // "toString" from finding an inherited function.
    if (Object.hasOwn(methods, method)) return { ...methods[method]!(args, ctx) };
    const [, name, verb] = /^(.+)_(listele|getir|ekle|guncelle|sil)$/.exec(method) ?? [];
    if (verb)
      for (const given of Object.keys(args))
        if (![...SESSION, ...asked[verb]!, own[method]].includes(given)) ctx.unknown(`argument ${given}`);
    if (verb === 'listele' && 'params' in args && !('filters' in args)) ctx.unknown('params without filters');
    // Views are looked up by the name that was asked, before aliases apply, so an alias can have a
    // view of its own. Without one, scf_lot_listele reads scf_serilot.
    if (Object.hasOwn(views, method)) return { result: ctx.list(views[method]!(args, ctx), args) };
    const table = aliases[name!] ?? name;
    if (!verb || !ctx.db.tables.has(table!)) {
      ctx.unknown(`method ${method}`);
      throw fail(`Bilinmeyen metot: ${method}`);
    }
    return verbs[verb]!(table!, args, ctx);
  }

  return {
    run,
    forms,
    menus: areas.flatMap(area => area.menu ?? []),
    // Joins the bookings of every area that has a ledger of this name. A text names the source for
    // bookingsOf, a function computes the rows, and an area without the ledger adds none.
    ledger: (db: Db, name: string) =>
      areas.flatMap(({ ledgers }) => {
        const source = ledgers?.[name];
        return typeof source === 'string' ? bookingsOf(db, source) : (source?.(db) ?? []);
      }),
    seed(db: Db) {
      for (const { tables = [], samples = {}, seed } of areas) {
        // Tables are made before any rows, because run refuses a table that db.tables doesn't
        // have, even if it would only be empty. Areas are seeded in order, so a seed can rely on
        // rows of the areas before it.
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
      // Filters and sorts read through cellOf and can therefore use joined columns that the stored
      // row lacks. Only the rows that evaluate returns are built into list rows.
      return evaluate(rows, args, known).map(row => listRow(db, row));
    },
  };
}

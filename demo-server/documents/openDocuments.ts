/** Documents that are being edited. Each belongs to the login that has opened it, and ends with it. */
import { type CallContext, type Db, failure, type Reply, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { branchesOf, defaultPlaceFor, rateOf } from '../system/company.ts';
import { parameterValue } from '../system/parameters.ts';
import { big, computeLine, computeTotals, toDecimal, unitFactor } from './amounts.ts';
import { openQuantity, transferredQuantities } from './bookings.ts';
import { linkedCard, linkedLine, linkedRecord, shortLinkedRecord, unitList, unitOf } from './cards.ts';
import { headerColumns } from './documentTemplate.ts';
import { isPurchase, kinds, type StoredKind, subKindOf } from './kinds.ts';

/** The server's copy of a document while somebody edits it. Nothing is stored before he saves. */
export interface Session {
  /** Key of the session, not of the document. */
  key: bigint;
  db: Db;
  kind: StoredKind;
  /** Code of the sub-kind, such as '3' for a wholesale invoice. */
  turu: string;
  /** The stored document that is being edited. Undefined for a new one or a copy. */
  stored?: Row;
  /** The document as it is edited. */
  doc: Row;
  /** What edited lines and footer items were before, to be brought back. */
  backups: Map<Row, Row>;
  /** Lines of dispatch notes that are removed with the deleted lines of an invoice. */
  dispatchLinesToRemove: bigint[];
  /** Only for a stored order: what dispatch notes and invoices had taken of its lines when it was opened. */
  transferred?: ReturnType<typeof transferredQuantities>;
}

const MAX_SESSIONS = 50;

function sessionsOf({ login }: CallContext): Map<bigint, Session> {
  if (!login.state.has('tsifm')) login.state.set('tsifm', new Map());
  return login.state.get('tsifm');
}

/** Returns the open document that a call names. Throws a `failure` if the login has none with this key. */
export function findSession(args: Row, ctx: CallContext): Session {
  const session = sessionsOf(ctx).get(keyOf(args.tsifm_key));
  if (!session) throw failure('Belge oturumu bulunamadı. Belgeyi yeniden açınız.');
  return session;
}

/** Forgets an open document without storing it. */
export const endSession = (session: Session, ctx: CallContext) => sessionsOf(ctx).delete(session.key);

export const zero = toDecimal(big(0));
const one = toDecimal(big(1));

export const warehouseOf = ({ doc, kind }: Session): bigint => doc[kind.warehouseField];

/** Returns a new document with its default values. */
function createDocument(kind: StoredKind, turu: string, ctx: CallContext): Row {
  const { db } = ctx;
  const doc: Row = {};
  for (const { name, widget } of headerColumns(kind))
    doc[name] = name.startsWith('_key') ? 0n : widget === 'num' ? zero : '';
  const { branch, warehouse } = defaultPlaceFor(db, ctx.user);
  const sales = kind.type === 'FAT' && !isPurchase(kind, turu);
  Object.assign(doc, {
    turu,
    tarih: ctx.today(),
    saat: timeOf(ctx.now()),
    [kind.branchField]: branch,
    [kind.warehouseField]: warehouse,
    _key_sis_doviz: db.lira,
    dovizkuru: one,
    _key_sis_ust_islem_turu: db.table('sis_ust_islem_turu')[0]?._key ?? 0n,
    kilitli: 'f',
    iptal: '-',
    muhasebelesme: '-',
    m_kalemler: [],
    m_altlar: [],
    ontanimli_uuid: '',
    _key_pos_pos_tanimi: 0n,
  });
  if ('_key_sis_doviz_raporlama' in doc) {
    doc._key_sis_doviz_raporlama = db.dollar;
    doc.raporlamadovizkuru = rateOf(db, db.dollar);
  }
  const state = kind.type === 'TLP' ? 'TEKLIF' : 'KABUL';
  if ('onay' in doc) doc.onay = parameterValue(db, `scf.${kind.template}.onay.ontanimli`) || state;
  if ('karsifirma' in doc) doc.karsifirma = 'C';
  if ('efaturasenaryosu' in doc)
    Object.assign(doc, { efaturasenaryosu: sales ? '2' : '-1', efaturatipkodu: 'SATIS', efatalias: [] });
  if ('eirsalias' in doc) doc.eirsalias = [];
  if ('eirsaliyesenaryosu' in doc) Object.assign(doc, { eirsaliyesenaryosu: '-1', eirsaliyetipkodu: 'SEVK' });
  if (kind.type === 'MAL' && turu === '5') {
    const period = db.table('sis_donem').find(row => row.ontanimli === 't');
    Object.assign(doc, { tarih: period?.baslangictarihi ?? doc.tarih, saat: '00:00:00' });
  }
  return computeTotals(doc);
}

const numberFields = ['fisno', 'belgeno', 'belgeno2', 'kasafisno', 'irsaliyeno'];
const sourceLineField = /^_key_scf_(teklif|siparis|irsaliye|talep|teslimat_fisi|fatura)_kalemi(_iade)?$/;

/**
 * Returns a new document with the contents of another one, without its numbers, dates, serials and links to other
 * documents.
 */
function copyDocument(kind: StoredKind, turu: string, row: Row, ctx: CallContext): Row {
  const fresh = createDocument(kind, turu, ctx);
  const doc = structuredClone(row);
  for (const name of numberFields) if (name in fresh) doc[name] = '';
  for (const name of ['tarih', 'saat', 'kilitli', 'iptal', 'muhasebelesme', 'ontanimli_uuid'])
    doc[name] = fresh[name];
  for (const name of ['_key', '_cdate', '_date', '_user', 'm_odemeler']) delete doc[name];
  for (const line of doc.m_kalemler) {
    line._key = 0n;
    for (const name of Object.keys(line)) if (sourceLineField.test(name)) line[name] = 0n;
    for (const variant of line.m_varyantlar) variant._key = ctx.db.nextKey();
    line.m_seriler = [];
  }
  for (const item of doc.m_altlar) Object.assign(item, { _key: 0n, _key_belge: 0n });
  return { ...fresh, ...doc };
}

/** Gives a copy the exchange rates of its own day, and computes it. */
function setRatesOfDay(session: Session, ctx: CallContext) {
  const { doc } = session;
  setHeaderField(session, 'tarih', doc.tarih, ctx);
  for (const line of doc.m_kalemler) {
    const rate = rateFor(session, line._key_sis_doviz, ctx);
    if (line.dovizkuru === rate) continue;
    line.dovizkuru = rate;
    recomputeLine(session, line, 'dovizkuru', ctx);
  }
  updateTotals(session);
}

/**
 * Answers `tsifm_getir`: opens the stored document with this key, reads an already open one again, or starts a new one.
 */
export function openSession(args: Row, ctx: CallContext): Reply {
  const sessions = sessionsOf(ctx);
  const key = keyOf(args.key ?? args.tsifm_key);
  const open = sessions.get(key);
  if (open) return { result: documentForReply(open, ctx) };
  const kind = kinds[args.sifType as keyof typeof kinds];
  if (!kind) throw failure(`Bilinmeyen belge türü: ${args.sifType}`);
  const row = key ? ctx.db.table(kind.table).find(one => one._key === key) : undefined;
  if (key && !row) throw failure('Belge bulunamadı.');
  const turu = String(args.sifTur || row?.turu || '');
  if (kind.subKinds.length && !subKindOf(kind, turu))
    throw failure(`${kind.title} için bilinmeyen tür: ${turu}`);
  const isCopy = row && (args.copy_mode === true || args.copy_mode === 'true' || args.copy_mode === 1);
  const session: Session = {
    key: ctx.db.nextKey(),
    db: ctx.db,
    kind,
    turu,
    stored: isCopy ? undefined : row,
    doc: !row
      ? createDocument(kind, turu, ctx)
      : isCopy
        ? copyDocument(kind, turu, row, ctx)
        : structuredClone(row),
    backups: new Map(),
    dispatchLinesToRemove: [],
    transferred: row && !isCopy && kind === kinds.SIP ? transferredQuantities(ctx.db) : undefined,
  };
  if (isCopy) setRatesOfDay(session, ctx);
  sessions.set(session.key, session);
  if (sessions.size > MAX_SESSIONS) sessions.delete(sessions.keys().next().value!);
  return { result: documentForReply(session, ctx) };
}

/** Returns a line as replies have it, with the records that it links to. */
export function lineForReply({ kind, transferred }: Session, line: Row, { db }: CallContext): Row {
  const shown: Row = { ...line };
  if (transferred)
    shown.sevkedilenmiktar = toDecimal(big(line.anamiktar).minus(openQuantity(line, kind, transferred)));
  for (const [name, value] of Object.entries(line)) {
    if (!name.startsWith('_key_')) continue;
    const source = /^_key_(scf_.+)_kalemi(_iade)?$/.exec(name)?.[1];
    const from = source && Object.values(kinds).find(one => one.table === source);
    shown[name] = from ? linkedLine(db, value, from) : shortLinkedRecord(db, value);
  }
  shown[kind.cardField] = linkedCard(db, line[kind.cardField]);
  shown[kind.unitField] = unitList(db, db.find(line[kind.cardField]), line[kind.unitField]);
  shown.m_seriler = line.m_seriler.map((row: Row) => ({
    ...row,
    _key_scf_serilot: linkedRecord(db, row._key_scf_serilot),
  }));
  shown.m_varyantlar = line.m_varyantlar.map((row: Row) => variantForReply(row, db));
  return shown;
}

/** Returns a line's variant with the names of its properties. */
export function variantForReply(row: Row, db: CallContext['db']): Row {
  const variant = linkedRecord(db, row._key_varyant) || {};
  for (const name of Object.keys(variant))
    if (name.startsWith('_key_scf_stokkart_ozellik')) variant[name] = shortLinkedRecord(db, variant[name]);
  return { ...variant, ...row };
}

export const linesForReply = (session: Session, ctx: CallContext): Row[] =>
  session.doc.m_kalemler.map((line: Row) => lineForReply(session, line, ctx));

/** Returns all footer items as replies have them. */
export const footersForReply = ({ doc }: Session, { db }: CallContext): Row[] =>
  doc.m_altlar.map((item: Row) => ({
    ...item,
    _key_kalemturu: linkedRecord(db, item._key_kalemturu),
    _key_sis_doviz: shortLinkedRecord(db, item._key_sis_doviz),
  }));

/** Returns an open document as replies have it. Its `_key` is that of the session. */
export function documentForReply(session: Session, ctx: CallContext): Row {
  const shown: Row = { ...session.doc };
  for (const [name, value] of Object.entries(session.doc))
    if (name.startsWith('_key_') && !Array.isArray(value)) shown[name] = linkedRecord(ctx.db, value);
  shown._key = session.key;
  shown.m_kalemler = linesForReply(session, ctx);
  shown.m_altlar = footersForReply(session, ctx);
  return shown;
}

/** Computes the document's totals. Call it after each change of lines or footer items. */
export const updateTotals = ({ doc, db }: Session) =>
  computeTotals(doc, Number(parameterValue(db, 'sis.ondalik.para') || 2));

/** Computes a line after a change of `changed`, and returns it. Doesn't update the totals. */
export const recomputeLine = (session: Session, line: Row, changed: string, ctx: CallContext) =>
  computeLine(
    line,
    changed,
    unitFactor(unitOf(ctx.db.find(line[session.kind.cardField]), line[session.kind.unitField])),
  );

/** Returns the exchange rate for a line: the document's own in its currency, that of its day in any other. */
export const rateFor = ({ doc }: Session, currency: bigint, { db }: CallContext): string =>
  currency === doc._key_sis_doviz ? doc.dovizkuru : rateOf(db, currency, doc.tarih);

/** Changes the document's account, and with it address, payment plan, sales person, currency and e-invoice settings. */
function setAccount(session: Session, key: bigint, ctx: CallContext) {
  const { doc, kind } = session;
  const account = ctx.db.find(key);
  const before = ctx.db.find(doc._key_scf_carikart);
  doc._key_scf_carikart = key;
  const address = account?.m_adresler?.find((row: Row) => row.anaadres === '1') ?? account?.m_adresler?.[0];
  doc._key_scf_carikart_yetkili = 0n;
  setHeaderField(session, '_key_scf_carikart_adresleri', address?._key ?? 0n, ctx);
  for (const name of ['_key_scf_odeme_plani', '_key_scf_satiselemani']) {
    const oldValue = doc[name];
    // A value that came from the former account goes with it, also from the lines.
    const newValue = account?.[name] || (before?.[name] === oldValue ? 0n : oldValue);
    if (name in doc)
      for (const row of [doc, ...doc.m_kalemler]) if (row[name] === oldValue) row[name] = newValue;
  }
  if (!account) return;
  if (account._key_sis_doviz) setHeaderField(session, '_key_sis_doviz', account._key_sis_doviz, ctx);
  if (kind.type !== 'FAT') return;
  const registered = account.efatura === 't';
  if (!isPurchase(kind, session.turu)) doc.efaturasenaryosu = registered ? '0' : '2';
  const alias = `urn:mail:${account.carikartkodu}@yelduran.example`;
  doc.efatalias = registered ? [[alias, alias], alias] : [];
  doc.earsivgonderimeposta = account.eposta ?? '';
}

/** Stores one header field and what follows from it, in the lines as well. Doesn't update the totals. */
export function setHeaderField(session: Session, name: string, value: any, ctx: CallContext) {
  const { doc, kind } = session;
  const { db } = ctx;
  const key = keyOf(value);
  if (name === '_key_scf_carikart') return setAccount(session, key, ctx);
  if (Array.isArray(value)) doc[name] = name.startsWith('_key') ? value.map(keyOf) : value;
  else if (name.startsWith('_key')) doc[name] = key;
  else if (headerColumns(kind).some(one => one.name === name && one.widget === 'num'))
    doc[name] = toDecimal(requireNumber(value));
  else doc[name] = value ?? '';

  if (name === '_key_scf_carikart_adresleri') {
    const { adres1 = '', adres2 = '', ilce = '' } = db.find(key) ?? {};
    Object.assign(doc, { sevkadresi1: adres1, sevkadresi2: adres2, sevkadresi3: ilce });
  }
  if (name === '_key_scf_sevkaraci') {
    const { surucuadi = '', surucutelefon = '', surucutckimlikno = '', plaka = '' } = db.find(key) ?? {};
    Object.assign(doc, { surucuad: surucuadi, surucutelefon, surucutckimlikno, sevkaraciplaka: plaka });
  }
  if (name === kind.branchField && db.find(warehouseOf(session))?._key_sis_sube !== key) {
    const branch = branchesOf(db, ctx.user).find(row => row._key === key);
    if (branch) setHeaderField(session, kind.warehouseField, branch.depolar[0]?._key, ctx);
  }
  if (name === kind.warehouseField) {
    doc[kind.branchField] = db.find(key)?._key_sis_sube ?? doc[kind.branchField];
  }
  if (name === kind.warehouseField || name === '_key_sis_depo_dest')
    for (const line of doc.m_kalemler) line[name] = key;
  if (name === '_key_sis_doviz' || name === 'tarih')
    doc.dovizkuru = rateOf(db, doc._key_sis_doviz, doc.tarih);
  if (['_key_sis_doviz', 'dovizkuru', 'tarih'].includes(name)) {
    for (const line of doc.m_kalemler)
      if (line._key_sis_doviz === doc._key_sis_doviz) {
        line.dovizkuru = doc.dovizkuru;
        recomputeLine(session, line, 'dovizkuru', ctx);
      }
    // A discount of five dollars stays five dollars, so only its rate changes.
    for (const item of doc.m_altlar)
      if (item._key_sis_doviz === doc._key_sis_doviz) item.dovizkuru = doc.dovizkuru;
  }
}

/**
 * Returns what a user has typed as a number, also with a decimal comma. Throws a `refusal` if it is empty or no number.
 */
export function requireNumber(value: unknown) {
  if (value === null || value === undefined || value === '') throw refusal('Sayı boş bırakılamaz.');
  try {
    return big(String(value).replace(',', '.'));
  } catch {
    throw refusal(`"${value}" bir sayı değil.`);
  }
}

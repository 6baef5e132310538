/** Adds what is still open of other documents to a document. */
import type Big from 'big.js';
import { type CallContext, type Db, type Reply, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { parameterValue } from '../system/parameters.ts';
import { big, computeTotals, toDecimal, unitFactor } from './amounts.ts';
import { isNotCancelled, kindsThatUseUpLinesOf, openQuantity, transferredQuantities } from './bookings.ts';
import { unitOf } from './cards.ts';
import { createLine } from './documentLines.ts';
import { kinds, type StoredKind, subKindOf } from './kinds.ts';
import {
  documentForReply,
  findSession,
  rateFor,
  recomputeLine,
  type Session,
  setHeaderField,
  updateTotals,
  zero,
} from './openDocuments.ts';

interface Source {
  kind: StoredKind;
  doc: Row;
  lines: Row[];
}

/** Returns the document with this key, or the one with this line and only that line. Undefined if there is none. */
function findSource(db: Db, key: bigint): Source | undefined {
  for (const kind of Object.values(kinds))
    for (const doc of db.table(kind.table)) {
      if (doc._key === key) return { kind, doc, lines: doc.m_kalemler };
      const line = doc.m_kalemler.find((row: Row) => row._key === key);
      if (line) return { kind, doc, lines: [line] };
    }
  return undefined;
}

/**
 * Returns the order with the number that a user types. The company decides whether that is the slip number, the
 * document number or both.
 */
function findOrder(db: Db, number: string): Source | undefined {
  const by = parameterValue(db, 'scf.sif.barkod');
  const names = by === 'B' ? ['belgeno'] : by === 'S' ? ['fisno'] : ['fisno', 'belgeno'];
  const doc = db.table('scf_siparis').find(row => names.some(name => row[name] && row[name] === number));
  return doc && { kind: kinds.SIP, doc, lines: doc.m_kalemler };
}

const copiedLineFields = [
  '_key_scf_odeme_plani',
  '_key_scf_satiselemani',
  '_key_sis_ozelkod',
  'note',
  'note2',
  'teslimattarihi',
  ...[1, 2, 3, 4, 5].map(n => `ozelalan${n}`),
  'kdvtevkifatkodu',
  'hediye',
];
const copiedPriceFields = [
  'birimfiyati',
  'indirim1',
  'indirim2',
  'indirim3',
  'indirim4',
  'indirim5',
  'kdv',
  'kdvdurumu',
  'kdvtevkifatorani',
];

/** Returns the variants of a line with what is left of each for this document. */
function openVariants({ kind }: Session, source: Source, from: Row, { db }: CallContext): Row[] {
  const isSlip = kind.type === 'TSL';
  const gone = [...kindsThatUseUpLinesOf(source.kind, kind.type), ...(isSlip ? [kind.type] : [])]
    .flatMap(type => db.table(kinds[type].table).filter(isNotCancelled))
    .flatMap(doc => doc.m_kalemler)
    .filter(line => line[`_key_${source.kind.table}_kalemi`] === from._key)
    // What was delivered by a delivery slip counts there already.
    .filter(line => !isSlip || !line._key_scf_teslimat_fisi_kalemi)
    .flatMap(line => line.m_varyantlar);
  return from.m_varyantlar.flatMap((row: Row) => {
    const left = gone
      .filter(one => one._key_varyant === row._key_varyant)
      .reduce((sum, one) => sum.minus(big(one.miktar)), big(row.miktar));
    return left.gt(0) ? [{ ...row, miktar: toDecimal(left) }] : [];
  });
}

/** Creates the line that a line of another document becomes. `open`: its quantity in the main unit. */
function createTransferredLine(
  session: Session,
  source: Source,
  from: Row,
  open: Big,
  ctx: CallContext,
): Row {
  const card = ctx.db.find(from[source.kind.cardField])!;
  const line = createLine(session, card, from[source.kind.unitField], ctx);
  for (const name of [...copiedLineFields, ...copiedPriceFields]) if (name in from) line[name] = from[name];
  // Goods that have earned a gift don't earn another one in the invoice, also if they are invoiced in parts.
  line.promosyonkazandi = from._key_scf_promosyon ? 1 : from.promosyonkazandi;
  line[session.kind.warehouseField] = from[source.kind.warehouseField];
  line._key_sis_doviz = from._key_sis_doviz;
  // A line in another currency than the document keeps its agreed rate. The app asks the user later whether the day's rate replaces it.
  line.dovizkuru =
    from._key_sis_doviz === session.doc._key_sis_doviz
      ? rateFor(session, from._key_sis_doviz, ctx)
      : from.dovizkuru;
  line.m_varyantlar = openVariants(session, source, from, ctx).map(row => ({
    ...row,
    _key: ctx.db.nextKey(),
  }));
  line.varyantlistok = from.varyantlistok;
  // For a part of the line the user has to choose the serials.
  if (open.eq(big(from.anamiktar)))
    line.m_seriler = from.m_seriler.map((row: Row) => ({ ...row, _key: ctx.db.nextKey() }));
  line[`_key_${source.kind.table}_kalemi`] = from._key;
  // A delivery slip only announces: its goods are taken from the order's quantity, too.
  if (source.kind.type === 'TSL') line._key_scf_siparis_kalemi = from._key_scf_siparis_kalemi;
  // An order made from an offer also uses up the request.
  if (source.kind.type === 'TEK') line._key_scf_talep_kalemi = from._key_scf_talep_kalemi;
  line.miktar = toDecimal(open.div(unitFactor(unitOf(card, line[session.kind.unitField]))));
  return recomputeLine(session, line, 'birimfiyati', ctx);
}

const copiedHeaderFields = [
  '_key_scf_odeme_plani',
  '_key_scf_satiselemani',
  '_key_sis_ust_islem_turu',
  '_key_scf_carikart_adresleri',
  '_key_scf_sevkaraci',
  '_key_krg_firma',
  '_key_muh_masrafmerkezi',
  '_key_miy_firsat',
  'stopajyuzde',
  'aciklama',
];
/**
 * Fields that follow from a record and can be edited. They are copied all or none, or the document would have half of
 * two addresses.
 */
const fieldsCopiedTogether = [
  ['sevkadresi1', 'sevkadresi2', 'sevkadresi3'],
  ['surucuad', 'surucutelefon', 'surucutckimlikno', 'sevkaraciplaka'],
];

/**
 * Adds the open lines of another document to this one, and to an empty document also its account, terms and currency.
 * Returns the reason if nothing could be added, undefined if it worked.
 */
function takeFrom(
  session: Session,
  source: Source,
  isByOrderNumber: boolean,
  ctx: CallContext,
): string | undefined {
  const { doc, kind } = session;
  const { db } = ctx;
  const number = source.doc.fisno;
  if (source.doc.iptal === 'X') return `${number} numaralı belge iptal edilmiş.`;
  if ('onay' in source.doc && source.doc.onay !== 'KABUL')
    return `${number} numaralı belge henüz kabul edilmemiş.`;
  const account = source.doc._key_scf_carikart;
  if (doc._key_scf_carikart && account && doc._key_scf_carikart !== account)
    return `${number} numaralı belge başka bir cari hesaba ait.`;
  const transferred = transferredQuantities(db);
  // Lines that this document has already aren't stored yet, so `transferred` doesn't have them.
  const isTaken = (line: Row) =>
    doc.m_kalemler.some((row: Row) => !row._key && row[`_key_${source.kind.table}_kalemi`] === line._key);
  const open = source.lines
    .map(line => ({ line, left: openQuantity(line, source.kind, transferred, kind.type) }))
    .filter(({ line, left }) => left.gt(0) && !isTaken(line));
  if (!open.length) return `${number} numaralı belgede aktarılacak miktar kalmamış.`;

  if (!doc.m_kalemler.length) {
    // A delivery slip has no terms of payment, so they come from its order.
    const order = db.find(db.find(source.lines[0]!._key_scf_siparis_kalemi)?._key_scf_siparis);
    const head: Row = { ...order, ...source.doc };
    if (account && !doc._key_scf_carikart) {
      setHeaderField(session, '_key_scf_carikart', account, ctx);
      // The document's terms replace those of the account, also if there are none.
      for (const name of ['_key_scf_odeme_plani', '_key_scf_satiselemani'])
        if (name in doc && name in head) doc[name] = head[name];
    }
    // A request has no currency of a supplier, so the document keeps that of its account.
    if (source.kind.type !== 'TLP' && source.doc._key_sis_doviz !== doc._key_sis_doviz)
      setHeaderField(session, '_key_sis_doviz', source.doc._key_sis_doviz, ctx);
    for (const name of copiedHeaderFields)
      if (name in doc && head[name]) setHeaderField(session, name, head[name], ctx);
    for (const names of fieldsCopiedTogether)
      if (names.some(name => source.doc[name]))
        for (const name of names) if (name in doc) doc[name] = source.doc[name];
    if (head._key_prj_proje) doc._key_prj_proje = head._key_prj_proje;
    // The branch follows from the warehouse.
    setHeaderField(session, kind.warehouseField, source.doc[source.kind.warehouseField], ctx);
    if ('onay' in doc && source.doc.onay) doc.onay = source.doc.onay;
  }
  const isFrom = (row: Row) =>
    source.doc.m_kalemler.some((line: Row) => line._key === row[`_key_${source.kind.table}_kalemi`]);
  const isNew = !doc.m_kalemler.some(isFrom);
  for (const { line, left } of open) {
    const row = createTransferredLine(session, source, line, left, ctx);
    Object.assign(row, {
      siparisbarkod: isByOrderNumber ? 1 : 0,
      siparismiktar: isByOrderNumber ? row.miktar : zero,
    });
    doc.m_kalemler.push(row);
  }
  if (isNew) transferFooterItems(session, source, doc.m_kalemler.filter(isFrom), db);
  return undefined;
}

const isPercentage = ({ turu }: Row) => String(turu).endsWith('Y');
/** Returns a footer item as the amount in lira that it came to. */
const asAmount = (item: Row, db: Db): Row => ({
  ...item,
  turu: item.kalemturu === 'MSRF' ? 'TEK' : 'TD',
  oran: item.tutar,
  _key_sis_doviz: db.lira,
  dovizkuru: toDecimal(big(1)),
});

/**
 * Copies the footer items of a document together with its lines. A percentage holds for these lines only, and an amount
 * is given once, with the first part that it fits into.
 */
function transferFooterItems(
  { doc, kind }: Session,
  { kind: source, doc: from }: Source,
  lines: Row[],
  db: Db,
): void {
  const isAmountGiven = [kind.type, ...kindsThatUseUpLinesOf(source, kind.type)]
    .flatMap(type => db.table(kinds[type].table).filter(isNotCancelled))
    .some(row => row.m_altlar.some((item: Row) => item._key_belge === from._key && !isPercentage(item)));
  // A footer item can set the total: "350 for everything". For a part of the lines that becomes the discount that it came to.
  const items: Row[] = from.m_altlar.map((item: Row) => ({
    ...(/^[TN]E$/.test(item.turu) ? asAmount(item, db) : item),
    _key: 0n,
    _key_belge: from._key,
  }));
  const totalsWith = (some: Row[]) =>
    computeTotals({ ...from, m_kalemler: lines, m_altlar: structuredClone(some) });
  const percentages = items.filter(isPercentage);
  const all = totalsWith(isAmountGiven ? percentages : items);
  const copied: Row[] = (big(all.toplam).lt(0) ? totalsWith(percentages) : all).m_altlar;
  const isMixed = doc.m_kalemler.length > lines.length;
  doc.m_altlar = [...doc.m_altlar, ...copied].map(item =>
    isMixed && isPercentage(item) ? asAmount(item, db) : item,
  );
}

/**
 * Answers `tsifm_fis_aktar`: adds what is open of other documents to this one. Documents that can't be added are in
 * `errors`; if all fail, the call is refused.
 */
export function transferLines(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { kind, turu } = session;
  const type = String(args.aktarim_tipi ?? '');
  if (subKindOf(kind, turu)?.priceDifference) throw refusal('Fiyat farkı faturalarına belge aktarılamaz.');
  const byNumber = type === 'siparisbarkod';
  const errors: string[] = [];
  for (const key of args.keyler ?? []) {
    const source = byNumber ? findOrder(ctx.db, String(key).trim()) : findSource(ctx.db, keyOf(key));
    const error = source
      ? takeFrom(session, source, byNumber, ctx)
      : `${byNumber ? key : 'Seçilen'} belge bulunamadı.`;
    if (error) errors.push(error);
  }
  updateTotals(session);
  if (errors.length === (args.keyler ?? []).length)
    throw refusal(...(errors.length ? errors : ['Belge seçilmedi.']));
  return { result: documentForReply(session, ctx), ...(errors.length && { errors }) };
}

/** Adds the open lines of an order whose code was scanned. Returns the reason if nothing could be added. */
export function takeOrder(session: Session, key: bigint, ctx: CallContext): string | undefined {
  const source = findSource(ctx.db, key);
  return source ? takeFrom(session, source, true, ctx) : 'Sipariş bulunamadı.';
}

/**
 * Returns the order that a scanned code names. Undefined if there is none, or this kind of document takes no orders.
 */
export function findOrderByCode({ kind }: Session, code: string, { db }: CallContext): Row | undefined {
  if (!['IRS', 'FAT', 'TSL'].includes(kind.type)) return undefined;
  return findOrder(db, code)?.doc;
}

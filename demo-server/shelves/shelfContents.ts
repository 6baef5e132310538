/** What lies on which shelf, and what of a document still waits for one: both follow from the slips' operations. */
import type Big from 'big.js';
import { methods as names, shelfSlipKinds, shelfSlipSources } from '@/core/methods.ts';
import { type CallContext, type Db, failure, type Row } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { openQuantity, transferredQuantities } from '../documents/bookings.ts';
import { unitName, unitOf } from '../documents/cards.ts';
import { kinds, type StoredKind, subKindOf } from '../documents/kinds.ts';
import { keyOf } from '../json.ts';

export const SLIPS = 'scf_rafyeri_fisi';
export const MOVEMENTS = 'scf_rafyeri_fisi_kalemi';

/** A refusal as the shelf calls word it. */
export const shelfRefusal = (text: string) => failure(text, 501);

interface ShelfContent {
  shelf: Row;
  card: Row;
  /** Of the serial or lot; "" for goods without. */
  number: string;
  quantity: Big;
}

/** In the main unit. */
export const quantityInMainUnit = (db: Db, step: Row): Big =>
  big(step.miktar).times(
    unitFactor(unitOf(db.find(step._key_scf_stokkart), step._key_scf_stokkart_birimleri)),
  );

export function shelfContents(db: Db): ShelfContent[] {
  const found = new Map<string, ShelfContent>();
  const move = (place: unknown, card: Row, number: string, amount: Big) => {
    const id = `${place} ${card._key} ${number}`;
    const there = found.get(id) ?? { shelf: db.find(place)!, card, number, quantity: big(0) };
    found.set(id, { ...there, quantity: there.quantity.plus(amount) });
  };
  for (const step of db.table(MOVEMENTS)) {
    const { turu } = db.find(step._key_scf_rafyeri_fisi)!;
    const card = db.find(step._key_scf_stokkart)!;
    const parts: [string, Big][] = step.m_numaralar.length
      ? step.m_numaralar.map((row: Row) => [row.numarasi, big(row.miktar)])
      : [['', quantityInMainUnit(db, step)]];
    for (const [number, amount] of parts) {
      move(step._key_scf_rafyeri, card, number, turu === shelfSlipKinds.entry ? amount : amount.times(-1));
      if (turu === shelfSlipKinds.transfer) move(step._key_scf_rafyeri_dest, card, number, amount);
    }
  }
  return [...found.values()].filter(one => one.quantity.gt(0));
}

interface ContentFilter {
  shelf?: unknown;
  warehouse?: unknown;
  card?: unknown;
  number?: string;
}
export const findShelfContents = (
  db: Db,
  { shelf, warehouse, card, number }: ContentFilter,
): ShelfContent[] =>
  shelfContents(db).filter(
    one =>
      (!keyOf(shelf) || one.shelf._key === keyOf(shelf)) &&
      (!keyOf(warehouse) || one.shelf._key_sis_depo === keyOf(warehouse)) &&
      (!keyOf(card) || one.card._key === keyOf(card)) &&
      (!number || one.number === number),
  );

/** One row for each stock on each place. */
export function listShelfContents({ params }: Row, { db }: CallContext): Row[] {
  const of: Row = params || {};
  const rows = new Map<string, Row>();
  const wanted = { shelf: of._key_scf_rafyeri, warehouse: of._key_sis_depo, card: of._key_scf_stokkart };
  for (const { shelf, card, quantity } of findShelfContents(db, wanted)) {
    const id = `${shelf._key} ${card._key}`;
    const unit = unitOf(card, of.birimkey);
    const there = big(rows.get(id)?.rafyerimiktar);
    rows.set(id, {
      _key: shelf._key,
      _key_scf_rafyeri: shelf._key,
      _key_scf_stokkart: card._key,
      kod: shelf.kod,
      rafyerikodu: shelf.kod,
      stokkartkodu: card.stokkartkodu,
      stokaciklama: card.aciklama,
      rafyerimiktar: toDecimal(there.plus(quantity.div(unitFactor(unit)))),
      birimadi: unitName(db, unit),
    });
  }
  return [...rows.values()].sort((a, b) => a.kod.localeCompare(b.kod));
}

/** The kinds of documents that a slip is worked against. */
const sourceKinds = [kinds.IRS, kinds.FAT, kinds.SIP, kinds.MAL];

export interface ShelfDocumentLine {
  kind: StoredKind;
  doc: Row;
  line: Row;
  card: Row;
  /** Not yet on, or off, its shelf; in the main unit. */
  remaining: Big;
}

const isTracked = (card: Row) => card.rafyeritakibi !== 'f';

/** Of these documents; of all where none are named. */
export function documentLines(keys: unknown, { db }: Pick<CallContext, 'db'>): ShelfDocumentLine[] {
  const wanted = keys === undefined ? undefined : (Array.isArray(keys) ? keys : [keys]).map(keyOf);
  const entries = db.table(SLIPS).filter(one => one.surec === '1' && one.turu === shelfSlipKinds.entry);
  const isArriving = ({ turu, _key_scf_belgeler: of }: Row) =>
    turu === shelfSlipKinds.exit &&
    entries.some(one => of.some((key: bigint) => one._key_scf_belgeler.includes(key)));
  const worked = new Map<bigint, Big>();
  for (const step of db.table(MOVEMENTS)) {
    // What a closed slip took for an order has become a document, and counts there.
    const slip = db.find(step._key_scf_rafyeri_fisi)!;
    if (slip.belgeturu === shelfSlipSources.SIP && slip.surec !== '1') continue;
    // What moves to another warehouse leaves its shelf on one slip, and comes onto another one there.
    if (isArriving(slip)) continue;
    worked.set(step._key_kalem, (worked.get(step._key_kalem) ?? big(0)).plus(quantityInMainUnit(db, step)));
  }
  return sourceKinds.flatMap(kind => {
    // An invoice for a difference in price names goods that stay where they are.
    const documents = db
      .table(kind.table)
      .filter(doc => (!wanted || wanted.includes(doc._key)) && !subKindOf(kind, doc.turu)?.priceDifference);
    // Only orders are carried on bit by bit, and to add that up takes all documents.
    const carried = kind.type === 'SIP' && documents.length ? transferredQuantities(db) : undefined;
    return documents.flatMap(doc =>
      doc.m_kalemler.flatMap((line: Row) => {
        const card = db.find(line[kind.cardField]);
        if (!card?.m_birimler || line.kalemturu === 'HZMT') return [];
        // What a slip has made a document of has left its shelf by that.
        if (keyOf(doc._key_scf_rafyeri_fisi)) return [{ kind, doc, line, card, remaining: big(0) }];
        const whole = carried ? openQuantity(line, kind, carried) : big(line.anamiktar);
        return [{ kind, doc, line, card, remaining: whole.minus(worked.get(line._key) ?? 0) }];
      }),
    );
  });
}

export const hasRemainingQuantity = ({ card, remaining }: ShelfDocumentLine) =>
  isTracked(card) && remaining.gt(0);

export function documentLineRow(
  { kind, doc, line, card, remaining }: ShelfDocumentLine,
  { db }: CallContext,
): Row {
  const unit = unitOf(card, line[kind.unitField])!;
  const last = db.table(MOVEMENTS).findLast(step => step._key_scf_stokkart === card._key);
  return {
    _key: line._key,
    _key_kalem: line._key,
    fisno: doc.fisno,
    sirano: line.sirano,
    stokkartkodu: card.stokkartkodu,
    stokkartaciklama: card.aciklama,
    kalanmiktar: toDecimal(remaining.div(unitFactor(unit))),
    birimadi: unitName(db, unit),
    takip: card.takip === '-' ? 'B' : card.takip,
    barkodlar: unit.m_barkodlar?.[0]?.barkod ?? '',
    rafyeritakibi: isTracked(card) ? 't' : 'f',
    rafyerikodu: db.find(last?._key_scf_rafyeri)?.kod ?? '',
    sonrafyeri: db.find(last?._key_scf_rafyeri)?.aciklama ?? '',
    marka: db.find(card._key_scf_marka)?.kod ?? '',
    ...Object.fromEntries(
      Array.from({ length: 11 }, (_, n) => [
        `M${n + 1}`,
        db.find(card[`_key_sis_ozelkod${n + 1}`])?.aciklama ?? '',
      ]),
    ),
    _key_scf_stokkart: card._key,
    _key_scf_stokkart_birimleri: unit._key,
    ...Object.fromEntries(
      sourceKinds.map(one => [`_key_${one.table}_kalemi`, one.type === kind.type ? line._key : 0n]),
    ),
  };
}

/** Shelf places; with a condition on a stock, or on one number of it, only those that hold it. */
function listShelves({ params }: Row, { db }: CallContext): Row[] {
  const rows = db.table('scf_rafyeri');
  if (!params?.__stokFiltreli && !params?.__seriLotFiltreli) return rows;
  const numberOf = (one: ShelfContent) =>
    db.table('scf_serilot').find(row => row._key_kalemturu === one.card._key && row.numarasi === one.number)
      ?._key ?? 0n;
  const found = shelfContents(db).map(one => ({
    ...one.shelf,
    _key_scf_stokkart: one.card._key,
    _key_scf_serilot: params.__seriLotFiltreli ? numberOf(one) : 0n,
  }));
  const same = (one: Row) => `${one._key} ${one._key_scf_stokkart} ${one._key_scf_serilot}`;
  return [...new Map(found.map(one => [same(one), one])).values()];
}

export const shelfLists = {
  scf_rafyeri_listele: listShelves,
  [names.rafYeriStokMiktar]: listShelfContents,
  [names.rafYeriSeriLotMiktar]: ({ params = {} }: Row, { db }: CallContext): Row[] =>
    findShelfContents(db, { shelf: params._key_scf_rafyeri, card: params._key_scf_stokkart })
      .filter(one => one.number)
      .map(({ shelf, card, number, quantity }) => ({
        turu: card.takip === 'S' ? 'Seri' : 'Lot',
        serinumarasi: number,
        rafyerimiktar: toDecimal(quantity),
        rafyerikodu: shelf.kod,
      })),
};

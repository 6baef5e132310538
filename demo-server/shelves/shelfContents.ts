/**
 * What lies on the shelves, and what documents still need there. Both are computed from the movements on shelf slips.
 */
import type Big from 'big.js';
import { methods as names, shelfSlipKinds, shelfSlipSources } from '../../src/core/methods.ts';
import { type CallContext, type Db, failure, type Row } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { openQuantity, transferredQuantities } from '../documents/bookings.ts';
import { unitName, unitOf } from '../documents/cards.ts';
import { kinds, type StoredKind, subKindOf } from '../documents/kinds.ts';
import { keyOf } from '../json.ts';

export const SLIPS = 'scf_rafyeri_fisi';
export const MOVEMENTS = 'scf_rafyeri_fisi_kalemi';

/** Returns the error with which the shelf methods refuse a request. The caller throws it. */
export const shelfRefusal = (text: string) => failure(text, 501);

interface ShelfContent {
  shelf: Row;
  card: Row;
  /** Number of the serial or lot; "" for products without. */
  number: string;
  /** In the product's main unit. */
  quantity: Big;
}

/** Returns a movement's quantity in the product's main unit. */
export const quantityInMainUnit = (db: Db, step: Row): Big =>
  big(step.miktar).times(
    unitFactor(unitOf(db.find(step._key_scf_stokkart), step._key_scf_stokkart_birimleri)),
  );

/** Returns what lies on all shelves, computed from the movements. */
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
/** Returns what lies on the shelves that fit the filter. What the filter doesn't name can be anything. */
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

/** Returns a row for each product on each shelf, in the unit that the request names. */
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

/** Kinds of documents that shelf slips are made for. */
const sourceKinds = [kinds.IRS, kinds.FAT, kinds.SIP, kinds.MAL];

export interface ShelfDocumentLine {
  kind: StoredKind;
  doc: Row;
  line: Row;
  card: Row;
  /** Quantity that must still be put onto a shelf or taken from it, in the main unit. */
  remaining: Big;
}

const isTracked = (card: Row) => card.rafyeritakibi !== 'f';

/**
 * Returns the lines of these documents, or of all if `keys` is undefined, each with the quantity that must still be put
 * onto a shelf or taken from it.
 */
export function documentLines(keys: unknown, { db }: Pick<CallContext, 'db'>): ShelfDocumentLine[] {
  const wanted = keys === undefined ? undefined : (Array.isArray(keys) ? keys : [keys]).map(keyOf);
  const entries = db.table(SLIPS).filter(one => one.surec === '1' && one.turu === shelfSlipKinds.entry);
  const isArriving = ({ turu, _key_scf_belgeler: of }: Row) =>
    turu === shelfSlipKinds.exit &&
    entries.some(one => of.some((key: bigint) => one._key_scf_belgeler.includes(key)));
  const worked = new Map<bigint, Big>();
  for (const step of db.table(MOVEMENTS)) {
    // Finished slips for orders were made into documents, which count instead.
    const slip = db.find(step._key_scf_rafyeri_fisi)!;
    if (slip.belgeturu === shelfSlipSources.SIP && slip.surec !== '1') continue;
    // A transfer between warehouses has two slips. Once the receiving one is open, the sending one doesn't count.
    if (isArriving(slip)) continue;
    worked.set(step._key_kalem, (worked.get(step._key_kalem) ?? big(0)).plus(quantityInMainUnit(db, step)));
  }
  return sourceKinds.flatMap(kind => {
    // Invoices for price differences move no products.
    const documents = db
      .table(kind.table)
      .filter(doc => (!wanted || wanted.includes(doc._key)) && !subKindOf(kind, doc.turu)?.priceDifference);
    // Only orders are transferred in parts. Computing that takes all documents, so it is done only if needed.
    const carried = kind.type === 'SIP' && documents.length ? transferredQuantities(db) : undefined;
    return documents.flatMap(doc =>
      doc.m_kalemler.flatMap((line: Row) => {
        const card = db.find(line[kind.cardField]);
        if (!card?.m_birimler || line.kalemturu === 'HZMT') return [];
        // The shelf slip that this document was made from has already moved its products.
        if (keyOf(doc._key_scf_rafyeri_fisi)) return [{ kind, doc, line, card, remaining: big(0) }];
        const whole = carried ? openQuantity(line, kind, carried) : big(line.anamiktar);
        return [{ kind, doc, line, card, remaining: whole.minus(worked.get(line._key) ?? 0) }];
      }),
    );
  });
}

/**
 * Returns whether a line still has something to put onto a shelf or take from it. False for products that aren't kept
 * on shelves.
 */
export const hasRemainingQuantity = ({ card, remaining }: ShelfDocumentLine) =>
  isTracked(card) && remaining.gt(0);

/** Returns a document's line as the shelf screens list it. */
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

/**
 * Returns all shelves, or, if the request has a filter on a product, serial or lot, only those with something on them.
 */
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

/**
 * What documents do to stock, accounts, cash boxes and the documents that they were made from. All of it is computed from the documents and
 * nothing is stored, so they can't contradict each other.
 */
import Big from 'big.js';
import type { Db, Row } from '../core.ts';
import { big, toDecimal } from './amounts.ts';
import { unitName, unitOf } from './cards.ts';
import { kinds, type StoredKind, stockDirection, subKindOf } from './kinds.ts';

export const isNotCancelled = (doc: Row) => doc.iptal !== 'X';

/** Returns the columns that all bookings of a document have. */
const sharedColumns = (doc: Row, kind: StoredKind): Row => ({
  turu: doc.turu,
  turuack: subKindOf(kind, doc.turu)?.name ?? kind.title,
  tarih: doc.tarih,
  saat: doc.saat,
  fisno: doc.fisno,
  belgeno: doc.belgeno,
  belgeno2: doc.belgeno2 ?? '',
  _key_sis_sube: doc[kind.branchField],
  _key_sis_ust_islem_turu: doc._key_sis_ust_islem_turu ?? 0n,
  _key_scf_carikart: doc._key_scf_carikart ?? 0n,
  [`_key_${kind.table}`]: doc._key,
});

/**
 * Returns the movements of goods, with quantities in the main unit. An invoice that was made from a dispatch note
 * doesn't move them again.
 */
export function stockBookings(db: Db): Row[] {
  const found: Row[] = [];
  for (const kind of [kinds.MAL, kinds.IRS, kinds.FAT])
    for (const doc of db.table(kind.table)) {
      const direction = stockDirection(kind, doc.turu);
      if (!direction || !isNotCancelled(doc)) continue;
      const head = sharedColumns(doc, kind);
      const addMovement = (line: Row, warehouse: bigint, amount: Big) => {
        const way = amount.gt(0) ? 'GIRIS' : 'CIKIS';
        const card = db.find(line[kind.cardField]);
        found.push({
          ...head,
          _key: line._key,
          tip: kind.type === 'FAT' ? 'FAT' : `${kind.type === 'MAL' ? 'MLZM_FIS' : 'IRS'}_${way}`,
          _key_scf_stokkart: line[kind.cardField],
          _key_sis_depo: warehouse,
          _key_sis_sube: db.find(warehouse)?._key_sis_sube ?? head._key_sis_sube,
          giren: toDecimal(amount.gt(0) ? amount : big(0)),
          cikan: toDecimal(amount.lt(0) ? amount.times(-1) : big(0)),
          miktar: line.miktar,
          birim: unitName(db, unitOf(card, line[kind.unitField])),
          birimfiyati: line.birimfiyati,
          _key_sis_doviz: line._key_sis_doviz,
          tutari: line.tutari,
        });
      };
      for (const line of doc.m_kalemler) {
        if (line.kalemturu === 'HZMT' || line._key_scf_irsaliye_kalemi) continue;
        const amount = big(line.anamiktar).times(direction);
        if (amount.eq(0)) continue;
        addMovement(line, line[kind.warehouseField] || doc[kind.warehouseField], amount);
        if (kind.type === 'MAL' && String(doc.turu) === '1')
          addMovement(line, doc._key_sis_depo_dest, amount.times(-1));
      }
    }
  return found;
}

/** Returns the movements of single serials and lots, or of variants. */
export const detailBookings = (db: Db, list: 'm_seriler' | 'm_varyantlar'): Row[] =>
  stockBookings(db).flatMap(row =>
    (db.find(row._key)?.[list] ?? []).map((detail: Row) => ({
      ...row,
      numarasi: detail.numarasi ?? '',
      _key_varyant: detail._key_varyant ?? 0n,
      giren: Number(row.giren) ? detail.miktar : toDecimal(big(0)),
      cikan: Number(row.cikan) ? detail.miktar : toDecimal(big(0)),
    })),
  );

/** Returns an amount in lira, rounded to the kuruş as it is booked. */
const toLira = (value: unknown, rate: unknown): Big =>
  big(value)
    .times(big(rate || 1))
    .round(2, Big.roundHalfUp);

/** Returns which share of an order or dispatch note hasn't become another document yet, by amount: 1 is all of it. */
function openShare(doc: Row, kind: StoredKind, transferred: ReturnType<typeof transferredQuantities>): Big {
  let [all, left] = [big(0), big(0)];
  for (const line of doc.m_kalemler) {
    const sum = big(line.sontutaryerel);
    const openPart = openQuantity(line, kind, transferred);
    all = all.plus(sum);
    if (openPart.gt(0)) left = left.plus(sum.times(openPart).div(big(line.anamiktar)));
  }
  return all.gt(0) ? left.div(all) : all;
}

/**
 * Returns the bookings on accounts: invoices, what was paid with them, and what is still to be invoiced or delivered.
 * The latter have `bekleyen`.
 */
export function accountBookings(db: Db): Row[] {
  const transferred = transferredQuantities(db);
  const entries: Row[] = [];
  for (const kind of [kinds.FAT, kinds.IRS, kinds.SIP])
    for (const doc of db.table(kind.table)) {
      if (!isNotCancelled(doc) || !doc._key_scf_carikart) continue;
      const isOpen = kind.type !== 'FAT';
      const share = isOpen ? openShare(doc, kind, transferred) : big(1);
      if (share.lte(0)) continue;
      const isDebit = subKindOf(kind, doc.turu)?.group === 'borc';
      /** `inCurrency`: the amount in the currency that `more` names, or else the document's. */
      const addEntry = (amount: Big, inCurrency: Big, debit: boolean, more: Row) =>
        entries.push({
          ...sharedColumns(doc, kind),
          _key: doc._key,
          aciklama: doc.aciklama,
          borc: toDecimal(debit ? amount : big(0)),
          alacak: toDecimal(debit ? big(0) : amount),
          dovizborc: toDecimal(debit ? inCurrency : big(0)),
          dovizalacak: toDecimal(debit ? big(0) : inCurrency),
          _key_sis_doviz: doc._key_sis_doviz,
          vade: doc.tarih,
          kasa: doc.kasa ?? '-',
          ...more,
        });
      const total = share.times(big(doc.net));
      addEntry(toLira(total, doc.dovizkuru), total, isDebit, {
        tip: { FAT: 'FATURA', IRS: 'IRSALIYE', SIP: 'SIPARIS' }[kind.type as 'FAT'],
        ...(isOpen && { bekleyen: kind.type }),
      });
      for (const { amount, payment } of paymentsOf(doc, db))
        addEntry(amount, big(payment.tutar), !isDebit, {
          tip: 'KASAISLEM',
          _key: payment._key ?? doc._key,
          _key_sis_doviz: payment._key_sis_doviz || doc._key_sis_doviz,
          _key_scf_odeme_plani: payment._key_scf_odeme_plani ?? 0n,
        });
    }
  return entries;
}

/**
 * Returns how an invoice was paid, in lira; [] if it wasn't. Without single payments all of it went into the invoice's
 * cash box.
 */
function paymentsOf(doc: Row, db: Db): { amount: Big; payment: Row }[] {
  if (!doc._key_scf_kasa && !doc.m_odemeler?.length) return [];
  const rows: Row[] = doc.m_odemeler?.length
    ? doc.m_odemeler.filter((paid: Row) => !paid.open)
    : [{ tutar: doc.net, kur: doc.dovizkuru, _key_sis_doviz: doc._key_sis_doviz }];
  // `toplamtutar` is how many lira a payment settles: always for a foreign invoice, and for an invoice in lira if the rate was agreed.
  // Otherwise it only repeats the paid amount, which has to be converted.
  const isForeign = doc._key_sis_doviz !== db.lira;
  const settled = ({ toplamtutar, tutar, kur }: Row) =>
    toplamtutar && (isForeign || !big(toplamtutar).eq(big(tutar))) ? big(toplamtutar) : toLira(tutar, kur);
  return rows.map(payment => ({ payment, amount: settled(payment) }));
}

/** Returns the bookings of invoices in cash boxes. */
export const cashBookings = (db: Db): Row[] =>
  db
    .table('scf_fatura')
    .filter(isNotCancelled)
    .flatMap(doc =>
      paymentsOf(doc, db).map(({ amount, payment }) => {
        const isIncome = subKindOf(kinds.FAT, doc.turu)?.group === 'borc';
        return {
          ...sharedColumns(doc, kinds.FAT),
          _key: payment._key ?? doc._key,
          tip: 'FATURA',
          // Most invoices have no cash box: their money goes into the company's first one.
          _key_scf_kasakart: doc._key_scf_kasa || db.table('scf_kasakart')[0]!._key,
          _key_sis_doviz: payment._key_sis_doviz || doc._key_sis_doviz,
          borc: toDecimal(isIncome ? amount : big(0)),
          alacak: toDecimal(isIncome ? big(0) : amount),
          dovizborc: toDecimal(isIncome ? big(payment.tutar) : big(0)),
          dovizalacak: toDecimal(isIncome ? big(0) : big(payment.tutar)),
        };
      }),
    );

/**
 * What went on into documents of each kind. `bySlip`: what has left an order by a delivery slip, which had announced
 * it.
 */
type TransferredQuantity = Partial<Record<StoredKind['type'] | 'bySlip', Big>>;

/**
 * Returns by the keys of lines how much of each went on into which kind of document, in the main unit. Lines of which
 * nothing went on are missing.
 */
export function transferredQuantities(db: Db): Map<bigint, TransferredQuantity> {
  const sums = new Map<bigint, TransferredQuantity>();
  for (const kind of Object.values(kinds))
    for (const doc of db.table(kind.table)) {
      if (!isNotCancelled(doc)) continue;
      for (const line of doc.m_kalemler)
        for (const source of Object.values(kinds)) {
          const key = line[`_key_${source.table}_kalemi`];
          if (!key) continue;
          const entry = sums.get(key) ?? {};
          sums.set(key, entry);
          const announced = source.type === 'SIP' && line._key_scf_teslimat_fisi_kalemi;
          for (const name of [kind.type, ...(announced ? (['bySlip'] as const) : [])])
            entry[name] = (entry[name] ?? new Big(0)).plus(big(line.anamiktar));
        }
    }
  return sums;
}

/**
 * Returns by the keys of sold or bought lines how much of each was returned, in the main unit. `without`: a document
 * that doesn't count.
 */
export function returnedQuantities(db: Db, without?: Row): Map<bigint, Big> {
  const sums = new Map<bigint, Big>();
  for (const kind of [kinds.FAT, kinds.IRS])
    for (const doc of db.table(kind.table))
      for (const line of isNotCancelled(doc) && doc !== without ? doc.m_kalemler : [])
        for (const key of soldLineKeys(line))
          sums.set(key, (sums.get(key) ?? big(0)).plus(big(line.anamiktar)));
  return sums;
}

/** Returns the keys of the lines whose goods this line returns; [] if it is no return. */
export const soldLineKeys = (line: Row): bigint[] =>
  [line._key_scf_fatura_kalemi_iade, line._key_scf_irsaliye_kalemi_iade].filter(Boolean);

/** The kinds of document that use up a line's quantity. A delivery slip only announces, it ships nothing. */
const kindsThatUseUp: Partial<Record<StoredKind['type'], StoredKind['type'][]>> = {
  TLP: ['SIP'],
  TEK: ['SIP', 'FAT'],
  SIP: ['IRS', 'FAT'],
  IRS: ['FAT'],
  TSL: ['IRS', 'FAT'],
};

/**
 * Returns the kinds that use up lines of a document. A request can become an offer and an order, which count
 * separately.
 */
export const kindsThatUseUpLinesOf = (from: StoredKind, into?: StoredKind['type']): StoredKind['type'][] =>
  into && from.type === 'TLP' ? [into] : (kindsThatUseUp[from.type] ?? []);

/**
 * Returns what is left of a line for a document of kind `into`, or for any if that is missing, in the main unit.
 * Negative if more went on than the line has.
 */
export function openQuantity(
  line: Row,
  from: StoredKind,
  transferred: ReturnType<typeof transferredQuantities>,
  into?: StoredKind['type'],
): Big {
  const ofLine = transferred.get(line._key) ?? {};
  const left = kindsThatUseUpLinesOf(from, into).reduce(
    (all, kind) => all.minus(ofLine[kind] ?? 0),
    big(line.anamiktar),
  );
  // A delivery slip announces only what no earlier slip has announced, whether that was delivered or not.
  return into === 'TSL' ? left.minus(ofLine.TSL ?? 0).plus(ofLine.bySlip ?? 0) : left;
}

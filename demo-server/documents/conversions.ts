/** Turns many orders or dispatch notes into invoices or dispatch notes at once. */
import { shelfBatches } from '../../src/core/methods.ts';
import { type CallContext, type Reply, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { big, toDecimal, unitFactor } from './amounts.ts';
import { unitOf } from './cards.ts';
import { kinds, type StoredKind } from './kinds.ts';
import { findSession, openSession, recomputeLine, setHeaderField } from './openDocuments.ts';
import { saveOrDiscard } from './saveDocument.ts';
import { transferLines } from './transferLines.ts';

/** The sub-kind that the new document gets, by kind and sub-kind of the old one. */
const nextSubKind: Record<string, Record<string, string>> = {
  IRS: { 12: '1', 4: '1', 5: '3', 13: '2' },
  SIP: { 2: '3' },
};

/**
 * Returns the serials and lots that were taken from the shelves for a line. Those of earlier documents of the same
 * shelf slip are left out.
 */
function serialsFromShelves(line: Row, shelfSlip: bigint, { db }: CallContext): Row[] {
  let left = big(line.anamiktar);
  return db
    .table('scf_rafyeri_fisi_kalemi')
    .filter(step => step._key_scf_rafyeri_fisi === shelfSlip)
    .filter(step => step._key_scf_siparis_kalemi === line._key_scf_siparis_kalemi)
    .flatMap(step => step.m_numaralar.map((one: Row) => ({ ...one, card: step._key_scf_stokkart })))
    .toReversed()
    .flatMap(({ card, numarasi, turu, miktar }) => {
      const quantity = big(miktar).gt(left) ? left : big(miktar);
      left = left.minus(quantity);
      const number = db
        .table('scf_serilot')
        .find(row => row._key_kalemturu === card && row.numarasi === numarasi);
      const _key = db.nextKey();
      return quantity.gt(0)
        ? [{ _key, _key_scf_serilot: number!._key, numarasi, turu, miktar: toDecimal(quantity) }]
        : [];
    });
}

/**
 * Returns variants for the quantity of a line, beginning with the first one, as nobody says which of them were taken.
 */
function firstVariants(line: Row): Row[] {
  let left = big(line.anamiktar);
  return line.m_varyantlar.flatMap((one: Row) => {
    const quantity = big(one.miktar).gt(left) ? left : big(one.miktar);
    left = left.minus(quantity);
    return quantity.gt(0) ? [{ ...one, miktar: toDecimal(quantity) }] : [];
  });
}

/**
 * Makes one invoice or dispatch note for each account and sub-kind, and saves them. Throws a `refusal` if no document
 * was chosen.
 */
function convertDocuments(
  from: StoredKind,
  keys: unknown,
  into: 'FAT' | 'IRS',
  kart: Row,
  ctx: CallContext,
): Reply {
  const wantedKeys = (Array.isArray(keys) ? keys : []).map(keyOf);
  const docs = ctx.db.table(from.table).filter(row => wantedKeys.includes(row._key));
  if (!docs.length) throw refusal('Aktarılacak belge seçilmedi.');
  const groups = Map.groupBy(docs, doc => `${doc._key_scf_carikart} ${doc.turu}`);
  const savedNumbers: string[] = [];
  for (const rows of groups.values()) {
    const sifTur = nextSubKind[from.type]![rows[0]!.turu] ?? rows[0]!.turu;
    const key = (openSession({ sifType: into, sifTur }, ctx).result as Row)._key;
    const session = findSession({ tsifm_key: key }, ctx);
    transferLines({ tsifm_key: key, aktarim_tipi: 'belge', keyler: rows.map(row => row._key) }, ctx);
    for (const name of ['tarih', 'saat']) if (kart[name]) setHeaderField(session, name, kart[name], ctx);
    // The agreed rate stays, as the user isn't asked for another one here.
    setHeaderField(session, 'dovizkuru', rows[0]!.dovizkuru, ctx);
    if (kart.aciklama1) session.doc.aciklama = kart.aciklama1;
    const electronic = into === 'FAT' ? 'efatura' : 'eirsaliye';
    if (kart._earsivsenaryosu) session.doc[`${electronic}senaryosu`] = kart._earsivsenaryosu;
    if (kart._efaturatipkodu) session.doc[`${electronic}tipkodu`] = kart._efaturatipkodu;
    session.doc._key_scf_rafyeri_fisi = keyOf(kart._key_scf_rafyeri_fisi);
    if (kart.faturano && savedNumbers.length === 0) session.doc.belgeno2 = kart.faturano;
    // Only what was taken from the shelves is delivered.
    const amounts: Row = kart.sipKalDetay ?? {};
    if (Object.keys(amounts).length) {
      session.doc.m_kalemler = session.doc.m_kalemler.filter((line: Row) => {
        const amount = big(amounts[String(line._key_scf_siparis_kalemi)]);
        const unit = unitOf(ctx.db.find(line[session.kind.cardField]), line[session.kind.unitField]);
        line.miktar = toDecimal(amount.div(unitFactor(unit)));
        recomputeLine(session, line, 'miktar', ctx);
        line.m_seriler = serialsFromShelves(line, session.doc._key_scf_rafyeri_fisi, ctx);
        line.m_varyantlar = firstVariants(line);
        return amount.gt(0);
      });
    }
    const saved = saveOrDiscard(
      { tsifm_key: key, islem_tipi: 'tsifm_save', params: { earsivrapor: true } },
      ctx,
    );
    savedNumbers.push(String(ctx.db.find(saved.key)?.fisno));
  }
  return { msg: `${kinds[into].title} oluşturuldu. Fiş No: ${savedNumbers.join(', ')}` };
}

const { notesOut, ordersOut, ordersIn } = shelfBatches;
const unknownAction = ({ islem }: Row) => refusal(`Bilinmeyen işlem: ${islem}`);

/** Answers `scf_irsaliye_faturalandir`: makes invoices from dispatch notes. */
export function invoiceDispatchNotes({ kart = {} }: Row, ctx: CallContext): Reply {
  if (kart.islem !== notesOut) throw unknownAction(kart);
  return convertDocuments(kinds.IRS, kart.aktarilanIrsaliye, 'FAT', kart, ctx);
}

/** Answers `scf_siparis_donustur`: makes invoices or dispatch notes from orders. */
export function convertOrders({ kart = {} }: Row, ctx: CallContext): Reply {
  const into = (['FAT', 'IRS'] as const).find(type => [ordersOut[type], ordersIn[type]].includes(kart.islem));
  if (!into) throw unknownAction(kart);
  return convertDocuments(kinds.SIP, kart.aktarilanSiparis, into, kart, ctx);
}

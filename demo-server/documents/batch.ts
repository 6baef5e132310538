/** Turns many dispatch notes or orders into invoices or dispatch notes at once, one for each account. */
import { shelfBatches } from '../../src/core/methods.ts';
import { type CallContext, type Reply, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { unitOf } from './cards.ts';
import { big, unitFactor, written } from './compute.ts';
import { type Kind, kinds } from './kinds.ts';
import { change, findSession, openSession, recompute } from './openDocuments.ts';
import { finish } from './save.ts';
import { transfer } from './transfer.ts';

/** The sub-kind that a document goes on as. */
const nextKind: Record<string, Record<string, string>> = {
  IRS: { 12: '1', 4: '1', 5: '3', 13: '2' },
  SIP: { 2: '3' },
};

/** The serials and lots that were taken from the shelves for a line; those of an earlier document of the slip came first. */
function numbersFor(line: Row, slip: bigint, { db }: CallContext): Row[] {
  // Counted in main units. Each number found takes its share from it until nothing is left.
  let left = big(line.anamiktar);
  return db
    .table('scf_rafyeri_fisi_kalemi')
    .filter(step => step._key_scf_rafyeri_fisi === slip)
    .filter(step => step._key_scf_siparis_kalemi === line._key_scf_siparis_kalemi)
    .flatMap(step => step.m_numaralar.map((one: Row) => ({ ...one, card: step._key_scf_stokkart })))
    .toReversed()
    .flatMap(({ card, numarasi, turu, miktar }) => {
      // With 5 left and numbers of 3 and then 4 on the slip, reading from the end gives 4 of the
      // last and 1 of the first.
      const much = big(miktar).gt(left) ? left : big(miktar);
      left = left.minus(much);
      // Looked up by card and number together, as the same number can exist for different cards.
      const number = db
        .table('scf_serilot')
        .find(row => row._key_kalemturu === card && row.numarasi === numarasi);
      const _key = db.nextKey();
      return much.gt(0)
        ? [{ _key, _key_scf_serilot: number!._key, numarasi, turu, miktar: written(much) }]
        : [];
    });
}

/** Nobody says which sizes were taken of a line that is fetched in part: the first ones. */
function variantsFor(line: Row): Row[] {
  // Sizes are used up in their own order: with 5 to give and sizes of 3, 4 and 2, the result is 3
  // and 2, and the third is dropped.
  let left = big(line.anamiktar);
  return line.m_varyantlar.flatMap((one: Row) => {
    const much = big(one.miktar).gt(left) ? left : big(one.miktar);
    left = left.minus(much);
    return much.gt(0) ? [{ ...one, miktar: written(much) }] : [];
  });
}

/**
 * Each group goes through a document session of its own: open it, transfer the sources, set the
 * header, cut the lines down if amounts are given, then save. `kart` holds what the user entered
 * for the whole batch.
 */
function convert(from: Kind, keys: unknown, into: 'FAT' | 'IRS', kart: Row, ctx: CallContext): Reply {
  // Anything but a list counts as nothing selected and ends in the refusal below. Keys that match
  // no document are passed over.
  const wanted = (Array.isArray(keys) ? keys : []).map(keyOf);
  const docs = ctx.db.table(from.table).filter(row => wanted.includes(row._key));
  if (!docs.length) throw refusal('Aktarılacak belge seçilmedi.');
  // The sub-kind is part of the group, so documents of one account still become several if their
  // sub-kinds differ.
  const groups = Map.groupBy(docs, doc => `${doc._key_scf_carikart} ${doc.turu}`);
  const numbers: string[] = [];
  for (const rows of groups.values()) {
    // A sub-kind without an entry stays as it is: a dispatch note of 5 becomes an invoice of 3,
    // one of 3 remains 3.
    const sifTur = nextKind[from.type]![rows[0]!.turu] ?? rows[0]!.turu;
    const key = (openSession({ sifType: into, sifTur }, ctx).result as Row)._key;
    // This object and the key lead to the same open document, so what is set on it here is what
    // finish saves.
    const session = findSession({ tsifm_key: key }, ctx);
    transfer({ tsifm_key: key, aktarim_tipi: 'belge', keyler: rows.map(row => row._key) }, ctx);
    for (const name of ['tarih', 'saat']) if (kart[name]) change(session, name, kart[name], ctx);
    // Nobody is asked here whether he wants a new day's rate: what was agreed holds.
    change(session, 'dovizkuru', rows[0]!.dovizkuru, ctx);
    if (kart.aciklama1) session.doc.aciklama = kart.aciklama1;
    const electronic = into === 'FAT' ? 'efatura' : 'eirsaliye';
    if (kart._earsivsenaryosu) session.doc[`${electronic}senaryosu`] = kart._earsivsenaryosu;
    if (kart._efaturatipkodu) session.doc[`${electronic}tipkodu`] = kart._efaturatipkodu;
    session.doc._key_scf_rafyeri_fisi = keyOf(kart._key_scf_rafyeri_fisi);
    // An entered number can belong to one document only, so just the first of the batch gets it.
    if (kart.faturano && numbers.length === 0) session.doc.belgeno2 = kart.faturano;
    // Only what was taken from the shelves leaves.
    const amounts: Row = kart.sipKalDetay ?? {};
    if (Object.keys(amounts).length) {
      // The callback also changes the lines it keeps: quantity, amounts, serials and sizes are cut
      // down to what was taken.
      session.doc.m_kalemler = session.doc.m_kalemler.filter((line: Row) => {
        const amount = big(amounts[String(line._key_scf_siparis_kalemi)]);
        const unit = unitOf(ctx.db.find(line[session.kind.card]), line[session.kind.unit]);
        // The amounts are in main units: 24 pieces in a unit of twelve make a quantity of 2.
        line.miktar = written(amount.div(unitFactor(unit)));
        // Has to come before the serials and sizes are chosen, since both are measured against the
        // line's quantity in main units.
        recompute(session, line, 'miktar', ctx);
        line.m_seriler = numbersFor(line, session.doc._key_scf_rafyeri_fisi, ctx);
        line.m_varyantlar = variantsFor(line);
        return amount.gt(0);
      });
    }
    const saved = finish({ tsifm_key: key, islem_tipi: 'tsifm_save', params: { earsivrapor: true } }, ctx);
    numbers.push(String(ctx.db.find(saved.key)?.fisno));
  }
  return { msg: `${kinds[into].title} oluşturuldu. Fiş No: ${numbers.join(', ')}` };
}

const { notesOut, ordersOut, ordersIn } = shelfBatches;
/**
 * Only builds the refusal; the callers throw it.
 */
const unheardOf = ({ islem }: Row) => refusal(`Bilinmeyen işlem: ${islem}`);

export function invoiceDispatchNotes({ kart = {} }: Row, ctx: CallContext): Reply {
  if (kart.islem !== notesOut) throw unheardOf(kart);
  return convert(kinds.IRS, kart.aktarilanIrsaliye, 'FAT', kart, ctx);
}

export function convertOrders({ kart = {} }: Row, ctx: CallContext): Reply {
  // The name of the operation decides the target, for outgoing and incoming orders alike; a name
  // found in neither table is refused.
  const into = (['FAT', 'IRS'] as const).find(type => [ordersOut[type], ordersIn[type]].includes(kart.islem));
  if (!into) throw unheardOf(kart);
  return convert(kinds.SIP, kart.aktarilanSiparis, into, kart, ctx);
}

/** Slips that put products onto shelves, take them away or move them. Each scanned code is a movement. */
import type Big from 'big.js';
import { methods as names, shelfSlipKinds, shelfSlipStates } from '../../src/core/methods.ts';
import { type Area, type CallContext, failure, type Reply, type Row } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { findCode, unitName, unitOf } from '../documents/cards.ts';
import { kinds } from '../documents/kinds.ts';
import { keyOf } from '../json.ts';
import {
  documentLineRow,
  documentLines,
  findShelfContents,
  hasRemainingQuantity,
  listShelfContents,
  MOVEMENTS,
  quantityInMainUnit,
  type ShelfDocumentLine,
  SLIPS,
  shelfRefusal,
} from './shelfContents.ts';

/**
 * Takes a slip from creation through scanning to closing. A slip starts open; the actions identify
 * what was scanned, `addMovement` then checks and stores it, and `fisikapat` finishes the slip,
 * after which its movements can't be added to or removed. Stock and remaining quantities are
 * stored nowhere: the checks compute them again from the movements, so removing a movement is
 * enough to undo it. `addSlip` and `addMovement` make all their checks before they write anything.
 */
const KIND_NAMES: Row = {
  [shelfSlipKinds.entry]: 'Raf Giriş Fişi',
  [shelfSlipKinds.exit]: 'Raf Çıkış Fişi',
  [shelfSlipKinds.transfer]: 'Raf Transfer Fişi',
};

/** Returns the slip with this key. Throws a failure if there is none. */
const requireSlip = (key: unknown, { db }: CallContext): Row => {
  const slip = db.table(SLIPS).find(row => row._key === keyOf(key));
  if (!slip) throw failure('Raf yeri fişi bulunamadı.');
  return slip;
};
/** Returns the slip with this key. Throws if there is none or if it is finished. */
const requireOpenSlip = (key: unknown, ctx: CallContext): Row => {
  const slip = requireSlip(key, ctx);
  // Adding a movement, removing one and closing a slip all pass through this check, so a finished
  // slip keeps its movements.
  if (slip.surec !== shelfSlipStates.open) throw shelfRefusal(`${slip.fisno} numaralı fiş tamamlanmış.`);
  return slip;
};

/** Returns a quantity as users read it: "2,5". */
const formatQuantity = (amount: Big) => amount.toFixed().replace('.', ',');

/**
 * Stores a new slip. It refuses if the number is taken, the warehouse has no shelves, or one of the documents is on
 * another open slip.
 */
function addSlip({ kart }: Row, ctx: CallContext): Reply {
  const { db } = ctx;
  // Keys are converted first because `includes` below compares without conversion. A slip without
  // documents gets an empty list.
  const documents: bigint[] = (kart._key_scf_belgeler ?? []).map(keyOf);
  const place = db.find(kart._key_sis_depo);
  if (!kart.fisno) throw shelfRefusal('Fiş numarası boş olamaz.');
  if (db.table(SLIPS).some(row => row.fisno === kart.fisno))
    throw shelfRefusal(`${kart.fisno} numaralı raf yeri fişi zaten var.`);
  if (place?.rafyeritakibi !== 't') throw shelfRefusal('Bu depoda raf yeri takibi yapılmıyor.');
  // Only open slips block a document. With an open slip for documents 5 and 7, a new one for 7 and
  // 9 is refused; once the first is finished, the work on 7 can go on with a new slip.
  const taken = db
    .table(SLIPS)
    .find(
      row =>
        row.surec === shelfSlipStates.open &&
        row._key_scf_belgeler.some((key: bigint) => documents.includes(key)),
    );
  if (taken) throw shelfRefusal(`Belge ${taken.fisno} numaralı raf yeri fişinde işleniyor.`);
  // `cmb_Surec` is left out of the stored row. The fields after the spread win over what the
  // request sent, so a new slip is always open.
  const { cmb_Surec, ...values } = kart;
  const { _key } = db.add(SLIPS, {
    ...values,
    _key_scf_belgeler: documents,
    _key_sis_depo: place._key,
    surec: shelfSlipStates.open,
    durum: 'A',
    _user: ctx.user._key,
  });
  return { key: _key, result: { _key }, msg: `${kart.fisno} numaralı raf yeri fişi eklendi.` };
}

/**
 * Returns the number that was scanned for a product with serials or lots; "" for other products. Throws if it is
 * unknown.
 */
function requireSerialOrLot(card: Row, kart: Row, { db }: CallContext): string {
  // The empty string also tells the caller to skip everything about numbers, and as a filter it
  // matches any number.
  if (card.takip === '-') return '';
  const found = db
    .table('scf_serilot')
    .find(row => row._key_kalemturu === card._key && row.numarasi === String(kart.serilot ?? '').trim());
  if (!found) throw shelfRefusal(`${card.aciklama}: ${kart.serilot || 'boş'} numarası bulunamadı.`);
  return found.numarasi;
}

/**
 * Stores what was put onto a shelf, taken from it or moved. It refuses more than lies there or the document still
 * needs.
 */
function addMovement({ kart }: Row, ctx: CallContext): Reply {
  const { db } = ctx;
  const slip = requireOpenSlip(kart._key, ctx);
  const card = db.find(kart._key_scf_stokkart);
  if (!card?.m_birimler) throw shelfRefusal('Stok kartı bulunamadı.');
  const unit = unitOf(card, kart._key_scf_stokkart_birimleri)!;
  const many = big(kart.miktar);
  // `many` is in the scanned unit and `amount` in the main unit: 2 boxes of 12 are 2 and 24.
  // Comparisons with stock and documents use `amount`, while the movement adds up `many`.
  const amount = many.times(unitFactor(unit));
  if (many.lte(0)) throw shelfRefusal('Miktar sıfırdan büyük olmalıdır.');
  const number = requireSerialOrLot(card, kart, ctx);
  const [from, to] = [kart._key_scf_rafyeri, kart._key_scf_rafyeri_dest].map(key => db.find(key));
  const isTransfer = slip.turu === shelfSlipKinds.transfer;
  // A shelf that isn't found gives undefined here and is refused as well, which is why `from!`
  // holds further down. The destination is required only for a transfer.
  for (const place of isTransfer ? [from, to] : [from])
    if (place?._key_sis_depo !== slip._key_sis_depo) throw shelfRefusal('Raf yeri fişin deposunda değil.');
  if (isTransfer && from === to) throw shelfRefusal('Hedef raf yeri, raf yeri ile aynı olamaz.');
  // For a product with serials or lots this is the stock of the scanned number alone; for others
  // it is the product's whole stock on the shelf.
  const there = findShelfContents(db, { shelf: from!._key, card: card._key, number }).reduce<Big>(
    (sum, one) => sum.plus(one.quantity),
    big(0),
  );
  // An entry adds stock, so it needs none there. Taking exactly what lies there is allowed: 24 of
  // 24 passes.
  if (slip.turu !== shelfSlipKinds.entry && there.lt(amount))
    throw shelfRefusal(
      `${from!.kod} rafında ${formatQuantity(there)} ${unitName(db, card.m_birimler[0])} var.`,
    );
  // Without documents on the slip, no line is found and no limit applies. Earlier movements are
  // already subtracted in `remaining`.
  const line = documentLines(slip._key_scf_belgeler, ctx).find(
    one => one.line._key === keyOf(kart._key_kalem),
  );
  if (slip._key_scf_belgeler.length && !line) throw shelfRefusal('Kalem fişin belgelerinde yok.');
  if (line?.remaining.lt(amount))
    throw shelfRefusal(
      `${card.aciklama}: belgede kalan miktar ${formatQuantity(line.remaining.div(unitFactor(unit)))}.`,
    );
  const isSerial = card.takip === 'S';
  // The search names no shelf or warehouse, so a serial that lies on any shelf can't be entered a
  // second time.
  if (
    isSerial &&
    slip.turu === shelfSlipKinds.entry &&
    findShelfContents(db, { card: card._key, number }).length
  )
    throw shelfRefusal(`${number} zaten bir rafta.`);

  // Scans of different numbers share one movement if slip, line, product and shelves agree.
  // Without a number nothing matches, so each such scan becomes its own movement.
  const same = db
    .table(MOVEMENTS)
    .find(
      step =>
        number &&
        step._key_scf_rafyeri_fisi === slip._key &&
        step._key_kalem === keyOf(kart._key_kalem) &&
        step._key_scf_stokkart === card._key &&
        step._key_scf_rafyeri === from!._key &&
        step._key_scf_rafyeri_dest === (to?._key ?? 0n),
    );
  const step =
    same ??
    db.add(MOVEMENTS, {
      _key_scf_rafyeri_fisi: slip._key,
      _key_kalem: keyOf(kart._key_kalem),
      _key_scf_siparis_kalemi: keyOf(kart._key_scf_siparis_kalemi),
      _key_scf_stokkart: card._key,
      _key_scf_stokkart_birimleri: unit._key,
      _key_scf_rafyeri: from!._key,
      _key_scf_rafyeri_dest: to?._key ?? 0n,
      miktar: toDecimal(big(0)),
      m_numaralar: [],
    });
  step.miktar = toDecimal(big(step.miktar).plus(many));
  if (number) {
    // Number rows are in the main unit, unlike `miktar` of the movement: one box of 12 adds 1
    // there and 12 here. `shelfContents` reads them without converting.
    step.m_numaralar.push({
      numarasi: number,
      miktar: toDecimal(amount),
      turu: card.takip,
      aciklama: card.aciklama,
    });
    // The number row was added after the movement was stored, and `serilotislemsil` later looks
    // for it by `_key`, so the movement is passed to the index again.
    db.indexRow(step);
  }
  return { key: step._key, msg: 'Kayıt eklendi.' };
}

/** Returns the reply to a scan without documents: one row with the product, or none if it is unknown. */
function scannedProductReply(card: Row | undefined, left: Big, { db }: CallContext, more: Row = {}): Reply {
  if (!card) return { result: [] };
  // The first unit is the default. `more` comes last in the row so that a caller can replace the
  // unit's name.
  const [unit] = card.m_birimler;
  return {
    result: [
      {
        _key: card._key,
        takip: card.takip === '-' ? 'B' : card.takip,
        kalanmiktar: toDecimal(left),
        anabirimkey: unit._key,
        aciklama: card.aciklama,
        birimadi: unitName(db, unit),
        ...more,
      },
    ],
  };
}

/**
 * Answers the lines with this product that still have something to do, in these documents. Throws a refusal if there
 * are none; answers [] if the product is undefined.
 */
function linesForProduct(card: Row | undefined, keys: unknown, ctx: CallContext): Reply {
  if (!card) return { result: [] };
  const lines = documentLines(keys, ctx).filter(one => one.card === card);
  if (!lines.length) throw shelfRefusal(`${card.aciklama} fişin belgelerinde yok.`);
  const open = lines.filter(hasRemainingQuantity);
  if (!open.length) throw shelfRefusal(`${card.aciklama}: belgelerde işlenecek miktar kalmadı.`);
  return { result: open.map(one => documentLineRow(one, ctx)) };
}

/** Returns the serial or lot with this number. Without `turu` it can be either. */
const findSerialOrLot = (number: unknown, turu: unknown, { db }: CallContext) =>
  db
    .table('scf_serilot')
    .find(row => row.numarasi === String(number).trim() && (!turu || row.turu === String(turu)));

/** Returns for each document whether all of it has been put onto shelves or taken from them. */
const documentStates = (lines: ShelfDocumentLine[]): Row[] =>
  [...Map.groupBy(lines, one => one.doc)].map(([doc, own]) => ({
    _key: doc._key,
    fisno: doc.fisno,
    rafyerisevkedildi: own.some(hasRemainingQuantity) ? 'H' : 'E',
  }));

/** Returns the movement. Throws if it is undefined or if its slip is finished. */
function requireRemovableMovement(step: Row | undefined, ctx: CallContext): Row {
  if (!step) throw failure('Kayıt bulunamadı.');
  requireOpenSlip(step._key_scf_rafyeri_fisi, ctx);
  return step;
}

/** What `islem` can ask for, by its name. */
const actions: Record<string, (args: Row, ctx: CallContext) => Reply> = {
  // The kind of the first line found decides which list is asked for all the keys. Documents
  // without product lines give an empty result.
  belgelerigetir({ belgeKeys }, ctx) {
    const [first] = documentLines(belgeKeys, ctx);
    const filters = [{ field: '_key', operator: 'IN', value: belgeKeys }];
    return first ? ctx.call(`${first.kind.table}_listele`, { filters }) : { result: [] };
  },
  barkodkontrol: ({ barkod, belgeKeys }, ctx) =>
    linesForProduct(findCode(ctx.db, String(barkod))?.card, belgeKeys, ctx),
  rafbarkod: ({ barkod }, { db }) => ({
    result: db
      .table('scf_rafyeri')
      .filter(row => row.kod === String(barkod).trim() && row.durum === 'A')
      .map(({ _key, kod }) => ({ _key, kod })),
  }),
  serilotkontrol: ({ serilot, belgeKeys, turu }, ctx) =>
    linesForProduct(ctx.db.find(findSerialOrLot(serilot, turu, ctx)?._key_kalemturu), belgeKeys, ctx),
  barkodokutuldu({ barkod }, ctx) {
    const found = findCode(ctx.db, String(barkod));
    const { unit } = found ?? {};
    // The reply has the unit of the scanned barcode: a box stays a box.
    return scannedProductReply(
      found?.card,
      big(1),
      ctx,
      unit && { birimkey: unit._key, birimadi: unitName(ctx.db, unit) },
    );
  },
  stokkoduokutuldu: ({ barkod }, ctx) =>
    scannedProductReply(
      ctx.db.table('scf_stokkart').find(row => row.stokkartkodu === String(barkod).trim()),
      big(1),
      ctx,
    ),
  serilotokutuldu({ turu, _key_sis_depo, barkod }, ctx) {
    const number = findSerialOrLot(barkod, turu, ctx);
    const there = findShelfContents(ctx.db, { warehouse: _key_sis_depo, number: number?.numarasi });
    const sum = there.reduce<Big>((all, one) => all.plus(one.quantity), big(0));
    // Without a known number the filter above is open and `sum` covers all products it finds, so 0
    // is passed instead.
    return scannedProductReply(ctx.db.find(number?._key_kalemturu), number ? sum : big(0), ctx, {
      turu: number?.turu,
    });
  },
  mevcutrafyerleri({ serilot, ...of }, ctx) {
    const number = findSerialOrLot(serilot, '', ctx)?.numarasi;
    const rows = listShelfContents({ params: of }, ctx);
    // `listShelfContents` adds up all numbers of a product and can't filter by one, so the shelves
    // that hold the number are looked up separately. An unknown number leaves the rows unfiltered.
    const places = findShelfContents(ctx.db, { card: of._key_scf_stokkart, number }).map(
      one => one.shelf._key,
    );
    return { result: number ? rows.filter(row => places.includes(row._key)) : rows };
  },
  lotmiktar({ lotnumarasi, _key_kalem }, ctx) {
    const line = ctx.db.find(_key_kalem);
    const row = line?.m_seriler?.find((one: Row) => one.numarasi === lotnumarasi);
    if (!row) return { result: [] };
    // Movements of all slips for the line are counted, open or finished: of a lot with 100 on the
    // line, 40 moved leave 60.
    const worked = ctx.db
      .table(MOVEMENTS)
      .filter(step => step._key_kalem === line!._key)
      .flatMap(step => step.m_numaralar)
      .filter((one: Row) => one.numarasi === lotnumarasi)
      .reduce((sum: Big, one: Row) => sum.plus(big(one.miktar)), big(0));
    return { result: [{ kalanmiktar: toDecimal(big(row.miktar).minus(worked)) }] };
  },
  belgesevkkontrol: ({ belgeKeys }, ctx) => ({ result: documentStates(documentLines(belgeKeys, ctx)) }),
  sipariskalemisevk: ({ rafyerifisi }, { db }) => ({
    result: db
      .table(MOVEMENTS)
      .filter(step => step._key_scf_rafyeri_fisi === keyOf(rafyerifisi))
      .map(step => ({
        _key_scf_siparis_kalemi: step._key_scf_siparis_kalemi,
        anamiktar: toDecimal(quantityInMainUnit(db, step)),
        rafyerisevkedildi: 'E',
      })),
  }),
  yazdirilacakbelgeler: ({ _key }, { db }) => ({
    result: [kinds.FAT, kinds.IRS].flatMap(({ table }) =>
      db
        .table(table)
        .filter(doc => doc._key_scf_rafyeri_fisi === keyOf(_key))
        .map(doc => ({ _key: doc._key })),
    ),
  }),
  fisikapat({ _key }, ctx) {
    const slip = requireOpenSlip(_key, ctx);
    // This does more than lock the slip: movements on a finished slip for orders no longer count
    // in `documentLines`.
    slip.surec = shelfSlipStates.done;
    return { msg: `${slip.fisno} numaralı fiş kapatıldı.` };
  },
  islemsil({ _key }, ctx) {
    ctx.db.remove(MOVEMENTS, requireRemovableMovement(ctx.db.find(_key), ctx));
    return { msg: 'Kayıt silindi.' };
  },
  serilotislemsil({ rows }, ctx) {
    // Each entry pairs the key of a number row with an object that names its movement. The
    // movement is looked up again for each entry, so two numbers of one movement are subtracted in
    // turn.
    for (const [key, { _key_scf_rafyeri_fisi_kalemi }] of rows) {
      const step = requireRemovableMovement(ctx.db.find(_key_scf_rafyeri_fisi_kalemi), ctx);
      const gone = step.m_numaralar.find((row: Row) => row._key === keyOf(key));
      if (!gone) throw failure('Kayıt bulunamadı.');
      const unit = unitOf(ctx.db.find(step._key_scf_stokkart), step._key_scf_stokkart_birimleri);
      step.m_numaralar = step.m_numaralar.filter((row: Row) => row !== gone);
      // The number row is in the main unit and the movement in its own: removing 12 from a
      // movement in boxes of 12 takes off 1.
      step.miktar = toDecimal(big(step.miktar).minus(big(gone.miktar).div(unitFactor(unit))));
      // A movement left without number rows would be read as one of a product without serials or
      // lots, so it is removed.
      if (!step.m_numaralar.length) ctx.db.remove(MOVEMENTS, step);
    }
    return { msg: 'Kayıt silindi.' };
  },
};

export const shelfSlips: Pick<Area, 'methods' | 'computedLists'> = {
  computedLists: {
    // The newest slips come first. `toReversed` and the spread make copies, so the stored order
    // and rows stay as they are.
    [names.rafYeriFisiListele]: (_, { db }) =>
      db
        .table(SLIPS)
        .toReversed()
        .map(row => ({
          ...row,
          turuack: KIND_NAMES[row.turu],
          surecack: row.surec === shelfSlipStates.open ? 'Açık' : 'Tamamlandı',
        })),
    // Both `__firma` and `__donem` must be set, or the list is empty.
    scf_rafyeri_fisi_islemler_listele: ({ params }, { db }) =>
      (params?.__firma && params.__donem ? db.table(MOVEMENTS) : []).toReversed().map(step => {
        const card = db.find(step._key_scf_stokkart)!;
        // With a destination the shelf column reads "A-01-01 > A-02-01"; without one it has just
        // the code of the first shelf.
        const [from, to] = [step._key_scf_rafyeri, step._key_scf_rafyeri_dest].map(key => db.find(key)?.kod);
        return {
          ...step,
          stokkartkodu: card.stokkartkodu,
          stokkartaciklama: card.aciklama,
          birimadi: unitName(db, unitOf(card, step._key_scf_stokkart_birimleri)),
          rafyerikodu: to ? `${from} > ${to}` : from,
        };
      }),
    // The movement's key is added because `serilotislemsil` needs it to find the movement of a
    // number row.
    scf_rafyeri_fisi_islemler_serilot_listele: (_, { db }) =>
      db
        .table(MOVEMENTS)
        .flatMap(step =>
          step.m_numaralar.map((row: Row) => ({ ...row, _key_scf_rafyeri_fisi_kalemi: step._key })),
        ),
    scf_rafyeri_fisi_belge_kalemleri_listele: ({ params = {} }, ctx) =>
      documentLines(params.belgeKeys, ctx).map(one => documentLineRow(one, ctx)),
  },
  methods: {
    [names.rafYeriFisiEkle]: addSlip,
    [names.rafYeriFisiGuncelle]: addMovement,
    [names.rafYeriFisiIslem](args, ctx) {
      const step = actions[args.islem];
      if (!step) {
        ctx.reportUnknown(`islem ${args.islem}`);
        throw failure(`Bilinmeyen işlem: ${args.islem}`);
      }
      return step(args, ctx);
    },
    scf_rafyeri_fisi_sil({ key }, ctx) {
      const slip = requireSlip(key, ctx);
      if (slip.surec !== shelfSlipStates.open) throw shelfRefusal('Tamamlanmış fiş silinemez.');
      // The movements have to go with the slip: `shelfContents` reads the slip of each movement
      // and would fail on one whose slip is gone. `filter` gives a separate array, so removing
      // doesn't disturb the loop.
      for (const step of ctx.db.table(MOVEMENTS).filter(row => row._key_scf_rafyeri_fisi === slip._key))
        ctx.db.remove(MOVEMENTS, step);
      ctx.db.remove(SLIPS, slip);
      return { msg: `${slip.fisno} numaralı raf yeri fişi silindi.` };
    },
    [names.rafYeriTakipliDepolar]: (_, { db }) => ({
      result: db
        .table('sis_depo')
        .filter(row => row.rafyeritakibi === 't')
        .map(row => [row._key, row.depoadi]),
    }),
  },
};

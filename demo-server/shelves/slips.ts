/** Slips that put goods onto shelves, take them from there or move them: one operation for each code that was read. */
import type Big from 'big.js';
import { methods as names, shelfSlipKinds, shelfSlipStates } from '../../src/core/methods.ts';
import { type Area, type CallContext, failure, type Reply, type Row } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { findCode, unitName, unitOf } from '../documents/cards.ts';
import { kinds } from '../documents/kinds.ts';
import { keyOf } from '../json.ts';
import {
  amountOf,
  documentLines,
  isOpen,
  type Line,
  lineRow,
  lyingAt,
  refused,
  SLIPS,
  STEPS,
  stockRows,
} from './moves.ts';

/**
 * Keyed by the `turu` of a slip; the slip list reads its `turuack` from here, so a new kind of
 * slip needs an entry or its title is undefined.
 */
const KINDS: Row = {
  [shelfSlipKinds.entry]: 'Raf Giriş Fişi',
  [shelfSlipKinds.exit]: 'Raf Çıkış Fişi',
  [shelfSlipKinds.transfer]: 'Raf Transfer Fişi',
};

/**
 * Finds a slip by its key and throws rather than returning undefined, so callers can use the
 * result without a check. The key goes through `keyOf` first because stored keys are bigints and
 * are compared with `===`.
 */
const slipOf = (key: unknown, { db }: CallContext): Row => {
  const slip = db.table(SLIPS).find(row => row._key === keyOf(key));
  if (!slip) throw failure('Raf yeri fişi bulunamadı.');
  return slip;
};
/**
 * The gate for adding a step, removing one and closing the slip: a slip that isn't open any more
 * is refused. Deleting a slip uses `slipOf` instead and gives its own message.
 */
const openSlip = (key: unknown, ctx: CallContext): Row => {
  const slip = slipOf(key, ctx);
  if (slip.surec !== shelfSlipStates.open) throw refused(`${slip.fisno} numaralı fiş tamamlanmış.`);
  return slip;
};

/**
 * Amounts for messages, with a decimal comma: 2.5 becomes "2,5". `toFixed()` without an argument
 * keeps all decimals and never writes an exponent.
 */
const text = (amount: Big) => amount.toFixed().replace('.', ',');

/**
 * All checks come before `db.add`, so a refused slip leaves the table as it was.
 */
function addSlip({ kart }: Row, ctx: CallContext): Reply {
  const { db } = ctx;
  // Converted to bigints here because the search for `taken` compares them with stored keys by
  // `includes`. Without documents the list is empty, and `addStep` then asks for no document line.
  const documents: bigint[] = (kart._key_scf_belgeler ?? []).map(keyOf);
  const place = db.find(kart._key_sis_depo);
  if (!kart.fisno) throw refused('Fiş numarası boş olamaz.');
  if (db.table(SLIPS).some(row => row.fisno === kart.fisno))
    throw refused(`${kart.fisno} numaralı raf yeri fişi zaten var.`);
  // Also refuses a warehouse that wasn't found, so `place._key` can be read further down.
  if (place?.rafyeritakibi !== 't') throw refused('Bu depoda raf yeri takibi yapılmıyor.');
  // A document may be in one open slip at a time, as two would both work on the same remaining
  // amounts. Completed slips don't block it: what is left of the document can go into a new slip.
  const taken = db
    .table(SLIPS)
    .find(
      row =>
        row.surec === shelfSlipStates.open &&
        row._key_scf_belgeler.some((key: bigint) => documents.includes(key)),
    );
  if (taken) throw refused(`Belge ${taken.fisno} numaralı raf yeri fişinde işleniyor.`);
  // `cmb_Surec` is taken out so that it isn't stored. The other values are spread first, so the
  // fields set after them win over whatever the client sent for state, warehouse or user.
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

/** A line's number must be the one that was read, and lie where it is taken from. */
function numberOf(card: Row, kart: Row, { db }: CallContext): string {
  // Goods without tracking have the empty number. `addStep` relies on it being falsy: such a step
  // isn't merged with others and gets no number rows.
  if (card.takip === '-') return '';
  // The number must belong to this card, since the search compares both. An empty or missing
  // number finds no match unless one is stored that way, and is shown as "boş" in the message.
  const found = db
    .table('scf_serilot')
    .find(row => row._key_kalemturu === card._key && row.numarasi === String(kart.serilot ?? '').trim());
  if (!found) throw refused(`${card.aciklama}: ${kart.serilot || 'boş'} numarası bulunamadı.`);
  return found.numarasi;
}

/**
 * Stores one reading. Everything that can be refused is checked before the first write; then the
 * amount goes to a matching step of the slip or to a new one.
 */
function addStep({ kart }: Row, ctx: CallContext): Reply {
  const { db } = ctx;
  const slip = openSlip(kart._key, ctx);
  const card = db.find(kart._key_scf_stokkart);
  // `m_birimler` is asked for as well because a key may lead to a record that isn't a product.
  if (!card?.m_birimler) throw refused('Stok kartı bulunamadı.');
  const unit = unitOf(card, kart._key_scf_stokkart_birimleri)!;
  // `many` is in the unit that was read, `amount` in the card's first unit. Two boxes with a
  // factor of 12 give 2 and 24. Shelf stock and document lines are compared with `amount`, while
  // the step stores `many`.
  const many = big(kart.miktar);
  const amount = many.times(unitFactor(unit));
  if (many.lte(0)) throw refused('Miktar sıfırdan büyük olmalıdır.');
  const number = numberOf(card, kart, ctx);
  // Entry and exit slips use the first shelf only: for an entry it is the one that receives the
  // goods. A transfer needs both.
  const [from, to] = [kart._key_scf_rafyeri, kart._key_scf_rafyeri_dest].map(key => db.find(key));
  const isTransfer = slip.turu === shelfSlipKinds.transfer;
  // A shelf that wasn't found fails this check too, which is why `from!` is allowed below.
  for (const place of isTransfer ? [from, to] : [from])
    if (place?._key_sis_depo !== slip._key_sis_depo) throw refused('Raf yeri fişin deposunda değil.');
  if (isTransfer && from === to) throw refused('Hedef raf yeri, raf yeri ile aynı olamaz.');
  // What lies on the shelf now, in the card's first unit; for tracked goods only what has this
  // number.
  const there = lyingAt(db, { place: from!._key, card: card._key, number }).reduce<Big>(
    (sum, one) => sum.plus(one.amount),
    big(0),
  );
  // An entry brings goods, so it needs none on the shelf. For the others, 10 pieces on the shelf
  // refuse one box of 12, as 10 is less than 12.
  if (slip.turu !== shelfSlipKinds.entry && there.lt(amount))
    throw refused(`${from!.kod} rafında ${text(there)} ${unitName(db, card.m_birimler[0])} var.`);
  const line = documentLines(slip._key_scf_belgeler, ctx).find(
    one => one.line._key === keyOf(kart._key_kalem),
  );
  // Without documents `line` stays undefined, and the check of the remaining amount below is
  // skipped by `?.`.
  if (slip._key_scf_belgeler.length && !line) throw refused('Kalem fişin belgelerinde yok.');
  // `left` is in the first unit and is divided back for the message: 6 pieces left are 0,5 of a
  // box of 12.
  if (line?.left.lt(amount))
    throw refused(`${card.aciklama}: belgede kalan miktar ${text(line.left.div(unitFactor(unit)))}.`);
  // A serial stands for one piece, so it can't be put on a shelf while it lies on any other. A lot
  // may be spread over several shelves.
  const isSerial = card.takip === 'S';
  if (isSerial && slip.turu === shelfSlipKinds.entry && lyingAt(db, { card: card._key, number }).length)
    throw refused(`${number} zaten bir rafta.`);

  // Readings of numbers for the same line, card and shelves share one step. The leading `number
  // &&` makes the search fail for untracked goods, so each of their readings becomes a step of its
  // own.
  const same = db
    .table(STEPS)
    .find(
      step =>
        number &&
        step._key_scf_rafyeri_fisi === slip._key &&
        step._key_kalem === keyOf(kart._key_kalem) &&
        step._key_scf_stokkart === card._key &&
        step._key_scf_rafyeri === from!._key &&
        step._key_scf_rafyeri_dest === (to?._key ?? 0n),
    );
  // A new step starts at 0 without numbers, so the addition below serves both cases. Three serials
  // read one by one take it from 0 to 1, 2 and 3, with three rows in `m_numaralar`.
  const step =
    same ??
    db.add(STEPS, {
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
  // The number row holds the amount in the first unit, unlike `miktar` of the step: two boxes of
  // 12 are 24 here and 2 there. `serilotislemsil` converts back when it removes the row.
  if (number) {
    step.m_numaralar.push({
      numarasi: number,
      miktar: toDecimal(amount),
      turu: card.takip,
      aciklama: card.aciklama,
    });
    // Comes after the push so that the step is indexed together with its new number row.
    db.indexRow(step);
  }
  return { key: step._key, msg: 'Kayıt eklendi.' };
}

/** A stock that was read without a document behind it. */
function stockOf(card: Row | undefined, left: Big, { db }: CallContext, more: Row = {}): Reply {
  if (!card) return { result: [] };
  // `more` is spread last, so a caller can replace `birimadi` by the name of the scanned unit,
  // while `anabirimkey` remains the first unit.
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

/** Lines of the slip's documents for a card; why there is none is the server's to say. */
function candidates(card: Row | undefined, keys: unknown, ctx: CallContext): Reply {
  // An unknown code gives an empty result, not a refusal. The refusals below are for known cards:
  // one that isn't in the documents, and one whose lines are all worked off.
  if (!card) return { result: [] };
  const lines = documentLines(keys, ctx).filter(one => one.card === card);
  if (!lines.length) throw refused(`${card.aciklama} fişin belgelerinde yok.`);
  const open = lines.filter(isOpen);
  if (!open.length) throw refused(`${card.aciklama}: belgelerde işlenecek miktar kalmadı.`);
  return { result: open.map(one => lineRow(one, ctx)) };
}

/**
 * An empty `turu` accepts serials and lots alike; the first match in table order is taken.
 */
const numbered = (number: unknown, turu: unknown, { db }: CallContext) =>
  db
    .table('scf_serilot')
    .find(row => row.numarasi === String(number).trim() && (!turu || row.turu === String(turu)));

/** One row for each document: whether something of it still waits for its shelf. */
const documentStates = (lines: Line[]): Row[] =>
  [...Map.groupBy(lines, one => one.doc)].map(([doc, own]) => ({
    _key: doc._key,
    fisno: doc.fisno,
    rafyerisevkedildi: own.some(isOpen) ? 'H' : 'E',
  }));

/**
 * Removes nothing itself: it checks that the step exists and its slip is still open, then hands
 * the step back for the caller to remove or reduce.
 */
function removeStep(step: Row | undefined, ctx: CallContext): Row {
  if (!step) throw failure('Kayıt bulunamadı.');
  openSlip(step._key_scf_rafyeri_fisi, ctx);
  return step;
}

const steps: Record<string, (args: Row, ctx: CallContext) => Reply> = {
  belgelerigetir({ belgeKeys }, ctx) {
    // The kind of the first line's document decides which list method is called, so the keys are
    // expected to be of one kind. Without any line there is nothing to ask for.
    const [first] = documentLines(belgeKeys, ctx);
    const filters = [{ field: '_key', operator: 'IN', value: belgeKeys }];
    return first ? ctx.call(`${first.kind.table}_listele`, { filters }) : { result: [] };
  },
  barkodkontrol: ({ barkod, belgeKeys }, ctx) =>
    candidates(findCode(ctx.db, String(barkod))?.card, belgeKeys, ctx),
  // Only shelves with `durum` "A" are found. The warehouse isn't compared here; `addStep` does
  // that.
  rafbarkod: ({ barkod }, { db }) => ({
    result: db
      .table('scf_rafyeri')
      .filter(row => row.kod === String(barkod).trim() && row.durum === 'A')
      .map(({ _key, kod }) => ({ _key, kod })),
  }),
  serilotkontrol: ({ serilot, belgeKeys, turu }, ctx) =>
    candidates(ctx.db.find(numbered(serilot, turu, ctx)?._key_kalemturu), belgeKeys, ctx),
  barkodokutuldu({ barkod }, ctx) {
    const found = findCode(ctx.db, String(barkod));
    // For an unknown code `unit` is undefined, and so is the last argument, which makes `stockOf`
    // fall back to its default `{}`.
    const { unit } = found ?? {};
    // A box is a box.
    return stockOf(
      found?.card,
      big(1),
      ctx,
      unit && { birimkey: unit._key, birimadi: unitName(ctx.db, unit) },
    );
  },
  stokkoduokutuldu: ({ barkod }, ctx) =>
    stockOf(
      ctx.db.table('scf_stokkart').find(row => row.stokkartkodu === String(barkod).trim()),
      big(1),
      ctx,
    ),
  serilotokutuldu({ turu, _key_sis_depo, barkod }, ctx) {
    const number = numbered(barkod, turu, ctx);
    const there = lyingAt(ctx.db, { warehouse: _key_sis_depo, number: number?.numarasi });
    // An unknown number leaves `lyingAt` without a number to look for, so its sum says nothing
    // about this one and 0 is used instead.
    const sum = there.reduce<Big>((all, one) => all.plus(one.amount), big(0));
    return stockOf(ctx.db.find(number?._key_kalemturu), number ? sum : big(0), ctx, { turu: number?.turu });
  },
  mevcutrafyerleri({ serilot, ...of }, ctx) {
    const number = numbered(serilot, '', ctx)?.numarasi;
    // `stockRows` gives the rows, `lyingAt` only tells which shelves hold the number. Without a
    // known number the rows are returned unfiltered.
    const rows = stockRows({ params: of }, ctx);
    const places = lyingAt(ctx.db, { card: of._key_scf_stokkart, number }).map(one => one.place._key);
    return { result: number ? rows.filter(row => places.includes(row._key)) : rows };
  },
  lotmiktar({ lotnumarasi, _key_kalem }, ctx) {
    const line = ctx.db.find(_key_kalem);
    const row = line?.m_seriler?.find((one: Row) => one.numarasi === lotnumarasi);
    if (!row) return { result: [] };
    // Adds up this lot over the steps of all slips, open or completed, that belong to the document
    // line. A lot of 10 with steps of 4 and 3 leaves 3.
    const worked = ctx.db
      .table(STEPS)
      .filter(step => step._key_kalem === line!._key)
      .flatMap(step => step.m_numaralar)
      .filter((one: Row) => one.numarasi === lotnumarasi)
      .reduce((sum: Big, one: Row) => sum.plus(big(one.miktar)), big(0));
    return { result: [{ kalanmiktar: toDecimal(big(row.miktar).minus(worked)) }] };
  },
  belgesevkkontrol: ({ belgeKeys }, ctx) => ({ result: documentStates(documentLines(belgeKeys, ctx)) }),
  sipariskalemisevk: ({ rafyerifisi }, { db }) => ({
    result: db
      .table(STEPS)
      .filter(step => step._key_scf_rafyeri_fisi === keyOf(rafyerifisi))
      .map(step => ({
        _key_scf_siparis_kalemi: step._key_scf_siparis_kalemi,
        anamiktar: toDecimal(amountOf(db, step)),
        rafyerisevkedildi: 'E',
      })),
  }),
  // Looks from the documents to the slip: invoices and delivery notes carry the slip's key in
  // `_key_scf_rafyeri_fisi`.
  yazdirilacakbelgeler: ({ _key }, { db }) => ({
    result: [kinds.FAT, kinds.IRS].flatMap(({ table }) =>
      db
        .table(table)
        .filter(doc => doc._key_scf_rafyeri_fisi === keyOf(_key))
        .map(doc => ({ _key: doc._key })),
    ),
  }),
  fisikapat({ _key }, ctx) {
    const slip = openSlip(_key, ctx);
    // From here on `openSlip` refuses new steps, removals and a second closing.
    slip.surec = shelfSlipStates.done;
    return { msg: `${slip.fisno} numaralı fiş kapatıldı.` };
  },
  islemsil({ _key }, ctx) {
    ctx.db.remove(STEPS, removeStep(ctx.db.find(_key), ctx));
    return { msg: 'Kayıt silindi.' };
  },
  serilotislemsil({ rows }, ctx) {
    // `rows` holds pairs: the key of a number row, and the row itself, which names its step as the
    // list of numbers below sends it.
    for (const [key, { _key_scf_rafyeri_fisi_kalemi }] of rows) {
      const step = removeStep(ctx.db.find(_key_scf_rafyeri_fisi_kalemi), ctx);
      const gone = step.m_numaralar.find((row: Row) => row._key === keyOf(key));
      if (!gone) throw failure('Kayıt bulunamadı.');
      const unit = unitOf(ctx.db.find(step._key_scf_stokkart), step._key_scf_stokkart_birimleri);
      step.m_numaralar = step.m_numaralar.filter((row: Row) => row !== gone);
      // The number row is in the first unit and the step in its own, hence the division. If a step
      // of 3 boxes of 12 loses a row of 24, 3 − 24 / 12 leaves 1.
      step.miktar = toDecimal(big(step.miktar).minus(big(gone.miktar).div(unitFactor(unit))));
      // A step whose last number is gone would remain with nothing in it, so it is removed too.
      if (!step.m_numaralar.length) ctx.db.remove(STEPS, step);
    }
    return { msg: 'Kayıt silindi.' };
  },
};

export const slips: Pick<Area, 'methods' | 'computedLists'> = {
  computedLists: {
    // `toReversed` copies, so the latest rows come first in the list while the stored order stays
    // as it is.
    [names.rafYeriFisiListele]: (_, { db }) =>
      db
        .table(SLIPS)
        .toReversed()
        .map(row => ({
          ...row,
          turuack: KINDS[row.turu],
          surecack: row.surec === shelfSlipStates.open ? 'Açık' : 'Tamamlandı',
        })),
    // Without both `__firma` and `__donem` the list is empty instead of failing.
    scf_rafyeri_fisi_islemler_listele: ({ params }, { db }) =>
      (params?.__firma && params.__donem ? db.table(STEPS) : []).toReversed().map(step => {
        const card = db.find(step._key_scf_stokkart)!;
        // A step without a target has the key 0, which finds no shelf, so just the first code is
        // shown. A transfer shows both, such as "A1 > B2".
        const [from, to] = [step._key_scf_rafyeri, step._key_scf_rafyeri_dest].map(key => db.find(key)?.kod);
        return {
          ...step,
          stokkartkodu: card.stokkartkodu,
          stokkartaciklama: card.aciklama,
          birimadi: unitName(db, unitOf(card, step._key_scf_stokkart_birimleri)),
          rafyerikodu: to ? `${from} > ${to}` : from,
        };
      }),
    // Each number row carries the key of its step, because `serilotislemsil` needs it to find the
    // step again.
    scf_rafyeri_fisi_islemler_serilot_listele: (_, { db }) =>
      db
        .table(STEPS)
        .flatMap(step =>
          step.m_numaralar.map((row: Row) => ({ ...row, _key_scf_rafyeri_fisi_kalemi: step._key })),
        ),
    scf_rafyeri_fisi_belge_kalemleri_listele: ({ params = {} }, ctx) =>
      documentLines(params.belgeKeys, ctx).map(one => lineRow(one, ctx)),
  },
  methods: {
    [names.rafYeriFisiEkle]: addSlip,
    [names.rafYeriFisiGuncelle]: addStep,
    // One method serves many operations, chosen by `islem`. An unknown name is reported before the
    // call fails.
    [names.rafYeriFisiIslem](args, ctx) {
      const step = steps[args.islem];
      if (!step) {
        ctx.reportUnknown(`islem ${args.islem}`);
        throw failure(`Bilinmeyen işlem: ${args.islem}`);
      }
      return step(args, ctx);
    },
    scf_rafyeri_fisi_sil({ key }, ctx) {
      const slip = slipOf(key, ctx);
      if (slip.surec !== shelfSlipStates.open) throw refused('Tamamlanmış fiş silinemez.');
      // The steps go before their slip so that none is left pointing to a missing one. `filter`
      // makes a new array, so removing from the table doesn't disturb the loop.
      for (const step of ctx.db.table(STEPS).filter(row => row._key_scf_rafyeri_fisi === slip._key))
        ctx.db.remove(STEPS, step);
      ctx.db.remove(SLIPS, slip);
      return { msg: `${slip.fisno} numaralı raf yeri fişi silindi.` };
    },
    // Rows are pairs of key and name here, not objects.
    [names.rafYeriTakipliDepolar]: (_, { db }) => ({
      result: db
        .table('sis_depo')
        .filter(row => row.rafyeritakibi === 't')
        .map(row => [row._key, row.depoadi]),
    }),
  },
};

/** Stocktakes: counted products, and the material slips that are stored when a stocktake is finished. */
import type Big from 'big.js';
import { type Area, type CallContext, type Db, decimal, failure, type Row, refusal } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { linkedCard, linkedRecord, unitName, unitOf } from '../documents/cards.ts';
import { changeLineField, createLine } from '../documents/documentLines.ts';
import {
  endSession,
  findSession,
  openSession,
  setHeaderField,
  updateTotals,
} from '../documents/openDocuments.ts';
import { assignNumbers, storeDocument } from '../documents/saveDocument.ts';
import { serialRange } from '../documents/scannedCodes.ts';
import { keyOf } from '../json.ts';

const LINES = 'scf_sayimfisi_kalemi';
const VARIANTS = `${LINES}_varyant`;
const SERIALS_AND_LOTS = `${LINES}_serilot`;
const FEATURE_FIELDS = Array.from({ length: 9 }, (_, n) => `_key_scf_stokkart_ozellik${n + 1}`);

/** Returns the stocktake with this key. Throws if there is none or if it is finished. */
function requireOpenStocktake(key: unknown, { db }: CallContext): Row {
  const slip = db.table('scf_sayimfisi').find(row => row._key === keyOf(key));
  if (!slip) throw failure('Sayım fişi bulunamadı.');
  if (String(slip.durum) !== '1') throw refusal(`${slip.fisno} numaralı sayım kapatılmış.`);
  return slip;
}

const linesOf = (db: Db, slip: Row) => db.table(LINES).filter(row => row._key_scf_sayimfisi === slip._key);
/** Returns a line's variants, or its serials and lots, depending on the table. */
const detailsOf = (db: Db, table: string, line: Row) =>
  db.table(table).filter(row => row[`_key_${LINES}`] === line._key);

/** Adds a quantity to the line with this product and unit, which it stores if there is none, and returns the line. */
function addToLine(slip: Row, card: Row, unitKey: unknown, amount: Big, { db }: CallContext): Row {
  const unit = unitOf(card, unitKey)!;
  const line =
    linesOf(db, slip).find(
      row => row._key_scf_stokkart === card._key && row._key_scf_stokkart_birimleri === unit._key,
    ) ??
    db.add(LINES, {
      _key_scf_sayimfisi: slip._key,
      _key_scf_stokkart: card._key,
      _key_scf_stokkart_birimleri: unit._key,
      sayimmiktari: decimal(0),
    });
  line.sayimmiktari = toDecimal(big(line.sayimmiktari).plus(amount));
  return line;
}

/**
 * Adds a quantity to the line's variant, serial or lot that `same` finds, and stores one with `values` if there is
 * none.
 */
function addToDetail(
  table: string,
  line: Row,
  same: (row: Row) => boolean,
  values: Row,
  amount: Big,
  db: Db,
) {
  const row =
    detailsOf(db, table, line).find(same) ??
    db.add(table, { [`_key_${LINES}`]: line._key, miktar: decimal(0), ...values });
  row.miktar = toDecimal(big(row.miktar).plus(amount));
}

/** Returns a product's variant with these features. Throws a refusal if there is none. */
function requireVariant(card: Row, values: unknown[]): Row {
  const wanted = values.map(keyOf).filter(Boolean).sort();
  const found = card.m_varyantlar.find((one: Row) => {
    const own = FEATURE_FIELDS.map(name => keyOf(one[name]))
      .filter(Boolean)
      .sort();
    return own.length === wanted.length && own.every((key, at) => key === wanted[at]);
  });
  if (!found) throw refusal(`${card.stokkartkodu}: bu varyant tanımlı değil.`);
  return found;
}

/** Adds a counted quantity of a product or of its variants. It refuses a product with variants if none is chosen. */
function addCountedProduct({ kart }: Row, ctx: CallContext) {
  const slip = requireOpenStocktake(kart._key_scf_sayimfisi, ctx);
  const card = ctx.db.find(kart._key_scf_stokkart);
  if (!card?.m_birimler) throw refusal('Stok kartı bulunamadı.');
  const amount = big(kart.sayimmiktari);
  const own = FEATURE_FIELDS.map(name => kart[name]).filter(keyOf);
  const rows: Row[] = kart.m_varyantlar ?? [];
  // Either one variant, named by its features, or several rows with a quantity each.
  const parts: [unknown[], Big][] = own.length
    ? [[own, amount]]
    : rows.map(row => [FEATURE_FIELDS.map(name => row[name]), rows.length > 1 ? big(row.miktar) : amount]);
  if (card.m_varyantlar.length && !parts.length) throw refusal(`${card.aciklama}: varyant seçilmemiş.`);
  const variants = parts.map(([keys, many]) => [requireVariant(card, keys), many] as const);
  const line = addToLine(slip, card, kart._key_scf_stokkart_birimleri, amount, ctx);
  for (const [variant, many] of variants)
    addToDetail(
      VARIANTS,
      line,
      row => row._key_varyant === variant._key,
      { _key_varyant: variant._key },
      many,
      ctx.db,
    );
  return { key: line._key, result: { _key: line._key }, msg: 'Kayıt eklendi.' };
}

/**
 * Adds scanned serials or a lot. A serial counts once: alone it is refused the second time, in a range it is skipped.
 */
function addSerialsOrLots({ kart }: Row, ctx: CallContext) {
  const { db } = ctx;
  const slip = requireOpenStocktake(kart._key_scf_sayimfisi, ctx);
  const isLot = kart.islemturu === 'LOT';
  const wanted =
    kart.islemturu === 'SERIARALIK'
      ? serialRange({ start: kart.serino1, end: kart.serino2 })
      : [String(kart.serino1)];
  const found = db
    .table('scf_serilot')
    .filter(row => row.turu === (isLot ? 'L' : 'S') && wanted.includes(row.numarasi));
  if (!found.length) return { msg: 'Seri bulunamadı!' };
  for (const number of found) {
    const card = db.find(number._key_kalemturu)!;
    const amount = big(isLot ? kart.sayimmiktari : 1);
    const isThere = linesOf(db, slip).some(line =>
      detailsOf(db, SERIALS_AND_LOTS, line).some(row => row._key_scf_serilot === number._key),
    );
    if (isThere && !isLot) {
      if (found.length === 1) throw refusal(`${number.numarasi} bu sayımda zaten sayılmış.`);
      continue;
    }
    const line = addToLine(slip, card, undefined, amount, ctx);
    const values = { _key_scf_serilot: number._key, numarasi: number.numarasi };
    addToDetail(SERIALS_AND_LOTS, line, row => row._key_scf_serilot === number._key, values, amount, db);
  }
  return { msg: 'Kayıt eklendi.' };
}

/** Deletes a line with its variants, serials and lots. */
function removeLine(db: Db, line: Row) {
  for (const table of [VARIANTS, SERIALS_AND_LOTS])
    for (const part of detailsOf(db, table, line)) db.remove(table, part);
  db.remove(LINES, line);
}

/** Sets a line's quantity to the sum of its variants, serials or lots. Deletes the line if none is left. */
function setQuantityFromDetails(line: Row, table: string, { db }: CallContext) {
  const parts = detailsOf(db, table, line);
  line.sayimmiktari = toDecimal(parts.reduce<Big>((sum, row) => sum.plus(big(row.miktar)), big(0)));
  if (!parts.length) db.remove(LINES, line);
}

/** Creates the method that deletes a variant, serial or lot of a line. */
const removeDetail =
  (table: string) =>
  ({ key }: Row, ctx: CallContext) => {
    const part = ctx.db.find(key);
    const line = ctx.db.find(part?.[`_key_${LINES}`]);
    if (!part || !line) throw failure('Kayıt bulunamadı.');
    requireOpenStocktake(line._key_scf_sayimfisi, ctx);
    ctx.db.remove(table, part);
    setQuantityFromDetails(line, table, ctx);
    return { msg: 'Kayıt silindi.' };
  };

/** Returns each counted product with the counted and the booked quantity, in its main unit. */
export function stocktakeDifferences(
  slip: Row,
  ctx: CallContext,
): { card: Row; counted: Big; booked: Big }[] {
  const { db } = ctx;
  const cards = new Map<bigint, Big>();
  for (const line of linesOf(db, slip)) {
    const factor = unitFactor(unitOf(db.find(line._key_scf_stokkart), line._key_scf_stokkart_birimleri));
    const before = cards.get(line._key_scf_stokkart) ?? big(0);
    cards.set(line._key_scf_stokkart, before.plus(big(line.sayimmiktari).times(factor)));
  }
  const moves = ctx.ledger('stok').filter(row => row._key_sis_depo === slip._key_sis_depo);
  return [...cards].map(([key, counted]) => ({
    card: db.find(key)!,
    counted,
    booked: moves
      .filter(row => row._key_scf_stokkart === key)
      .reduce<Big>((sum, row) => sum.plus(big(row.giren)).minus(big(row.cikan)), big(0)),
  }));
}

/**
 * Finishes a stocktake. Stores a material slip for what was found in excess and one for what is missing, without
 * products that have serials, lots or variants.
 */
function closeStocktake({ params }: Row, ctx: CallContext) {
  const slip = requireOpenStocktake(params._key, ctx);
  const other = String(params.sairfislerikullan) === 'True';
  const all = stocktakeDifferences(slip, ctx);
  for (const [sifTur, sign] of [
    [other ? '8' : '6', 1],
    [other ? '9' : '7', -1],
  ] as const) {
    // The server can't know which serial, lot or variant is missing.
    const rows = all.filter(
      ({ card, counted, booked }) =>
        counted.minus(booked).times(sign).gt(0) && card.takip === '-' && !card.m_varyantlar.length,
    );
    if (!rows.length) continue;
    const opened = openSession({ sifType: 'MAL', sifTur }, ctx).result as Row;
    const session = findSession({ tsifm_key: opened._key }, ctx);
    setHeaderField(session, '_key_sis_depo', slip._key_sis_depo, ctx);
    for (const { card, counted, booked } of rows) {
      const line = createLine(session, card, 0n, ctx);
      changeLineField(session, line, 'miktar', counted.minus(booked).abs().toFixed(), ctx);
      session.doc.m_kalemler.push(line);
    }
    Object.assign(session.doc, { aciklama: `${slip.fisno} sayımı`, _key_scf_depo_sayimi: slip._key });
    updateTotals(session);
    assignNumbers(session, ctx);
    storeDocument(session.kind, session.doc, undefined, ctx);
    endSession(session, ctx);
  }
  slip.durum = '2';
  return { msg: `${slip.fisno} numaralı sayım kapatıldı.` };
}

/** Adds the lines of another stocktake to this one. */
function copyLinesOfStocktake({ kart }: Row, ctx: CallContext) {
  const { db } = ctx;
  const slip = requireOpenStocktake(kart._key_scf_sayimfisi, ctx);
  const other = db.find(kart.sayimfisikey);
  if (!other || other === slip) throw refusal('Aktarılacak sayım bulunamadı.');
  const lines = linesOf(db, other);
  if (!lines.length) throw refusal(`${other.fisno} numaralı sayımda kalem yok.`);
  for (const from of lines) {
    const card = db.find(from._key_scf_stokkart)!;
    const line = addToLine(slip, card, from._key_scf_stokkart_birimleri, big(from.sayimmiktari), ctx);
    for (const [table, name] of [
      [VARIANTS, '_key_varyant'],
      [SERIALS_AND_LOTS, '_key_scf_serilot'],
    ] as const)
      for (const { _key, miktar, ...part } of detailsOf(db, table, from))
        addToDetail(
          table,
          line,
          row => row[name] === part[name],
          { ...part, [`_key_${LINES}`]: line._key },
          big(miktar),
          db,
        );
  }
  return { msg: `${other.fisno} numaralı sayımdan ${lines.length} kalem aktarıldı.` };
}

/** Returns the line. Throws if it is undefined or if its stocktake is finished. */
const requireChangeableLine = (line: Row | undefined, ctx: CallContext): Row => {
  if (!line) throw failure('Kalem bulunamadı.');
  requireOpenStocktake(line._key_scf_sayimfisi, ctx);
  return line;
};

export const stocktakes: Pick<Area, 'methods' | 'computedLists' | 'beforeStoring' | 'joinedColumns'> = {
  joinedColumns: {
    durumack: [
      row => (row.farkmiktarturu ? (String(row.durum) === '1' ? 'Açık' : 'Sayım Bitti') : undefined),
    ],
  },
  beforeStoring: {
    scf_sayimfisi(row, { db }, old) {
      if (!row.fisno) throw refusal('Fiş numarası boş olamaz.');
      if (!db.find(row._key_sis_depo)) throw refusal('Depo seçilmemiş.');
      if (db.table('scf_sayimfisi').some(other => other !== old && other.fisno === row.fisno))
        throw refusal(`${row.fisno} numaralı sayım fişi zaten var.`);
    },
  },
  computedLists: {
    scf_sayimfisi_listele: (_, { db }) =>
      db
        .table('scf_sayimfisi')
        .toReversed()
        .map(row => ({
          ...row,
          _key_sis_sube: db.find(row._key_sis_depo)?._key_sis_sube ?? 0n,
          turu: '6',
          depoadi: db.find(row._key_sis_depo)?.depoadi ?? '',
          farkmiktarturuack: row.farkmiktarturu === 'gercek_stok' ? 'Gerçek' : 'Fiili',
        })),
    [`${LINES}_listele`]: (_, { db }) =>
      db.table(LINES).map(row => {
        const card = db.find(row._key_scf_stokkart)!;
        const unit = unitOf(card, row._key_scf_stokkart_birimleri);
        return {
          ...row,
          stokkodu: card.stokkartkodu,
          stokadi: card.aciklama,
          birimadi: unitName(db, unit),
          anamiktar: toDecimal(big(row.sayimmiktari).times(unitFactor(unit))),
          ozelliksayisi: card.m_varyantlar.length ? 2 : 0,
          takip: card.takip,
        };
      }),
    [`${VARIANTS}_listele`]: (_, { db }) =>
      db.table(VARIANTS).map(row => ({
        ...row,
        ozellikaciklamalari: FEATURE_FIELDS.map(name => db.find(db.find(row._key_varyant)?.[name])?.aciklama)
          .filter(Boolean)
          .join(' - '),
      })),
  },
  methods: {
    [`${LINES}_ekle`]: addCountedProduct,
    [`${LINES}_varyant_ekle`]: addCountedProduct,
    [`${LINES}_serilot_ekle`]: addSerialsOrLots,
    [`${LINES}_getir`]({ key }, { db }) {
      const line = db.find(key);
      if (!line) throw failure('Kalem bulunamadı.');
      return {
        result: {
          ...line,
          _key_scf_stokkart: linkedCard(db, line._key_scf_stokkart),
          _key_scf_stokkart_birimleri: {
            ...(linkedRecord(db, line._key_scf_stokkart_birimleri) || {}),
            _key_scf_stokkart: line._key_scf_stokkart,
          },
        },
      };
    },
    [`${LINES}_guncelle`]({ kart }, ctx) {
      const line = requireChangeableLine(ctx.db.find(kart._key), ctx);
      line._key_scf_stokkart_birimleri = keyOf(kart._key_scf_stokkart_birimleri);
      line.sayimmiktari = toDecimal(big(kart.sayimmiktari));
      return { msg: 'Kayıt güncellendi.' };
    },
    [`${LINES}_sil`]({ key }, ctx) {
      removeLine(ctx.db, requireChangeableLine(ctx.db.find(key), ctx));
      return { msg: 'Kayıt silindi.' };
    },
    [`${VARIANTS}_guncelle`]({ kart }, ctx) {
      const part = ctx.db.find(kart._key);
      const line = requireChangeableLine(ctx.db.find(part?.[`_key_${LINES}`]), ctx);
      part!.miktar = toDecimal(big(kart.sayimmiktari));
      setQuantityFromDetails(line, VARIANTS, ctx);
      return { msg: 'Kayıt güncellendi.' };
    },
    [`${VARIANTS}_sil`]: removeDetail(VARIANTS),
    [`${SERIALS_AND_LOTS}_sil`]: removeDetail(SERIALS_AND_LOTS),
    scf_sayimfisi_depo_sayimi_aktar: copyLinesOfStocktake,
    scf_sayimfisi_kapat: closeStocktake,
    scf_sayimfisi_sil({ key }, { db }) {
      const slip = db.table('scf_sayimfisi').find(row => row._key === keyOf(key));
      if (!slip) throw failure('Kayıt bulunamadı.');
      if (String(slip.durum) === '2') throw refusal('Kapatılmış sayım silinemez.');
      for (const line of linesOf(db, slip)) removeLine(db, line);
      db.remove('scf_sayimfisi', slip);
      return { msg: 'Kayıt silindi.' };
    },
  },
};

/** Stores a finished stocktake and two open ones. */
export function seedStocktakes(db: Db) {
  const [main, shop] = db.table('sis_depo') as [Row, Row];
  const cards = db.table('scf_stokkart').filter(card => card.takip === '-' && !card.m_varyantlar.length);
  const [operation] = db.table('sis_ust_islem_turu');
  const slips: [string, string, Row, string, number, number, number][] = [
    ['SY000001', 'Yıl sonu sayımı', main, '2', -60, 0, 12],
    ['SY000002', 'Koridor A, Şükrü', main, '1', -1, 3, 6],
    ['SY000003', 'Mağaza rafları', shop, '1', 0, 10, 4],
  ];
  for (const [fisno, aciklama, place, durum, day, first, many] of slips) {
    const slip = db.add('scf_sayimfisi', {
      fisno,
      aciklama,
      durum,
      tarih: db.day(day),
      farkmiktarturu: 'fiili_stok',
      _key_sis_depo: place._key,
      _key_sis_ust_islem_turu: operation?._key ?? 0n,
    });
    for (const [at, card] of cards.slice(first, first + many).entries())
      db.add(LINES, {
        _key_scf_sayimfisi: slip._key,
        _key_scf_stokkart: card._key,
        _key_scf_stokkart_birimleri: card.m_birimler[0]._key,
        sayimmiktari: decimal(140 + at * 7),
      });
  }
  // The finished stocktake has a slip for what was missing, of the same day.
  const papers = db.table('scf_malzeme_fisi');
  const [finished] = db.table('scf_sayimfisi') as [Row];
  for (const paper of papers) paper._key_scf_depo_sayimi = 0n;
  Object.assign(papers.find(paper => paper.turu === '9')!, {
    tarih: finished.tarih,
    aciklama: `${finished.fisno} sayımı`,
    _key_scf_depo_sayimi: finished._key,
  });
}

/**
 * Adds a product with lots and one with variants to the finished stocktake. Their keys are far from all others, because
 * drafts of earlier releases, which tests restore, have the next free keys.
 */
export function seedCountedDetails(db: Db) {
  let lastKey = 8_000_000_000n;
  const [finished] = db.table('scf_sayimfisi') as [Row];
  const lots = db.table('scf_serilot').filter(row => row.turu === 'L');
  const assorted = db.table('scf_stokkart').find(card => card.m_varyantlar.length)!;
  for (const [table, cardKey, parts] of [
    [
      SERIALS_AND_LOTS,
      lots[0]!._key_kalemturu,
      lots.map(({ _key, numarasi }) => ({ _key_scf_serilot: _key, numarasi })),
    ],
    [VARIANTS, assorted._key, assorted.m_varyantlar.map(({ _key }: Row) => ({ _key_varyant: _key }))],
  ] as [string, unknown, Row[]][]) {
    const line = db.add(LINES, {
      _key: ++lastKey,
      _key_scf_sayimfisi: finished._key,
      _key_scf_stokkart: cardKey,
      _key_scf_stokkart_birimleri: db.find(cardKey)!.m_birimler[0]._key,
      sayimmiktari: decimal(5 * parts.length),
    });
    for (const part of parts)
      db.add(table, { _key: ++lastKey, [`_key_${LINES}`]: line._key, miktar: decimal(5), ...part });
  }
}

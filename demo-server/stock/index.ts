/** Products with their units, prices, barcodes and variants. Quantities are computed from the ledger 'stok'. */
import { methods as names } from '../../src/core/methods.ts';
import { firstPhotoUrl } from '../accounts/index.ts';
import { periodFilter } from '../balances.ts';
import {
  type Area,
  type CallContext,
  type ColumnSource,
  type Db,
  decimal,
  failure,
  type Row,
  refusal,
} from '../core.ts';
import { findCode, unitName } from '../documents/cards.ts';
import { barcode } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { addProduct, seedProducts } from './seedProducts.ts';
import { stockReports } from './stockReports.ts';

/**
 * Returns the keys of the warehouses that a request names, by group, list or branch. Undefined if it names none: then
 * all count.
 */
function chosenWarehouses({ params }: Row, { db }: CallContext): Set<bigint> | undefined {
  // A group is a record whose `depolar` lists its warehouses as text with commas. Requests name it
  // by either of two spellings.
  const group = db.find(params?._key_sis_depo_filtre ?? params?._key_sis_depofiltre);
  // The first source that is set wins: the group, then `depolar`, `__depolar` and `_key_sis_depo`.
  // As `??` passes over null and undefined only, an empty text counts as set and ends up as no
  // restriction.
  const list = group
    ? group.depolar.split(',')
    : (params?.depolar ?? params?.__depolar ?? params?._key_sis_depo);
  // The branch matters only if the request has no list at all; a list, even an empty one, takes
  // precedence.
  const branch = list === undefined && keyOf(params?._key_sis_sube);
  // A branch without warehouses gives an empty set, so nothing is counted. That differs from
  // undefined, which counts everything.
  if (branch)
    return new Set(db.table('sis_depo').flatMap(row => (row._key_sis_sube === branch ? [row._key] : [])));
  // Accepts an array, also a nested one, a single key or a text: "3,5" becomes the keys 3 and 5.
  // Keys that come out as 0 are dropped.
  const keys = (Array.isArray(list) ? list.flat() : String(list ?? '').split(',')).map(keyOf).filter(Boolean);
  // An empty group restricts to nothing, whereas an empty list means that the request chose no
  // warehouse and all count.
  return keys.length || group ? new Set(keys) : undefined;
}

/** Returns how much a booking adds to the stock level; below 0 it takes away. */
const quantityOf = (row: Row) => Number(row.giren) - Number(row.cikan);

/** Returns the stock level in the request's warehouses, by what `by` returns for a booking. */
function sumQuantities(args: Row, ctx: CallContext, by: (row: Row) => string | bigint): Map<unknown, number> {
  // Goes through the ledger once and adds each booking to the sum of its group, so callers with
  // many rows look up a sum instead of searching the ledger again for each. Only groups with a
  // booking have an entry; callers must treat a missing one as 0.
  const places = chosenWarehouses(args, ctx);
  const sums = new Map<unknown, number>();
  // `by` may return a bigint or a text, and the caller has to look up with the same type: a Map
  // doesn't find the key 5n under "5".
  for (const row of ctx.ledger('stok'))
    if (!places || places.has(row._key_sis_depo))
      sums.set(by(row), (sums.get(by(row)) ?? 0) + quantityOf(row));
  return sums;
}

/**
 * Pairs of key and name, in the order of the card's units, so the main unit comes first.
 */
const unitPairs = (card: Row, db: Db) => card.m_birimler.map((unit: Row) => [unit._key, unitName(db, unit)]);

/** Returns all products, or only the one with the scanned code, with their stock level. */
function listProducts(args: Row, ctx: CallContext): Row[] {
  // Grouped by product before the cards are mapped, so the ledger is read once for the whole list
  // and not once for each card.
  const sums = sumQuantities(args, ctx, row => row._key_scf_stokkart);
  // Three outcomes: without `barkodWhere` all cards pass the filter, with a known code only its
  // card does, and with an unknown code `scanned` is undefined and no card matches.
  const scanned = args.params?.barkodWhere && findScannedCode(ctx.db, String(args.params.barkodWhere), false);
  const cards = ctx.db
    .table('scf_stokkart')
    .filter(card => !args.params?.barkodWhere || card === scanned?.card);
  return cards.map(card => {
    // A product without bookings shows 0. The same level goes into both stock columns, and it
    // covers only the warehouses that the request chose.
    const stock = decimal(sums.get(card._key) ?? 0);
    return {
      ...card,
      fiili_stok: stock,
      gercek_stok: stock,
      firmaadi: '',
      ozelliksayisi: card.m_varyantlar.length ? 2 : 0,
    };
  });
}

/** Columns of a product's main unit that lists show with the product. */
const unitColumns: Record<string, ColumnSource[]> = {
  birimadi: ['m_birimler.0._key_sis_stok_birim_listesi.birimadi'],
  anabirimadi: ['m_birimler.0._key_sis_stok_birim_listesi.birimadi'],
  anabirimkey: ['m_birimler.0._key'],
  birim_listesi: [(row, db) => (row.m_birimler ? unitPairs(row, db) : undefined)],
  barkodu: ['m_birimler.0.m_barkodlar.0.barkod'],
  anabarkod: ['m_birimler.0.m_barkodlar.0.barkod'],
  ...Object.fromEntries(
    Array.from({ length: 10 }, (_, i) => i + 1).flatMap(n => [
      [`fiyat${n}`, [`m_birimler.0.fiyat${n}`]],
      [`kdvdurumu${n}`, [`m_birimler.0.kdvdurumu${n}`]],
      [`doviz${n}`, [`m_birimler.0._key_sis_doviz${n}.adi`]],
    ]),
  ),
};

/**
 * Returns the product with this barcode, and the variant if it is a variant's. `isSquare`: the code holds a serial or
 * lot and perhaps a quantity, such as "PEY-3 4". Undefined if it is unknown.
 */
function findScannedCode(db: Db, code: string, isSquare: boolean): Row | undefined {
  // A square code is looked up among serials and lots only; it never falls through to the ordinary
  // barcodes below.
  if (isSquare) {
    // "PEY-3 4" is split into the number "PEY-3" and the quantity 4. Without a second part the
    // quantity is 1.
    const [numarasi, miktar = 1] = code.split(' ');
    const number = db.table('scf_serilot').find(row => row.numarasi === numarasi);
    const card = db.find(number?._key_kalemturu);
    // An unknown number leads to no card, and `&&` then returns undefined. So `number!` is read
    // only when a number was found.
    return card && { card, unit: card.m_birimler[0], takip: number!.turu, numarasi, miktar: decimal(miktar) };
  }
  // Variants are searched before the barcodes of units, so if a code were used for both, the
  // variant would be returned. The variant's own `_key` and `_cdate` are left out of the result.
  for (const card of db.table('scf_stokkart'))
    for (const { _key, _cdate, ...variant } of card.m_varyantlar ?? [])
      if (variant.barkod === code) {
        // Builds `aciklama1` to `aciklama9` from the nine property links. A property that isn't
        // set gives an empty text, so all nine fields are present.
        const texts = Array.from({ length: 9 }, (_, n) => [
          `aciklama${n + 1}`,
          db.find(variant[`_key_scf_stokkart_ozellik${n + 1}`])?.aciklama ?? '',
        ]);
        // A list with one entry for one piece. The spread texts come after the variant's fields
        // and replace fields of the same name.
        const varyantbilgi = [{ ...variant, ...Object.fromEntries(texts), miktar: decimal(1) }];
        return { card, unit: card.m_birimler[0], varyantbilgi };
      }
  // The result may also have an `amount`, which `barkodOku` uses as the quantity.
  return findCode(db, code);
}

/** Returns the product that a request names. Throws a failure if there is none. */
const requireProduct = ({ key, params }: Row, ctx: CallContext): Row => {
  // Takes the key from `key` or `params._key`, as requests send it either way, and throws so that
  // callers can go on with a card.
  const card = ctx.db.find(key ?? params?._key);
  if (!card) throw failure('Stok kartı bulunamadı.');
  return card;
};

/** Creates the function that returns all serials ("S") or lots ("L"), with their quantity and where they are now. */
const listSerialsOrLots = (turu: string) => (args: Row, ctx: CallContext) => {
  // Puts the one warehouse key into the shape that `chosenWarehouses` reads. A key of 0 becomes
  // undefined, so that all warehouses count.
  const places = chosenWarehouses(
    { params: { depolar: keyOf(args.params?.miktarDepoKey) || undefined } },
    ctx,
  );
  // Read once outside the loop, as the bookings of all numbers are needed below.
  const all = ctx.ledger('serilot');
  return ctx.db
    .table('scf_serilot')
    .filter(row => row.turu === turu)
    .map(row => {
      // `moves` covers all warehouses and `counted` only the chosen one. So the filter changes
      // `miktar`, while the place, the state and the partners are the same for every choice.
      const moves = all.filter(move => move.numarasi === row.numarasi);
      const counted = moves.filter(move => !places || places.has(move._key_sis_depo));
      // The ledger is sorted by kinds of documents, not by time. So the last warehouse is the last one that still has
      // some.
      const held = (at: bigint) =>
        moves.reduce((sum, move) => (move._key_sis_depo === at ? sum + quantityOf(move) : sum), 0);
      // Example: a serial comes into warehouse 1 and is then moved to 2. Warehouse 1 holds 1 − 1 =
      // 0 and warehouse 2 holds 1, so 2 is found in whatever order the bookings stand. If nothing
      // is left anywhere, the last booking decides.
      const last = moves.findLast(move => held(move._key_sis_depo) > 0) ?? moves.at(-1);
      // A number that was never booked keeps the warehouse of its own record.
      const place = last?._key_sis_depo ?? row._key_sis_depo;
      // The total over all warehouses decides the state: above 0 it is inside, otherwise outside.
      // A number without bookings is new, with "-1", which a total of 0 alone couldn't tell from
      // one that has left.
      const inside = moves.reduce((sum, move) => sum + quantityOf(move), 0);
      const card = ctx.db.find(row._key_kalemturu);
      // The account of the last booking that has a quantity on this side: "giren" gives who it was
      // bought from, "cikan" who it went to. `Number` is needed because an amount such as
      // "0.0000000000" is a truthy text.
      const partner = (side: string) =>
        ctx.db.find(moves.findLast(move => Number(move[side]))?._key_scf_carikart);
      // Kept in a variable because two things depend on it: the columns of the last sale, which
      // are added only if there is a buyer, and the name, which is otherwise empty.
      const buyer = partner('cikan');
      return {
        ...row,
        ...(buyer && { sonsatiscarisi: buyer._key, sonsatiscarikod: buyer.carikartkodu }),
        _key_sis_depo: place,
        miktar: decimal(counted.reduce((sum, move) => sum + quantityOf(move), 0)),
        durumu: moves.length ? (inside > 0 ? '1' : '0') : '-1',
        sldurumu: moves.length ? (inside > 0 ? '+ İçeride' : '- Dışarıda') : '0 Yeni',
        subeadi: ctx.db.find(ctx.db.find(place)?._key_sis_sube)?.subeadi ?? '',
        stokkodu: card?.stokkartkodu ?? '',
        stokaciklama: card?.aciklama ?? '',
        aliscariunvan: partner('giren')?.unvan ?? '',
        satiscariunvan: buyer?.unvan ?? '',
      };
    });
};

/**
 * `combineAreas` merges this with the other areas. An entry in `methods` or `computedLists` is
 * used before the standard method of the same name, so `scf_stokkart_listele` gets computed stock
 * levels. Rows of computed lists still pass through `queryRows`, which applies the request's
 * filters and adds the joined columns, so the functions here needn't do that.
 */
export const area: Area = {
  dependsOn: ['accounts'],
  lists: {
    scf2110: 'scf_stokkart_hareket',
    scf2110fatura: 'scf_fatura_listele_ayrintili',
    scf2110irsaliye: 'scf_irsaliye_listele_ayrintili',
    scf2110isemri: 'ure_uretim_emri_listele_ayrintili',
    scf2110malzemefisi: 'scf_malzeme_fisi_listele_ayrintili',
    scf2110siparis: 'scf_siparis_listele_ayrintili',
    scf2110talep: 'scf_talep_listele_ayrintili',
    scf2110teklif: 'scf_teklif_listele_ayrintili',
    scf2110teslimatfisi: 'scf_teslimat_fisi_listele_ayrintili',
    scf2140: 'scf_stokkart',
    scf2170: 'scf_stok_varyant_miktarlari',
    scf2300: 'scf_stokkart',
    scf2320: 'scf_stok_depo_miktarlari',
    scf5200: 'scf_malzeme_urun_agac_kategori',
  },
  rights: `
    scf scf2100*:02.00-06,06,09-10,14-15 scf2140* scf2180:02,04 scf2190:-,02,04 scf5200:-,02 scf5520*
    gen.scf scf2100:01-06
  `,
  reports: stockReports,
  seed: seedProducts,
  computedLists: {
    scf_stokkart_listele: listProducts,
    scf_seri_listele: listSerialsOrLots('S'),
    scf_lot_listele: listSerialsOrLots('L'),
    scf_stok_depo_miktarlari_listele(args, ctx) {
      // Groups by product and warehouse together, joined to one text because a Map compares arrays
      // by identity. The empty request keeps any warehouse filter out, since the list shows each
      // warehouse anyway.
      const sums = sumQuantities({}, ctx, row => `${row._key_scf_stokkart} ${row._key_sis_depo}`);
      // Starts from the warehouses and not from the bookings, so those without stock of this
      // product appear with 0.
      return ctx.db.table('sis_depo').map(({ _key, _key_sis_sube, depoadi }) => ({
        _key,
        _key_sis_sube,
        depoadi,
        fiili_stok: decimal(sums.get(`${keyOf(args.params?._key)} ${_key}`) ?? 0),
      }));
    },
    /** Returns a product's movements, or all, newest first, each with the stock level after it. */
    scf_stokkart_hareket_listele(args, ctx) {
      // A key of 0 stands for no product and lets the bookings of all through.
      const wanted = keyOf(args.params?._key);
      const places = chosenWarehouses(args, ctx);
      let there = 0;
      // The order of these steps matters. The level is summed from the oldest booking on, and the
      // period is cut out only afterwards: +10, −3 and +5 give 10, 7 and 12, and a period that
      // starts with the second booking still shows 7 and 12. Filtered first, it would show −3 and
      // 2. The reversal comes last, for the same reason.
      return ctx
        .ledger('stok')
        .filter(
          row => (!wanted || row._key_scf_stokkart === wanted) && (!places || places.has(row._key_sis_depo)),
        )
        .sort((a, b) => `${a.tarih} ${a.saat}`.localeCompare(`${b.tarih} ${b.saat}`))
        .map((row): Row => {
          // Relies on `map` visiting the rows in the sorted order, as `there` carries the level
          // from one row to the next.
          there += quantityOf(row);
          // Bookings that don't come from an invoice have an empty number.
          const faturano = ctx.db.find(row._key_scf_fatura)?.belgeno2 ?? '';
          return {
            ...row,
            _key_sis_depo_source: row._key_sis_depo,
            kalan: decimal(there),
            faturano,
            bilgi: '',
          };
        })
        .filter(periodFilter(args, ctx.db))
        .reverse();
    },
    [names.stokVaryantMiktar](args, ctx) {
      // With a key the list is for one product, and an unknown key fails. Without one it covers
      // the variants of all products.
      const cards = keyOf(args.params?._key) ? [requireProduct(args, ctx)] : ctx.db.table('scf_stokkart');
      const places = chosenWarehouses(args, ctx);
      // Filtered by warehouse before the loop, so the total and the columns for single warehouses
      // agree with each other.
      const moves = ctx.ledger('varyant').filter(row => !places || places.has(row._key_sis_depo));
      return cards
        .flatMap(card => card.m_varyantlar)
        .map((variant: Row) => {
          const own = moves.filter(row => row._key_varyant === variant._key);
          // Each warehouse with a booking of the variant gets a column of its own, named after its
          // key: warehouse 5 becomes `miktar$5`. Others have no such column, so rows may differ in
          // their fields.
          const byPlace = Map.groupBy(own, row => row._key_sis_depo);
          const sum = (rows: Row[]) => decimal(rows.reduce((total, row) => total + quantityOf(row), 0));
          // Collects the texts of the properties that are set, in the order of the variant's
          // fields, and joins them to one description such as "Kırmızı - XL".
          const texts = Object.entries(variant)
            .filter(([name, key]) => name.startsWith('_key_scf_stokkart_ozellik') && key)
            .map(([, key]) => ctx.db.find(key)?.aciklama);
          return {
            ...variant,
            ozellikler: texts.join(' - '),
            toplammiktar: sum(own),
            ...Object.fromEntries([...byPlace].map(([place, rows]) => [`miktar$${place}`, sum(rows)])),
          };
        });
    },
    // Flattens the units of all products to one row each and adds the product's key, without which
    // a row couldn't be assigned. The stored `miktar` of a unit is sent as `carpan`.
    scf_stokkart_birimleri_listele: (_, { db }) =>
      db.table('scf_stokkart').flatMap(card =>
        card.m_birimler.map((unit: Row) => ({
          _key: unit._key,
          _key_scf_stokkart: card._key,
          birimkod: db.find(unit._key_sis_stok_birim_listesi)?.birimkod,
          birimadi: unitName(db, unit),
          carpan: unit.miktar,
          _alt_key_sis_sube: 0,
          _alt_key_sis_depo: 0,
        })),
      ),
  },
  methods: {
    [names.barkodOku]({ barkodlist, karebarkod }, ctx) {
      const found = (barkodlist ?? []).flatMap(
        (code: string) => findScannedCode(ctx.db, String(code).trim(), !!karebarkod) ?? [],
      );
      // Comes only if not one of the codes is known; an empty request ends here as well.
      if (!found.length) return { result: [], msg: `${barkodlist} nolu barkod bulunamadı.` };
      // `amount` is renamed because it becomes `miktar`, with 1 if the code holds none. The rest
      // is spread last, so the quantity of a square code wins: "PEY-3 4" gives 4.
      return {
        result: found.map(({ card, unit, amount: weight, ...more }: Row, i: number) => ({
          stokkart: ctx.call('scf_stokkart_getir', { key: card._key }).result,
          barkod: String(barkodlist[i]),
          miktar: weight ?? decimal(1),
          _key_secilibirim: unit._key,
          birimcomboinit: unitPairs(card, ctx.db),
          durum: card.durum,
          ...more,
        })),
      };
    },
    scf_stokkart_barkod_uret: ({ params }, { db }) => {
      // Gathers the barcode rows of all units of all products; the texts are taken from them in
      // the next step.
      const used = new Set(
        db
          .table('scf_stokkart')
          .flatMap(card => card.m_birimler.flatMap((unit: Row) => unit.m_barkodlar ?? [])),
      );
      const codes = new Set([...used].map((row: Row) => row.barkod));
      // Starts at the count of used codes rather than at 0, which skips most of the taken ones if
      // they were made in sequence. The loop then goes on until a code is free.
      let i = codes.size;
      while (codes.has(barcode(i, Number(String(params?.onnumara || 20).slice(0, 2))))) i++;
      // The prefix is the first two characters of `onnumara`, so "8690" counts as 86; without one
      // it is 20. The code is sent in `msg` and isn't reserved: it counts as used once a product
      // is stored with it.
      return { msg: barcode(i, Number(String(params?.onnumara || 20).slice(0, 2))) };
    },
    scf_malzeme_durumu_getir(args, ctx) {
      const card = requireProduct(args, ctx);
      const places = chosenWarehouses(args, ctx);
      // All figures below come from these bookings, so the warehouse filter applies to quantities,
      // dates and average cost alike.
      const moves = ctx
        .ledger('stok')
        .filter(row => row._key_scf_stokkart === card._key && (!places || places.has(row._key_sis_depo)));
      const sum = (name: string) => moves.reduce((total, row) => total + Number(row[name]), 0);
      // Only receipts with a price count for the average cost. One without a price would otherwise
      // pull it down as if the goods had been free.
      const bought = moves.filter(row => Number(row.giren) && Number(row.birimfiyati));
      // The latest day on which this side has a quantity, found by comparing the dates as text. It
      // stays empty if there was no such booking.
      const last = (name: string) =>
        moves.reduce((day, row) => (Number(row[name]) && row.tarih > day ? row.tarih : day), '');
      // The average is weighted by quantity: 10 pieces at 5 and 30 at 7 cost 50 + 210 = 260, and
      // 260 / 40 is 6.5. Without priced receipts `count` is 0 and the result is 0 instead of a
      // division by zero.
      const cost = bought.reduce((total, row) => total + Number(row.giren) * Number(row.birimfiyati), 0);
      const count = bought.reduce((total, row) => total + Number(row.giren), 0);
      return {
        result: {
          _key: card._key,
          girismiktari: decimal(sum('giren')),
          cikismiktari: decimal(sum('cikan')),
          fiili_stok: decimal(sum('giren') - sum('cikan')),
          ortalamamaliyet: decimal(count ? cost / count : 0),
          songiristarihi: last('giren'),
          soncikistarihi: last('cikan'),
        },
      };
    },
  },
  beforeStoring: {
    // Runs when a product is added and when it is changed. For a change `old` is the stored record
    // and `row` a changed copy, so a refusal leaves the stored one untouched; for a new product
    // `old` is undefined.
    scf_stokkart(row, { db }, old) {
      if (!row.stokkartkodu) throw refusal('Stok kart kodu boş olamaz.');
      if (!row.aciklama) throw refusal('Açıklama boş olamaz.');
      // An empty lookup arrives as 0, but this field holds a code.
      row.kdvtevkifatkodu ||= '';
      // Other functions read `m_birimler[0]` without a check, such as `findScannedCode`, so a
      // product without a unit must not be stored.
      if (!row.m_birimler?.length) throw refusal('Stok kartının ana birimi yok.');
      // Compares the records themselves and not their codes with `old`, so a product may keep its
      // own code when it is changed.
      if (db.table('scf_stokkart').some(other => other !== old && other.stokkartkodu === row.stokkartkodu))
        throw refusal(`${row.stokkartkodu} kodlu stok kartı zaten var.`);
      for (const unit of row.m_birimler)
        for (const { barkod } of unit.m_barkodlar ?? []) {
          // Finds the stored product that has this barcode. If that is `old`, the barcode was
          // there before the change and may stay.
          const other = findCode(db, barkod)?.card;
          if (other && other !== old)
            throw refusal(`${barkod} barkodu ${other.stokkartkodu} kartında kullanılıyor.`);
        }
    },
    // The same pattern as for products: both texts are required, and the code must not belong to
    // another brand. `old` excludes the brand that is being changed.
    scf_marka(row, { db }, old) {
      if (!row.kod || !row.marka) throw refusal('Kod ve marka boş olamaz.');
      if (db.table('scf_marka').some(other => other !== old && other.kod === row.kod))
        throw refusal(`${row.kod} kodlu marka zaten var.`);
    },
  },
  joinedColumns: {
    ...unitColumns,
    marka: ['_key_scf_marka.marka'],
    aws_url: [(row, db) => (row.stokkartturu ? firstPhotoUrl(db, row._key) : undefined)],
  },
  forms: {
    scf2101: [
      'scf_stokkart',
      {
        Genel: `*stokkartkodu# *aciklama stokkartturu _key_scf_marka _key_scf_magaza_urun_grubu _key_sis_ozelkod1 _key_sis_ozelkod2 takip
          seriuretim seriprefix kdvsatis kdvsatistoptan kdvalis indirim1 kdvtevkifatkodu kdvtevkifatorani
          _key_rst_menugrubu durum`,
        'Özel Vergi': `ov_uygulama ov_oran ov_kdv_oran ov_tutar ov_kdv_tutar ov_tutar2 ov_uygulama_satis ov_oran_satis
          ov_kdv_oran_satis ov_tutar_satis ov_kdv_tutar_satis ov_tutar_satis2`,
        'm_birimler:scf_stokkart_birimleri Birimler': `*_key_sis_stok_birim_listesi oranlama miktar
          ${Array.from({ length: 10 }, (_, i) => `fiyat${i + 1} kdvdurumu${i + 1} _key_sis_doviz${i + 1}`).join(' ')}
          en boy yukseklik netagirlik brutagirlik desi ~alan ~bruthacim ~nethacim ~alanbirim ~boybirim ~enbirim
          ~yukseklikbirim ~brutagirlikbirim ~netagirlikbirim ~bruthacimbirim ~nethacimbirim ~posgoster ~webgoster`,
        'm_birimler/m_barkodlar:scf_stokkart_birim_barkod Barkodlar': '*barkod turu ondalik teraziyegonder',
        'm_tedarikciler:scf_stokkart_tedarikci Tedarikçiler': '_key_scf_carikart aciklama',
        'm_alternatifler:scf_stokkart_alternatif Alternatifler': '_key_scf_stokkart miktar',
        'm_ekmalzemeler:scf_stokkart_ekkalem Ek Malzemeler': '_key_scf_stokkart miktar',
        'm_kategoriler:scf_stokkart_kategori Kategoriler': Array.from(
          { length: 6 },
          (_, i) => `_key_scf_malzeme_kategori_${i + 1}`,
        ).join(' '),
      },
    ],
    scf2130: [
      'param',
      {
        'Malzeme Durumu':
          'fiili_stok girismiktari cikismiktari ortalamamaliyet songiristarihi soncikistarihi',
      },
    ],
    scf2191: ['scf_marka', { 'Marka Bilgileri': '*kod# *marka' }],
    scf2181: [
      'scf_sevkaraci',
      { 'Araç Bilgileri': '*kodu# *plaka aciklama surucuadi surucutelefon surucutckimlikno durum' },
    ],
    scf2401: ['scf_serilot', { Genel: '!turu *numarasi aciklama tarih _key_kalemturu durum' }],
  },
  lookups: `
    sis_tevkifatkodu         Tevkifat Kodu         kodu adi
    scf_magaza_urun_grubu    Mağaza Ürün Grubu     kodu aciklama
    rst_menugrubu            Menü Grubu            kodu aciklama
    scf_malzeme_urun_agac_kategori  Kategori       aciklama ustler
  `,
  columnTitles: `
    asgarimiktar         Asgari Miktar        numeric
    eksikmiktar          Eksik Miktar         numeric
    stokkartkodu         Stok Kodu
    stokkodu             Stok Kodu
    stokaciklama         Stok Açıklaması
    kartkodu             Stok Kodu
    kartaciklama         Stok Açıklaması
    stokkartturu         Kart Türü            TCR=Ticari Mal|HMD=Hammadde|MML=Mamül|YMML=Yarı Mamül|DPZ=Depozitolu Mal|KK=Karma Koli
    takip                Takip                -=Yok|S=Seri|L=Lot
    seriuretim           Seri Üretimi         H=Hayır|E=Evet
    seriprefix           Seri Ön Eki
    kdvsatis             KDV Satış            numeric:0
    kdvsatistoptan       KDV Toptan Satış     numeric:0
    kdvalis              KDV Alış             numeric:0
    indirim1             İndirim 1 %
    kdvtevkifatkodu      Tevkifat Kodu        lookup:sis_tevkifatkodu
    kdvtevkifatorani     Tevkifat Oranı
    ov_uygulama          Alış Özel Vergi      -=Yok|1=Oran|2=Tutar|3=Oran ve Tutar
    ov_uygulama_satis    Satış Özel Vergi     -=Yok|1=Oran|2=Tutar|3=Oran ve Tutar
    oranlama             Oranlama             CP=Çarpılacak|BL=Bölünecek
    kdvdurumu            KDV Durumu           H=Hariç|D=Dahil
    fiyat                Fiyat                numeric:4
    ov_oran              Alış ÖV Oranı        numeric
    ov_kdv_oran          Alış ÖV KDV Oranı    numeric
    ov_tutar             Alış ÖV Tutarı       numeric
    ov_kdv_tutar         Alış ÖV KDV Tutarı   numeric
    ov_oran_satis        Satış ÖV Oranı       numeric
    ov_kdv_oran_satis    Satış ÖV KDV Oranı   numeric
    ov_tutar_satis       Satış ÖV Tutarı      numeric
    ov_kdv_tutar_satis   Satış ÖV KDV Tutarı  numeric
    _key_scf_malzeme_kategori_  Kategori      lookup:scf_malzeme_urun_agac_kategori
    _key_scf_magaza_urun_grubu  Mağaza Grubu  lookup:scf_magaza_urun_grubu
    barkod               Barkod
    barkodu              Barkod
    scf_stokkart_birim_barkod.turu  Barkod Türü  S=Standart|M=Miktarlı
    scf_serilot.turu     Türü                 S=Seri|L=Lot
    scf_serilot._key_kalemturu  Stok          lookup:scf_stokkart
    ondalik              Ondalık
    teraziyegonder       Teraziye Gönder      H=Hayır|E=Evet
    fiili_stok           Fiili Stok
    gercek_stok          Gerçek Stok
    girismiktari         Giriş Miktarı
    cikismiktari         Çıkış Miktarı
    ortalamamaliyet      Ortalama Maliyet     numeric
    songiristarihi       Son Giriş
    soncikistarihi       Son Çıkış
    surucuadi            Sürücü Adı
    surucutelefon        Sürücü Telefonu      telefon
    surucutckimlikno     Sürücü TC Kimlik No
    numarasi             Numarası
    sldurumu             Durumu
    hizmetkartkodu       Hizmet Kodu
    hizmetkartturu       Hizmet Türü          V=Verilen Hizmet|A=Alınan Hizmet
    hizmetkartturuack    Hizmet Türü
    plaka                Plaka
    en                   En                   numeric
    boy                  Boy                  numeric
    yukseklik            Yükseklik            numeric
    netagirlik           Net Ağırlık          numeric
    brutagirlik          Brüt Ağırlık         numeric
    desi                 Desi                 numeric
  `,
};

/** Stores invented products until there are this many, for tests of speed. */
export function addManyProducts(db: CallContext['db'], count: number) {
  const rows = db.table('scf_stokkart');
  // Counts on from the rows that exist, so `count` is the total and not the number to add; nothing
  // happens if there are enough. The fourth argument runs from 10 to 99 and then starts again: 95
  // gives 10 + 5 = 15.
  for (let i = rows.length; i < count; i++)
    addProduct(db, i + 1, { stokkartkodu: `COK-${i}`, aciklama: `Deneme Ürünü ${i}` }, 10 + (i % 90), 20);
}

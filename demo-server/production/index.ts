/** Production: recipes, production orders with their work orders, and what operators record on them. */
import type Big from 'big.js';
import { type Area, type Db, type Row, refusal } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { findCode, linkedRecord, unitList, unitName, unitOf } from '../documents/cards.ts';
import { keyOf } from '../json.ts';
import { completion, lineForReply, workOrdersOf } from './completion.ts';
import { productionReports } from './productionReports.ts';
import { lineKinds, seedProduction } from './seedProduction.ts';

/**
 * The same name makes up the key of the computed list, names the table behind form ure3111 and
 * registers the function in `beforeStoring`. A changed value moves all three together, but
 * columnTitles and lookups spell the name out and would have to be changed by hand.
 */
const OPERATOR_MOVEMENTS = 'ure_is_emri_operator_hareket';
/**
 * One text has two readers: columnTitles inserts it as the choices of both `durum` columns, and
 * stateName splits it to find a single name. Entries are separated by "|" and need a one-character
 * state before the "=", because stateName cuts off exactly two characters: "2=Devam Ediyor" gives
 * "Devam Ediyor".
 */
const STATES = '1=Planlanıyor|2=Devam Ediyor|3=Tamamlandı|4=İptal Edildi';
/** Returns the name of an order's state; "" if it is unknown. */
const stateName = (durum: unknown) =>
  STATES.split('|')
    .find(one => one.startsWith(`${durum}=`))
    ?.slice(2) ?? '';

/** Returns the line of a work order with the product that it makes. */
const productLineOf = (work: Row): Row | undefined =>
  work.m_kalemler.find((line: Row) => line.kalemturu === lineKinds.product);

/** Returns the product that an operator's movement is about: the one it names, or the one that the work order makes. */
const movedProduct = (db: Db, move: Row): Row | undefined =>
  db.find(
    ['sarf', 'fire', 'yan'].map(way => move[`_key_scf_stokkart_${way}`]).find(keyOf) ||
      productLineOf(db.find(move._key_ure_is_emri) ?? { m_kalemler: [] })?._key_scf_stokkart,
  );

/** Returns the line of the work order that a movement's quantity is added to. Undefined if the order lacks it. */
const workOrderLineOf = (db: Db, move: Row): Row | undefined =>
  db
    .find(move._key_ure_is_emri)
    ?.m_kalemler.find(
      (one: Row) =>
        one.kalemturu === lineKindByMovementKind[move.turu] &&
        one._key_scf_stokkart === movedProduct(db, move)?._key,
    );

/**
 * Works on a copy, so the derived fields don't get into the stored movement. The unit isn't on the
 * movement itself: it is the realised unit of the work order's line that workOrderLineOf matches
 * by kind and product. `miktar_bagimli` adds up the movements that name this one as the one they
 * depend on: two of them with 3 and 4.5 give 7.5, none gives zero. Each call scans the whole
 * movement table, so listing n movements takes n scans.
 */
const movementRow = (db: Db, move: Row): Row => ({
  ...move,
  operatoradi: db.find(move._key_ure_operator)?.adi ?? '',
  stokaciklama: movedProduct(db, move)?.aciklama ?? '',
  birim: unitName(
    db,
    unitOf(movedProduct(db, move), workOrderLineOf(db, move)?._key_scf_stokkart_birimleri_gercek),
  ),
  miktar_bagimli: toDecimal(
    db
      .table(OPERATOR_MOVEMENTS)
      .filter(one => one._key_ure_is_emri_operator_hareket_bagimli === move._key)
      .reduce<Big>((sum, one) => sum.plus(big(one.miktar)), big(0)),
  ),
});

/**
 * Flattens a work order into one list row by copying fields of the first line that productLineOf
 * finds. Without such a line, or if its product is gone, the row still has every field: key 0,
 * empty texts and, for a missing line, the quantities "0". `teslimattarihi_baglanti_key` carries
 * the key of the production order, not the work order's own.
 */
function workOrderRow(db: Db, work: Row): Row {
  const product = productLineOf(work);
  const card = db.find(product?._key_scf_stokkart);
  return {
    ...work,
    stokkey: card?._key ?? 0,
    stokkodu: card?.stokkartkodu ?? '',
    stokaciklama: card?.aciklama ?? '',
    planlananmiktar: product?.miktar_plan ?? '0',
    gerceklesenmiktar: product?.miktar_gercek ?? '0',
    birimkod_gercek: unitName(db, unitOf(card, product?._key_scf_stokkart_birimleri_gercek)),
    teslimattarihi_baglanti_key: work._key_ure_uretim_emri,
    firmaadi: 'Yelduran Grup',
  };
}

/** Kind of line that each kind of movement is recorded on. */
const lineKindByMovementKind: Record<string, string> = {
  '1': lineKinds.product,
  '2': lineKinds.scrap,
  '3': lineKinds.besides,
  '4': lineKinds.material,
};

/** Only length and width are shown; the other three exist and are hidden. */
const dimensionColumns = [1, 2, 3, 4, 5]
  .flatMap(n => ['plan', 'gercek', 'kismi'].map(kind => `${n > 2 ? '~' : ''}ozelalan${n}_${kind}`))
  .join(' ');

/**
 * The functions below share the stored rows. Lists and the `_getir` methods spread a row into a
 * new object before they add names or linked records, whereas the functions that change something
 * assign to the stored row directly. A new reader has to copy too, or its display fields would end
 * up in the data. Forms, columnTitles and lookups refer to tables and fields by plain text, so a
 * renamed field has to be followed through each of them.
 */
export const area: Area = {
  dependsOn: ['warehouse'],
  lists: {
    ure1000: 'ure_operator',
    ure1100: 'ure_is_istasyonu',
    ure3111: 'ure_operator',
    ure3201firekalemi: 'scf_stokkart',
    ure3201kalemidetay: 'scf_stokkart',
    ure3201sarfkalemi: 'scf_stokkart',
    ure3201uretilenkalemi: 'scf_stokkart',
    ure3130: 'ure_uretim_emri_listele_ayrintili',
  },
  rights: 'ure ure1000* ure1100*:07 ure1400* ure3000* ure3100* ure3110* ure3111*',
  reports: productionReports,
  seed: seedProduction,
  parameters: {
    'ure.ure.uretimemridurum': '2',
    'ure.ure.uretimemri.gerceklesen.soru': 'H',
    'ure.ure.uretimemri.ozelalan.kullan': 'H',
    'ure.ure.lot.tarihkontrolu': '2',
    'ure.lot.tarih': 'tarih',
    'mob.uretim.operatorsecimi': 'E',
    'mob.uretim.hareketkodu': 'H',
    'mob.uretim.dara': 'H',
    'ure.ure.operator.hareket.bagli.miktar.kontrol': 'H',
    'ure.zorunlu.operatorhareketi.baglihareket': 'H',
  },
  forms: {
    ure1401: [
      'ure_recete',
      {
        Genel: '*recetekodu *aciklama _key_scf_stokkart miktar rotakodu rotaaciklama durum',
        'm_kalemler:ure_recete_kalemi Kalemler':
          '_key_scf_stokkart kalemturu karsilama miktar _key_scf_stokkart_birimleri formul',
      },
    ],
    ure3001: [
      'ure_uretim_emri',
      {
        Genel: `uretimemrikodu aciklama durum _key_scf_carikart _key_prj_proje baslangictarihi_plan
          baslangicsaati_plan bitistarihi_plan bitissaati_plan`,
        'm_kalemler:ure_is_emri İş Emirleri': `isemrikodu aciklama durum _key_ure_is_istasyonu baslangictarihi_plan
          baslangicsaati_plan`,
        'm_satislar:ure_uretim_emri_satis Bağlı Siparişler': 'fisbilgi stokbilgi siptarih tur',
      },
    ],
    ure3101: [
      'ure_is_emri',
      {
        Genel: `isemrikodu aciklama durum _key_ure_is_istasyonu baslangictarihi_plan baslangicsaati_plan
          bitistarihi_plan bitissaati_plan baslangictarihi_gercek baslangicsaati_gercek bitistarihi_gercek
          bitissaati_gercek`,
        'm_operatorhareketleri:ure_is_emri_operator_hareket Operatör Hareketleri': `hareketkodu _key_ure_operator durum
          tarih saat baslangictarihi baslangicsaati miktar aciklama vardiya`,
        'm_kalemler:ure_is_emri_kalemi Kalemler': `!_key_scf_stokkart !kalemturu miktar_plan
          _key_scf_stokkart_birimleri_plan miktar_gercek _key_scf_stokkart_birimleri_gercek miktar_kismi
          _key_scf_stokkart_birimleri_kismi ${dimensionColumns} aciklama`,
      },
    ],
    ure3111: [
      OPERATOR_MOVEMENTS,
      {
        Genel: `hareketkodu _key_ure_is_emri _key_ure_operator turu durum miktar miktar_terazi baslangictarihi
          baslangicsaati tarih saat _key_scf_stokkart_sarf _key_scf_stokkart_fire _key_scf_stokkart_yan
          _key_ure_is_emri_operator_hareket_bagimli aciklama vardiya`,
      },
    ],
  },
  columnTitles: `
    operatorkodu     Operatör Kodu
    istasyonkodu     İstasyon Kodu
    recetekodu       Reçete Kodu
    isemrikodu       İş Emri Kodu
    uretimemrikodu   Üretim Emri Kodu
    hareketkodu      Hareket Kodu
    rotakodu         Rota Kodu
    rotaaciklama     Rota
    calismasaati     Çalışma Saati     text
    vardiya          Vardiya           1=Gündüz|2=Gece
    formul           Formül
    karsilama        Karşılama         S=Stoktan|U=Üretimden
    stokbilgi        Stok Bilgisi
    fisbilgi         Sipariş
    siptarih         Sipariş Tarihi
    tur              Türü
    miktar_plan      Miktar (Plan)     numeric
    miktar_gercek    Miktar (Gerçek)   numeric
    miktar_kismi     Miktar (Kısmi)    numeric
    miktar_terazi    Terazi            numeric
    ozelalan1_plan   En (Plan)
    ozelalan2_plan   Boy (Plan)
    ozelalan1_gercek En (Gerçek)
    ozelalan2_gercek Boy (Gerçek)
    ozelalan1_kismi  En (Kısmi)
    ozelalan2_kismi  Boy (Kısmi)
    _key_scf_stokkart_birimleri_kismi   Birim (Kısmi)    combo
    _key_scf_stokkart_birimleri_plan    Birim (Plan)     combo
    _key_scf_stokkart_birimleri_gercek  Birim (Gerçek)   combo
    _key_scf_stokkart_sarf   Sarf Malzemesi    lookup:scf_stokkart
    _key_scf_stokkart_fire   Fire Malzemesi    lookup:scf_stokkart
    _key_scf_stokkart_yan    Yan Ürün          lookup:scf_stokkart
    _key_ure_is_emri_operator_hareket_bagimli  Bağlı Hareket  lookup:ure_is_emri_operator_hareket
    baslangictarihi          Başlangıç Tarihi            date
    baslangicsaati           Başlangıç Saati             time
    baslangictarihi_plan     Başlangıç Tarihi (Plan)     date
    baslangicsaati_plan      Başlangıç Saati (Plan)      time
    bitistarihi_plan         Bitiş Tarihi (Plan)         date
    bitissaati_plan          Bitiş Saati (Plan)          time
    baslangictarihi_gercek   Başlangıç Tarihi (Gerçek)   date
    baslangicsaati_gercek    Başlangıç Saati (Gerçek)    time
    bitistarihi_gercek       Bitiş Tarihi (Gerçek)       date
    bitissaati_gercek        Bitiş Saati (Gerçek)        time
    ure_is_emri.durum        Durumu   ${STATES}
    ure_uretim_emri.durum    Durumu   ${STATES}
    ure_is_emri_operator_hareket.durum   Durumu   1=Hareket görebilir!|2=Tamamlandı
    ure_is_emri_operator_hareket.turu    Türü     1=Mamül Üretimi|2=Fire Çıkışı|3=Yan Ürün Çıkışı|4=Sarf Girişi
    ure_is_emri_kalemi.kalemturu         Türü     1=+ Çıkan|2=- Giren|3=- Fire|4=+ Çıkan (Yan)
    ure_recete_kalemi.kalemturu          Türü     1=+ Çıkan|2=- Giren|3=- Fire|4=+ Çıkan (Yan)
  `,
  lookups: `
    ure_operator                  Operatör           operatorkodu adi
    ure_is_istasyonu              İş İstasyonu       istasyonkodu aciklama
    ure_is_emri                   İş Emri            isemrikodu aciklama
    ure_recete                    Üretim Reçetesi    recetekodu aciklama
    ure_is_emri_operator_hareket  Operatör Hareketi  hareketkodu operatoradi
  `,
  joinedColumns: {
    projekodu: ['_key_prj_proje.kodu'],
    durumack: [row => row.uretimemrikodu && stateName(row.durum)],
  },
  computedLists: {
    /** Returns all lines of all work orders. */
    ure_uretim_emri_listele_ayrintili: (_, { db }) =>
      db.table('ure_is_emri').flatMap(({ m_kalemler, ...work }) =>
        m_kalemler.map((line: Row) => ({
          ...work,
          ...lineForReply(db, work, line),
          aciklama: work.aciklama,
          _key_scf_uretim_fisi: work._key,
          tarih: work.baslangictarihi_plan,
          durum: stateName(work.durum),
        })),
      ),
    // These rows keep their `m_kalemler`, as workOrderRow spreads the whole work order; the
    // detailed list above takes the lines out and gives each one its own row.
    ure_is_emri_listele: (_, { db }) => db.table('ure_is_emri').map(row => workOrderRow(db, row)),
    // `map` has already made a new array, so `reverse`, which works in place, doesn't turn the
    // stored table around. The table's last movement comes first in the reply.
    [`${OPERATOR_MOVEMENTS}_listele`]: (_, { db }) =>
      db
        .table(OPERATOR_MOVEMENTS)
        .map(row => movementRow(db, row))
        .reverse(),
  },
  methods: {
    ...completion.methods,
    // `db.find` takes a key without a table, so the test for `recetekodu` also refuses a key that
    // belongs to some other kind of record. The reply puts linked records where the stored recipe
    // has keys. The units need the product's card itself, which is why it is looked up once more
    // for unitList.
    ure_recete_getir({ key }, { db }) {
      const recipe = db.find(key);
      if (!recipe?.recetekodu) throw refusal('Reçete bulunamadı.');
      return {
        result: {
          ...recipe,
          _key_scf_stokkart: linkedRecord(db, recipe._key_scf_stokkart),
          m_kalemler: recipe.m_kalemler.map((line: Row) => ({
            ...line,
            _key_scf_stokkart: linkedRecord(db, line._key_scf_stokkart),
            _key_scf_stokkart_birimleri: unitList(
              db,
              db.find(line._key_scf_stokkart),
              line._key_scf_stokkart_birimleri,
            ),
          })),
        },
      };
    },
    // Puts the reply together from two tables: lines are stored inside the work order, while the
    // operators' movements are rows of their own and are found by the work order's key. The order
    // that this one depends on is cut down to its key and code, or 0 if it isn't found, so a chain
    // of dependent orders isn't sent along.
    ure_is_emri_getir({ key }, { db }) {
      const work = db.find(key);
      if (!work?.isemrikodu) throw refusal('İş emri bulunamadı.');
      const before = db.find(work._key_ure_is_emri_bagimli);
      return {
        result: {
          ...work,
          _key_ure_is_istasyonu: linkedRecord(db, work._key_ure_is_istasyonu),
          _key_ure_is_emri_bagimli: before ? { _key: before._key, isemrikodu: before.isemrikodu } : 0,
          m_kalemler: work.m_kalemler.map((line: Row) => {
            // lineForReply returns texts of the card but not the card, and `dara` as well as the
            // unit's net weight have to be read from it here.
            const card = db.find(line._key_scf_stokkart);
            const unit = unitOf(card, line._key_scf_stokkart_birimleri_gercek);
            // The three product texts are taken out because the product goes out as a nested
            // record in this reply. That record must come after `...shown`, which still contains
            // the plain key under the same name and would overwrite it. The `|| {}` gives `dara`
            // an object to sit in when there is no linked record; a missing card then gives "H".
            const { stokkodu, stokaciklama, takip, ...shown } = lineForReply(db, work, line);
            return {
              ...shown,
              _key_scf_stokkart: { ...(linkedRecord(db, card?._key) || {}), dara: card?.dara ?? 'H' },
              netagirlik: unit?.netagirlik ?? '0',
            };
          }),
          m_operatorhareketleri: db
            .table(OPERATOR_MOVEMENTS)
            .filter(row => row._key_ure_is_emri === work._key)
            .map(row => ({
              ...movementRow(db, row),
              _key_ure_operator: linkedRecord(db, row._key_ure_operator),
            })),
        },
      };
    },
    // `m_kalemler` means something else here than in a work order: it holds the work orders
    // themselves, as form ure3001 declares it. Their own material lines are left out, and have to
    // be fetched with ure_is_emri_getir. As the key comes after `...order`, it replaces a stored
    // field of that name.
    ure_uretim_emri_getir({ key }, { db }) {
      const order = db.find(key);
      if (!order?.uretimemrikodu) throw refusal('Üretim emri bulunamadı.');
      return {
        result: {
          ...order,
          _key_scf_carikart: linkedRecord(db, order._key_scf_carikart),
          _key_prj_proje: linkedRecord(db, order._key_prj_proje),
          m_kalemler: workOrdersOf(db, order).map(({ m_kalemler, ...work }) => ({
            ...work,
            _key_ure_is_istasyonu: linkedRecord(db, work._key_ure_is_istasyonu),
          })),
          m_satislar: order.m_satislar.map((row: Row) => {
            // Follows a chain of keys: the linked row names a sales order line, the line names its
            // order, and the order names the customer. Each step tolerates a missing record, and
            // `filter(Boolean)` drops the empty parts before joining, so an order "S12" without a
            // customer gives "S12" with no trailing space.
            const line = db.find(row._key_kalem);
            const sale = db.find(line?._key_scf_siparis);
            // On a sales order line the product's key is in `_key_kalemturu`, not in
            // `_key_scf_stokkart` as on the lines of work orders.
            const card = db.find(line?._key_kalemturu);
            return {
              ...row,
              fisbilgi: [sale?.fisno, db.find(sale?._key_scf_carikart)?.unvan].filter(Boolean).join(' '),
              fisstokbilgi: [card?.stokkartkodu, card?.aciklama].filter(Boolean).join(' '),
              siptarih: sale?.tarih ?? '',
            };
          }),
        },
      };
    },
    ure_is_emri_yeniden_fiyatlandir({ kart }, { db }) {
      if (!db.find(kart._key)) throw refusal('İş emri bulunamadı.');
      return { msg: 'İş emri yeniden fiyatlandırıldı.' };
    },
    // The date is written to the stored record itself, so replies that spread this record carry it
    // from then on. An unknown key is refused before anything is written.
    ure_teslimat_tarihi_degistir({ kart }, { db }) {
      const order = db.find(kart._key);
      if (!order) throw refusal('Teslimat bağlantısı bulunamadı.');
      order.teslimattarihi = kart.teslimattarihi;
      return { msg: 'Teslimat tarihi değiştirildi.' };
    },
    // `turu` decides what the barcode is compared with: "SL" searches the numbers of serials and
    // lots, and any other value goes through findCode. A barcode that nothing matches is no
    // refusal but an empty result, so a caller has to test for `barkod`. Both ways put the product
    // in the same place, `barkod.kart`.
    etk_barkod_okut({ barkod, turu }, { db }) {
      if (turu !== 'SL') {
        const code = findCode(db, String(barkod));
        return { result: code ? { barkod: { kart: linkedRecord(db, code.card._key) } } : {} };
      }
      // The comparison is strict and takes the first match in the table, whichever product it
      // belongs to.
      const one = db.table('scf_serilot').find(row => row.numarasi === barkod);
      if (!one) return { result: {} };
      // Serials keep their product's key in `_key_kalemturu`. The copy repeats it under the name
      // that lines use, and the stored serial stays as it is.
      const record = { ...one, _key_scf_stokkart: one._key_kalemturu };
      return {
        result: {
          barkod: { kart: linkedRecord(db, one._key_kalemturu) },
          gStokKartBySeriLotResult: record,
        },
      };
    },
    // A fixed list with one design. Its `raporkodu` has to be a key of productionReports, where
    // ure3110a prints an operator's movement. The key is a bigint because it lies above 2^53,
    // where an ordinary number would be rounded to a neighbouring value.
    rpr_tasarimlar_listele: () => ({
      result: [
        {
          _key: 9223365439785140001n,
          tasarimsekli: 'Standart',
          tasarimadi: 'Varsayılan',
          raporkodu: 'ure3110a',
          dil: 'tr',
        },
      ],
    }),
  },
  beforeStoring: {
    /**
     * Adds the recorded quantity to the work order's line. It refuses if the order isn't under way or has no such line.
     */
    [OPERATOR_MOVEMENTS](move, { db }) {
      // All refusals come before the two assignments at the end, so a refused movement leaves the
      // work order's line as it was.
      const work = db.find(move._key_ure_is_emri);
      if (!work?.isemrikodu) throw refusal('İş emri bulunamadı.');
      // Completing an order stores its material slips from the quantities of that moment. A
      // movement added afterwards would raise the line but be missing from the slips, so a
      // completed order must first be reopened, which sets it back to "2".
      if (work.durum !== '2') throw refusal(`${work.isemrikodu} devam etmiyor: ${stateName(work.durum)}.`);
      // Looks through the movements of all work orders, so a code can't be used again on another
      // order either.
      if (db.table(OPERATOR_MOVEMENTS).some(one => one.hareketkodu === move.hareketkodu))
        throw refusal(`${move.hareketkodu} hareket kodu kullanılmış.`);
      // Zero and negative quantities are both refused, so a movement can raise a line but not
      // lower it.
      if (big(move.miktar).lte(0)) throw refusal('Miktar sıfırdan büyük olmalıdır.');
      const stock = movedProduct(db, move);
      // The line must match in kind and in product. A movement of kind "2" for product X needs a
      // scrap line for X; a material line for X doesn't count.
      const line = workOrderLineOf(db, move);
      if (!line) throw refusal('İş emrinde bu malzeme yok.');
      const unit = unitOf(stock, line._key_scf_stokkart_birimleri_gercek);
      // The movement's quantity is taken to be in the line's realised unit, so it is added without
      // conversion.
      line.miktar_gercek = toDecimal(big(line.miktar_gercek).plus(big(move.miktar)));
      // Calculated from the new total instead of being added to, so both quantities stay in step.
      // With 10 on the line, a movement of 5 and a unit factor of 12, the line gets 15 and the
      // main unit 180. Completion compares serials and lots with this second figure.
      line.anamiktar_gercek = toDecimal(big(line.miktar_gercek).times(unitFactor(unit)));
    },
  },
};

/** Invents operators, stations, recipes and orders. */
import { type Db, decimal, type Row } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { unitOf } from '../documents/cards.ts';
import { personName } from '../inventedNames.ts';

/** Kinds of lines: what is made, what that takes, what is lost, and what else comes out. */
export const lineKinds = { product: '1', material: '2', scrap: '3', besides: '4' } as const;

/**
 * Each entry is a code, a space and the word stored as `ozelkod`. The order matters too: a
 * recorded movement picks its operator by the recipe's index, so recipe 0 goes to 101 and recipe 3
 * to 104.
 */
const operators =
  '101 Torna|102 Montaj|103 Paketleme|104 Paketleme|105 Baskı|106 Montaj|107 Baskı|108 Kesim|109 Kesim';
/**
 * `productionOrders` names a station by its place here, counted from 0: 0 is PK-01 and 2 is BS-01.
 * Moving an entry therefore moves work orders to another station.
 */
const stations = 'PK-01 Paketleme Hattı|PK-02 Koli Hattı|BS-01 Baskı Makinesi|KS-01 Kesim Tezgâhı';

/** Kind of line, code of the product, and how much of it one piece takes. */
type RecipePart = [kind: string, code: string, amount: number];
/**
 * Work orders refer to a recipe by its index, so a recipe put in the middle would shift the later
 * ones. Amounts are for one piece: 120 pieces of RC-001 plan 120 × 0.5 = 60 of GDA-031.
 */
const recipes: [code: string, name: string, product: string, parts: RecipePart[]][] = [
  [
    'RC-001',
    'Kahvaltı Kolisi',
    'MML-KAHVALTI',
    [
      [lineKinds.material, 'GDA-019', 1],
      [lineKinds.material, 'GDA-028', 1],
      [lineKinds.material, 'GDA-031', 0.5],
      [lineKinds.scrap, 'OZL-POSET', 0.1],
    ],
  ],
  [
    'RC-002',
    'Ofis Başlangıç Seti',
    'MML-OFIS',
    [
      [lineKinds.material, 'KRT-001', 3],
      [lineKinds.material, 'KRT-004', 5],
      [lineKinds.material, 'KRT-007', 1],
    ],
  ],
  [
    'RC-003',
    'Kahvaltı Sepeti',
    'MML-SEPET',
    [
      [lineKinds.material, 'OZL-LOT', 1],
      [lineKinds.material, 'GDA-028', 1],
      [lineKinds.besides, 'OZL-POSET', 1],
    ],
  ],
  ['RC-004', 'Baskılı Kutu', 'YMML-KUTU', [[lineKinds.material, 'KRT-010', 2]]],
];

/** Each work order has its recipe's place, quantity, state, station, and "<" if it waits for the one before. */
const productionOrders: [
  order: string,
  name: string,
  state: string,
  works: [number, number, string, number, string?][],
][] = [
  [
    'UE-001',
    'Bayram siparişi',
    '2',
    [
      [3, 240, '2', 2],
      [0, 120, '2', 0, '<'],
    ],
  ],
  ['UE-002', 'Okul açılışı', '2', [[1, 48, '2', 0]]],
  ['UE-003', 'Otel sepetleri', '2', [[2, 20, '2', 0]]],
  ['UE-004', 'Kasım stoğu', '1', [[0, 60, '1', 0]]],
  ['UE-005', 'Kurumsal setler', '1', [[1, 30, '1', 1]]],
  ['UE-006', 'Deneme baskısı', '4', [[3, 50, '4', 2]]],
];

/** Returns the product with this code, which must exist. */
const productWithCode = (db: Db, code: string): Row =>
  db.table('scf_stokkart').find(row => row.stokkartkodu === code)!;

/** Returns a line of a work order, with its quantities in the product's unit and in the main one. */
function createWorkOrderLine(db: Db, kind: string, stock: Row, planned: number, done = 0): Row {
  const unit = unitOf(stock)!;
  // Gives the amount as it stands, then the same amount times the unit's factor. With a factor of
  // 12, an amount of 5 becomes the pair 5 and 60.
  const both = (amount: number) => [decimal(amount), toDecimal(big(amount).times(unitFactor(unit)))];
  const [miktar_plan, anamiktar_plan] = both(planned);
  const [miktar_gercek, anamiktar_gercek] = both(done);
  // The planned, actual and partial quantities share one unit, so their numbers can be compared
  // directly. The generated columns run from `ozelalan1_plan` to `ozelalan5_gercek` and start
  // empty.
  return {
    kalemturu: kind,
    stokturu: stock.stokkartturu,
    _key_scf_stokkart: stock._key,
    _key_scf_stokkart_birimleri_plan: unit._key,
    _key_scf_stokkart_birimleri_gercek: unit._key,
    _key_scf_stokkart_birimleri_kismi: unit._key,
    miktar_plan,
    anamiktar_plan,
    miktar_gercek,
    anamiktar_gercek,
    miktar_kismi: decimal(0),
    ...Object.fromEntries(
      [1, 2, 3, 4, 5].flatMap(n => ['plan', 'kismi', 'gercek'].map(one => [`ozelalan${n}_${one}`, ''])),
    ),
    aciklama: '',
    _key_sis_depo: db.table('sis_depo')[0]!._key,
    _key_muh_masrafmerkezi: 0,
    _key_scf_serilot: 0,
    _key_scf_siparis_kalemi: 0,
    lotno: '',
    loten: '',
    lotturu: '',
    siparis_kalem_stok_guncelle: 'H',
    siparis_kalem_lot_guncelle: 'H',
  };
}

/** Stores operators, stations, recipes, production orders and what was recorded on them. */
export function seedProduction(db: Db) {
  // The first user counts as the one who entered these records, so users must be stored before
  // this runs.
  const user = db.table('sis_kullanici')[0]!;
  const by = { _user: user._key, kullaniciadi: user.kullaniciadi };
  // `i % 3` is 0 for 101, 104 and 107, which gives them the evening hours. The others work from
  // 08:00.
  for (const [i, text] of operators.split('|').entries()) {
    const [operatorkodu, ozelkod] = text.split(' ');
    db.add('ure_operator', {
      operatorkodu,
      adi: personName(i + 4),
      ozelkod,
      calismasaati: i % 3 ? '08:00-17:00' : '16:00-24:00',
      durum: operatorkodu === '109' ? 'P' : 'A',
      ...by,
    });
  }
  // The stored records are kept in the order of the text, because the work orders below take their
  // station's key by index.
  const places = stations.split('|').map(text =>
    db.add('ure_is_istasyonu', {
      istasyonkodu: text.split(' ')[0],
      aciklama: text.replace(/^\S+ /, ''),
      rotakodu: 'R1',
      rotaaciklama: 'Ana hat',
      firmaadi: 'Yelduran Grup',
      durum: 'A',
      ...by,
    }),
  );
  // The container's weight is subtracted on the scale.
  const container = productWithCode(db, 'OZL-POSET');
  // This and the next changes are made on product cards that are already stored, so the products
  // must exist before production is seeded.
  container.dara = 'E';
  container.m_birimler[0].netagirlik = decimal(2);
  // A box's quantity is its length times its width, in metres.
  productWithCode(db, 'YMML-KUTU').ozelalanf = 'A1 * A2';

  // A recipe describes one piece, so `miktar` is 1 and each part's formula multiplies the quantity
  // made, M, by the same number that the part's `miktar` holds. For the box that is "M * 2".
  for (const [recetekodu, aciklama, product, parts] of recipes)
    db.add('ure_recete', {
      recetekodu,
      aciklama,
      _key_scf_stokkart: productWithCode(db, product)._key,
      miktar: decimal(1),
      rotakodu: 'R1',
      rotaaciklama: 'Ana hat',
      firmaadi: 'Yelduran Grup',
      durum: 'A',
      ...by,
      m_kalemler: parts.map(([kalemturu, code, many]) => ({
        kalemturu,
        karsilama: 'S',
        _key_scf_stokkart: productWithCode(db, code)._key,
        _key_scf_stokkart_birimleri: productWithCode(db, code).m_birimler[0]._key,
        miktar: decimal(many),
        formul: `M * ${many}`,
      })),
    });

  // Production order i takes account i + 2, so the six orders need at least eight accounts.
  const accounts = db.table('scf_carikart');
  // Lives outside both loops so that a work order marked "<" can point to the one stored just
  // before it. The first work order of all can't carry that mark, as there is nothing to point to
  // yet.
  let last: Row | undefined;
  for (const [i, [uretimemrikodu, aciklama, durum, works]] of productionOrders.entries()) {
    // A production order and its work orders share the same planned span. UE-001 has i = 0 and
    // runs from day -1 to day 1, and UE-004 from day 2 to day 4.
    const when = (days: number) => ({
      baslangictarihi_plan: db.day(days),
      baslangicsaati_plan: '08:30:00',
      bitistarihi_plan: db.day(days + 2),
      bitissaati_plan: '17:00:00',
    });
    // Only sales orders with lines qualify, because the production order links to the first line's
    // key. If there are fewer of them than production orders, the slice below is empty and the
    // order simply has no sales link.
    const sales = db.table('scf_siparis').filter(row => row.turu === '1' && row.m_kalemler.length);
    const order = db.add('ure_uretim_emri', {
      uretimemrikodu,
      aciklama,
      durum,
      _key_scf_carikart: accounts[i + 2]!._key,
      _key_prj_proje: 0,
      ...when(i - 1),
      ...by,
      m_satislar: sales.slice(i, i + 1).map(row => ({ _key_kalem: row.m_kalemler[0]._key, kalemturu: '1' })),
    });
    for (const [recipe, many, state, station, waits] of works) {
      const [, name, product, parts] = recipes[recipe]!;
      // Work in state 2 is half done, rounded down to whole pieces: 48 planned gives 24 done. In
      // the other states nothing is done yet, which also means no operator movement.
      const done = state === '2' ? Math.floor(many / 2) : 0;
      // The number comes from the table's length, so it runs on across production orders: UE-001
      // takes IE-001 and IE-002, and UE-002 goes on with IE-003, if the table was empty. The
      // product's line comes first, then the parts. For 240 boxes with 120 done, KRT-010 has 480
      // planned and 240 used, while scrap and by-products keep an actual quantity of 0.
      last = db.add('ure_is_emri', {
        isemrikodu: `IE-${String(db.table('ure_is_emri').length + 1).padStart(3, '0')}`,
        aciklama: `${name} (${aciklama})`,
        durum: state,
        turu: '2',
        _key_ure_uretim_emri: order._key,
        _key_ure_is_istasyonu: places[station]!._key,
        _key_ure_is_emri_bagimli: waits ? last!._key : 0,
        ...when(i - 1),
        baslangictarihi_gercek: state === '2' ? db.day(i - 1) : null,
        baslangicsaati_gercek: state === '2' ? '08:40:00' : null,
        bitistarihi_gercek: null,
        bitissaati_gercek: null,
        teslimattarihi: db.day(i + 3),
        ...by,
        m_kalemler: [
          createWorkOrderLine(db, lineKinds.product, productWithCode(db, product), many, done),
          ...parts.map(([kind, code, each]) =>
            createWorkOrderLine(
              db,
              kind,
              productWithCode(db, code),
              many * each,
              kind === lineKinds.material ? done * each : 0,
            ),
          ),
        ],
      });
      // The movement reports the same quantity as the product line's actual one, so the two agree.
      // It needs the operators stored above, and `last` is still the work order just added.
      if (done)
        db.add('ure_is_emri_operator_hareket', {
          hareketkodu: `OH${String(db.table('ure_is_emri_operator_hareket').length + 1).padStart(6, '0')}`,
          _key_ure_is_emri: last._key,
          _key_ure_operator: db.table('ure_operator')[recipe]!._key,
          _key_ure_is_emri_operator_hareket_bagimli: 0,
          _key_scf_stokkart_fire: 0,
          _key_scf_stokkart_yan: 0,
          _key_scf_stokkart_sarf: 0,
          turu: '1',
          durum: '1',
          miktar: decimal(done),
          tarih: db.day(-1),
          saat: '11:20:00',
          baslangictarihi: db.day(-1),
          baslangicsaati: '08:40:00',
          aciklama: '',
          vardiya: '1',
          ...by,
        });
    }
  }
}

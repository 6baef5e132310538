/** A restaurant of three halls beside the hotel. Hotel guests can have their dinner charged to their room. */
import { type Area, type Db, decimal, type Row } from '../core.ts';
import { seedDeliveries } from './deliveries.ts';
import { addOrder, createDishLine, openOrders, toMoney, updateTotal } from './orderLines.ts';
import { seedRestaurant } from './seedRestaurant.ts';
import { linesForReply, orderMethods } from './tableOrders.ts';

/** Stores orders for three tables. */
function seedOrders(db: Db) {
  // Finds a dish card by its exact name. The name has to exist, since the result is used without a
  // check.
  const dish = (name: string) => db.table('scf_stokkart').find(card => card.aciklama === name)!;
  const [waiter] = db.table('rst_garson') as [Row];
  const hall = db.table('rst_salon')[0]!;
  // Restricted to the first hall, so that the numbers below count within it. Number 3 means
  // `tables[2]`, the third table in stored order, whatever its `masano` says.
  const tables = db.table('rst_masa').filter(table => table._key_rst_salon === hall._key);
  // Each entry holds the table's place in the hall, the number of guests, the dishes joined with
  // "|", and extra columns for the order. The third entry links a customer account and needs at
  // least three rows in `scf_carikart`.
  for (const [masa, kisisayisi, names, more] of [
    [3, 2, 'Mercimek Çorbası|Adana Kebap|Ayran', {}],
    [7, 4, 'Karışık Izgara|Çoban Salata|Kola|Künefe', { masanotu: 'Pencere kenarı istediler.' }],
    [12, 2, 'Kuzu Şiş|Şalgam', { _key_scf_carikart: db.table('scf_carikart')[2]!._key }],
  ] as [number, number, string, Row][]) {
    // `addOrder` fills in `durum` "A" and `siparisturu` "M", so these tables count as occupied.
    // `more` comes last and can override the columns before it.
    const order = addOrder(db, {
      _key_rst_masa: tables[masa - 1]!._key,
      _key_rst_salon: hall._key,
      _key_rst_garson: waiter._key,
      kisisayisi,
      ...more,
    });
    // Quantity, guest and course follow from the place in the list. The four dishes of the second
    // entry, with 4 guests, get the quantities 1, 2, 2, 2, the guests 1, 2, 3, 4 and `mars` 0, 1,
    // 2, 2. With 2 guests, the third dish goes to guest 1 again.
    order.m_kalemler = names.split('|').map((name, i) => {
      const card = dish(name);
      // The price and its currency have to come from the same number, here 1, or the amount would
      // be read in the wrong currency.
      const { fiyat1: birimfiyati, _key_sis_doviz1: _key_sis_doviz } = card.m_birimler[0];
      return createDishLine(db, card, {
        _user: db.table('sis_kullanici')[0]!._key,
        birimfiyati,
        _key_sis_doviz,
        _key_rst_garson: waiter._key,
        miktar: decimal(i ? 2 : 1),
        kisino: String(1 + (i % kisisayisi)),
        mars: String(Math.min(i, 2)),
      });
    });
    // Has to follow the lines, because the total is summed from them.
    updateTotal(order);
  }
}

/**
 * Creates the function that returns the restaurant's payments as bookings. `reference`: their link to the cash box or
 * account.
 */
const paymentBookings = (reference: string) => (db: Db) =>
  db
    .table('rst_tahsilat')
    .filter(row => row[reference])
    .map(row => ({
      ...row,
      tip: 'RESTORAN',
      turu: 'Restoran Tahsilatı',
      turuack: 'Restoran Tahsilatı',
      aciklama: `Restoran ${row.fisno}`,
      borc: row.tutar,
      alacak: decimal(0),
      dovizborc: toMoney(Number(row.tutar) / Number(row.dovizkuru || 1)),
      dovizalacak: decimal(0),
    }));

/** Returns these parameters of the restaurant with the value "E", yes. */
const yesParameters = (names: string) =>
  Object.fromEntries(names.split(' ').map(name => [`rst.restoran.${name}`, 'E']));

/**
 * Connects the restaurant to the server: its tables, seeding, methods, lists and parameters. Under
 * `ledgers`, a payment shows up in the cash box bookings if it has a cash box link, and in the
 * account bookings if it has an account link. The functions in `joinedColumns` recognise their
 * rows by the columns present and return undefined for the others.
 */
export const area: Area = {
  dependsOn: ['documents', 'hotel', 'sales'],
  lists: {
    rst1000kuryeislem: 'rst_siparis',
    rst1000masaislem: 'rst_masa_siparis',
    rst1010: 'rst_siparis',
    rst1100: 'rst_salon',
    rst1200: 'rst_garson',
    rst1300: 'rst_menugrubu',
    rst1700: 'rst_odenmez',
  },
  rights: `
    rst rst1000:01-07,09,11-12,14,17-19,21-22,30 rst1010* rst1100* rst1200* rst1300* rst1700* rst1910*
      rst1920*
  `,
  tables: [
    'rst_yemeksepeti_parametreleri',
    'rst_getiryemek_parametreleri',
    'rst_tahsilat',
    'rst_siparis',
    'rst_kampanya',
  ],
  // The order of the three calls matters. Both later steps read waiters, and the table orders also
  // need halls and tables, so `seedRestaurant` goes first. `addOrder` numbers an order by the
  // length of the table plus one, so the table orders get lower numbers than the deliveries.
  seed(db) {
    seedRestaurant(db);
    seedOrders(db);
    seedDeliveries(db);
  },
  ledgers: {
    kasa: paymentBookings('_key_scf_kasakart'),
    cari: paymentBookings('_key_scf_carikart'),
  },
  methods: orderMethods,
  computedLists: {
    // Built from the orders on each request, so there is no second copy of the lines to keep in
    // step. `openOrders` includes orders without a table, such as open deliveries.
    rst_masa_siparis_listele: (_, { db }) => openOrders(db).flatMap(order => linesForReply(db, order)),
    // Both keys are compared as text, so a key sent as a string still matches one stored as a
    // bigint.
    rst_stok_restoran_kampanyasi_listele: ({ params }, { db }) =>
      db
        .table('rst_kampanya')
        .filter(row => String(row._key_scf_stokkart) === String(params?._key_scf_stokkart)),
  },
  joinedColumns: {
    salonadi: ['_key_rst_salon.salonadi'],
    masano: ['_key_rst_masa.masano'],
    turu: [row => ('sonyazdirilanmars' in row ? row.siparisturu : undefined)],
    songarsonadi: ['_key_rst_garson.adisoyadi'],
    kullaniciadi: [
      (row, db) =>
        'masasayisi' in row || 'anamenu' in row || ('adisoyadi' in row && 'kodu' in row && '_user' in row)
          ? (db.find(row._user)?.kullaniciadi ?? '')
          : undefined,
    ],
  },
  parameters: {
    ...yesParameters('cesnigoster porsiyongoster zamanlamagoster satiriptalnedeni masaiptalnedeni'),
    ...yesParameters('masabilgidetaylarigoster bahsisgirilebilsin tahsilatekraninakitbutonu'),
    'rst.restoran.05porsiyon': '0.5',
    'rst.restoran.10porsiyon': '1',
    'rst.restoran.15porsiyon': '1.5',
    'rst.restoran.20porsiyon': '2',
    'rst.restoran.05porsiyonlabel': 'Yarım',
    'rst.restoran.10porsiyonlabel': 'Tam',
    'rst.restoran.15porsiyonlabel': 'Bir buçuk',
    'rst.restoran.20porsiyonlabel': 'Duble',
    'rst.restoran.masafiyattipi': 'yok',
    'rst.restoran.selfservisfiyattipi': 'yok',
    'rst.restoran.masabilgisicarisecimsekli': 'unvan',
    'rst.restoran.masabilgisiodenmezsecimsekli': 'adisoyadi',
    'rst.restoran.resturanfaturalamasekli': '-',
    'rst.doviz.restoran': 0,
    'rst.mobil.selfurunara': '-',
    'rst.mobil.urunkutusuyukseklik': 56,
    'rst.mobil.urunkutusufontboyu': 15,
    'rst.mobil.menukutusuyukseklik': 52,
    'rst.mobil.menukutusufontboyu': 15,
  },
  columnTitles: `
    salonadi          Salon
    masano            Masa
    masasayisi        Masa Sayısı       numeric:0
    ustgrup           Üst Grup
    anamenu           Ana Menü          E=Evet|H=Hayır
    adisoyadi         Adı Soyadı
    nakitodenen       Nakit Ödenen
    tumsiparistutari  Toplam Tutar
    siparisturu       Sipariş Türü      M=Masa|S=Self Servis|O=Ödenmez|P=Paket
    rst_siparis.durum Durumu            A=Açık|P=Ödendi|K=Kapalı|İ=İptal
  `,
  lookups: `
    rst_salon      Salon           kodu salonadi
    rst_garson     Garson          kodu adisoyadi
    rst_odenmez    Ödenmez Kartı   kodu adisoyadi
    rst_menugrubu  Menü Başlığı    kodu aciklama
  `,
};

/** Orders that couriers deliver. Some come from two delivery platforms. */
import {
  type CallContext,
  type Db,
  decimal,
  failure,
  type Method,
  type Reply,
  type Row,
  refusal,
} from '../core.ts';
import { itemInTurn, personName } from '../inventedNames.ts';
import { keyOf } from '../json.ts';
import { addOrder, createDishLine, updateTotal } from './orderLines.ts';

/** Returns the delivery platform that an order came from. Undefined if the restaurant took the order itself. */
const platformOf = (order: Row) =>
  order.yemeksepetimi === 'E' ? 'yemeksepeti' : order.getiryemekmi === 'E' ? 'getiryemek' : undefined;

/**
 * The names of one bag are joined with "|" and have to equal the `aciklama` of a card in
 * `scf_stokkart` letter for letter. The seeding looks them up without a check, so a misspelt name
 * stops it with a type error.
 */
const BAGS = [
  'Adana Kebap|Ayran',
  'Lahmacun|Şalgam',
  'Kuşbaşılı Pide|Kola',
  'Tavuk Kanat|Çoban Salata|Ayran',
];
const STREETS = [
  'Zeytin Sok. No: 4/7',
  'Kordon Cad. No: 112',
  'Defne Sok. No: 19/2',
  'Liman Cad. No: 58 Kat: 3',
];
/**
 * A state that brings its own `beklenenodemesekli`, as `paid` does, replaces the method picked
 * from here.
 */
const paymentMethods = ['Nakit', 'Kredi Kartı', 'Yemek Kartı'];

/** Stores 18 deliveries: 12 wait for a courier, the others are under way, delivered or cancelled. */
export function seedDeliveries(db: Db): void {
  // Needs at least two waiters in the table, because the cast hides a missing one. `assignCourier`
  // accepts a waiter as courier if `kurye` is "t", which these two get here.
  const [me, other] = db.table('rst_garson') as [Row, Row];
  me.kurye = 't';
  other.kurye = 't';
  const branch = db.table('sis_sube')[0]!;
  const mine = { _key_rst_garson: me._key };
  const yemeksepeti = { yemeksepetimi: 'E', yemeksepetisiparisno: 'YS-73021' };
  const getir = { getiryemekmi: 'E', getiryemeksiparisno: 'GY-5519' };
  // `durum` "P" takes these orders out of `openOrders`, which looks for "A".
  const paid = { durum: 'P', paketsiparisodemesialindi: 'E', beklenenodemesekli: 'Online Ödendi' };
  // The first 12 states name no courier, so `addOrder` leaves their `_key_rst_garson` at 0n. Of
  // the last 6, four are with a courier, one is closed and one cancelled. Later spreads win: the
  // eleventh state takes over `yemeksepeti` but replaces its number with YS-73022.
  const states: Row[] = [
    ...Array.from({ length: 9 }, () => ({})),
    { ...yemeksepeti },
    { ...yemeksepeti, ...paid, yemeksepetisiparisno: 'YS-73022', kuryedurum: 'B' },
    { ...getir, ...paid, kuryedurum: 'B' },
    mine,
    { ...mine, ...yemeksepeti, ...paid, yemeksepetisiparisno: 'YS-73007', kuryedurum: 'Y' },
    { ...mine, ...getir, getiryemeksiparisno: 'GY-5502', kuryedurum: 'Y' },
    { _key_rst_garson: other._key },
    { ...mine, durum: 'K', paketsiparisodemesialindi: 'E' },
    { ...mine, durum: 'İ' },
  ];
  for (const [i, state] of states.entries()) {
    // `state` is spread last so that it can override the defaults above it. Those defaults give
    // each delivery the same columns, even if it came from no platform.
    const order = addOrder(db, {
      siparisturu: 'P',
      _key_sis_sube: branch._key,
      kuryedurum: '',
      yscevap: '',
      gycevap: '',
      yemeksepetimi: 'H',
      yemeksepetisiparisno: '',
      getiryemekmi: 'H',
      getiryemeksiparisno: '',
      paketsiparisodemesialindi: 'H',
      pkadsoyad: personName(i + 40),
      pkadres1: itemInTurn(STREETS, i),
      pkadres2: i % 3 ? '' : 'Zili çalmayın, bebek uyuyor.',
      pkceptelno: `0500 000 08 ${String(i + 10)}`,
      beklenenodemesekli: itemInTurn(paymentMethods, i),
      ...state,
    });
    // The lines are made after the order because they depend on its final `durum`.
    order.m_kalemler = itemInTurn(BAGS, i)
      .split('|')
      .map((name, place) => {
        const card = db.table('scf_stokkart').find(one => one.aciklama === name)!;
        const { fiyat1: birimfiyati } = card.m_birimler[0];
        // Orders that aren't open get paid lines, the cancelled one included, so `unpaidLines`
        // finds nothing in them.
        const odemealindi = order.durum === 'A' ? 'H' : 'E';
        // The first dish of a bag varies from 1 to 3 pieces and the others stay at 1. For i = 5
        // the first line gets 1 + 5 % 3 = 3.
        return createDishLine(db, card, {
          birimfiyati,
          odemealindi,
          miktar: decimal(place ? 1 : 1 + (i % 3)),
        });
      });
    // `addOrder` stored a total of 0, so it has to be computed once the lines are in place.
    updateTotal(order);
  }
  const place = { _key_sis_sube: branch._key };
  // The login check in `rst_yemeksepeti_durum_guncelle` compares requests with the first row of
  // this table.
  db.add('rst_yemeksepeti_parametreleri', {
    ...place,
    ys_kullaniciad: 'yelduran-merkez',
    ys_kullanicisifre: 'kapi-zili-41',
  });
  // `checkGetirPasswords` reads both columns by these names, so they have to be renamed in both
  // places.
  db.add('rst_getiryemek_parametreleri', {
    ...place,
    gy_appsecretkey: 'uygulama-97',
    gy_restoransecretkey: 'restoran-18',
  });
}

/** Returns the delivery with this key. Throws a refusal if there is none. */
const requireDelivery = (db: Db, key: unknown): Row => {
  // The lookup goes by key alone and names no table, so the next line has to make sure that the
  // row is a delivery.
  const order = db.find(keyOf(key));
  if (order?.siparisturu !== 'P') throw refusal('Paket sipariş bulunamadı.');
  return order;
};

/** Gives one or several orders to a courier. If one of them already has one, it refuses and changes nothing. */
export function assignCourier({ kayitlar, _key_rst_garson }: Row, { db }: CallContext): Reply {
  // Several orders arrive as an array of arrays with the key in first place, a single one as an
  // object with `_key`.
  const keys = Array.isArray(kayitlar) ? kayitlar.map(([key]) => key) : [kayitlar._key];
  const courier = db.find(keyOf(_key_rst_garson));
  if (courier?.kurye !== 't') throw refusal('Kurye bulunamadı.');
  // All orders are found and checked before the first one is changed. A bad key or a taken order
  // at the end of the list therefore leaves the earlier ones as they were.
  const orders = keys.map(key => requireDelivery(db, key));
  for (const order of orders)
    if (order._key_rst_garson) throw refusal(`${order.fisno} numaralı siparişe kurye atanmış.`);
  for (const order of orders) {
    order._key_rst_garson = courier._key;
    // An order that the restaurant took itself keeps its `kuryedurum`, while a platform order goes
    // to "Y" at once.
    if (platformOf(order)) order.kuryedurum = 'Y';
  }
  return { msg: 'Kurye atandı.' };
}

/** Stores how far a delivery is. */
export function changeCourierState({ _key, kuryedurum }: Row, { db }: CallContext): Reply {
  // `requireDelivery` returns the stored row itself, not a copy, so this assignment changes the
  // table.
  requireDelivery(db, _key).kuryedurum = kuryedurum;
  return { msg: 'Durum değiştirildi.' };
}

/** Cancels a delivery. It refuses those that are closed or cancelled. */
export function cancelDelivery(params: Row, { db }: CallContext): Reply {
  const order = requireDelivery(db, params._key);
  // "A" and "P" pass, so a delivery that is paid but not yet closed can still be cancelled here.
  if (order.durum === 'K' || order.durum === 'İ') throw refusal('Sipariş daha önce kapatılmış.');
  // `kuryedurum` follows the cancellation for platform orders and is emptied for the restaurant's
  // own.
  Object.assign(order, { durum: 'İ', kuryedurum: platformOf(order) ? 'İ' : '' });
  return { msg: `${order.fisno} numaralı sipariş iptal edildi.` };
}

/** Throws a failure if the platform's passwords in the request aren't those of the branch. */
function checkGetirPasswords(db: Db, sent: Row): void {
  const account = db.table('rst_getiryemek_parametreleri')[0]!;
  for (const name of ['gy_appsecretkey', 'gy_restoransecretkey'])
    if (sent[name] !== account[name]) throw failure('GetirYemek girişi reddetti.');
}

/** Methods of the two delivery platforms, and of the print queue. */
export const deliveryMethods: Record<string, Method> = {
  // Plays the platform's side: it checks the login, then the order and its platform number, and
  // answers. It stores nothing in the order.
  rst_yemeksepeti_durum_guncelle({ kart }, { db }) {
    const account = db.table('rst_yemeksepeti_parametreleri')[0]!;
    if (kart.username !== account.ys_kullaniciad || kart.password !== account.ys_kullanicisifre)
      throw failure('Yemeksepeti girişi reddetti.');
    const order = requireDelivery(db, kart._key);
    if (order.yemeksepetisiparisno !== kart.orderId) throw failure('Yemeksepeti siparişi tanımıyor.');
    return { msg: 'Yemeksepeti siparişi güncelledi.' };
  },
  // The state "siparisiptal" needs an `iptalNedenId` and then runs `cancelDelivery`, which reads
  // `_key` from the same `kart` and can still refuse. Other states change nothing in the order.
  rst_getiryemek_durum_guncelle({ kart }, ctx) {
    const order = requireDelivery(ctx.db, kart._key);
    if (order.getiryemeksiparisno !== kart.foodOrderId) throw failure('GetirYemek siparişi tanımıyor.');
    if (kart.state !== 'siparisiptal') checkGetirPasswords(ctx.db, kart);
    else if (!kart.iptalNedenId) throw failure('GetirYemek bir iptal nedeni istiyor.');
    else cancelDelivery(kart, ctx);
    return { msg: 'GetirYemek siparişi güncelledi.' };
  },
  /** Answers why an order can be cancelled. Orders that were paid on the platform can't be. */
  rst_getiryemek_iptalnedeni_listele({ params }, { db }) {
    checkGetirPasswords(db, params);
    const order = db.table('rst_siparis').find(one => one.getiryemeksiparisno === params.foodOrderId);
    // An unknown number gets the same answer as an order that isn't open. The caller has to tell
    // the two shapes of `result` apart: an object with `code` here, an array of reasons below.
    if (order?.durum !== 'A') return { result: { code: 12, message: 'Sipariş iptal edilemez.' } };
    return {
      result: [
        { id: 'a1', message: 'Müşteriye ulaşılamadı' },
        { id: 'a2', message: 'Adres dağıtım bölgesi dışında' },
      ],
    };
  },
  sis_yazdirma_kuyrugu_elemani_ekle({ kart }, { db }) {
    // The printer client is found by its key, and its `kullaniciadi` goes into the answer. No row
    // is added for the print job.
    const client = db.find(keyOf(kart.comingprm?.printerClient));
    if (!client) throw refusal('Yazıcı istemcisi bulunamadı.');
    return { msg: `Fiş yazdırma kuyruğuna eklendi: ${client.kullaniciadi}` };
  },
};

/** Orders and their lines as the tables store them: finding, adding, computing and closing them. */
import { type CallContext, type Db, decimal, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';

/** Returns an amount rounded to two decimals, as the server writes it. */
export const toMoney = (value: number) => decimal((Math.round(value * 100 + 1e-6) / 100).toFixed(2));
export const sumAmounts = (lines: Row[]) => lines.reduce((total, line) => total + Number(line.tutari), 0);
/** Numbers of the guests at a table, 1 to 10. */
export const PERSONS = Array.from({ length: 10 }, (_, i) => i + 1);

/** Returns the lines that nobody has paid yet: those of one guest, or (0) of the whole table. */
export const unpaidLines = (order: Row, person = 0): Row[] =>
  order.m_kalemler.filter(
    (line: Row) => line.odemealindi === 'H' && (!person || Number(line.kisino) === person),
  );
/** Returns what is still to be paid, by one guest or (0) by the whole table. */
export const owedAmount = (order: Row, person = 0) => sumAmounts(unpaidLines(order, person));

/** Returns all open orders, those without a table included. */
export const openOrders = (db: Db): Row[] => db.table('rst_siparis').filter(order => order.durum === 'A');
/** Returns the open order of a table. Undefined if the table is free. */
export const findOpenOrder = (db: Db, table: unknown): Row | undefined =>
  openOrders(db).find(order => order._key_rst_masa && order._key_rst_masa === keyOf(table));
/** Throws a refusal if there is no order, or if it is no longer open. */
export function requireOpenOrder(order: Row | undefined): Row {
  if (order?.durum !== 'A') throw refusal('Masada açık sipariş yok.');
  return order;
}

/** Returns a new line with a key. The caller puts it into an order. */
export const createLine = (db: Db, values: Row): Row =>
  db.indexRow({
    _key: 0n,
    kalemturu: 'S',
    stokadi: '',
    miktar: decimal(1),
    birimfiyati: decimal(0),
    indirimorani: decimal(0),
    porsiyon: decimal(1),
    dovizkuru: decimal(1),
    _key_sis_doviz: db.lira,
    _key_scf_stokkart: 0n,
    _key_rst_siparisnotu: [],
    __cikarilacakurunler: [],
    digersiparisnotlari: '',
    _key_rst_siparis_kalemi_bagli: 0n,
    kisino: '1',
    mars: '0',
    siparisgeliszamani: 'N',
    onodemebilgi: '',
    odemealindi: 'H',
    ...values,
  });

/** Sets a line's amount from quantity, portion, price, VAT and discount, and returns the line. */
export function computeAmount(one: Row): Row {
  const taxed = Number(one.birimfiyati) * (one.kdvdurumu === 'H' ? 1 + Number(one.kdv) / 100 : 1);
  const base = Number(toMoney(taxed * Number(one.miktar) * Number(one.porsiyon) * Number(one.dovizkuru)));
  one.tutari = toMoney(base - Number(toMoney((base * Number(one.indirimorani)) / 100)));
  return one;
}

/** Returns a new line for a dish, with all its prices, because another one can be chosen later. */
export const createDishLine = (db: Db, card: Row, values: Row): Row =>
  computeAmount(
    createLine(db, {
      ...Object.fromEntries(
        PERSONS.flatMap(n => [`fiyat${n}`, `kdvdurumu${n}`].map(name => [name, card.m_birimler[0][name]])),
      ),
      kdv: card.kdvsatis,
      kdvdurumu: card.m_birimler[0].kdvdurumu1,
      ...values,
      _key: 0n,
      _key_scf_stokkart: card._key,
      stokadi: card.aciklama,
    }),
  );

const NUMBERS = ['miktar', 'birimfiyati', 'indirimorani', 'porsiyon', 'dovizkuru'];

/** Returns new lines for the dishes that a request orders. Throws a refusal if there are none, or if one is unknown. */
export function createOrderedLines({ db, user }: CallContext, kart: Row): Row[] {
  const lines: Row[] = kart.__siparisler ?? [];
  if (!lines.length) throw refusal('Siparişte ürün yok.');
  return lines.map(({ kalemid, stokaciklamasi, ...sent }) => {
    const card = db.find(sent._key_scf_stokkart);
    if (!card) throw refusal('Siparişteki ürün bulunamadı.');
    return createDishLine(db, card, {
      ...sent,
      _user: user._key,
      _key_sis_doviz: keyOf(sent._key_sis_doviz) || db.lira,
      _key_rst_garson: keyOf(sent._key_rst_garson),
      ...Object.fromEntries(NUMBERS.map(name => [name, decimal(sent[name])])),
    });
  });
}

/** Stores a new open order without lines and returns it. */
export function addOrder(db: Db, values: Row): Row {
  const number = db.table('rst_siparis').length + 1;
  return db.add('rst_siparis', {
    fisno: `RST${String(number).padStart(6, '0')}`,
    tarih: db.day(),
    saat: timeOf(db.now()),
    sonsiparissaati: timeOf(db.now()),
    sonsiparistarihi: db.day(),
    _date: `${db.day()} ${timeOf(db.now())}`,
    siparisturu: 'M',
    durum: 'A',
    _key_rst_salon: 0n,
    _key_rst_masa: 0n,
    _key_rst_garson: 0n,
    _key_scf_carikart: 0n,
    _key_ote_poskarti: 0n,
    _key_rst_odenmez: 0n,
    kisisayisi: 1,
    masanotu: '',
    sonyazdirilanmars: '-1',
    nakitodenen: decimal(0),
    tumsiparistutari: decimal(0),
    hesap: [],
    m_kalemler: [],
    ...values,
  });
}

/** Sets an order's total from its lines, paid or not. Advance payments don't lower it. */
export function updateTotal(order: Row): void {
  order.tumsiparistutari = toMoney(sumAmounts(order.m_kalemler.filter((one: Row) => one.kalemturu !== 'O')));
}

/** Returns an unpaid line and its order. Throws a refusal if it isn't in these orders any more. */
export function requireUnpaidLine(orders: Row[], key: unknown): { order: Row; own: Row } {
  for (const order of orders) {
    const own = unpaidLines(order).find(one => one._key === keyOf(key));
    if (own) return { order, own };
  }
  throw refusal('Satır bulunamadı, masa bu arada değişmiş.');
}

/** Closes an order if no unpaid line is left. */
export function closeIfPaid(order: Row): void {
  if (!unpaidLines(order).length) order.durum = 'K';
}

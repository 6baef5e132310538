/** Methods for tables and their orders: ordering, moving, discounts, bills and cancelling. */
import {
  type CallContext,
  type Db,
  decimal,
  type Method,
  type Reply,
  type Row,
  refusal,
  timeOf,
} from '../core.ts';
import { keyOf } from '../json.ts';
import { assignCourier, cancelDelivery, changeCourierState, deliveryMethods } from './deliveries.ts';
import {
  addOrder,
  closeIfPaid,
  computeAmount,
  createLine,
  createOrderedLines,
  findOpenOrder,
  openOrders,
  owedAmount,
  PERSONS,
  requireOpenOrder,
  requireUnpaidLine,
  sumAmounts,
  toMoney,
  unpaidLines,
  updateTotal,
} from './orderLines.ts';
import { paymentMethods } from './payments.ts';

/** Returns for each guest whether he has asked for his bill: "E", "H", or "" if he has nothing to pay. */
function billColumns(order: Row): Row {
  return Object.fromEntries(
    PERSONS.map(person => {
      const has = unpaidLines(order, person).length;
      // The empty text differs from "H" on purpose: "H" means there are unpaid lines but no
      // request for the bill. A request left over for a guest without unpaid lines therefore
      // doesn't show.
      return [`hesapalindi${person}`, has ? (order.hesap.includes(person) ? 'E' : 'H') : ''];
    }),
  );
}

/**
 * Both amounts are worked out from the lines on each call instead of being read from the order.
 * Advance lines are stored with negative amounts, see payOrder.
 */
const orderTotals = (order: Row) => ({
  siparistutari: toMoney(owedAmount(order)),
  onodemetutari: toMoney(sumAmounts(unpaidLines(order).filter(line => line.kalemturu === 'O'))),
});

/** Returns an open order as the table board gets it, without its lines. */
function orderForReply(db: Db, order: Row): Row {
  const account = db.find(order._key_scf_carikart);
  // The room number is reached in three steps: from the order's card to the reservation, and from
  // there to the room. If a step finds nothing, odano ends up as an empty text.
  const stay = db.find(db.find(order._key_ote_poskarti)?._key_ote_rezervasyonkarti);
  // Takes the lines and the list of bill requests out of the answer; the requests return as one
  // column per guest. The computed totals are spread after the head, so they replace stored values
  // of the same name.
  const { m_kalemler, hesap, ...head } = order;
  return {
    ...head,
    ...orderTotals(order),
    ...billColumns(order),
    masano: db.find(order._key_rst_masa)?.masano ?? '',
    carikartkodu: account?.carikartkodu ?? '',
    cariunvan: account?.unvan ?? '',
    odenmezadsoyad: db.find(order._key_rst_odenmez)?.adisoyadi ?? '',
    odano: db.find(stay?._key_ote_oda)?.odano ?? '',
  };
}

/** Returns an order's unpaid lines as the app gets them. */
export const linesForReply = (db: Db, order: Row): Row[] =>
  unpaidLines(order).map(line => ({
    ...line,
    _key_rst_siparis: order._key,
    _key_rst_masa: order._key_rst_masa,
    durum: order.durum,
    hesapalindi: order.hesap.includes(Number(line.kisino)) ? 'E' : 'H',
    dovizadi: db.find(line._key_sis_doviz)?.adi ?? 'TL',
  }));

/** Adds lines to an order and answers that the kitchen has them. */
function addLines(order: Row, lines: Row[], ctx: CallContext): Reply {
  // The lines must be in the order before updateTotal runs. The cover charge also passes through
  // here, so it changes the time of the last order too.
  order.m_kalemler.push(...lines);
  order.sonsiparissaati = timeOf(ctx.now());
  updateTotal(order);
  return { key: order._key, result: { _key: order._key }, msg: 'Sipariş mutfağa iletildi.' };
}

/** Adds the cover charge to a table's order: for each guest, as a percentage of the dishes, or as one amount. */
function addCoverCharge(params: Row, ctx: CallContext): Reply {
  const order = requireOpenOrder(findOpenOrder(ctx.db, params._key_rst_masa));
  const each = Number(params.kuvermiktari);
  // Counts only unpaid lines of kind S, so an earlier cover charge, a discount or an advance
  // doesn't change the percentage's base.
  const dishes = sumAmounts(unpaidLines(order).filter(one => one.kalemturu === 'S'));
  // With 20 per guest and 4 guests, K gives 80. With 10 and dishes worth 500, Y gives 500 * 10 /
  // 100 = 50. Any other kind takes the number as the whole amount.
  const amount =
    params.kuvercinsi === 'K'
      ? each * Number(params.kisisayisi)
      : params.kuvercinsi === 'Y'
        ? (dishes * each) / 100
        : each;
  const values = { kalemturu: 'K', stokadi: params.kuveraciklama || 'Küver', birimfiyati: toMoney(amount) };
  return addLines(order, [computeAmount(createLine(ctx.db, values))], ctx);
}

/** Moves lines, or a part of their quantity, to another guest or table. It refuses those whose bill was asked for. */
function moveLines(params: Row, ctx: CallContext): Reply {
  const { db } = ctx;
  const from = requireOpenOrder(db.find(params._key_rst_siparis));
  const moves: Row[] = params.aktarilacakkalemler;
  // All lines are looked up before anything changes, so an unknown or paid one refuses the whole
  // move. Passing just this order keeps lines of other orders out.
  const lines = moves.map(one => requireUnpaidLine([from], one.eskikalem._key).own);
  for (const one of lines)
    if (from.hesap.includes(Number(one.kisino))) throw refusal('Hesabı alınmış satırlar taşınamaz.');
  // Without a target table the lines stay in the same order and only change their guest.
  const target = keyOf(params._key_rst_masa);
  if (target && !db.find(target)) throw refusal('Hedef masa bulunamadı.');
  // A new order for an empty table is added after the checks above, so a refused move doesn't
  // leave an order without lines.
  const to = target
    ? (findOpenOrder(db, target) ??
      addOrder(db, { _key_rst_masa: target, _key_rst_salon: db.find(target)!._key_rst_salon }))
    : from;
  for (const [i, one] of lines.entries()) {
    // A missing or zero quantity means the whole line.
    const count = Number(moves[i]!.aktarilanmiktar) || Number(one.miktar);
    // Compares sizes without the sign, so it also works for negative quantities. Asking for more
    // than there is moves what is there: 5 out of 3 moves 3.
    const whole = Math.abs(count) >= Math.abs(Number(one.miktar));
    // A part becomes a line of its own. The deep copy shares no nested data with the old line, and
    // its _key is cleared so that the two don't have the same key. Moving 1 out of 3 leaves 2 on
    // the old line.
    const moved = whole
      ? one
      : computeAmount(createLine(db, { ...structuredClone(one), _key: 0n, miktar: decimal(count) }));
    // A whole line moves as the same object and keeps its key. It must leave the source before the
    // push below: within one order, indexOf would still find the first position, but the line
    // would be there twice until then.
    if (whole) from.m_kalemler.splice(from.m_kalemler.indexOf(one), 1);
    else computeAmount(Object.assign(one, { miktar: decimal(Number(one.miktar) - count) }));
    moved.kisino = String(params.secilikisi || 1);
    to.m_kalemler.push(moved);
  }
  updateTotal(from);
  updateTotal(to);
  // The source may have no unpaid lines left after the move, so it is checked for closing once its
  // total is up to date.
  closeIfPaid(from);
  return { msg: 'Satırlar taşındı.' };
}

/** Moves an order to another table; if that has an open order, the lines join it. */
function moveTable(params: Row, { db }: CallContext): Reply {
  const from = requireOpenOrder(findOpenOrder(db, params._key_rst_masa_source));
  const table = db.find(params._key_rst_masa_dest);
  // Moving to the same table must be refused: the order would be found as its own target, get its
  // lines twice and then lose them all.
  if (!table || table._key === from._key_rst_masa) throw refusal('Hedef masa hatalı.');
  const there = findOpenOrder(db, table._key);
  // A free table takes over the order itself, with its key and lines. Its hall must change along
  // with the table, because masalaritazele selects orders by hall.
  if (!there) Object.assign(from, { _key_rst_masa: table._key, _key_rst_salon: table._key_rst_salon });
  else {
    there.m_kalemler.push(...from.m_kalemler);
    // The lines now belong to the other order. Emptying this one before its total is updated keeps
    // them from counting twice.
    from.m_kalemler = [];
    updateTotal(from);
    updateTotal(there);
    from.durum = 'K';
  }
  return { msg: 'Masa taşındı.' };
}

/** Sets price and discount of the chosen lines. */
function changePrices(params: Row, { db }: CallContext): Reply {
  for (const { _key } of params.secilenler) {
    // The request names lines but no order, so each is searched for in all open orders.
    const { order, own } = requireUnpaidLine(openOrders(db), _key);
    own.birimfiyati = decimal(params.fiyat);
    // Each price of a dish has its own tax setting: for "fiyat2" the column kdvdurumu2 is used. If
    // the line has no such column, the current setting stays.
    own.kdvdurumu = own[`kdvdurumu${String(params.fiyattipi).replace('fiyat', '')}`] ?? own.kdvdurumu;
    own.indirimorani = decimal(params.indyuzde);
    // Price, tax setting and discount must be set before this, and the order's total depends on
    // the line's new amount.
    computeAmount(own);
    updateTotal(order);
  }
  return { msg: 'Fiyat güncellendi.' };
}

/** Stores an order's customer, hotel guest, note and number of guests. */
function changeTableInfo(params: Row, { db }: CallContext): Reply {
  const order = requireOpenOrder(db.find(params._key));
  // Setting _key_rst_odenmez has an effect on payment: payOrder then treats the order as owing 0.
  for (const name of ['_key_scf_carikart', '_key_ote_poskarti', '_key_rst_odenmez'])
    order[name] = keyOf(params[name]);
  Object.assign(order, { masanotu: params.masanotu, kisisayisi: params.kisisayisi });
  return { msg: 'Masa bilgisi kaydedildi.' };
}

/** Notes that a guest, or the whole table (0), wants the bill, or no longer does. */
function requestOrCancelBill(params: Row, { db }: CallContext): Reply {
  const order = requireOpenOrder(db.find(params._key));
  const person = Number(params.kisino);
  // For the whole table, just the guests with something to pay are meant.
  const all = PERSONS.filter(n => unpaidLines(order, n).length);
  const who = person ? [person] : all;
  // The set avoids duplicates: [1, 2] and a request for [2, 3] give [1, 2, 3]. One method serves
  // both commands, and hesapal alone decides the direction. While a guest is in this list, his
  // lines can't be moved or returned, and nothing new can be ordered for him.
  order.hesap = params.hesapal
    ? [...new Set([...order.hesap, ...who])]
    : order.hesap.filter((n: number) => !who.includes(n));
  return { msg: params.hesapal ? 'Hesap alındı.' : 'Hesap iptal edildi.' };
}

/** Returns the dishes under a heading of the menu. */
const dishesUnder = ({ db }: CallContext, heading: Row): Row[] =>
  db
    .table('scf_stokkart')
    .filter(card => card._key_rst_menugrubu === heading._key)
    .map(card => ({
      _key: card._key,
      aciklama: card.aciklama,
      kdvsatis: card.kdvsatis,
      yiyecekicecek: card.yiyecekicecek,
      _key_sis_doviz_bilgi: PERSONS.map(n => card.m_birimler[0][`_key_sis_doviz${n}`]),
      ...Object.fromEntries(
        PERSONS.flatMap(n => [`fiyat${n}`, `kdvdurumu${n}`].map(name => [name, card.m_birimler[0][name]])),
      ),
    }));

/** What `rst_menu_getir` does besides answering the menu, by the parameter that asks for it. */
const commands: [name: string, run: (params: Row, ctx: CallContext) => Reply][] = [
  [
    'masalaritazele',
    ({ _key_rst_salon }, { db }) => ({
      result: {
        _key_sis_sube: db.find(_key_rst_salon)?._key_sis_sube,
        __siparisler: openOrders(db)
          .filter(order => order._key_rst_masa && order._key_rst_salon === keyOf(_key_rst_salon))
          .map(order => orderForReply(db, order)),
      },
    }),
  ],
  ['kuryeata', assignCourier],
  ['kuryedurumudegistir', changeCourierState],
  ['masatasi', moveTable],
  ['kuveruygula', addCoverCharge],
  ['basitsiparisbilgisiekle', changeTableInfo],
  ['urunfiyatdegis', changePrices],
  ['sipariskalemitasi', moveLines],
  ['hesapal', requestOrCancelBill],
  ['hesapiptal', requestOrCancelBill],
  [
    'marsyazdir',
    (params, { db }) => {
      const order = requireOpenOrder(db.find(params._key));
      order.sonyazdirilanmars = String(params.mars);
      return { msg: `Marş ${params.mars} mutfağa iletildi.` };
    },
  ],
  [
    'masakisidegerleri',
    (params, { db }) => {
      const order = requireOpenOrder(db.find(params._key));
      const lines = linesForReply(db, order);
      return {
        result: {
          __kalemler: lines,
          __onodemekalemler: lines.filter(one => one.kalemturu === 'O'),
        },
      };
    },
  ],
];

/**
 * The spread methods come first, so a method of the same name defined below would replace theirs.
 */
export const orderMethods: Record<string, Method> = {
  ...paymentMethods,
  ...deliveryMethods,
  rst_menu_getir({ params }, ctx) {
    // The first entry in the list whose parameter is truthy wins, and further ones in the same
    // request are ignored. Without a match the menu is answered.
    const command = commands.find(([name]) => params?.[name]);
    if (command) return command[1](params, ctx);
    const { db } = ctx;
    return {
      result: {
        __menugruplari: db
          .table('rst_menugrubu')
          .map(heading => ({ ...heading, __urunler: dishesUnder(ctx, heading) })),
        __salonlar: db.table('rst_salon').map(hall => ({
          ...hall,
          __masalar: db.table('rst_masa').filter(table => table._key_rst_salon === hall._key),
        })),
      },
    };
  },
  rst_restoran_parametleri_getir: (_, { db }) => ({ result: db.table('rst_restoran_parametleri')[0] }),
  rst_masa_siparis_ekle({ kart }, ctx) {
    const { db } = ctx;
    const table = db.find(kart._key_rst_masa);
    if (!table) throw refusal('Masa bulunamadı.');
    const open = findOpenOrder(db, table._key);
    // Checked before anything is stored, so one blocked guest refuses the whole request, including
    // the lines of the others.
    for (const one of kart.__siparisler ?? [])
      if (open?.hesap.includes(Number(one.kisino)))
        throw refusal(`Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${one.kisino})`);
    // Created before the order, so that a refusal here doesn't open an empty order at the table.
    const lines = createOrderedLines(ctx, kart);
    const order =
      open ??
      addOrder(db, {
        _user: ctx.user._key,
        _key_rst_masa: table._key,
        _key_rst_salon: table._key_rst_salon,
        _key_rst_garson: lines[0]!._key_rst_garson,
        kisisayisi: Number(kart.kisisayisi) || 1,
      });
    return addLines(order, lines, ctx);
  },
  // The order is stored with durum "K" from the start, so it never waits for a payment:
  // rst_selfservis_ekle accepts a known order only in state "A".
  rst_odenmez_siparis_ekle({ kart }, ctx) {
    const account = ctx.db.find(kart._key_rst_odenmez);
    if (!account) throw refusal('Ödenmez Seçilmeli!');
    const lines = createOrderedLines(ctx, kart);
    const values = {
      _user: ctx.user._key,
      siparisturu: 'O',
      _key_rst_odenmez: account._key,
      _key_rst_salon: keyOf(kart._key_rst_salon),
      _key_rst_garson: lines[0]!._key_rst_garson,
      durum: 'K',
    };
    return addLines(addOrder(ctx.db, values), lines, ctx);
  },
  rst_satir_iade({ params }, { db }) {
    const { order, own } = requireUnpaidLine(openOrders(db), params._key);
    if (order.hesap.includes(Number(own.kisino))) throw refusal('Hesabı alınmış satır iade edilemez.');
    // A part can be returned only from a line of kind S, and only without _direksil. Everything
    // else, such as a discount or an advance, goes back whole.
    const count =
      own.kalemturu === 'S' && !params._direksil ? Number(params.iptalmiktari) : Number(own.miktar);
    if (Math.abs(count) > Math.abs(Number(own.miktar)))
      throw refusal('İade miktarı sipariş miktarından fazla.');
    // Returning an advance payment deletes its payments.
    for (const key of own._odemeler ?? []) {
      const paid = db.find(key)!;
      // Cash has to be taken off the order's cash total as well, since payOrder added it there.
      // Other kinds of payment were never part of it.
      if (paid.turu === 'P') order.nakitodenen = toMoney(Number(order.nakitodenen) - Number(paid.tutar));
      db.remove('rst_tahsilat', paid);
    }
    // Returning 1 out of 3 keeps the line with 2 and a new amount. When nothing is left, the line
    // is removed.
    const left = Number(own.miktar) - count;
    if (left) computeAmount(Object.assign(own, { miktar: decimal(left) }));
    else order.m_kalemler.splice(order.m_kalemler.indexOf(own), 1);
    updateTotal(order);
    // The returned line may have been the last unpaid one.
    closeIfPaid(order);
    return { msg: `${own.stokadi} iade edildi.` };
  },
  rst_indirim_uygula({ params }, { db }) {
    const order = requireOpenOrder(findOpenOrder(db, params._key_rst_masa));
    const rate = Number(params.indirimorani);
    // Written as a negation so that a rate that isn't a number is refused too, as both comparisons
    // are false for NaN.
    if (!(rate > 0 && rate <= 100)) throw refusal('İndirim oranı hatalı.');
    // The discount is based on this guest's unpaid dishes and cover charge. Leaving out other
    // kinds keeps an earlier discount or an advance from lowering the base.
    const own = unpaidLines(order).filter(
      one => 'SK'.includes(one.kalemturu) && Number(one.kisino) === Number(params.kisino),
    );
    if (!own.length) throw refusal('İndirim yapılacak satır yok.');
    // A guest's bill has one general discount: a new one replaces it.
    order.m_kalemler = order.m_kalemler.filter(
      (one: Row) =>
        one.kalemturu !== 'İ' || one.odemealindi === 'E' || Number(one.kisino) !== Number(params.kisino),
    );
    // Dishes worth 400 and a rate of 10 give a line of -400 * 10 / 100 = -40. The kind is the
    // dotted capital "İ", which is a different character from "I"; comparisons must use the same
    // one.
    order.m_kalemler.push(
      createLine(db, {
        kalemturu: 'İ',
        stokadi: 'Genel İndirim',
        indirimorani: decimal(rate),
        kisino: String(params.kisino),
        birimfiyati: toMoney((-sumAmounts(own) * rate) / 100),
        tutari: toMoney((-sumAmounts(own) * rate) / 100),
      }),
    );
    updateTotal(order);
    return { msg: 'İndirim uygulandı.' };
  },
  rst_masa_iptal({ params }, ctx) {
    const { db } = ctx;
    // A request without a table is about a delivery, which has its own way of cancelling.
    if (!params._key_rst_masa) return cancelDelivery(params, ctx);
    const order = requireOpenOrder(findOpenOrder(db, params._key_rst_masa));
    // The order and its lines stay stored; only the state changes.
    order.durum = 'İ';
    return { msg: `${db.find(order._key_rst_masa)?.masano} numaralı masa iptal edildi.` };
  },
  rst_stok_siparisnotu_getir({ params }, { db }) {
    const dish = db.find(params._key_scf_stokkart);
    const heading = db.find(dish?._key_rst_menugrubu);
    // "20" is the code of the grill heading in seedRestaurant, so the two must change together.
    const grilled = heading?.kodu === '20';
    const parts = grilled ? ['Soğan', 'Közlenmiş Biber', 'Domates', 'Lavaş'] : [];
    // Notes are offered for dishes of the kitchen, not of the bar. A dish without a heading gets
    // two empty lists. The parts' keys are just their positions from 1, not keys of stored rows.
    return {
      result: {
        siparisnotulistesi: heading?.ustgrup === 'Mutfak' ? db.table('rst_siparisnotu') : [],
        recetekalemleri: parts.map((stokaciklama, i) => ({ _key: i + 1, stokaciklama })),
      },
    };
  },
};

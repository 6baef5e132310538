/** Payments of orders: into a cash box, on a customer's account, or on a hotel guest's room. */
import { type CallContext, type Method, type Reply, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  addOrder,
  closeIfPaid,
  createLine,
  createOrderedLines,
  owedAmount,
  toMoney,
  unpaidLines,
  updateTotal,
} from './orderLines.ts';

/**
 * Stores the payments of an order, or of one guest, and marks his lines as paid; in advance it adds a line with the
 * amount instead. Throws a refusal if the payments don't equal what is owed.
 */
function payOrder(order: Row, payment: Row, ctx: CallContext): void {
  const { db } = ctx;
  // A payment without a guest gets person 0, which stands for the whole order here and in the
  // helpers called with it.
  const person = Number(payment.secilikisi) || 0;
  // Converts to local money. A missing or zero rate counts as 1, so 10 at a rate of 40 gives 400,
  // and 10 without a rate stays 10.
  const localAmount = (one: Row) => Number(one.tutar) * Number(one.dovizkuru || 1);
  const payments: Row[] = payment._odemeler.filter((one: Row) => Number(one.tutar));
  // Kind B gets its own row in rst_tahsilat below, but it doesn't count towards what is owed: with
  // 100 due, P 60, A 40 and B 5 match exactly.
  const counted = payments.filter(one => one.turu !== 'B');
  const paid = counted.reduce((all, one) => all + localAmount(one), 0);
  const inAdvance = payment.onodeme === true;
  // An order with _key_rst_odenmez owes nothing, so its counted payments must come to 0. The
  // comparison below leaves 0.005 of room because sums of floating-point numbers are rarely exact.
  const due = order._key_rst_odenmez ? 0 : owedAmount(order, person);
  // An advance payment can be any amount above 0.
  if (inAdvance ? paid <= 0 : Math.abs(paid - due) > 0.005)
    throw refusal(`Ödenen tutar (${paid.toFixed(2)}) hesapla (${due.toFixed(2)}) uyuşmuyor.`);
  const card = db.find(payment._key_ote_poskarti);
  const account = db.find(payment._key_scf_carikart);
  // Both key checks stand before the first db.add, so a refusal leaves tables and order untouched.
  // The later card! and account! rely on them.
  if (payments.some(one => one.turu === 'O') && !card) throw refusal('Oda kredisi için pos kartı seçilmeli.');
  if (payments.some(one => one.turu === 'A') && !account)
    throw refusal('Açık hesap için cari kart seçilmeli.');

  const when = { tarih: ctx.today(), saat: timeOf(ctx.now()) };
  const _key_sis_sube = db.find(order._key_rst_salon)?._key_sis_sube ?? order._key_sis_sube;
  // The order of the spreads matters: a payment's own date or time wins over today's, while the
  // fields after it overwrite whatever the client sent. In particular tutar becomes the local
  // amount, so later readers must not apply the rate again.
  const taken = payments.map(one =>
    db.add('rst_tahsilat', {
      ...when,
      ...one,
      _key_sis_sube,
      fisno: order.fisno,
      _key_rst_siparis: order._key,
      _key_scf_kasakart: one.turu === 'P' || one.turu === 'B' ? keyOf(payment._key_scf_kasa) : 0n,
      _key_scf_carikart: one.turu === 'A' ? account!._key : 0n,
      tutar: toMoney(localAmount(one)),
    }),
  );
  const onRoom = payments.filter(one => one.turu === 'O').reduce((all, one) => all + localAmount(one), 0);
  // All room payments together make one folio entry. The first existing entry serves as a template
  // for the columns not set here, with its _key cleared. The tax is taken out of a gross amount at
  // 10%: 110 on the room contains 110 - 110 / 1.1 = 10.
  if (onRoom)
    db.add('ote_folyoislem', {
      ...structuredClone(db.table('ote_folyoislem')[0]),
      ...when,
      _key: 0n,
      fisno: `FLY-${order.fisno}`,
      turu: 'F',
      odemeturu: 'E',
      _key_ote_poskarti: card!._key,
      _key_ote_rezervasyonkarti: card!._key_ote_rezervasyonkarti,
      _key_ote_departman: db.table('ote_departman').find(row => row.kodu === 'REST')?._key ?? 0n,
      borc: toMoney(onRoom),
      yereltutar: toMoney(onRoom),
      yerelborc: toMoney(onRoom),
      kdvtutari: toMoney(onRoom - onRoom / 1.1),
      aciklama: `Restoran ${order.fisno}`,
    });
  const cash = payments.filter(one => one.turu === 'P').reduce((all, one) => all + localAmount(one), 0);
  order.nakitodenen = toMoney(Number(order.nakitodenen) + cash);
  if (inAdvance) {
    // The advance becomes a line with a negative amount: 200 paid gives -200. It keeps the keys of
    // the stored payments, because rst_satir_iade needs them to delete these when the line is
    // returned. Without a guest it goes to guest 1.
    order.m_kalemler.push(
      createLine(db, {
        kalemturu: 'O',
        stokadi: 'Ön Ödeme',
        birimfiyati: toMoney(-paid),
        tutari: toMoney(-paid),
        kisino: String(person || 1),
        onodemebilgi: payments,
        _odemeler: taken.map(one => one._key),
      }),
    );
    // An advance settles no lines, so nothing is marked as paid and the order isn't closed.
    return;
  }
  for (const one of unpaidLines(order, person)) one.odemealindi = 'E';
  // Paying for guest 2 turns [1, 2, 3] into [1, 3]. With person 0 the condition fails for every
  // entry, which empties the list.
  order.hesap = order.hesap.filter((n: number) => person && n !== person);
  closeIfPaid(order);
  // Must follow closeIfPaid, since it depends on the state the order has after that call. The
  // courier's state is changed only if the order already has one.
  if (order.siparisturu === 'P' && order.durum === 'K')
    Object.assign(order, { paketsiparisodemesialindi: 'E', ...(order.kuryedurum && { kuryedurum: 'T' }) });
}

const paidReply = (order: Row, msg: string): Reply => ({
  key: order._key,
  result: { _key: order._key },
  msg,
});

export const paymentMethods: Record<string, Method> = {
  // Handles two cases: a card that names a stored order pays that order, and any other card
  // creates a new order from its lines and pays it at once.
  rst_selfservis_ekle({ kart }, ctx) {
    const { db } = ctx;
    const paying = kart.__tahsilatlar;
    const known = db.find(kart._key_rst_siparis);
    if (known) {
      if (known.durum !== 'A') throw refusal('Bu hesap daha önce kapatılmış.');
      if ((kart.siparisturu === 'P') !== (known.siparisturu === 'P')) throw refusal('Sipariş türü hatalı.');
      payOrder(known, paying, ctx);
      return paidReply(known, 'Tahsilat gerçekleştirilmiştir.');
    }
    // The lines are created before the order, so a refusal while creating them leaves no order
    // behind.
    const lines = createOrderedLines(ctx, kart);
    const order = addOrder(db, {
      _user: ctx.user._key,
      siparisturu: 'S',
      _key_rst_salon: keyOf(kart._key_rst_salon),
      _key_rst_garson: lines[0]!._key_rst_garson,
    });
    order.m_kalemler = lines;
    updateTotal(order);
    try {
      // The guest and the advance flag are overridden, so a new order has to be paid in full.
      // payOrder checks everything before it stores anything, which is why removing the order is
      // enough to undo a refusal.
      payOrder(order, { ...paying, secilikisi: 0, onodeme: false }, ctx);
    } catch (error) {
      // If the payment is refused, the order isn't stored either.
      db.remove('rst_siparis', order);
      throw error;
    }
    return paidReply(order, 'Tahsilat gerçekleştirilmiştir.');
  },
};

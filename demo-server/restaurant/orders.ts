/** Open tables: what was ordered, who pays, and what became of it. */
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
import { cancelDelivery, changeProgress, deliveries, takeOver } from './deliveries.ts';
import {
  closeIfEmpty,
  line,
  money,
  newOrder,
  openOrder,
  openOrders,
  owed,
  persons,
  priced,
  received,
  stillOpen,
  sum,
  total,
  unpaid,
  wantedLine,
} from './lines.ts';
import { till } from './till.ts';

/**
 * Builds one `hesapalindi` column for each number in `persons`. With `hesap` [2] and unpaid lines
 * of guests 1 and 2, column 1 is "H", column 2 is "E" and the others are empty. A guest without
 * unpaid lines gets the empty text even if the bill was taken.
 */
function marks(order: Row): Row {
  const lines = unpaid(order);
  return Object.fromEntries(
    persons.map(person => {
      // `kisino` is stored as text while `persons` and `hesap` hold numbers, so it has to be
      // converted before a strict comparison.
      const has = lines.some(line => Number(line.kisino) === person);
      return [`hesapalindi${person}`, has ? (order.hesap.includes(person) ? 'E' : 'H') : ''];
    }),
  );
}

/**
 * Advances are lines of the kind "O". They are summed separately so that the table can show them
 * beside the amount owed.
 */
const orderTotals = (order: Row) => ({
  siparistutari: money(owed(order)),
  onodemetutari: money(sum(unpaid(order).filter(line => line.kalemturu === 'O'))),
});

/** An open order as its table shows it. */
function shown(db: Db, order: Row): Row {
  const account = db.find(order._key_scf_carikart);
  // The room is reached in steps: the order's `_key_ote_poskarti` leads to a card, that card to
  // the reservation, and the reservation to the room. If a link is absent, the optional chaining
  // lets `odano` end up empty.
  const stay = db.find(db.find(order._key_ote_poskarti)?._key_ote_rezervasyonkarti);
  // Takes the lines and the list of billed guests out of the reply. `marks` reports the latter as
  // columns.
  const { m_kalemler, hesap, ...head } = order;
  return {
    ...head,
    ...orderTotals(order),
    ...marks(order),
    masano: db.find(order._key_rst_masa)?.masano ?? '',
    carikartkodu: account?.carikartkodu ?? '',
    cariunvan: account?.unvan ?? '',
    odenmezadsoyad: db.find(order._key_rst_odenmez)?.adisoyadi ?? '',
    odano: db.find(stay?._key_ote_oda)?.odano ?? '',
  };
}

/** What people see of a line; an order keeps the rest. */
export const linesOf = (db: Db, order: Row): Row[] =>
  unpaid(order).map(line => ({
    ...line,
    _key_rst_siparis: order._key,
    _key_rst_masa: order._key_rst_masa,
    durum: order.durum,
    hesapalindi: order.hesap.includes(Number(line.kisino)) ? 'E' : 'H',
    dovizadi: db.find(line._key_sis_doviz)?.adi ?? 'TL',
  }));

/**
 * Shared last step of orders and cover charges. It doesn't check whether the order is open:
 * callers do that where it matters, and `rst_odenmez_siparis_ekle` relies on it by passing an
 * order that is already closed. `total` comes after the push so that it sees the new lines.
 */
function addLines(order: Row, lines: Row[], ctx: CallContext): Reply {
  order.m_kalemler.push(...lines);
  order.sonsiparissaati = timeOf(ctx.now());
  total(order);
  return { key: order._key, result: { _key: order._key }, msg: 'Sipariş mutfağa iletildi.' };
}

/**
 * Adds a cover charge as a single line of the kind "K". `kuvercinsi` chooses the sum: "K" is per
 * guest, so 15 for 4 guests gives 60; "Y" is a percentage of the unpaid dishes, so 10 on 400 gives
 * 40; other values take the amount as it is.
 */
function cover(params: Row, ctx: CallContext): Reply {
  const order = stillOpen(openOrder(ctx.db, params._key_rst_masa));
  const each = Number(params.kuvermiktari);
  // Counts dishes alone, so an earlier cover charge, advance or discount doesn't enter the
  // percentage.
  const dishes = sum(unpaid(order).filter(one => one.kalemturu === 'S'));
  const amount =
    params.kuvercinsi === 'K'
      ? each * Number(params.kisisayisi)
      : params.kuvercinsi === 'Y'
        ? (dishes * each) / 100
        : each;
  const values = { kalemturu: 'K', stokadi: params.kuveraciklama || 'Küver', birimfiyati: money(amount) };
  return addLines(order, [priced(line(ctx.db, values))], ctx);
}

/**
 * Moves lines to another table or to another guest. The checks come before the first change, and a
 * new order for a free table is created after them, so a refusal there leaves no empty order
 * behind.
 */
function move(params: Row, ctx: CallContext): Reply {
  const { db } = ctx;
  const from = stillOpen(db.find(params._key_rst_siparis));
  const moves: Row[] = params.aktarilacakkalemler;
  // Passing just `from` keeps the search to this order, so a line of another table can't be moved
  // by its key.
  const lines = moves.map(one => wantedLine([from], one.eskikalem._key).own);
  for (const one of lines)
    if (from.hesap.includes(Number(one.kisino))) throw refusal('Hesabı alınmış satırlar taşınamaz.');
  const target = keyOf(params._key_rst_masa);
  if (target && !db.find(target)) throw refusal('Hedef masa bulunamadı.');
  // Without a target table both names mean the same order, and only the guest of the lines
  // changes.
  const to = target
    ? (openOrder(db, target) ??
      newOrder(db, { _key_rst_masa: target, _key_rst_salon: db.find(target)!._key_rst_salon }))
    : from;
  for (const [i, one] of lines.entries()) {
    // A missing or zero quantity means the whole line.
    const count = Number(moves[i]!.aktarilanmiktar) || Number(one.miktar);
    // Compares without the sign, because quantities can be negative. Of a line with 3, a request
    // for 1 splits off a copy with 1 and leaves 2, while a request for 3 or more moves the line
    // itself.
    const whole = Math.abs(count) >= Math.abs(Number(one.miktar));
    // The deep copy keeps the two lines from sharing nested lists such as notes. The key is reset
    // so that the copy doesn't carry that of the original.
    const moved = whole
      ? one
      : priced(line(db, { ...structuredClone(one), _key: 0n, miktar: decimal(count) }));
    // `indexOf` compares by identity, so `one` has to be the stored line and not a copy.
    if (whole) from.m_kalemler.splice(from.m_kalemler.indexOf(one), 1);
    else priced(Object.assign(one, { miktar: decimal(Number(one.miktar) - count) }));
    moved.kisino = String(params.secilikisi || 1);
    to.m_kalemler.push(moved);
  }
  total(from);
  total(to);
  // Runs after all lines are in place. If the lines stay in the same order, they were taken out
  // and put back by now, so it isn't mistaken for empty.
  closeIfEmpty(from);
  return { msg: 'Satırlar taşındı.' };
}

/**
 * If the target is free, the order itself changes its table and keeps its lines, note and billed
 * guests. If it is occupied, the lines join the order there and the old one is closed without
 * lines.
 */
function moveTable(params: Row, { db }: CallContext): Reply {
  const from = stillOpen(openOrder(db, params._key_rst_masa_source));
  const table = db.find(params._key_rst_masa_dest);
  if (!table || table._key === from._key_rst_masa) throw refusal('Hedef masa hatalı.');
  const there = openOrder(db, table._key);
  if (!there) Object.assign(from, { _key_rst_masa: table._key, _key_rst_salon: table._key_rst_salon });
  else {
    // The lines have to be copied over before the next statement empties the source.
    there.m_kalemler.push(...from.m_kalemler);
    from.m_kalemler = [];
    total(from);
    total(there);
    from.durum = 'K';
  }
  return { msg: 'Masa taşındı.' };
}

/**
 * Gives the chosen lines a new price. The lines can belong to different orders, so each one is
 * searched among all open orders and its own order is totalled inside the loop.
 */
function reprice(params: Row, { db }: CallContext): Reply {
  for (const { _key } of params.secilenler) {
    const { order, own } = wantedLine(openOrders(db), _key);
    own.birimfiyati = decimal(params.fiyat);
    // The VAT mode has to match the chosen price: "fiyat3" becomes "3" and selects `kdvdurumu3`.
    // If the line has no such column, the present mode stays.
    own.kdvdurumu = own[`kdvdurumu${String(params.fiyattipi).replace('fiyat', '')}`] ?? own.kdvdurumu;
    own.indirimorani = decimal(params.indyuzde);
    // Has to come after price, VAT mode and discount are set, since the line's amount depends on
    // them.
    priced(own);
    total(order);
  }
  return { msg: 'Fiyat güncellendi.' };
}

/**
 * Overwrites all five columns with what was sent, so a request has to repeat the values that
 * should stay.
 */
function inform(params: Row, { db }: CallContext): Reply {
  const order = stillOpen(db.find(params._key));
  for (const name of ['_key_scf_carikart', '_key_ote_poskarti', '_key_rst_odenmez'])
    order[name] = keyOf(params[name]);
  Object.assign(order, { masanotu: params.masanotu, kisisayisi: params.kisisayisi });
  return { msg: 'Masa bilgisi kaydedildi.' };
}

/**
 * Serves both `hesapal` and `hesapiptal`; whether `params.hesapal` is set decides between adding
 * and removing. Guest 0 stands for all guests with unpaid lines. Adding guests 1 and 3 to [1]
 * gives [1, 3], as the set drops duplicates, and removing 1 leaves [3]. While guests are in
 * `hesap`, their lines can't be moved or returned and they can't order.
 */
function bill(params: Row, { db }: CallContext): Reply {
  const order = stillOpen(db.find(params._key));
  const person = Number(params.kisino);
  const all = persons.filter(n => unpaid(order).some(one => Number(one.kisino) === n));
  const who = person ? [person] : all;
  order.hesap = params.hesapal
    ? [...new Set([...order.hesap, ...who])]
    : order.hesap.filter((n: number) => !who.includes(n));
  return { msg: params.hesapal ? 'Hesap alındı.' : 'Hesap iptal edildi.' };
}

/**
 * Lists the dishes under one menu heading with all their prices. `persons` serves here as the
 * range of price numbers, so the currency of `fiyat3` is at index 2 of `_key_sis_doviz_bilgi`.
 */
const dishes = ({ db }: CallContext, heading: Row): Row[] =>
  db
    .table('scf_stokkart')
    .filter(card => card._key_rst_menugrubu === heading._key)
    .map(card => ({
      _key: card._key,
      aciklama: card.aciklama,
      kdvsatis: card.kdvsatis,
      yiyecekicecek: card.yiyecekicecek,
      _key_sis_doviz_bilgi: persons.map(n => card.m_birimler[0][`_key_sis_doviz${n}`]),
      ...Object.fromEntries(
        persons.flatMap(n => [`fiyat${n}`, `kdvdurumu${n}`].map(name => [name, card.m_birimler[0][name]])),
      ),
    }));

/**
 * A request picks a command by carrying a parameter of that name with a truthy value. The list is
 * searched from the top, so the first match wins if several are set.
 */
const commands: [name: string, run: (params: Row, ctx: CallContext) => Reply][] = [
  [
    'masalaritazele',
    ({ _key_rst_salon }, { db }) => ({
      result: {
        _key_sis_sube: db.find(_key_rst_salon)?._key_sis_sube,
        __siparisler: openOrders(db)
          .filter(order => order._key_rst_masa && order._key_rst_salon === keyOf(_key_rst_salon))
          .map(order => shown(db, order)),
      },
    }),
  ],
  ['kuryeata', takeOver],
  ['kuryedurumudegistir', changeProgress],
  ['masatasi', moveTable],
  ['kuveruygula', cover],
  ['basitsiparisbilgisiekle', inform],
  ['urunfiyatdegis', reprice],
  ['sipariskalemitasi', move],
  ['hesapal', bill],
  ['hesapiptal', bill],
  [
    'marsyazdir',
    (params, { db }) => {
      const order = stillOpen(db.find(params._key));
      // Stored as text, like the "-1" that an order starts with in `addOrder`.
      order.sonyazdirilanmars = String(params.mars);
      return { msg: `Marş ${params.mars} mutfağa iletildi.` };
    },
  ],
  [
    'masakisidegerleri',
    (params, { db }) => {
      const order = stillOpen(db.find(params._key));
      // Advances appear in both lists of the reply, since the second is a selection from the
      // first.
      const lines = linesOf(db, order);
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
 * The methods below are listed after the two spreads, so they win if a name occurs twice.
 */
export const orders: Record<string, Method> = {
  ...till,
  ...deliveries,
  // Does two jobs: with a command in `params` it runs that one, otherwise it returns the whole
  // menu and the halls with their tables.
  rst_menu_getir({ params }, ctx) {
    const command = commands.find(([name]) => params?.[name]);
    if (command) return command[1](params, ctx);
    const { db } = ctx;
    return {
      result: {
        __menugruplari: db
          .table('rst_menugrubu')
          .map(heading => ({ ...heading, __urunler: dishes(ctx, heading) })),
        __salonlar: db.table('rst_salon').map(hall => ({
          ...hall,
          __masalar: db.table('rst_masa').filter(table => table._key_rst_salon === hall._key),
        })),
      },
    };
  },
  rst_restoran_parametleri_getir: (_, { db }) => ({ result: db.table('rst_restoran_parametleri')[0] }),
  // Adds dishes to a table and opens an order if it has none. One billed guest among the lines
  // refuses the whole request before anything is stored.
  rst_masa_siparis_ekle({ kart }, ctx) {
    const { db } = ctx;
    const table = db.find(kart._key_rst_masa);
    if (!table) throw refusal('Masa bulunamadı.');
    const open = openOrder(db, table._key);
    for (const one of kart.__siparisler ?? [])
      if (open?.hesap.includes(Number(one.kisino)))
        throw refusal(`Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${one.kisino})`);
    // Has to run before `newOrder`: if it throws, the table doesn't get an order without lines.
    // The new order takes its waiter from the first line.
    const lines = received(ctx, kart);
    const order =
      open ??
      newOrder(db, {
        _user: ctx.user._key,
        _key_rst_masa: table._key,
        _key_rst_salon: table._key_rst_salon,
        _key_rst_garson: lines[0]!._key_rst_garson,
        kisisayisi: Number(kart.kisisayisi) || 1,
      });
    return addLines(order, lines, ctx);
  },
  // Stores an order that nobody pays. It is closed from the start and has no table, so it goes to
  // `addLines` without a check for an open order.
  rst_odenmez_siparis_ekle({ kart }, ctx) {
    const account = ctx.db.find(kart._key_rst_odenmez);
    if (!account) throw refusal('Ödenmez Seçilmeli!');
    const lines = received(ctx, kart);
    const values = {
      _user: ctx.user._key,
      siparisturu: 'O',
      _key_rst_odenmez: account._key,
      _key_rst_salon: keyOf(kart._key_rst_salon),
      _key_rst_garson: lines[0]!._key_rst_garson,
      durum: 'K',
    };
    return addLines(newOrder(ctx.db, values), lines, ctx);
  },
  // Takes back a line or part of it. Returning 1 of 3 leaves 2 and prices the line again;
  // returning all 3 removes it.
  rst_satir_iade({ params }, { db }) {
    const { order, own } = wantedLine(openOrders(db), params._key);
    if (order.hesap.includes(Number(own.kisino))) throw refusal('Hesabı alınmış satır iade edilemez.');
    // Only a dish can be returned in part, and not if `_direksil` is set. Covers, discounts and
    // advances go as a whole.
    const count =
      own.kalemturu === 'S' && !params._direksil ? Number(params.iptalmiktari) : Number(own.miktar);
    if (Math.abs(count) > Math.abs(Number(own.miktar)))
      throw refusal('İade miktarı sipariş miktarından fazla.');
    // An advance that is taken back is money given back.
    for (const key of own._odemeler ?? []) {
      // Payments of the kind "P" were counted in `nakitodenen`, so they are subtracted again.
      // Removing the row from `rst_tahsilat` also takes it out of the bookings that are computed
      // from that table.
      const paid = db.find(key)!;
      if (paid.turu === 'P') order.nakitodenen = money(Number(order.nakitodenen) - Number(paid.tutar));
      db.remove('rst_tahsilat', paid);
    }
    const left = Number(own.miktar) - count;
    if (left) priced(Object.assign(own, { miktar: decimal(left) }));
    else order.m_kalemler.splice(order.m_kalemler.indexOf(own), 1);
    total(order);
    // Comes last, because returning the final line can leave the order empty.
    closeIfEmpty(order);
    return { msg: `${own.stokadi} iade edildi.` };
  },
  rst_indirim_uygula({ params }, { db }) {
    const order = stillOpen(openOrder(db, params._key_rst_masa));
    const rate = Number(params.indirimorani);
    // Written as a negation so that a rate that isn't a number is refused too; NaN fails both
    // comparisons.
    if (!(rate > 0 && rate <= 100)) throw refusal('İndirim oranı hatalı.');
    // Dishes and cover charges count, but not an earlier discount or an advance, so a new rate
    // isn't applied on top of the old discount.
    const own = unpaid(order).filter(
      one => 'SK'.includes(one.kalemturu) && Number(one.kisino) === Number(params.kisino),
    );
    if (!own.length) throw refusal('İndirim yapılacak satır yok.');
    // One general discount for each bill: a new one takes the place of the last.
    order.m_kalemler = order.m_kalemler.filter(
      (one: Row) =>
        one.kalemturu !== 'İ' || one.odemealindi === 'E' || Number(one.kisino) !== Number(params.kisino),
    );
    // The discount is a line with a negative amount: 10 percent on 200 gives -20. `tutari` is set
    // directly, as the rate is already worked into the amount and is kept in `indirimorani` for
    // information.
    order.m_kalemler.push(
      line(db, {
        kalemturu: 'İ',
        stokadi: 'Genel İndirim',
        indirimorani: decimal(rate),
        kisino: String(params.kisino),
        birimfiyati: money((-sum(own) * rate) / 100),
        tutari: money((-sum(own) * rate) / 100),
      }),
    );
    total(order);
    return { msg: 'İndirim uygulandı.' };
  },
  rst_masa_iptal({ params }, ctx) {
    const { db } = ctx;
    // A request without a table concerns a delivery, which `cancelDelivery` finds by
    // `params._key`.
    if (!params._key_rst_masa) return cancelDelivery(params, ctx);
    const order = stillOpen(openOrder(db, params._key_rst_masa));
    // The lines stay in the cancelled order; the state alone changes.
    order.durum = 'İ';
    return { msg: `${db.find(order._key_rst_masa)?.masano} numaralı masa iptal edildi.` };
  },
  rst_stok_siparisnotu_getir({ params }, { db }) {
    const dish = db.find(params._key_scf_stokkart);
    const heading = db.find(dish?._key_rst_menugrubu);
    const grilled = heading?.kodu === '20';
    const parts = grilled ? ['Soğan', 'Közlenmiş Biber', 'Domates', 'Lavaş'] : [];
    // Order notes are offered for dishes whose heading belongs to "Mutfak". The ingredients get
    // the keys 1 to 4 from their place in the list and aren't rows of a table.
    return {
      result: {
        siparisnotulistesi: heading?.ustgrup === 'Mutfak' ? db.table('rst_siparisnotu') : [],
        recetekalemleri: parts.map((stokaciklama, i) => ({ _key: i + 1, stokaciklama })),
      },
    };
  },
};

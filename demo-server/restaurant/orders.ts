/** Open tables: what was ordered, who pays, and what became of it. */
import {
  type Ctx,
  type Db,
  decimal,
  type Method,
  type Reply,
  type Row,
  refuse,
  TL_KEY,
  timeText,
} from '../core.ts';
import { keyOf } from '../json.ts';

const money = (value: number) => decimal((Math.round(value * 100 + 1e-6) / 100).toFixed(2));
const sum = (lines: Row[]) => lines.reduce((total, line) => total + Number(line.tutari), 0);
export const persons = Array.from({ length: 10 }, (_, i) => i + 1);

/** Lines that nobody has paid yet. */
export const unpaid = (order: Row): Row[] => order.m_kalemler.filter((line: Row) => line.odemealindi === 'H');
const owed = (order: Row, person = 0) =>
  sum(unpaid(order).filter(line => !person || Number(line.kisino) === person));

export const openOrders = (db: Db): Row[] => db.table('rst_siparis').filter(order => order.durum === 'A');
const openOrder = (db: Db, table: unknown): Row | undefined =>
  openOrders(db).find(order => order._key_rst_masa && order._key_rst_masa === keyOf(table));
const wantedOrder = (db: Db, table: unknown): Row =>
  openOrder(db, table) ??
  (() => {
    throw refuse('Masada açık sipariş yok.');
  })();

function marks(order: Row): Row {
  const lines = unpaid(order);
  return Object.fromEntries(
    persons.map(person => {
      const has = lines.some(line => Number(line.kisino) === person);
      return [`hesapalindi${person}`, has ? (order.hesap.includes(person) ? 'E' : 'H') : ''];
    }),
  );
}

export const orderTotals = (order: Row) => ({
  siparistutari: money(owed(order)),
  onodemetutari: money(sum(unpaid(order).filter(line => line.kalemturu === 'O'))),
});

/** An open order as its table shows it. */
function shown(db: Db, order: Row): Row {
  const account = db.find(order._key_scf_carikart);
  const stay = db.find(db.find(order._key_ote_poskarti)?._key_ote_rezervasyonkarti);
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

const line = (db: Db, values: Row): Row =>
  db.remember({
    _key: 0n,
    kalemturu: 'S',
    stokadi: '',
    miktar: decimal(1),
    birimfiyati: decimal(0),
    indirimorani: decimal(0),
    porsiyon: decimal(1),
    dovizkuru: decimal(1),
    _key_sis_doviz: TL_KEY,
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

function priced(one: Row): Row {
  const base = Number(one.birimfiyati) * Number(one.miktar) * Number(one.porsiyon) * Number(one.dovizkuru);
  one.tutari = money(base * (1 - Number(one.indirimorani) / 100));
  return one;
}

function received(db: Db, kart: Row): Row[] {
  const lines = kart.__siparisler ?? [];
  if (!lines.length) throw refuse('Siparişte ürün yok.');
  return lines.map((sent: Row) => {
    const dish = db.find(sent._key_scf_stokkart);
    if (!dish) throw refuse('Siparişteki ürün bulunamadı.');
    const prices = Object.fromEntries(persons.map(n => [`fiyat${n}`, dish.m_birimler[0][`fiyat${n}`]]));
    const { kalemid, stokaciklamasi, ...kept } = sent;
    return priced(
      line(db, {
        ...prices,
        ...kept,
        _key: 0n,
        _key_scf_stokkart: dish._key,
        _key_sis_doviz: keyOf(sent._key_sis_doviz) || TL_KEY,
        _key_rst_garson: keyOf(sent._key_rst_garson),
        stokadi: dish.aciklama,
        ...Object.fromEntries(
          ['miktar', 'birimfiyati', 'indirimorani', 'porsiyon', 'dovizkuru'].map(name => [
            name,
            decimal(sent[name]),
          ]),
        ),
      }),
    );
  });
}

export function newOrder({ db, now, today }: Pick<Ctx, 'db' | 'now' | 'today'>, values: Row): Row {
  const number = db.table('rst_siparis').length + 1;
  return db.add('rst_siparis', {
    fisno: `RST${String(number).padStart(6, '0')}`,
    tarih: today(),
    saat: timeText(now()),
    sonsiparissaati: timeText(now()),
    sonsiparistarihi: today(),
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

/** The whole order, paid or not. */
function total(order: Row): void {
  order.tumsiparistutari = money(sum(order.m_kalemler.filter((one: Row) => one.kalemturu !== 'O')));
}

function addLines(order: Row, lines: Row[], ctx: Ctx): Reply {
  order.m_kalemler.push(...lines);
  order.sonsiparissaati = timeText(ctx.now());
  total(order);
  return { key: order._key, result: { _key: order._key }, msg: 'Sipariş mutfağa iletildi.' };
}

function cover(params: Row, ctx: Ctx): Reply {
  const order = wantedOrder(ctx.db, params._key_rst_masa);
  const each = Number(params.kuvermiktari);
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

const wantedLines = (order: Row, keys: unknown[]): Row[] =>
  keys.map(key => {
    const found = unpaid(order).find(one => one._key === keyOf(key));
    if (!found) throw refuse('Satır bulunamadı, masa bu arada değişmiş.');
    return found;
  });

function closeIfEmpty(order: Row): void {
  if (!unpaid(order).length) order.durum = 'K';
}

function move(params: Row, ctx: Ctx): Reply {
  const { db } = ctx;
  const from = db.find(params._key_rst_siparis);
  if (from?.durum !== 'A') throw refuse('Masada açık sipariş yok.');
  const moves: Row[] = params.aktarilacakkalemler;
  const lines = wantedLines(
    from,
    moves.map(one => one.eskikalem._key),
  );
  for (const one of lines)
    if (from.hesap.includes(Number(one.kisino))) throw refuse('Hesabı alınmış satırlar taşınamaz.');
  const target = keyOf(params._key_rst_masa);
  if (target && !db.find(target)) throw refuse('Hedef masa bulunamadı.');
  const to = target
    ? (openOrder(db, target) ??
      newOrder(ctx, { _key_rst_masa: target, _key_rst_salon: db.find(target)!._key_rst_salon }))
    : from;
  for (const [i, one] of lines.entries()) {
    const count = Number(moves[i]!.aktarilanmiktar) || Number(one.miktar);
    const whole = Math.abs(count) >= Math.abs(Number(one.miktar));
    const moved = whole
      ? one
      : priced(line(db, { ...structuredClone(one), _key: 0n, miktar: decimal(count) }));
    if (whole) from.m_kalemler.splice(from.m_kalemler.indexOf(one), 1);
    else priced(Object.assign(one, { miktar: decimal(Number(one.miktar) - count) }));
    moved.kisino = String(params.secilikisi || 1);
    to.m_kalemler.push(moved);
  }
  total(from);
  total(to);
  closeIfEmpty(from);
  return { msg: 'Satırlar taşındı.' };
}

function moveTable(params: Row, { db }: Ctx): Reply {
  const from = wantedOrder(db, params._key_rst_masa_source);
  const table = db.find(params._key_rst_masa_dest);
  if (!table || table._key === from._key_rst_masa) throw refuse('Hedef masa hatalı.');
  const there = openOrder(db, table._key);
  if (!there) Object.assign(from, { _key_rst_masa: table._key, _key_rst_salon: table._key_rst_salon });
  else {
    there.m_kalemler.push(...from.m_kalemler);
    from.m_kalemler = [];
    total(there);
    from.durum = 'K';
  }
  return { msg: 'Masa taşındı.' };
}

function reprice(params: Row, { db }: Ctx): Reply {
  for (const { _key } of params.secilenler) {
    const order = openOrders(db).find(one => one.m_kalemler.some((own: Row) => own._key === keyOf(_key)));
    if (!order) throw refuse('Satır bulunamadı, masa bu arada değişmiş.');
    const [own] = wantedLines(order, [_key]) as [Row];
    own.birimfiyati = decimal(params.fiyat);
    own.indirimorani = decimal(params.indyuzde);
    priced(own);
    total(order);
  }
  return { msg: 'Fiyat güncellendi.' };
}

function inform(params: Row, { db }: Ctx): Reply {
  const order = db.find(params._key);
  if (order?.durum !== 'A') throw refuse('Masada açık sipariş yok.');
  for (const name of ['_key_scf_carikart', '_key_ote_poskarti', '_key_rst_odenmez'])
    order[name] = keyOf(params[name]);
  Object.assign(order, { masanotu: params.masanotu, kisisayisi: params.kisisayisi });
  return { msg: 'Masa bilgisi kaydedildi.' };
}

function bill(params: Row, { db }: Ctx): Reply {
  const order = db.find(params._key);
  if (order?.durum !== 'A') throw refuse('Masada açık sipariş yok.');
  const person = Number(params.kisino);
  const all = persons.filter(n => unpaid(order).some(one => Number(one.kisino) === n));
  const who = person ? [person] : all;
  order.hesap = params.hesapal
    ? [...new Set([...order.hesap, ...who])]
    : order.hesap.filter((n: number) => !who.includes(n));
  return { msg: params.hesapal ? 'Hesap alındı.' : 'Hesap iptal edildi.' };
}

const dishes = ({ db }: Ctx, heading: Row): Row[] =>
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

const commands: [name: string, run: (params: Row, ctx: Ctx) => Reply][] = [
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
      const order = db.find(params._key);
      if (order?.durum !== 'A') throw refuse('Masada açık sipariş yok.');
      order.sonyazdirilanmars = String(params.mars);
      return { msg: `Marş ${params.mars} mutfağa iletildi.` };
    },
  ],
  [
    'masakisidegerleri',
    (params, { db }) => {
      const order = db.find(params._key);
      if (order?.durum !== 'A') throw refuse('Masada açık sipariş yok.');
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

/** How money came in: a payment as the client names its kinds. */
function settle(order: Row, paying: Row, ctx: Ctx): void {
  const { db } = ctx;
  const person = Number(paying.secilikisi) || 0;
  const worth = (one: Row) => Number(one.tutar) * Number(one.dovizkuru || 1);
  const payments: Row[] = paying._odemeler.filter((one: Row) => Number(one.tutar));
  const counted = payments.filter(one => one.turu !== 'B');
  const paid = counted.reduce((all, one) => all + worth(one), 0);
  const inAdvance = paying.onodeme === true;
  const due = order._key_rst_odenmez ? 0 : owed(order, person);
  if (inAdvance ? paid <= 0 || paid > owed(order) + 0.005 : Math.abs(paid - due) > 0.005)
    throw refuse(`Ödenen tutar (${paid.toFixed(2)}) hesapla (${due.toFixed(2)}) uyuşmuyor.`);
  const card = db.find(paying._key_ote_poskarti);
  const account = db.find(paying._key_scf_carikart);
  if (payments.some(one => one.turu === 'O') && !card) throw refuse('Oda kredisi için pos kartı seçilmeli.');
  if (payments.some(one => one.turu === 'A') && !account)
    throw refuse('Açık hesap için cari kart seçilmeli.');

  const when = { tarih: ctx.today(), saat: timeText(ctx.now()) };
  for (const one of payments)
    db.add('rst_tahsilat', {
      ...when,
      ...one,
      fisno: order.fisno,
      _key_rst_siparis: order._key,
      _key_scf_kasakart: one.turu === 'P' || one.turu === 'B' ? keyOf(paying._key_scf_kasa) : 0n,
      _key_scf_carikart: one.turu === 'A' ? account!._key : 0n,
      tutar: money(worth(one)),
    });
  const onRoom = payments.filter(one => one.turu === 'O').reduce((all, one) => all + worth(one), 0);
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
      borc: money(onRoom),
      yereltutar: money(onRoom),
      yerelborc: money(onRoom),
      kdvtutari: money(onRoom - onRoom / 1.1),
      aciklama: `Restoran ${order.fisno}`,
    });
  const cash = payments.filter(one => one.turu === 'P').reduce((all, one) => all + worth(one), 0);
  order.nakitodenen = money(Number(order.nakitodenen) + cash);
  if (inAdvance) {
    order.m_kalemler.push(
      line(db, {
        kalemturu: 'O',
        stokadi: 'Ön Ödeme',
        birimfiyati: money(-paid),
        tutari: money(-paid),
        kisino: String(person || 1),
        onodemebilgi: payments,
      }),
    );
    return;
  }
  for (const one of unpaid(order)) if (!person || Number(one.kisino) === person) one.odemealindi = 'E';
  order.hesap = order.hesap.filter((n: number) => person && n !== person);
  closeIfEmpty(order);
}

const done = (order: Row, msg: string): Reply => ({ key: order._key, result: { _key: order._key }, msg });

export const orders: Record<string, Method> = {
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
  rst_masa_siparis_ekle({ kart }, ctx) {
    const { db } = ctx;
    const table = db.find(kart._key_rst_masa);
    if (!table) throw refuse('Masa bulunamadı.');
    const open = openOrder(db, table._key);
    for (const one of kart.__siparisler ?? [])
      if (open?.hesap.includes(Number(one.kisino)))
        throw refuse(`Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${one.kisino})`);
    const lines = received(db, kart);
    const order =
      open ??
      newOrder(ctx, {
        _key_rst_masa: table._key,
        _key_rst_salon: table._key_rst_salon,
        _key_rst_garson: lines[0]!._key_rst_garson,
        kisisayisi: Number(kart.kisisayisi) || 1,
      });
    return addLines(order, lines, ctx);
  },
  rst_odenmez_siparis_ekle({ kart }, ctx) {
    const account = ctx.db.find(kart._key_rst_odenmez);
    if (!account) throw refuse('Ödenmez Seçilmeli!');
    const lines = received(ctx.db, kart);
    const values = {
      siparisturu: 'O',
      _key_rst_odenmez: account._key,
      _key_rst_salon: keyOf(kart._key_rst_salon),
      _key_rst_garson: lines[0]!._key_rst_garson,
      durum: 'K',
    };
    return addLines(newOrder(ctx, values), lines, ctx);
  },
  rst_selfservis_ekle({ kart }, ctx) {
    const { db } = ctx;
    const paying = kart.__tahsilatlar;
    const known = db.find(kart._key_rst_siparis);
    if (known) {
      if (known.durum !== 'A') throw refuse('Bu hesap daha önce kapatılmış.');
      settle(known, paying, ctx);
      return done(known, 'Tahsilat gerçekleştirilmiştir.');
    }
    const lines = received(db, kart);
    // Refused before anything is stored.
    const trial = { ...paying, secilikisi: 0 };
    const due = sum(lines);
    const paid = paying._odemeler
      .filter((one: Row) => one.turu !== 'B')
      .reduce((all: number, one: Row) => all + Number(one.tutar) * Number(one.dovizkuru || 1), 0);
    if (Math.abs(due - paid) > 0.005)
      throw refuse(`Ödenen tutar (${paid.toFixed(2)}) hesapla (${due.toFixed(2)}) uyuşmuyor.`);
    const order = newOrder(ctx, {
      siparisturu: 'S',
      _key_rst_salon: keyOf(kart._key_rst_salon),
      _key_rst_garson: lines[0]!._key_rst_garson,
    });
    order.m_kalemler = lines;
    total(order);
    try {
      settle(order, trial, ctx);
    } catch (error) {
      db.remove('rst_siparis', order);
      throw error;
    }
    return done(order, 'Tahsilat gerçekleştirilmiştir.');
  },
  rst_satir_iade({ params }, { db }) {
    const order = openOrders(db).find(one => unpaid(one).some(own => own._key === keyOf(params._key)));
    if (!order) throw refuse('Satır bulunamadı, masa bu arada değişmiş.');
    const [own] = wantedLines(order, [params._key]) as [Row];
    if (order.hesap.includes(Number(own.kisino))) throw refuse('Hesabı alınmış satır iade edilemez.');
    const count =
      own.kalemturu === 'S' && !params._direksil ? Number(params.iptalmiktari) : Number(own.miktar);
    if (Math.abs(count) > Math.abs(Number(own.miktar)))
      throw refuse('İade miktarı sipariş miktarından fazla.');
    const left = Number(own.miktar) - count;
    if (left) priced(Object.assign(own, { miktar: decimal(left) }));
    else order.m_kalemler.splice(order.m_kalemler.indexOf(own), 1);
    total(order);
    closeIfEmpty(order);
    return { msg: `${own.stokadi} iade edildi.` };
  },
  rst_indirim_uygula({ params }, { db }) {
    const order = wantedOrder(db, params._key_rst_masa);
    const rate = Number(params.indirimorani);
    if (!(rate > 0 && rate <= 100)) throw refuse('İndirim oranı hatalı.');
    const own = unpaid(order).filter(
      one => one.kalemturu === 'S' && Number(one.kisino) === Number(params.kisino),
    );
    if (!own.length) throw refuse('İndirim yapılacak satır yok.');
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
  rst_masa_iptal({ params }, { db }) {
    const order = wantedOrder(db, params._key_rst_masa);
    order.durum = 'İ';
    return { msg: `${db.find(order._key_rst_masa)?.masano} numaralı masa iptal edildi.` };
  },
  rst_stok_siparisnotu_getir({ params }, { db }) {
    const dish = db.find(params._key_scf_stokkart);
    const heading = db.find(dish?._key_rst_menugrubu);
    const grilled = heading?.kodu === '20';
    const parts = grilled ? ['Soğan', 'Közlenmiş Biber', 'Domates', 'Lavaş'] : [];
    return {
      result: {
        siparisnotulistesi: heading?.ustgrup === 'Mutfak' ? db.table('rst_siparisnotu') : [],
        recetekalemleri: parts.map((stokaciklama, i) => ({ _key: i + 1, stokaciklama })),
      },
    };
  },
};

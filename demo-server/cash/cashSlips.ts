/** Cash slips of thirteen kinds, currency exchanges, and invoices that were paid at once. */
import { accountBookingOf } from '../accounts/accountBooking.ts';
import {
  type Area,
  type CallContext,
  type Db,
  decimal,
  newestFirst,
  type Row,
  refusal,
  timeOf,
} from '../core.ts';
import { removeDocument } from '../documents/documentLists.ts';
import { kinds as documents } from '../documents/kinds.ts';
import { keyOf } from '../json.ts';
import { rateOf } from '../system/company.ts';

/**
 * Keeps cash slips and currency exchanges, and turns them into ledger bookings that lists,
 * balances and reports read. slipBookings and exchangeBookings convert stored rows to lira each
 * time they are asked, so bookings are not stored and follow any change of a slip. The kind of a
 * slip decides its side: isIncoming puts the amount in borc or alacak, and a kind that it does not
 * name counts as outgoing. A new kind therefore needs an entry in slipKinds, which also fills the
 * choices in columnTitles, and, if it brings money in, one in isIncoming. The beforeStoring
 * functions guard the rules that the bookings rely on.
 */
const slipKinds: Record<string, string> = {
  TAH: 'Cari Hesap Tahsilat',
  ODM: 'Cari Hesap Ödeme',
  YAT: 'Bankaya Yatırılan',
  CEK: 'Bankadan Çekilen',
  ACBO: 'Açılış (Borç)',
  ACAL: 'Açılış (Alacak)',
  VRBO: 'Virman (Borç)',
  VRAL: 'Virman (Alacak)',
  KFBO: 'Kur Farkı (Borç)',
  KFAL: 'Kur Farkı (Alacak)',
  HZMT: 'Gider (Hizmet) Fişi',
  OTAH: 'Otel Tahsilat',
  OODM: 'Otel Ödeme',
};
/** Returns whether slips of this kind bring money into the cash box. */
const isIncoming = (turu: string) => ['TAH', 'CEK', 'ACBO', 'VRBO', 'KFBO', 'OTAH'].includes(turu);

/**
 * Stores slips of most kinds and two currency exchanges. One slip is locked, one has already been taken over by the
 * accountant.
 */
function seedCashSlips(db: Db) {
  // All calls of addSlip share this counter, so slip numbers follow the order of the calls. The
  // first box gets KS000001 for its opening and the next five numbers for its costs; the second
  // box starts at KS000007.
  let n = 0;
  // `day` counts from today, so negative values lie in the past. `more` is spread last and can
  // replace any default, such as the empty links or the lock.
  const addSlip = (box: Row, turu: string, day: number, amount: number, aciklama: string, more: Row = {}) => {
    // The first amount is what comes in, the second what goes out; one of them is zero. The
    // account's currency is the box's own, so the same two amounts also serve as borc_cari and
    // alacak_cari.
    const sides = [decimal(isIncoming(turu) ? amount : 0), decimal(isIncoming(turu) ? 0 : amount)];
    return db.add('scf_kasaislemleri', {
      fisno: `KS${String(++n).padStart(6, '0')}`,
      belgeno: turu === 'ACBO' ? '' : String(4100 + n),
      turu,
      tarih: db.day(day),
      saat: '09:30:00',
      _key_scf_kasa: box._key,
      _key_sis_sube: box._key_sis_sube,
      _key_sis_doviz: box._key_sis_doviz,
      dovizkuru: rateOf(db, box._key_sis_doviz, db.day(day)),
      _key_scf_carikart: 0n,
      _key_bcs_bankahesabi: 0n,
      _key_scf_hizmetkart: 0n,
      _key_scf_satiselemani: 0n,
      _key_sis_seviyekodu: 0n,
      _key_sis_ust_islem_turu: 0n,
      _key_sis_doviz_raporlama: db.dollar,
      raporlamadovizkuru: rateOf(db, db.dollar, db.day(day)),
      borc: sides[0],
      alacak: sides[1],
      _key_sis_doviz_cari: box._key_sis_doviz,
      borc_cari: sides[0],
      alacak_cari: sides[1],
      aciklama,
      kilitli: 'f',
      _key_scf_fatura: 0n,
      _key_scf_kasaislemleri_toplu: 0n,
      m_muhasebefisi_baglantilari: [],
      m_borcalacakesleme_baglantilari: [],
      m_odemeislemleri_baglantilari: [],
      m_restoranodeme_baglantilari: [],
      ...more,
    });
  };
  // Each cost comes with the code of the service card that it is booked on. If no card has the
  // code, the link stays empty.
  const costs: [string, string][] = [
    ['Kargo ücreti', 'TEM'],
    ['Çay ve şeker', 'TEM'],
    ['Şoför harcırahı', 'TEM'],
    ['Kırtasiye', 'TEM'],
    ['İnternet faturası', 'INT'],
  ];
  const services = db.table('scf_hizmetkart');
  for (const box of db.table('scf_kasakart')) {
    addSlip(box, 'ACBO', -88, 25000, 'Açılış');
    for (const [i, [cost, code]] of costs.entries()) {
      // The totals run from 186 to 738 and include 20 % tax. The first splits into 155.00 before
      // tax and 31.00 tax; taking the tax as the difference lets both parts add up to the total.
      const total = 186 + 138 * i;
      addSlip(box, 'HZMT', -60 + 11 * i, total, cost, {
        _key_scf_hizmetkart: services.find(row => row.hizmetkartkodu === code)?._key ?? 0n,
        matrah: decimal((total / 1.2).toFixed(2)),
        kdvoran: decimal(20),
        kdvtutari: decimal((total - total / 1.2).toFixed(2)),
      });
    }
  }
  const [main] = db.table('scf_kasakart') as [Row];
  // The dollar box must be the last one stored and the main box the first, since both are picked
  // by position. The boxes therefore have to exist before this function runs.
  const dollars = db.table('scf_kasakart').at(-1)!;
  for (const [i, amount] of [500, 1200].entries()) {
    const day = db.day(-20 * i - 12);
    const rate = rateOf(db, db.dollar, day);
    // Dollars come in and lira go out, both in the dollar box. The lira side is worked out from
    // the dollar side at the same rate, so the exchange meets the balance check in beforeStoring.
    db.add('scf_doviz_islem', {
      fisno: `DV${String(i + 1).padStart(6, '0')}`,
      belgeno: `DB${String(i + 1).padStart(4, '0')}`,
      tarih: day,
      _date: day,
      saat: '11:15:00',
      aciklama: 'Döviz İşlemi',
      _key_scf_kasa: dollars._key,
      _key_scf_carikart: db.table('scf_carikart')[4]?._key ?? 0n,
      _key_sis_doviz: db.dollar,
      tutari: decimal(amount),
      dovizkuru: rate,
      _key_sis_doviz2: db.lira,
      tutari2: decimal((amount * Number(rate)).toFixed(2)),
      dovizkuru2: decimal(1),
      _key_sis_doviz_raporlama: db.dollar,
      raporlamadovizkuru: rate,
      _key_giden: db.nextKey(),
    });
  }
  const [bank] = db.table('bcs_bankahesabi');
  const accounts = db.table('scf_carikart');
  // The three receipts lie 9, 6 and 3 days back and come from the first, third and fifth account.
  for (const [i, amount] of [12500, 4800, 730.5].entries())
    addSlip(main, 'TAH', -9 + 3 * i, amount, 'Nakit tahsilat', {
      _key_scf_carikart: accounts[2 * i]?._key ?? 0n,
    });
  addSlip(main, 'ODM', -5, 2250, 'Nakliye avansı', { _key_scf_carikart: accounts[7]?._key ?? 0n });
  addSlip(main, 'YAT', -4, 10000, 'Haftalık yatırma', { _key_bcs_bankahesabi: bank?._key ?? 0n });
  const booked = addSlip(main, 'TAH', -30, 9000, 'Muhasebeleşti', {
    _key_scf_carikart: accounts[1]?._key ?? 0n,
  });
  // The link is set on the row that db.add returned; it marks the slip as taken over by the
  // accountant.
  booked.m_muhasebefisi_baglantilari = [{ _key: db.nextKey(), fisno: 'MF000012' }];
  // The lock makes both removeSlip and the check before storing refuse this slip.
  addSlip(main, 'CEK', -28, 5000, 'Kasa desteği', { _key_bcs_bankahesabi: bank?._key ?? 0n, kilitli: 't' });
}

/** Returns each cash slip as a booking in lira. */
const slipBookings = (db: Db): Row[] =>
  db.table('scf_kasaislemleri').map(row => {
    // Converts one side to lira and rounds it to cents: 100 at a rate of 32.5 becomes 3250.00. A
    // missing or zero rate counts as 1. It reads the stored row, so an amount is not converted
    // twice.
    const local = (name: string) =>
      decimal((Number(row[name] || 0) * (Number(row.dovizkuru) || 1)).toFixed(2));
    const isIn = isIncoming(row.turu);
    // The spread comes first, so the lira amounts replace those of the slip, which live on in
    // dovizborc and dovizalacak. The side that does not fit the kind becomes zero, whatever the
    // slip has there. The box is repeated as _key_scf_kasakart, the name by which statements and
    // lists look it up.
    return {
      ...row,
      tip: 'KASAISLEM',
      turuack: slipKinds[row.turu] ?? '',
      _key_scf_kasakart: row._key_scf_kasa,
      dovizborc: isIn ? row.borc : decimal(0),
      dovizalacak: isIn ? decimal(0) : row.alacak,
      borc: isIn ? local('borc') : decimal(0),
      alacak: isIn ? decimal(0) : local('alacak'),
      vade: row.tarih,
      kasa: 'K',
    };
  });

/**
 * Creates the function that returns cash slips as the other account has them; `reference`: the slip's link to that
 * account.
 */
const bookingsOnOtherSide = (reference: string) => (db: Db) =>
  slipBookings(db)
    .filter(row => row[reference])
    .map(row => accountBookingOf(row, db));

/** Returns two bookings for each currency exchange: what came in, and what went out. */
const exchangeBookings = (db: Db): Row[] =>
  db.table('scf_doviz_islem').flatMap(row => {
    // `n` is the ending of the field names: '' reads tutari and dovizkuru, '2' reads tutari2 and
    // dovizkuru2. For 500 dollars bought at 32, the first booking brings in 500 dollars or 16000
    // lira, and the second takes out 16000 lira at rate 1, so the lira balance of the box stays
    // the same.
    const createBooking = (n: '' | '2', isIn: boolean): Row => {
      const amount = row[`tutari${n}`];
      const local = decimal((Number(amount) * Number(row[`dovizkuru${n}`])).toFixed(2));
      // Both bookings come from one stored row, so the outgoing one takes _key_giden as its key.
      // Without it, two ledger rows would share a key. The kinds KFBO and KFAL only express the
      // side here, since turuack and bilgi mark the row as an exchange.
      return {
        ...row,
        _key: isIn ? row._key : row._key_giden,
        turu: isIn ? 'KFBO' : 'KFAL',
        turuack: 'Döviz İşlemi',
        bilgi: 'D',
        tip: 'KASAISLEM',
        _key_kaynak1: isIn ? row._key : 0n,
        _key_kaynak2: isIn ? 0n : row._key,
        _key_scf_kasakart: row._key_scf_kasa,
        _key_prj_proje: 0n,
        _key_sis_sube: db.find(row._key_scf_kasa)?._key_sis_sube ?? 0n,
        _key_sis_doviz: row[`_key_sis_doviz${n}`],
        dovizborc: isIn ? amount : decimal(0),
        dovizalacak: isIn ? decimal(0) : amount,
        borc: isIn ? local : decimal(0),
        alacak: isIn ? decimal(0) : local,
      };
    };
    return [createBooking('', true), createBooking('2', false)];
  });

/** Returns whether a document's line was made from this order, directly or through a dispatch note. */
const comesFromOrder = (line: Row | undefined, order: bigint, db: Db): boolean =>
  !!line &&
  (db.find(line._key_scf_siparis_kalemi)?._key_scf_siparis === order ||
    comesFromOrder(db.find(line._key_scf_irsaliye_kalemi), order, db));

/**
 * Returns the account bookings of one invoice, or of all invoices of one order, each with what is then left to pay.
 * Without a key: of all invoices.
 */
function listInvoicePayments({ params }: Row, ctx: CallContext): Row[] {
  // The open amount runs on through all rows that are returned, in ledger order. An invoice of
  // 1000 followed by a payment of 400 gives 1000 and then 600. With several invoices it is what is
  // left of them together.
  let open = 0;
  const wanted = keyOf(params?._key);
  // The key may be that of an invoice or of an order, so both are tried. An order matches as soon
  // as one line of the invoice comes from it, even if other lines do not.
  const isWanted = (invoice: bigint) =>
    !wanted ||
    invoice === wanted ||
    !!ctx.db.find(invoice)?.m_kalemler.some((line: Row) => comesFromOrder(line, wanted, ctx.db));
  return ctx
    .ledger('cari')
    .filter(row => row._key_scf_fatura && isWanted(row._key_scf_fatura))
    .map(row => {
      // This changes `open` while mapping, so unwanted rows must be filtered out before, and the
      // order of the rows matters.
      open += Number(row.borc) - Number(row.alacak);
      // The name of the payment plan comes first; without a plan, a cash slip is called 'Nakit'
      // and other bookings keep the name of their kind.
      const kind =
        ctx.db.find(row._key_scf_odeme_plani)?.aciklama ?? (row.tip === 'KASAISLEM' ? 'Nakit' : row.turuack);
      // Purchases make the running amount negative. The list shows its size without the sign.
      return { ...row, fisturu: kind, kalantutar: decimal(Math.abs(open).toFixed(2)) };
    });
}

/** Returns all movements of cash boxes, newest first: slips, exchanges and paid invoices. */
const listSlips = (_: Row, ctx: CallContext): Row[] =>
  ctx
    .ledger('kasa')
    .map((row): Row => {
      // The name shown is that of the account, else of the bank account, else of the service. If a
      // slip has both an account and a bank account, the account wins.
      const other = ctx.db.find(row._key_scf_carikart) ?? ctx.db.find(row._key_bcs_bankahesabi);
      const service = ctx.db.find(row._key_scf_hizmetkart);
      // Not every booking in this ledger has the same fields, so missing ones get a default here.
      // A booking without currency amounts shows its lira amounts instead.
      return {
        ...row,
        dovizborc: row.dovizborc ?? row.borc,
        dovizalacak: row.dovizalacak ?? row.alacak,
        kasaadi: ctx.db.find(row._key_scf_kasakart)?.adi ?? '',
        kasacaribanka: other?.unvan ?? other?.hesapadi ?? service?.aciklama ?? '',
        bilgi: row.bilgi ?? '',
        kilitli: row.kilitli ?? 'f',
        _key_scf_fatura: row._key_scf_fatura ?? 0n,
        _key_scf_kasaislemleri_toplu: row._key_scf_kasaislemleri_toplu ?? 0n,
      };
    })
    .sort((a, b) => `${b.tarih} ${b.saat ?? ''}`.localeCompare(`${a.tarih} ${a.saat ?? ''}`));

/**
 * Deletes the cash slip, currency exchange or paid invoice that has this key. Throws a refusal if there is none, or if
 * the slip is locked.
 */
function removeSlip({ key, params }: Row, ctx: CallContext) {
  const { db } = ctx;
  // The key alone does not tell what it belongs to, so slips, exchanges and finally invoices are
  // tried in turn.
  const own = db.table('scf_kasaislemleri').find(row => row._key === keyOf(key));
  if (own) {
    // The lock is checked before anything is removed, so a refused slip stays as it was.
    if (own.kilitli === 't') throw refusal('Belge kilitlenmiştir. Silinemez!');
    db.remove('scf_kasaislemleri', own);
    return { msg: `${own.fisno} numaralı kasa fişi silindi.` };
  }
  // An exchange has two rows in the list, with either of its two keys. Deleting one deletes both.
  const isIt = (row: Row) => [row._key, row._key_giden].includes(keyOf(key));
  const exchange = db.table('scf_doviz_islem').find(isIt);
  if (exchange) {
    db.remove('scf_doviz_islem', exchange);
    return { msg: `${exchange.fisno} numaralı döviz işlemi silindi.` };
  }
  // What is left can only be the booking of an invoice that was paid at once. It has no cash slip
  // of its own, so the invoice behind it is removed as a whole.
  const booking = ctx.ledger('kasa').find(row => row._key === keyOf(key));
  const invoice = booking && db.find(booking._key_scf_fatura);
  if (!invoice) throw refusal('Kayıt bulunamadı.');
  return removeDocument(documents.FAT, invoice, params, db);
}

/**
 * The area in index.ts spreads this object and then sets seed, forms, computedLists and
 * columnTitles itself. It has to merge these four again, or the ones from here would be lost.
 */
export const cashSlips = {
  seed: seedCashSlips,
  forms: {
    scf3201: [
      'scf_doviz_islem',
      {
        'Döviz İşlemi': `*_key_scf_kasa *_key_scf_carikart _key_sis_doviz tutari dovizkuru _key_sis_doviz2 tutari2
          dovizkuru2 *tarih saat fisno# belgeno aciklama _key_sis_doviz_raporlama raporlamadovizkuru`,
      },
    ],
    scf3101: [
      'scf_kasaislemleri',
      {
        'Kasa Fişi': `!turu *_key_scf_kasa _key_scf_carikart _key_bcs_bankahesabi _key_scf_hizmetkart
          _key_ote_rezervasyonkarti __private.islemyapan odemeturu borc alacak _key_sis_doviz dovizkuru borc_cari alacak_cari _key_sis_doviz_cari
          matrah kdvoran kdvtutari tevkifatorani tevkifattutari stopajorani stopajtutari ovtutari kdvdurum
          aciklama *tarih saat fisno# belgeno _key_sis_sube _key_scf_satiselemani _key_sis_seviyekodu
          _key_sis_ust_islem_turu _key_sis_doviz_raporlama raporlamadovizkuru`,
      },
    ],
  } satisfies Area['forms'],
  ledgers: {
    // Exchanges enter only the ledger of the cash boxes. The two other ledgers take slips alone,
    // and only those whose link to an account or bank account is not zero.
    kasa: (db: Db) => [...slipBookings(db), ...exchangeBookings(db)],
    cari: bookingsOnOtherSide('_key_scf_carikart'),
    banka: bookingsOnOtherSide('_key_bcs_bankahesabi'),
  },
  computedLists: {
    scf_kasaislemleri_listele: listSlips,
    scf_fatura_odeme_listele: listInvoicePayments,
    // The list of exchanges has the day in `_date`, too.
    scf_doviz_islem_listele: (_: Row, { db }: CallContext) =>
      db
        .table('scf_doviz_islem')
        .map((row): Row => ({ ...row, _date: row.tarih }))
        .sort(newestFirst),
  },
  methods: {
    scf_kasaislemleri_sil: removeSlip,
    // Passes the call on under the other name of the same deletion, with its arguments unchanged.
    scf_toplu_taksit_fisi_sil: (args: Row, ctx: CallContext) => ctx.call('scf_toplu_taksit_sil', args),
  },
  beforeStoring: {
    scf_doviz_islem(row: Row, { db }: CallContext) {
      // Both sides are compared by their value in lira, the amount times its rate.
      const [incoming, outgoing] = ['', '2'].map(
        n => Number(row[`tutari${n}`]) * Number(row[`dovizkuru${n}`]),
      );
      // Amounts are rounded to cents in their own currency, so the two sides may differ by half a cent.
      const half = 0.005 * Math.max(Number(row.dovizkuru), Number(row.dovizkuru2));
      // Written as `!(… > 0)`, the test also refuses an incoming value that is not a number. The
      // tiny addition absorbs errors of floating point arithmetic.
      if (!(incoming! > 0) || Math.abs(incoming! - outgoing!) > half + 1e-6)
        throw refusal(
          `İşlem dengede değil: alınan ${incoming!.toFixed(2)}, verilen ${outgoing!.toFixed(2)}.`,
        );
      // An exchange that is changed keeps its second key, so its outgoing booking can still be
      // found by it.
      row._key_giden ||= db.nextKey();
      row._date = row.tarih;
    },
    scf_kasaislemleri(row: Row, ctx: CallContext, old?: Row) {
      // The stored slip decides, not the new values, so a change cannot lift the lock and alter
      // the slip in one go.
      if (old?.kilitli === 't') throw refusal('Belge kilitlenmiştir. Değiştirilemez!');
      // The kind must be known before the amount is checked, because it decides which side counts.
      if (!slipKinds[row.turu]) throw refusal('Fiş türü belirtilmemiş.');
      if (!row._key_scf_kasa) throw refusal('Kasa seçilmemiş.');
      // Only the side that fits the kind is tested: a 'TAH' slip with its amount in alacak is
      // refused, since slipBookings would book it as zero. An amount that is missing or not a
      // number fails as well.
      const amount = Number(isIncoming(row.turu) ? row.borc : row.alacak);
      if (!(amount > 0)) throw refusal('Tutar sıfırdan büyük olmalıdır.');
      // A time that was entered stays; only an empty one is filled with the current time.
      row.saat ||= timeOf(ctx.now());
    },
  },
  sampleRows: {
    scf_kasaislemleri_toplu: [6, 'fisno tarih _key_scf_kasa borc alacak', {}],
    scf_taksit: [
      14,
      'numarasi vade _key_scf_carikart tutar',
      { turu: 'Satış|Satış|Alış', durum: 'Açık|Açık|Ödendi', tutar: [400, 2600] },
    ],
    scf_toplu_taksit: [
      5,
      'fisno tarih _key_sis_sube tutar',
      {
        turu: 'Satış',
        tutar: [4000, 26000],
        yereltutar: [4000, 26000],
        // The row number serves as the distance in days, so each further row is one day older.
        _date: (i: number, db: Db) => db.day(-i),
      },
    ],
    scf_banka_odeme_plani: [
      4,
      'kodu aciklama',
      { aciklama: 'Tek Çekim|3 Taksit|6 Taksit|9 Taksit', elt_txt: 'Evet' },
    ],
  } satisfies Area['sampleRows'],
  joinedColumns: {
    kasakodu: ['_key_scf_kasa.kasakartkodu'],
    dovizturu2: ['_key_sis_doviz2.adi'],
    kasaadi: ['_key_scf_kasa.adi'],
  },
  parameters: {
    'mob.yazdirma.kasafisi': 'E',
    'scf.sif.hizlisatis.odemeplanikutulari': 'E',
    'sis.doviz.cikis': 0,
    'scf.belgeno.kasafisi': 'E',
    'scf.kasafisi.giderfisi_ontanimlikdv_orani': '20',
    'scf.kasafisi.giderfisi_ontanimlistopaj_orani': '0',
  },
  columnTitles: `
    scf_kasaislemleri.turu   Fiş Türü        ${Object.entries(slipKinds)
      .map(kind => kind.join('='))
      .join('|')}
    _key_scf_kasa            Kasa            lookup:scf_kasakart
    islemyapan               İşlem Yapan     0=Genel
    scf_kasaislemleri.odemeturu  Ödeme Türü  A=Acente|E=Ekstra
    borc                     Borç
    alacak                   Alacak
    scf_doviz_islem.tutari   Alınan Tutar    numeric
    tutari2                  Verilen Tutar   numeric
    scf_doviz_islem._key_sis_doviz2  Verilen Döviz  lookup:sis_doviz
    dovizkuru2               Verilen Kuru    numeric:4
    borc_cari                Tutar (Cari)    numeric
    alacak_cari              Tutar (Cari)    numeric
    _key_sis_doviz_cari      Cari Dövizi     lookup:sis_doviz
    _key_sis_doviz_raporlama Raporlama Dövizi  lookup:sis_doviz
    raporlamadovizkuru       Raporlama Kuru  numeric:4
    matrah                   Matrah          numeric
    kdvoran                  KDV Oranı       numeric:0
    kdvtutari                KDV Tutarı      numeric
    kdvdurum                 ÖTV Vergiye Dahil  H=Hayır|E=Evet
    tevkifatorani            Tevkifat Oranı  =Yok|2/10=2/10|3/10=3/10|5/10=5/10|7/10=7/10|9/10=9/10
    tevkifattutari           Tevkifat Tutarı  numeric
    stopajorani              Stopaj Oranı    numeric:0
    stopajtutari             Stopaj Tutarı   numeric
    ovtutari                 ÖTV Tutarı      numeric
  `,
};

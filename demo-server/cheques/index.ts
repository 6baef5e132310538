/** Cheques and promissory notes. They come in, are passed on and are paid by cheque slips (`bcs_cs_bordro`). */
import { type Area, type CallContext, type Db, decimal, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { rateOf } from '../system/company.ts';
import { chequeReports as reports } from './chequeReports.ts';

/**
 * The keys are the values that `newChequeKind` gives to a cheque's `turu`; `listCheques` takes the
 * text from here.
 */
const chequeKinds: Record<string, string> = {
  CEK_MST: 'Müşteri Çeki',
  CEK_KND: 'Kendi Çekimiz',
  SNT_MST: 'Müşteri Senedi',
  SNT_KND: 'Kendi Senedimiz',
};

/**
 * These fields steer the whole module. `newChequeKind` decides whether `completeSlip` creates
 * cheques and whether users may enter the slip. `account` and `bank` decide whether `slipBookings`
 * makes a booking; CC_BT has neither, as handing cheques to the bank moves no money yet.
 */
interface SlipKind {
  /** Title of the kind. */
  name: string;
  /** Where the slip's cheques are from then on. */
  chequeState: string;
  /** Kind of the new cheques that the slip brings in. Without one it moves cheques that are already there. */
  newChequeKind?: string;
  /** Side on which the slip is booked on the customer's or supplier's account. */
  account?: 'borc' | 'alacak';
  /** Side on which the slip is booked on the bank account. */
  bank?: 'borc' | 'alacak';
}

/** Kinds of cheque slips. Users enter only those that bring in new cheques; the server makes the others. */
const slipKinds: Record<string, SlipKind> = {
  CG: { name: 'Çek Giriş', chequeState: 'Portföyde', newChequeKind: 'CEK_MST', account: 'alacak' },
  SG: { name: 'Senet Giriş', chequeState: 'Portföyde', newChequeKind: 'SNT_MST', account: 'alacak' },
  CC_CH: {
    name: 'Çek Çıkış - Cari Hesaba',
    chequeState: 'Cariye Verildi',
    newChequeKind: 'CEK_KND',
    account: 'borc',
  },
  SC_CH: {
    name: 'Senet Çıkış - Cari Hesaba',
    chequeState: 'Cariye Verildi',
    newChequeKind: 'SNT_KND',
    account: 'borc',
  },
  CC_BT: { name: 'Çek Çıkış - Bankaya Tahsile', chequeState: 'Bankada Tahsilde' },
  CB_TH: { name: 'Bankadan Çek Tahsilatı', chequeState: 'Tahsil Edildi', bank: 'borc' },
  CB_KR: { name: 'Karşılıksız Çek', chequeState: 'Karşılıksız', account: 'borc' },
  CK_OD: { name: 'Çek Ödemesi', chequeState: 'Ödendi', bank: 'alacak' },
};

/** Returns the next number of a table, such as "CS000012". */
const createNumber = (db: Db, table: string, prefix: string) =>
  prefix + String(db.table(table).length + 1).padStart(6, '0');
/** Returns a cheque's amount in kuruş. */
const localCents = (line: Row) => Math.round(Number(line.tutar) * Number(line.dovizkuru || 1) * 100);
/** Returns the sum of a slip's cheques in lira. */
const slipTotal = (row: Row) =>
  decimal((row.m_ceksenet.reduce((sum: number, line: Row) => sum + localCents(line), 0) / 100).toFixed(2));

/** Numbers a new slip and returns it. Stores the new cheques that it brings in. */
function completeSlip(db: Db, row: Row): Row {
  const { newChequeKind } = slipKinds[row.turu]!;
  // The slip must hold the very rows of the cheque table, because `slipsWithCheque` compares
  // objects. Each cheque is added before the next one is numbered, so with four stored, two new
  // ones become P000005 and P000006. A rate given on the line wins over the rate of the slip's
  // date.
  if (newChequeKind)
    row.m_ceksenet = row.m_ceksenet.map((line: Row) =>
      db.add('bcs_ceksenet', {
        ...line,
        portfoyno: createNumber(db, 'bcs_ceksenet', 'P'),
        turu: newChequeKind,
        dovizkuru: line.dovizkuru_iliski || rateOf(db, line._key_sis_doviz, row.bordrotarihi),
        _key_scf_carikart: row._key_kodu,
      }),
    );
  // The slip itself isn't in the table yet: with 11 stored it becomes CS000012.
  row.bordrono = createNumber(db, 'bcs_cs_bordro', 'CS');
  // Some joined list columns look for the branch under this second name.
  row._key_sis_sube_source = row._key_sis_sube;
  return row;
}

/**
 * Relies on at least 28 accounts, two branches and one bank account being there already. The slips
 * of one cheque must be added in the order in which they happened, since the last one gives its
 * state.
 */
function seed(db: Db) {
  const accounts = db.table('scf_carikart');
  const branches = db.table('sis_sube');
  const bank = db.table('bcs_bankahesabi')[0]!;
  // Returns the cheques as the slip holds them, so that later slips can move the same objects. It
  // calls `completeSlip` directly, as the checks for entered slips refuse kinds such as CC_BT.
  // `more` comes last and overrides the defaults.
  const addSlip = (turu: string, day: number, lines: Row[], more: Row): Row[] =>
    db.add(
      'bcs_cs_bordro',
      completeSlip(db, {
        turu,
        bordrotarihi: db.day(day),
        saat: '11:20:00',
        aciklama: '',
        _key_kodu: 0n,
        _key_bcs_bankahesabi: 0n,
        _key_sis_sube: branches[0]!._key,
        _key_scf_satiselemani: 0n,
        _key_sis_ust_islem_turu: 0n,
        _key_sis_seviyekodu: 0n,
        _key_sis_doviz_raporlama: db.dollar,
        raporlamadovizkuru: rateOf(db, db.dollar, db.day(day)),
        m_ceksenet: lines,
        ...more,
      }),
    ).m_ceksenet;
  // `due` is a day offset like that of the slips, and `tutar` is in lira at a rate of 1. `more`
  // overrides any of the defaults.
  const createCheque = (serino: string, due: number, tutar: number, more: Row = {}): Row => ({
    serino,
    vade: db.day(due),
    tutar: decimal(tutar),
    toplamtutar: decimal(tutar),
    tutar_cari: decimal(tutar),
    borclu: '',
    bankaadi: '',
    subekodu: '',
    muhabirsube: '',
    hesapno: '',
    iban: '',
    _key_sis_doviz: db.lira,
    _key_sis_doviz_cari: db.lira,
    dovizkuru_iliski: decimal(1),
    _key_bcs_bankahesabi: 0n,
    _key_muh_masrafmerkezi: 0n,
    _key_scf_malzeme_baglantisi: 0n,
    senettarihi: '',
    pul: decimal(0),
    cirolu: 'H',
    kefil: '',
    kefilbilgi: '',
    kefil2: '',
    kefil2bilgi: '',
    aciklama: '',
    ...more,
  });

  const tailor = accounts[21]!;
  const drawn = {
    borclu: tailor.unvan,
    bankaadi: 'Gökserpin Bankası',
    subekodu: '00101',
    muhabirsube: 'Çarşı',
    hesapno: '6299301',
  };
  // In kuruş this is 3 × 1,850,000 + 1,849,995 = 7,399,995, so the customer is credited with
  // 73,999.95 lira.
  const four = addSlip(
    'CG',
    -95,
    [
      createCheque('0048211', -65, 18500, drawn),
      createCheque('0048212', -35, 18500, drawn),
      createCheque('0048213', 4, 18500, drawn),
      createCheque('0048214', 26, 18499.95, drawn),
    ],
    { _key_kodu: tailor._key, aciklama: 'Bahar siparişi, dört taksit' },
  );
  const atBank = { _key_bcs_bankahesabi: bank._key };
  // From here the four cheques part: the first is collected, the second bounces, the third stays
  // at the bank and the fourth in the portfolio. The bounced one debits the customer with 18,500
  // again.
  addSlip('CC_BT', -70, four.slice(0, 3), atBank);
  addSlip('CB_TH', -64, four.slice(0, 1), atBank);
  addSlip('CB_KR', -33, four.slice(1, 2), { _key_kodu: tailor._key, aciklama: 'Hesap bakiyesi yetersiz' });
  const supplier = accounts[24]!;
  const own = { ...atBank, borclu: 'Yelduran Grup Ticaret ve Turizm A.Ş.' };
  // Own cheques debit the supplier with 84,000 at once. The bank is credited with 42,000 only by
  // the CK_OD slip for the first one; the second stays 'Cariye Verildi'.
  const given = addSlip(
    'CC_CH',
    -40,
    [createCheque('7700101', -10, 42000, own), createCheque('7700102', 20, 42000, own)],
    {
      _key_kodu: supplier._key,
    },
  );
  addSlip('CK_OD', -10, given.slice(0, 1), atBank);
  const builder = accounts[27]!;
  addSlip(
    'SG',
    -18,
    [
      createCheque('SNT0007', 42, 9750.4, {
        borclu: builder.unvan,
        senettarihi: db.day(-18),
        kefil: 'Ahu Tuzkavak',
      }),
    ],
    { _key_kodu: builder._key, _key_sis_sube: branches[1]!._key },
  );
}

/**
 * Creates the function that returns the slips as bookings on accounts or on bank accounts. `reference`: the booking's
 * link to the account; `from`: the slip's field that has its key.
 */
const slipBookings = (side: 'account' | 'bank', reference: string, from: string) => (db: Db) =>
  db.table('bcs_cs_bordro').flatMap((row): Row[] => {
    // Picks the field named by `side`, so one function serves both ledgers. A CG slip has
    // `account` but no `bank` and appears in the account ledger alone.
    const { name, [side]: on } = slipKinds[row.turu]!;
    if (!on) return [];
    // The currency is lira because `slipTotal` has already converted each cheque at its own rate.
    // The side that isn't booked gets 0. The due date is that of the slip's last cheque, so a slip
    // must have at least one; `beforeStoring` refuses empty ones.
    return [
      {
        _key: row._key,
        [reference]: row[from],
        _key_sis_sube: row._key_sis_sube,
        _key_sis_doviz: db.lira,
        _key_sis_ust_islem_turu: row._key_sis_ust_islem_turu,
        tip: 'CEK-SENET',
        bilgi: 'Ç',
        turu: row.turu,
        turuack: name,
        tarih: row.bordrotarihi,
        saat: row.saat,
        fisno: row.bordrono,
        belgeno: '',
        aciklama: row.aciklama,
        borc: on === 'borc' ? slipTotal(row) : decimal(0),
        alacak: on === 'alacak' ? slipTotal(row) : decimal(0),
        vade: row.m_ceksenet.at(-1).vade,
      },
    ];
  });

/** Returns the slips that a cheque has gone through, the first one first. */
const slipsWithCheque = (db: Db, cheque: Row): Row[] =>
  db.table('bcs_cs_bordro').filter(row => row.m_ceksenet.includes(cheque));

/** Returns name and code of the account or bank account that a slip is about. */
const holderOf = (db: Db, row: Row) => {
  // The account comes first; the bank account counts when no record has the key in `_key_kodu`, as
  // for a CC_BT slip, where it is 0n. The two kinds of record name their columns differently,
  // hence the pairs of fields below.
  const one = db.find(row._key_kodu) ?? db.find(row._key_bcs_bankahesabi);
  return { hesap: one?.unvan ?? one?.hesapadi ?? '', hesapkodu: one?.carikartkodu ?? one?.hesapkodu ?? '' };
};

/** Returns all cheques, newest first, each with its present state. */
const listCheques = (_: Row, { db }: CallContext): Row[] =>
  db
    .table('bcs_ceksenet')
    .map((row): Row => {
      // A cheque's state isn't stored but follows from its last slip, so adding a slip is enough
      // to change it. The first sample cheque went through CG, CC_BT and CB_TH: it shows 'Tahsil
      // Edildi' and a count of 3. Without any slip the state is ''.
      const slips = slipsWithCheque(db, row);
      const durumu = slipKinds[slips.at(-1)?.turu]?.chequeState ?? '';
      const cari = db.find(row._key_scf_carikart)?.unvan ?? '';
      return {
        ...row,
        turu_txt: chequeKinds[row.turu],
        durumu,
        durumuack: durumu,
        cari,
        firmaadi: cari,
        bordrosayisi: slips.length,
      };
    })
    .reverse();

/** Returns all cheque slips, newest first. */
const listSlips = (_: Row, { db }: CallContext): Row[] =>
  db
    .table('bcs_cs_bordro')
    .map((row): Row => {
      // The mapping makes a new array, so turning it round leaves the table's own order alone.
      // `slipsWithCheque` needs that order to know which slip is the last.
      const { hesap, hesapkodu } = holderOf(db, row);
      return {
        ...row,
        turuack: slipKinds[row.turu]!.name,
        toplamtutar: slipTotal(row),
        hesap,
        hesapkodu,
        firmaadi: hesap,
      };
    })
    .reverse();

/** Returns the slips that one cheque, or each of them, has gone through, the last one first. */
const listMovements = ({ params }: Row, { db }: CallContext): Row[] =>
  db
    .table('bcs_ceksenet')
    .filter(row => !params?._key || row._key === keyOf(params._key))
    .flatMap(cheque =>
      slipsWithCheque(db, cheque).map(
        (row): Row => ({
          _key: row._key,
          _key_sis_sube: row._key_sis_sube,
          bordrono: row.bordrono,
          turu: slipKinds[row.turu]!.name,
          vadetarihi: cheque.vade,
          saat: row.saat,
          hesap: holderOf(db, row).hesap,
          aciklama: row.aciklama,
          toplamtutar: decimal(localCents(cheque) / 100),
        }),
      ),
    )
    .reverse();

/** Creates the filter for other cheques with the same number, bank and debtor. */
const isSameCheque = (a: Row) => (b: Row) =>
  a !== b && a.serino === b.serino && a.bankaadi === b.bankaadi && a.borclu === b.borclu;

export const area: Area = {
  lists: {
    bcs2010: 'bcs_ceksenet_hareket',
  },
  rights: 'bcs bcs2000*:05 bcs2100:01-02',
  reports,
  seed,
  forms: {
    bcs2001: [
      'bcs_ceksenet',
      {
        Genel: `!portfoyno *serino *vade *tutar *_key_sis_doviz *dovizkuru *borclu _key_scf_carikart bankaadi subekodu
          muhabirsube hesapno iban _key_bcs_bankahesabi senettarihi pul cirolu kefil kefilbilgi kefil2 kefil2bilgi
          _key_muh_masrafmerkezi _key_scf_malzeme_baglantisi aciklama`,
      },
    ],
    bcs2101: [
      'bcs_cs_bordro',
      {
        Bordro: `*_key_kodu *bordrotarihi aciklama _key_sis_sube _key_scf_satiselemani _key_sis_ust_islem_turu
          _key_sis_seviyekodu _key_sis_doviz_raporlama raporlamadovizkuru`,
        'm_ceksenet:bcs_ceksenet Çek-Senetler': `*serino# *vade *tutar *borclu bankaadi subekodu muhabirsube hesapno iban
          _key_bcs_bankahesabi cirolu aciklama *_key_sis_doviz *dovizkuru_iliski _key_sis_doviz_cari ~bankahesapdovizi
          ~_key_scf_carikart`,
      },
    ],
  },
  ledgers: {
    cari: slipBookings('account', '_key_scf_carikart', '_key_kodu'),
    banka: slipBookings('bank', '_key_bcs_bankahesabi', '_key_bcs_bankahesabi'),
  },
  computedLists: {
    bcs_ceksenet_listele: listCheques,
    bcs_ceksenet_hareket_listele: listMovements,
    bcs_cs_bordro_listele: listSlips,
  },
  beforeStoring: {
    bcs_ceksenet(row, { db }, old) {
      // The first slip is the one that brought the cheque in, so only a second one locks it. A new
      // cheque has no `old` and passes.
      const isProcessed = old && slipsWithCheque(db, old).length > 1;
      const fixed = ['tutar', 'vade', '_key_sis_doviz', 'dovizkuru'];
      // Compares as text, so equal values held in different objects or types don't count as a
      // change. Other fields, such as the debtor, can still be changed.
      if (isProcessed && fixed.some(name => String(row[name]) !== String(old[name])))
        throw refusal('İşlem görmüş çek-senedin tutarı, dövizi ve vadesi değiştirilemez.');
    },
    bcs_cs_bordro(row, ctx, old) {
      const { db } = ctx;
      // The cheques of a stored slip are in the table already; completing the slip again would add
      // them a second time.
      if (old) throw refusal('Kaydedilmiş bordro değiştirilemez.');
      // The fallback turns an unknown kind into the refusal below instead of a type error. Kinds
      // that only move cheques, such as CB_TH, are refused by the same test.
      const { newChequeKind } = slipKinds[row.turu] ?? {};
      if (!newChequeKind) throw refusal('Bordro türü belirtilmemiş.');
      if (!row._key_kodu) throw refusal('Cari hesap seçilmemiş.');
      if (!row.m_ceksenet?.length) throw refusal('Bordroda çek-senet yok.');
      // All lines are checked before `completeSlip` stores the first cheque. A refusal after that
      // would leave cheques without a slip.
      for (const line of row.m_ceksenet) {
        if (line.turu !== newChequeKind) throw refusal('Çek-senet türü bordroya uymuyor.');
        // Written as a negation so that text that isn't a number is refused too: NaN > 0 is false.
        if (!(Number(line.tutar) > 0)) throw refusal(`${line.serino}: Tutar sıfırdan büyük olmalıdır.`);
        // An own cheque is drawn on one of the company's bank accounts; own notes (SNT_KND) don't
        // need one.
        if (newChequeKind === 'CEK_KND' && !line._key_bcs_bankahesabi)
          throw refusal(`${line.serino}: Banka hesabı seçilmemiş.`);
        // Looks at the stored cheques and at the other lines of this slip, so entering a number
        // twice in one slip is refused as well. A line never matches itself, because
        // `isSameCheque` leaves out the same object.
        if ([...db.table('bcs_ceksenet'), ...row.m_ceksenet].some(isSameCheque(line)))
          throw refusal(`${line.serino} seri numaralı çek-senet daha önce girilmiş.`);
      }
      row.saat ||= timeOf(ctx.now());
      // Changes `row` in place, so the returned slip isn't needed here.
      completeSlip(db, row);
    },
  },
  lookups: `
    bcs_ceksenet             Çek-Senet             portfoyno serino
    bcs_cs_bordro            Çek-Senet Bordrosu    bordrono
    scf_malzeme_baglantisi   Malzeme Bağlantısı    kodu aciklama
  `,
  columnTitles: `
    portfoyno            Portföy No
    serino               Seri No
    borclu               Borçlu
    subekodu             Şube Kodu
    muhabirsube          Muhabir Şube
    senettarihi          Senet Tarihi            date
    pul                  Pul                     numeric
    cirolu               Cirolu                  H=Hayır|E=Evet
    kefil                Kefil
    kefilbilgi           Kefil Bilgisi
    kefil2               2. Kefil
    kefil2bilgi          2. Kefil Bilgisi
    bordrono             Bordro No
    bordrotarihi         Bordro Tarihi           date
    vadetarihi           Vade Tarihi             date
    durumu               Durumu
    durumuack            Durumu
    firmaadi             Firma Adı
    hesap                Hesap
    bordrosayisi         Bordro Sayısı           numeric:0
    toplamtutar          Toplam Tutar            numeric
    _key_kodu            Kodu                    lookup:scf_carikart
    dovizkuru_iliski     Döviz Kuru              numeric:4
  `,
};

/**
 * Bank slips: transfers from customers, to suppliers and between the company's own accounts, costs and exchange rate
 * differences.
 */
import { accountBookingOf } from '../accounts/accountBooking.ts';
import { movementsOf, periodFilter } from '../balances.ts';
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
import { nextNumber } from '../screenTemplates.ts';
import { rateOf } from '../system/company.ts';
import { hasRight } from '../system/rights.ts';

/**
 * Stores bank slips, checks them and derives bookings from their lines. A line holds its amount in
 * the account's currency and a rate; `localAmountOf` makes lira of it and adds the rate
 * difference. `bankBookings` flattens slips into the `banka` ledger, with lira in `borc` and
 * `alacak` and the original amounts in `dovizborc` and `dovizalacak`. `accountBookings` takes the
 * customer transfers from there for the `cari` ledger. The lists below read these bookings or the
 * slips, so a changed slip shows up without any balance being updated.
 */
const slipKinds: Record<string, string> = {
  BNK: 'Banka Fişi (Banka)',
  VRM: 'Virman (Banka)',
  GEHVL: 'Gelen Havale (Banka)',
  GOHVL: 'Gönderilen Havale (Banka)',
  ACLS: 'Açılış Fişi (Banka)',
  KF: 'Kur Farkı Fişi (Banka)',
};
/**
 * Line fields that `beforeStoring` turns into decimals, with zero for an empty one. An amount
 * field that is new on the lines belongs here too.
 */
const AMOUNT_FIELDS = [
  'borc',
  'alacak',
  'borc_cari',
  'alacak_cari',
  'kurfarkiborc',
  'kurfarkialacak',
  'dovizkuru',
];

/** Place of the bank account in its table, amount (below 0: goes out), and the customer or service behind it. */
type SeedBooking = [account: number, amount: number, other?: Row];

/** Stores slips of each kind. One is locked, one has already been taken over by the accountant. */
export function seedBankSlips(db: Db) {
  // Bookings name accounts, customers and services by their place in these tables, so all three
  // must be filled before, and their order decides who gets which slip.
  const accounts = db.table('bcs_bankahesabi');
  const customers = db.table('scf_carikart');
  const services = db.table('scf_hizmetkart');
  // Counts the slips. `fisno` raises it first, and the time and the document numbers then use the
  // new value: slip 2 gets BF000002, 11:20:00 and, on its first line, 7120.
  let n = 0;
  // `more` is spread last, so it can override the defaults, such as `kilitli`. The branch of the
  // slip is that of its first booking's account, so `bookings` must not be empty.
  const addSlip = (turu: string, day: string, aciklama: string, bookings: SeedBooking[], more: Row = {}) =>
    db.add('bcs_banka_fisi', {
      turu,
      fisno: `BF${String(++n).padStart(6, '0')}`,
      tarih: day,
      saat: turu === 'ACLS' ? '00:00:00' : `${String(9 + (n % 8)).padStart(2, '0')}:20:00`,
      aciklama,
      _key_sis_sube_source: accounts[bookings[0]![0]]!._key_sis_sube,
      _key_sis_seviyekodu: 0n,
      _key_sis_ust_islem_turu: 0n,
      _key_prj_proje: 0n,
      _key_sis_doviz_raporlama: db.dollar,
      raporlamadovizkuru: rateOf(db, db.dollar, day),
      _key_bcs_cs_bordro: 0n,
      muhasebelesme: '-',
      kilitli: 'f',
      m_kalemler: bookings.map(([at, amount, other], i) => {
        const account = accounts[at]!;
        // The rate of the slip's day, not today's, so that the lira amounts belong to the date of
        // the slip.
        const rate = rateOf(db, account._key_sis_doviz, day);
        // Splits the signed amount into two columns that are never negative: -15300 gives `borc` 0
        // and `alacak` 15300.
        const side = (wanted: boolean) => decimal(wanted ? Math.abs(amount) : 0);
        // The same side in lira, rounded to two places: 2400 dollars at a rate of 40 give
        // 96000.00.
        const local = (wanted: boolean) => decimal((Number(side(wanted)) * Number(rate)).toFixed(2));
        // Compares by identity, so `other` must be the very row from the table. A service fails
        // the test: its line gets `HZMT` and zeros in the customer columns.
        const isCustomer = customers.includes(other!);
        return {
          m_borcalacakesleme_baglantilari: [],
          _key_bcs_bankahesabi: account._key,
          _key_sis_doviz: account._key_sis_doviz,
          dovizkuru: rate,
          borc: side(amount > 0),
          alacak: side(amount < 0),
          borc_cari: side(isCustomer && amount > 0),
          alacak_cari: side(isCustomer && amount < 0),
          _key_sis_doviz_cari: account._key_sis_doviz,
          yerelborc: local(amount > 0),
          yerelalacak: local(amount < 0),
          kurfarkiborc: decimal(0),
          kurfarkialacak: decimal(0),
          detay: other && !isCustomer ? 'HZMT' : 'CARI',
          _key_scf_cari: other?._key ?? 0n,
          _key_scf_satiselemani: 0n,
          _key_prj_proje: 0n,
          aciklama: i ? '' : aciklama,
          belgeno: `${7100 + 10 * n + i}`,
          _key_sis_doviz_raporlama: db.dollar,
          raporlamadovizkuru: rateOf(db, db.dollar, day),
        };
      }),
      ...more,
    });

  // Takes the last period in table order that has begun by today. It relies on the periods being
  // stored in ascending order, and on at least one having begun.
  const year = db.table('sis_donem').findLast(period => period.baslangictarihi <= db.day())!;
  // Opening amounts are in the currency of each account, so the third is 12500 dollars. The closed
  // account gets none.
  addSlip('ACLS', year.baslangictarihi.slice(0, 10), 'Açılış', [
    [0, 240000],
    [1, 85000],
    [2, 12500],
    [3, 4200],
  ]);
  // The days run from 24 days ago to 4 days ago in steps of five, and the receipts alternate
  // between the two open lira accounts.
  for (const [i, [who, amount]] of [
    [1, 18450],
    [3, 7200.5],
    [5, 32000],
    [8, 4150],
    [12, 960.25],
  ].entries())
    addSlip('GEHVL', db.day(-24 + 5 * i), 'Havale', [[i % 2, amount!, customers[who!]]]);
  // Goes to the dollar account, so its lira amount depends on the rate of that day.
  addSlip('GEHVL', db.day(-3), 'İhracat bedeli', [[2, 2400, customers[4]]]);
  // Negative amounts become credits: money leaves the first account, 16 and 7 days ago.
  for (const [i, [who, amount]] of [
    [7, -15300],
    [10, -6480],
  ].entries())
    addSlip('GOHVL', db.day(-16 + 9 * i), 'Mal bedeli', [[0, amount!, customers[who!]]]);
  // One line takes out what the other brings in. Both accounts are in lira, so the sides also
  // agree in lira, as `beforeStoring` demands of a transfer.
  addSlip('VRM', db.day(-6), 'Sahil şubesine aktarma', [
    [0, -25000],
    [1, 25000],
  ]);
  // The other side is a service here, so the line is a cost and `accountBookings` leaves it out.
  addSlip('BNK', db.day(-2), 'Havale masrafı', [[0, -42.5, services[0]]]);
  // Locked: `bcs_banka_fisi_sil` refuses to delete it, and changing it takes a special right.
  addSlip('BNK', db.day(-10), 'Hesap işletim ücreti', [[1, -180, services[1]]], { kilitli: 't' });
  // Can be neither changed nor deleted, whatever the user's rights.
  addSlip('GEHVL', db.day(-40), 'Muhasebeleşti', [[0, 9800, customers[2]]], { muhasebelesme: 'M' });
  // A seed booking has no place for a rate difference, so it is set on the returned slip. The
  // amount is 0, so the ledger shows 318.40 lira in `borc` and 0 in `dovizborc`: the lira value
  // rises while the dollar balance stays.
  addSlip('KF', db.day(-31), 'Ay sonu kur farkı', [[2, 0]]).m_kalemler[0].kurfarkiborc = decimal(318.4);
}

/** Returns a line's debit or credit in lira, with its exchange rate difference. */
const localAmountOf = (line: Row, side: 'borc' | 'alacak'): string =>
  decimal(
    (Number(line[side] || 0) * (Number(line.dovizkuru) || 1) + Number(line[`kurfarki${side}`] || 0)).toFixed(
      2,
    ),
  );

/** Returns all lines of bank slips, each with the fields of its slip. */
const bankBookings = (db: Db): Row[] =>
  db.table('bcs_banka_fisi').flatMap(slip =>
    slip.m_kalemler.map((line: Row) => ({
      ...slip,
      ...line,
      aciklama: line.aciklama || slip.aciklama || '',
      _key_bcs_banka_fisi: slip._key,
      _key_sis_sube: slip._key_sis_sube_source,
      tip: 'BANKA',
      turuack: slipKinds[slip.turu],
      vade: slip.tarih,
      dovizborc: line.borc,
      dovizalacak: line.alacak,
      borc: localAmountOf(line, 'borc'),
      alacak: localAmountOf(line, 'alacak'),
    })),
  );

/** Returns the transfers from customers and to suppliers, as their accounts have them. */
const accountBookings = (db: Db): Row[] =>
  bankBookings(db)
    .filter(line => ['GEHVL', 'GOHVL'].includes(line.turu) && line.detay !== 'HZMT' && line._key_scf_cari)
    .map(line => ({ ...accountBookingOf(line, db), _key_scf_carikart: line._key_scf_cari }));

/** Returns a slip's debit and credit in lira. */
const slipTotals = (slip: Row) => {
  // Adds the rounded lira amounts of the lines, so the total agrees with the lines as shown. A
  // debit of 2400 at a rate of 40 with a difference of 12.50 counts as 96012.50. An empty or zero
  // rate counts as 1.
  const sum = (side: 'borc' | 'alacak') =>
    decimal(
      slip.m_kalemler
        .reduce((all: number, line: Row) => all + Number(localAmountOf(line, side)), 0)
        .toFixed(2),
    );
  return { borc: sum('borc'), alacak: sum('alacak') };
};

/**
 * Returns the movements of bank accounts in the account's currency. Those from cheques come only if the request wants
 * them.
 */
function listBankMovements(args: Row, ctx: CallContext): Row[] {
  // The flag arrives as text; a value other than 'True' leaves the cheques out.
  const cheques = args.params?.ceksenetislemlerigoster === 'True';
  // The running balance is worked out over all bookings before the cheques are filtered out, so
  // the balances of the remaining rows still include them. It adds up lira amounts, which is why
  // it is passed on as `kbakiye_yerel`, next to debit and credit in the account's currency.
  return movementsOf('bcs_bankahesabi', 'banka', args, ctx)
    .filter(row => cheques || row.bilgi !== 'Ç')
    .map(row => {
      // Slip lines name the other side in `_key_scf_cari`; the second key serves ledger rows that
      // carry `_key_scf_carikart` instead.
      const other = ctx.db.find(row._key_scf_cari) ?? ctx.db.find(row._key_scf_carikart);
      return {
        ...row,
        turu: row.tip === 'BANKA' ? row.turu : row.turuack,
        detay: other?.unvan ?? other?.aciklama ?? '',
        borc: row.dovizborc ?? row.borc,
        alacak: row.dovizalacak ?? row.alacak,
        kbakiye_yerel: row.bakiye,
        bilgi: row.bilgi ?? '',
        _key_kaynak1: row._key_kaynak1 ?? 0n,
        _key_kaynak2: row._key_kaynak2 ?? 0n,
      };
    });
}

export const bankSlips = {
  forms: {
    bcs1101: [
      'bcs_banka_fisi',
      {
        Genel: `!turu *fisno# *tarih saat _key_sis_sube_source aciklama _key_prj_proje _key_sis_ust_islem_turu
          _key_sis_seviyekodu _key_sis_doviz_raporlama raporlamadovizkuru`,
        'm_kalemler:bcs_banka_fisi_kalemi Kalemler': `*_key_bcs_bankahesabi borc alacak detay _key_scf_cari
          _key_sis_doviz dovizkuru borc_cari alacak_cari _key_sis_doviz_cari kurfarkiborc kurfarkialacak aciklama belgeno
          _key_scf_satiselemani _key_prj_proje raporlamadovizkuru _key_sis_doviz_raporlama`,
      },
    ],
  } satisfies Area['forms'],
  ledgers: { banka: bankBookings, cari: accountBookings } satisfies Area['ledgers'],
  computedLists: {
    // One row for each slip of the period. The totals are in lira, since the lines of one slip can
    // be in different currencies.
    bcs_banka_fisi_listele: (args: Row, { db }: CallContext) =>
      db
        .table('bcs_banka_fisi')
        .filter(periodFilter(args, db))
        .map((slip): Row => ({ ...slip, ...slipTotals(slip), turuack: slipKinds[slip.turu] }))
        .sort(newestFirst),
    // One row for each line instead of each slip. Debit and credit go back to the account's
    // currency here, unlike in the list of slips.
    bcs_banka_fisi_listele_ayrintili: (args: Row, { db }: CallContext) =>
      bankBookings(db)
        .filter(periodFilter(args, db))
        .map((line): Row => {
          // May find nothing, in which case the account's columns stay empty and the line is still
          // listed.
          const account = db.find(line._key_bcs_bankahesabi);
          return {
            ...line,
            borc: line.dovizborc,
            alacak: line.dovizalacak,
            hesapsubesi: account?.hesapsubesi ?? '',
            bankahesapadi: account?.hesapadi ?? '',
            kalemaciklama: line.aciklama,
          };
        })
        .sort((a, b) => b.tarih.localeCompare(a.tarih)),
    bcs_bankahesap_hareket_listele: listBankMovements,
  } satisfies Area['computedLists'],
  methods: {
    bcs_banka_fisi_sil({ key }: Row, { db }: CallContext) {
      // Compares keys as text, so it does not matter whether the request sends the key as text or
      // as a number.
      const slip = db.table('bcs_banka_fisi').find(row => String(row._key) === String(key));
      if (!slip) throw refusal('Banka fişi bulunamadı.');
      // Unlike a change in `beforeStoring`, a deletion has no right that lifts the lock.
      if (slip.kilitli === 't') throw refusal('Belge kilitlenmiştir. Silinemez!');
      if (slip.muhasebelesme === 'M') throw refusal('Banka fişi muhasebeleştirilmiş. Silinemez!');
      // Nothing else needs undoing: the bookings are derived from the stored slips and vanish with
      // this one.
      db.remove('bcs_banka_fisi', slip);
      return { msg: `${slip.fisno} numaralı banka fişi silindi.` };
    },
  } satisfies Area['methods'],
  beforeStoring: {
    // Checks first and fills in afterwards, changing `row` in place. A refusal is thrown, so later
    // steps can rely on the earlier ones, for example on there being lines.
    bcs_banka_fisi(row: Row, ctx: CallContext, old?: Row) {
      // Tests the old slip, not the incoming one, so a request that sets `kilitli` to 'f' is still
      // refused without the right.
      if (old?.kilitli === 't' && !hasRight(ctx.user.rol, 'bcs.bcs1100.05'))
        throw refusal('Belge kilitlenmiştir. Değiştirilemez!');
      if (old?.muhasebelesme === 'M') throw refusal('Banka fişi muhasebeleştirilmiş. Değiştirilemez!');
      // Unknown kinds are refused, and so are rate difference slips, although the lists show them.
      // This holds for changes as well as for new slips.
      if (!slipKinds[row.turu] || row.turu === 'KF') throw refusal('Bu türde banka fişi eklenemez.');
      if (!row.m_kalemler?.length) throw refusal('Banka fişinin kalemi yok.');
      if (row.m_kalemler.some((line: Row) => !line._key_bcs_bankahesabi))
        throw refusal('Kalemlerden birinde banka hesabı seçilmemiş.');
      // An empty rate becomes zero here, which `localAmountOf` then reads as 1, so the amount
      // counts as lira.
      for (const line of row.m_kalemler)
        for (const name of AMOUNT_FIELDS) line[name] = decimal(line[name] || 0);
      const { borc, alacak } = slipTotals(row);
      // Compares lira, so a transfer may cross currencies: 1000 dollars out at a rate of 40 match
      // 40000 lira in. Both totals are rounded to two places, so tiny floating-point differences
      // do not matter.
      if (row.turu === 'VRM' && borc !== alacak) throw refusal('Virman fişinin borcu ve alacağı eşit değil.');
      // Comes after the last refusal, so a number is requested only for a slip that passed. A
      // number that the slip already has is kept.
      row.fisno ||= nextNumber(ctx, { table_name: 'bcs_banka_fisi', column_name: 'fisno' });
      row.saat ||= timeOf(ctx.now());
      row._key_sis_sube_source ||= ctx.db.table('sis_sube')[0]!._key;
    },
  } satisfies Area['beforeStoring'],
  parameters: { 'bcs.fisno.enabled': 'H', 'bcs.bordro.not.bilgi': 'E' } satisfies Area['parameters'],
  columnTitles: `
    bcs_banka_fisi.turu      Fiş Türü        ${Object.entries(slipKinds)
      .map(kind => kind.join('='))
      .join('|')}
    _key_sis_sube_source     Şube
    detay                    Detay           CARI=Cari Hesap|HZMT=Hizmet
    kurfarkiborc             Kur Farkı Borç
    kurfarkialacak           Kur Farkı Alacak
    kalemaciklama            Açıklama
    bankahesapadi            Banka Hesabı
    kbakiye_yerel            Yerel Bakiye    numeric
  `,
};

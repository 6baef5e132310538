/** Accounting vouchers: invented ones, the rules for new ones, and the balances and movements that follow from them. */
import {
  balanceColumns,
  bookingsFrom,
  debitMinusCredit,
  periodFilter,
  withRunningBalance,
} from '../balances.ts';
import { type CallContext, type Db, decimal, failure, type Row, refusal, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { rateOf } from '../system/company.ts';
import { accountByCode } from './chartOfAccounts.ts';

export const voucherKinds: Record<string, string> = {
  1: 'Mahsup Fişi',
  2: 'Tahsil Fişi',
  3: 'Tediye Fişi',
  4: 'Özel Fiş',
  5: 'Kapanış Fişi',
  6: 'Açılış Fişi',
  7: 'Kur Farkı Fişi',
  8: 'Düzeltme Fişi',
};
/** Returns an amount rounded to two decimals, as the server writes it. */
const roundToCents = (value: unknown) => decimal((Math.round(Number(value || 0) * 100) / 100).toFixed(2));
/** Returns the sum of one field over all lines, rounded to cents. */
const sumField = (lines: Row[], name: string) =>
  Math.round(lines.reduce((sum, line) => sum + Number(line[name] || 0) * 100, 0)) / 100;

/** A voucher's line: code of its ledger account, amounts, and further fields. */
type SeedLine = [code: string, debit: number, credit: number, more?: Row];

/**
 * Stores vouchers for the opening balances, some invoices, cash slips and expenses. One is locked, one is cancelled.
 */
export function seedVouchers(db: Db): void {
  const [main] = db.table('sis_sube') as [Row];
  const centres = db.table('muh_masrafmerkezi');
  let n = 0;
  const addVoucher = (turu: string, tarih: string, aciklama: string, lines: SeedLine[], more: Row = {}) =>
    db.add('muh_muhasebefisi', {
      fisno: `MF${String(++n).padStart(6, '0')}`,
      belgeno: '',
      yevmiyeno: String(n),
      turu,
      tarih,
      saat: turu === '6' ? '00:00:00' : '17:30:00',
      durum: '1',
      iptal: '-',
      aciklama,
      _key_sis_sube: main._key,
      _key_sis_seviyekodu: 0n,
      _key_sis_ust_islem_turu: 0n,
      _key_sis_doviz_raporlama: db.dollar,
      raporlamadovizkuru: rateOf(db, db.dollar, tarih),
      _edefter: '',
      m_kalemler: lines.map(([code, debit, credit, line]) => ({
        _key_muh_hesapkarti: accountByCode(db, code)._key,
        _key_muh_hesapkarti_karsi: 0n,
        aciklama,
        borc: decimal(debit),
        alacak: decimal(credit),
        _key_sis_doviz: db.lira,
        dovizkuru: decimal(1),
        yerelborc: decimal(debit),
        yerelalacak: decimal(credit),
        mfkturu: 'D',
        belgeturu: 0,
        islemfisno: '',
        islemtarihi: null,
        odemeturu: 0,
        kdvdurumu: 'H',
        m_masrafkalemleri: [],
        ...line,
      })),
      ...more,
    });
  const shareAmongCostCentres = (amount: number, ...percents: number[]): Row => ({
    m_masrafkalemleri: percents.map((oran, i) => ({
      _key_muh_masrafmerkezi: centres[i]!._key,
      oran: decimal(oran),
      borc: decimal((amount * oran) / 100),
      alacak: decimal(0),
    })),
  });

  addVoucher('6', `${db.day(-100).slice(0, 4)}-01-01`, 'Açılış', [
    ['100.01', 25000, 0],
    ['102.01', 180000, 0],
    ['500.01', 0, 205000],
  ]);
  const customers = db.table('scf_carikart').slice(0, 12);
  const ledgerAccountOf = (key: unknown) => {
    const at = customers.findIndex(row => row._key === key);
    return at < 0 ? undefined : `120.${String(at + 1).padStart(2, '0')}`;
  };
  const invoices = db.table('scf_fatura').filter(row => ['2', '3'].includes(String(row.turu)));
  for (const invoice of invoices) {
    const account = ledgerAccountOf(invoice._key_scf_carikart);
    if (!account || n > 14 || invoice._key_sis_doviz !== db.lira) continue;
    const net = Number(Number(invoice.net).toFixed(2));
    const vat = Number(Number(invoice.toplamkdv).toFixed(2));
    const document = {
      belgeturu: 1,
      islemfisno: invoice.belgeno2 || invoice.fisno,
      islemtarihi: invoice.tarih,
    };
    addVoucher('1', invoice.tarih, `Satış ${invoice.fisno}`, [
      [account, net, 0, { mfkturu: 'S', ...document }],
      ['600.01', 0, Number((net - vat).toFixed(2)), document],
      ['391.20', 0, vat, document],
    ]);
  }
  // Receipts and expenses of the cash boxes. The receipt's slip is linked to its voucher.
  for (const slip of db.table('scf_kasaislemleri')) {
    if (slip.turu === 'TAH' && ledgerAccountOf(slip._key_scf_carikart)) {
      const paid = Number(slip.borc);
      const voucher = addVoucher('2', slip.tarih, slip.aciklama, [
        ['100.01', paid, 0],
        [ledgerAccountOf(slip._key_scf_carikart)!, 0, paid],
      ]);
      if (slip.m_muhasebefisi_baglantilari?.length)
        Object.assign(slip.m_muhasebefisi_baglantilari[0], {
          _key_muh_muhasebefisi: voucher._key,
          fisno: voucher.fisno,
        });
    }
    if (slip.turu === 'HZMT' && slip.fisno < 'KS000007') {
      const spent = Number(slip.alacak);
      addVoucher('3', slip.tarih, slip.aciklama, [
        ['100.01', 0, spent],
        ['770.01', spent, 0, shareAmongCostCentres(spent, 60, 40)],
      ]);
    }
  }
  addVoucher('7', db.day(-20), 'Dönem sonu değerleme', [
    ['102.03', 640.5, 0],
    ['646.01', 0, 640.5],
  ]);
  addVoucher(
    '1',
    db.day(-40),
    'Beratı yüklenmiş defter',
    [
      ['770.02', 900, 0],
      ['320.01', 0, 900],
    ],
    {
      _edefter: 'Fiş e-deftere aktarılmış, değiştirilemez!',
    },
  );
  addVoucher(
    '1',
    db.day(-3),
    'Çift girilmiş',
    [
      ['770.03', 450, 0],
      ['320.01', 0, 450],
    ],
    { iptal: 'X' },
  );
  addVoucher('1', db.day(0), 'Ofis kirası ve aidat', [
    ['770.02', 18000, 0, shareAmongCostCentres(18000, 50, 30, 20)],
    ['191.20', 3600, 0],
    ['320.01', 0, 21600],
  ]);
}

/**
 * Rounds a line's amounts. Throws a refusal if the line has no account, a main account, or not exactly one of debit and
 * credit, or if its shares exceed 100 %.
 */
function checkVoucherLine(line: Row, db: Db): void {
  const account = db.find(line._key_muh_hesapkarti);
  if (!account) throw refusal('Satırda muhasebe hesabı seçilmemiş.');
  if (account.anahesap === 'E') throw refusal(`${account.hesapkodu} ana hesap, alt hesaba kayıt yapılmalı.`);
  for (const name of ['borc', 'alacak', 'yerelborc', 'yerelalacak']) line[name] = roundToCents(line[name]);
  line.dovizkuru = decimal(line.dovizkuru || 1);
  if (Number(line.yerelborc) > 0 === Number(line.yerelalacak) > 0)
    throw refusal(`${account.hesapkodu}: borç ya da alacak girilmeli.`);
  const shares: Row[] = line.m_masrafkalemleri ?? [];
  if (sumField(shares, 'oran') > 100)
    throw refusal(`${account.hesapkodu}: masraf merkezi dağılımı %100'ü aşıyor.`);
  for (const share of shares) {
    share.oran = decimal(share.oran);
    for (const name of ['borc', 'alacak']) share[name] = roundToCents(share[name]);
  }
}

/**
 * Completes a voucher before it is stored. Throws a refusal if its number is taken, its lines are wrong, or debit and
 * credit differ; also if the stored one is locked or stays cancelled.
 */
export function checkVoucher(row: Row, ctx: CallContext, old?: Row): void {
  if (!voucherKinds[row.turu]) throw refusal('Fiş türü belirtilmemiş.');
  if (old?._edefter) throw refusal(old._edefter);
  if (old?.iptal === 'X' && row.iptal === 'X') throw refusal('İptal edilmiş belgeler değiştirilemezler!');
  const rows = ctx.db.table('muh_muhasebefisi');
  if (rows.some(one => one !== old && one.fisno === row.fisno))
    throw refusal(`${row.fisno} numaralı fiş zaten var.`);
  row.m_kalemler ??= [];
  delete row.iptalislem;
  for (const line of row.m_kalemler) checkVoucherLine(line, ctx.db);
  const [debit, credit] = ['yerelborc', 'yerelalacak'].map(name => sumField(row.m_kalemler, name));
  if ('1237'.includes(row.turu) && debit !== credit)
    throw refusal(`Fiş dengede değil: borç ${debit!.toFixed(2)}, alacak ${credit!.toFixed(2)}.`);
  row.saat ||= timeOf(ctx.now());
  row.iptal ||= '-';
  row.yevmiyeno ||= String(rows.length + 1);
}

/** Returns the vouchers of the period, newest first, with their totals. */
export const listVouchers = (args: Row, { db }: CallContext): Row[] =>
  db
    .table('muh_muhasebefisi')
    .filter(periodFilter(args, db))
    .map(
      (row): Row => ({
        ...row,
        turuuzun: voucherKinds[row.turu],
        fisaciklamasi: row.aciklama,
        borc: decimal(sumField(row.m_kalemler, 'yerelborc')),
        alacak: decimal(sumField(row.m_kalemler, 'yerelalacak')),
      }),
    )
    .sort((a, b) => `${b.tarih} ${b.saat}`.localeCompare(`${a.tarih} ${a.saat}`));

/**
 * Creates the filter for bookings that a list adds up: by days, state of the voucher ("1" or "2") and cost centre. What
 * isn't given sets no limit.
 */
function createBookingFilter({ params }: Row): (row: Row) => boolean {
  const { baslangictarihi, tarihbaslangic = baslangictarihi, tarih, tarihbitis = tarih } = params || {};
  const state = String(params?.muhfisdurum ?? '');
  const centre = keyOf(params?._key_muh_masrafmerkezi);
  return row =>
    (!tarihbaslangic || row.tarih >= tarihbaslangic) &&
    (!tarihbitis || row.tarih <= tarihbitis) &&
    (!'12'.includes(state) || !state || row.durum === state) &&
    (!centre || row.m_masrafkalemleri?.some((share: Row) => share._key_muh_masrafmerkezi === centre));
}

/** Returns the columns with the bookings' debit, credit and balance. */
const sumColumns = (rows: Row[]) => ({
  borc: decimal(sumField(rows, 'borc')),
  alacak: decimal(sumField(rows, 'alacak')),
  ...balanceColumns(rows.reduce((sum, row) => sum + debitMinusCredit(row), 0)),
});

/** Returns the bookings newest first, each with the balance after it. Below 0 the balance keeps its sign. */
const addRunningBalance = (rows: Row[], args: Row, { db }: CallContext): Row[] =>
  withRunningBalance(
    rows,
    args,
    db,
    () => undefined,
    balance => ({ kbakiye_yerel: decimal(balance.toFixed(2)), _key_sis_doviz: db.lira }),
  );

/** Returns all voucher lines with the code and name of their ledger account. */
const ledgerBookings = (db: Db): Row[] =>
  bookingsFrom(db, 'muh_muhasebefisi.m_kalemler').map(row => {
    const { hesapkodu, aciklama } = db.find(row._key_muh_hesapkarti)!;
    return { ...row, hesapkodu, hesapaciklamasi: aciklama, hesapaciklama: aciklama };
  });

/** Creates the filter for bookings on this account or on one below it: "100" also takes "100.01". */
const isOnAccount = (code: string) => (row: Row) =>
  row.hesapkodu === code || row.hesapkodu.startsWith(`${code}.`);

/** Returns all ledger accounts by code, with their sums. A main account has those of its sub-accounts. */
export function listAccounts(args: Row, { db }: CallContext): Row[] {
  const rows = ledgerBookings(db).filter(createBookingFilter(args));
  return db
    .table('muh_hesapkarti')
    .map(
      (account): Row => ({
        ...account,
        hesapsubesi: db.find(account._key_sis_sube)?.subeadi ?? '',
        ...sumColumns(rows.filter(isOnAccount(account.hesapkodu))),
      }),
    )
    .sort((a, b) => a.hesapkodu.localeCompare(b.hesapkodu));
}

/** Returns the movements of one ledger account, or of all if none is given. */
export function listAccountMovements(args: Row, ctx: CallContext): Row[] {
  const account = ctx.db.find(args.params?._key);
  return addRunningBalance(
    ledgerBookings(ctx.db).filter(account ? isOnAccount(account.hesapkodu) : () => true),
    args,
    ctx,
  );
}

/** Returns a booking for each share of a line that was assigned to a cost centre, in lira. */
const costCentreBookings = (db: Db): Row[] =>
  ledgerBookings(db).flatMap(row =>
    (row.m_masrafkalemleri ?? []).map((share: Row) => {
      const local = (name: string) => roundToCents(Number(share[name] || 0) * Number(row.dovizkuru));
      return { ...row, ...share, borc: local('borc'), alacak: local('alacak') };
    }),
  );

/** Returns all cost centres with their sums. */
export function listCostCentres(args: Row, { db }: CallContext): Row[] {
  const rows = Map.groupBy(
    costCentreBookings(db).filter(createBookingFilter(args)),
    row => row._key_muh_masrafmerkezi,
  );
  return db.table('muh_masrafmerkezi').map(centre => ({
    ...centre,
    hesapsubesi: db.find(centre._key_sis_sube)?.subeadi ?? '',
    ...sumColumns(rows.get(centre._key) ?? []),
  }));
}

/** Returns the movements of one cost centre, or of all if none is given. */
export function listCostCentreMovements(args: Row, ctx: CallContext): Row[] {
  const wanted = keyOf(args.params?._key);
  const rows = costCentreBookings(ctx.db).filter(row => !wanted || row._key_muh_masrafmerkezi === wanted);
  return addRunningBalance(rows, args, ctx).map(row => ({
    ...row,
    kodu: ctx.db.find(row._key_muh_masrafmerkezi)?.kodu ?? '',
  }));
}

/** Answers the lines of a closing voucher, which bring each account's balance to 0. */
export function createClosingLines(args: Row, { db }: CallContext) {
  const branch = keyOf(args.params?._key_sis_sube);
  const rows = ledgerBookings(db)
    .filter(row => row.turu !== '5' && (!branch || row._key_sis_sube === branch))
    .filter(createBookingFilter({ params: { muhfisdurum: args.params?.muhfisdurum } }));
  const byAccount = Map.groupBy(rows, row => row._key_muh_hesapkarti);
  const __satirlar = [...byAccount]
    .map(([key, own]): Row => {
      const balance = Math.round(own.reduce((sum, row) => sum + debitMinusCredit(row), 0) * 100) / 100;
      const [borc, alacak] = [decimal(Math.max(-balance, 0)), decimal(Math.max(balance, 0))];
      const { hesapkodu, aciklama: hesapaciklama } = db.find(key)!;
      return {
        _key_muh_hesapkarti: key,
        hesapkodu,
        hesapaciklama,
        aciklama: 'Kapanış',
        borc,
        alacak,
        yerelborc: borc,
        yerelalacak: alacak,
        kdvdurumu: 'H',
        mfkturu: 'D',
      };
    })
    .filter(row => Number(row.borc) || Number(row.alacak))
    .sort((a, b) => a.hesapkodu.localeCompare(b.hesapkodu));
  return { result: { __satirlar } };
}

/**
 * Completes a ledger account before it is stored. Throws if its code is missing or taken, or if there is no account
 * above it.
 */
export function checkAccount(row: Row, { db }: CallContext, old?: Row): void {
  const accounts = db.table('muh_hesapkarti');
  if (!row.hesapkodu) throw refusal('Hesap kodu boş olamaz.');
  if (accounts.some(one => one !== old && one.hesapkodu === row.hesapkodu))
    throw refusal(`${row.hesapkodu} kodlu hesap zaten var.`);
  const parent = accounts.find(one => one.hesapkodu === row.hesapkodu.replace(/\.?[^.]*$/, ''));
  if (row.hesapkodu.includes('.') && !parent) throw failure(`${row.hesapkodu}: üst hesap bulunamadı.`);
  row.anahesap ??= row.hesapkodu.includes('.') ? 'H' : 'E';
}

/** A bank slip on paper, and the statement of an account in its own currency. */
import type { Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { amount, dates, day, record, total, wanted, within } from '../reports/reports.ts';
import { own } from './accounts.ts';

/**
 * Lays out a slip and an account statement as plain text rows for the report viewer. `wanted`
 * supplies the chosen record, and the helpers for days and amounts format each cell. The slip
 * needs only its stored lines; the statement collects its rows from the `banka` ledger and has
 * `own` pick the amounts in the account's currency. Neither report changes stored data.
 */
const slip: Report = {
  title: 'Banka Fişi',
  parameterFields: () => [record('Banka Fişi', 'bcs1100', 'fisno')],
  createContent(param, ctx) {
    const { db } = ctx;
    const one = wanted(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    return {
      title: `Banka Fişi ${one.fisno}`,
      details: [
        ['Tarih', day(one.tarih)],
        ['Açıklama', String(one.aciklama ?? '')],
      ],
      columns: [
        ['Hesap', 26],
        ['Cari / Hizmet', 34],
        ['Borç', 14, 'right'],
        ['Alacak', 14, 'right'],
        ['Döviz', 6],
      ],
      rows: one.m_kalemler.map((line: Row) => {
        // Each line names its own account and currency, so one slip can mix currencies. The report
        // therefore shows the currency on each row and gives no totals.
        const account = db.find(line._key_bcs_bankahesabi);
        const other = db.find(line._key_scf_cari);
        return [
          `${account?.hesapkodu} ${account?.hesapadi}`,
          String(other?.unvan ?? other?.aciklama ?? ''),
          amount(line.borc),
          amount(line.alacak),
          String(db.find(line._key_sis_doviz)?.adi ?? ''),
        ];
      }),
      totals: [],
    };
  },
};

const statement: Report = {
  title: 'Banka Hesap Ekstresi',
  parameterFields: ctx => [record('Banka Hesabı', 'bcs1000', 'hesapkodu'), ...dates(ctx)],
  createContent(param, ctx) {
    const account = wanted(ctx, keyOf(param._key), 'Lütfen banka hesabı seçiniz!');
    // Narrows the ledger to the account, then to the dates, before amounts are worked out.
    // ISO-like dates sort correctly as text, and rows of the same day keep their order.
    const rows = ctx
      .ledger('banka')
      .filter(row => row._key_bcs_bankahesabi === account._key)
      .filter(within(param))
      .map((row): Row => ({ ...row, giren: own(row, 'borc'), cikan: own(row, 'alacak') }))
      .sort((a, b) => a.tarih.localeCompare(b.tarih));
    // Added up from the filtered rows, so bookings outside the dates do not count: 900 in and 250
    // out give 650 in the last line.
    const [giren, cikan] = [total(rows, 'giren'), total(rows, 'cikan')];
    return {
      title: 'Banka Hesap Ekstresi',
      details: [
        ['Hesap', `${account.hesapkodu} ${account.hesapadi}`],
        ['Banka', `${account.bankaadi} ${account.hesapsubesi}`],
        ['Dönem', `${day(param.tarihbaslangic)} - ${day(param.tarihbitis)}`],
      ],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 12],
        ['Türü', 28],
        ['Giren', 14, 'right'],
        ['Çıkan', 14, 'right'],
      ],
      rows: rows.map(row => [
        day(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? ''),
        amount(row.giren),
        amount(row.cikan),
      ]),
      totals: [
        ['Toplam Giren', amount(giren)],
        ['Toplam Çıkan', amount(cikan)],
        [`Kalan ${ctx.db.find(account._key_sis_doviz)?.adi ?? ''}`, amount(giren.minus(cikan))],
      ],
    };
  },
};

export const papers = { bcs1101a: slip, bcs1010a: statement };

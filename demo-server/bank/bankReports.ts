/** The report of a bank slip, and the statement of a bank account in its own currency. */
import type { Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  formatAmount,
  formatDay,
  isInPeriod,
  periodFields,
  recordField,
  requireRecord,
  sumField,
} from '../reports/reportParts.ts';
import { amountInAccountCurrency } from './bankAccounts.ts';

/**
 * Builds two reports as titles, details, columns and rows of text: one bank slip, and the
 * movements of one account. Both first fetch the chosen record through `requireRecord`, with a
 * message for the case that none is chosen. The slip is printed from its own stored lines, while
 * the statement reads the `banka` ledger, where amounts from other sources can appear too. Both
 * show amounts in the account's currency, not in lira.
 */
const bankSlipReport: Report = {
  title: 'Banka Fişi',
  parameterFields: () => [recordField('Banka Fişi', 'bcs1100', 'fisno')],
  createContent(param, ctx) {
    const { db } = ctx;
    const one = requireRecord(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    return {
      title: `Banka Fişi ${one.fisno}`,
      details: [
        ['Tarih', formatDay(one.tarih)],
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
        // The other side may be a customer or a service, as both keys are stored in
        // `_key_scf_cari`. Hence the name is taken from `unvan` or else from `aciklama`.
        const account = db.find(line._key_bcs_bankahesabi);
        const other = db.find(line._key_scf_cari);
        return [
          `${account?.hesapkodu} ${account?.hesapadi}`,
          String(other?.unvan ?? other?.aciklama ?? ''),
          formatAmount(line.borc),
          formatAmount(line.alacak),
          String(db.find(line._key_sis_doviz)?.adi ?? ''),
        ];
      }),
      totals: [],
    };
  },
};

const bankStatement: Report = {
  title: 'Banka Hesap Ekstresi',
  parameterFields: ctx => [recordField('Banka Hesabı', 'bcs1000', 'hesapkodu'), ...periodFields(ctx)],
  createContent(param, ctx) {
    const account = requireRecord(ctx, keyOf(param._key), 'Lütfen banka hesabı seçiniz!');
    // Adds `giren` and `cikan` to copies, so the ledger rows keep their own amounts. The sort
    // looks at the date only and is stable, so bookings of one day stay in ledger order.
    const rows = ctx
      .ledger('banka')
      .filter(row => row._key_bcs_bankahesabi === account._key)
      .filter(isInPeriod(param))
      .map(
        (row): Row => ({
          ...row,
          giren: amountInAccountCurrency(row, 'borc'),
          cikan: amountInAccountCurrency(row, 'alacak'),
        }),
      )
      .sort((a, b) => a.tarih.localeCompare(b.tarih));
    // The totals cover just the rows that passed the filters, so the last line is the change
    // within the chosen dates: 500 in and 120 out leave 380.
    const [giren, cikan] = [sumField(rows, 'giren'), sumField(rows, 'cikan')];
    return {
      title: 'Banka Hesap Ekstresi',
      details: [
        ['Hesap', `${account.hesapkodu} ${account.hesapadi}`],
        ['Banka', `${account.bankaadi} ${account.hesapsubesi}`],
        ['Dönem', `${formatDay(param.tarihbaslangic)} - ${formatDay(param.tarihbitis)}`],
      ],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 12],
        ['Türü', 28],
        ['Giren', 14, 'right'],
        ['Çıkan', 14, 'right'],
      ],
      rows: rows.map(row => [
        formatDay(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? ''),
        formatAmount(row.giren),
        formatAmount(row.cikan),
      ]),
      totals: [
        ['Toplam Giren', formatAmount(giren)],
        ['Toplam Çıkan', formatAmount(cikan)],
        [`Kalan ${ctx.db.find(account._key_sis_doviz)?.adi ?? ''}`, formatAmount(giren.minus(cikan))],
      ],
    };
  },
};

export const bankReports = { bcs1101a: bankSlipReport, bcs1010a: bankStatement };

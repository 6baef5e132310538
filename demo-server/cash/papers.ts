/** What is printed at the cash desk: receipts, the box's statement, instalments. */
import { addDays } from '../../src/core/days.ts';
import { type Report, type ReportContent, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  amount,
  byDay,
  dates,
  day,
  field,
  period,
  record,
  total,
  wanted,
  within,
} from '../reports/reports.ts';
import { listReport, recordReport } from '../reports/standardReports.ts';

/**
 * Prepares what the cash desk prints: a receipt for one slip, the statement of a box, and
 * instalments. Every paper first says which parameters it asks for; createContent then looks up
 * the chosen record and returns finished text for the head, the table and the totals. A box
 * statement reads ledger bookings rather than slips, so exchanges appear in it with two lines
 * each. The table at the end makes the papers available by their codes.
 */
const cashSlip: Report = {
  title: 'Kasa Fişi',
  parameterFields: () => [record('Kasa Fişi', 'scf3100', 'fisno')],
  createContent(param, ctx) {
    const slip = wanted(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    // Three links of the slip are followed in one go. The variables take their records by
    // position, so a name added to the list needs its variable at the same place.
    const [account, box, currency] = ['scf_carikart', 'scf_kasa', 'sis_doviz'].map(name =>
      ctx.db.find(slip[`_key_${name}`]),
    );
    // Only one side of a slip is filled. For 12500 received, borc is not zero and is taken; for
    // money paid out, borc is zero and alacak is taken.
    const paid = amount(Number(slip.borc) ? slip.borc : slip.alacak);
    // Empty details are dropped at the end of the list, so the receipt has no headings without a
    // value.
    return {
      title: `${slip.turu === 'TAH' ? 'Tahsilat Makbuzu' : 'Kasa Fişi'} ${slip.fisno}`,
      details: [
        ['Tarih', `${day(slip.tarih)} ${String(slip.saat ?? '').slice(0, 5)}`],
        ['Cari', account ? `${account.carikartkodu} ${account.unvan}` : ''],
        ['Kasa', String(box?.adi ?? '')],
        ['Açıklama', String(slip.aciklama ?? '')],
      ].filter(([, value]) => value) as ReportContent['details'],
      columns: [
        ['Açıklama', 40],
        ['Tutar', 16, 'right'],
      ],
      rows: [[slip.turu === 'TAH' ? 'Nakit olarak tahsil edildi' : 'Kasa işlemi', paid]],
      totals: [['Toplam', `${paid} ${currency?.adi ?? ''}`]],
    };
  },
};

/** `own`: in the currency of each slip. */
const boxStatement = (title: string, own = false): Report => ({
  title,
  parameterFields: ctx => [record('Kasa', 'scf3000', 'kasakartkodu'), ...dates(ctx)],
  createContent(param, ctx) {
    const box = wanted(ctx, keyOf(param._key), 'Lütfen kasa seçiniz!');
    // The link is passed through keyOf before the comparison, because `===` needs the same type on
    // both sides. Sorting comes last, when only the box's movements in the period are left.
    const rows = ctx
      .ledger('kasa')
      .filter(row => keyOf(row._key_scf_kasakart) === box._key)
      .filter(within(param))
      .sort(byDay);
    // `own` affects the rows and adds a currency column, while the totals stay in lira. Two slips
    // of 100 dollars at a rate of 30 print 100 each, and their total is 6000.
    const [paidIn, paidOut] = own ? ['dovizborc', 'dovizalacak'] : ['borc', 'alacak'];
    const currencyOf = (row: Row) => String(ctx.db.find(row._key_sis_doviz)?.adi ?? 'TL');
    return {
      title,
      details: [['Kasa', `${box.kasakartkodu} ${box.adi}`], period(param)],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Türü', 24],
        ['Giren', 14, 'right'],
        ['Çıkan', 14, 'right'],
        ...((own ? [['Döviz', 6]] : []) as ReportContent['columns']),
      ],
      rows: rows.map(row => [
        day(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? ''),
        amount(row[paidIn] ?? row.borc),
        amount(row[paidOut] ?? row.alacak),
        ...(own ? [currencyOf(row)] : []),
      ]),
      totals: [
        ['Toplam Giren', amount(total(rows, 'borc'))],
        ['Toplam Çıkan', amount(total(rows, 'alacak'))],
        ['Kalan', amount(total(rows, 'borc').minus(total(rows, 'alacak')))],
      ],
    };
  },
});

/** One instalment, or all that were agreed on with one slip. */
const instalment: Report = {
  title: 'Taksit Fişi',
  parameterFields: () => [
    record('Taksit', 'scf4300', 'numarasi'),
    field('_key_toplu', 'Toplu Taksit Fişi', 'lookup', {
      targetscreenid: 'scf4310',
      targetresultkey: 'fisno',
      infofields: [],
      filter: [],
    }),
  ],
  createContent(param, { db }) {
    // A chosen plan takes precedence over a chosen instalment. The refusal comes only if neither
    // is found.
    const slip = db.find(keyOf(param._key_toplu));
    const one = slip ?? db.find(keyOf(param._key));
    if (!one) throw refusal('Lütfen taksit seçiniz!');
    const account = db.find(one._key_scf_carikart);
    // A plan is printed as four equal parts, a single instalment as one row.
    const parts = slip ? 4 : 1;
    // `at` starts at 0, so the parts are numbered from 1 and fall due 30, 60, 90 and 120 days
    // after the plan's day. For a plan of 6000, each is 1500.
    const rows = Array.from({ length: parts }, (_, at) => [
      slip ? `${slip.fisno}/${at + 1}` : String(one.numarasi),
      day(slip ? addDays(slip.tarih, 30 * (at + 1)) : one.vade),
      amount(Number(one.tutar) / parts),
    ]);
    return {
      title: `Taksit Fişi ${slip?.fisno ?? one.numarasi}`,
      details: account ? [['Cari', `${account.carikartkodu} ${account.unvan}`]] : [],
      columns: [
        ['Taksit', 16],
        ['Vade', 12],
        ['Tutar', 14, 'right'],
      ],
      rows,
      totals: [['Toplam', amount(one.tutar)]],
    };
  },
};

/**
 * Both statements share boxStatement; `true` selects the one in the currency of the slips.
 */
export const papers: Record<string, Report> = {
  scf3101a: cashSlip,
  scf3010a: boxStatement('Kasa Hesap Ekstresi'),
  scf3010b: boxStatement('Kasa Hesap Ekstresi (Dövizli)', true),
  scf4300a: listReport('Cari Hesap Taksitleri', 'scf4300', 'numarasi vade turu durum tutar', {
    of: ['scf1100', 'carikartkodu', '_key_scf_carikart'],
  }),
  scf4301a: instalment,
  scf4311a: recordReport('Toplu Taksit Fişi', 'scf4310', 'fisno', 'tarih sube turu tutar yereltutar'),
};

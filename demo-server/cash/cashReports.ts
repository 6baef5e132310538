/** Reports of cash boxes: receipts, statements and instalments. */
import { addDays } from '../../src/core/days.ts';
import { type Report, type ReportContent, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  formatAmount,
  formatDay,
  isInPeriod,
  oldestFirst,
  parameterField,
  periodDetail,
  periodFields,
  recordField,
  requireRecord,
  sumField,
} from '../reports/reportParts.ts';
import { listReport, recordReport } from '../reports/standardReports.ts';

/**
 * Builds the printable reports of the cash desk. Each report names its parameter fields, and its
 * createContent turns the chosen parameters into a title, details, columns, rows and totals, with
 * the amounts already formatted as text. Slips and instalments are read straight from their
 * records, while the statement of a box is drawn from the 'kasa' ledger, which also holds currency
 * exchanges. cashReports maps report codes to these objects and adds two that shared helpers
 * create.
 */
const cashSlipReport: Report = {
  title: 'Kasa Fişi',
  parameterFields: () => [recordField('Kasa Fişi', 'scf3100', 'fisno')],
  createContent(param, ctx) {
    const slip = requireRecord(ctx, keyOf(param._key), 'Lütfen fiş seçiniz!');
    // The names on both sides must stay in the same order, since each record is found through the
    // field that its name completes, such as `_key_scf_kasa`.
    const [account, box, currency] = ['scf_carikart', 'scf_kasa', 'sis_doviz'].map(name =>
      ctx.db.find(slip[`_key_${name}`]),
    );
    // A slip has its amount on one side and zero on the other. A payment of 2250 has borc 0, so
    // alacak is printed.
    const paid = formatAmount(Number(slip.borc) ? slip.borc : slip.alacak);
    // Details without a value are left out, so a slip without an account has no 'Cari' line.
    return {
      title: `${slip.turu === 'TAH' ? 'Tahsilat Makbuzu' : 'Kasa Fişi'} ${slip.fisno}`,
      details: [
        ['Tarih', `${formatDay(slip.tarih)} ${String(slip.saat ?? '').slice(0, 5)}`],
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

/**
 * Creates the report about a cash box's movements. `inSlipCurrency`: each in the currency of its slip, else in lira.
 */
const createCashBoxStatement = (title: string, inSlipCurrency = false): Report => ({
  title,
  parameterFields: ctx => [recordField('Kasa', 'scf3000', 'kasakartkodu'), ...periodFields(ctx)],
  createContent(param, ctx) {
    const box = requireRecord(ctx, keyOf(param._key), 'Lütfen kasa seçiniz!');
    // Only movements within the period are kept, and no earlier balance is brought forward.
    // 'Kalan' is therefore what the period added to the box, not what the box holds.
    const rows = ctx
      .ledger('kasa')
      .filter(row => keyOf(row._key_scf_kasakart) === box._key)
      .filter(isInPeriod(param))
      .sort(oldestFirst);
    // Only the rows change currency. The totals use borc and alacak in both cases, because amounts
    // in different currencies cannot be added: a slip of 100 dollars at a rate of 30 shows 100 in
    // its row but adds 3000 to the total. Bookings without the two currency fields fall back to
    // the lira amounts.
    const [paidIn, paidOut] = inSlipCurrency ? ['dovizborc', 'dovizalacak'] : ['borc', 'alacak'];
    const currencyOf = (row: Row) => String(ctx.db.find(row._key_sis_doviz)?.adi ?? 'TL');
    return {
      title,
      details: [['Kasa', `${box.kasakartkodu} ${box.adi}`], periodDetail(param)],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Türü', 24],
        ['Giren', 14, 'right'],
        ['Çıkan', 14, 'right'],
        ...((inSlipCurrency ? [['Döviz', 6]] : []) as ReportContent['columns']),
      ],
      rows: rows.map(row => [
        formatDay(row.tarih),
        String(row.fisno ?? ''),
        String(row.turuack ?? ''),
        formatAmount(row[paidIn] ?? row.borc),
        formatAmount(row[paidOut] ?? row.alacak),
        ...(inSlipCurrency ? [currencyOf(row)] : []),
      ]),
      totals: [
        ['Toplam Giren', formatAmount(sumField(rows, 'borc'))],
        ['Toplam Çıkan', formatAmount(sumField(rows, 'alacak'))],
        ['Kalan', formatAmount(sumField(rows, 'borc').minus(sumField(rows, 'alacak')))],
      ],
    };
  },
});

/** Prints one instalment, or the four of an instalment plan. */
const instalmentReport: Report = {
  title: 'Taksit Fişi',
  parameterFields: () => [
    recordField('Taksit', 'scf4300', 'numarasi'),
    parameterField('_key_toplu', 'Toplu Taksit Fişi', 'lookup', {
      targetscreenid: 'scf4310',
      targetresultkey: 'fisno',
      infofields: [],
      filter: [],
    }),
  ],
  createContent(param, { db }) {
    // If both parameters are given, the plan wins and the single instalment is ignored.
    const slip = db.find(keyOf(param._key_toplu));
    const one = slip ?? db.find(keyOf(param._key));
    if (!one) throw refusal('Lütfen taksit seçiniz!');
    const account = db.find(one._key_scf_carikart);
    const parts = slip ? 4 : 1;
    // A plan of 10000 from 1 January 2024 gives four parts of 2500, numbered /1 to /4, the first
    // due on 31 January and the second on 1 March. A single instalment keeps its own number, due
    // day and full amount.
    const rows = Array.from({ length: parts }, (_, at) => [
      slip ? `${slip.fisno}/${at + 1}` : String(one.numarasi),
      formatDay(slip ? addDays(slip.tarih, 30 * (at + 1)) : one.vade),
      formatAmount(Number(one.tutar) / parts),
    ]);
    // The total is the amount of the record itself, not the sum of the printed parts, so rounding
    // the parts cannot change it.
    return {
      title: `Taksit Fişi ${slip?.fisno ?? one.numarasi}`,
      details: account ? [['Cari', `${account.carikartkodu} ${account.unvan}`]] : [],
      columns: [
        ['Taksit', 16],
        ['Vade', 12],
        ['Tutar', 14, 'right'],
      ],
      rows,
      totals: [['Toplam', formatAmount(one.tutar)]],
    };
  },
};

/**
 * The two box statements come from the same function and differ only in title and in the currency
 * of their rows.
 */
export const cashReports: Record<string, Report> = {
  scf3101a: cashSlipReport,
  scf3010a: createCashBoxStatement('Kasa Hesap Ekstresi'),
  scf3010b: createCashBoxStatement('Kasa Hesap Ekstresi (Dövizli)', true),
  scf4300a: listReport('Cari Hesap Taksitleri', 'scf4300', 'numarasi vade turu durum tutar', {
    chosenRecord: ['scf1100', 'carikartkodu', '_key_scf_carikart'],
  }),
  scf4301a: instalmentReport,
  scf4311a: recordReport('Toplu Taksit Fişi', 'scf4310', 'fisno', 'tarih sube turu tutar yereltutar'),
};

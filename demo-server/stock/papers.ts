/** What is printed about stock cards. */
import { decimal, type Report } from '../core.ts';
import { keyOf } from '../json.ts';
import { amount, byDay, dates, day, period, record, total, within } from '../reports/reports.ts';
import { listReport } from '../reports/standardReports.ts';

/** What each warehouse should hold of everything. */
const SMALLEST = 25;

const stockMovements: Report = {
  title: 'Malzeme Ekstresi',
  // The card key is optional in practice: createContent looks it up, and when nothing is found the
  // paper covers all products.
  parameterFields: ctx => [record('Stok Kartı', 'scf2300', 'stokkartkodu'), ...dates(ctx)],
  createContent(param, ctx) {
    const card = ctx.db.find(keyOf(param._key));
    // Without a matching card the first filter lets every row through, which agrees with the
    // "Tümü" heading. Sorting comes last, so it only orders the rows that are printed.
    const rows = ctx
      .ledger('stok')
      .filter(row => !card || keyOf(row._key_scf_stokkart) === card._key)
      .filter(within(param))
      .sort(byDay);
    // This counts only rows that passed the filters, as the two totals below do. Receipts of 40
    // and issues of 15 leave 25.
    const left = total(rows, 'giren').minus(total(rows, 'cikan'));
    return {
      title: 'Malzeme Ekstresi',
      details: [['Stok', card ? `${card.stokkartkodu} ${card.aciklama}` : 'Tümü'], period(param)],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Stok', 30],
        ['Giren', 12, 'right'],
        ['Çıkan', 12, 'right'],
      ],
      rows: rows.map(row => [
        day(row.tarih),
        String(row.fisno ?? ''),
        String(ctx.db.find(row._key_scf_stokkart)?.aciklama ?? ''),
        amount(row.giren),
        amount(row.cikan),
      ]),
      totals: [
        ['Toplam Giren', amount(total(rows, 'giren'))],
        ['Toplam Çıkan', amount(total(rows, 'cikan'))],
        ['Kalan', amount(left)],
      ],
    };
  },
};

export const papers: Record<string, Report> = {
  scf2110a: stockMovements,
  scf2150a: listReport(
    'Malzeme Depo Asgari Miktarları',
    'scf2320',
    'sube depoadi asgarimiktar fiili_stok eksikmiktar',
    {
      of: ['scf2300', 'stokkartkodu'],
      // Works out two columns from the row's own fiili_stok. With 18 in stock, 7 are short; with
      // 30, Math.max turns -5 into 0, so a surplus never shows as a negative shortage.
      more: ({ fiili_stok }) => ({
        asgarimiktar: decimal(SMALLEST),
        eksikmiktar: decimal(Math.max(0, SMALLEST - Number(fiili_stok))),
      }),
    },
  ),
};

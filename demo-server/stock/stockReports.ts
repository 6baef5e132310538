/** Reports about products. */
import { decimal, type Report } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  formatAmount,
  formatDay,
  isInPeriod,
  oldestFirst,
  periodDetail,
  periodFields,
  recordField,
  sumField,
} from '../reports/reportParts.ts';
import { listReport } from '../reports/standardReports.ts';

/** Quantity that each warehouse should have of every product. */
const MINIMUM_QUANTITY = 25;

/**
 * Rows pass three filters in turn: the chosen card, the period, then sorting by date. The table
 * and the totals use the same rows, so they agree.
 */
const stockMovementReport: Report = {
  title: 'Malzeme Ekstresi',
  parameterFields: ctx => [recordField('Stok Kartı', 'scf2300', 'stokkartkodu'), ...periodFields(ctx)],
  createContent(param, ctx) {
    // If no card is found, the filter below lets every product through and the details say "Tümü".
    const card = ctx.db.find(keyOf(param._key));
    const rows = ctx
      .ledger('stok')
      .filter(row => !card || keyOf(row._key_scf_stokkart) === card._key)
      .filter(isInPeriod(param))
      .sort(oldestFirst);
    // This is the net change within the chosen period, since earlier rows are already filtered
    // out: 40 in and 15 out leave 25.
    const left = sumField(rows, 'giren').minus(sumField(rows, 'cikan'));
    return {
      title: 'Malzeme Ekstresi',
      details: [['Stok', card ? `${card.stokkartkodu} ${card.aciklama}` : 'Tümü'], periodDetail(param)],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 14],
        ['Stok', 30],
        ['Giren', 12, 'right'],
        ['Çıkan', 12, 'right'],
      ],
      rows: rows.map(row => [
        formatDay(row.tarih),
        String(row.fisno ?? ''),
        String(ctx.db.find(row._key_scf_stokkart)?.aciklama ?? ''),
        formatAmount(row.giren),
        formatAmount(row.cikan),
      ]),
      totals: [
        ['Toplam Giren', formatAmount(sumField(rows, 'giren'))],
        ['Toplam Çıkan', formatAmount(sumField(rows, 'cikan'))],
        ['Kalan', formatAmount(left)],
      ],
    };
  },
};

/**
 * The keys are the report codes that menu entries carry after "Rpr2101", so a renamed key must be
 * renamed there, too.
 */
export const stockReports: Record<string, Report> = {
  scf2110a: stockMovementReport,
  scf2150a: listReport(
    'Malzeme Depo Asgari Miktarları',
    'scf2320',
    'sube depoadi asgarimiktar fiili_stok eksikmiktar',
    {
      chosenRecord: ['scf2300', 'stokkartkodu'],
      // The shortage never goes below zero: a stock of 10 lacks 15, a stock of 40 lacks 0.
      addedColumns: ({ fiili_stok }) => ({
        asgarimiktar: decimal(MINIMUM_QUANTITY),
        eksikmiktar: decimal(Math.max(0, MINIMUM_QUANTITY - Number(fiili_stok))),
      }),
    },
  ),
};

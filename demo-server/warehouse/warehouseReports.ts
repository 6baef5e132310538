/** Reports about stocktakes, production slips, serials and lots. */
import type { CallContext, Report, Row } from '../core.ts';
import { big } from '../documents/amounts.ts';
import { keyOf } from '../json.ts';
import {
  formatAmount,
  formatDay,
  oldestFirst,
  recordField,
  requireRecord,
  sumField,
} from '../reports/reportParts.ts';
import { stocktakeDifferences } from './stocktakes.ts';

/** Creates the report about one serial or lot, or about all: how much came in and went out. */
const createSerialOrLotList = (title: string, list: string, turu: string): Report => ({
  title,
  parameterFields: () => [recordField('Numarası', list, 'numarasi')],
  createContent(param, ctx) {
    // When no record is found, `one` is undefined and both filters below let everything of this
    // `turu` through, so the same report serves as the full list.
    const one = ctx.db.find(keyOf(param._key));
    const moves = ctx.ledger('serilot').filter(move => !one || move.numarasi === one.numarasi);
    // A chosen record of the other `turu` leaves no rows, because both conditions must hold.
    const rows = ctx.db.table('scf_serilot').filter(row => row.turu === turu && (!one || row === one));
    return {
      title,
      details: one ? [['Numarası', String(one.numarasi)]] : [],
      columns: [
        ['Numara', 16],
        ['Stok', 34],
        ['Giren', 10, 'right'],
        ['Çıkan', 10, 'right'],
      ],
      rows: rows.map(row => {
        const own = moves.filter(move => move.numarasi === row.numarasi);
        // The sum starts at 0, so a serial or lot without movements still gets its row.
        const sum = (name: string) => own.reduce((all, move) => all + Number(move[name]), 0);
        const stock = String(ctx.db.find(row._key_kalemturu)?.aciklama ?? '');
        return [String(row.numarasi), stock, formatAmount(sum('giren')), formatAmount(sum('cikan'))];
      }),
      totals: [],
    };
  },
});

/** Prints the movements of one serial or lot. */
const serialOrLotStatement: Report = {
  title: 'Seri-Lot Ekstresi',
  parameterFields: () => [recordField('Numarası', 'scf2400', 'numarasi')],
  createContent(param, ctx) {
    // A statement follows one number through time, so the key goes through `requireRecord` with a
    // message that asks for a choice, where the list above falls back to all.
    const one = requireRecord(ctx, keyOf(param._key), 'Lütfen seri ya da lot seçiniz!');
    // `filter` makes a new array, so the sort doesn't reorder the ledger's own rows. The remainder
    // in the totals is everything in minus everything out: 10 in and 4 out leave 6.
    const moves = ctx
      .ledger('serilot')
      .filter(move => move.numarasi === one.numarasi)
      .sort(oldestFirst);
    return {
      title: 'Seri-Lot Ekstresi',
      details: [
        ['Numarası', String(one.numarasi)],
        ['Stok', String(ctx.db.find(one._key_kalemturu)?.aciklama ?? '')],
      ],
      columns: [
        ['Tarih', 12],
        ['Fiş No', 14],
        ['Giren', 12, 'right'],
        ['Çıkan', 12, 'right'],
      ],
      rows: moves.map(move => [
        formatDay(move.tarih),
        String(move.fisno ?? ''),
        formatAmount(move.giren),
        formatAmount(move.cikan),
      ]),
      totals: [['Kalan', formatAmount(sumField(moves, 'giren').minus(sumField(moves, 'cikan')))]],
    };
  },
};

/**
 * The head that the stocktake analysis and the production slip share. A depot that can't be found
 * gives an empty text, so the slip still prints.
 */
const slipDetails = (slip: Row, { db }: CallContext): [string, string][] => [
  ['Tarih', formatDay(slip.tarih)],
  ['Depo', String(db.find(slip._key_sis_depo)?.depoadi ?? '')],
  ['Açıklama', String(slip.aciklama ?? '')],
];

/**
 * The serial list and the lot list come from one factory and differ in title, in the list to
 * choose from and in `turu`.
 */
export const warehouseReports: Record<string, Report> = {
  scf2361a: {
    title: 'Rapor-Sayım Analizi',
    parameterFields: () => [recordField('Sayım Fişi', 'scf2350', 'fisno')],
    createContent(param, ctx) {
      const slip = requireRecord(ctx, keyOf(param._key), 'Lütfen sayım fişi seçiniz!');
      // Uses the same calculation as closing a stocktake, so both work from the same differences.
      // Here products with serials, lots or variants are listed too, which closing leaves out.
      // Quantities are in the main unit, with one row per product: 2 boxes of 12 and 5 single
      // pieces count as 29, and with 30 booked the difference is -1. Products without a line in
      // the stocktake don't appear.
      const all = stocktakeDifferences(slip, ctx);
      return {
        title: `Sayım Analizi ${slip.fisno}`,
        details: slipDetails(slip, ctx),
        columns: [
          ['Kodu', 14],
          ['Açıklama', 32],
          ['Sayılan', 10, 'right'],
          ['Stokta', 10, 'right'],
          ['Fark', 10, 'right'],
        ],
        rows: all.map(({ card, counted, booked }) => [
          String(card.stokkartkodu),
          String(card.aciklama),
          ...[counted, booked, counted.minus(booked)].map(formatAmount),
        ]),
        totals: [['Kalem', String(all.length)]],
      };
    },
  },
  scf2751a: {
    title: 'Üretim Fişi',
    parameterFields: () => [recordField('Üretim Fişi', 'scf2750', 'fisno')],
    createContent(param, ctx) {
      const slip = requireRecord(ctx, keyOf(param._key), 'Lütfen üretim fişi seçiniz!');
      return {
        title: `Üretim Fişi ${slip.fisno}`,
        details: [
          ...slipDetails(slip, ctx),
          ['Ürün', String(ctx.db.find(slip._key_scf_stokkart)?.aciklama ?? '')],
          ['Miktar', formatAmount(slip.miktar)],
        ],
        columns: [
          ['Kodu', 14],
          ['Açıklama', 34],
          ['Miktar', 10, 'right'],
          ['Tutar', 14, 'right'],
        ],
        rows: slip.m_kalemler.map((line: Row) => {
          // A line whose product can't be found keeps its quantity and amount and prints empty
          // texts instead of failing.
          const card = ctx.db.find(line._key_scf_stokkart);
          const texts = [String(card?.stokkartkodu ?? ''), String(card?.aciklama ?? '')];
          return [...texts, formatAmount(line.miktar), formatAmount(line.tutari)];
        }),
        totals: [['Birim Fiyat', formatAmount(big(slip.hesaplananfiyat))]],
      };
    },
  },
  scf2410a: serialOrLotStatement,
  scf2400a: createSerialOrLotList('Seri Listesi', 'scf2400', 'S'),
  scf2400b: createSerialOrLotList('Lot Listesi', 'scf2440', 'L'),
};

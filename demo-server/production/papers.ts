/** What the shop floor prints. */
import type { CallContext, Report, Row } from '../core.ts';
import { unitName, unitOf } from '../documents/cards.ts';
import { keyOf } from '../json.ts';
import { amount, day, record, wanted } from '../reports/reports.ts';
import { worksOf } from './completion.ts';

/**
 * The order of the four cells has to match the columns Kodu, Malzeme, Miktar and Birim of the
 * reports below.
 */
const lines = (rows: Row[], { db }: CallContext) =>
  rows.map(line => {
    const card = db.find(line._key_scf_stokkart);
    // Lines of recipes and of orders both pass through here. The planned unit is preferred, and a
    // line without one falls back to its plain unit; the quantity below follows the same rule, so
    // the two belong together.
    const unit = unitOf(card, line._key_scf_stokkart_birimleri_plan ?? line._key_scf_stokkart_birimleri);
    return [
      String(card?.stokkartkodu ?? ''),
      String(card?.aciklama ?? ''),
      amount(line.miktar_plan ?? line.miktar),
      unitName(db, unit),
    ];
  });

/** A record with its materials; `name` is the parameter that names it. */
const reportWithMaterials = (
  title: string,
  list: string,
  code: string,
  of: (row: Row, ctx: CallContext) => Row[] = row => row.m_kalemler,
): Report => ({
  title,
  // `fieldname` comes after the spread so that it overrides the one from `record`. Its last part
  // must equal the name that createContent reads from `param`. The value goes through keyOf, so it
  // is used as a key even though the field is named after the code.
  parameterFields: () => [{ ...record(title, list, code), fieldname: `param.${code}` }],
  createContent(param, ctx) {
    const row = wanted(ctx, keyOf(param[code] ?? param._key), `${title} seçiniz.`);
    return {
      title: `${title} ${row[code]}`,
      details: [
        ['Açıklama', String(row.aciklama ?? '')],
        ['Başlangıç', day(row.baslangictarihi_plan ?? row.tarih)],
      ],
      columns: [
        ['Kodu', 14],
        ['Malzeme', 34],
        ['Miktar', 12, 'right'],
        ['Birim', 10],
      ],
      rows: lines(of(row, ctx), ctx),
      totals: [],
    };
  },
});

/** The materials of an order, each with the work that it is for. */
const byWork: Report = {
  ...reportWithMaterials('Üretim Emri - İş Emri Kalemli', 'ure3000', 'uretimemrikodu'),
  // Replaces the inherited createContent, while the title and the parameter field stay. Putting
  // the work's code before the four cells gives five, one for each column here.
  createContent(param, ctx) {
    const order = wanted(ctx, keyOf(param.uretimemrikodu ?? param._key), 'Üretim Emri seçiniz.');
    return {
      title: `Üretim Emri - İş Emri Kalemli ${order.uretimemrikodu}`,
      details: [['Açıklama', String(order.aciklama ?? '')]],
      columns: [
        ['İş Emri', 12],
        ['Kodu', 14],
        ['Malzeme', 34],
        ['Miktar', 12, 'right'],
        ['Birim', 10],
      ],
      rows: worksOf(ctx.db, order).flatMap(work =>
        lines(work.m_kalemler, ctx).map(line => [String(work.isemrikodu), ...line]),
      ),
      totals: [],
    };
  },
};

/**
 * Takes the place of the default `row.m_kalemler` for production orders, whose materials are
 * spread over their works. Flattening gives one list of lines without saying which work each came
 * from.
 */
const ofOrder = (row: Row, { db }: CallContext): Row[] => worksOf(db, row).flatMap(work => work.m_kalemler);

export const papers: Record<string, Report> = {
  ure1401a: reportWithMaterials('Reçete', 'ure1400', 'recetekodu'),
  ure3001a: reportWithMaterials('Üretim Emri', 'ure3000', 'uretimemrikodu', ofOrder),
  ure3001b: byWork,
  ure3101a: reportWithMaterials('İş Emri', 'ure3100', 'isemrikodu'),
  ure3110a: {
    title: 'Operatör Hareketi',
    parameterFields: () => [
      { ...record('Operatör Hareketi', 'ure3110', 'hareketkodu'), fieldname: 'param.hareketkodu' },
    ],
    // A movement has no lines, so it can't use reportWithMaterials: its details go to the head and
    // the table has a single cell with the quantity.
    createContent(param, ctx) {
      const move = wanted(ctx, keyOf(param.hareketkodu ?? param._key), 'Hareket seçiniz.');
      const work = ctx.db.find(move._key_ure_is_emri);
      return {
        title: `Operatör Hareketi ${move.hareketkodu}`,
        details: [
          ['İş Emri', `${work?.isemrikodu} ${work?.aciklama}`],
          ['Operatör', String(ctx.db.find(move._key_ure_operator)?.adi ?? '')],
          ['Tarih', `${day(move.tarih)} ${move.saat}`],
        ],
        columns: [['Miktar', 12, 'right']],
        rows: [[amount(move.miktar)]],
        totals: [],
      };
    },
  },
};

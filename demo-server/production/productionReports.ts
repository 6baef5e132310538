/** Production's reports: recipes, orders and operators' movements, with their materials. */
import type { CallContext, Report, Row } from '../core.ts';
import { unitName, unitOf } from '../documents/cards.ts';
import { keyOf } from '../json.ts';
import { formatAmount, formatDay, recordField, requireRecord } from '../reports/reportParts.ts';
import { workOrdersOf } from './completion.ts';

/** Returns the cells of each line: code, name, quantity and unit of its product. */
const materialCells = (rows: Row[], { db }: CallContext) =>
  rows.map(line => {
    // The card may be missing, in which case code and name become empty texts and the line is
    // still printed with its quantity.
    const card = db.find(line._key_scf_stokkart);
    // Work order lines have a planned unit and quantity, recipe lines the plain fields. Both
    // fallbacks use `??`, so a planned quantity of 0 is printed as 0 and isn't replaced by
    // `miktar`. The realised quantity isn't printed.
    const unit = unitOf(card, line._key_scf_stokkart_birimleri_plan ?? line._key_scf_stokkart_birimleri);
    return [
      String(card?.stokkartkodu ?? ''),
      String(card?.aciklama ?? ''),
      formatAmount(line.miktar_plan ?? line.miktar),
      unitName(db, unit),
    ];
  });

/**
 * Creates a report about one record with its materials. `code`: the field with its code, by which the user chooses it.
 */
const reportWithMaterials = (
  title: string,
  list: string,
  code: string,
  of: (row: Row, ctx: CallContext) => Row[] = row => row.m_kalemler,
): Report => ({
  title,
  // The name after "param." has to be the same `code` that createContent looks up. For
  // "recetekodu" the field is "param.recetekodu" and the choice is read from `param.recetekodu`,
  // or from `param._key` if that is absent, as when a report is opened for a known record.
  parameterFields: () => [{ ...recordField(title, list, code), fieldname: `param.${code}` }],
  createContent(param, ctx) {
    const row = requireRecord(ctx, keyOf(param[code] ?? param._key), `${title} seçiniz.`);
    return {
      title: `${title} ${row[code]}`,
      details: [
        ['Açıklama', String(row.aciklama ?? '')],
        ['Başlangıç', formatDay(row.baslangictarihi_plan ?? row.tarih)],
      ],
      columns: [
        ['Kodu', 14],
        ['Malzeme', 34],
        ['Miktar', 12, 'right'],
        ['Birim', 10],
      ],
      rows: materialCells(of(row, ctx), ctx),
      totals: [],
    };
  },
});

/** Prints the materials of a production order, each with its work order. */
const materialsByWorkOrder: Report = {
  ...reportWithMaterials('Üretim Emri - İş Emri Kalemli', 'ure3000', 'uretimemrikodu'),
  // Overrides only createContent of the spread report, so the choice of the order works as in the
  // others. Each line of cells gets its work order's code in front, which makes five cells for
  // five columns. A work order without lines adds no row.
  createContent(param, ctx) {
    const order = requireRecord(ctx, keyOf(param.uretimemrikodu ?? param._key), 'Üretim Emri seçiniz.');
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
      rows: workOrdersOf(ctx.db, order).flatMap(work =>
        materialCells(work.m_kalemler, ctx).map(line => [String(work.isemrikodu), ...line]),
      ),
      totals: [],
    };
  },
};

/** Returns the lines of all work orders of a production order. */
const materialsOfOrder = (row: Row, { db }: CallContext): Row[] =>
  workOrdersOf(db, row).flatMap(work => work.m_kalemler);

/**
 * index.ts hands these over as the area's reports. The code ure3110a is also written in its list
 * of print designs, so the two must be renamed together. Only ure3001a passes its own source of
 * lines, because a production order's materials are stored in its work orders.
 */
export const productionReports: Record<string, Report> = {
  ure1401a: reportWithMaterials('Reçete', 'ure1400', 'recetekodu'),
  ure3001a: reportWithMaterials('Üretim Emri', 'ure3000', 'uretimemrikodu', materialsOfOrder),
  ure3001b: materialsByWorkOrder,
  ure3101a: reportWithMaterials('İş Emri', 'ure3100', 'isemrikodu'),
  ure3110a: {
    title: 'Operatör Hareketi',
    parameterFields: () => [
      { ...recordField('Operatör Hareketi', 'ure3110', 'hareketkodu'), fieldname: 'param.hareketkodu' },
    ],
    // The work order and the operator are looked up by the keys on the movement, as it stores no
    // names. The quantity is the one recorded for this movement, not the total that the work
    // order's line has reached.
    createContent(param, ctx) {
      const move = requireRecord(ctx, keyOf(param.hareketkodu ?? param._key), 'Hareket seçiniz.');
      const work = ctx.db.find(move._key_ure_is_emri);
      return {
        title: `Operatör Hareketi ${move.hareketkodu}`,
        details: [
          ['İş Emri', `${work?.isemrikodu} ${work?.aciklama}`],
          ['Operatör', String(ctx.db.find(move._key_ure_operator)?.adi ?? '')],
          ['Tarih', `${formatDay(move.tarih)} ${move.saat}`],
        ],
        columns: [['Miktar', 12, 'right']],
        rows: [[formatAmount(move.miktar)]],
        totals: [],
      };
    },
  },
};

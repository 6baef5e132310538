/** Printed documents, and reports about their lines. */
import type { Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  choiceField,
  formatAmount,
  formatDay,
  isInPeriod,
  parameterField,
  periodFields,
  recordField,
  requireRecord,
  sumField,
  yesNoField,
} from '../reports/reportParts.ts';
import { recordReport } from '../reports/standardReports.ts';
import { isNotCancelled } from './bookings.ts';
import { kinds, type StoredKind, subKindOf } from './kinds.ts';

/**
 * Creates the report that prints one document of a kind. `list`: where the user chooses it; `more`: further parameters.
 */
const documentReport = (
  kind: StoredKind,
  list: string,
  more: Row[] = [],
  { title, number }: Pick<NonNullable<StoredKind['report']>, 'title' | 'number'> = kind.report!,
): Report => ({
  title,
  // `title` and `number` come from `kind.report` unless given. A kind without that entry needs the
  // fourth argument, or taking the object apart fails as soon as the module loads.
  parameterFields: () => [recordField(title, list, number), ...more],
  createContent(param, ctx) {
    // The code below reads `doc` without null checks, so it relies on `requireRecord` not
    // returning when nothing was chosen.
    const doc = requireRecord(ctx, keyOf(param._key), 'Lütfen belge seçiniz!');
    // Not every document needs an account. Without one the tax number line is left out, and the
    // name line appears only if the user typed a name.
    const account = ctx.db.find(doc._key_scf_carikart);
    const currency = ctx.db.find(doc._key_sis_doviz)?.adi ?? 'TL';
    // The choice arrives as the text 'True' or 'False'. Reports without these parameters compare
    // 'undefined' and get an empty name. An empty name falls back to the account's below, even if
    // the user chose to use their own heading.
    const own = String(param.faturabaslikkullan) === 'True' ? param.faturabaslik_unvan : '';
    // Tells documents with prices from those without. A net amount of 0 still prints the totals;
    // only a missing field drops them.
    const priced = doc.net !== undefined;
    return {
      title: `${subKindOf(kind, doc.turu)?.name ?? kind.title} ${doc[kind.numberField]}`,
      details: [
        ['Tarih', formatDay(doc.tarih)],
        ['Fiş No', String(doc.fisno ?? '')],
        ...((account || own ? [['Ünvan', String(own || account?.unvan)]] : []) as [string, string][]),
        ...((account ? [['Vergi No', String(account.verginumarasi ?? '')]] : []) as [string, string][]),
      ],
      columns: [
        ['Kodu', 14],
        ['Açıklama', 34],
        ['Miktar', 10, 'right'],
        ['Fiyat', 12, 'right'],
        ['Tutar', 14, 'right'],
      ],
      rows: doc.m_kalemler.map((line: Row) => {
        // A line may point to a product or a service card, which keep their code in different
        // fields, so both are tried. The description falls back to the line's own text if the card
        // has none.
        const card = ctx.db.find(line[kind.cardField]);
        return [
          String(card?.stokkartkodu ?? card?.hizmetkartkodu ?? ''),
          String(card?.aciklama ?? line.aciklama ?? ''),
          formatAmount(line.miktar),
          formatAmount(line.birimfiyati),
          formatAmount(line.tutari),
        ];
      }),
      totals: priced
        ? [
            ['Toplam İndirim', formatAmount(doc.toplamindirim)],
            ['Toplam', formatAmount(doc.toplam)],
            ['Toplam KDV', formatAmount(doc.toplamkdv)],
            [`Net Tutar ${currency}`, formatAmount(doc.net)],
          ]
        : [],
    };
  },
});

/**
 * Only the invoice report gets these fields. The default is the text 'False' because
 * `createContent` compares with the text 'True'.
 */
const customerFields = [
  yesNoField('faturabaslikkullan', 'Fatura Başlığı Kullan', 'False'),
  parameterField('faturabaslik_unvan', 'Ünvan', 'text', { default: '' }),
  parameterField('faturabaslik_musteriadresi1', 'Adres 1', 'text', { default: '' }),
  parameterField('faturabaslik_musteriadresi2', 'Adres 2', 'text', { default: '' }),
  parameterField('faturabaslik_musteriadresi3', 'Adres 3', 'text', { default: '' }),
  parameterField('faturabaslik_musterivergidairesi', 'Vergi Dairesi', 'lookup', {
    targetscreenid: 'sis9100',
    targetresultkey: 'daire',
  }),
  parameterField('faturabaslik_musterivergitcno', 'Vergi-TC No', 'text', { default: '' }),
];

const salesContract: Report = {
  title: 'Taksitli Satış Sözleşmesi',
  parameterFields: () => [
    choiceField('listeturu', 'Belge Türü', [
      ['fat', 'Fatura'],
      ['sip', 'Sipariş'],
    ]),
    recordField('Belge', 'scf2220', 'belgeno'),
  ],
  createContent(param, ctx) {
    const { db } = ctx;
    const doc = requireRecord(ctx, keyOf(param._key), 'Lütfen belge seçiniz!');
    const account = db.find(doc._key_scf_carikart);
    // The table and the sum at the end use these same rows, so the printed total agrees with the
    // printed instalments.
    const rows = db.table('scf_taksit').filter(row => row._key_scf_carikart === doc._key_scf_carikart);
    return {
      title: `Taksitli Satış Sözleşmesi ${doc.fisno}`,
      details: [
        ['Müşteri', String(account?.unvan ?? '')],
        ['Tarih', formatDay(doc.tarih)],
        ['Tutar', formatAmount(doc.net)],
      ],
      columns: [
        ['Taksit', 14],
        ['Vade', 12],
        ['Tutar', 14, 'right'],
      ],
      rows: rows.map(row => [String(row.numarasi), formatDay(row.vade), formatAmount(row.tutar)]),
      totals: [['Toplam Taksit', formatAmount(sumField(rows, 'tutar'))]],
    };
  },
};

/** Creates a report of all lines with a chosen product, in the documents of these kinds. */
const productLinesReport = (title: string, ...of: (keyof typeof kinds)[]): Report => ({
  title,
  // The period fields need the call's context, which is why the parameters are built on request
  // and not once.
  parameterFields: ctx => [recordField('Stok Kartı', 'scf2300', 'stokkartkodu'), ...periodFields(ctx)],
  createContent(param, ctx) {
    const card = requireRecord(ctx, keyOf(param._key), 'Lütfen stok kartı seçiniz!');
    // Each document travels with its kind, because the field that holds a line's card differs
    // between kinds. Cancelled documents and those outside the period go first, before their lines
    // are looked at. Sorting compares dates as text, which is calendar order when the year comes
    // first; on equal dates the order of the `of` arguments stays. A document that has the product
    // on two lines gives two rows.
    const lines = of
      .flatMap(name => ctx.db.table(kinds[name].table).map(doc => ({ doc, kind: kinds[name] })))
      .filter(({ doc }) => isNotCancelled(doc) && isInPeriod(param)(doc))
      .sort((a, b) => String(a.doc.tarih).localeCompare(String(b.doc.tarih)))
      .flatMap(({ doc, kind }) =>
        doc.m_kalemler.flatMap((line: Row) =>
          keyOf(line[kind.cardField]) === card._key ? { doc, line } : [],
        ),
      );
    // The total adds the same `miktar` values that the rows print: lines of 3 and 5 give 8.
    // Without matching lines the table is empty but the report is still made.
    return {
      title,
      details: [['Stok', `${card.stokkartkodu} ${card.aciklama}`]],
      columns: [
        ['Tarih', 10],
        ['Fiş No', 12],
        ['Cari', 32],
        ['Miktar', 12, 'right'],
        ['Tutar', 14, 'right'],
      ],
      rows: lines.map(({ doc, line }) => [
        formatDay(doc.tarih),
        String(doc.fisno ?? ''),
        String(ctx.db.find(doc._key_scf_carikart)?.unvan ?? ''),
        formatAmount(line.miktar),
        formatAmount(line.tutari),
      ]),
      totals: [
        [
          'Toplam Miktar',
          formatAmount(
            sumField(
              lines.map(({ line }) => line),
              'miktar',
            ),
          ),
        ],
      ],
    };
  },
});

/**
 * Field names separated by spaces, shared by the order line and delivery line reports, so a change
 * here alters both.
 */
const lineColumns = 'fisno tarih cariunvan kartaciklama miktar birimfiyati tutari';

/**
 * The keys are the names under which the reports are registered. `scf2251a` passes its title and
 * number field itself instead of using `kind.report`. In `scf2110c`, dispatch notes stand before
 * invoices of the same day because 'IRS' is named first.
 */
export const documentReports: Record<string, Report> = {
  scf2201a: documentReport(kinds.IRS, 'scf2210'),
  scf2201b: documentReport(kinds.SIP, 'scf2200'),
  scf2201c: documentReport(kinds.FAT, 'scf2220', customerFields),
  scf2201d: documentReport(kinds.TEK, 'scf2500'),
  scf2701a: documentReport(kinds.MAL, 'scf2700'),
  scf2521a: documentReport(kinds.TSL, 'scf2520'),
  scf2251a: documentReport(kinds.TLP, 'scf2250', [], { title: 'Talep Fişi', number: 'fisno' }),
  scf4320a: salesContract,
  scf2270b: recordReport('Sipariş Kalemi', 'scf2270', 'kartaciklama', lineColumns),
  scf2530b: recordReport('Teslimat Kalemi', 'scf2530', 'kartaciklama', lineColumns),
  scf2110b: productLinesReport('Sipariş Hareketleri Listesi', 'SIP'),
  scf2110c: productLinesReport('İrsaliye-Fatura Kalemleri Listesi', 'IRS', 'FAT'),
};

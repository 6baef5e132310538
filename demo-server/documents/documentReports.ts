/** Printed documents, and reports about their lines. */
import type { Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import {
  amount,
  choice,
  dates,
  day,
  field,
  record,
  total,
  wanted,
  within,
  yesNo,
} from '../reports/reports.ts';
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
  parameterFields: () => [record(title, list, number), ...more],
  createContent(param, ctx) {
    const doc = wanted(ctx, keyOf(param._key), 'Lütfen belge seçiniz!');
    const account = ctx.db.find(doc._key_scf_carikart);
    const currency = ctx.db.find(doc._key_sis_doviz)?.adi ?? 'TL';
    const own = String(param.faturabaslikkullan) === 'True' ? param.faturabaslik_unvan : '';
    const priced = doc.net !== undefined;
    return {
      title: `${subKindOf(kind, doc.turu)?.name ?? kind.title} ${doc[kind.numberField]}`,
      details: [
        ['Tarih', day(doc.tarih)],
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
        const card = ctx.db.find(line[kind.cardField]);
        return [
          String(card?.stokkartkodu ?? card?.hizmetkartkodu ?? ''),
          String(card?.aciklama ?? line.aciklama ?? ''),
          amount(line.miktar),
          amount(line.birimfiyati),
          amount(line.tutari),
        ];
      }),
      totals: priced
        ? [
            ['Toplam İndirim', amount(doc.toplamindirim)],
            ['Toplam', amount(doc.toplam)],
            ['Toplam KDV', amount(doc.toplamkdv)],
            [`Net Tutar ${currency}`, amount(doc.net)],
          ]
        : [],
    };
  },
});

const customerFields = [
  yesNo('faturabaslikkullan', 'Fatura Başlığı Kullan', 'False'),
  field('faturabaslik_unvan', 'Ünvan', 'text', { default: '' }),
  field('faturabaslik_musteriadresi1', 'Adres 1', 'text', { default: '' }),
  field('faturabaslik_musteriadresi2', 'Adres 2', 'text', { default: '' }),
  field('faturabaslik_musteriadresi3', 'Adres 3', 'text', { default: '' }),
  field('faturabaslik_musterivergidairesi', 'Vergi Dairesi', 'lookup', {
    targetscreenid: 'sis9100',
    targetresultkey: 'daire',
  }),
  field('faturabaslik_musterivergitcno', 'Vergi-TC No', 'text', { default: '' }),
];

const salesContract: Report = {
  title: 'Taksitli Satış Sözleşmesi',
  parameterFields: () => [
    choice('listeturu', 'Belge Türü', [
      ['fat', 'Fatura'],
      ['sip', 'Sipariş'],
    ]),
    record('Belge', 'scf2220', 'belgeno'),
  ],
  createContent(param, ctx) {
    const { db } = ctx;
    const doc = wanted(ctx, keyOf(param._key), 'Lütfen belge seçiniz!');
    const account = db.find(doc._key_scf_carikart);
    const rows = db.table('scf_taksit').filter(row => row._key_scf_carikart === doc._key_scf_carikart);
    return {
      title: `Taksitli Satış Sözleşmesi ${doc.fisno}`,
      details: [
        ['Müşteri', String(account?.unvan ?? '')],
        ['Tarih', day(doc.tarih)],
        ['Tutar', amount(doc.net)],
      ],
      columns: [
        ['Taksit', 14],
        ['Vade', 12],
        ['Tutar', 14, 'right'],
      ],
      rows: rows.map(row => [String(row.numarasi), day(row.vade), amount(row.tutar)]),
      totals: [['Toplam Taksit', amount(total(rows, 'tutar'))]],
    };
  },
};

/** Creates a report of all lines with a chosen product, in the documents of these kinds. */
const productLinesReport = (title: string, ...of: (keyof typeof kinds)[]): Report => ({
  title,
  parameterFields: ctx => [record('Stok Kartı', 'scf2300', 'stokkartkodu'), ...dates(ctx)],
  createContent(param, ctx) {
    const card = wanted(ctx, keyOf(param._key), 'Lütfen stok kartı seçiniz!');
    const lines = of
      .flatMap(name => ctx.db.table(kinds[name].table).map(doc => ({ doc, kind: kinds[name] })))
      .filter(({ doc }) => isNotCancelled(doc) && within(param)(doc))
      .sort((a, b) => String(a.doc.tarih).localeCompare(String(b.doc.tarih)))
      .flatMap(({ doc, kind }) =>
        doc.m_kalemler.flatMap((line: Row) =>
          keyOf(line[kind.cardField]) === card._key ? { doc, line } : [],
        ),
      );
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
        day(doc.tarih),
        String(doc.fisno ?? ''),
        String(ctx.db.find(doc._key_scf_carikart)?.unvan ?? ''),
        amount(line.miktar),
        amount(line.tutari),
      ]),
      totals: [
        [
          'Toplam Miktar',
          amount(
            total(
              lines.map(({ line }) => line),
              'miktar',
            ),
          ),
        ],
      ],
    };
  },
});

const lineColumns = 'fisno tarih cariunvan kartaciklama miktar birimfiyati tutari';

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

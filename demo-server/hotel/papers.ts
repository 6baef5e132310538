/** What the desk prints. */
import { keyOf } from '../json.ts';
import { amount, day, field, type Report, wanted } from '../reports/reports.ts';
import { local, postings } from './desk.ts';
import { guestNames } from './house.ts';
import { text } from './prices.ts';

const statement: Report = {
  title: 'Konaklama Ekstresi',
  fields: () => [
    field('rezno', 'Rezervasyon', 'lookup', {
      targetscreenid: 'ote1000',
      targetresultkey: 'rezno',
      infofields: [],
      filter: [],
    }),
  ],
  make(param, ctx) {
    const stay = wanted(ctx, keyOf(param.rezno), 'Lütfen rezervasyon seçiniz!');
    // What the agency owes is not the guest's business.
    const rows = postings(ctx.db, stay, 'E').sort((a, b) => text(a, 'tarih').localeCompare(text(b, 'tarih')));
    const sum = (side: string) => rows.reduce((all, row) => all + local(row, side), 0);
    return {
      title: `Konaklama Ekstresi ${stay.rezno}`,
      facts: [
        ['Misafir', guestNames(stay)],
        ['Oda', text(ctx.db.find(stay._key_ote_oda), 'odano')],
        ['Konaklama', `${day(stay.gelistarihi)} - ${day(stay.ayrilistarihi)}`],
      ],
      columns: [
        ['Tarih', 12],
        ['Fiş No', 14],
        ['Açıklama', 28],
        ['Borç (TL)', 14, 'right'],
        ['Alacak (TL)', 14, 'right'],
      ],
      rows: rows.map(row => [
        day(row.tarih),
        text(row, 'fisno'),
        text(ctx.db.find(row._key_ote_departman), 'aciklama') || text(row, 'aciklama') || 'Tahsilat',
        amount(local(row, 'borc')),
        amount(local(row, 'alacak')),
      ]),
      totals: [
        ['Toplam Borç', amount(sum('borc'))],
        ['Toplam Alacak', amount(sum('alacak'))],
        ['Kalan', amount(sum('borc') - sum('alacak'))],
      ],
    };
  },
};

export const papers: Record<string, Report> = { ote1010a: statement };

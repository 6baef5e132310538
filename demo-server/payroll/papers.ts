/** The papers that a month's timesheets give. */
import { payrollReports } from '../../src/core/methods.ts';
import type { Report, Row } from '../core.ts';
import { amount, day, field, total } from '../reports/reports.ts';
import { monthEnd, months } from './months.ts';

const payroll = (title: string): Report => ({
  title,
  fields: ({ db }) => [
    field('duzenlemetarihi', 'Ay', 'combo', {
      widgetinit: JSON.stringify(months(db)),
      default: monthEnd(db, 1),
    }),
  ],
  make({ duzenlemetarihi }, { db }) {
    const rows = db.table('per_personel_puantaj').filter(row => row.duzenlemetarihi === duzenlemetarihi);
    return {
      title,
      facts: [['Ay', day(duzenlemetarihi).slice(3)]],
      columns: [
        ['Sicil No', 10],
        ['Adı Soyadı', 28],
        ['Gün', 8, 'right'],
        ['Fazla Mesai', 12, 'right'],
        ['Maaş', 14, 'right'],
      ],
      rows: rows.map((row: Row) => {
        const person = db.find(row._key_per_personel) ?? {};
        const sums = [row.toplambordrogun, row.toplamfazlamesaisaat, row.maas].map(amount);
        return [String(person.sicilno), String(person.adisoyadi), ...sums];
      }),
      totals: [['Toplam Maaş', amount(total(rows, 'maas'))]],
    };
  },
});

export const papers: Record<string, Report> = Object.fromEntries(
  Object.entries(payrollReports).map(([code, title]) => [code, payroll(title)]),
);

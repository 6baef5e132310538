/** Reports about all timesheets of a month: wages, taxes and insurance. */
import { payrollReports } from '../../src/core/methods.ts';
import { type Db, type Report, type ReportContent, type Row, refusal } from '../core.ts';
import { MINIMUM_WAGE } from '../personnel/personnelDefinitions.ts';
import { formatAmount, formatDay, parameterField } from '../reports/reportParts.ts';
import { lastDayOfMonth, recentMonths } from './payrollMonths.ts';

/**
 * Shares of the wage for insurance and taxes. EMPLOYER is the company's own part, RETIRED the insurance of employees who
 * draw a pension.
 */
const [INSURANCE, UNEMPLOYMENT, INCOME, STAMP, EMPLOYER, RETIRED] = [0.14, 0.01, 0.15, 0.00759, 0.205, 0.32];

/** An employee's timesheet with what reports compute from it. `wage`: his gross wage. */
interface PaidMonth {
  person: Row;
  row: Row;
  wage: number;
  db: Db;
}

/** Returns an amount rounded to two decimals, so that printed columns add up. */
const roundToCents = (value: number) => Math.round(value * 100) / 100;

/** Returns the part of the wage that income tax is taken from. */
const taxBase = ({ wage }: PaidMonth) => roundToCents(wage * (1 - INSURANCE - UNEMPLOYMENT));
const netWage = (sheet: PaidMonth) => roundToCents(taxBase(sheet) * (1 - INCOME) - sheet.wage * STAMP);
const countChildren = ({ person, db }: PaidMonth) =>
  db
    .table('per_personel_yakini')
    .filter(row => row._key_per_personel === person._key && row.yakinlikderecesi === '2').length;
/** Returns the tax that is let off: on half the minimum wage, and on more for a spouse and each child. */
const familyAllowance = (sheet: PaidMonth) =>
  roundToCents(
    Number(MINIMUM_WAGE) *
      (0.5 + (sheet.person.medenihali === 'E' ? 0.1 : 0) + 0.075 * countChildren(sheet)) *
      INCOME,
  );

/** Title, width, and the function that returns the cell. Numbers are added up below the column. */
type Column = [title: string, width: number, of: (sheet: PaidMonth) => string | number];

const grossWageColumn: Column = ['Brüt Ücret', 14, ({ wage }) => wage];
const daysColumn: Column = ['Gün', 8, ({ row }) => formatAmount(row.toplambordrogun)];

const reportLayouts: Record<
  keyof typeof payrollReports,
  Column[] | ((sheets: PaidMonth[]) => Partial<ReportContent>)
> = {
  per_bordro_listesi: [
    daysColumn,
    ['Fazla Mesai', 12, ({ row }) => formatAmount(row.toplamfazlamesaisaat)],
    grossWageColumn,
    ['Net Ücret', 14, netWage],
  ],
  per_asgari_gecim_indirimi: [
    ['Medeni Hali', 12, ({ person }) => (person.medenihali === 'E' ? 'Evli' : 'Bekâr')],
    ['Çocuk', 8, sheet => String(countChildren(sheet))],
    ['İndirim', 14, familyAllowance],
  ],
  per_aylik_bordro_icmal: sheets => {
    const sum = (of: (sheet: PaidMonth) => number) =>
      formatAmount(sheets.reduce((all, sheet) => all + of(sheet), 0).toFixed(2));
    return {
      columns: [
        ['Açıklama', 34],
        ['Tutar', 16, 'right'],
      ],
      rows: [
        ['Brüt ücretler', sum(({ wage }) => wage)],
        ['SGK primi (işçi)', sum(({ wage }) => wage * INSURANCE)],
        ['İşsizlik sigortası (işçi)', sum(({ wage }) => wage * UNEMPLOYMENT)],
        ['Gelir vergisi', sum(sheet => taxBase(sheet) * INCOME)],
        ['Damga vergisi', sum(({ wage }) => wage * STAMP)],
        ['Net ücretler', sum(netWage)],
      ],
      totals: [['Çalışan', String(sheets.length)]],
    };
  },
  per_muhtasar: [
    ['Vergi Matrahı', 14, taxBase],
    ['Gelir Vergisi', 14, sheet => taxBase(sheet) * INCOME],
    ['Damga Vergisi', 14, ({ wage }) => wage * STAMP],
  ],
  per_departman_tahakkuk: sheets => {
    const departments = new Map<string, PaidMonth[]>();
    for (const sheet of sheets) {
      const name = String(sheet.db.find(sheet.person._key_sis_departman)?.aciklama ?? 'Departmansız');
      departments.set(name, [...(departments.get(name) ?? []), sheet]);
    }
    const sum = (some: PaidMonth[]) => some.reduce((all, { wage }) => all + wage, 0);
    return {
      columns: [
        ['Departman', 28],
        ['Çalışan', 8, 'right'],
        ['Brüt Ücret', 16, 'right'],
      ],
      rows: [...departments].map(([name, some]) => [name, String(some.length), formatAmount(sum(some))]),
      totals: [['Toplam Brüt Ücret', formatAmount(sum(sheets))]],
    };
  },
  per_aylik_prim_hizmet: [
    ['TC Kimlik No', 14, ({ person }) => person.tckimlikno],
    daysColumn,
    ['Prime Esas Kazanç', 18, ({ wage }) => wage],
    ['Prim', 14, ({ wage }) => wage * (INSURANCE + EMPLOYER)],
  ],
  per_sosyal_guvenlik_destekleme: [grossWageColumn, ['Destekleme Primi', 18, ({ wage }) => wage * RETIRED]],
};

const formatCell = (value: string | number) =>
  typeof value === 'number' ? formatAmount(value.toFixed(2)) : value;

/** Creates a report about all timesheets of a month. It refuses if there are none. */
const createTimesheetReport = (code: keyof typeof payrollReports, title: string): Report => ({
  title,
  parameterFields: ({ db }) => [
    parameterField('duzenlemetarihi', 'Ay', 'combo', {
      widgetinit: JSON.stringify(recentMonths(db)),
      default: lastDayOfMonth(db, 1),
    }),
  ],
  createContent({ duzenlemetarihi }, { db }) {
    const sheets = db
      .table('per_personel_puantaj')
      .filter(row => row.duzenlemetarihi === duzenlemetarihi)
      .map((row): PaidMonth => ({ row, person: db.find(row._key_per_personel)!, wage: Number(row.maas), db }))
      // This insurance is only for employees who draw a pension.
      .filter(({ person }) => code !== 'per_sosyal_guvenlik_destekleme' || person.sigortagrubu === '3');
    if (!sheets.length) throw refusal(`${title}: bu ayda böyle bir çalışan yok.`);
    const layout = reportLayouts[code];
    const common = {
      title,
      details: [['Ay', formatDay(duzenlemetarihi).slice(3)]] as ReportContent['details'],
    };
    if (typeof layout === 'function') return { ...common, ...layout(sheets) } as ReportContent;
    const sums = layout.filter(([, , of]) => typeof of(sheets[0]!) === 'number');
    return {
      ...common,
      columns: [
        ['Sicil No', 10],
        ['Adı Soyadı', 28],
        ...layout.map(([head, width]): ReportContent['columns'][0] => [head, width, 'right']),
      ],
      rows: sheets.map(sheet => [
        String(sheet.person.sicilno),
        String(sheet.person.adisoyadi),
        ...layout.map(([, , of]) => formatCell(of(sheet))),
      ]),
      totals: sums.map(([head, , of]) => [
        `Toplam ${head}`,
        formatCell(sheets.reduce((all, sheet) => all + Number(of(sheet)), 0)),
      ]),
    };
  },
});

export const timesheetReports: Record<string, Report> = Object.fromEntries(
  Object.entries(payrollReports).map(([code, title]) => [
    code,
    createTimesheetReport(code as keyof typeof payrollReports, title),
  ]),
);

import { colors } from '@/core/colors';
import { formatDay, MONTHS, twoDigits } from '@/core/days';
import { type FiscalPeriod, fiscalPeriodOf } from '@/core/fiscalPeriod';
import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import { payrollReports } from '@/core/methods';
import { parameter } from '@/core/parameters';
import type { PayrollParametersRow, TimesheetRow } from '@/core/records/personnel';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { defaultMenu, recordForm, reportAction, standardRights } from '@/framework/list/standardActions';
import type { Choice, ListDefinition, ListOption, RecordLock } from '@/framework/list/types';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';
import { employeeRecordsAction } from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import { timesheetDay } from './timesheetDays';

const { TEXTDARK: DARK, TEXTORANGE: ORANGE, TEXTSUCCESS: GREEN, PERSONELPURPLE: PURPLE } = colors;

/**
 * Returns why a timesheet can only be looked at: it is booked in the ledger, a warehouse slip relies on it, or the
 * employee has one of a later month. If the company allows changes in spite of the last, the user is only told. False
 * if nothing speaks against a change. Checks no rights.
 */
export const timesheetLock: RecordLock<TimesheetRow> = row => {
  const accounted = row.muhasebelesme === 'M';
  const later = row.sonrakiaylardapuantajvarmi === 'VAR';
  const laterCounts = !isYes(parameter('per.bordro.puantajdegistirme'));
  const spent = hasKey(row._key_scf_malzeme_fisi);
  const reasons = [
    ...(accounted ? ['per00119'] : []),
    ...(later ? [laterCounts ? 'per00122' : 'per00146'] : []),
    ...(spent ? ['per00132'] : []),
  ];
  if (accounted || spent || (later && laterCounts)) return [reasons, 'look', 'change', 'lines'];
  return reasons.length > 0 && [reasons];
};

/** Returns the number of a day's month, counted from the year 0. */
const monthNumber = (day: string): number => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1;

/**
 * Returns the months to choose from: "Tüm Aylar" (all) first, then the month before the fiscal period, whose timesheets
 * are made after it has ended, and those of the period. Each has its last day as key: ['2026-01-31', 'Ocak - 2026'].
 */
export function monthChoices({ baslangictarihi, bitistarihi }: FiscalPeriod): Choice[] {
  const months: Choice[] = [];
  for (let at = monthNumber(baslangictarihi) - 1; at <= monthNumber(bitistarihi); at++) {
    const [year, month] = [Math.floor(at / 12), at % 12];
    months.push([timesheetDay(`${year}-${twoDigits(month + 1)}`), `${MONTHS[month]} - ${year}`]);
  }
  return [[`${months.map(([key]) => key).join(',')},0`, 'Tüm Aylar'], ...months];
}

/** Returns these choices for the present fiscal period. */
const monthsOfPeriod = () => monthChoices(fiscalPeriodOf());
/** Limits the list to one month. */
const monthOption: ListOption = {
  key: 'duzenlemetarihi',
  title: 'Aylar',
  choices: monthsOfPeriod,
  initialValue: () => monthsOfPeriod()[0]![0],
};

/** How rows look in the lists from which other screens pick something. */
const employeeRowDisplay = {
  nameField: 'personeladisoyadi',
  fieldTypes: { isebaslamatarihi: 'date', duzenlemetarihi: 'date' },
  design: rowDesign(
    [`personelsicilno ${ORANGE} 14 left 1`, `personeladisoyadi ${ORANGE} 14 left 1`],
    [`sube black 14 bold left 1`, `isebaslamatarihi ${GREEN} 14 right 1`],
    ['duzenlemetarihi black 14 left 1'],
  ),
} satisfies ListDefinition<TimesheetRow>['row'];

const LEAVES = 'per.per1060';

/** Lists employees' timesheets. */
export const TimesheetList = defineList<TimesheetRow>({
  code: 'Per2000',
  title: 'Personel Puantaj Listesi',
  method: 'per_personel_puantaj_listele',
  rights: { ...standardRights('per.per2000'), add: undefined },
  searchFields: ['duzenlemetarihi', 'personelsicilno', 'personeladisoyadi'],
  row: employeeRowDisplay,
  record: recordForm('Per2001', 'Puantaj Kartı', {
    locks: [timesheetLock],
    parameters: (row, { optionValues: { duzenlemetarihi: shown = '' }, setOptions }) => ({
      ...(!row && { ay: shown }),
      // Shows the saved timesheet's month. Otherwise the user would look for it in vain.
      onSaved(month: string) {
        const isOffered = monthsOfPeriod().some(([key]) => key === month);
        if (isOffered && !shown.split(',').includes(month)) setOptions({ duzenlemetarihi: month });
      },
    }),
  }),
  rowMenu: [],
  functional: {
    rights: standardRights('per.per2000'),
    options: [branchOption('_key_sis_sube', { includesNone: true }), monthOption],
    searchFields: ['personelsicilno', 'personeladisoyadi'],
    row: {
      ...employeeRowDisplay,
      design: rowDesign(
        [`personeladisoyadi ${ORANGE} 14 bold left 3`, `duzenlemetarihi ${GREEN} 14 right 2`],
        [`"Bordro Günü: "+toplambordrogun ${DARK} 14 left 3`, `personelsicilno ${DARK} 14 right 2`],
        [`"Fazla Mesai: "+toplamfazlamesaisaat ${PURPLE} 14 left 3`, `sube ${DARK} 14 right 2`],
      ),
    },
    rowMenu: defaultMenu(
      employeeRecordsAction('Per1060', 'Personel İzinleri', 'yillikizinlistesi', LEAVES),
      employeeRecordsAction('Per1070', 'Personel Yıllık İzin Çizelgesi', 'yillikizincizelgesi', LEAVES),
    ),
    // These reports contain everybody's wages, so they need the right to employees' cards.
    reports: Object.entries(payrollReports).map(([code, title]) =>
      reportAction(code, title, row => ({ duzenlemetarihi: row.duzenlemetarihi }), EMPLOYEE_CARD_RIGHT),
    ),
    remove: {
      method: 'per_personel_puantaj_sil',
      entityName: 'Puantaj',
      describeContents: ({ duzenlemetarihi: day }) =>
        monthsOfPeriod().find(([key]) => key === day)?.[1] ?? formatDay(day),
    },
  },
});

/** Lists the payroll parameters. They can only be picked. */
export const PayrollParametersList = defineList<PayrollParametersRow>({
  code: 'Per3000',
  title: 'Personel Parametre Listesi',
  method: 'per_personel_parametre_listele',
  rights: standardRights('per.per3000'),
  searchFields: ['duzenlemetarihi'],
  row: employeeRowDisplay,
  tapAction: null,
  rowMenu: [],
});

import { colors } from '@/core/colors';
import { formatDay } from '@/core/days';
import { leaveDayFields } from '@/core/methods';
import type { EarnedLeave, Leave, LeaveRow, YearlyLeaveRow } from '@/core/records/personnel';
import { resultOf } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  recordForm,
  removeAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import {
  employeeOfList,
  employeeRecordsAction,
  limitToEmployee,
  newRecordOfEmployee,
} from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import { leaveRequestReports } from '@/personnel/employeeReports';
import { describeTimesheetsToCorrect } from '@/personnel/timesheetWarnings';
import { monthsOfUnpaidLeave } from './leaveDays';

const { TEXTDARK: DARK, PERSONELGREEN: GREEN, PERSONELRED: RED, PERSONELORANGE: ORANGE } = colors;
const { PERSONELBLUE: BLUE, PERSONELPURPLE: PURPLE } = colors;

/** The right to see leaves. Adding and changing them needs the rights for employees' cards. */
const LEAVES = 'per.per1060';
const rights = { ...standardRights('per.per1000'), list: LEAVES, view: LEAVES };
const branchesOption = branchOption('_key_sis_sube', { includesNone: true });
/** The form of a leave. A new one gets the employee for whom the list was opened. */
const leaveRecordForm = recordForm('Per1061', 'Personel İzni', newRecordOfEmployee);

/** Opens the list with the leave that an employee has earned in each year. */
const yearlyLeaveAction = employeeRecordsAction(
  'Per1070Hakedisler',
  'Personel Yıllık İzin Hak Edişleri',
  'yillikizinhakedisleri',
  'per.per1000.00',
);

/**
 * Returns two lines for `rowDesign` that the lists of leaves share: first `employeeField`, department and days of
 * leave, then branch, who approves the leave, and its state.
 */
const createLeaveLines = (employeeField: string): string[][] => [
  [
    `${employeeField} ${ORANGE} 14 left 2`,
    `personeldepartman ${DARK} 14 left 2`,
    `"İzinli Gün: "+izinligunsayisi ${BLUE} 14 left 2 gün`,
  ],
  [
    `personelsube ${DARK} 14 left 2`,
    `"Onay:"+onay_personeladisoyadi ${PURPLE} 14 left 2`,
    `izindurumuack ${PURPLE} 14 left 2`,
  ],
];

/** Lists the leaves of one employee, or of all that the user may see. */
export const LeaveList = defineList<LeaveRow>({
  code: 'Per1060',
  title: 'Personel İzinleri',
  method: 'per_izinler_listele',
  rights,
  ...limitToEmployee(),
  options: [branchesOption],
  searchFields: ['personelsicilno', 'personeladisoyadi'],
  row: {
    nameField: 'personeladisoyadi',
    fieldTypes: {
      baslangictarihi: 'date',
      bitistarihi: 'date',
      onaytarihi: 'date',
      izinligunsayisi: 'numeric',
    },
    design: rowDesign(
      [
        `personelsicilno ${DARK} 14 bold left 2`,
        `onaytarihi ${GREEN} 14 left 2`,
        `onaydurumu ${RED} 14 left 2`,
      ],
      ...createLeaveLines('personeladisoyadi'),
      [`baslangictarihi+" - "+bitistarihi ${DARK} 14 left 2`],
    ),
  },
  record: leaveRecordForm,
  // Copying needs the right to change, not the one to add.
  rowMenu: [removeAction, { ...copyAction, right: 'change' }, viewAction, yearlyLeaveAction, designAction],
  reports: leaveRequestReports,
  remove: {
    method: 'per_izinler_sil',
    entityName: 'İzin',
    async describeContents({ _key, baslangictarihi, bitistarihi }) {
      const read = await appServices.callServer<Leave>(
        'per_izinler_getir',
        { key: _key },
        { silent: true, ms: 5000 },
      );
      const days = [baslangictarihi, bitistarihi].map(formatDay).join(' - ');
      return [
        days,
        await describeTimesheetsToCorrect(monthsOfUnpaidLeave(resultOf(read) ?? {}), appServices.callServer),
      ]
        .filter(Boolean)
        .join('\n');
    },
  },
}).functional;

/** Lists how many days of leave employees have earned, and how many are left. */
export const EarnedLeaveList = defineList<EarnedLeave>({
  code: 'Per1070',
  title: 'Personel Yıllık İzin Çizelgesi',
  method: 'per_hakedilen_izin_listele',
  rights,
  ...limitToEmployee('_key'),
  options: [branchesOption],
  row: {
    nameField: 'personeladisoyadi',
    // The rows' `_key` is that of the employee, who can have several.
    identityOf: row => Object.values(row).join(),
    fieldTypes: { onaytarihi: 'date', izinligunsayisi: 'numeric' },
    design: rowDesign(
      [
        `personeladisoyadi ${DARK} 14 bold left 2`,
        `onaytarihi ${GREEN} 14 left 2`,
        `onaydurumu ${RED} 14 left 2`,
      ],
      ...createLeaveLines('personelsicilno'),
      [
        `"Hak:"+${leaveDayFields.earned} ${DARK} 14 left 2 gün`,
        `"Kalan:"+${leaveDayFields.left} ${GREEN} 14 bold left 4 gün`,
      ],
    ),
  },
  // Rows can't be opened, because they aren't leaves. But a new leave can be added.
  record: row => (row ? undefined : leaveRecordForm),
  tapAction: yearlyLeaveAction,
  rowMenu: [yearlyLeaveAction, designAction],
  reports: leaveRequestReports,
  tabs: [{ label: 'İzin Çizelgesi' }, { label: 'İzin Hakedişleri' }],
}).functional;

/** Lists an employee's earned, taken and remaining leave by year. */
export const YearlyLeaveList = defineList<YearlyLeaveRow>({
  code: 'Per1070Hakedisler',
  title: 'Personel Yıllık İzin Hak Edişleri Listele',
  method: 'per_yillikizin_hakedisleri_listele',
  rights: standardRights('per.per1000'),
  baseRequest(list) {
    const person = employeeOfList(list);
    return person ? { params: { _key: person._key } } : { matchesNothing: true };
  },
  headers: limitToEmployee().headers,
  row: {
    nameField: 'yil',
    design: rowDesign([
      `yil ${colors.LISTTEMPLATEDETAILRIGHTTEXT} 14 bold left 1`,
      `"Hak:"+${leaveDayFields.earned} ${DARK} 14 left 2 gün`,
      `"Kullanılan:"+${leaveDayFields.taken} ${DARK} 14 left 3 gün`,
      `"Kalan:"+${leaveDayFields.left} ${GREEN} 14 bold right 2 gün`,
    ]),
  },
  tapAction: null,
  rowMenu: [],
  addMenu: [],
});

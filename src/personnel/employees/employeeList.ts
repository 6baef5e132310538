import { colors } from '@/core/colors';
import { keyText } from '@/core/keys';
import type { EmployeeRow } from '@/core/records/personnel';
import type { DepartmentRow } from '@/core/records/system';
import { listArguments } from '@/core/webservice';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { fetchForLoad } from '@/framework/list/listService';
import {
  copyAction,
  designAction,
  photosAction,
  recordForm,
  removeAction,
  screenAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { Choice, ListContext, ListOption } from '@/framework/list/types';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';
import { employeeFields, employeeRecordsAction } from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import { allReports } from '@/personnel/employeeReports';

const LEAVES = 'per.per1060';

interface Departments {
  departments?: Choice[];
}

/**
 * Fetches the departments to choose from, before the list is shown. "Tüm Departmanlar" is the first choice, and
 * includes employees without a department. {} if the user may not see departments. Throws `ListNotLoaded` without an
 * answer; the list then offers another try.
 */
async function loadDepartments(): Promise<Departments> {
  const rows = await fetchForLoad<DepartmentRow[]>('sis_departman_listele', listArguments());
  if (!rows) return {};
  const keys = rows.map(row => keyText(row._key));
  return {
    departments: [
      [`${keys.join(',')},0`, 'Tüm Departmanlar'],
      ...rows.map((row, at): Choice => [keys[at], row.aciklama]),
    ],
  };
}

/** Limits the list to one department. */
const departmentOption: ListOption<Departments> = {
  key: '_key_sis_departman',
  title: 'Departman',
  choices: (list: ListContext<Departments>) => list.loadedData.departments ?? [],
  initialValue: (list: ListContext<Departments>) => list.loadedData.departments?.[0]?.[0],
};

/**
 * Limits the list to employees who work or don't work. If it was opened with conditions, it shows those who have left
 * at first.
 */
const stateOption: ListOption = {
  key: 'durum',
  title: 'Çalışma Durumu',
  choices: [
    ['A,P', 'Tümü'],
    ['A', 'Çalışıyor'],
    ['P', 'Çalışmıyor'],
  ],
  initialValue: (list: ListContext) => (list.screenParams.requestPart.filters?.length ? 'P' : 'A'),
};

/** Opens the form that computes what the company would owe the employee if he left. Only saving it adds a record. */
const severanceAction = screenAction<EmployeeRow>(
  'Per1031',
  'Kıdem-İhbar Hesapla',
  row => ({ mod: 'New', parameters: { _key_per_personel: employeeFields(row) } }),
  { key: 'personelkidemihbarlistesi', right: 'per.per1030.02' },
);

/** Lists the employees, with what belongs to each. */
export const EmployeeList = defineList<EmployeeRow, Departments>({
  code: 'Per1000',
  title: 'Personel Listesi',
  method: 'per_personel_listele',
  rights: standardRights('per.per1000'),
  load: loadDepartments,
  options: [branchOption('_key_sis_sube', { includesNone: true }), departmentOption, stateOption],
  searchFields: ['sicilno', 'adisoyadi', 'ceptel'],
  row: {
    nameField: 'sicilno',
    titleField: 'adisoyadi',
    photoKind: 'per_personel',
    // Users without this right can't have these fields in a row design, filter or sort order either.
    hiddenWithoutRight: { [EMPLOYEE_CARD_RIGHT]: ['tckimlikno', 'dogumtarihi', 'medenihali'] },
    design: rowDesign(
      [`adisoyadi ${colors.PERSONELORANGE} 14 bold left 3`, `sicilno ${colors.TEXTDARK} 14 right 1`],
      [`gorevi ${colors.TEXTDARK} 14 left 3`, `ceptel ${colors.PERSONELBLUE} 14 right 2`],
      [`departmanadi ${colors.PERSONELPURPLE} 14 left 3`, `sube ${colors.PERSONELGREEN} 14 right 2`],
    ),
  },
  record: recordForm('Per1001', 'Personel Kart Bilgileri'),
  rowMenu: (_, list) => [
    removeAction,
    // A copy shows the wage of the first employee.
    ...(list.rights.view ? [copyAction] : []),
    viewAction,
    employeeRecordsAction('Per1100', 'Personel Yakınları', 'personelyakinlari', 'per.per1100.00'),
    employeeRecordsAction('Per1060', 'Personel İzinleri', 'yillikizinlistesi', LEAVES),
    employeeRecordsAction('Per1070', 'Personel Yıllık İzin Çizelgesi', 'yillikizincizelgesi', LEAVES),
    employeeRecordsAction('Per1040', 'Personel İzleme Kayıtları', 'personelizlemelistesi', LEAVES),
    severanceAction,
    designAction,
    photosAction('per_personel', 'Personel Resimleri'),
  ],
  reports: allReports,
  remove: { method: 'per_personel_sil', entityName: 'Personel Kart' },
}).functional;

import { colors } from '@/core/colors';
import type { EmployeeRelativeRow } from '@/core/records/personnel';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { limitToEmployee, newRecordOfEmployee } from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Lists the relatives of one employee, or of all. */
export const EmployeeRelativeList = defineList<EmployeeRelativeRow>({
  code: 'Per1100',
  title: 'Personel Yakınları',
  method: 'per_personel_yakini_listele',
  rights: standardRights('per.per1100'),
  ...limitToEmployee(),
  searchFields: ['adisoyadi', 'personeladisoyadi', 'personelsicilno'],
  row: {
    nameField: 'sicilno',
    titleField: 'adisoyadi',
    fieldTypes: { dogumtarihi: 'date' },
    design: rowDesign(
      [
        `personelsicilno ${colors.TEXTDARK} 14 bold left 2`,
        `yakinlik ${colors.PERSONELRED} 14 left 2`,
        `adisoyadi ${colors.PERSONELPURPLE} 14 right 2`,
      ],
      [
        `personeladisoyadi ${colors.PERSONELORANGE} 14 left 2`,
        `cinsiyet ${colors.TEXTSUCCESS} 14 left 2`,
        `tckimlikno ${colors.PERSONELRED} 14 right 2`,
      ],
      ['yok', 'yok', `dogumtarihi ${colors.PERSONELGREEN} 14 right 2`],
    ),
  },
  record: recordForm('Per1101', 'Personel Yakını', newRecordOfEmployee),
  remove: { method: 'per_personel_yakini_sil', entityName: 'Personel Yakını' },
}).functional;

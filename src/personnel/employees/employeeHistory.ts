/*
 * Shows the entries about employees who have come or left, and gives the form that changes one
 * entry. The list's `record` names 'Per1041', the code of the form below, so the two must change
 * together. 'Sil' stays in the row menu, but its `run` is replaced by a function that asks,
 * refuses and sends nothing to the server.
 */
import { colors } from '@/core/colors';
import type { EmployeeHistoryEntry, EmployeeHistoryEntryRow } from '@/core/records/personnel';
import { translate } from '@/core/translate';
import { defineForm } from '@/framework/form/defineForm';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  designAction,
  recordForm,
  removeAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import {
  copyRegistrationNumberRule,
  limitToEmployee,
  newRecordOfEmployee,
  withEmployeeName,
} from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import { askUser } from '@/ui/dialogs/dialogs';

/**
 * Short names for the cell texts of the row design, where the colour comes second, after the
 * field.
 */
const { TEXTDARK: DARK, PERSONELGREEN: GREEN, PERSONELBLUE: BLUE, PERSONELPURPLE: PURPLE } = colors;

/**
 * Asks whether to remove the entry, as for other records. If the user agrees, tells him that such entries can't be
 * removed.
 */
async function refuseRemoval(row: EmployeeHistoryEntryRow): Promise<void> {
  const subject = `${translate._('sis00833')} Personel Kart <<${row.personeladisoyadi}>>`;
  // The choices are also the values that come back, so the text 'Sil' here and in the comparison
  // below must stay the same. If just one were changed, agreeing would no longer lead to the
  // explanation.
  const answer = await askUser({
    type: 'Warning',
    title: 'Uyarı !',
    text: subject,
    choices: ['Sil', 'Vazgeç'],
  });
  // Any other answer ends it here without a further message.
  if (answer !== 'Sil') return;
  const text = 'İşçi giriş ve çıkış kayıtlarını silemezsiniz!';
  // There is a single choice, so the answer isn't used. It is awaited so that the action isn't
  // over before this dialog is.
  await askUser({ type: 'Error', title: 'Hata', text, choices: ['Tamam'] });
}

/** Lists when employees have come and left. Entries can't be removed. */
export const EmployeeHistoryList = defineList<EmployeeHistoryEntryRow>({
  code: 'Per1040',
  title: 'Personel İzleme Kayıtları',
  method: 'per_izlemekayitlari_listele',
  rights: standardRights('per.per1040'),
  ...limitToEmployee(),
  options: [branchOption('_key_sis_sube', { includesNone: true })],
  searchFields: ['personelsicilno', 'personeladisoyadi'],
  row: {
    nameField: 'personeladisoyadi',
    fieldTypes: { islemtarihi: 'date' },
    design: rowDesign(
      [
        `personelsicilno ${DARK} 14 bold left 2`,
        `personeladisoyadi ${DARK} 14 bold left 2`,
        `durumack ${BLUE} 14 left 2`,
      ],
      [`islemtarihi ${GREEN} 14 left 2`, 'yok', `aciklama ${PURPLE} 14 left 2`],
      [`gorevi ${GREEN} 14 left 2`, `sube ${DARK} 14 left 2`, `departmanadi ${PURPLE} 14 left 2`],
    ),
  },
  record: recordForm('Per1041', 'Personel İzleme Kayıtları', newRecordOfEmployee),
  rowMenu: [{ ...removeAction, run: refuseRemoval }, viewAction, designAction],
}).functional;

/** Changes an entry of an employee's history. */
export const EmployeeHistoryForm = defineForm<EmployeeHistoryEntry>({
  code: 'Per1041',
  title: 'Personel İzleme Kayıtları',
  template: ['per1041', ''],
  api: 'per_izlemekayitlari',
  rules: [copyRegistrationNumberRule],
  prepareBody: withEmployeeName,
});

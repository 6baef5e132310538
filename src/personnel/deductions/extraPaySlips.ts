/*
 * Defines the list of extra pay slips and the form in which one is added, copied or changed. The
 * list reaches the form only through the code 'Per1301', so both must keep the same one. In the
 * form, values pass from `initialValues` through the rules and `saveChecks` to `removeOtherItems`,
 * which prepares the body. Timesheets are looked at on two occasions: when a slip is about to be
 * removed, the list describes those to correct, and after saving, the form warns about them.
 */
import { colors } from '@/core/colors';
import type { ExtraPaySlip, ExtraPaySlipRow } from '@/core/records/personnel';
import { appServices } from '@/framework/appServices';
import { defineForm } from '@/framework/form/defineForm';
import { isCopyOfFutureRecord } from '@/framework/form/vouchers';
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
  copyGrossOrNetRule,
  copyRegistrationNumberRule,
  requireEmployee,
} from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import { changeTitles } from '@/personnel/changeTitles';
import {
  ITEM_FIELDS,
  itemFieldStates,
  PAY_FIELDS,
  removeOtherItems,
  requireItem,
} from '@/personnel/payItems';
import { describeTimesheetsToCorrect, warnAboutTimesheets } from '@/personnel/timesheetWarnings';

const { TEXTDARK: DARK, PERSONELGREEN: GREEN, PERSONELPURPLE: PURPLE } = colors;

/** Lists what employees got, or had deducted, once. */
export const ExtraPaySlipList = defineList<ExtraPaySlipRow>({
  code: 'Per1300',
  title: 'Ek Ödeme-Kesinti Fişleri',
  method: 'per_ekodemekesinti_fisleri_listele',
  rights: standardRights('per.per1300'),
  // The server always wants this condition. Empty, it means all employees.
  baseRequest: list =>
    list.screenParams.requestPart.filters?.length ? {} : { filters: [['_key_per_personel', '=', '']] },
  options: [branchOption('_key_sis_sube', { includesNone: true })],
  searchFields: ['yil'],
  row: {
    nameField: 'personeladisoyadi',
    // Gives undefined for every row, so no kind of photo is named for these slips.
    photoKind: () => undefined,
    fieldTypes: { tarih: 'date' },
    design: rowDesign(
      [
        `personelsicilno ${DARK} 14 bold left 2`,
        `aciklama ${GREEN} 14 left 2`,
        `"Toplam:"+tutar ${PURPLE} 14 left 2 para`,
      ],
      [
        `personeladisoyadi ${colors.PERSONELORANGE} 14 left 2`,
        `turuack ${colors.PERSONELBLUE} 14 left 2`,
        `"Birim:"+birim ${colors.PERSONELRED} 14 left 2`,
      ],
      [`tarih ${GREEN} 14 left 2`, `islemaciklamasi ${DARK} 14 left 2`, `netbrutack ${DARK} 14 left 2`],
    ),
  },
  record: recordForm('Per1301', 'Ödeme-Kesinti-Yardım Fişi'),
  // Copying needs the right to change, not the one to add.
  rowMenu: [removeAction, { ...copyAction, right: 'change' }, viewAction, designAction],
  remove: {
    method: 'per_ekodemekesinti_fisleri_sil',
    entityName: 'Ödeme-Kesinti-Yardım Fişi',
    // Needs the server call besides the row, because the row itself holds nothing about
    // timesheets.
    describeContents: row => describeTimesheetsToCorrect([row], appServices.callServer),
  },
}).functional;

/** Changes an extra payment or deduction. */
export const ExtraPaySlipForm = defineForm<ExtraPaySlip>({
  code: 'Per1301',
  leadingFields: ['_key_per_personel', ...ITEM_FIELDS, 'tutar'],
  title: 'Ödeme-Kesinti-Yardım Fişi',
  template: ['per1301', 'SHS'],
  api: 'per_ekodemekesinti_fisleri',
  adaptPages: changeTitles('per_ekodemekesinti', {
    'Ödeme kesinti': 'Ek Kazanç',
    'Sosyal Yardım': 'Türü',
    'Sosyal yardım': 'Sosyal Yardım',
  }),
  // A copy gets today's date, because the next wage pays it. Only one that is dated in the future keeps its date.
  initialValues: form => ({
    _key_sis_sube: 0,
    ...(form.isCopy && !isCopyOfFutureRecord(form) && { tarih: form.defaults.bookingDay }),
  }),
  fieldStates: itemFieldStates,
  mergeTogether: [PAY_FIELDS],
  rules: [copyRegistrationNumberRule, copyGrossOrNetRule(...ITEM_FIELDS)],
  saveChecks: [requireEmployee, requireItem, 'requiredFields'],
  prepareBody: removeOtherItems,
  // Runs after saving and warns about timesheets that the slip may concern. New slips and copies
  // always lead to the warning function, changes only if they touch the employee, the date or the
  // pay fields.
  async afterSave(_, form, app) {
    // Without the second condition, a copy in mode 'Modify' would be treated as a change, and
    // could end at the next line although its payment is new.
    const isChange = form.mode === 'Modify' && !form.isCopy;
    // `PAY_FIELDS` is a single string, as `mergeTogether` takes it for one group, so it is split
    // at the spaces into names. A change to other fields ends here without a warning.
    if (isChange && !form.lastSetByUser('_key_per_personel', 'tarih', ...PAY_FIELDS.split(' '))) return;
    // If a slip moves from 31 January to 1 February, `form.values` alone would only name February.
    // The stored record is passed too, so that January is considered as well. The result isn't
    // awaited.
    warnAboutTimesheets(isChange ? [form.record, form.values] : [form.values], app);
  },
});

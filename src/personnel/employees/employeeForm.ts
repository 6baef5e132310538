import { data, defaultBranch } from '@/core/data';
import { isYes } from '@/core/flags';
import { keyText } from '@/core/keys';
import type { Employee, EmployeeMonthlyItem } from '@/core/records/personnel';
import { translate } from '@/core/translate';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { describeUnsetFields } from '@/framework/form/formConfirmation';
import type { FieldStates, Form, LiveForm } from '@/framework/form/types';
import { lockedWhen, statesFor } from '@/framework/form/vouchers';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { copyGrossOrNetRule } from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import { changeTitles } from '@/personnel/changeTitles';
import {
  ITEM_FIELDS,
  ITEM_NAMES_ON_CARD,
  itemFieldStates,
  PAY_FIELDS,
  removeOtherItems,
} from '@/personnel/payItems';

/** The day that stands for "no end yet". */
const OPEN_END = '2099-12-31';

/** Last day of work, and the reasons for leaving. */
const LEAVING_FIELDS = [
  'istenayrilmatarihi',
  '_key_per_istenayrilmanedenleri',
  '_key_per_istenayrilmanedenleri_iskur',
] as const;

/** Gives some fields of the card shorter titles. */
const changeCardTitles = changeTitles('per_personel', {
  'Özel Kod 1': 'Özel Kodu',
  'Özel Kod 2': 'Grup Kodu',
  'Banka Hesabı': 'Per.Banka Hs.',
  'Acente Banka Hesabı': 'Acente Banka Hs.',
});

const branchChoices = () => data.subeler.map((row): [string, string] => [keyText(row._key), row.subeadi]);

/**
 * Returns the states of the card's fields: those about leaving are locked while the employee works, and the wage if he
 * earns the minimum. Any branch can be chosen.
 */
function fieldStates(form: Form<Employee>): FieldStates<Employee> {
  const works = form.values.durum === 'A';
  return {
    _key_sis_sube: { choices: branchChoices() },
    ...lockedWhen(LEAVING_FIELDS.join(' '), works),
    ...lockedWhen('maas', isYes(form.values.asgariucretli)),
    gvmatrahmuafiyetibaslangic: { clearable: false },
    ...statesFor('_key_sis_resim _key_prj_proje', { shown: false }),
    ...(form.mode === 'New' && { _key_sis_proje: { shown: false } }),
  };
}

/**
 * Choices that decide about wages, taxes and insurance. They are on later pages of the form, and each has a value from
 * the beginning: the first one, or that of the copied employee.
 */
const DECISIVE_CHOICES = [
  'sigortagrubu',
  'ucretturu',
  'odemeturu',
  'asgariucretli',
  'cinsiyet',
  'medenihali',
] satisfies (keyof Employee)[];

/**
 * Returns a warning that names the decisive choices of a new employee that the user has left as they were. False if
 * there are none, and for stored employees.
 */
function warnAboutUnsetChoices(form: LiveForm<Employee>): RuleAnswer {
  const choices = form.mode === 'New' || form.isCopy ? describeUnsetFields(form, DECISIVE_CHOICES) : [];
  return (
    choices.length > 0 && warning([translate._('Seçmedikleriniz böyle kaydedilecek:'), ...choices].join('\n'))
  );
}

/** Changes an employee's card. */
export const EmployeeForm = defineForm<Employee>({
  code: 'Per1001',
  leadingFields: ['adisoyadi'],
  confirmationRules: [warnAboutUnsetChoices],
  title: 'Personel Kart Bilgileri',
  template: ['per1001', 'SHS'],
  api: 'per_personel',
  // A copy is for a new employee. He has his own identity, and his years of service begin now.
  emptiedInCopy: ['sicilno', 'tckimlikno', 'isebaslamatarihi', 'kidemtarihi', ...LEAVING_FIELDS],
  adaptPages: changeCardTitles,
  initialValues: () => ({
    _key_sis_sube: keyText(defaultBranch()),
    sozlesmebitistarihi: OPEN_END,
    gvmatrahmuafiyetibaslangic: null,
    kidemtarihi: null,
    mezuniyettarihi: null,
    verilistarihi: null,
  }),
  fieldStates,
  // A wage only makes sense with its kind: gross or net, for a month or a day.
  mergeTogether: ['maas ucretturu odemeturu asgariucretli'],
  rules: [
    // A copied employee works, also if the first one has left.
    { on: 'open', run: form => (form.isCopy ? { set: { durum: 'A' } } : undefined) },
    {
      // Removes a last day of work that the user has typed by mistake. A stored one stays.
      on: 'durum',
      alsoRunsFor: 'form',
      run(form, _, { by }) {
        const goes = LEAVING_FIELDS.filter(
          name => form.mode === 'New' || (by === 'user' && form.lastSetByUser(name)),
        );
        return { set: Object.fromEntries(goes.map(name => [name, null])) };
      },
    },
  ],
  tabs: [
    {
      linesField: 'm_sabit_odemekesintiler',
      lineForm: 'Per1001SabitOdemeKesintiler',
      removedKeysField: 'm_silinen_sabitodemekesintiler',
      removedMessage: 'Altlar silindi.',
      card: rowDesign(
        ['baslangictarihi #FF6D00 16', 'bitistarihi #666666 14'],
        ['tutar black 14 5 para', 'netbrut #FF6D00 14'],
        ['birim #FF6D00 14', `${ITEM_NAMES_ON_CARD} black 14`],
      ),
    },
  ],
  // The server wants "00" for no branch of industry.
  prepareBody: (body, form) =>
    form.mode === 'Modify' && !form.isCopy && 'csgbiskolu' in body
      ? { ...body, csgbiskolu: body.csgbiskolu || '00' }
      : body,
});

/** Changes a payment or deduction that an employee has each month. */
export const EmployeeMonthlyItemForm = defineLineForm<EmployeeMonthlyItem, Employee>({
  code: 'Per1001SabitOdemeKesintiler',
  initialValues: form => ({
    baslangictarihi: `${form.defaults.today.slice(0, 7)}-01`,
    bitistarihi: OPEN_END,
  }),
  adaptPages: changeTitles('per_sabit_odemekesinti', {
    'Ödeme kesinti': 'Ek Kazanç',
    'Sosyal yardım': 'Sosyal Yardım',
  }),
  fieldStates: form => ({ ...itemFieldStates(form), tutar: { required: 'amount' } }),
  mergeTogether: [PAY_FIELDS],
  rules: [copyGrossOrNetRule(...ITEM_FIELDS)],
  prepareBody: removeOtherItems,
});

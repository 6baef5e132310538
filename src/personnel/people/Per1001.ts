import { data, defaultBranch } from '@/core/data';
import { isYes } from '@/core/flags';
import { keyText } from '@/core/keys';
import type { Employee, EmployeeMonthlyItem } from '@/core/records/personnel';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import type { FieldStates, Form } from '@/framework/form/types';
import { lockedWhen, statesFor } from '@/framework/form/vouchers';
import { copyGrossOrNetRule } from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import { ITEM_FIELDS, ITEM_NAMES, itemLooks, onlyItsItem, PAID } from '../items';
import { retitle } from '../titles';

/** What has no end yet. */
const OPEN_END = '2099-12-31';

/** When somebody left, and why. */
const LEAVING = [
  'istenayrilmatarihi',
  '_key_per_istenayrilmanedenleri',
  '_key_per_istenayrilmanedenleri_iskur',
] as const;

const cardTitles = retitle('per_personel', {
  'Özel Kod 1': 'Özel Kodu',
  'Özel Kod 2': 'Grup Kodu',
  'Banka Hesabı': 'Per.Banka Hs.',
  'Acente Banka Hesabı': 'Acente Banka Hs.',
});

const branchChoices = () => data.subeler.map((row): [string, string] => [keyText(row._key), row.subeadi]);

function fieldStates(form: Form<Employee>): FieldStates<Employee> {
  const works = form.values.durum === 'A';
  return {
    _key_sis_sube: { choices: branchChoices() },
    ...lockedWhen(LEAVING.join(' '), works),
    ...lockedWhen('maas', isYes(form.values.asgariucretli)),
    gvmatrahmuafiyetibaslangic: { clearable: false },
    ...statesFor('_key_sis_resim _key_prj_proje', { shown: false }),
    ...(form.mode === 'New' && { _key_sis_proje: { shown: false } }),
  };
}

export const Per1001 = defineForm<Employee>({
  code: 'Per1001',
  leadingFields: ['adisoyadi'],
  title: 'Personel Kart Bilgileri',
  template: ['per1001', 'SHS'],
  api: 'per_personel',
  // Whoever is entered as a copy has just come, and is somebody else: severance and leave don't count another's years, and
  // nobody is insured under another's identity.
  emptiedInCopy: ['sicilno', 'tckimlikno', 'isebaslamatarihi', 'kidemtarihi', ...LEAVING],
  adaptPages: cardTitles,
  initialValues: () => ({
    _key_sis_sube: keyText(defaultBranch()),
    sozlesmebitistarihi: OPEN_END,
    gvmatrahmuafiyetibaslangic: null,
    kidemtarihi: null,
    mezuniyettarihi: null,
    verilistarihi: null,
  }),
  fieldStates,
  // A gross wage isn't a net one, nor a month's a day's.
  mergeTogether: ['maas ucretturu odemeturu asgariucretli'],
  rules: [
    // Who takes the place of somebody who has left works here.
    { on: 'open', run: form => (form.isCopy ? { set: { durum: 'A' } } : undefined) },
    {
      // Whoever works here hasn't left: a day that was typed meanwhile goes, a stored one stays.
      on: 'durum',
      alsoRunsFor: 'form',
      run(form, _, { by }) {
        const goes = LEAVING.filter(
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
        ['birim #FF6D00 14', `${ITEM_NAMES} black 14`],
      ),
    },
  ],
  // An empty branch of activity has a code of its own.
  prepareBody: (body, form) =>
    form.mode === 'Modify' && !form.isCopy && 'csgbiskolu' in body
      ? { ...body, csgbiskolu: body.csgbiskolu || '00' }
      : body,
});

export const Per1001SabitOdemeKesintiler = defineLineForm<EmployeeMonthlyItem, Employee>({
  code: 'Per1001SabitOdemeKesintiler',
  initialValues: form => ({
    baslangictarihi: `${form.defaults.today.slice(0, 7)}-01`,
    bitistarihi: OPEN_END,
  }),
  adaptPages: retitle('per_sabit_odemekesinti', {
    'Ödeme kesinti': 'Ek Kazanç',
    'Sosyal yardım': 'Sosyal Yardım',
  }),
  fieldStates: form => ({ ...itemLooks(form), tutar: { required: 'amount' } }),
  mergeTogether: [PAID],
  rules: [copyGrossOrNetRule(...ITEM_FIELDS)],
  prepareBody: onlyItsItem,
});

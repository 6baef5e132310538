import { data, userKeys } from '@/core/data';
import { isYes } from '@/core/flags';
import { keyOf, keyText, sameKey } from '@/core/keys';
import type { ServiceStep } from '@/core/records/service';
import { field, type Page } from '@/framework/form/template';
import type { FieldState, FieldStates, Form, FormBase, LinesTabOf, Values } from '@/framework/form/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import {
  ACCOUNT,
  BRANCH,
  DISPATCH_NOTE_TYPE,
  FORM_TYPE,
  READING_FIELDS,
  type ServiceFormValues,
  STAFF_FIELDS,
  STEP,
  WAREHOUSES,
} from '../fields';
import { isFirstStep, stepsOfType } from '../serviceSteps';
import { createHeaderRules, TOTALS_PAGE } from './headerRules';
import { initialValues } from './initialValues';
import type { OpenServiceForm } from './openServiceForm';

/**
 * Returns the key and name of each warehouse of a branch in which the user may work. [] if he may not work there, or
 * without a branch. `branch`: its key, or a row that has it.
 */
const warehouseChoices = (branch: unknown): [key: unknown, name: string][] =>
  (data.subeListIslem.find(one => sameKey(one._key, keyOf(branch)))?.depolar ?? []).map(warehouse => [
    warehouse._key,
    warehouse.depoadi,
  ]);

/**
 * Returns the states of the fields for the device's readings: their titles are the names that the company has given
 * them. Readings without a name are hidden.
 */
const readingFieldStates = (form: Form<ServiceFormValues>): FieldStates<ServiceFormValues> =>
  Object.fromEntries(
    READING_FIELDS.map((name, index): [string, FieldState] => {
      const title = String(form.parameter(`shy.degerokuma.degerlabel${index + 1}`) ?? '');
      return [name, title ? { title } : { shown: false }];
    }),
  );

/**
 * Returns which fields of the header are shown, locked or required, and what can be chosen in them, as the present
 * values and the company's parameters want it. The step of a form that isn't stored yet is locked at the first one of
 * its type, and the customer of a form that was opened for a visit can't be changed. `steps`: those of all types of
 * forms.
 */
function fieldStates(
  form: Form<ServiceFormValues>,
  steps: readonly ServiceStep[],
): FieldStates<ServiceFormValues> {
  const stepsOfForm = stepsOfType(steps, form.values[FORM_TYPE]);
  const isUnsaved = form.mode === 'New' || form.isCopy;
  const otherDevice: FieldState = !isYes(form.parameter('shy.servisformu.karsiseri'), true)
    ? { shown: false }
    : {
        lookupFilter: [
          ['turu', '=', 'S'],
          ['sldurumu', '', '+ İçeride'],
        ],
      };
  const warehouses = warehouseChoices(form.values[BRANCH]);
  const accountCode = form.values[ACCOUNT]?.carikartkodu;
  return {
    [FORM_TYPE]: { required: true },
    [STEP]: {
      required: true,
      choices: stepsOfForm.map(one => [one._key, one.aciklama]),
      locked: !stepsOfForm.length || (isUnsaved && stepsOfForm.some(isFirstStep)),
    },
    [BRANCH]: { choices: data.subeListIslem.map(one => [one._key, one.subeadi]) },
    ...(warehouses.length && Object.fromEntries(WAREHOUSES.map(name => [name, { choices: warehouses }]))),
    adres1: {
      lookupFilter: accountCode ? [['carikartkodu', '=', accountCode]] : [],
      lookupInfoFields: ['adresadi'],
    },
    [ACCOUNT]: { locked: form.screenParams.fromDagitim ? true : undefined },
    giristarihi: { clearable: false },
    girissaati: { clearable: false },
    fisno: !isYes(form.parameter('shy.servisformu.fisnumarasidegissin'), true) ? { locked: true } : {},
    kilitli: form.mode === 'New' ? { shown: false } : {},
    _key_scf_serilot_karsi: otherDevice,
    _key_scf_stokkart_karsi: otherDevice.shown === false ? otherDevice : {},
    ...readingFieldStates(form),
  };
}

const purchasedServiceCard = rowDesign(
  ['aciklama black 14 left 3', 'tarih #666666 14 right 2'],
  ['_key_scf_fatura.fisno #FF6D00 14 left 3', '"Alınan:"+tutaralinan black 14 right 2 para'],
  ['_key_scf_hizmetkart.aciklama black 14 left 3', '"Verilen:"+tutarverilen black 14 bold right 2 para'],
);
// Texts shown instead of a missing service card and a missing amount.
purchasedServiceCard.items[4]!.field.fieldOne = 'Hizmet kartı yok, toplama girmez';
purchasedServiceCard.items[5]!.field.fieldTwo = '-';

/** Second row of a card: the type's code, and the user who has entered the line. */
const CODE_AND_USER = [
  '_key_shy_soruncozumturu.kodu #FF6D00 14 left 3',
  '_key_sis_kullanici.kullaniciadi #666666 14 right 2',
];
const problemCard = rowDesign(['aciklama black 14 left'], CODE_AND_USER);
const workCard = rowDesign(
  ['aciklama black 14 left 3', 'harcananzaman+harcananzamanturu black 14 bold right 2 miktar'],
  CODE_AND_USER,
);

/** The tabs whose lines only the device has until the form is saved. The session has the material. */
const lineTabs: LinesTabOf<ServiceFormValues>[] = [
  {
    linesField: 'm_sorunlar',
    lineForm: 'Shy1001Sorunlar',
    linesToSend: 'all',
    removedMessage: 'Bildirim silindi.',
    card: problemCard,
  },
  {
    linesField: 'm_yapilanislemler',
    lineForm: 'Shy1001YapilanIslemler',
    removedMessage: 'İşlem silindi.',
    card: workCard,
  },
  {
    linesField: 'm_alinanhizmetler',
    lineForm: 'Shy1001AlinanHizmetler',
    removedKeysField: 'm_silinecek_alinanhizmet',
    removedMessage: 'Alınan hizmet silindi.',
    card: purchasedServiceCard,
  },
];

/**
 * Returns the values as the server takes them: staff by name ('' if nobody is chosen), and without `_key`. A new form
 * that has no type of dispatch note gets the company's, dated as the device came in; one that nobody follows gets the
 * user as its follower.
 */
function prepareBody({ _key, ...body }: Values, form: Form<ServiceFormValues>): Values {
  const staffNames = STAFF_FIELDS.map(name => {
    const user = form.values[name] || undefined;
    return [name, user?.gercekadi || user?.kullaniciadi || ''];
  });
  const isNew = form.mode === 'New';
  return {
    ...body,
    ...Object.fromEntries(staffNames),
    ...(isNew &&
      !keyText(body[DISPATCH_NOTE_TYPE]) && {
        [DISPATCH_NOTE_TYPE]: form.parameter('shy.servisformu.irsaliyeturumalzemecikis'),
        irsaliye_cikis_tarihi: form.values.giristarihi,
        irsaliye_cikis_saati: form.values.girissaati,
      }),
    ...(isNew && !body.takipcikullanicikeys?.length && { takipcikullanicikeys: userKeys() }),
  };
}

/**
 * Returns the definition of the service form, for `new FormModel`: its fields, tabs, first values and rules. `pages`:
 * the server's template.
 */
export function createFormDefinition(
  service: OpenServiceForm,
  pages: readonly Page[],
): FormBase<ServiceFormValues> {
  return {
    code: 'Shy1001',
    leadingFields: [ACCOUNT],
    adaptPages: all => {
      const totals = all.find(page => page.pagename === TOTALS_PAGE);
      // The same number of decimals as the amounts that are summed up.
      const precision = totals?.alanlar.find(one => one.widgettype === 'numeric')?.precision ?? 3;
      const computed = { readonly: true, default: '0.0', precision };
      totals?.alanlar.push(
        field('shy_servisformu.disalhizmet', 'Dış.Al.Hizmet', 'numeric', computed),
        field('shy_servisformu.net', 'NET', 'numeric', computed),
      );
    },
    initialValues,
    fieldStates: form => fieldStates(form, service.steps),
    tabs: lineTabs,
    rules: createHeaderRules(service, pages),
    prepareBody,
    components: service.components,
  };
}

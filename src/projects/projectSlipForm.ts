import { data, defaultBranch, defaultWarehouseIn, warehouseChoices } from '@/core/data';
import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { ProjectSlip } from '@/core/records/projects';
import { translate } from '@/core/translate';
import { REPORTING_RATES, updateRatesWithDate } from '@/framework/form/dateChange';
import { defineForm } from '@/framework/form/defineForm';
import { describeUnsetFields } from '@/framework/form/formConfirmation';
import { isStoredOrCopied } from '@/framework/form/lineList';
import { clearWhenChanged } from '@/framework/form/optionEntries';
import {
  CURRENCY_AND_RATE,
  isRateLocked,
  REPORTING_CURRENCY_AND_RATE,
  rateRule,
} from '@/framework/form/rates';
import type { FieldRule, Form, LiveForm } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { createHiddenColumnsTest } from '@/framework/records/amountRights';
import { currencyName } from '@/framework/records/cashBox';

/**
 * By kind of document (`belgeturu`): the list in which a linked document is picked, and the field that is shown of it.
 */
const LOOKUP_BY_DOCUMENT_KIND: Record<string, [list: string, code: string]> = {
  1: ['scf2500', 'fisno'],
  2: ['scf2200', 'fisno'],
  3: ['scf2210', 'fisno'],
  4: ['scf2220', 'fisno'],
  5: ['scf2700', 'fisno'],
  6: ['scf2250', 'fisno'],
  7: ['scf1300', 'fisno'],
  8: ['scf3100', 'fisno'],
  9: ['bcs1100', 'fisno'],
  10: ['bcs2100', 'bordrono'],
  11: ['shy1000', 'fisno'],
  12: ['per2000', 'personeladisoyadi'],
  13: ['dmr1100', 'demirbaskodu'],
  14: ['miy1100', 'kodu'],
  15: ['gts1000', 'gorevno'],
  16: ['gts2000', 'konu'],
  17: ['rez1100', 'fisno'],
};

/**
 * Chooses a warehouse of the new branch when the user changes the branch. The slip's stored warehouse stays if it
 * belongs there.
 */
const changeWarehouseWithBranch: FieldRule<ProjectSlip> = {
  on: '_key_sis_sube',
  run: (form, _, { value }) => ({
    set: { _key_sis_depo: defaultWarehouseIn(value, form.record._key_sis_depo) ?? null },
  }),
};

/** Notes the currency of a picked document in `$belgedovizi`; null if its list doesn't name one. */
const rememberLinkedCurrency: FieldRule<ProjectSlip> = {
  on: '_key_belge',
  run: (_form, _app, { row = {} }) => {
    const byName = data.dovizKurList.find(({ adi }) => adi === row.dovizturu)?._key;
    return { set: { $belgedovizi: keyOf(row._key_sis_doviz) ?? byName ?? null } };
  },
};

/**
 * Returns a warning for the question before a save if the linked document is in another currency than the slip, as its
 * amount may have been copied. A button there gives the slip the document's currency.
 */
function warnOfOtherCurrency(form: LiveForm<ProjectSlip>): RuleAnswer {
  const { _key_belge: linked, $belgedovizi: linkedCurrency, _key_sis_doviz: slipCurrency } = form.values;
  const [linkedCurrencyName, slipCurrencyName] = [linkedCurrency, slipCurrency].map(currencyName);
  if (!hasKey(keyOf(linked)) || !hasKey(linkedCurrency) || linkedCurrencyName === slipCurrencyName)
    return undefined;
  const apply = () => form.setAsUser('_key_sis_doviz', linkedCurrency);
  return warning(translate._('Bağlı belge %s, tutar %s', { r: [linkedCurrencyName!, slipCurrencyName!] }), {
    text: `${linkedCurrencyName} ${translate._('Yap')}`,
    apply,
  });
}

/**
 * Returns a warning with the linked document of a copied slip, unless the user has picked it himself: its amount would
 * count twice in the project.
 */
const warnOfCopiedLink = (form: LiveForm<ProjectSlip>): RuleAnswer =>
  form.isCopy && describeUnsetFields(form, ['_key_belge']).map(text => warning(text));

/**
 * Whether the slip repeats the amount of a document whose amounts the user may not see. False as soon as that amount is
 * gone, so that he can enter another one.
 */
const hidesAmount = (form: Form<ProjectSlip>): boolean =>
  isStoredOrCopied(form.record) &&
  !toBigOrZero(form.values.tutar).eq(0) &&
  !form.lastSetByUser('tutar') &&
  Boolean(createHiddenColumnsTest('prj_proje_fisi_getir', form.hasRight)?.('tutar', form.record));

/**
 * Empties an amount that the user can't see when he copies the slip or links it to another document, and tells him to
 * enter it: nobody books a sum unseen, or reads it by taking the document away.
 */
const emptyHiddenAmount: FieldRule<ProjectSlip> = {
  on: ['open', 'belgeturu', '_key_belge'],
  run(form, app, { field }) {
    if (!hidesAmount(form) || (field === 'open' && !form.isCopy)) return undefined;
    app.showMessage('Tutar boşaltıldı, yeniden girin.', 'Warning');
    return { set: { tutar: null } };
  },
};

/** A slip that books income or costs on a project. It can name the document that it is about. */
export const ProjectSlipForm = defineForm<ProjectSlip>({
  code: 'Prj3001',
  title: 'Proje İşlem Fişi',
  template: ['prj3001', 'SHS'],
  leadingFields: ['_key_prj_proje', 'turu', 'tutar'],
  api: 'prj_proje_fisi',
  emptiedInCopy: ['fisno'],
  initialValues: form => ({
    tarih: form.defaults.bookingDay,
    _key_sis_sube: defaultBranch(),
    _key_sis_depo: defaultWarehouseIn(defaultBranch()),
  }),
  fieldStates(form) {
    const kind = form.values.belgeturu;
    const [lookupScreen, lookupField] = LOOKUP_BY_DOCUMENT_KIND[String(keyOf(kind))] ?? [];
    return {
      ...statesFor('tarih saat', { clearable: false }),
      _key_sis_sube: { choices: data.subeler.map(row => [row._key, row.subeadi]) },
      _key_sis_depo: { choices: warehouseChoices(form.values._key_sis_sube) ?? [] },
      // The server needs the kind to find the document again.
      _key_belge: lookupScreen
        ? { lookupScreen, lookupField, lookupInfoFields: [] }
        : { locked: kind !== undefined || undefined },
      dovizkuru: { required: hasKey(keyOf(form.values._key_sis_doviz)), locked: isRateLocked(form) },
      raporlamadovizkuru: { locked: isRateLocked(form, '_key_sis_doviz_raporlama', 'raporlamadovizkuru') },
      // Nobody converts an amount that he can't see into another currency.
      ...(hidesAmount(form) && statesFor('tutar _key_sis_doviz dovizkuru', { shown: false })),
    };
  },
  confirmationRules: [warnOfCopiedLink, warnOfOtherCurrency],
  mergeTogether: [`tutar ${CURRENCY_AND_RATE}`, REPORTING_CURRENCY_AND_RATE],
  rules: [
    changeWarehouseWithBranch,
    clearWhenChanged('belgeturu', '_key_belge'),
    emptyHiddenAmount,
    rememberLinkedCurrency,
    // A stored slip keeps the rates that it was booked with, as long as it keeps its day.
    rateRule('_key_sis_doviz', 'dovizkuru', { hasDateField: true }),
    rateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', { hasDateField: true }),
    updateRatesWithDate(),
    updateRatesWithDate({ rateFields: REPORTING_RATES }),
  ],
  saveChecks: [
    form => (hasKey(keyOf(form.values._key_prj_proje)) ? undefined : 'Proje bilgisi girilmelidir!'),
    'requiredFields',
  ],
});

import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { REPORTING_RATES, updateRatesWithDate, warnOfUnusualRates } from '@/framework/form/dateChange';
import { defineForm } from '@/framework/form/defineForm';
import {
  CURRENCY_AND_RATE,
  isInMainCurrency,
  REPORTING_CURRENCY_AND_RATE,
  rateRule,
  voucherRateRule,
} from '@/framework/form/rates';
import type { Form, FormPatch, Maybe } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { fetchBoxForCurrency, rememberedBoxValues, warnIfOtherCurrency } from '@/framework/records/cashBox';
import { exchangeAmounts } from './exchangeAmounts';

/** The rights of cash slips guard what is stored here. */
const needs = (right: string, name: string) => (form: Form) =>
  form.hasRight(right) ? undefined : `Yetki ya da yetkileriniz yok, ${name} (${right})`;
const mayAdd = needs('scf.scf3100.02', 'Kasa Fişi Ekleme');
const mayChange = needs('scf.scf3100.01', 'Kasa Fişi Görüntüleme');

const CASH_BOX = '_key_scf_kasa';
const EXCHANGE_RATES = { dovizkuru: '_key_sis_doviz', dovizkuru2: '_key_sis_doviz2' };

/** Both sides go through one box: that of the foreign money. */
const currencyForCashBox = (form: Form): unknown => {
  const chosenFields = Object.values(EXCHANGE_RATES).filter(name => hasKey(keyOf(form.values[name])));
  const currencyField = chosenFields.find(name => !isInMainCurrency(form, name)) ?? chosenFields[0];
  return currencyField && keyOf(form.values[currencyField]);
};

/** A drawer of foreign money brings its currency: that comes in, or goes out where somebody has chosen it there. */
function receiveCurrencyOfBox(form: Form): Maybe<FormPatch> {
  const { $kasadovizi: boxCurrency, _key_sis_doviz2: givenCurrency } = form.values;
  const mainCurrency = form.defaults.currency;
  if (
    form.mode !== 'New' ||
    !form.lastSetByUser(CASH_BOX) ||
    form.lastSetByUser(EXCHANGE_RATES.dovizkuru) ||
    !hasKey(boxCurrency) ||
    sameKey(boxCurrency, mainCurrency)
  )
    return;
  return {
    set: {
      [EXCHANGE_RATES.dovizkuru]: keyText(
        sameKey(keyOf(givenCurrency), boxCurrency) ? mainCurrency : boxCurrency,
      ),
    },
  };
}

export const ExchangeForm = defineForm({
  code: 'Scf3201',
  leadingFields: ['_key_scf_carikart', 'tutari', 'tutari2', '_key_scf_kasa'],
  confirmationRules: [
    warnOfUnusualRates(undefined, EXCHANGE_RATES),
    form =>
      warnIfOtherCurrency(currencyForCashBox(form), form.values.$kasadovizi, form.values[CASH_BOX]?.adi),
  ],
  title: 'Döviz İşlemi',
  template: ['scf3201', 'SHS'],
  api: 'scf_doviz_islem',
  emptiedInCopy: ['fisno', 'belgeno'],
  initialValues: form => ({ tarih: form.defaults.bookingDay, aciklama: 'Döviz İşlemi' }),
  fieldStates: form => ({
    ...statesFor('tarih saat', { clearable: false }),
    ...statesFor('_key_scf_kasa _key_scf_carikart', { required: true }),
    ...statesFor('tutari tutari2', { required: 'amount' }),
    dovizkuru: { required: true, locked: isInMainCurrency(form) },
    dovizkuru2: { required: true, locked: isInMainCurrency(form, '_key_sis_doviz2') },
    raporlamadovizkuru: { locked: isInMainCurrency(form, '_key_sis_doviz_raporlama') },
  }),
  linkedFields: [exchangeAmounts],
  mergeTogether: [CURRENCY_AND_RATE, '_key_sis_doviz2 dovizkuru2', REPORTING_CURRENCY_AND_RATE],
  rules: [
    {
      on: ['open', ...Object.values(EXCHANGE_RATES)],
      fillsLookups: [CASH_BOX],
      run: (form, app) =>
        form.mode === 'New' ? fetchBoxForCurrency(form, app, currencyForCashBox(form), CASH_BOX) : undefined,
    },
    {
      on: CASH_BOX,
      alsoRunsFor: 'form',
      run: (_, __, { row, value }) => ({ set: rememberedBoxValues(row ?? value) }),
    },
    { on: ['$kasadovizi', EXCHANGE_RATES.dovizkuru2], alsoRunsFor: 'form', run: receiveCurrencyOfBox },
    rateRule('_key_sis_doviz', 'dovizkuru', { hasDateField: true }),
    rateRule('_key_sis_doviz2', 'dovizkuru2', { hasDateField: true }),
    updateRatesWithDate({ rateFields: EXCHANGE_RATES, linkedFields: [exchangeAmounts] }),
    voucherRateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    updateRatesWithDate({ rateFields: REPORTING_RATES, rateParameter: 'sis.doviz.raporlama' }),
  ],
  saveChecks: [
    'requiredFields',
    form => (form.mode === 'New' || form.isCopy ? mayAdd(form) : mayChange(form)),
  ],
});

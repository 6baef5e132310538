import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { CurrencyExchange } from '@/core/records/cash';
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

const CASH_BOX = '_key_scf_kasa';
const RECEIVED_CURRENCY = '_key_sis_doviz';
const GIVEN_CURRENCY = '_key_sis_doviz2';
/** The rate field of each side, with the field of its currency. */
const EXCHANGE_RATES = { dovizkuru: RECEIVED_CURRENCY, dovizkuru2: GIVEN_CURRENCY };

/**
 * Returns why the user may not save this exchange, undefined if he may. Exchanges have no rights of their own: for a
 * new one he needs the right to add cash slips, to change one the right to view them.
 */
function describeMissingRight(form: Form<CurrencyExchange>): string | undefined {
  const [right, name] =
    form.mode === 'New' || form.isCopy
      ? ['scf.scf3100.02', 'Kasa Fişi Ekleme']
      : ['scf.scf3100.01', 'Kasa Fişi Görüntüleme'];
  return form.hasRight(right) ? undefined : `Yetki ya da yetkileriniz yok, ${name} (${right})`;
}

/**
 * Returns the key of the currency that the cash box should have: the foreign one, as both sides go through one cash
 * box. If both are foreign, the one received. Undefined if no currency is chosen.
 */
const currencyForCashBox = (form: Form<CurrencyExchange>): Key | undefined => {
  const chosenFields = ([RECEIVED_CURRENCY, GIVEN_CURRENCY] as const).filter(name =>
    hasKey(keyOf(form.values[name])),
  );
  const currencyField = chosenFields.find(name => !isInMainCurrency(form, name)) ?? chosenFields[0];
  return currencyField && keyOf(form.values[currencyField]);
};

/**
 * Returns the received currency for a new exchange after the user has chosen a cash box in a foreign currency: that of
 * the cash box, or the main one if the cash box's currency is given out. Undefined, so nothing changes, if the cash box
 * has the main currency, if the app has chosen it, or if the user has chosen the received currency himself.
 */
function takeReceivedCurrencyFromBox(form: Form<CurrencyExchange>): Maybe<FormPatch<CurrencyExchange>> {
  const { $kasadovizi: boxCurrency, [GIVEN_CURRENCY]: givenCurrency } = form.values;
  const mainCurrency = form.defaults.currency;
  if (
    form.mode !== 'New' ||
    !form.lastSetByUser(CASH_BOX) ||
    form.lastSetByUser(RECEIVED_CURRENCY) ||
    !hasKey(boxCurrency) ||
    sameKey(boxCurrency, mainCurrency)
  )
    return;
  const received = sameKey(keyOf(givenCurrency), boxCurrency) ? mainCurrency : boxCurrency;
  return { set: { [RECEIVED_CURRENCY]: keyText(received) } };
}

/**
 * One currency is changed into another. The user enters both amounts, or one of them and a rate; the rest is computed.
 */
export const ExchangeForm = defineForm<CurrencyExchange>({
  code: 'Scf3201',
  leadingFields: ['_key_scf_carikart', 'tutari', 'tutari2', CASH_BOX],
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
    dovizkuru2: { required: true, locked: isInMainCurrency(form, GIVEN_CURRENCY) },
    raporlamadovizkuru: { locked: isInMainCurrency(form, '_key_sis_doviz_raporlama') },
  }),
  linkedFields: [exchangeAmounts],
  mergeTogether: [CURRENCY_AND_RATE, '_key_sis_doviz2 dovizkuru2', REPORTING_CURRENCY_AND_RATE],
  rules: [
    {
      on: ['open', RECEIVED_CURRENCY, GIVEN_CURRENCY],
      fillsLookups: [CASH_BOX],
      run: (form, app) =>
        form.mode === 'New' ? fetchBoxForCurrency(form, app, currencyForCashBox(form), CASH_BOX) : undefined,
    },
    {
      on: CASH_BOX,
      alsoRunsFor: 'form',
      run: (_, __, { row, value }) => ({ set: rememberedBoxValues(row ?? value) }),
    },
    { on: ['$kasadovizi', GIVEN_CURRENCY], alsoRunsFor: 'form', run: takeReceivedCurrencyFromBox },
    rateRule(RECEIVED_CURRENCY, 'dovizkuru', { hasDateField: true }),
    rateRule(GIVEN_CURRENCY, 'dovizkuru2', { hasDateField: true }),
    updateRatesWithDate({ rateFields: EXCHANGE_RATES, linkedFields: [exchangeAmounts] }),
    voucherRateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    updateRatesWithDate({ rateFields: REPORTING_RATES, rateParameter: 'sis.doviz.raporlama' }),
  ],
  saveChecks: ['requiredFields', describeMissingRight],
});

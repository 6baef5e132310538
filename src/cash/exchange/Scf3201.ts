/*
 * Defines the entry form for a currency exchange, in which one amount comes in and another goes
 * out through a single cash box. The chosen currencies lead to a matching box, and a foreign box
 * picked by the user leads back to the currency that comes in, so these rules feed each other.
 * `balanced` keeps both sides worth the same by computing one value from the other three. Required
 * fields and the user's right are checked on saving.
 */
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
import { balanced } from './exchange';

/** The rights of cash slips guard what is stored here. */
const needs = (right: string, name: string) => (form: Form) =>
  form.hasRight(right) ? undefined : `Yetki ya da yetkileriniz yok, ${name} (${right})`;
/**
 * Gives undefined if the user has the right and the text of the refusal if not; `saveChecks`
 * passes that on.
 */
const mayAdd = needs('scf.scf3100.02', 'Kasa Fişi Ekleme');
const mayChange = needs('scf.scf3100.01', 'Kasa Fişi Görüntüleme');

const BOX = '_key_scf_kasa';
const BOTH = { dovizkuru: '_key_sis_doviz', dovizkuru2: '_key_sis_doviz2' };

/** Both sides go through one box: that of the foreign money. */
const moneyOf = (form: Form): unknown => {
  // Keeps the order of `BOTH`, so the incoming side is tried first: with dollars in and euros out,
  // the box should hold dollars.
  const sides = Object.values(BOTH).filter(name => hasKey(keyOf(form.values[name])));
  const side = sides.find(name => !isInMainCurrency(form, name)) ?? sides[0];
  return side && keyOf(form.values[side]);
};

/** A drawer of foreign money brings its currency: that comes in, or goes out where somebody has chosen it there. */
function comesIn(form: Form): Maybe<FormPatch> {
  const { $kasadovizi: held, _key_sis_doviz2: goesOut } = form.values;
  const main = form.defaults.currency;
  // Only a box that the user picked may set the currency. Otherwise a box found through the
  // currencies would in turn change them. An incoming currency that the user chose himself stays
  // too.
  if (
    form.mode !== 'New' ||
    !form.lastSetByUser(BOX) ||
    form.lastSetByUser(BOTH.dovizkuru) ||
    !hasKey(held) ||
    sameKey(held, main)
  )
    return;
  // A dollar box makes dollars come in. If dollars already go out, the main currency comes in
  // instead, so that the two sides differ.
  return { set: { [BOTH.dovizkuru]: keyText(sameKey(keyOf(goesOut), held) ? main : held) } };
}

export const Scf3201 = defineForm({
  code: 'Scf3201',
  leadingFields: ['_key_scf_carikart', 'tutari', 'tutari2', '_key_scf_kasa'],
  confirmationRules: [
    warnOfUnusualRates(undefined, BOTH),
    form => warnIfOtherCurrency(moneyOf(form), form.values.$kasadovizi, form.values[BOX]?.adi),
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
  linkedFields: [balanced],
  mergeTogether: [CURRENCY_AND_RATE, '_key_sis_doviz2 dovizkuru2', REPORTING_CURRENCY_AND_RATE],
  rules: [
    {
      on: ['open', ...Object.values(BOTH)],
      fillsLookups: [BOX],
      // A stored exchange keeps the box it was saved with, even if one of its currencies is
      // changed.
      run: (form, app) =>
        form.mode === 'New' ? fetchBoxForCurrency(form, app, moneyOf(form), BOX) : undefined,
    },
    {
      on: BOX,
      alsoRunsFor: 'form',
      run: (_, __, { row, value }) => ({ set: rememberedBoxValues(row ?? value) }),
    },
    { on: ['$kasadovizi', BOTH.dovizkuru2], alsoRunsFor: 'form', run: comesIn },
    rateRule('_key_sis_doviz', 'dovizkuru', { hasDateField: true }),
    rateRule('_key_sis_doviz2', 'dovizkuru2', { hasDateField: true }),
    updateRatesWithDate({ rateFields: BOTH, linkedFields: [balanced] }),
    voucherRateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    updateRatesWithDate({ rateFields: REPORTING_RATES, rateParameter: 'sis.doviz.raporlama' }),
  ],
  saveChecks: [
    'requiredFields',
    form => (form.mode === 'New' || form.isCopy ? mayAdd(form) : mayChange(form)),
  ],
});

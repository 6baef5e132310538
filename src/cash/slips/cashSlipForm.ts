import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { AccountRow } from '@/core/records/accounts';
import type { CashBoxRow, CashSlip } from '@/core/records/cash';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import {
  REPORTING_RATES,
  updateRatesWithDate,
  VOUCHER_AND_ACCOUNT_RATES,
  warnOfUnusualRates,
} from '@/framework/form/dateChange';
import { defineForm } from '@/framework/form/defineForm';
import { CHECK_HOTEL_DAY, startOnHotelDay } from '@/framework/form/hotelDay';
import {
  accountRateRule,
  CURRENCY_AND_RATE,
  isInAccountCurrency,
  isInMainCurrency,
  linkToAccountCurrency,
  needsAccountAmount,
  REPORTING_CURRENCY_AND_RATE,
  voucherRateRule,
} from '@/framework/form/rates';
import { skipRuleIf } from '@/framework/form/skipRuleIf';
import type { FieldRule, FieldStates, Form, FormPatch, LinkedFields, Maybe } from '@/framework/form/types';
import {
  CHANGE_DATE_RIGHT,
  initialVoucherValues,
  offerPrintAfterSave,
  openingDateAndTime,
  presetSalesperson,
  requireIncomingAmount,
  salespersonFromAccount,
  statesFor,
} from '@/framework/form/vouchers';
import {
  chooseBoxForCurrencyRule,
  currencyFromBox,
  currencyName,
  fetchBoxForCurrency,
  rememberedBoxValues,
  userCashBoxRule,
  warnIfOtherCurrency,
} from '@/framework/records/cashBox';
import { payerChoices, RATE_KIND_PARAMETER } from '@/framework/records/hotelStay';
import { expenseAmounts } from './expenseAmounts';
import { confirmStillOwed, hotelLinkedFields, isHotelPayment, loadStay } from './hotelPayment';
import { kindCodeOf, kindOf, kindSpecificFields, slipKindNames, slipKinds } from './slipKinds';

const CASH_AUTHORITY_GROUP = 14;

const CASH_BOX = '_key_scf_kasa';
const BRANCH = '_key_sis_sube';
const CURRENCY = '_key_sis_doviz';
const ACCOUNT = '_key_scf_carikart';
const BANK_ACCOUNT = '_key_bcs_bankahesabi';
/** The currency of the account or bank account that the money comes from or goes to. */
const ACCOUNT_CURRENCY = '_key_sis_doviz_cari';

/**
 * Returns the states of the fields that only some kinds of slips have. Those that this slip's kind doesn't have are
 * hidden, the others required or locked as the kind says. A required amount can't be 0.
 */
function statesOfKind(form: Form<CashSlip>): FieldStates<CashSlip> {
  const states = statesFor(kindSpecificFields.join(' '), { shown: false });
  for (const markedName of kindOf(form).fields) {
    const name = markedName.replace(/^[*!]/, '') as keyof CashSlip;
    const required = name === 'borc' || name === 'alacak' ? 'amount' : true;
    states[name] = {
      ...(markedName.startsWith('*') && { required }),
      ...(markedName.startsWith('!') && { locked: true }),
    };
  }
  return states;
}

/**
 * Returns a copy of these states with titles that tell the two amounts apart: the cash box's and that of the account or
 * bank. The amount of an expense is titled as its total.
 */
const withAmountTitles = (form: Form<CashSlip>, states: FieldStates<CashSlip>): FieldStates<CashSlip> => {
  const amountField = states.borc?.required ? 'borc' : 'alacak';
  /** Returns a field's state with another title. */
  const title = (name: keyof CashSlip, text: string) => ({ [name]: { ...states[name], title: text } });
  return {
    ...states,
    ...title(amountField, kindCodeOf(form) === 'HZMT' ? 'Toplam Tutar' : 'Tutar'),
    ...(states[BANK_ACCOUNT]?.required && {
      ...title(`${amountField}_cari`, 'Tutar (Banka)'),
      ...title(ACCOUNT_CURRENCY, 'Banka Dövizi'),
    }),
  };
};

/**
 * Links the slip's amount and the same amount in the currency of its account: whichever is set, the other one follows.
 * Only for kinds of slips that have both.
 */
const linkAccountAmount = (amountField: 'borc' | 'alacak'): LinkedFields<CashSlip> => ({
  ...linkToAccountCurrency(amountField, `${amountField}_cari`),
  applies: form =>
    `${amountField}_cari` in form.values &&
    !!slipKinds[kindCodeOf(form)]?.fields.includes(`${amountField}_cari`),
});
const ACCOUNT_AMOUNTS = [linkAccountAmount('borc'), linkAccountAmount('alacak')];

/**
 * If bank account and cash box have different currencies, asks the user which of them is carried. Returns the change
 * for the form: the cash box's currency, or a cash box for the account's currency. Undefined if he leaves, if there is
 * nothing to ask, or if no cash box with that currency is found.
 */
async function askWhichCurrency(
  form: Form<CashSlip>,
  app: AppServices,
  accountCurrency: Key | undefined,
  boxCurrency: Key | undefined,
): Promise<Maybe<FormPatch<CashSlip>>> {
  if (!hasKey(boxCurrency) || sameKey(accountCurrency, boxCurrency)) return undefined;
  const [accountCurrencyName, boxCurrencyName] = [currencyName(accountCurrency), currencyName(boxCurrency)];
  if (accountCurrencyName === boxCurrencyName) return undefined;
  const text = translate._('Kasanın dövizi %s. Hangi para taşınıyor?', { r: [boxCurrencyName] });
  const answer = await app.askUser('Döviz', text, [accountCurrencyName, boxCurrencyName]);
  if (answer === boxCurrencyName) return { set: { [CURRENCY]: boxCurrency } };
  return answer ? fetchBoxForCurrency(form, app, accountCurrency, CASH_BOX, BRANCH) : undefined;
}

const cashBoxCurrencyOf = ({ values }: Form<CashSlip>): Key | undefined =>
  values.$kasadovizi ?? keyOf(values[CASH_BOX]?.[CURRENCY]);

/**
 * Rule: a slip gets the branch of its cash box, and also the currency if it has no bank account and the user hasn't
 * chosen one himself.
 */
const takeValuesFromCashBox: FieldRule<CashSlip> = {
  on: CASH_BOX,
  alsoRunsFor: 'form',
  run(form, _, { row, value }) {
    const cashBox: Partial<CashBoxRow> | undefined = row ?? value;
    const branch = keyText(keyOf(cashBox?.[BRANCH]));
    return {
      set: {
        ...rememberedBoxValues(cashBox),
        ...(branch && { [BRANCH]: branch }),
        ...(!hasKey(keyOf(form.values[BANK_ACCOUNT])) && currencyFromBox(form, cashBox)),
      },
    };
  },
};

/**
 * Rule: a slip gets the currency of its bank account, unless the user has chosen one since. If the cash box has another
 * currency, asks him which of the two is carried; also when he chooses the cash box after the bank account.
 */
const takeCurrencyFromBankAccount: FieldRule<CashSlip> = {
  on: [BANK_ACCOUNT, CASH_BOX],
  alsoRunsFor: 'form',
  run(form, app, { field, row, value }) {
    const currency = keyOf((row ?? value)?.[CURRENCY]);
    if (!hasKey(currency)) return undefined;
    if (field === CASH_BOX) {
      const mustAsk = hasKey(keyOf(form.values[BANK_ACCOUNT])) && !form.lastSetByUser(CURRENCY);
      return mustAsk
        ? { later: askWhichCurrency(form, app, keyOf(form.values[CURRENCY]), currency) }
        : undefined;
    }
    const isCurrencyChosenSince = form.lastSetByUser(BANK_ACCOUNT, CURRENCY) === CURRENCY;
    // A slip in another currency than the bank account before keeps it when the user corrects the bank account.
    const takesCurrency = !isCurrencyChosenSince && isInAccountCurrency(form);
    return {
      set: { [ACCOUNT_CURRENCY]: currency, ...(takesCurrency && { [CURRENCY]: currency }) },
      ...(takesCurrency && { later: askWhichCurrency(form, app, currency, cashBoxCurrencyOf(form)) }),
    };
  },
};

/**
 * Rule: a slip gets the salesperson of its account, and the account's currency for the second amount. If the company
 * wants that, shows the note that somebody has left about the account.
 */
const takeValuesFromAccount: FieldRule<CashSlip> = {
  on: ACCOUNT,
  alsoRunsFor: 'form',
  run(form, app, { row, value }) {
    const account: Partial<AccountRow> | undefined = row ?? value;
    if (!account || !hasKey(keyOf(account))) return undefined;
    if (isYes(form.parameter('scf.cari.not.bilgi')) && account.note)
      void app.askUser('Cari Notu', String(account.note), ['Tamam'], 'Information');
    const currency = keyOf(account[CURRENCY]);
    return {
      set: hasKey(currency) ? { [ACCOUNT_CURRENCY]: currency } : {},
      later: salespersonFromAccount(form, app, account).then(({ aciklama: _, ...set }) => ({ set })),
    };
  },
};

/**
 * Creates a condition for `locks`: whether other records of this kind, such as "muhasebefisi" (a slip in the company's
 * accounting), refer to the slip. False for a new slip.
 */
const hasLinks =
  (kind: 'muhasebefisi' | 'borcalacakesleme' | 'odemeislemleri' | 'restoranodeme') =>
  (form: Form<CashSlip>) =>
    !!form.record[`m_${kind}_baglantilari`]?.length;

/** Users enter money here that goes in or out of a cash box. Which fields a slip has depends on its kind. */
export const CashSlipForm = defineForm<CashSlip>({
  code: 'Scf3101',
  leadingFields: [
    ...([ACCOUNT, '_key_ote_rezervasyonkarti', BANK_ACCOUNT, '_key_scf_hizmetkart'] as const),
    ...(['turu', 'odemeturu', 'borc', 'borc_cari', 'alacak', 'alacak_cari', CASH_BOX] as const),
  ],
  confirmationRules: [
    form =>
      warnIfOtherCurrency(keyOf(form.values[CURRENCY]), cashBoxCurrencyOf(form), form.values[CASH_BOX]?.adi),
    // Hotel payments count at the rate of the charges, which is rarely that of the day.
    form => !isHotelPayment(form) && warnOfUnusualRates()(form),
  ],
  title: 'Kasa Fişi',
  template: ['scf3101', 'SHS'],
  api: 'scf_kasaislemleri',
  emptiedInCopy: ['fisno', 'belgeno'],
  changeDateRight: CHANGE_DATE_RIGHT,
  locks: [
    [hasLinks('muhasebefisi'), 'Muhasebeleştirilmiş!', 'scf02235'],
    [hasLinks('borcalacakesleme'), 'BA Eşleme', 'scf02236'],
    [hasLinks('odemeislemleri'), 'Ödeme Planı', 'scf02237'],
    [hasLinks('restoranodeme'), 'Restoran', 'scf02641'],
  ],
  initialValues(form) {
    const code = kindCodeOf(form);
    const { isOpeningBalance, fields } = kindOf(form);
    const { _key, rezlookupbilgi, misafiradisoyadi } = form.row;
    return {
      ...initialVoucherValues(form, CASH_AUTHORITY_GROUP),
      turu: code,
      _key_sis_sube: hasKey(form.defaults.branch) ? keyText(form.defaults.branch) : undefined,
      _key_sis_doviz_raporlama: hasKey(data.raporlamadovizkey) ? data.raporlamadovizkey : undefined,
      _key_scf_carikart: form.screenParams.cariData,
      // Known once the user has chosen the bank account.
      ...(fields.includes(`*${BANK_ACCOUNT}`) && { [ACCOUNT_CURRENCY]: null }),
      ...(!isYes(form.parameter('scf.belgeno.kasafisi'), true) && { belgeno: '-' }),
      ...(isOpeningBalance && openingDateAndTime(form)),
      ...(code === 'HZMT' && {
        kdvoran: form.parameter('scf.kasafisi.giderfisi_ontanimlikdv_orani'),
        stopajorani: form.parameter('scf.kasafisi.giderfisi_ontanimlistopaj_orani'),
      }),
      ...(isHotelPayment(form) && {
        _key_ote_rezervasyonkarti: { _key, rezno: rezlookupbilgi, misafiradisoyadi },
        odemeturu: 'E',
        islemyapan: 0,
      }),
    };
  },
  fieldStates(form) {
    const kindStates = withAmountTitles(form, statesOfKind(form));
    const branch = keyText(keyOf(form.values[BRANCH]));
    // In the account's own currency the second amount would be the same.
    const accountAmountState = isInAccountCurrency(form)
      ? { shown: false }
      : { required: needsAccountAmount(form) };
    return {
      ...kindStates,
      turu: { locked: true, widgetType: 'combo', choices: Object.entries(slipKindNames) },
      ...statesFor('tarih saat', { clearable: false }),
      fisno: {
        numberSeries: {
          filters: branch ? [{ field: BRANCH, operator: '=', value: branch }] : [],
          // A stored slip keeps its number, and so does one whose number was typed from a paper receipt.
          widgetUpdate: (form.mode === 'New' || form.isCopy) && !form.lastSetByUser('fisno'),
        },
      },
      _key_scf_carikart: {
        ...kindStates._key_scf_carikart,
        ...(form.screenParams.fromDagitim && { locked: true }),
      },
      _key_scf_hizmetkart: {
        ...kindStates._key_scf_hizmetkart,
        lookupFilter: [['hizmetkartturu', '=', 'A']],
      },
      islemyapan: { ...kindStates.islemyapan, choices: [[0, 'Genel'], ...(form.values.$guests ?? [])] },
      ...Object.fromEntries(
        (['borc_cari', 'alacak_cari'] as const).map(name => [
          name,
          { ...accountAmountState, ...kindStates[name] },
        ]),
      ),
      ...(isInAccountCurrency(form) && { [ACCOUNT_CURRENCY]: { shown: false } }),
      dovizkuru: { required: true, locked: isInMainCurrency(form) || kindStates.dovizkuru?.locked },
      raporlamadovizkuru: {
        locked: isInMainCurrency(form, '_key_sis_doviz_raporlama') || kindStates.raporlamadovizkuru?.locked,
      },
      ...(isHotelPayment(form) && {
        odemeturu: {
          required: true,
          choices: payerChoices(form),
          locked: form.mode !== 'New' || !form.values.$isShared,
        },
      }),
    };
  },
  linkedFields: [...ACCOUNT_AMOUNTS, ...hotelLinkedFields, expenseAmounts],
  // The cash box belongs to the currency.
  mergeTogether: [`${CURRENCY_AND_RATE} ${CASH_BOX}`, REPORTING_CURRENCY_AND_RATE],
  rules: [
    skipRuleIf(voucherRateRule(CURRENCY, 'dovizkuru'), isHotelPayment),
    skipRuleIf(voucherRateRule(CURRENCY, 'dovizkuru', RATE_KIND_PARAMETER), form => !isHotelPayment(form)),
    voucherRateRule('_key_sis_doviz_raporlama', 'raporlamadovizkuru', 'sis.doviz.raporlama'),
    accountRateRule({ hasDateField: true }),
    skipRuleIf(
      updateRatesWithDate({ linkedFields: ACCOUNT_AMOUNTS, rateFields: VOUCHER_AND_ACCOUNT_RATES }),
      isHotelPayment,
    ),
    skipRuleIf(updateRatesWithDate({ rateParameter: RATE_KIND_PARAMETER }), form => !isHotelPayment(form)),
    updateRatesWithDate({ rateFields: REPORTING_RATES, rateParameter: 'sis.doviz.raporlama' }),
    userCashBoxRule(CASH_BOX),
    presetSalesperson(),
    chooseBoxForCurrencyRule(CASH_BOX, BRANCH),
    takeValuesFromCashBox,
    takeCurrencyFromBankAccount,
    takeValuesFromAccount,
    loadStay,
    // Hotel payments are booked on the hotel's day, like the charges, even after midnight.
    skipRuleIf(startOnHotelDay('tarih'), form => !isHotelPayment(form)),
  ],
  saveChecks: [CHECK_HOTEL_DAY, 'requiredFields', requireIncomingAmount('borc', slipKinds.ODM!.addRight)],
  confirmStillValid: confirmStillOwed,
  afterSave: offerPrintAfterSave('scf3101a', 'Kasa Fişi', 'scf_carikart_getir', {
    enablingParameter: 'mob.yazdirma.kasafisi',
    mailRecipientKey: form => keyOf(form.values[ACCOUNT]),
    allowsAnyDesign: true,
  }),
});

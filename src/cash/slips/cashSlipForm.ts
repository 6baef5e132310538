import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import {
  REPORTING_RATES,
  updateRatesWithDate,
  VOUCHER_AND_ACCOUNT_RATES,
  warnOfUnusualRates,
} from '@/framework/form/dateChange';
import { defineForm } from '@/framework/form/defineForm';
import { CHECK_HOTEL_DAY, startOnHotelDay } from '@/framework/form/hotelDay';
import { typedByUser } from '@/framework/form/origins';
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
import type {
  FieldRule,
  FieldStates,
  Form,
  FormPatch,
  LinkedFields,
  Maybe,
  Values,
} from '@/framework/form/types';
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
import {
  fetchStayAccount,
  fetchTotalOwed,
  findPayer,
  linkRateToAmount,
  type Payer,
  payerChoices,
  paymentRatesOfForm,
  RATE_FIELDS,
  RATE_KIND_PARAMETER,
  totalOwed,
} from '@/framework/records/hotelStay';
import { computeFromNet, computeFromTotal } from './expenseAmounts';
import { fieldsByKind, type SlipKind, slipKindNames, slipKinds } from './slipKinds';

/** Group of authority codes for money that moves in cash. */
const CASH_AUTHORITY_GROUP = 14;

const BANK_ACCOUNT = '_key_bcs_bankahesabi';
const CASH_BOX = '_key_scf_kasa';

/** Movements name the kind in words of their own, the stored slip by its code. */
const kindCodeOf = (form: Form): string => form.record.turu ?? form.screenParams.fisTuru ?? form.values.turu;
const kindOf = (form: Form): SlipKind =>
  slipKinds[kindCodeOf(form)] ?? { name: '', fields: fieldsByKind.join(' ') };
const isHotelPayment = (form: Form) => ['OTAH', 'OODM'].includes(kindCodeOf(form));
const amountDecimals = (form: Form) => decimalsFor('para', form.parameter);

function statesOfKind(form: Form): FieldStates {
  const states = statesFor(fieldsByKind.join(' '), { shown: false });
  for (const entry of kindOf(form).fields.split(' ')) {
    const [, mark, name] = /^([*!]?)(.+)$/.exec(entry)!;
    const required = /^(borc|alacak)$/.test(name!) ? 'amount' : true;
    states[name!] = { ...(mark === '*' && { required }), ...(mark === '!' && { locked: true }) };
  }
  return states;
}

const withAmountTitles = (form: Form, states: FieldStates): FieldStates => {
  const amountField = states.borc?.required ? 'borc' : 'alacak';
  const title = (name: string, text: string) => ({ [name]: { ...states[name], title: text } });
  return {
    ...states,
    ...title(amountField, kindCodeOf(form) === 'HZMT' ? 'Toplam Tutar' : 'Tutar'),
    // The other end is a bank account, and no customer's.
    ...(states[BANK_ACCOUNT]?.required && {
      ...title(`${amountField}_cari`, 'Tutar (Banka)'),
      ...title('_key_sis_doviz_cari', 'Banka Dövizi'),
    }),
  };
};

/** What the box gets or gives, and what that is for the account. */
const linkAccountAmount = (amountField: 'borc' | 'alacak'): LinkedFields => ({
  ...linkToAccountCurrency(amountField, `${amountField}_cari`),
  applies: form =>
    `${amountField}_cari` in form.values &&
    !!slipKinds[kindCodeOf(form)]?.fields.includes(`${amountField}_cari`),
});
const ACCOUNT_AMOUNTS = [linkAccountAmount('borc'), linkAccountAmount('alacak')];

/** What the guest of a new slip, or his agency, owed when it was opened. */
const STAY_ACCOUNTS = ['$extras', '$agency'];
const stayAccountOf = ({ values }: Form, payer: Payer | null): Values[] | undefined =>
  payer ? (payer === 'A' ? values.$agency : values.$extras) : undefined;
/** Money is given back: what a stay is owed counts, not what it owes. */
const isRefund = (form: Form) => kindCodeOf(form) === 'OODM';
const amountDue = (form: Form, payer: Payer | null): Big =>
  toBigOrZero(totalOwed(stayAccountOf(form, payer))).times(isRefund(form) ? -1 : 1);

/** What the slip's money counts as for the room. */
function ratesForPayment(form: Form, given: readonly string[]) {
  const account = stayAccountOf(form, form.values.odemeturu);
  const owed = isRefund(form)
    ? account?.map(({ dovizadi, alt_borc, alt_alacak, alt_yerelbakiye }) => ({
        dovizadi,
        alt_borc: alt_alacak,
        alt_alacak: alt_borc,
        alt_yerelbakiye: toBigOrZero(alt_yerelbakiye).times(-1),
      }))
    : account;
  const currency = data.dovizKurList.find(one => sameKey(one._key, keyOf(form.values._key_sis_doviz)));
  return paymentRatesOfForm(form, given, owed, currency?.adi);
}

/**
 * Whoever pays for a stay is asked for what he still owes, or is given back what he has paid too much, in the slip's currency and
 * unless somebody says how much.
 */
const hotelAmounts: LinkedFields = {
  fields: ['borc', 'alacak', ...RATE_FIELDS],
  dependsOn: [...STAY_ACCOUNTS, 'odemeturu'],
  applies: isHotelPayment,
  compute(form, given) {
    const last = given.find(name => !RATE_FIELDS.includes(name));
    if (last) return { borc: form.values[last], alacak: form.values[last] };
    const due = amountDue(form, form.values.odemeturu);
    if (!due.gt(0)) return form.mode === 'New' ? { borc: null, alacak: null } : undefined;
    // Whoever owes a few kuruş can't check out; whoever has paid them too much can.
    const round = isRefund(form) ? Big.roundDown : Big.roundUp;
    // Of a rate that follows from an amount the last places are noise.
    const exact =
      toBigOrZero(form.values.dovizkuru).gt(0) && ratesForPayment(form, given).amountFor(due).round(6);
    const rest = exact ? exact.round(amountDecimals(form), round).toFixed(amountDecimals(form)) : null;
    return { borc: rest, alacak: rest };
  },
};

/** A company's advance isn't the guest's: he would pay his bar with it. */
const hotelPayer: LinkedFields = {
  fields: ['odemeturu'],
  dependsOn: ['borc', 'dovizkuru', '$isShared'],
  applies: form => isHotelPayment(form) && form.mode === 'New',
  compute(form, [said]) {
    const { borc, dovizkuru, $isShared } = form.values;
    const paid = toBigOrZero(borc).times(toBigOrZero(dovizkuru));
    return said ? undefined : { odemeturu: findPayer(paid, amountDue(form, 'E'), dovizkuru, !!$isShared) };
  },
};

const TAX_FIELDS = ['kdvoran', 'stopajorani', 'ovtutari', 'tevkifatorani', 'kdvdurum'];
/**
 * An expense was entered by its net amount, or by what was paid: that stays when a tax changes. Stored, it keeps what was paid when
 * its VAT is put right, which is no matter of how much that was, and for all other taxes its net amount.
 */
const expenseAmounts: LinkedFields = {
  fields: ['matrah', 'alacak', 'kdvtutari', 'tevkifattutari', 'stopajtutari'],
  defaultSources: ['matrah', 'alacak'],
  dependsOn: TAX_FIELDS,
  applies: form => kindCodeOf(form) === 'HZMT',
  compute(form, _, origins) {
    const sums = ['matrah', 'alacak'];
    const [tax] = typedByUser(origins, TAX_FIELDS);
    const [typed = tax === 'kdvoran' ? 'alacak' : 'matrah'] = typedByUser(origins, sums);
    if (sums.every(name => toBigOrZero(form.values[name]).eq(0))) return undefined;
    return (typed === 'alacak' ? computeFromTotal : computeFromNet)(form.values, amountDecimals(form));
  },
};

/** The guests of a reservation and, for a new slip, who can pay for it and what they owe. */
const loadStay: FieldRule = {
  on: 'open',
  async run(form, app) {
    if (!isHotelPayment(form)) return;
    const isNew = form.mode === 'New';
    const key = keyOf(isNew ? form.row : form.record._key_ote_rezervasyonkarti);
    if (!hasKey(key)) return;
    const [booking, $extras] = await Promise.all([
      app.callServer('ote_rezervasyonkarti_getir', { key }).then(resultOf<Values>),
      isNew ? fetchStayAccount(key, app.callServer) : undefined,
    ]);
    const $guests = (booking?.m_misafirler ?? []).map((one: Values) => [
      one._key,
      `${one.adi} ${one.soyadi}`,
    ]);
    if (!isNew) return { set: { $guests } };
    const $isShared = !booking || hasKey(keyOf(booking._key_ote_acenta));
    const agency = $isShared && fetchStayAccount(key, app.callServer, undefined, 'A');
    return {
      set: { $guests, $extras, $isShared },
      ...(agency && { later: agency.then($agency => ({ set: { $agency } })) }),
    };
  },
};

/** A colleague may have taken the money since the slip was opened. Whoever wants an advance goes on. */
async function confirmStillOwed(form: Form, app: Parameters<FieldRule['run']>[1]): Promise<boolean> {
  const key = keyOf(form.values._key_ote_rezervasyonkarti);
  const { odemeturu, borc, dovizkuru } = form.values;
  const before = isHotelPayment(form) ? totalOwed(stayAccountOf(form, odemeturu)) : undefined;
  if (before === undefined || !sameKey(key, form.row._key)) return true;
  const now = await fetchTotalOwed(key, app.callServer, undefined, odemeturu);
  // Whoever has been told once takes what is left.
  const known = [toBigOrZero(before), toBigOrZero(borc).times(toBigOrZero(dovizkuru))];
  if (now === undefined || known.some(one => one.eq(toBigOrZero(now)))) return true;
  const text = `${translate._('Odanın hesabı bu arada değişmiş:')} ${formatNumber(before, 2)} → ${formatNumber(now, 2)}`;
  return (await app.askUser('Bu Arada Değişmiş', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}

/** Between a bank account and a box that holds other money, only who carries it knows which of the two it is. */
async function askWhichCurrency(
  form: Form,
  app: AppServices,
  currency: unknown,
  ofBox: unknown,
): Promise<Maybe<FormPatch>> {
  if (!hasKey(ofBox) || sameKey(currency, ofBox)) return undefined;
  const names = [currency, ofBox].map(currencyName);
  if (names[0] === names[1]) return undefined;
  const text = translate._('Kasanın dövizi %s. Hangi para taşınıyor?', { r: [names[1]!] });
  const answer = await app.askUser('Döviz', text, names);
  if (answer === names[1]) return { set: { _key_sis_doviz: ofBox } };
  return answer ? fetchBoxForCurrency(form, app, currency, CASH_BOX, '_key_sis_sube') : undefined;
}

const cashBoxCurrencyOf = ({ values }: Form) => values.$kasadovizi ?? keyOf(values[CASH_BOX]?._key_sis_doviz);

const hasLinks = (list: string) => (form: Form) => form.record[`m_${list}_baglantilari`]?.length > 0;

export const CashSlipForm = defineForm({
  code: 'Scf3101',
  // Whose money, how much, and which box it goes through.
  leadingFields: [
    ...['_key_scf_carikart', '_key_ote_rezervasyonkarti', '_key_bcs_bankahesabi', '_key_scf_hizmetkart'],
    ...['turu', 'odemeturu', 'borc', 'borc_cari', 'alacak', 'alacak_cari', '_key_scf_kasa'],
  ],
  confirmationRules: [
    form =>
      warnIfOtherCurrency(
        keyOf(form.values._key_sis_doviz),
        cashBoxCurrencyOf(form),
        form.values[CASH_BOX]?.adi,
      ),
    // What a room was charged in dollars has a rate of its own anyway.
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
      // The bank account, and with it its currency, is still to be chosen.
      ...(fields.includes(BANK_ACCOUNT) && { _key_sis_doviz_cari: null }),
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
    const own = withAmountTitles(form, statesOfKind(form));
    const branch = keyText(keyOf(form.values._key_sis_sube));
    // The account's side only says something in another currency.
    const theirs = isInAccountCurrency(form) ? { shown: false } : { required: needsAccountAmount(form) };
    return {
      ...own,
      turu: { locked: true, widgetType: 'combo', choices: Object.entries(slipKindNames) },
      ...statesFor('tarih saat', { clearable: false }),
      fisno: {
        numberSeries: {
          filters: branch ? [{ field: '_key_sis_sube', operator: '=', value: branch }] : [],
          // By the number of a stored slip, or one typed from a receipt, somebody proves that he has paid.
          widgetUpdate: (form.mode === 'New' || form.isCopy) && !form.lastSetByUser('fisno'),
        },
      },
      _key_scf_carikart: { ...own._key_scf_carikart, ...(form.screenParams.fromDagitim && { locked: true }) },
      _key_scf_hizmetkart: { ...own._key_scf_hizmetkart, lookupFilter: [['hizmetkartturu', '=', 'A']] },
      islemyapan: { ...own.islemyapan, choices: [[0, 'Genel'], ...(form.values.$guests ?? [])] },
      ...Object.fromEntries(['borc_cari', 'alacak_cari'].map(name => [name, { ...theirs, ...own[name] }])),
      ...(isInAccountCurrency(form) && { _key_sis_doviz_cari: { shown: false } }),
      // Without a rate nobody knows what the amount is worth.
      dovizkuru: { required: true, locked: isInMainCurrency(form) || own.dovizkuru?.locked },
      raporlamadovizkuru: {
        locked: isInMainCurrency(form, '_key_sis_doviz_raporlama') || own.raporlamadovizkuru?.locked,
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
  linkedFields: [
    ...ACCOUNT_AMOUNTS,
    hotelAmounts,
    hotelPayer,
    linkRateToAmount('borc', [...STAY_ACCOUNTS, 'odemeturu'], ratesForPayment, isHotelPayment),
    expenseAmounts,
  ],
  // A currency brings its box.
  mergeTogether: [`${CURRENCY_AND_RATE} ${CASH_BOX}`, REPORTING_CURRENCY_AND_RATE],
  rules: [
    skipRuleIf(voucherRateRule('_key_sis_doviz', 'dovizkuru'), isHotelPayment),
    skipRuleIf(
      voucherRateRule('_key_sis_doviz', 'dovizkuru', RATE_KIND_PARAMETER),
      form => !isHotelPayment(form),
    ),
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
    chooseBoxForCurrencyRule(CASH_BOX, '_key_sis_sube'),
    {
      on: '_key_scf_kasa',
      alsoRunsFor: 'form',
      run(form, _, { row, value }) {
        const box = row ?? value;
        const branch = keyText(keyOf(box?._key_sis_sube));
        return {
          set: {
            ...rememberedBoxValues(box),
            ...(branch && { _key_sis_sube: branch }),
            // The currency of a bank account goes before it.
            ...(!hasKey(keyOf(form.values[BANK_ACCOUNT])) && currencyFromBox(form, box)),
          },
        };
      },
    },
    {
      // It also goes before a box that was chosen while the account was still looked up.
      on: [BANK_ACCOUNT, '_key_scf_kasa'],
      alsoRunsFor: 'form',
      run(form, app, { field, row, value }) {
        const currency = keyOf((row ?? value)?._key_sis_doviz);
        if (!hasKey(currency)) return undefined;
        if (field !== BANK_ACCOUNT) {
          const isOpen = hasKey(keyOf(form.values[BANK_ACCOUNT])) && !form.lastSetByUser('_key_sis_doviz');
          return isOpen
            ? { later: askWhichCurrency(form, app, keyOf(form.values._key_sis_doviz), currency) }
            : undefined;
        }
        const isNewer = form.lastSetByUser(BANK_ACCOUNT, '_key_sis_doviz') === '_key_sis_doviz';
        // Lira that went to a dollar account are still lira when it turns out to have been the euro account.
        const follows = !isNewer && isInAccountCurrency(form);
        return {
          set: { _key_sis_doviz_cari: currency, ...(follows && { _key_sis_doviz: currency }) },
          ...(follows && {
            later: askWhichCurrency(form, app, currency, cashBoxCurrencyOf(form)),
          }),
        };
      },
    },
    {
      on: '_key_scf_carikart',
      alsoRunsFor: 'form',
      run(form, app, { row, value }) {
        const account = row ?? value;
        if (!hasKey(keyOf(account))) return undefined;
        if (isYes(form.parameter('scf.cari.not.bilgi')) && account.note)
          void app.askUser('Cari Notu', String(account.note), ['Tamam'], 'Information');
        const currency = keyOf(account._key_sis_doviz);
        return {
          set: hasKey(currency) ? { _key_sis_doviz_cari: currency } : {},
          later: salespersonFromAccount(form, app, account).then(({ aciklama: _, ...set }) => ({ set })),
        };
      },
    },
    loadStay,
    // Money for a stay is of the hotel's day, like all that is charged to it.
    skipRuleIf(startOnHotelDay('tarih'), form => !isHotelPayment(form)),
  ],
  saveChecks: [CHECK_HOTEL_DAY, 'requiredFields', requireIncomingAmount('borc', slipKinds.ODM!.addRight)],
  confirmStillValid: confirmStillOwed,
  afterSave: offerPrintAfterSave('scf3101a', 'Kasa Fişi', 'scf_carikart_getir', {
    enablingParameter: 'mob.yazdirma.kasafisi',
    mailRecipientKey: form => keyOf(form.values._key_scf_carikart),
    allowsAnyDesign: true,
  }),
});

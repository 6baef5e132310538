import { data } from '@/core/data';
import { keyOf, keyText, sameKey } from '@/core/keys';
import { type Big, formatInMainCurrency, toBig, toBigOrZero } from '@/core/numbers';
import type { PaymentPlanRow } from '@/core/records/accounts';
import type { StayBalance } from '@/core/records/hotel';
import type { Currency } from '@/core/records/system';
import { translate } from '@/core/translate';
import { defineLineForm } from '@/framework/form/defineForm';
import { fetchHotelDayOnce } from '@/framework/form/hotelDay';
import { CURRENCY_AND_RATE, isInMainCurrency, rateRule, toMainCurrency } from '@/framework/form/rates';
import type { Form, FormValues, LinkedFields, SaveBlocker } from '@/framework/form/types';
import { chooseBoxForCurrencyRule, currencyFromBox, rememberedBoxValues } from '@/framework/records/cashBox';
import {
  exceedsDebt,
  linkRateToAmount,
  type Payer,
  payerChoices,
  paymentRatesOfForm,
  RATE_FIELDS,
  RATE_KIND_PARAMETER,
} from '@/framework/records/hotelStay';
import { mainCurrencyValues } from '@/hotel/folio/slipValues';
import {
  balancesIn,
  type CheckOut,
  type CheckOutPayment,
  type OpenCheckOut,
  openBalance,
  PAYMENTS,
  paymentsOf,
} from './balances';

type Choice = [key: string, name: string];
type OpenPayment = Form<CheckOutPayment, CheckOut>;
/** The check-out, or one of its payments. */
type CheckOutOrPayment = OpenCheckOut | OpenPayment;
/** Returns the check-out that the form is, or that the payment belongs to. */
const checkOutOf = (form: CheckOutOrPayment) => (form.parentForm ?? form) as OpenCheckOut;

/**
 * Returns key and name of all currencies, [['1', 'TL'], ['2', 'USD'], …], the main one first. If the user may not list
 * them, only those for which there are rates today.
 */
export function currencyNames(form: CheckOutOrPayment): Choice[] {
  const { currencies } = checkOutOf(form).record;
  const others: Pick<Currency, '_key' | 'adi'>[] = currencies?.length ? currencies : data.dovizKurList;
  return [
    [keyText(data.anadovizkey), data.anadovizadi],
    ...others
      .filter(one => !sameKey(one._key, data.anadovizkey))
      .map(({ _key, adi }): Choice => [keyText(_key), adi]),
  ];
}

export const findChoiceText = (choices: readonly (readonly [string, string])[], key: unknown) =>
  choices.find(([one]) => sameKey(one, key))?.[1];

/** Returns what the company calls guest or agency. */
export const payerName = (form: CheckOutOrPayment, payer: Payer) => findChoiceText(payerChoices(form), payer);

/** Returns the key of the user's own cash box, "" if he has none. */
export const userCashBoxKey = () => keyText(data.ontanimli__key_scf_kasakart);

/**
 * Returns whether money is paid in cash with this payment plan. True if the plan isn't known, or the user may not see
 * the plans.
 */
export function isCash(form: CheckOutOrPayment, plan: unknown): boolean {
  const plans: PaymentPlanRow[] | null | undefined = checkOutOf(form).record.plans;
  const { ilksatirodemetipi = 'N' } = plans?.find(one => sameKey(one._key, keyOf(plan))) ?? {};
  return ilksatirodemetipi === 'N';
}

const CASH_WITHOUT_PLAN: Choice = ['0', 'Nakit (ödeme planı görünmüyor)'];

/**
 * Returns the payment plans to choose from: [['12', 'NKT (Nakit)'], …]. If the user may not see them, or there are
 * none, the only choice is cash, with the key "0".
 */
function planChoices(form: OpenPayment): Choice[] {
  const plans: PaymentPlanRow[] | null | undefined = form.parentForm?.record.plans;
  return plans?.length
    ? plans.map(row => [keyText(row._key), `${row.kodu} (${row.aciklama})`])
    : [CASH_WITHOUT_PLAN];
}

/** Currencies that a desk always takes. */
const USUAL_CURRENCIES = ['TL', 'TRY', 'USD', 'EUR'];
/**
 * Returns key and name of the currencies to choose from: the main one first, then lira, dollar and euro, those in which
 * guest or agency owe something, and the one that is chosen already.
 */
function currencyChoices(form: OpenPayment): Choice[] {
  const { extras, agency } = balancesIn(form.parentForm!);
  const owed = [...extras, agency].filter(one => !toBigOrZero(one.amount).eq(0)).map(({ name }) => name);
  return currencyNames(form).filter(
    ([key, name], at) =>
      at === 0 || [...USUAL_CURRENCIES, ...owed].includes(name) || sameKey(key, form.values._key_sis_doviz),
  );
}

const otherPayments = (form: OpenPayment): FormValues<CheckOutPayment>[] =>
  form.parentForm!.lines(PAYMENTS).filter((_, at) => at !== form.lineIndex);
/** Returns what the payer still owes if this payment is left out, in the main currency. */
const openWithoutPayment = (form: OpenPayment, payer: Payer) =>
  openBalance(payer, otherPayments(form), balancesIn(form.parentForm!));

/**
 * Returns functions that convert between the payment's currency and the main one. What the payer still owes in that
 * currency counts at the rate at which it was charged, what he pays beyond that at the day's rate. A rate that the user
 * has typed holds for the whole payment. `changedFields`: fields that were set and not computed, the latest first.
 */
function paymentRates(
  form: OpenPayment,
  changedFields: readonly string[],
): ReturnType<typeof paymentRatesOfForm> {
  const { accounts } = form.parentForm!.record;
  const payer = form.values.odemeturu!;
  const paid = paymentsOf(payer, otherPayments(form)).map(
    ({ _key_sis_doviz, doviz, tutar, yereltutar }): StayBalance => ({
      _key_sis_doviz: keyOf(_key_sis_doviz),
      dovizadi: doviz ?? '',
      alt_borc: '0',
      alt_alacak: tutar ?? '0',
      alt_yerelbakiye: toBigOrZero(yereltutar).times(-1).toFixed(),
    }),
  );
  const account = [...(accounts?.[payer] ?? []), ...paid];
  return paymentRatesOfForm(
    form,
    changedFields,
    account,
    findChoiceText(currencyNames(form), form.values._key_sis_doviz),
  );
}

/**
 * The amount in the payment's currency and in the main one. Until the user types one, the payment is all that is still
 * open.
 */
const linkedAmounts: LinkedFields<CheckOutPayment, CheckOut> = {
  fields: ['tutar', 'yereltutar', ...RATE_FIELDS],
  dependsOn: ['odemeturu'],
  defaultSources: ['yereltutar'],
  aliases: { yereltutar: 'tutar' },
  compute(form, given) {
    const { values } = form;
    const last = given.find(name => !RATE_FIELDS.includes(name));
    const yereltutar = last ? values.yereltutar : proposedAmount(form, values.odemeturu ?? null);
    const [from, other] = last === 'tutar' ? [values.tutar, 'yereltutar'] : [yereltutar, 'tutar'];
    const own = last ? {} : { yereltutar };
    if (!toBig(from) || !toBigOrZero(values.dovizkuru).gt(0)) return { ...own, [other]: null };
    const money = paymentRates(form, given);
    const sum = toBigOrZero(from);
    return last === 'tutar'
      ? { yereltutar: toMainCurrency(sum, money.rateOf(sum)) }
      : { ...own, tutar: money.amountFor(sum).toFixed(2) };
  },
};

/** Returns all that the payer still owes, with two decimals; null if he owes nothing, or isn't chosen. */
function proposedAmount(form: OpenPayment, payer: Payer | null): string | null {
  const open = payer && openWithoutPayment(form, payer);
  return open?.gt(0) ? open.toFixed(2) : null;
}

/**
 * Returns for whose balance a payment of this amount (in the main currency) surely is. The guest's if the agency owes
 * nothing, or if the amount isn't more than he owes; in cash it can be a little more, because he gets change. The
 * agency's only if the guest owes nothing. Else null, and the user has to choose.
 */
function findCertainPayer(form: OpenPayment, amount: Big): Payer | null {
  const { _key_scf_odeme_plani, dovizkuru } = form.values;
  const [own, agencys] = [openWithoutPayment(form, 'E'), openWithoutPayment(form, 'A')];
  if (!agencys.gt(0)) return 'E';
  if (!own.gt(0)) return 'A';
  const isNearest = [own.times(2), agencys, own.plus(agencys)].every(due =>
    due.minus(amount).abs().gte(amount.minus(own)),
  );
  const isHis = isCash(form, _key_scf_odeme_plani) ? isNearest : !exceedsDebt(amount, own, dovizkuru);
  return isHis ? 'E' : null;
}

/** Who pays follows from the amount until the user chooses. */
const linkedPayer: LinkedFields<CheckOutPayment, CheckOut> = {
  fields: ['odemeturu'],
  dependsOn: ['yereltutar', '_key_scf_odeme_plani'],
  compute: (form, [said]) =>
    said ? undefined : { odemeturu: findCertainPayer(form, toBigOrZero(form.values.yereltutar)) },
};

/**
 * Stops the save if a payment by card or transfer is more than the payer still owes, and names the most that he can
 * pay: only cash gives change.
 */
function refuseCardOverpayment(form: OpenPayment): SaveBlocker {
  const { _key_scf_odeme_plani, yereltutar, dovizkuru, odemeturu } = form.values;
  const open = openWithoutPayment(form, odemeturu!);
  if (isCash(form, _key_scf_odeme_plani) || !exceedsDebt(toBigOrZero(yereltutar), open, dovizkuru))
    return undefined;
  const most = formatInMainCurrency(open.gt(0) ? open.toFixed() : 0);
  return `${translate._('Nakit dışında para üstü verilmez. En çok:')} ${most} (${payerName(form, odemeturu!)})`;
}

export const CheckOutPaymentForm = defineLineForm<CheckOutPayment, CheckOut>({
  code: 'Ote1000CoutOdeme',
  title: 'Ödeme',
  keptForNextLine: ['_key_scf_odeme_plani'],
  initialValues(form) {
    const odemeturu = findCertainPayer(form, openWithoutPayment(form, 'E'));
    const owed = proposedAmount(form, odemeturu) ?? undefined;
    return {
      tutar: owed,
      yereltutar: owed,
      odemeturu,
      ...mainCurrencyValues(form),
      ...(planChoices(form)[0] === CASH_WITHOUT_PLAN && { _key_scf_odeme_plani: CASH_WITHOUT_PLAN[0] }),
      _key_scf_kasa: form.parentForm!.record.box ?? (userCashBoxKey() || undefined),
    };
  },
  fieldStates: form => ({
    _key_sis_doviz: { choices: currencyChoices(form) },
    dovizkuru: {
      required: true,
      locked: isInMainCurrency(form) || toBigOrZero(form.values.$dovizkuru).eq(1),
    },
    yereltutar: { title: `${translate._('Toplam')} ${data.anadovizadi}` },
    // Without a debt of the agency there is nothing to choose.
    odemeturu: {
      choices: payerChoices(form),
      shown: openWithoutPayment(form, 'A').gt(0) || form.values.odemeturu === 'A',
    },
    _key_scf_odeme_plani: { choices: planChoices(form) },
  }),
  linkedFields: [linkedAmounts, linkedPayer, linkRateToAmount('tutar', ['odemeturu'], paymentRates)],
  mergeTogether: [CURRENCY_AND_RATE],
  rules: [
    rateRule('_key_sis_doviz', 'dovizkuru', { day: fetchHotelDayOnce, rateParameter: RATE_KIND_PARAMETER }),
    chooseBoxForCurrencyRule('_key_scf_kasa'),
    {
      on: '_key_scf_kasa',
      alsoRunsFor: 'form',
      run: (form, _, { row, value }) => ({
        set: { ...rememberedBoxValues(row ?? value), ...currencyFromBox(form, row ?? value) },
      }),
    },
  ],
  // The amounts are stored as they are shown. The card shows texts that the template doesn't have.
  prepareBody: (body, form) => ({
    ...body,
    tutar: toBigOrZero(body.tutar).toFixed(2),
    yereltutar: toBigOrZero(body.yereltutar).toFixed(2),
    doviz: findChoiceText(currencyNames(form), body._key_sis_doviz),
    kasadovizi: form.values.$kasadovizi ?? form.record.kasadovizi,
    odemeplani: [
      findChoiceText(planChoices(form), body._key_scf_odeme_plani),
      ...(form.values.odemeturu === 'A' ? [payerName(form, 'A')] : []),
    ].join(' · '),
  }),
  saveChecks: [
    'requiredFields',
    ({ values }) => (toBigOrZero(values.tutar).gt(0) ? undefined : 'Tutar sıfırdan büyük olmalıdır.'),
    refuseCardOverpayment,
  ],
});

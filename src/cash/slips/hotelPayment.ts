import { data } from '@/core/data';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type { CashSlip } from '@/core/records/cash';
import type { Reservation, StayBalance } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { FieldRule, Form, LinkedFields } from '@/framework/form/types';
import {
  fetchStayAccount,
  fetchTotalOwed,
  findPayer,
  linkRateToAmount,
  type Payer,
  type PaymentRates,
  paymentRatesOfForm,
  RATE_FIELDS,
  totalOwed,
} from '@/framework/records/hotelStay';
import { kindCodeOf } from './slipKinds';

/** What cash slips do only when a hotel's guest, or the agency that has booked for him, pays or gets money back. */

const REFUND = 'OODM';

/** Returns whether the slip is a payment for a hotel stay, or a refund of one. */
export const isHotelPayment = (form: Form<CashSlip>): boolean => ['OTAH', REFUND].includes(kindCodeOf(form));
const isRefund = (form: Form<CashSlip>): boolean => kindCodeOf(form) === REFUND;

/** Form values with the accounts of guest and agency, as `loadStay` has read them for a new slip. */
const STAY_ACCOUNTS = ['$extras', '$agency'];
/**
 * Returns the payer's balances for this stay, one for each currency. Undefined without a payer, and if they weren't
 * read, as in a stored slip.
 */
const stayAccountOf = (
  { values }: Form<CashSlip>,
  payer: Payer | null | undefined,
): StayBalance[] | undefined => (payer ? (payer === 'A' ? values.$agency : values.$extras) : undefined);

/**
 * Returns what the payer owes in the main currency, below 0 if he has paid too much. For a refund the other way round.
 * 0 if that isn't known.
 */
const amountDue = (form: Form<CashSlip>, payer: Payer | null | undefined): Big =>
  toBigOrZero(totalOwed(stayAccountOf(form, payer))).times(isRefund(form) ? -1 : 1);

/**
 * Returns functions for this payment: its rate, and the amount that pays off a debt. What is owed in the payment's own
 * currency counts at the rate of the charges, the rest at the day's. `given`: as `LinkedFields.compute` gets it.
 */
function ratesForPayment(form: Form<CashSlip>, given: readonly string[]): PaymentRates {
  const account = stayAccountOf(form, form.values.odemeturu);
  // For a refund debit and credit change places.
  const accountToSettle = isRefund(form)
    ? account?.map(balance => ({
        ...balance,
        alt_borc: balance.alt_alacak,
        alt_alacak: balance.alt_borc,
        alt_yerelbakiye: toBigOrZero(balance.alt_yerelbakiye).times(-1).toFixed(),
      }))
    : account;
  const currency = data.dovizKurList.find(one => sameKey(one._key, keyOf(form.values._key_sis_doviz)));
  return paymentRatesOfForm(form, given, accountToSettle, currency?.adi);
}

/**
 * Fills in the amount that the payer owes, or gets back, in the slip's currency. An amount that the user has typed
 * stays. If nothing is due, the amount of a new slip is emptied.
 */
const hotelAmount: LinkedFields<CashSlip> = {
  fields: ['borc', 'alacak', ...RATE_FIELDS],
  dependsOn: [...STAY_ACCOUNTS, 'odemeturu'],
  applies: isHotelPayment,
  compute(form, given) {
    const typedField = given.find(name => name === 'borc' || name === 'alacak');
    if (typedField) return { borc: form.values[typedField], alacak: form.values[typedField] };
    const due = amountDue(form, form.values.odemeturu);
    if (!due.gt(0)) return form.mode === 'New' ? { borc: null, alacak: null } : undefined;
    // A guest who owes a few kuruş can't check out, one who has paid them too much can.
    const rounding = isRefund(form) ? Big.roundDown : Big.roundUp;
    const decimals = decimalsFor('para', form.parameter);
    // Rates that were computed from an amount aren't exact: without the first rounding the second one could add a kuruş.
    const exactAmount =
      toBigOrZero(form.values.dovizkuru).gt(0) && ratesForPayment(form, given).amountFor(due).round(6);
    const amount = exactAmount ? exactAmount.round(decimals, rounding).toFixed(decimals) : null;
    return { borc: amount, alacak: amount };
  },
};

/**
 * Sets who pays a new slip: the guest, if he owes at least this amount or no agency can pay. Otherwise the payer is
 * emptied and the user has to choose, because an agency's advance must not pay for the guest's extras.
 */
const hotelPayer: LinkedFields<CashSlip> = {
  fields: ['odemeturu'],
  dependsOn: ['borc', 'dovizkuru', '$isShared'],
  applies: form => isHotelPayment(form) && form.mode === 'New',
  compute(form, [chosenByUser]) {
    if (chosenByUser) return undefined;
    const { borc, dovizkuru, $isShared } = form.values;
    const paid = toBigOrZero(borc).times(toBigOrZero(dovizkuru));
    return { odemeturu: findPayer(paid, amountDue(form, 'E'), dovizkuru, !!$isShared) };
  },
};

/** Amount, payer and rate of a hotel payment. They don't apply to other slips. */
export const hotelLinkedFields: LinkedFields<CashSlip>[] = [
  hotelAmount,
  hotelPayer,
  linkRateToAmount('borc', [...STAY_ACCOUNTS, 'odemeturu'], ratesForPayment, isHotelPayment),
];

/**
 * Rule: when a hotel payment opens, fetches the names of the guests (`$guests`). For a new one also what the guest owes
 * (`$extras`), whether an agency can pay (`$isShared`), and what that owes (`$agency`).
 */
export const loadStay: FieldRule<CashSlip> = {
  on: 'open',
  async run(form, app) {
    if (!isHotelPayment(form)) return;
    const isNew = form.mode === 'New';
    const key = keyOf(isNew ? form.row : form.record._key_ote_rezervasyonkarti);
    if (!hasKey(key)) return;
    const [stay, $extras] = await Promise.all([
      app.callServer('ote_rezervasyonkarti_getir', { key }).then(resultOf<Reservation>),
      isNew ? fetchStayAccount(key, app.callServer) : undefined,
    ]);
    const $guests = (stay?.m_misafirler ?? []).map(guest => [guest._key, `${guest.adi} ${guest.soyadi}`]);
    if (!isNew) return { set: { $guests } };
    const $isShared = !stay || hasKey(keyOf(stay._key_ote_acenta));
    const agencyAccount = $isShared && fetchStayAccount(key, app.callServer, undefined, 'A');
    return {
      set: { $guests, $extras, $isShared },
      ...(agencyAccount && { later: agencyAccount.then($agency => ({ set: { $agency } })) }),
    };
  },
};

/**
 * Fetches again what the payer of a new hotel payment owes. If that has changed since the slip was opened, because a
 * colleague may have taken the money, asks the user whether to save all the same. Returns true without asking for other
 * slips, without an answer, or if the slip's amount is what is owed now.
 */
export async function confirmStillOwed(form: Form<CashSlip>, app: AppServices): Promise<boolean> {
  const key = keyOf(form.values._key_ote_rezervasyonkarti);
  const { odemeturu, borc, dovizkuru } = form.values;
  const owedAtOpening = isHotelPayment(form) ? totalOwed(stayAccountOf(form, odemeturu)) : undefined;
  if (!odemeturu || owedAtOpening === undefined || !sameKey(key, form.row._key)) return true;
  const owedNow = await fetchTotalOwed(key, app.callServer, undefined, odemeturu);
  const knownAmounts = [toBigOrZero(owedAtOpening), toBigOrZero(borc).times(toBigOrZero(dovizkuru))];
  if (owedNow === undefined || knownAmounts.some(known => known.eq(toBigOrZero(owedNow)))) return true;
  const text = `${translate._('Odanın hesabı bu arada değişmiş:')} ${formatNumber(owedAtOpening, 2)} → ${formatNumber(owedNow, 2)}`;
  return (await app.askUser('Bu Arada Değişmiş', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}

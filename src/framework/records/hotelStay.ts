import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { hasKey, keyOf } from '@/core/keys';
import { type Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import type { Reservation, StayBalance } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { type CallOptions, resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { Form, LinkedFields } from '@/framework/form/types';

/**
 * Returns the first guest, room, dates and board of a stay as one text for the user, such as "Ayşe
 * Kaya/101/01.03.2026-05.03.2026/Yarım Pansiyon". Leaves out guest, room or board if the stay has none yet.
 */
export function describeStay({
  m_misafirler,
  _key_ote_oda,
  _key_ote_pansiyon,
  ...stay
}: Partial<Reservation>): string {
  const [guest] = m_misafirler ?? [];
  return [
    guest && `${guest.adi} ${guest.soyadi}`,
    _key_ote_oda?.odano,
    `${formatDay(stay.gelistarihi)}-${formatDay(stay.ayrilistarihi)}`,
    _key_ote_pansiyon?.aciklama,
  ]
    .filter(Boolean)
    .join('/');
}

/** Fetches a stay without messages; undefined if there is no answer. */
const fetchStay = async (key: unknown, call: ServerCall): Promise<Reservation | undefined> =>
  resultOf<Reservation>(await call('ote_rezervasyonkarti_getir', { key }, { silent: true }));
/** Returns whether the guest had checked out when this was read. */
const hasCheckedOut = ({ durum }: Reservation): boolean => durum === 'A';

/**
 * Asks the server whether a guest has checked out by now. Undefined if there is no answer, which the user isn't told.
 */
export async function fetchHasCheckedOut(key: unknown, call: ServerCall): Promise<boolean | undefined> {
  const stay = await fetchStay(key, call);
  return stay && hasCheckedOut(stay);
}

/**
 * Returns a warning for whoever deletes a payment or charge, if the guest has checked out and his account is closed. ""
 * if not, or if there is no answer, which the user isn't told.
 */
export const fetchCheckedOutWarning = async (key: unknown, call: ServerCall): Promise<string> =>
  hasKey(key) && (await fetchHasCheckedOut(key, call))
    ? translate._('Misafir ayrılmış, hesabı kapanmış.')
    : '';

/** Who pays: E for the guest, A for his agency. Each has his own balance. */
export type Payer = 'E' | 'A';
/** Returns the choices for the payer, with their texts. */
export const payerChoices = (form: Form): [Payer, string][] => [
  ['E', 'Ekstra'],
  ['A', form.parameter('ote.folyoislem.odemeturuacentetext') || 'Acente'],
];

/**
 * Returns whether more is paid than owed, by over a cent of the currency with this rate. Both amounts are in the main
 * currency.
 */
export const exceedsDebt = (paid: Big, owed: Big, rate: unknown): boolean =>
  paid.minus(owed).gt(toBigOrZero(rate).times('0.01'));

/**
 * Returns whose debt a payment is for: the guest's if it isn't more than he owes, or if no agency pays. Else null, and
 * the user has to choose.
 */
export const findPayer = (paid: Big, owed: Big, rate: unknown, agencyMayPay: boolean): Payer | null =>
  !agencyMayPay || (owed.gt(0) && paid.gt(0) && !exceedsDebt(paid, owed, rate)) ? 'E' : null;

/**
 * Fetches what the guest or the agency owes, a row for each currency. Undefined if there is no answer, which isn't a
 * balance of 0; the user is told unless `options` say otherwise.
 */
export async function fetchStayAccount(
  _key: unknown,
  call: ServerCall,
  options?: CallOptions,
  odemeturu: Payer = 'E',
): Promise<StayBalance[] | undefined> {
  const params = { tableWhere: [], _key, odemeturu };
  const rows = resultOf<StayBalance[]>(await call('ote_rezervasyonkarti_bakiye_ozet', { params }, options));
  return Array.isArray(rows) ? rows : undefined;
}

/**
 * Returns the sum of an account's balances in the main currency, below 0 if too much was paid. Undefined if the account
 * wasn't read.
 */
export const totalOwed = (account: StayBalance[] | undefined): string | undefined =>
  account && sumField(account, 'alt_yerelbakiye').toFixed();
/**
 * Fetches what the guest or the agency owes in all, in the main currency; below 0 if too much was paid. Takes what
 * `fetchStayAccount` takes, and is undefined if that is.
 */
export const fetchTotalOwed = async (...asked: Parameters<typeof fetchStayAccount>) =>
  totalOwed(await fetchStayAccount(...asked));

/** Company parameter that chooses which of the day's rates counts for rooms. */
export const RATE_KIND_PARAMETER = 'ote.folyoislem.dovizkuru';
const [DAY_RATE_FIELD, RATE_FIELD] = ['$dovizkuru', 'dovizkuru'];
/** The day's rate, and the one that is booked. */
export const RATE_FIELDS = [DAY_RATE_FIELD, RATE_FIELD];

/** Converts between a payment's currency and the main one. */
export interface PaymentRates {
  /** Returns the rate for a payment of this amount. */
  rateOf(payment: Big): string;
  /** Returns the amount in the payment's currency that pays this debt in the main one. */
  amountFor(debt: Big): Big;
}

/**
 * Returns the rates for payments in `currency`, a name such as "USD". As much as the account owes in that currency
 * counts at the rate at which it was charged, because a debt of 100 dollars is paid with 100 dollars; what is paid
 * beyond that counts at the day's rate (`rate`). Without an account all of it does.
 */
function createPaymentRates(
  account: readonly StayBalance[] | undefined,
  currency: unknown,
  rate: unknown,
): PaymentRates {
  const isMainCurrency = currency === data.anadovizadi;
  const sameCurrencyRows = account?.filter(one => !isMainCurrency && one.dovizadi === currency) ?? [];
  const owed = sumField(sameCurrencyRows, 'alt_borc').minus(sumField(sameCurrencyRows, 'alt_alacak'));
  const worth = sumField(sameCurrencyRows, 'alt_yerelbakiye');
  const dayRate = toBigOrZero(rate);
  if (!owed.gt(0) || !worth.gt(0))
    return { rateOf: () => String(rate), amountFor: due => divideOrZero(due, dayRate) };
  const rest = (sum: Big) => sum.minus(owed).times(dayRate);
  return {
    rateOf: sum => (sum.gt(owed) ? worth.plus(rest(sum)).div(sum) : worth.div(owed)).toFixed(10),
    amountFor: due =>
      due.gt(worth) ? owed.plus(divideOrZero(due.minus(worth), dayRate)) : due.times(owed).div(worth),
  };
}

/**
 * Returns the rates for the payment in a form. If the booked rate was typed after the day's rate had come, that one
 * holds for the whole payment. `changedFields`: as `LinkedFields.compute` gets them.
 */
export const paymentRatesOfForm = (
  { values }: Form,
  changedFields: readonly string[],
  account: readonly StayBalance[] | undefined,
  currency: unknown,
): PaymentRates =>
  changedFields.find(name => RATE_FIELDS.includes(name)) === RATE_FIELD
    ? createPaymentRates(undefined, currency, values[RATE_FIELD])
    : createPaymentRates(account, currency, values[DAY_RATE_FIELD] ?? values[RATE_FIELD]);

/**
 * Returns linked fields for a form's definition: whenever the amount paid or one of `otherFields` changes, the rate at
 * which the payment is booked (`dovizkuru`) is computed again by `paymentRates`. Does nothing until the day's rate is
 * known.
 */
export const linkRateToAmount = (
  amountField: string,
  otherFields: string[],
  paymentRates: (form: Form, changedFields: readonly string[]) => PaymentRates,
  applies?: LinkedFields['applies'],
): LinkedFields => ({
  fields: RATE_FIELDS,
  dependsOn: [amountField, ...otherFields],
  applies,
  compute: (form, given) =>
    toBigOrZero(form.values[DAY_RATE_FIELD]).gt(0)
      ? { [RATE_FIELD]: paymentRates(form, given).rateOf(toBigOrZero(form.values[amountField])) }
      : undefined,
});

/**
 * Asks the server whether the guest has checked out, and if so the user whether to save the charge all the same,
 * although nobody may collect it; false if he says no or leaves. Returns true without asking him if the guest is still
 * there, if no stay is chosen, or if there is no answer. Saves nothing.
 */
export async function confirmChargeAfterCheckOut(
  stayField: unknown,
  { callServer, askUser }: Pick<AppServices, 'callServer' | 'askUser'>,
): Promise<boolean> {
  const key = keyOf(stayField);
  const stay = hasKey(key) && (await fetchStay(key, callServer));
  if (!stay || !hasCheckedOut(stay)) return true;
  const text = `${describeStay(stay)}\n\n${translate._('Bu misafirin check-out işlemi yapılmış, hesabı kapanmış. Yine de kaydedilsin mi?')}`;
  return (await askUser('Misafir Ayrılmış', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}

import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { hasKey, keyOf, type Row } from '@/core/keys';
import { type Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOptions, resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { Form, LinkedFields } from '@/framework/form/types';

/** Who lives there, where and until when: whoever posts sees that it is the right folio. */
export function describeStay({ m_misafirler, _key_ote_oda, _key_ote_pansiyon, ...stay }: Row): string {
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

const fetchStay = async (key: unknown, call: ServerCall): Promise<Row | undefined> =>
  resultOf<Row>(await call('ote_rezervasyonkarti_getir', { key }, { silent: true }));
const hasCheckedOut = ({ durum }: Row): boolean => durum === 'A';

/** Whether a hotel's guest has checked out by now; undefined when nobody can say. */
export async function fetchHasCheckedOut(key: unknown, call: ServerCall): Promise<boolean | undefined> {
  const stay = await fetchStay(key, call);
  return stay && hasCheckedOut(stay);
}

/** For whoever takes away a posting: what was paid for it, or is owed again, is on an account that nobody looks at any more. */
export const fetchCheckedOutWarning = async (key: unknown, call: ServerCall): Promise<string> =>
  hasKey(key) && (await fetchHasCheckedOut(key, call))
    ? translate._('Misafir ayrılmış, hesabı kapanmış.')
    : '';

/** Who pays for a stay: its guest, or his agency. What one has paid is never the other's credit. */
export type Payer = 'E' | 'A';
export const payerChoices = (form: Form): [Payer, string][] => [
  ['E', 'Ekstra'],
  ['A', form.parameter('ote.folyoislem.odemeturuacentetext') || 'Acente'],
];

/** Amounts are rounded to cents, in whatever currency: nobody pays too much by that. */
export const exceedsDebt = (paid: Big, owed: Big, rate: unknown): boolean =>
  paid.minus(owed).gt(toBigOrZero(rate).times('0.01'));

/**
 * Whose share somebody pays: the guest's, as long as it isn't more than he owes himself, or nobody else could pay. Otherwise
 * only whoever takes the money can tell.
 */
export const findPayer = (paid: Big, owed: Big, rate: unknown, agencyMayPay: boolean): Payer | null =>
  !agencyMayPay || (owed.gt(0) && paid.gt(0) && !exceedsDebt(paid, owed, rate)) ? 'E' : null;

/** What one of them owes, by currency. One that can't be read isn't a balance of 0. */
export async function fetchStayAccount(
  _key: unknown,
  call: ServerCall,
  options?: CallOptions,
  odemeturu: Payer = 'E',
): Promise<Row[] | undefined> {
  const params = { tableWhere: [], _key, odemeturu };
  const rows = resultOf<Row[]>(await call('ote_rezervasyonkarti_bakiye_ozet', { params }, options));
  return Array.isArray(rows) ? rows : undefined;
}

/** The same in the main currency; below 0 what was paid too much. */
export const totalOwed = (account: Row[] | undefined): string | undefined =>
  account && sumField(account, 'alt_yerelbakiye').toFixed();
export const fetchTotalOwed = async (...asked: Parameters<typeof fetchStayAccount>) =>
  totalOwed(await fetchStayAccount(...asked));

/** Which of the day's rates counts for a room. */
export const RATE_KIND_PARAMETER = 'ote.folyoislem.dovizkuru';
const [DAY_RATE_FIELD, RATE_FIELD] = ['$dovizkuru', 'dovizkuru'];
/** The day's rate, and the one that is booked. */
export const RATE_FIELDS = [DAY_RATE_FIELD, RATE_FIELD];

/** What money in one currency counts as where an account is paid with it. */
interface PaymentRates {
  /** What one of it is worth, if it is so much. */
  rateOf(sum: Big): string;
  /** How much of it pays for what is worth so much. */
  amountFor(worth: Big): Big;
}

/**
 * Who was charged 100 dollars pays 100 dollars, whatever they are worth by now: what an account owes in a currency counts as it was
 * charged. All that is paid beyond it is for something else, and counts at the day's rate.
 */
function createPaymentRates(
  account: readonly Row[] | undefined,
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

/** A rate that somebody has typed since the day's came holds for all that is paid. `given`: see `Tie`. */
export const paymentRatesOfForm = (
  { values }: Form,
  changedFields: readonly string[],
  account: readonly Row[] | undefined,
  currency: unknown,
): PaymentRates =>
  changedFields.find(name => RATE_FIELDS.includes(name)) === RATE_FIELD
    ? createPaymentRates(undefined, currency, values[RATE_FIELD])
    : createPaymentRates(account, currency, values[DAY_RATE_FIELD] ?? values[RATE_FIELD]);

/** The rate that is booked follows from how much is paid. */
export const linkRateToAmount = (
  amountField: string,
  otherFields: string[],
  paymentRates: (form: Form, given: readonly string[]) => PaymentRates,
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

/** The minibar or a meal is often entered while its guest pays at the desk: nobody would collect it any more. */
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

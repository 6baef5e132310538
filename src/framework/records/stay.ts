import { data } from '@/core/data';
import { formatDay } from '@/core/days';
import { hasKey, keyOf, type Row } from '@/core/keys';
import { type Big, divideOrZero, sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOptions, resultOf, type ServerCall } from '@/core/webservice';
import type { Form, LinkedFields } from '../form/types';
import type { AppServices } from '../io';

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

const stayOf = async (key: unknown, call: ServerCall): Promise<Row | undefined> =>
  resultOf<Row>(await call('ote_rezervasyonkarti_getir', { key }, { silent: true }));
const isOver = ({ durum }: Row): boolean => durum === 'A';

/** Whether a hotel's guest has checked out by now; undefined when nobody can say. */
export async function hasLeft(key: unknown, call: ServerCall): Promise<boolean | undefined> {
  const stay = await stayOf(key, call);
  return stay && isOver(stay);
}

/** For whoever takes away a posting: what was paid for it, or is owed again, is on an account that nobody looks at any more. */
export const closedAccount = async (key: unknown, call: ServerCall): Promise<string> =>
  hasKey(key) && (await hasLeft(key, call)) ? translate._('Misafir ayrılmış, hesabı kapanmış.') : '';

/** Who pays for a stay: its guest, or his agency. What one has paid is never the other's credit. */
export type Payer = 'E' | 'A';
export const payerChoices = (form: Form): [Payer, string][] => [
  ['E', 'Ekstra'],
  ['A', form.parameter('ote.folyoislem.odemeturuacentetext') || 'Acente'],
];

/** Amounts are rounded to cents, in whatever currency: nobody pays too much by that. */
export const isMore = (paid: Big, owed: Big, rate: unknown): boolean =>
  paid.minus(owed).gt(toBigOrZero(rate).times('0.01'));

/**
 * Whose share somebody pays: the guest's, as long as it isn't more than he owes himself, or nobody else could pay. Otherwise
 * only whoever takes the money can tell.
 */
export const payerOf = (paid: Big, owed: Big, rate: unknown, isShared: boolean): Payer | null =>
  !isShared || (owed.gt(0) && paid.gt(0) && !isMore(paid, owed, rate)) ? 'E' : null;

/** What one of them owes, by currency. One that can't be read isn't a balance of 0. */
export async function readAccount(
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
export const owedOn = (account: Row[] | undefined): string | undefined =>
  account && sumField(account, 'alt_yerelbakiye').toFixed();
export const balanceOf = async (...asked: Parameters<typeof readAccount>) =>
  owedOn(await readAccount(...asked));

/** Which of the day's rates counts for a room. */
export const ROOM_RATE = 'ote.folyoislem.dovizkuru';
const [DAY_RATE, RATE] = ['$dovizkuru', 'dovizkuru'];
/** The day's rate, and the one that is booked. */
export const RATES = [DAY_RATE, RATE];

/** What money in one currency counts as where an account is paid with it. */
interface Money {
  /** What one of it is worth, if it is so much. */
  rateOf(sum: Big): string;
  /** How much of it pays for what is worth so much. */
  sumOf(worth: Big): Big;
}

/**
 * Who was charged 100 dollars pays 100 dollars, whatever they are worth by now: what an account owes in a currency counts as it was
 * charged. All that is paid beyond it is for something else, and counts at the day's rate.
 */
function moneyFor(account: readonly Row[] | undefined, currency: unknown, rate: unknown): Money {
  const isHome = currency === data.anadovizadi;
  const own = account?.filter(one => !isHome && one.dovizadi === currency) ?? [];
  const owed = sumField(own, 'alt_borc').minus(sumField(own, 'alt_alacak'));
  const worth = sumField(own, 'alt_yerelbakiye');
  const today = toBigOrZero(rate);
  if (!owed.gt(0) || !worth.gt(0))
    return { rateOf: () => String(rate), sumOf: due => divideOrZero(due, today) };
  const rest = (sum: Big) => sum.minus(owed).times(today);
  return {
    rateOf: sum => (sum.gt(owed) ? worth.plus(rest(sum)).div(sum) : worth.div(owed)).toFixed(10),
    sumOf: due =>
      due.gt(worth) ? owed.plus(divideOrZero(due.minus(worth), today)) : due.times(owed).div(worth),
  };
}

/** A rate that somebody has typed since the day's came holds for all that is paid. `given`: see `Tie`. */
export const paidWith = (
  { values }: Form,
  given: readonly string[],
  account: readonly Row[] | undefined,
  currency: unknown,
): Money =>
  given.find(name => RATES.includes(name)) === RATE
    ? moneyFor(undefined, currency, values[RATE])
    : moneyFor(account, currency, values[DAY_RATE] ?? values[RATE]);

/** The rate that is booked follows from how much is paid. */
export const roomRate = (
  sum: string,
  by: string[],
  money: (form: Form, given: readonly string[]) => Money,
  applies?: LinkedFields['applies'],
): LinkedFields => ({
  fields: RATES,
  dependsOn: [sum, ...by],
  applies,
  compute: (form, given) =>
    toBigOrZero(form.values[DAY_RATE]).gt(0)
      ? { [RATE]: money(form, given).rateOf(toBigOrZero(form.values[sum])) }
      : undefined,
});

/** The minibar or a meal is often entered while its guest pays at the desk: nobody would collect it any more. */
export async function mayCharge(
  charged: unknown,
  { callServer, askUser }: Pick<AppServices, 'callServer' | 'askUser'>,
): Promise<boolean> {
  const key = keyOf(charged);
  const stay = hasKey(key) && (await stayOf(key, callServer));
  if (!stay || !isOver(stay)) return true;
  const text = `${describeStay(stay)}\n\n${translate._('Bu misafirin check-out işlemi yapılmış, hesabı kapanmış. Yine de kaydedilsin mi?')}`;
  return (await askUser('Misafir Ayrılmış', text, ['Vazgeç', 'Devam Et'], 'Warning')) === 'Devam Et';
}

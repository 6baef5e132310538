import { keyText } from '@/core/keys';
import { formatInMainCurrency, toBigOrZero } from '@/core/numbers';
import type { Reservation, StayBalance } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { PendingRequests } from '@/framework/sending/pendingRequests';
import type { PendingRequest } from '@/framework/sending/sendOnce';
import { systemMayResend } from '@/platform/network';
import {
  addNewCharges,
  type Balances,
  balancesText,
  type CheckOut,
  type CheckOutMovement,
  PAYERS,
  withoutBalance,
} from './balances';

/**
 * A check-out that has begun, as the device stores it. The server forgets a balance once it is closed, and only the
 * check-out books its money. Devices store it, so its fields keep their names.
 */
export interface PendingCheckOut extends PendingRequest {
  /** All that the stay owed when the check-out began. */
  owed: Balances;
  /** What of it the server still counts. Two possibilities while nobody knows whether a balance was closed. */
  open: readonly Balances[];
  /** The check-out also closes both balances. */
  closes: boolean;
  /** The check-out itself was sent, and the guest wasn't seen in the hotel since. */
  isOut?: true;
}

/** Never expires, because a guest can be here for weeks after a failed check-out. */
const storedCheckOuts = new PendingRequests<PendingCheckOut>(
  'checkout',
  'Check-out',
  Number.POSITIVE_INFINITY,
);

/** The check-outs that this device has begun and that aren't finished, by the key of the stay. */
export const pendingCheckOuts = {
  get: (stay: unknown): Promise<PendingCheckOut | undefined> => storedCheckOuts.read(keyText(stay)),
  /**
   * Stores the check-out of a stay, or deletes it if none is given. Returns false if the device is full; the caller
   * tells the user.
   */
  save: (stay: unknown, leaving?: PendingCheckOut): Promise<boolean> =>
    storedCheckOuts.set(keyText(stay), leaving),
};

const WHICH_TOTAL =
  'Önceki denemede bakiye kapatılırken yanıt gelmedi, oda hesabı da o sırada değişti. Odanın toplam borcu hangisi?';

/**
 * Returns all that a stay owes now: what the server says (`shown`), and the balances that an earlier, unfinished
 * check-out on this device has closed. If nobody knows whether one was closed, and that changes the total, asks the
 * user which total is right and stores his answer; undefined if he leaves.
 */
export async function askForTotalOwed(
  pending: PendingCheckOut | undefined,
  { _key, shown: now }: Pick<CheckOut, '_key' | 'shown'>,
  app: AppServices,
): Promise<Balances | undefined> {
  const isHidden = pending?.open.some(one => balancesText(one) !== balancesText(pending.owed));
  if (!pending || !isHidden) return now;
  const { owed, open } = pending;
  const [same] = open.filter(one => balancesText(one) === balancesText(now));
  const either = same ? [same] : open;
  const sums = either.map(one => formatInMainCurrency(addNewCharges(owed, one, now).total));
  const answer =
    new Set(sums).size > 1 ? await app.askUser('Toplam Bakiye', WHICH_TOTAL, sums, 'Warning') : sums[0];
  const one = either[sums.indexOf(answer ?? '')];
  if (one && open.length > 1) await pendingCheckOuts.save(_key, { ...pending, open: [one] });
  return one && addNewCharges(owed, one, now);
}

const MAYBE_NOT_BOOKED =
  'Başka yerden check-out yapılmış. Burada kapatılan bakiye kasaya işlenmemiş olabilir, kontrol edin:';

/**
 * Asks the server about the check-outs that this device has begun and not finished. If a guest has left at another desk
 * since, and a balance was closed here, shows how much money may be missing in the cash box, each time until the user
 * confirms. Then forgets the check-out. Shows nothing without an answer.
 */
export async function showUnbookedBalances(app: Pick<AppServices, 'askUser' | 'callServer'>): Promise<void> {
  for (const [_key, { owed, open, closes, isOut }] of Object.entries(await storedCheckOuts.readAll())) {
    const stay = resultOf<Reservation>(
      await app.callServer('ote_rezervasyonkarti_getir', { key: _key }, { silent: true }),
    );
    if (stay?.durum !== 'A') continue;
    const text = `${stay.rezno}: ${translate._(MAYBE_NOT_BOOKED)} ${formatInMainCurrency(toBigOrZero(owed.total).minus(open.at(-1)!.total).toFixed())}`;
    if (!closes || isOut || (await app.askUser('Check Out', text, ['Tamam'], 'Warning')))
      await storedCheckOuts.set(_key);
  }
}

/**
 * Closes the payer's balance on the server. After a refusal or a lost answer fetches the balance, and returns true if
 * it is closed all the same. Else returns the failed call.
 */
async function closeBalance(
  _key: unknown,
  odemeturu: 'E' | 'A',
  send: ServerCall,
): Promise<CallOutcome | true> {
  const closed = await send('ote_bakiye_kapat', { kart: { odemeturu, _key, tableWhere: [] } });
  if (closed.state === 'done') return true;
  const params = { tableWhere: [], _key, odemeturu };
  const rows = resultOf(await send<StayBalance[]>('ote_rezervasyonkarti_bakiye_ozet', { params }));
  const isClosed =
    Array.isArray(rows) && rows.every(row => toBigOrZero(row.alt_borc).eq(toBigOrZero(row.alt_alacak)));
  return isClosed || closed;
}

const DEVICE_FULL = 'Cihazda yer kalmadığı için tutarlar saklanamıyor. Check-out başlatılmadı.';
const BALANCES_STORED =
  'Kapatılan bakiyeler check-out yapılana kadar kasaya işlenmez; tutarlar bu cihazda duruyor.';

/** Returns the outcome with one more reason if it is a refusal. Others stay as they are. */
const withReason = (outcome: CallOutcome, text: string): CallOutcome =>
  outcome.state === 'refused' ? { ...outcome, reasons: [...outcome.reasons, translate._(text)] } : outcome;

/**
 * Stores the check-out on the device, closes both balances if `closes`, and sends the check-out with its movements.
 * Stops at the first failure, also if the device is full, and returns it for the form to show; balances that were
 * closed by then stay closed, and the device keeps them for the next try.
 */
export async function closeAndCheckOut(
  _key: unknown,
  { shown, ...agreed }: Omit<PendingCheckOut, 'at' | 'open'> & { shown: Balances },
  __hareketler: readonly CheckOutMovement[],
  send: ServerCall,
): Promise<CallOutcome> {
  const pending: PendingCheckOut = { ...agreed, at: Date.now(), open: [shown] };
  const refused: CallOutcome = {
    state: 'refused',
    reply: { code: 202 },
    reasons: [translate._(DEVICE_FULL)],
  };
  for (const kind of agreed.closes ? PAYERS : []) {
    const [open] = pending.open as [Balances];
    const left = withoutBalance(open, kind);
    if (!(await pendingCheckOuts.save(_key, { ...pending, open: [open, left] }))) return refused;
    const answer = await closeBalance(_key, kind, send);
    if (answer !== true) return withReason(answer, BALANCES_STORED);
    pending.open = [left];
  }
  if (!(await pendingCheckOuts.save(_key, { ...pending, isOut: true }))) return refused;
  const answer = await send('ote_cout_yap', { kart: { _key, __hareketler } });
  // Browsers can send a call twice: a refusal may mean that the first one was carried out.
  const canBeOut = answer.state === 'refused' ? systemMayResend : answer.state === 'done' || !answer.unsent;
  if (!canBeOut) await pendingCheckOuts.save(_key, pending);
  return agreed.closes ? withReason(answer, BALANCES_STORED) : answer;
}

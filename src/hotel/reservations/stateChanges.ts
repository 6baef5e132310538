import { formatDay, today } from '@/core/days';
import { isYes } from '@/core/flags';
import { fetchHotelDay } from '@/core/hotelDay';
import { formatInMainCurrency, toBigOrZero } from '@/core/numbers';
import { parameter } from '@/core/parameters';
import type { Reservation, ReservationRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import type { ListAction, ListContext, Params } from '@/framework/list/types';
import {
  type ConfirmationRule,
  collectConfirmationLines,
  confirmationTexts,
  large,
  warning,
} from '@/framework/question/confirmationRules';
import { confirmWithLines } from '@/framework/question/saveConfirmation';
import { fetchTotalOwed } from '@/framework/records/hotelStay';
import { fetchRoomWarning } from '@/hotel/board/fetchRooms';
import { askForText, askUser } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { shownKind, stateNames, stayLabel } from './reservationStates';

type State = Reservation['durum'];
/** A change of state that the user has chosen from the menu. */
interface StateChange {
  /** The state that the list shows, and the one that the reservation gets. */
  from: State;
  to: State;
  /** What the user reads afterwards, behind guest and room. */
  doneText: string;
}

/** How a reservation gets from one state into another. */
const STATE_CHANGES: [key: string, text: string, from: State, to: State, doneText: string][] = [
  ['rez_cinyap', 'Check-in Yap', 'R', 'K', 'giriş yapıldı'],
  ['rez_iptalet', 'İptale Gönder', 'R', 'İ', 'iptal edildi'],
  ['rez_noshow', 'No Show Uygula', 'R', 'N', 'gelmedi olarak işaretlendi'],
  ['rez_bekleyegonder', 'Beklemeye Gönder', 'R', 'B', 'beklemeye alındı'],
  ['konaklama_rezgerial', 'Rezervasyona Geri Al', 'K', 'R', 'rezervasyona geri alındı'],
  ['ayrilan_coutiptal', 'Check Out İptal Et', 'A', 'K', 'çıkış iptal edildi'],
  ['iptal_rezgerial', 'Rezervasyona Geri Al', 'İ', 'R', 'rezervasyona geri alındı'],
  ['bekle_rezaktar', 'Rezervasyona Aktar', 'B', 'R', 'rezervasyona aktarıldı'],
  ['bekle_iptalet', 'İptale Gönder', 'B', 'İ', 'iptal edildi'],
  ['noshow_rezgerial', 'Rezervasyona Geri Al', 'N', 'R', 'rezervasyona geri alındı'],
  ['noshow_iptalet', 'İptale Gönder', 'N', 'İ', 'iptal edildi'],
];

const CANCELLED = 'İ';
const NO_SHOW = 'N';
const STAYING = 'K';
/**
 * The reason for a cancellation that was typed last, by open list. It is offered again, because a group is often
 * cancelled together.
 */
const lastReasons = new WeakMap<object, string>();

/**
 * Returns the question before a change from one state to another: "Seçilen kayıtlar için Rezervasyon -> Konaklama
 * İşlemi yapılacaktır, Devam Edilsin mi?"
 */
export const stateChangeQuestion = (from: string, to: string): string =>
  `${translate._('Seçilen kayıtlar için ')}${translate._(stateNames[from]!)} -> ${translate._(
    `${stateNames[to]} İşlemi`,
  )}${translate._(' yapılacaktır, Devam Edilsin mi?')}`;

/** What the user reads if guest ("E") or agency ("A") owe money, and if they are owed money. */
const ACCOUNTS = [
  ['E', 'Kalan Bakiye', 'Misafirin alacağı'],
  ['A', 'Acente Bakiye', 'Acentenin alacağı'],
] as const;

/**
 * Fetches what guest and agency owe or are owed, without messages. Returns a text with a line for each balance that
 * isn't 0, in the main currency: "Kalan Bakiye: 120,00 TL". "" if there is none, or without an answer.
 */
export async function fetchOpenBalances({ _key }: Pick<ReservationRow, '_key'>): Promise<string> {
  const accounts = ACCOUNTS.map(async ([kind, debt, credit]) => {
    const owed = toBigOrZero(await fetchTotalOwed(_key, appServices.callServer, { silent: true }, kind));
    const name = owed.gt(0) ? debt : credit;
    return owed.eq(0) ? '' : `${translate._(name)}: ${formatInMainCurrency(owed.abs().toFixed())}`;
  });
  return (await Promise.all(accounts)).filter(Boolean).join('\n');
}

/**
 * What the question before a change of state says: whose stay it is, and for a check-in whether the room isn't clean or
 * another day was booked. For a cancellation or a guest who hasn't come, also the open balances.
 */
const confirmationRules: readonly ConfirmationRule<{ row: ReservationRow; to: State }>[] = [
  ({ row }) => large(stayLabel(row)),
  ({ row, to }) => to === STAYING && fetchRoomWarning({ _key: row._key_ote_oda, odano: row.odano }),
  // The stay begins on the booked day, even if the guest comes on another one.
  async ({ row, to }) => {
    const day = String(row.gelistarihi ?? '').slice(0, 10);
    if (to !== STAYING || !day) return undefined;
    const now =
      (await fetchHotelDay(appServices.callServer, undefined, { silent: true, ms: 6000 })) || today();
    return day !== now && warning(`${translate._('Geliş tarihi')}: ${formatDay(day)}`);
  },
  async ({ row, to }) =>
    (to === CANCELLED || to === NO_SHOW) &&
    (await fetchOpenBalances(row))
      .split('\n')
      .filter(Boolean)
      .map(text => warning(text)),
];

/**
 * Asks the user whether to change the state, with what the `confirmationRules` say. For a cancellation he types the
 * reason instead, which may be empty. Returns what is sent besides the state, {} or { iptalnedeni }; undefined if he
 * says no or leaves.
 */
async function askForStateChange(
  row: ReservationRow,
  list: ListContext,
  { from, to }: Pick<StateChange, 'from' | 'to'>,
): Promise<Params | undefined> {
  const lines = await waitWithProgress(
    stateNames[to]!,
    collectConfirmationLines(confirmationRules, { row, to }),
  );
  if (!lines) return undefined;
  const asked = stateChangeQuestion(from, to);
  if (to !== CANCELLED)
    return (await confirmWithLines(appServices, ['Aktarılacak!', asked, 'Evet', 'Hayır'], lines))
      ? {}
      : undefined;
  const text = [asked, ...confirmationTexts(lines)].join('\n');
  const title = 'İptal nedenini giriniz:';
  const iptalnedeni = await askForText({ title, text, value: lastReasons.get(list.screenParams) });
  if (iptalnedeni === undefined) return undefined;
  lastReasons.set(list.screenParams, iptalnedeni);
  return { iptalnedeni };
}

/**
 * After a check-in, fetches the stay. If a colleague has given it another room since the list was read, shows the new
 * one until the user confirms, because he hands out the key. Shows nothing without an answer.
 */
async function showChangedRoom(row: ReservationRow): Promise<void> {
  const args = { key: row._key };
  const stay = resultOf<Reservation>(
    await appServices.callServer('ote_rezervasyonkarti_getir', args, { silent: true }),
  );
  const odano = stay?._key_ote_oda?.odano;
  if (!odano || String(odano) === String(row.odano)) return;
  const text = `${stayLabel({ ...row, odano })}\n\n${translate._('Misafirin odası az önce değişti.')}`;
  await askUser({ type: 'Warning', title: 'Bu Arada Değişmiş', text, choices: ['Tamam'] });
}

/**
 * Asks the user, changes the state of a reservation on the server, shows the outcome and reads the list again. Then
 * shows the room after a check-in if a colleague has changed it and, if the company wants that, the note for the
 * check-in after any change from "reserved".
 */
async function changeState(
  row: ReservationRow,
  list: ListContext,
  { from, to, doneText }: StateChange,
): Promise<void> {
  const more = await askForStateChange(row, list, { from, to });
  if (!more) return;
  const kart = { _key: row._key, durum: to, ...more };
  const told = `${stayLabel(row)}: ${translate._(doneText)}`;
  const isDone = await list.sendRowChange(
    row,
    'ote_rezervasyonkarti_guncelle',
    { kart },
    { successText: told },
  );
  if (isDone && to === STAYING) await showChangedRoom(row);
  const asked = from === 'R' && isYes(parameter('ote.cin.cinnotuuyarisi'));
  if (asked && row.cinnotu && isDone)
    await askUser({
      type: 'Warning',
      title: 'Chek - IN Notu Var !',
      text: `${translate._('Check - IN Notu :')}${row.cinnotu}`,
    });
}

/**
 * Returns the menu entries that change the state of the listed reservations: from "reserved" to checked in, cancelled,
 * no show or waiting, and back. Each asks the user first. The check-out isn't among them, only taking it back. [] if
 * the list mixes several states.
 */
export const stateChangeActions = (list: ListContext): ListAction<ReservationRow>[] =>
  STATE_CHANGES.filter(([, , from]) => from === shownKind(list).state).map(
    ([key, text, from, to, doneText]) => ({
      key,
      text,
      right: 'add',
      run: (row: ReservationRow) => changeState(row, list, { from, to, doneText }),
    }),
  );

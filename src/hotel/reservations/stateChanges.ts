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

/** What brings a reservation from one state into another. Checking out is a screen of its own. */
const STATE_CHANGES: [key: string, text: string, from: string, to: string, done: string][] = [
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
/** The reason typed last on each opened list: guests of one group are cancelled for the same one. */
const lastReasons = new WeakMap<object, string>();

/** "Seçilen kayıtlar için Rezervasyon -> Konaklama İşlemi yapılacaktır, Devam Edilsin mi?" */
export const stateChangeQuestion = (from: string, to: string): string =>
  `${translate._('Seçilen kayıtlar için ')}${translate._(stateNames[from]!)} -> ${translate._(
    `${stateNames[to]} İşlemi`,
  )}${translate._(' yapılacaktır, Devam Edilsin mi?')}`;

const ACCOUNTS = [
  ['E', 'Kalan Bakiye', 'Misafirin alacağı'],
  ['A', 'Acente Bakiye', 'Acentenin alacağı'],
] as const;

/**
 * Nobody looks at the accounts of a stay that isn't to be: what the guest or his agency has paid for it, or still owes, would
 * just stay there.
 */
export async function fetchOpenBalances({ _key }: Pick<ReservationRow, '_key'>): Promise<string> {
  const accounts = ACCOUNTS.map(async ([kind, debt, credit]) => {
    const owed = toBigOrZero(await fetchTotalOwed(_key, appServices.callServer, { silent: true }, kind));
    const name = owed.gt(0) ? debt : credit;
    return owed.eq(0) ? '' : `${translate._(name)}: ${formatInMainCurrency(owed.abs().toFixed())}`;
  });
  return (await Promise.all(accounts)).filter(Boolean).join('\n');
}

/** Whose stay it is, and what speaks against the move. */
const confirmationRules: readonly ConfirmationRule<{ row: ReservationRow; to: string }>[] = [
  ({ row }) => large(stayLabel(row)),
  ({ row, to }) => to === STAYING && fetchRoomWarning({ _key: row._key_ote_oda, odano: row.odano }),
  // The stay begins on the day that was booked, whenever its guest has come.
  async ({ row, to }) => {
    const day = String(row.gelistarihi ?? '').slice(0, 10);
    if (to !== STAYING || !day) return undefined;
    const now =
      (await fetchHotelDay(appServices.callServer, undefined, { silent: true, ms: 6000 })) || today();
    return day !== now && warning(`${translate._('Geliş tarihi')}: ${formatDay(day)}`);
  },
  async ({ row, to }) =>
    [CANCELLED, NO_SHOW].includes(to) &&
    (await fetchOpenBalances(row))
      .split('\n')
      .filter(Boolean)
      .map(text => warning(text)),
];

/** What the user agreed to; nothing when he didn't. */
async function askForStateChange(
  row: ReservationRow,
  list: ListContext,
  from: string,
  to: string,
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

/** A colleague may have moved the guest while the question stood: whoever hands out the key reads of which room. */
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

async function changeState(
  row: ReservationRow,
  list: ListContext,
  from: string,
  to: string,
  done: string,
): Promise<void> {
  const more = await askForStateChange(row, list, from, to);
  if (!more) return;
  const kart = { _key: row._key, durum: to, ...more };
  const told = `${stayLabel(row)}: ${translate._(done)}`;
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

/** Those that the state of the listed rows allows. */
export const stateChangeActions = (list: ListContext): ListAction<ReservationRow>[] =>
  STATE_CHANGES.filter(([, , from]) => from === shownKind(list).state).map(([key, text, from, to, done]) => ({
    key,
    text,
    right: 'add',
    run: (row: ReservationRow) => changeState(row, list, from, to, done),
  }));

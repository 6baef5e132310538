import { fetchHotelDay } from '@/core/hotelDay';
import { infoPanel } from '@/core/infoPanel';
import { keyText, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { parameter } from '@/core/parameters';
import type { ReservationRow, RoomRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { pushScreen } from '@/framework/list/openRecord';
import type { ListAction, ListContext, Params } from '@/framework/list/types';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { openedKind, stayLabel } from './reservationStates';

/** Guests who are expected, are here, or wait for a room. Others have no room to change. */
const STATES_WITH_ROOM = ['R', 'K', 'B'];
const CLEAN = 'T';

/**
 * Returns what the list of rooms is opened with, to pick another room for a stay. The list has rooms of the stay's own
 * type and, if the company allows that, of others after them. For a guest who is here it has only free rooms.
 */
export function roomListParams({ odatipi, durum }: Pick<ReservationRow, 'odatipi' | 'durum'>): Params {
  const isOpen = [1, 2].includes(Number(parameter('ote.rezkart.odatipikontrol')));
  const own = { field: 'odatipi', operator: '=', value: odatipi };
  const free = { field: 'bosdolu', operator: '=', value: 'B' };
  return {
    isLookup: true,
    parameters: { odatipi },
    listFilter: [...(isOpen ? [] : [own]), ...(durum === 'K' ? [free] : [])],
  };
}

async function confirmUncleanRoom(room: RoomRow): Promise<boolean> {
  if (room.odadurum === CLEAN) return true;
  const text = `${room.odano} numaralı oda Temiz değildir, yine de devam edecekmisiniz ?`;
  return (await askUser({ type: 'Warning', title: 'Uyarı', text, choices: ['Tamam', 'Vazgeç'] })) === 'Tamam';
}

/** Counts tries to move a guest and messages about them, to know which came first. */
let lastEvent = 0;
/** For each stay and room, when the user was told last that the guest has moved there. */
const reportedMoves = new Map<string, number>();

/**
 * Tells the user to pick a stay, in a list of the same kind as `list` (such as guests who are here), which it opens.
 */
async function pickStay(list: ListContext): Promise<ReservationRow | undefined> {
  infoPanel.updatePanel('Şimdi Seçim Yapınız !', 'Success');
  return navigation.openScreen<ReservationRow>('Ote1000', {
    screenName: 'Ote1000',
    title: openedKind(list).title,
    isLookup: true,
  });
}

/**
 * Lets the user pick a stay, if none is given, and a room, and sends the move at once; asks before only if the room
 * isn't clean. Shows the outcome and reads the list again. Then warns if the room has another type and the company
 * wants that, and for a guest who is here opens a form for the reason. Leaving a step before the sending changes
 * nothing.
 */
async function changeRoom(list: ListContext, givenStay?: ReservationRow): Promise<void> {
  const begun = ++lastEvent;
  const stay = givenStay ?? (await pickStay(list));
  if (!stay) return;
  if (!STATES_WITH_ROOM.includes(stay.durum))
    return infoPanel.updatePanel('Bu rezervasyonun odası değiştirilemez.', 'Warning');
  const living = stay.durum === 'K';
  const room = await navigation.openScreen<RoomRow>('Ote9000', {
    screenName: 'Ote9000',
    ...roomListParams(stay),
  });
  if (!room || !(await confirmUncleanRoom(room))) return;
  const programtarihi = (await fetchHotelDay(appServices.callServer)) || undefined;
  const kart = {
    _key: stay._key,
    _key_ote_oda_eski: stay._key_ote_oda,
    _key_ote_oda_tipi: room._key_ote_oda_tipi,
    _key_ote_oda_tipi_eski: stay._key_ote_oda_tipi,
    _key_ote_oda: room._key,
    rezno: stay.rezno,
    programtarihi,
  };
  const isInNewRoom = (now: Partial<ReservationRow> | null) => sameKey(now?._key_ote_oda, room._key);
  const told = `${stayLabel(stay)}: ${translate._('yeni oda')} ${room.odano}`;
  if (
    !(await list.sendRowChange(
      stay,
      'ote_rezervasyonkarti_guncelle_basit',
      { kart },
      { isDone: isInNewRoom, successText: told },
    ))
  )
    return;
  // When the first answer takes long the user may try twice, and both tries find the guest in the new room.
  const move = [stay._key, room._key].map(keyText).join('>');
  if ((reportedMoves.get(move) ?? 0) > begun) return;
  reportedMoves.set(move, ++lastEvent);
  const compares = Number(parameter('ote.rezkart.odatipikontrol')) === 2;
  if (compares && stay.odatipi !== room.odatipi) await showWarningDialog('Oda tipleri Farklı !');
  if (!living) return;
  const parameters = {
    misafirAdiSoyadi: { _key: stay._key, rezno: stay.rezno, misafiradisoyadi: stay.misafiradisoyadi },
    eskiOdaNo: { _key: stay._key_ote_oda, odano: stay.odano },
    yeniOdaNo: { _key: room._key, odano: room.odano },
  };
  pushScreen('Ote1601', { title: 'Oda Değişim Kartı', mod: 'New', parameters }, list);
}

const commonAction = { key: 'oda_degistir', text: 'Oda Değiştir', right: 'add' } as const;

/**
 * Returns the button in the bar that moves a guest who is picked next. [] if the list only picks rows, or has no guests
 * with rooms.
 */
export const roomChangeOfList = (list: ListContext): ListAction<void>[] =>
  list.screenParams.mode === 'list' && STATES_WITH_ROOM.includes(openedKind(list).state ?? '')
    ? [{ ...commonAction, icon: 'shuffle', run: () => changeRoom(list) }]
    : [];

/** Returns the menu entry that moves this guest to another room. [] if he has none. */
export const roomChangeOf = (row: ReservationRow): ListAction<ReservationRow>[] =>
  STATES_WITH_ROOM.includes(row.durum)
    ? [{ ...commonAction, run: (card, list) => changeRoom(list, card) }]
    : [];

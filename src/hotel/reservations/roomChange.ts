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

/** Guests who are expected or live here; nobody else has a room to change. */
const STATES_WITH_ROOM = ['R', 'K', 'B'];
const CLEAN = 'T';

/** Which rooms a guest may move to. Rooms of other types come behind those of his own, where the hotel gives them out at all. */
export function roomListParams({ odatipi, durum }: Pick<ReservationRow, 'odatipi' | 'durum'>): Params {
  const isOpen = [1, 2].includes(Number(parameter('ote.rezkart.odatipikontrol')));
  const own = { field: 'odatipi', operator: '=', value: odatipi };
  // Whoever is here tonight needs a room that is free tonight.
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

/** Puts tries to move a guest, and what the user was told of them, into one order. */
let lastEvent = 0;
/** When the user was told last that a guest was moved into a room. */
const reportedMoves = new Map<string, number>();

/**
 * Whether the user still has to be told. If he has tried twice because the first answer took long, both tries find the guest
 * in his new room.
 */
function isFirstReport(stay: ReservationRow, room: RoomRow, begun: number): boolean {
  const move = [stay._key, room._key].map(keyText).join('>');
  if ((reportedMoves.get(move) ?? 0) > begun) return false;
  reportedMoves.set(move, ++lastEvent);
  return true;
}

async function pickStay(list: ListContext): Promise<ReservationRow | undefined> {
  infoPanel.updatePanel('Şimdi Seçim Yapınız !', 'Success');
  return navigation.openScreen<ReservationRow>('Ote1000', {
    screenName: 'Ote1000',
    title: openedKind(list).title,
    isLookup: true,
  });
}

/** One road: who moves, into which room, and for a stay the record of it. Back at any step ends it unchanged. */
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
  const livesThere = (now: Partial<ReservationRow> | null) => sameKey(now?._key_ote_oda, room._key);
  const told = `${stayLabel(stay)}: ${translate._('yeni oda')} ${room.odano}`;
  if (
    !(await list.sendRowChange(
      stay,
      'ote_rezervasyonkarti_guncelle_basit',
      { kart },
      { isDone: livesThere, successText: told },
    ))
  )
    return;
  if (!isFirstReport(stay, room, begun)) return;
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

/** Beside the list, where the guest is still to be found. */
export const roomChangeOfList = (list: ListContext): ListAction<void>[] =>
  list.screenParams.mode === 'list' && STATES_WITH_ROOM.includes(openedKind(list).state ?? '')
    ? [{ ...commonAction, icon: 'shuffle', run: () => changeRoom(list) }]
    : [];

/** In the guest's own menu. */
export const roomChangeOf = (row: ReservationRow): ListAction<ReservationRow>[] =>
  STATES_WITH_ROOM.includes(row.durum)
    ? [{ ...commonAction, run: (card, list) => changeRoom(list, card) }]
    : [];

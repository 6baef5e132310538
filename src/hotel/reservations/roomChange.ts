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
import { openedAs, whose } from './states';

/** Guests who are expected or live here; nobody else has a room to change. */
const MOVABLE = ['R', 'K', 'B'];
const CLEAN = 'T';

/** Which rooms a guest may move to. Rooms of other types come behind those of his own, where the hotel gives them out at all. */
export function roomsFor({ odatipi, durum }: Pick<ReservationRow, 'odatipi' | 'durum'>): Params {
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

async function agreesTo(room: RoomRow): Promise<boolean> {
  if (room.odadurum === CLEAN) return true;
  const text = `${room.odano} numaralı oda Temiz değildir, yine de devam edecekmisiniz ?`;
  return (await askUser({ type: 'Warning', title: 'Uyarı', text, choices: ['Tamam', 'Vazgeç'] })) === 'Tamam';
}

/** Puts tries to move a guest, and what the user was told of them, into one order. */
let clock = 0;
/** When the user was told last that a guest was moved into a room. */
const reported = new Map<string, number>();

/**
 * Whether the user still has to be told. If he has tried twice because the first answer took long, both tries find the guest
 * in his new room.
 */
function isNews(card: ReservationRow, room: RoomRow, begun: number): boolean {
  const move = [card._key, room._key].map(keyText).join('>');
  if ((reported.get(move) ?? 0) > begun) return false;
  reported.set(move, ++clock);
  return true;
}

async function chooseGuest(list: ListContext): Promise<ReservationRow | undefined> {
  infoPanel.updatePanel('Şimdi Seçim Yapınız !', 'Success');
  return navigation.openScreen<ReservationRow>('Ote1000', {
    screenName: 'Ote1000',
    title: openedAs(list).title,
    isLookup: true,
  });
}

/** One road: who moves, into which room, and for a stay the record of it. Back at any step ends it unchanged. */
async function changeRoom(list: ListContext, guest?: ReservationRow): Promise<void> {
  const begun = ++clock;
  const card = guest ?? (await chooseGuest(list));
  if (!card) return;
  if (!MOVABLE.includes(card.durum))
    return infoPanel.updatePanel('Bu rezervasyonun odası değiştirilemez.', 'Warning');
  const living = card.durum === 'K';
  const room = await navigation.openScreen<RoomRow>('Ote9000', { screenName: 'Ote9000', ...roomsFor(card) });
  if (!room || !(await agreesTo(room))) return;
  const programtarihi = (await fetchHotelDay(appServices.callServer)) || undefined;
  const kart = {
    _key: card._key,
    _key_ote_oda_eski: card._key_ote_oda,
    _key_ote_oda_tipi: room._key_ote_oda_tipi,
    _key_ote_oda_tipi_eski: card._key_ote_oda_tipi,
    _key_ote_oda: room._key,
    rezno: card.rezno,
    programtarihi,
  };
  const livesThere = (now: Partial<ReservationRow> | null) => sameKey(now?._key_ote_oda, room._key);
  const told = `${whose(card)}: ${translate._('yeni oda')} ${room.odano}`;
  if (
    !(await list.sendRowChange(
      card,
      'ote_rezervasyonkarti_guncelle_basit',
      { kart },
      { isDone: livesThere, successText: told },
    ))
  )
    return;
  if (!isNews(card, room, begun)) return;
  const compares = Number(parameter('ote.rezkart.odatipikontrol')) === 2;
  if (compares && card.odatipi !== room.odatipi) await showWarningDialog('Oda tipleri Farklı !');
  if (!living) return;
  const parameters = {
    misafirAdiSoyadi: { _key: card._key, rezno: card.rezno, misafiradisoyadi: card.misafiradisoyadi },
    eskiOdaNo: { _key: card._key_ote_oda, odano: card.odano },
    yeniOdaNo: { _key: room._key, odano: room.odano },
  };
  pushScreen('Ote1601', { title: 'Oda Değişim Kartı', mod: 'New', parameters }, list);
}

const entry = { key: 'oda_degistir', text: 'Oda Değiştir', right: 'add' } as const;

/** Beside the list, where the guest is still to be found. */
export const roomChange = (list: ListContext): ListAction<void>[] =>
  list.screenParams.mode === 'list' && MOVABLE.includes(openedAs(list).state ?? '')
    ? [{ ...entry, icon: 'shuffle', run: () => changeRoom(list) }]
    : [];

/** In the guest's own menu. */
export const roomChangeOf = (row: ReservationRow): ListAction<ReservationRow>[] =>
  MOVABLE.includes(row.durum) ? [{ ...entry, run: (card, list) => changeRoom(list, card) }] : [];

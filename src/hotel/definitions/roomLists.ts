import type { HotelCode, RoomRow, RoomType } from '@/core/records/hotel';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { type Choice, NO_RESTRICTION } from '@/framework/list/types';
import { hotelRowDesign, viewRights } from '@/hotel/hotelRowDesign';

const ROOM_STATES: Choice[] = [
  ['T', 'Temiz'],
  ['K', 'Kirli'],
  ['M', 'Kontrole Hazır'],
  ['A', 'Arızalı'],
  ['R', 'Rahatsız Etmeyin'],
];

/** Rooms with their state, to be picked. Rooms of the type that the opening screen names come first. */
export const RoomList = defineList<RoomRow>({
  code: 'Ote9000',
  title: 'Oda Listesi',
  method: 'ote_oda_listele',
  rights: viewRights('ote9000'),
  searchFields: ['odano'],
  exactMatch: (text, { screenParams: { parameters } }) =>
    !text && parameters?.odatipi ? ['odatipi', '=', parameters.odatipi] : undefined,
  options: [
    {
      key: 'bosdolu',
      title: 'Boş/Oda',
      choices: [
        [NO_RESTRICTION, '...'],
        ['B', 'Boş Odalar'],
        ['L', 'Blokeli Odalar'],
        ['D', 'Dolu Odalar'],
      ],
    },
    {
      key: 'odadurum',
      title: 'Oda Durumu',
      choices: [[NO_RESTRICTION, '...'], ...ROOM_STATES],
    },
    {
      key: 'durum',
      title: 'Oda Aktifliği',
      choices: [
        ['A', 'Aktif'],
        ['P', 'Kullanım Dışı'],
        [NO_RESTRICTION, 'Tümü'],
      ],
      initialValue: 'A',
    },
  ],
  row: {
    nameField: 'odano',
    design: hotelRowDesign(
      ['odano', 'odatipi', 'odadurum'],
      ['odamanzara', 'otelblok', 'yataktipi'],
      ['misafiradisoyadi', 'kontratdovizadi'],
    ),
    valueTexts: { odadurum: Object.fromEntries(ROOM_STATES) },
  },
  tapAction: null,
  rowMenu: [designAction],
});

/** Types of rooms, such as family rooms. */
export const RoomTypeList = defineList<RoomType>({
  code: 'Ote9040',
  title: 'Oda Tipleri Listesi',
  method: 'ote_oda_tipi_listele',
  rights: viewRights('ote9040'),
  searchFields: ['tipkodu'],
  options: [statusOption('Aktif-Pasif')],
  row: { nameField: 'tipkodu', design: hotelRowDesign(['tipkodu'], ['aciklama']) },
  tapAction: null,
  rowMenu: [designAction],
});

/**
 * Returns the definition of a list of codes that say where a room is, such as its building. Its rows can only be looked
 * at and picked. Who may see the guests may see it.
 */
const definePlaceList = (code: string, title: string, method: string) =>
  defineList<HotelCode>({
    code,
    title,
    method,
    rights: viewRights('ote1100'),
    searchFields: ['adi'],
    row: { nameField: 'kodu', design: hotelRowDesign(['kodu'], ['aciklama']) },
    tapAction: null,
    rowMenu: [designAction],
  });

/** Parts of the building, such as the upper floors. */
export const RoomLocationList = definePlaceList('Ote9020', 'Oda Konumları', 'ote_oda_konum_listele');
/** Views from rooms, such as the sea. */
export const RoomViewList = definePlaceList('Ote9030', 'Oda Manzaraları', 'ote_oda_manzara_listele');
/** Buildings of the hotel. */
export const BuildingList = definePlaceList('Ote9050', 'Oda Blokları', 'ote_otel_blok_listele');

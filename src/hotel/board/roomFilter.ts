import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { roomStates } from './roomStates';

/** What the board is restricted to: one value for each field of a room, in the order of choosing. */
export type RoomFilter = readonly (readonly [field: string, value: string])[];

/** A field chosen again moves to the end; an empty value lets it go. */
export const withFilterValue = (filter: RoomFilter, field: string, value: string): RoomFilter => [
  ...filter.filter(([name]) => name !== field),
  ...(value ? [[field, value] as const] : []),
];

export const filterValue = (filter: RoomFilter, field: string): string =>
  filter.find(([name]) => name === field)?.[1] ?? '';

const floors = Array.from({ length: 33 }, (_, at) => String(at - 2));
export const optionsOfTexts = (values: readonly string[]) => values.map(value => [value, value] as const);

interface FilterField {
  field: keyof HousekeepingRoomRow | 'sorumlupersonel';
  /** Shown while nothing is chosen. */
  emptyText: string;
  /** Method that lists the records, and the column that names them. */
  source?: [method: string, name: string];
  choices?: readonly (readonly [value: string, text: string])[];
}

export const filterFields: readonly FilterField[] = [
  { field: 'sorumlupersonel', emptyText: 'Personel Seçiniz', source: ['ote_personel_listele', 'adisoyadi'] },
  { field: 'odatipi', emptyText: 'Oda Tipi Seçiniz', source: ['ote_oda_tipi_listele', 'aciklama'] },
  { field: 'kat', emptyText: 'Kat Seçiniz', choices: optionsOfTexts(floors) },
  { field: 'odakonum', emptyText: 'Konum Seçiniz', source: ['ote_oda_konum_listele', 'aciklama'] },
  { field: 'otelblok', emptyText: 'Blok Seçiniz', source: ['ote_otel_blok_listele', 'aciklama'] },
  { field: 'odamanzara', emptyText: 'Manzara Seçiniz', source: ['ote_oda_manzara_listele', 'aciklama'] },
  { field: 'yataktipi', emptyText: 'Yatak Tipi Seçiniz', source: ['ote_yatak_tipi_listele', 'aciklama'] },
  {
    field: 'odadurum',
    emptyText: 'HK Durum Seçiniz',
    choices: Object.entries(roomStates).map(([code, { word }]) => [code, word] as const),
  },
  {
    field: 'bosdolu',
    emptyText: 'Durum Seçiniz',
    choices: [
      ['D', 'Dolu'],
      ['B', 'Boş'],
      ['L', 'Blokeli'],
    ],
  },
];

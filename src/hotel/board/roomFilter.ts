import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { roomStates } from './roomStates';

/** By which values the rooms are filtered: at most one for each field, the one that was chosen last at the end. */
export type RoomFilter = readonly (readonly [field: string, value: string])[];

/** Returns the filter with this value for a field, in place of its present one. "" removes the field. */
export const withFilterValue = (filter: RoomFilter, field: string, value: string): RoomFilter => [
  ...filter.filter(([name]) => name !== field),
  ...(value ? [[field, value] as const] : []),
];

/** Returns the value that a field is filtered by, "" if it isn't. */
export const filterValue = (filter: RoomFilter, field: string): string =>
  filter.find(([name]) => name === field)?.[1] ?? '';

const floors = Array.from({ length: 33 }, (_, at) => String(at - 2));
/** Returns choices whose values are shown as they are. */
export const optionsOfTexts = (values: readonly string[]) => values.map(value => [value, value] as const);

interface FilterField {
  field: keyof HousekeepingRoomRow | 'sorumlupersonel';
  /** Shown while nothing is chosen. */
  emptyText: string;
  /** The method that lists the choices, and the column with their texts. */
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
    choices: Object.entries(roomStates).map(([code, { text }]) => [code, text] as const),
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

import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { roomStates } from './states';

/** What the board is restricted to: one value for each field of a room, in the order of choosing. */
export type Selection = readonly (readonly [field: string, value: string])[];

/** A field chosen again moves to the end; an empty value lets it go. */
export const restrict = (selection: Selection, field: string, value: string): Selection => [
  ...selection.filter(([name]) => name !== field),
  ...(value ? [[field, value] as const] : []),
];

export const valueIn = (selection: Selection, field: string): string =>
  selection.find(([name]) => name === field)?.[1] ?? '';

const floors = Array.from({ length: 33 }, (_, at) => String(at - 2));
export const plain = (values: readonly string[]) => values.map(value => [value, value] as const);

interface Picker {
  field: keyof HousekeepingRoomRow | 'sorumlupersonel';
  /** Shown while nothing is chosen. */
  none: string;
  /** Method that lists the records, and the column that names them. */
  from?: [method: string, name: string];
  choices?: readonly (readonly [value: string, text: string])[];
}

export const pickers: readonly Picker[] = [
  { field: 'sorumlupersonel', none: 'Personel Seçiniz', from: ['ote_personel_listele', 'adisoyadi'] },
  { field: 'odatipi', none: 'Oda Tipi Seçiniz', from: ['ote_oda_tipi_listele', 'aciklama'] },
  { field: 'kat', none: 'Kat Seçiniz', choices: plain(floors) },
  { field: 'odakonum', none: 'Konum Seçiniz', from: ['ote_oda_konum_listele', 'aciklama'] },
  { field: 'otelblok', none: 'Blok Seçiniz', from: ['ote_otel_blok_listele', 'aciklama'] },
  { field: 'odamanzara', none: 'Manzara Seçiniz', from: ['ote_oda_manzara_listele', 'aciklama'] },
  { field: 'yataktipi', none: 'Yatak Tipi Seçiniz', from: ['ote_yatak_tipi_listele', 'aciklama'] },
  {
    field: 'odadurum',
    none: 'HK Durum Seçiniz',
    choices: Object.entries(roomStates).map(([code, { word }]) => [code, word] as const),
  },
  {
    field: 'bosdolu',
    none: 'Durum Seçiniz',
    choices: [
      ['D', 'Dolu'],
      ['B', 'Boş'],
      ['L', 'Blokeli'],
    ],
  },
];

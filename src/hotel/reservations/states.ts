import type { ReservationRow } from '@/core/records/hotel';
import type { Condition, ListContext } from '@/framework/list/types';
import { pickOption } from '@/ui/dialogs/dialogs';

/** What state a reservation is in, by its `durum`. */
export const stateNames: Record<string, string> = {
  R: 'Rezervasyon',
  K: 'Konaklama',
  A: 'Ayrılanlar',
  İ: 'İptal',
  B: 'Bekleme',
  N: 'No Show',
};

interface Kind {
  title: string;
  text?: string;
  only: Condition;
  /** The state of all its rows; none where it mixes several: nothing can be done to them there. */
  state?: string;
}

const one = (title: string, state: string): Kind => ({ title, state, only: ['durum', '=', state] });

export const kinds: readonly Kind[] = [
  one('Bekleme Listesi', 'B'),
  one('Rezervasyon Listesi', 'R'),
  one('Konaklama Listesi', 'K'),
  one('Ayrılan Listesi', 'A'),
  one('İptal Listesi', 'İ'),
  one('No Show Listesi', 'N'),
  { title: 'Kon + Ayrıldı Listesi', only: ['durum', 'IN', 'K,A'] },
  { title: 'Rez + Kon + Ayrıldı Listesi', only: ['durum', 'IN', 'R,K,A'] },
  {
    title: 'Ayrıldı + Tüm Seneler Listesi',
    text: 'Ayrıldı (Tüm Seneler)',
    only: ['durum', '=', 'GSAY', { _donembagimsiz: true }],
  },
];
const STAYS = kinds[2]!;

const named = (title: unknown): Kind => kinds.find(kind => kind.title === title) ?? STAYS;
/** The kind that the list was opened as, by its title. */
export const openedAs = (list: ListContext): Kind => named(list.screenParams.props.title);
/** The kind that it shows now. */
export const shownKind = (list: ListContext): Kind =>
  list.optionValues.gosterim ? named(list.optionValues.gosterim) : openedAs(list);

/** The states in which a new reservation can begin. */
export const beginnings: [state: string, text: string, icon: string][] = [
  ['B', 'Beklemede', 'hand-right-outline'],
  ['R', 'Rezervasyon', 'calendar-outline'],
  ['K', 'Konaklama', 'bed-outline'],
  ['N', 'No Show', 'book-outline'],
];

export const askBeginning = (title: string): Promise<string | undefined> =>
  pickOption({ title, options: beginnings.map(([state, text]) => [state, text] as const) });

/** Who it is about, for questions that can't be taken back: several guests wait at the desk. */
export const whose = ({
  rezno,
  misafirsoyadiadi,
  misafiradisoyadi,
  odano,
}: Partial<Pick<ReservationRow, 'rezno' | 'misafirsoyadiadi' | 'misafiradisoyadi' | 'odano'>>): string =>
  [rezno, misafirsoyadiadi || misafiradisoyadi, odano && `Oda ${odano}`].filter(Boolean).join(' · ');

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

interface ListKind {
  title: string;
  optionText?: string;
  condition: Condition;
  /** The state of all its rows; none where it mixes several: nothing can be done to them there. */
  state?: string;
}

const kindOfState = (title: string, state: string): ListKind => ({
  title,
  state,
  condition: ['durum', '=', state],
});

export const listKinds: readonly ListKind[] = [
  kindOfState('Bekleme Listesi', 'B'),
  kindOfState('Rezervasyon Listesi', 'R'),
  kindOfState('Konaklama Listesi', 'K'),
  kindOfState('Ayrılan Listesi', 'A'),
  kindOfState('İptal Listesi', 'İ'),
  kindOfState('No Show Listesi', 'N'),
  { title: 'Kon + Ayrıldı Listesi', condition: ['durum', 'IN', 'K,A'] },
  { title: 'Rez + Kon + Ayrıldı Listesi', condition: ['durum', 'IN', 'R,K,A'] },
  {
    title: 'Ayrıldı + Tüm Seneler Listesi',
    optionText: 'Ayrıldı (Tüm Seneler)',
    condition: ['durum', '=', 'GSAY', { _donembagimsiz: true }],
  },
];
const CURRENT_STAYS = listKinds[2]!;

const findListKind = (title: unknown): ListKind =>
  listKinds.find(kind => kind.title === title) ?? CURRENT_STAYS;
/** The kind that the list was opened as, by its title. */
export const openedKind = (list: ListContext): ListKind => findListKind(list.screenParams.props.title);
/** The kind that it shows now. */
export const shownKind = (list: ListContext): ListKind =>
  list.optionValues.gosterim ? findListKind(list.optionValues.gosterim) : openedKind(list);

/** The states in which a new reservation can begin. */
export const initialStates: [state: string, text: string, icon: string][] = [
  ['B', 'Beklemede', 'hand-right-outline'],
  ['R', 'Rezervasyon', 'calendar-outline'],
  ['K', 'Konaklama', 'bed-outline'],
  ['N', 'No Show', 'book-outline'],
];

export const askForInitialState = (title: string): Promise<string | undefined> =>
  pickOption({ title, options: initialStates.map(([state, text]) => [state, text] as const) });

/** Who it is about, for questions that can't be taken back: several guests wait at the desk. */
export const stayLabel = ({
  rezno,
  misafirsoyadiadi,
  misafiradisoyadi,
  odano,
}: Partial<Pick<ReservationRow, 'rezno' | 'misafirsoyadiadi' | 'misafiradisoyadi' | 'odano'>>): string =>
  [rezno, misafirsoyadiadi || misafiradisoyadi, odano && `Oda ${odano}`].filter(Boolean).join(' · ');

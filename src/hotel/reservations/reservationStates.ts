import type { ReservationRow } from '@/core/records/hotel';
import type { Condition, ListContext } from '@/framework/list/types';
import { pickOption } from '@/ui/dialogs/dialogs';
import type { IconName } from '@/utils/images/icons';

/** Names of the states of a reservation, by its `durum`. */
export const stateNames: Record<string, string> = {
  R: 'Rezervasyon',
  K: 'Konaklama',
  A: 'Ayrılanlar',
  İ: 'İptal',
  B: 'Bekleme',
  N: 'No Show',
};

/** What the list of reservations can show. */
interface ListKind {
  title: string;
  /** The text of the choice, if it isn't the title. */
  optionText?: string;
  /** Which reservations it has. */
  condition: Condition;
  /** The state of all its rows. Missing where several states are mixed: then the menu can't change them. */
  state?: string;
}

/** Returns the kind of list that has only reservations in this state. */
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

/** Returns the kind with this title; that of the present stays if there is none. */
const findListKind = (title: unknown): ListKind =>
  listKinds.find(kind => kind.title === title) ?? CURRENT_STAYS;
/** Returns the kind that the list was opened as, which its title tells. */
export const openedKind = (list: ListContext): ListKind => findListKind(list.screenParams.props.title);
/** Returns the kind that the list shows now: the one that the user has chosen, or else the one it was opened as. */
export const shownKind = (list: ListContext): ListKind =>
  list.optionValues.gosterim ? findListKind(list.optionValues.gosterim) : openedKind(list);

/** The states in which a new reservation can begin, with text and icon. */
export const initialStates: [state: string, text: string, icon: IconName][] = [
  ['B', 'Beklemede', 'hand-right'],
  ['R', 'Rezervasyon', 'calendar'],
  ['K', 'Konaklama', 'bed'],
  ['N', 'No Show', 'book'],
];

/** Asks the user in which state a reservation begins, and returns its code. */
export const askForInitialState = (title: string): Promise<string | undefined> =>
  pickOption({ title, options: initialStates.map(([state, text]) => [state, text] as const) });

/**
 * Returns a text that names a stay, for questions and messages: "10001 · Yılmaz Ayşe · Oda 101". Leaves out what isn't
 * given.
 */
export const stayLabel = ({
  rezno,
  misafirsoyadiadi,
  misafiradisoyadi,
  odano,
}: Partial<Pick<ReservationRow, 'rezno' | 'misafirsoyadiadi' | 'misafiradisoyadi' | 'odano'>>): string =>
  [rezno, misafirsoyadiadi || misafiradisoyadi, odano && `Oda ${odano}`].filter(Boolean).join(' · ');

import { addDays, today } from '@/core/days';
import type { ReservationRow } from '@/core/records/hotel';
import { appServices } from '@/framework/appServices';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  filesAction,
  newRecordAction,
  recordForm,
  removeAction,
  screenAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { Choice, ListAction, ListContext } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { showUnbookedBalances } from '@/hotel/checkOut/pendingCheckOuts';
import { parseTypedDay } from '@/ui/fields/daysAndTimes';
import { reports } from './reports';
import { askForInitialState, initialStates, listKinds, openedKind, shownKind } from './reservationStates';
import { roomChangeOf, roomChangeOfList } from './roomChange';
import { fetchOpenBalances, stateChangeActions } from './stateChanges';
import { stayActionsOf } from './stayActions';

/**
 * Returns title and text of all kinds of lists, such as expected guests or guests who are here. The kind that was
 * opened stands first, and the usual first one in its place.
 */
function listKindChoices(list: ListContext): Choice[] {
  const choices = listKinds.map(({ title, optionText = title }): Choice => [title, optionText]);
  const openedIndex = listKinds.indexOf(openedKind(list));
  [choices[0], choices[openedIndex]] = [choices[openedIndex]!, choices[0]!];
  return choices;
}

/** Copies a reservation after asking in which state the copy begins. */
const copyInChosenState: ListAction<ReservationRow> = {
  ...copyAction,
  async run(row, list) {
    const selectedMenuItem = await askForInitialState('Kopyala');
    if (selectedMenuItem) list.openRecord('copy', row, { selectedMenuItem });
  },
};

const checkOutAction = screenAction<ReservationRow>(
  'Ote1000Cout',
  'Check Out Yap',
  row => ({ mod: 'Modify', data: row }),
  {
    key: 'konaklama_cout',
    right: 'ote.ote1000.02',
  },
);

const folioAction = screenAction<ReservationRow>(
  'Ote1010',
  'Folyo Hareketleri',
  ({ _key, rezno }) => ({ parameters: { dataScreen: { _key, rezno } } }),
  { key: 'folyohareketler', right: 'ote.ote1200.00' },
);

/** Shown to users who may not change guests. Finding lost property needs the same right. */
const NO_GUESTS = 'Misafirleri değiştirme yetkiniz yok: Kayıp Bulundu Listesi (ote.ote3100.00)';

/**
 * Reservations and stays: who is expected, who is here, and who has left. The user chooses the states that it shows.
 */
export const ReservationList = defineList<ReservationRow>({
  code: 'Ote1000',
  title: (list: ListContext) => shownKind(list).title,
  method: 'ote_rezervasyonkarti_listele',
  rights: standardRights('ote.ote1000'),
  async load() {
    void showUnbookedBalances(appServices);
  },
  options: [
    {
      key: 'gosterim',
      title: 'Gösterim',
      choices: listKindChoices,
      initialValue: (list: ListContext) => openedKind(list).title,
      requestPart: (_, list) => ({ filters: [shownKind(list).condition] }),
    },
  ],
  searchFields: ['misafiradsoyadlari', 'rezno', 'reztarihi'],
  // A typed day finds arrivals or, in lists of those who are here or have left, departures.
  interpretText(text, list) {
    const day = /\D/.test(text) && parseTypedDay(text, today());
    if (!day) return undefined;
    const [, , states] = shownKind(list).condition;
    const field = /[BRİN]/.test(String(states)) ? 'gelistarihi' : 'ayrilistarihi';
    return [
      [field, '>=', day],
      [field, '<', addDays(day, 1)],
    ];
  },
  // At a reception a short number mostly is that of a room.
  exactMatch: text => (/^\d{1,5}$/.test(text) ? ['odano', '=', text] : undefined),
  row: {
    nameField: 'rezno',
    valueTexts: { konaklamatipi: { N: 'Normal' } },
    design: rowDesign(
      [
        'rezno+"-"+voucherno #FF6D00 14 left 2',
        'konaklamatipi #FF6D00 14 center 1',
        'odano+"-"+odaturu #00994C 14 bold right 2',
      ],
      ['misafirsoyadiadi black 14 left 3', 'uyrukadikisa black 12 right 1'],
      [
        'gelistarihi+"/"+ayrilistarihi #1E8CCC 14 left 3',
        '"("+geceleme+")" sayi black 14 center 1',
        'kisicocukbebek black 14 bold right 2',
      ],
    ),
  },
  record: row =>
    recordForm('Ote1001', row ? 'Rezervasyon Bilgileri' : 'Rezervasyon Kartı', {
      parameters: (_, list) => ({
        selectedMenuItem: row?.durum,
        pageName: shownKind(list).title,
      }),
      changeApprovedRight: 'ote.ote3100.00',
      locks: [(_, may) => !may.canChangeApproved && [NO_GUESTS, 'lines']],
    }),
  rowMenu: (row, list) => [
    removeAction,
    copyInChosenState,
    viewAction,
    ...(shownKind(list).state === 'K' ? [checkOutAction] : []),
    ...roomChangeOf(row),
    ...stateChangeActions(list),
    ...stayActionsOf(list),
    folioAction,
    filesAction('ote1000'),
    { ...designAction, text: 'Liste Tasarımcısı' },
  ],
  reports,
  addMenu: initialStates.map(([selectedMenuItem, text, icon]) =>
    newRecordAction(selectedMenuItem, text, { selectedMenuItem }, { icon }),
  ),
  toolbar: (_, list) => roomChangeOfList(list),
  remove: {
    method: 'ote_rezervasyonkarti_sil',
    entityName: 'Rezervasyon',
    describeContents: fetchOpenBalances,
  },
});

import {
  accountReferenceOf,
  accountReportActions,
  movementsAction,
  statusAction,
  yesUnlessParameterSaysNo,
} from '@/accounts/accountActions';
import type { AccountRow } from '@/core/records/accounts';
import {
  branchOption,
  statusOption as state,
  upperOperationsOption,
  yesNoChoices,
  yesNoOption,
} from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  defaultMenu,
  filesAction,
  newRecordAction,
  photosAction,
  recordForm,
  screenAction,
  standardRights,
} from '@/framework/list/standardActions';
import type { ListContext, ListOption } from '@/framework/list/types';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Returns whether an account is picked for something that prospects can have, too: an offer, order, task or meeting
 * note.
 */
const offersProspects = ({ screenParams }: ListContext): boolean => {
  const openedFor = screenParams.props.optional_parameters;
  return ['SIP', 'TEK'].includes(openedFor?.sifType) || [true, 1, '1'].includes(openedFor);
};

/** Option: whether the list shows prospects beside the customers. Only where a prospect can be picked. */
const prospectsOption: ListOption = {
  key: 'potansiyel',
  title: 'Potansiyelleri Göster',
  choices: (list: ListContext) => (offersProspects(list) ? yesNoChoices('E', 'H') : []),
  initialValue: (list: ListContext) => (offersProspects(list) ? 'E' : 'H'),
  requestPart: shown => (shown === 'H' ? { filters: [['potansiyel', '=', 'H']] } : {}),
};

/**
 * Option: whether balances include dispatch notes that aren't invoiced. Yes at first, unless the company's parameter
 * says no.
 */
export const dispatchNotesOption = yesNoOption(
  'irsaliyeleriDahilEt',
  'Faturalanmamış irsaliyeleri dahil et',
  yesUnlessParameterSaysNo('scf.cariliste.irsaliyeleridahilet'),
);

const meetingNotesAction = screenAction<AccountRow>(
  'Gts2000',
  'Görüşme Notları',
  row => ({
    filterScreenParameter: [{ field: '_key_scf_carikart', operator: '=', value: row._key }],
    newParameters: { carikartkodu: accountReferenceOf(row) },
  }),
  { key: 'gorusmenotlari', right: 'gts.gts2000.00' },
);
export const addressesAction = screenAction<AccountRow>(
  'Scf1100Adresler',
  'Haritada Göster',
  row => ({ cariKey: row._key }),
  {
    key: 'haritadagoster',
  },
);

/** Red for accounts that owe the company money, green for those to which the company owes some. */
const ROW_COLORS: Record<string, string> = { '(B)': '#FFE4E4', '(A)': '#E8FDE9' };

/** All customers and suppliers with their balances. A tap shows the account's movements. */
export const AccountList = defineList<AccountRow>({
  code: 'Scf1100',
  title: 'Cari Kart Listesi',
  method: 'scf_carikart_listele',
  rights: standardRights('scf.scf1100'),
  searchFields: ['carikartkodu', 'unvan', 'kisaaciklama', 'tckimlikno', 'verginumarasi'],
  options: [
    branchOption('_key_sis_sube', { includesNone: true }),
    dispatchNotesOption,
    state('Aktif Carileri Getir'),
    prospectsOption,
    upperOperationsOption,
  ],
  row: {
    nameField: 'carikartkodu',
    photoKind: 'scf_carikart',
    backgroundColor: row => ROW_COLORS[row.ba],
    design: rowDesign(
      [
        'carikartkodu black 14 bold left 2',
        'ilgili black 14 left 1',
        'bakiye+ba #1E8CCC 14 bold right 2 yerelpara',
      ],
      ['unvan #FF6D00 14 bold left 5'],
      ['yok', 'yok', 'ilce+" "+sehir black 14 right 2'],
    ),
  },
  record: recordForm('Scf1101', 'Cari Kart Bilgileri'),
  tapAction: movementsAction,
  addMenu: [
    newRecordAction('kurulus', 'Kuruluş', { cari_tipi: 'KRLS' }, { icon: 'business' }),
    newRecordAction('sahis', 'Şahıs', { cari_tipi: 'SHS' }, { icon: 'person' }),
  ],
  rowMenu: (_row, list) =>
    defaultMenu(
      movementsAction,
      ...(list.hasRight(ACCOUNT_AMOUNTS_RIGHT) ? [statusAction] : []),
      meetingNotesAction,
      addressesAction,
      photosAction('scf_carikart', 'Cari Resimleri'),
      filesAction('scf1100'),
    ),
  reports: accountReportActions,
  remove: { method: 'scf_carikart_sil', entityName: 'Cari Hesap' },
});

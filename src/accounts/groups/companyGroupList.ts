import { VIEW_MOVEMENTS_RIGHT } from '@/accounts/accountActions';
import type { CompanyGroupRow } from '@/core/records/accounts';
import { statusOption, yesNoOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  recordForm,
  removeAction,
  reportAction,
  screenAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Returns what the list of movements is opened with to show those of all accounts in a group. */
const groupMovementProps = ({ _key }: CompanyGroupRow) => ({
  parameters: { scf1700: { __from: 'scf1700', _key_scf_cari_grupsirket: _key } },
});
const groupMovementsAction = screenAction('Scf1110', 'Cari Hesap Hareketleri', groupMovementProps, {
  right: VIEW_MOVEMENTS_RIGHT,
});

const groupAccountsAction = screenAction<CompanyGroupRow>(
  'Scf1100',
  'Bağlı Alt Cariler',
  ({ grupsirketkodu }) => ({
    screenName: 'Scf1100selectable',
    title: 'Cari Kart Listesi',
    filterScreenParameter: [{ field: 'grupsirketkodu', operator: '=', value: grupsirketkodu }],
  }),
  { key: 'baglialtcariler' },
);

/** Groups of companies with the balance of all their accounts. A tap shows the movements. */
export const CompanyGroupList = defineList<CompanyGroupRow>({
  code: 'Scf1700',
  title: 'Cari Grup Şirket Listesi',
  method: 'scf_cari_grupsirket_listele',
  rights: standardRights('scf.scf1700'),
  baseRequest: { params: { bakiyeleriHesapla: 'True' } },
  searchFields: ['grupsirketadi', 'grupsirketaciklama'],
  options: [
    yesNoOption('irsaliyeleriDahilEt', 'İrsaliyeleri dahil et', 'True'),
    yesNoOption('teminatlarigoster', 'Teminatları göster', 'False'),
    statusOption('Aktif-Pasif'),
  ],
  row: {
    nameField: 'grupsirketadi',
    design: rowDesign(
      ['grupsirketkodu #FF6D00 14 left 1', 'grupsirketadi #FF6D00 14 left 1'],
      ['"Bakiye: "+bakiye black 14 bold left 1 yerelpara', '"B/A: "+ba black 14 bold left 1'],
    ),
  },
  record: recordForm('Scf1701', 'Cari Grup Şirketi'),
  tapAction: groupMovementsAction,
  rowMenu: [
    removeAction,
    copyAction,
    viewAction,
    designAction,
    {
      ...groupMovementsAction,
      key: 'carigrupsirketihareketleri',
      text: 'Cari Grup Şirketi Hareketleri',
    },
    groupAccountsAction,
  ],
  reports: [reportAction('scf1700a', 'Cari Grup Şirketi Bakiye Raporu', () => ({}), 'scf.scf1700.00')],
  remove: { method: 'scf_cari_grupsirket_sil', entityName: 'Cari Grup Şirket' },
});

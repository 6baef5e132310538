import type { BankAccountRow } from '@/core/records/bank';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { defaultMenu, recordForm, screenAction, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { statementAction, VIEW_MOVEMENTS_RIGHT } from './bankAccountStatement';

const movementsAction = screenAction<BankAccountRow>(
  'Bcs1010',
  'Banka Hesap Hareketleri',
  ({ _key, hesapkodu, hesapadi }) => ({ parameters: { dataScreen: { _key, hesapkodu, hesapadi } } }),
  { key: 'hesaphareket', right: VIEW_MOVEMENTS_RIGHT },
);

/** The company's bank accounts with their balances. A tap opens the movements of an account, its menu the form. */
export const BankAccountList = defineList<BankAccountRow>({
  code: 'Bcs1000',
  title: 'Banka Hesapları Listesi',
  method: 'bcs_bankahesabi_listele',
  rights: standardRights('bcs.bcs1000'),
  searchFields: ['bankaadi', 'kullaniciadi', 'tarih'],
  options: [statusOption()],
  row: {
    nameField: 'hesapkodu',
    design: rowDesign(
      ['hesapkodu #1F4068 12 left 8', 'yok', 'doviz #1C2733 12 right 1'],
      ['bankaadi+"-"+hesapsubesi #1C2733 14 left 8', 'yok', 'hesapadi #1C2733 11 right 4'],
      ['"Hesap No:"+hesapno #1C2733 14 left 8', 'yok', 'bakiye+ba #1E8CCC 14 right 4'],
    ),
  },
  record: recordForm('Bcs1001', 'Banka Hesabı'),
  tapAction: movementsAction,
  rowMenu: defaultMenu(movementsAction),
  reports: [statementAction],
  remove: { method: 'bcs_bankahesabi_sil', entityName: 'Banka Hesabı' },
});

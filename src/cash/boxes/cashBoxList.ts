import type { CashBoxRow } from '@/core/records/cash';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { defaultMenu, recordForm, screenAction, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { statementActions, VIEW_MOVEMENTS_RIGHT } from './cashBoxStatements';

const movementsAction = screenAction<CashBoxRow>(
  'Scf3010',
  'Kasa Hareketleri',
  ({ _key, kasakartkodu, adi }) => ({ parameters: { dataScreen: { _key, kasakartkodu, adi } } }),
  { key: 'kasahareketleri', right: VIEW_MOVEMENTS_RIGHT },
);

/** Cash boxes with their balances. A tap opens the movements of a cash box, its menu the form. */
export const CashBoxList = defineList<CashBoxRow>({
  code: 'Scf3000',
  title: 'Kasa Kart Listesi',
  method: 'scf_kasakart_listele',
  rights: standardRights('scf.scf3000'),
  searchFields: ['firmaadi', 'kasakartkodu', 'aciklama'],
  options: [branchOption('_key_sis_sube', { selectable: 'movements' })],
  row: {
    nameField: 'kasakartkodu',
    design: rowDesign(
      ['kasakartkodu+" "+adi #FF6D00 14 left 5', 'yok', 'sube black 14 right 3'],
      [
        '"(B):"+yerelborc black 12 bold right 4 yerelpara',
        '"(A):"+yerelalacak black 12 bold right 4 yerelpara',
        'bakiye+ba #1E8CCC 12 right 5 yerelpara',
      ],
    ),
  },
  record: recordForm('Scf3001', 'Kasa Kartı'),
  tapAction: movementsAction,
  rowMenu: defaultMenu(movementsAction),
  reports: statementActions,
  remove: { method: 'scf_kasakart_sil', entityName: 'Kasa Kartı' },
});

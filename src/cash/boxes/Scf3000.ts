import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { defaultMenu, recordForm, screenAction, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { type CashBox, MOVEMENTS, statements } from './box';

interface BoxRow extends CashBox {
  aciklama: string;
  firmaadi: string;
  sube: string;
  yerelborc: string;
  yerelalacak: string;
  bakiye: string;
  ba: string;
}

const movements = screenAction<BoxRow>(
  'Scf3010',
  'Kasa Hareketleri',
  ({ _key, kasakartkodu, adi }) => ({ parameters: { dataScreen: { _key, kasakartkodu, adi } } }),
  { key: 'kasahareketleri', right: MOVEMENTS },
);

export const Scf3000 = defineList<BoxRow>({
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
  tapAction: movements,
  rowMenu: defaultMenu(movements),
  reports: statements,
  remove: { method: 'scf_kasakart_sil', entityName: 'Kasa Kartı' },
});

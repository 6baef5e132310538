import { defineList } from '@/framework/list/define';
import { five, form, to, usual } from '@/framework/list/entries';
import { branches } from '@/framework/list/options';
import { design } from '@/framework/rows/design';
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

const movements = to<BoxRow>(
  'Scf3010',
  'Kasa Hareketleri',
  ({ _key, kasakartkodu, adi }) => ({ parameters: { dataScreen: { _key, kasakartkodu, adi } } }),
  { key: 'kasahareketleri', right: MOVEMENTS },
);

export const Scf3000 = defineList<BoxRow>({
  code: 'Scf3000',
  title: 'Kasa Kart Listesi',
  method: 'scf_kasakart_listele',
  rights: five('scf.scf3000'),
  search: ['firmaadi', 'kasakartkodu', 'aciklama'],
  options: [branches('_key_sis_sube', { offered: 'movements' })],
  row: {
    name: 'kasakartkodu',
    design: design(
      ['kasakartkodu+" "+adi #FF6D00 14 left 5', 'yok', 'sube black 14 right 3'],
      [
        '"(B):"+yerelborc black 12 bold right 4 yerelpara',
        '"(A):"+yerelalacak black 12 bold right 4 yerelpara',
        'bakiye+ba #1E8CCC 12 right 5 yerelpara',
      ],
    ),
  },
  record: form('Scf3001', 'Kasa Kartı'),
  tap: movements,
  menu: usual(movements),
  reports: statements,
  remove: { method: 'scf_kasakart_sil', entity: 'Kasa Kartı' },
});

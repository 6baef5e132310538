import { folioKinds, methods } from '@/core/methods';
import { amount } from '@/core/numbers';
import { zxcommon } from '@/core/zxcommon';
import { defineList } from '@/framework/list/define';
import { add, five, form } from '@/framework/list/entries';
import { grid } from '../grid';

const title = 'Folyo İşlemi';
export const folioNames = {
  [folioKinds.charge]: 'Folyo İşlem',
  [folioKinds.refund]: 'Folyo İade',
  [folioKinds.credit]: 'Kredi Kapatma',
};
const right = (n: number) => ({ right: `ote.ote1200.02.0${n}` });

export const Ote1200 = defineList({
  code: 'Ote1200',
  title: 'Folyo İşlemleri',
  method: 'ote_folyoislem_listele',
  template: 'Ote1200',
  rights: five('ote.ote1200'),
  search: ['fisno'],
  row: {
    name: 'fisno',
    design: grid(['fisno', 'misafiradisoyadi', 'belgeno'], ['', '', 'turu'], ['odano', '', 'departmanadi']),
    words: { turu: folioNames },
  },
  record: form('Ote1201', title),
  remove: {
    method: methods.folyoIslemSil,
    entity: title,
    holds({ yerelborc, yerelalacak }) {
      const sum = amount(yerelborc).plus(amount(yerelalacak));
      return sum.eq(0) ? undefined : zxcommon.zxNumericEdit(sum, 'yerelpara');
    },
  },
  add: [
    add('folyo_islem', 'Folyo İşlem', { selectedMenuItem: folioKinds.charge }, right(1)),
    add('folyo_iade', 'Folyo İade', { selectedMenuItem: folioKinds.refund }, right(2)),
    add('kredi_kapatma', 'Kredi Kapatma', { selectedMenuItem: folioKinds.credit }, right(3)),
  ],
});

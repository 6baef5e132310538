import { hasKey } from '@/core/keys';
import { folioKinds, methods } from '@/core/methods';
import { amount } from '@/core/numbers';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import { outside } from '@/framework/io';
import { defineList } from '@/framework/list/define';
import { add, five, form } from '@/framework/list/entries';
import { hasLeft } from '@/framework/records/stay';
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
    async holds({ yerelborc, yerelalacak, _key_ote_rezervasyonkarti: stay }) {
      const sum = amount(yerelborc).plus(amount(yerelalacak));
      // What he has paid for it stays on an account that nobody looks at any more.
      const isClosed = hasKey(stay) && (await hasLeft(stay, outside.call));
      return [
        !sum.eq(0) && zxcommon.zxNumericEdit(sum, 'yerelpara'),
        isClosed && translate._('Misafir ayrılmış, hesabı kapanmış.'),
      ]
        .filter(Boolean)
        .join('\n');
    },
  },
  add: [
    add('folyo_islem', 'Folyo İşlem', { selectedMenuItem: folioKinds.charge }, right(1)),
    add('folyo_iade', 'Folyo İade', { selectedMenuItem: folioKinds.refund }, right(2)),
    add('kredi_kapatma', 'Kredi Kapatma', { selectedMenuItem: folioKinds.credit }, right(3)),
  ],
});

import { folioKinds, methods } from '@/core/methods';
import { amount } from '@/core/numbers';
import { zxcommon } from '@/core/zxcommon';
import { outside } from '@/framework/io';
import { defineList } from '@/framework/list/define';
import { add, five, form } from '@/framework/list/entries';
import { closedAccount } from '@/framework/records/stay';
import { grid } from '../grid';

const title = 'Folyo İşlemi';
export const folioNames = {
  [folioKinds.charge]: 'Folyo İşlem',
  [folioKinds.refund]: 'Folyo İade',
  [folioKinds.credit]: 'Kredi Kapatma',
};
/** Right to add a charge, a refund or a credit. */
export const addRights: Record<string, string> = {
  [folioKinds.charge]: 'ote.ote1200.02.01',
  [folioKinds.refund]: 'ote.ote1200.02.02',
  [folioKinds.credit]: 'ote.ote1200.02.03',
};
const kind = (key: string, text: string, selectedMenuItem: string) =>
  add(key, text, { selectedMenuItem }, { right: addRights[selectedMenuItem] });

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
  record: form('Ote1201', title, { add: ({ turu }) => addRights[turu] }),
  remove: {
    method: methods.folyoIslemSil,
    entity: title,
    async holds({ yerelborc, yerelalacak, _key_ote_rezervasyonkarti: stay }) {
      const sum = amount(yerelborc).plus(amount(yerelalacak));
      return [!sum.eq(0) && zxcommon.zxNumericEdit(sum, 'yerelpara'), await closedAccount(stay, outside.call)]
        .filter(Boolean)
        .join('\n');
    },
  },
  add: [
    kind('folyo_islem', 'Folyo İşlem', folioKinds.charge),
    kind('folyo_iade', 'Folyo İade', folioKinds.refund),
    kind('kredi_kapatma', 'Kredi Kapatma', folioKinds.credit),
  ],
});

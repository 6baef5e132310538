/*
 * Lists folio postings of three kinds: charge, refund and credit. The kind's code ties the parts
 * together: it selects the text shown in a row, the right needed to add a posting, and what the
 * form Ote1201 begins with. That form and the list Ote1010 also use the tables exported here.
 */
import { folioKinds, methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import type { FolioEntryRow } from '@/core/records/hotel';
import { zxcommon } from '@/core/zxcommon';
import { appServices } from '@/framework/appServices';
import { defineList } from '@/framework/list/defineList';
import { newRecordAction, recordForm, standardRights } from '@/framework/list/standardActions';
import { fetchCheckedOutWarning } from '@/framework/records/hotelStay';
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
/**
 * The code does two jobs: Ote1201 takes it as the turu of the new posting, and it looks up the
 * right. A kind without an entry in addRights would get an undefined right.
 */
const kind = (key: string, text: string, selectedMenuItem: string) =>
  newRecordAction(key, text, { selectedMenuItem }, { right: addRights[selectedMenuItem] });

export const Ote1200 = defineList<FolioEntryRow>({
  code: 'Ote1200',
  title: 'Folyo İşlemleri',
  method: 'ote_folyoislem_listele',
  fieldListCode: 'Ote1200',
  rights: standardRights('ote.ote1200'),
  searchFields: ['fisno'],
  row: {
    nameField: 'fisno',
    design: grid(['fisno', 'misafiradisoyadi', 'belgeno'], ['', '', 'turu'], ['odano', '', 'departmanadi']),
    valueTexts: { turu: folioNames },
  },
  record: recordForm('Ote1201', title, { addRight: ({ turu }) => addRights[turu] }),
  remove: {
    method: methods.folyoIslemSil,
    entityName: title,
    // Ote1201 fills borc for a charge and alacak for the other kinds, so adding them gives the
    // amount of either: 250 + 0 or 0 + 250 is 250. A zero sum becomes false and is filtered out
    // together with an empty warning, which leaves no blank line.
    async describeContents({ yerelborc, yerelalacak, _key_ote_rezervasyonkarti: stay }) {
      const sum = toBigOrZero(yerelborc).plus(toBigOrZero(yerelalacak));
      return [
        !sum.eq(0) && zxcommon.zxNumericEdit(sum, 'yerelpara'),
        await fetchCheckedOutWarning(stay, appServices.callServer),
      ]
        .filter(Boolean)
        .join('\n');
    },
  },
  addMenu: [
    kind('folyo_islem', 'Folyo İşlem', folioKinds.charge),
    kind('folyo_iade', 'Folyo İade', folioKinds.refund),
    kind('kredi_kapatma', 'Kredi Kapatma', folioKinds.credit),
  ],
});

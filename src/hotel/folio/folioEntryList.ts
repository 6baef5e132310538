import { folioKinds, methods } from '@/core/methods';
import { toBigOrZero } from '@/core/numbers';
import type { FolioEntryRow } from '@/core/records/hotel';
import { zxcommon } from '@/core/zxcommon';
import { appServices } from '@/framework/appServices';
import { defineList } from '@/framework/list/defineList';
import { newRecordAction, recordForm, standardRights } from '@/framework/list/standardActions';
import { fetchCheckedOutWarning } from '@/framework/records/hotelStay';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';

const title = 'Folyo İşlemi';
/** Names of the kinds of entries: charge, refund, settled on credit. */
export const folioKindNames = {
  [folioKinds.charge]: 'Folyo İşlem',
  [folioKinds.refund]: 'Folyo İade',
  [folioKinds.credit]: 'Kredi Kapatma',
};
export const addRightByKind: Record<string, string> = {
  [folioKinds.charge]: 'ote.ote1200.02.01',
  [folioKinds.refund]: 'ote.ote1200.02.02',
  [folioKinds.credit]: 'ote.ote1200.02.03',
};
const newEntryAction = (key: string, text: string, selectedMenuItem: string) =>
  newRecordAction(key, text, { selectedMenuItem }, { right: addRightByKind[selectedMenuItem] });

/**
 * Charges to rooms, refunds, and what was settled on credit. Before one is deleted the user reads its amount, and
 * whether the guest has left.
 */
export const FolioEntryList = defineList<FolioEntryRow>({
  code: 'Ote1200',
  title: 'Folyo İşlemleri',
  method: 'ote_folyoislem_listele',
  fieldListCode: 'Ote1200',
  rights: standardRights('ote.ote1200'),
  searchFields: ['fisno'],
  row: {
    nameField: 'fisno',
    design: hotelRowDesign(
      ['fisno', 'misafiradisoyadi', 'belgeno'],
      ['', '', 'turu'],
      ['odano', '', 'departmanadi'],
    ),
    valueTexts: { turu: folioKindNames },
  },
  record: recordForm('Ote1201', title, { addRight: ({ turu }) => addRightByKind[turu] }),
  remove: {
    method: methods.folyoIslemSil,
    entityName: title,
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
    newEntryAction('folyo_islem', 'Folyo İşlem', folioKinds.charge),
    newEntryAction('folyo_iade', 'Folyo İade', folioKinds.refund),
    newEntryAction('kredi_kapatma', 'Kredi Kapatma', folioKinds.credit),
  ],
});

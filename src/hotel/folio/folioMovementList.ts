import { keyText } from '@/core/keys';
import type { FolioMovement, ReservationRow } from '@/core/records/hotel';
import { defineList } from '@/framework/list/defineList';
import { actionsOnRecord, designAction, reportAction, slipParameter } from '@/framework/list/standardActions';
import { ZERO_AS_EMPTY } from '@/framework/rows/listFields';
import { rowDesign } from '@/framework/rows/rowDesign';
import { stayParameter } from '@/hotel/reservations/reports';
import { folioKindNames } from './folioEntryList';

/** All charges and payments of one stay. Nothing is entered here: the add button opens reports. */
export const FolioMovementList = defineList<FolioMovement>({
  code: 'Ote1010',
  title: 'Folyo Hareketleri',
  method: 'ote_folyoislem_hareketleri_listele',
  rights: { list: 'ote.ote1200.00', add: true },
  baseRequest: list => ({ params: { _key: list.screenParams.parameters?.dataScreen?._key } }),
  row: {
    nameField: 'fisno',
    valueTexts: {
      odemeturu: { A: 'Acente', E: 'Ekstra' },
      turu: folioKindNames,
      yerelborc: ZERO_AS_EMPTY,
      yerelalacak: ZERO_AS_EMPTY,
    },
    design: rowDesign(
      ['fisno black 12 left 5', 'odemeturu black 12 left 5', 'turu #1B7446 12 right 5'],
      ['tarih black 12 left 5', 'saat black 12 left 2', 'kartno black 14 right 2'],
      [
        'departmanadi black 12 left 5',
        'yerelborc black 12 center 2',
        // What was paid or refunded.
        '"Alacak:"+yerelalacak #1B7446 12 right 4',
      ],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
  // This report is about a single row.
  reports: [reportAction('ote1201a', 'Folyo İşlem Fişi', slipParameter)],
  addMenu: (_, list) =>
    actionsOnRecord(
      [
        reportAction<ReservationRow>('ote1010a', 'Konaklama Ekstresi', stayParameter),
        reportAction<ReservationRow>('ote1001a', 'Rezervasyon Formu', stayParameter),
        reportAction<ReservationRow>('ote1200a', 'Folyo İşlemleri Listesi', stayParameter),
      ],
      {
        ...list.screenParams.parameters?.dataScreen,
        _key: keyText(list.screenParams.parameters?.dataScreen?._key),
      },
      'print',
    ),
  addButton: { label: 'Raporlar', icon: 'print' },
});

/*
 * Lists the postings of a single stay, which the opening screen hands over as dataScreen. Its key
 * limits what the server is asked for, and the same record is what the button's reports are about.
 * The slip report in the row's menu is about one posting instead. Tapping a row does nothing.
 */
import { keyText } from '@/core/keys';
import { defineList } from '@/framework/list/define';
import { ofSlip, onRecord, report, rowDesign } from '@/framework/list/entries';
import type { Row } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { NOTHING } from '@/framework/rows/fields';
import { ofStay } from '../reservations/reports';
import { folioNames } from './Ote1200';

/** What was posted to one stay. Its button prints, since nothing is posted from here. */
export const Ote1010 = defineList<Row>({
  code: 'Ote1010',
  title: 'Folyo Hareketleri',
  method: 'ote_folyoislem_hareketleri_listele',
  rights: { list: 'ote.ote1200.00', add: true },
  // The transfer screen reads its charges with the same method and parameter. Without a dataScreen
  // the key is undefined and nothing is thrown here.
  base: c => ({ params: { _key: c.opening.parameters?.dataScreen?._key } }),
  row: {
    name: 'fisno',
    words: {
      odemeturu: { A: 'Acente', E: 'Ekstra' },
      turu: folioNames,
      yerelborc: NOTHING,
      yerelalacak: NOTHING,
    },
    design: design(
      ['fisno black 12 left 5', 'odemeturu black 12 left 5', 'turu #1B7446 12 right 5'],
      ['tarih black 12 left 5', 'saat black 12 left 2', 'kartno black 14 right 2'],
      [
        'departmanadi black 12 left 5',
        'yerelborc black 12 center 2',
        // What was paid or given back.
        '"Alacak:"+yerelalacak #1B7446 12 right 4',
      ],
    ),
  },
  tap: null,
  menu: [rowDesign],
  // Only a slip has a slip to print.
  reports: [report('ote1201a', 'Folyo İşlem Fişi', ofSlip)],
  // Ignores the first argument, since these reports need the stay. The key comes after the spread
  // so that its text form replaces the record's own.
  add: (_, c) =>
    onRecord(
      [
        report<Row>('ote1010a', 'Konaklama Ekstresi', ofStay),
        report<Row>('ote1001a', 'Rezervasyon Formu', ofStay),
        report<Row>('ote1200a', 'Folyo İşlemleri Listesi', ofStay),
      ],
      { ...c.opening.parameters?.dataScreen, _key: keyText(c.opening.parameters?.dataScreen?._key) },
      'print',
    ),
  addButton: { label: 'Raporlar', icon: 'print' },
});

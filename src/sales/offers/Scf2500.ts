/*
 * Defines the list of offers: how its rows look, what their menu holds, and how they are printed
 * and deleted. The settings shared by trade documents come from `tradeDocuments('TEK')`, and the
 * keys written after it add to them or replace them. The menu is put together from the row and the
 * list, as some entries depend on the user's rights or on the row.
 */
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  filesAction,
  removeAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import { approvalWords, approve } from '@/framework/records/approval';
import { convert } from '@/framework/records/conversion';
import { tradeDocuments } from '@/framework/records/documentList';
import { linkedLines, linkedTasks, meetingNotes, onMap, reportOn } from '@/framework/records/entries';
import { records } from '@/framework/records/records';
import { rowDesign } from '@/framework/rows/rowDesign';
import { isExpired, keepsApproval, toInvoice, toOrder } from './rules';

export const Scf2500 = defineList({
  code: 'Scf2500',
  title: 'Teklif Listesi',
  ...tradeDocuments('TEK'),
  rights: standardRights('scf.scf2500'),
  row: {
    nameField: 'fisno',
    valueTexts: {
      ...approvalWords,
      siparisdurum: { '- Siparis Yok.': 'Sipariş yok', '+ Siparis Tamam.': 'Sipariş tamam' },
    },
    // Rows for which `isExpired` is false get undefined, so this function gives them no colour.
    backgroundColor: row => (isExpired(row) ? '#FFE4E4' : undefined),
    design: rowDesign(
      ['"Fiş: "+fisno #FF6D00 14 left 2', '"Bel.:"+belgeno #FF6D00 14 center 3', 'tarih #0C6237 14 right 2'],
      ['turu_txt black 12 left 2', '__sourcesubeadi+"/"+__sourcedepoadi black 12 center 3', 'yok'],
      ['__carikodu+__cariunvan black 12 left 3', 'yok', 'onay red 12 right 1'],
      ['siparisdurum black 12 left 3', 'yok', 'net+dovizturu black 14 bold right 2 para'],
    ),
  },
  record: records.offer,
  // Without `list.rights.change` an empty array is spread, so the approval entry is left out
  // altogether. The two conversions don't depend on that right here; they carry right keys of
  // their own.
  rowMenu: (row, list) => [
    removeAction,
    copyAction,
    viewAction,
    convert('sipariseaktar', 'Siparişe Aktar', 'scf.scf2500.07', toOrder),
    convert('faturala', 'Faturala', 'scf.scf2500.09', toInvoice),
    ...(list.rights.change ? [approve('scf_teklif_onayla', 'scf.scf2500.05', keepsApproval)] : []),
    linkedLines('Scf2270', 'SIP', 'TEK', 'scf.scf2200.00'),
    linkedLines('Scf2290', 'FAT', 'TEK', 'scf.scf2220.00'),
    linkedLines('Scf2260', 'TLP', 'TEK', 'scf.scf2250.00'),
    linkedTasks('scf2500'),
    ...meetingNotes('TEK'),
    ...onMap(row),
    filesAction('scf2500'),
    designAction,
  ],
  reports: [reportOn('scf2201d', 'Teklif Fişi', 'scf.scf2500.00')],
  remove: { method: 'scf_teklif_sil', entityName: 'Teklif' },
});

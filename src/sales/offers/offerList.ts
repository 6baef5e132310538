/*
 * Lists offers and lets users print, delete, approve and convert them. The settings that document
 * lists share come from `documentListBase('TEK')`, and the keys after it add to them or replace
 * them. What may be done with an offer is decided in `offerRules`, whose functions are handed to
 * the menu actions and to the row's colour. Those rules compare raw values such as "- Siparis
 * Yok.", not the texts in `valueTexts`, so a changed text here leaves them untouched.
 */
import type { OfferRow } from '@/core/records/documents';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  filesAction,
  removeAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import { approvalTexts, changeApprovalAction } from '@/framework/records/approvalAction';
import { conversionAction } from '@/framework/records/documentConversion';
import { documentListBase } from '@/framework/records/documentListBase';
import {
  documentTasksAction,
  linkedLinesAction,
  mapActions,
  meetingNoteActions,
  recordReportAction,
} from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { approvalRefusal, hasExpiredInEarlierYear, offerToInvoice, offerToOrder } from './offerRules';

/** Offers to customers and from suppliers: users approve them and turn them into orders and invoices. */
export const OfferList = defineList<OfferRow>({
  code: 'Scf2500',
  title: 'Teklif Listesi',
  ...documentListBase('TEK'),
  rights: standardRights('scf.scf2500'),
  row: {
    nameField: 'fisno',
    valueTexts: {
      ...approvalTexts,
      siparisdurum: { '- Siparis Yok.': 'Sipariş yok', '+ Siparis Tamam.': 'Sipariş tamam' },
    },
    // In June 2026 an open offer that ended on 2025-12-31 is coloured, but one that ended on
    // 2026-01-02 is not, as only the years are compared.
    backgroundColor: row => (hasExpiredInEarlierYear(row) ? '#FFE4E4' : undefined),
    design: rowDesign(
      ['"Fiş: "+fisno #FF6D00 14 left 2', '"Bel.:"+belgeno #FF6D00 14 center 3', 'tarih #0C6237 14 right 2'],
      ['turu_txt black 12 left 2', '__sourcesubeadi+"/"+__sourcedepoadi black 12 center 3', 'yok'],
      ['__carikodu+__cariunvan black 12 left 3', 'yok', 'onay red 12 right 1'],
      ['siparisdurum black 12 left 3', 'yok', 'net+dovizturu black 14 bold right 2 para'],
    ),
  },
  record: recordForms.offer,
  // The approval entry needs the right to change offers; without it, an empty array adds nothing.
  // `mapActions` gets the row, so its entries can differ from offer to offer.
  rowMenu: (row, list) => [
    removeAction,
    copyAction,
    viewAction,
    conversionAction('sipariseaktar', 'Siparişe Aktar', 'scf.scf2500.07', offerToOrder),
    conversionAction('faturala', 'Faturala', 'scf.scf2500.09', offerToInvoice),
    ...(list.rights.change
      ? [changeApprovalAction('scf_teklif_onayla', 'scf.scf2500.05', approvalRefusal)]
      : []),
    linkedLinesAction('Scf2270', 'SIP', 'TEK', 'scf.scf2200.00'),
    linkedLinesAction('Scf2290', 'FAT', 'TEK', 'scf.scf2220.00'),
    linkedLinesAction('Scf2260', 'TLP', 'TEK', 'scf.scf2250.00'),
    documentTasksAction('scf2500'),
    ...meetingNoteActions('TEK'),
    ...mapActions(row),
    filesAction('scf2500'),
    designAction,
  ],
  reports: [recordReportAction('scf2201d', 'Teklif Fişi', 'scf.scf2500.00')],
  remove: { method: 'scf_teklif_sil', entityName: 'Teklif' },
});

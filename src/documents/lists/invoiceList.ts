/*
 * Defines the screen that lists invoices: how a row is drawn, which form opens, and what the menu
 * and the reports offer. The shared settings for the kind FAT come from documentListBase and are
 * spread in before most of the list's own keys, so a later key wins over one of the same name.
 * Deleting, cancelling and printing are handed to the neighbouring modules.
 */
import type { InvoiceRow } from '@/core/records/documents';
import { appServices } from '@/framework/appServices';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  filesAction,
  reportAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import { documentListBase } from '@/framework/records/documentListBase';
import {
  documentTasksAction,
  linkedLinesAction,
  newShelfSlipAction,
  paymentsAction,
} from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { CANCELLED_TEXTS } from '@/framework/rows/listFields';
import { rowDesign } from '@/framework/rows/rowDesign';
import { cancelAction, cancellations } from './cancelling';
import { deleteInvoice } from './deleteInvoice';
import { printInvoiceAction } from './printing';

/** Users see, add, cancel, delete and print invoices. */
export const InvoiceList = defineList<InvoiceRow>({
  code: 'Scf2220',
  title: 'Fatura Listesi',
  ...documentListBase('FAT'),
  rights: standardRights('scf.scf2220'),
  row: {
    nameField: 'belgeno2',
    valueTexts: { iptal: CANCELLED_TEXTS },
    design: rowDesign(
      [
        '"Fiş: "+fisno #FF6D00 14 left 1.1',
        '"Ft.: "+belgeno2 #FF6D00 14 left 1',
        'yok+tarih #0C6237 14 right 1',
      ],
      [
        'turuack black 10 left 1',
        '__sourcesubeadi+"/"+__sourcedepoadi black 10 left 1',
        'yok+yok+ortalamavade black 10 right 1',
      ],
      [
        '__carikartkodu+__carifirma black 12 left 5',
        'iptal red 12 bold right 1',
        '"("+vadegun+")" black 12 right 1 sayi',
      ],
      ['aciklama black 12 left 5', 'yok', 'net+dovizturu black 14 bold right 4 para'],
    ),
  },
  record: recordForms.invoice,
  // Builds the menu from the list's rights: without the right to change, the spread adds an empty
  // array and no cancel entry appears. The entry for deleting is in the array either way and names
  // the right it needs, 'remove'. Scf2280 and Scf2270 are the codes that the lists of dispatch
  // note and order lines are defined under, so they have to stay equal.
  rowMenu: (_row, list) => [
    { key: 'sil', text: 'Sil', right: 'remove', run: row => deleteInvoice(row, list, appServices) },
    copyAction,
    viewAction,
    ...(list.rights.change ? [cancelAction(cancellations.invoice)] : []),
    paymentsAction,
    linkedLinesAction('Scf2280', 'IRS', 'FAT', 'scf.scf2210.00'),
    linkedLinesAction('Scf2270', 'SIP', 'FAT', 'scf.scf2200.00'),
    filesAction('scf2220'),
    documentTasksAction('scf2220'),
    newShelfSlipAction('FAT'),
    designAction,
  ],
  reports: [
    printInvoiceAction(),
    reportAction('scf4301a', 'Fatura Taksitleri', () => ({}), 'scf.scf4300.00'),
    {
      ...reportAction(
        'scf4320a',
        'Taksitli Satış Sözleşmesi',
        row => ({ belgeno: { _key: row._key, belgeno: row.fisno }, listeturu: 'fat' }),
        'scf.scf4300.00',
      ),
      // The contract contains the invoice's total, so the user needs the right to the invoice's report.
      reportCode: 'scf2201c',
    },
  ],
});

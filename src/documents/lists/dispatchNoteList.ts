import type { DispatchNoteRow } from '@/core/records/documents';
import { defineList } from '@/framework/list/defineList';
import { defaultMenu, filesAction, standardRights } from '@/framework/list/standardActions';
import { conversionAction } from '@/framework/records/documentConversion';
import { documentListBase } from '@/framework/records/documentListBase';
import {
  colorByOrigin,
  documentTasksAction,
  linkedLinesAction,
  newShelfSlipAction,
} from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { CANCELLED_TEXTS } from '@/framework/rows/listFields';
import { rowDesign } from '@/framework/rows/rowDesign';
import { cancelAction, cancellations } from './cancelling';
import { cancelledRefusal, noteToInvoice, transferSelection } from './conversions';
import { printDispatchNote } from './printing';

/** Users see, add, cancel and print dispatch notes, and make invoices from them. */
export const DispatchNoteList = defineList<DispatchNoteRow>({
  code: 'Scf2210',
  title: 'İrsaliye Listesi',
  ...documentListBase('IRS'),
  rights: standardRights('scf.scf2210'),
  row: {
    nameField: 'fisno',
    backgroundColor: colorByOrigin,
    valueTexts: { __fatura: { F: 'Faturalandı', '-': '' }, iptal: CANCELLED_TEXTS },
    design: rowDesign(
      ['"Fiş: "+fisno #FF6D00 14 left 1', '"İrs.:"+belgeno2 #FF6D00 14 center 1', 'tarih #0C6237 14 right 1'],
      [
        'turuack black 10 left 3',
        '__sourcesubeadi+"/"+__sourcedepoadi black 10 center 5',
        '"Vd.T:"+ortalamavade black 10 right 4',
      ],
      ['__carikartkodu+__carifirma black 12 left 10', 'yok', '__fatura+iptal red 10 right 2'],
      [
        'aciklama black 12 left 1',
        '"Ft.:"+__faturabelgeno2 black 12 center 1',
        'net+dovizturu black 14 bold right 1 para',
      ],
    ),
  },
  record: recordForms.dispatchNote,
  rowMenu: (_row, list) =>
    defaultMenu(
      conversionAction('faturala', 'Faturala', 'scf.scf2210.07', noteToInvoice),
      ...(list.rights.change ? [cancelAction(cancellations.dispatchNote)] : []),
      linkedLinesAction('Scf2270', 'SIP', 'IRS', 'scf.scf2200.00'),
      linkedLinesAction('Scf2290', 'FAT', 'IRS', 'scf.scf2220.00'),
      filesAction('scf2210'),
      documentTasksAction('scf2210'),
      newShelfSlipAction('IRS'),
    ),
  pick: transferSelection(cancelledRefusal),
  remove: { method: 'scf_irsaliye_sil', entityName: 'İrsaliye' },
  reports: [{ key: 'irsaliyefisi', text: 'İrsaliye', right: 'scf.scf2210.00', run: printDispatchNote }],
});

import { ACCEPTED } from '@/core/documentKinds';
import { infoPanel } from '@/core/infoPanel';
import type { OrderRow } from '@/core/records/documents';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  filesAction,
  removeAction,
  screenAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { ListAction, ListContext } from '@/framework/list/types';
import { approvalTexts, changeApprovalAction } from '@/framework/records/approvalAction';
import { conversionAction } from '@/framework/records/documentConversion';
import { documentListBase } from '@/framework/records/documentListBase';
import {
  colorByOrigin,
  documentTasksAction,
  linkedLinesAction,
  mapActions,
  meetingNoteActions,
  newShelfSlipAction,
  paymentsAction,
  recordReportAction,
} from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { changeRequestLocks, hasUnshippedQuantity } from '@/framework/records/recordLocks';
import { rowDesign } from '@/framework/rows/rowDesign';
import { deliverySlipRefusal, orderConversions, transferSelection } from './conversions';

const APPROVE_RIGHT = 'scf.scf2200.05';
/**
 * Returns the menu entry that changes an order's approval state, which the user chooses. If all of the order was
 * shipped, it shows a message instead, which ends with the text that `refusalEnd` returns.
 */
const approvalAction = (refusalEnd: (row: OrderRow) => string) =>
  changeApprovalAction<OrderRow>('scf_siparis_onayla', APPROVE_RIGHT, row =>
    hasUnshippedQuantity(row) ? undefined : `Sipariş kalemlerinin tamamı sevk edilmiş. ${refusalEnd(row)}`,
  );

/** Returns the parameters with which a list of linked lines is opened for an order. */
const linkedListParams = (row: OrderRow) => ({ parameters: { sifTur: row.turu, sifType: 'SIP' } });

/** Opens an order read-only, also where a tap on a shipped order lets the user correct its prices. */
const viewOrderAction: ListAction<OrderRow> = {
  ...viewAction,
  run: (row, list) => list.openRecord('View', row, { birimFiyatGosterProps: 'H' }),
};

/**
 * Returns the menu of an order. Only users who may change orders get the entry that changes its approval; the list
 * leaves out whatever else the user has no right to.
 */
const rowMenu = (
  row: OrderRow,
  list: ListContext,
  approveAction = approvalAction(() => 'Değiştirme yapılamaz.'),
): ListAction<OrderRow>[] => [
  removeAction,
  copyAction,
  viewOrderAction,
  conversionAction('sevketmalkabul', 'Sevket / Mal Kabul', 'scf.scf2200.07', orderConversions.dispatch),
  conversionAction('faturala', 'Faturala', 'scf.scf2200.08', orderConversions.invoice),
  conversionAction('teslimatfisi', 'Teslimat Fişi Oluştur', 'scf.scf2520.02', orderConversions.deliver),
  conversionAction('konsinye', 'Konsinye', 'scf.scf2200.07', orderConversions.consign),
  conversionAction('karsisiparis', 'Karşı Sipariş Oluştur', 'add', orderConversions.counterOrder),
  ...(list.rights.change ? [approveAction] : []),
  screenAction(
    'Scf2280Functional',
    'Bağlı İrsaliye Kalemleri',
    one => ({
      ...linkedListParams(one),
      templateType: 'scf2280',
      listFilter: [{ field: '_key_scf_siparis', operator: '=', value: one._key }],
    }),
    { key: 'bagliirsaliyeler', right: 'scf.scf2210.00' },
  ),
  screenAction(
    'Scf2510Functional',
    'Bağlı Teklif Kalemleri',
    one => ({
      ...linkedListParams(one),
      templateType: 'scf2510',
      defaultParam: one._key,
      filter: 'bagliteklifler',
    }),
    { key: 'bagliteklifler', right: 'scf.scf2500.00' },
  ),
  linkedLinesAction('Scf2290', 'FAT', 'SIP', 'scf.scf2220.00'),
  documentTasksAction('scf2200'),
  ...meetingNoteActions('SIP'),
  ...mapActions(row),
  newShelfSlipAction('SIP'),
  filesAction('scf2200'),
  designAction,
];

/** As `approvalAction`, with the order's number in the message. */
const functionalApprovalAction = approvalAction(({ fisno }) => `Fiş No(${fisno})onay durumu değiştirilemez.`);

const printOrderAction = recordReportAction('scf2201b', 'Sipariş Fişi', 'scf.scf2200.00', {
  more: { listeturu: 'sip' },
});
const printContractAction: ListAction<OrderRow> = {
  ...recordReportAction('scf4320a', 'Taksitli Satış Sözleşmesi Raporu', 'scf.scf2200.00', {
    field: 'belgeno',
    more: { listeturu: 'sip' },
  }),
  // The contract contains the order's total, so the user needs the right to the order's report.
  reportCode: 'scf2201b',
};
/** Prints an order if it is accepted, or if the user may accept orders: on paper it would look agreed. */
const printAcceptedOrderAction: ListAction<OrderRow> = {
  ...printOrderAction,
  run(row, list) {
    if (row.onay === ACCEPTED || list.hasRight(APPROVE_RIGHT)) printOrderAction.run(row, list);
    else infoPanel.updatePanel('sis00845', 'Error');
  },
};

/** Users see, add, approve and print orders, and make dispatch notes, invoices and delivery slips from them. */
export const OrderList = defineList<OrderRow>({
  code: 'Scf2200',
  title: 'Sipariş Listesi',
  ...documentListBase('SIP'),
  rights: standardRights('scf.scf2200'),
  row: {
    nameField: 'fisno',
    backgroundColor: colorByOrigin,
    valueTexts: { ...approvalTexts, vadegun: { 0: '' } },
    design: rowDesign(
      ['"Fiş: "+fisno #FF6D00 14 left 2', '"Bel.:"+belgeno #FF6D00 14 center 3', 'tarih #0C6237 14 right 2'],
      ['turuuzun black 12 left 2', '__sourcesubeadi+"/"+__sourcedepoadi black 12 center 3', 'yok'],
      ['__carikodu+__cariunvan black 12 left 4', 'yok', 'onay+vadegun red 12 right 2 sayi'],
      ['siparisdurum black 12 left 4', 'yok', 'net+dovizturu black 14 bold right 2 para'],
    ),
  },
  record: recordForms.order,
  rowMenu,
  pick: transferSelection(deliverySlipRefusal),
  remove: { method: 'scf_siparis_sil', entityName: 'Sipariş' },
  reports: [printOrderAction, printContractAction],
  functional: {
    // A tap opens an order for changes only if some of it is still to be shipped.
    record: { ...recordForms.order, locks: changeRequestLocks },
    tapAction: {
      key: 'ac',
      text: 'Aç',
      run: (row, list) => list.openRecord(hasUnshippedQuantity(row) ? 'Modify' : 'View', row),
    },
    rowMenu: (row, list) => [...rowMenu(row, list, functionalApprovalAction), paymentsAction],
    reports: [printAcceptedOrderAction, printContractAction],
  },
});

import { methods } from '@/core/methods';
import type { DeliverySlipLineRow, DeliverySlipRow, DocumentRow } from '@/core/records/documents';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  defaultMenu,
  designAction,
  newRecordAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { conversionAction } from '@/framework/records/documentConversion';
import { linkedLinesAction, recordReportAction } from '@/framework/records/menuActions';
import { linkedRecordForm, recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { conversionFromLine, deliverySlipConversions } from './conversions';

const DISPATCH_RIGHT = 'scf.scf2200.07';

/**
 * Returns the two menu entries that open a new dispatch note or invoice made from a delivery slip. It is only stored
 * when the user saves it. `keyField`: the field of the list's rows with the slip's key.
 */
const conversionActions = (keyField: string): ListAction[] => [
  conversionAction(
    'sevketmalkabul',
    'Sevket / Mal Kabul',
    DISPATCH_RIGHT,
    conversionFromLine(deliverySlipConversions.dispatch, keyField),
  ),
  conversionAction(
    'faturala',
    'Faturala',
    'scf.scf2200.08',
    conversionFromLine(deliverySlipConversions.invoice, keyField),
  ),
];

const listBase = {
  rights: standardRights('scf.scf2520'),
  searchFields: ['fisno', 'belgeno'] satisfies (keyof DocumentRow)[],
  options: [branchOption('_key_sis_sube_source', { includesNone: true })],
};

/**
 * Users see and add delivery slips, which announce what is delivered of an order, and make dispatch notes and invoices
 * from them.
 */
export const DeliverySlipList = defineList<DeliverySlipRow>({
  ...listBase,
  code: 'Scf2520',
  title: 'Teslimat Fişleri Listesi',
  method: methods.teslimatFisiListele,
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['"Fiş :"+fisno #FF6D00 14 left 2', 'durumack #D01E4E 14 center 2', 'tarih #00994C 14 right 2'],
      ['turuack black 12 left 2', 'yok', '__sourcesubeadi+"/"+__sourcedepoadi black 12 right 3'],
      ['__carikodu+__cariunvan black 12 left 5', 'yok', 'irsaliyefisno black 12 right 3'],
    ),
  },
  record: recordForms.delivery,
  addMenu: [
    newRecordAction('1', '[1] Verilen Sipariş', { sifTur: '1' }, { icon: 'receipt' }),
    newRecordAction('2', '[2] Alınan Sipariş', { sifTur: '2' }, { icon: 'receipt' }),
  ],
  rowMenu: defaultMenu(
    ...conversionActions('_key'),
    conversionAction('konsinye', 'Konsinye', DISPATCH_RIGHT, deliverySlipConversions.consign),
    linkedLinesAction('Scf2270', 'SIP', 'TSL', 'scf.scf2200.00'),
    linkedLinesAction('Scf2280', 'IRS', 'TSL', 'scf.scf2210.00'),
  ),
  remove: { method: 'scf_teslimat_fisi_sil', entityName: 'Teslimat Fişi' },
  reports: [recordReportAction('scf2521a', 'Teslimat', 'scf.scf2520.00')],
});

/** Users search the lines of all delivery slips. */
export const DeliverySlipLineList = defineList<DeliverySlipLineRow>({
  ...listBase,
  code: 'Scf2530',
  title: 'Teslimat Fişleri Listesi (Ayrıntılı)',
  method: 'scf_teslimat_fisi_listele_ayrintili',
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['"Fiş :"+fisno #FF6D00 14 left 2', 'durumack #D01E4E 14 center 2.5', 'tarih #00994C 14 right 1.5'],
      ['carikodu black 12 left 2', 'sube+"/"+depo black 12 center 2.5', 'turuack black 12 right 1.5'],
      [
        '"Stok :"+kartkodu #1E3C76 12 left 4 miktar',
        'kartaciklama #1E3C76 12 center 3',
        'toplamtutar black 12 bold right 2 yerelpara',
      ],
    ),
  },
  record: linkedRecordForm(recordForms.delivery, '_key_scf_teslimat_fisi'),
  addMenu: [],
  rowMenu: [copyAction, viewAction, ...conversionActions('_key_scf_teslimat_fisi'), designAction],
  reports: [
    recordReportAction('scf2521a', 'Teslimat', 'scf.scf2520.00', { key: '_key_scf_teslimat_fisi' }),
    recordReportAction('scf2530b', 'Teslimat Kalemi', 'scf.scf2520.00', { field: 'kartaciklama' }),
  ],
});

import { documentKinds, type SifType } from '@/core/documentKinds';
import { toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type {
  AnyDocumentLineRow,
  DispatchNoteLineRow,
  InvoiceLineRow,
  MaterialSlipLineRow,
  OfferLineRow,
  OrderLineRow,
  RequestLineRow,
} from '@/core/records/documents';
import { initialSelection, selectionProblem } from '@/documents/returns/returnableQuantity';
import { appServices, servicesForPeriod } from '@/framework/appServices';
import { branchOption, inVisibleWarehouses, movementBranchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  standardRights,
  viewAction,
  viewOnTap,
} from '@/framework/list/standardActions';
import type { ListContext, RecordForm, RequestPart, Row } from '@/framework/list/types';
import { approvalTexts } from '@/framework/records/approvalAction';
import { conversionAction } from '@/framework/records/documentConversion';
import { addDocumentActions, recordReportAction } from '@/framework/records/menuActions';
import { linkedRecordForm, recordForms } from '@/framework/records/recordForms';
import { acceptedLineLock, openReadOnlyWhen } from '@/framework/records/recordLocks';
import { selectedTotal } from '@/framework/records/selectedTotal';
import { rowDesign } from '@/framework/rows/rowDesign';
import { branchField } from '../documentSetup';
import {
  conversionFromLine,
  deliverySlipRefusal,
  noteToInvoice,
  orderLineToInvoice,
  transferSelection,
} from './conversions';
import { fetchLinkedLinesFilter } from './linkedLines';
import { printInvoiceAction } from './printing';

/** Lines of offers that were ordered or invoiced can only be viewed. */
const offerLocks = [
  openReadOnlyWhen<Partial<AnyDocumentLineRow>>(row => row.siparisdurum === '+ Siparis Tamam.', 'scf00770'),
  openReadOnlyWhen<Partial<AnyDocumentLineRow>>(
    row => row.faturadurum === '- Tamamı Faturalandırılmış',
    'scf00770.1',
  ),
];

/** What these lists load before their first page. */
interface LinkedLines {
  linked?: RequestPart;
}

/**
 * Returns what all lists of documents' lines have in common. A tap opens the line's document. If the list was opened
 * for a document, it has only the lines linked with that. `createBaseRequest` restricts it further; by default to
 * active lines.
 */
function lineListBase(
  type: SifType,
  record: RecordForm,
  createBaseRequest: (list: ListContext) => RequestPart = () => ({ filters: [['durum', '=', 'A']] }),
) {
  const { table } = documentKinds[type];
  return {
    method: `${table}_listele_ayrintili`,
    record: linkedRecordForm(record, `_key_${table}`),
    options: [movementBranchOption(branchField({ type }))],
    load: async (list: ListContext) => ({
      linked: await fetchLinkedLinesFilter(
        type,
        list,
        servicesForPeriod(appServices, list.screenParams.fiscalPeriod).callServer,
      ),
    }),
    baseRequest: (list: ListContext<LinkedLines>): RequestPart => {
      const { filters = [], ...part } = createBaseRequest(list);
      const { linked } = list.loadedData;
      return { ...part, ...linked, filters: [...filters, ...(linked?.filters ?? [])] };
    },
    addMenu: [],
    pick: {
      ...transferSelection<AnyDocumentLineRow>(deliverySlipRefusal),
      describeSelection: (rows: Row[], list: ListContext) =>
        isSelectingReturns(list) ? '' : selectedTotal('toplamtutar')(rows),
      quantityWhenSelected: (row: Row, list: ListContext) =>
        isSelectingReturns(list) ? initialSelection(row, decimalsFor('miktar')) : undefined,
      createAnswer: (rows: Row[], list: ListContext) =>
        (isSelectingReturns(list) && rows.map(selectionProblem).find(Boolean)) || rows,
    },
  };
}

/** Returns whether the list was opened to select lines that are returned. Each then takes a quantity. */
const isSelectingReturns = ({ screenParams }: ListContext) => Boolean(screenParams.parameters?.isIade);

const BLUE = '#1F6FB2';

/**
 * Returns how a line is shown in a list. The parameters name the fields for the document's number, for further
 * information, for code and name of the product, and for unit and currency.
 */
const lineDesign = (
  number: string,
  info: string,
  [code, name]: [string, string],
  [unit, currency]: [string, string],
) =>
  rowDesign(
    ['"Fiş: "+fisno #FF6D00 12 left 1', `${number} #FF6D00 14 center 1`, 'yok+tarih #0C6237 14 right 1'],
    ['turuack black 10 left 1', 'depo+"/"+sube black 10 center 1', info],
    [`${code}+${name} black 12 left 5`, 'yok', `"*"+miktar+${unit} ${BLUE} 12 bold right 2 miktar`],
    [
      'stokkartmarka black 12 left 5',
      `birimfiyati+${currency} black 12 bold center 4 para`,
      // The amount is in the main currency, unlike the price.
      'tutari black 12 bold right 4 yerelpara',
    ],
  );

/**
 * Returns how a line is shown in the second version of a list (`functional`). The first parameter names the fields left
 * and right in the second row and left in the third, the second one those for code, name and unit of the product.
 */
const functionalLineDesign = (
  [left, right, below]: [string, string, string],
  [code, name, unit = 'yok']: [string, string, string?],
  currency = 'birimfiyatidovizi',
  total = 'toplamtutar black 16 bold right 2 yerelpara',
) =>
  rowDesign(
    ['"Fiş :"+fisno #FF6D00 14 left 2', '"Bel :"+belgeno #D01E4E 14 center 2', 'tarih #00994C 14 right 2'],
    [`${left} black 12 left 2`, 'sube+"/"+depo black 12 center 2', `${right} black 12 right 2`],
    [
      `${below} black 12 left 2`,
      `"Stok :"+${code} #1E3C76 14 center 2 miktar`,
      `miktar+${unit} ${BLUE} 14 bold right 2 miktar`,
    ],
    [`${name} black 12 left 2`, `birimfiyati+${currency} black 14 bold center 2 para`, total],
  );

/** Users search the lines of all requests, and select those that they order. */
export const RequestLineList = defineList<RequestLineRow, LinkedLines>({
  code: 'Scf2260',
  title: 'Talep Listesi (Ayrıntılı)',
  ...lineListBase('TLP', recordForms.request),
  rights: { list: 'scf.scf2260' },
  searchFields: ['fisno', 'belgeno'],
  row: {
    nameField: 'fisno',
    valueTexts: approvalTexts,
    design: rowDesign(
      ['onay #FF6D00 13 left 1', 'fisno #00994C 14 left 1', 'tarih #1E8CCC 14 right 1'],
      ['sube black 14 left 1', 'depo black 14 left 1', 'belgeno #00994C 14 right 1'],
      ['aciklama black 11 left 5', 'yok', 'yok'],
      // Without the product nobody could select a line.
      ['stokkartkodu+stokaciklama black 14 left 5', 'yok', 'yok'],
      [
        '"Talep:"+miktar+talepbirimi black 14 left 3 miktar',
        'yok',
        '"Onaylanan:"+onaylananmiktar black 14 right 3 miktar',
      ],
    ),
  },
  tapAction: viewOnTap,
  rowMenu: [designAction],
  functional: {
    rights: standardRights('scf.scf2250'),
    row: {
      nameField: 'fisno',
      valueTexts: approvalTexts,
      design: functionalLineDesign(
        ['depo', 'ihtiyactarihi', 'onay'],
        ['stokkartkodu', 'stokaciklama', 'talepbirimi'],
        undefined,
        `onaylananmiktar ${BLUE} 14 bold right 2 miktar`,
      ),
    },
    tapAction: undefined,
    rowMenu: [viewAction, designAction],
    reports: [recordReportAction('scf2251a', 'Talep', 'scf.scf2250.00', { key: '_key_scf_talep' })],
  },
});

/**
 * Returns what is left to deliver of an ordered line, with its unit, in the unit that it was ordered in: 5 cans, where
 * the server tells the main unit. If the line has no quantity, only empties the unit.
 */
function remainingInOrderedUnit({
  bekleyenmiktarhesaplanan: remaining,
  miktar,
  anamiktar,
  sipbirimi,
}: OrderLineRow): Partial<Row> {
  const mainQuantity = toBigOrZero(anamiktar);
  if (mainQuantity.eq(0)) return { birim: '' };
  const remainingInUnit = toBigOrZero(remaining).times(toBigOrZero(miktar)).div(mainQuantity);
  return { bekleyenmiktarhesaplanan: remainingInUnit.toFixed(), birim: sipbirimi };
}

/** Users search the lines of all orders, and select those that they deliver or invoice. */
export const OrderLineList = defineList<OrderLineRow, LinkedLines>({
  code: 'Scf2270',
  title: 'Sipariş Listesi (Ayrıntılı)',
  ...lineListBase(
    'SIP',
    { ...recordForms.order, locks: [acceptedLineLock] },
    inVisibleWarehouses('_key_sis_depo_source'),
  ),
  rights: { list: 'scf.scf2220.00' },
  searchFields: ['firmaadi', 'fisno', 'tarih'],
  row: {
    nameField: 'fisno',
    valueTexts: { ...approvalTexts, turu: { 1: 'Verilen', 2: 'Alınan' } },
    shownValues: remainingInOrderedUnit,
    design: rowDesign(
      ['fisno+turu #FF6D00 14 left 1', 'tarih black 14 right 1'],
      ['carikodu+unvan black 14 left 5', 'orijin black 14 right 1'],
      [
        'kartkodu+kartaciklama black 14 left 5',
        '"Kalan:"+bekleyenmiktarhesaplanan+birim black 14 bold right 3 miktar',
      ],
      ['onay #1E8CCC 14 left 1', 'toplamtutar black 14 right 1'],
    ),
  },
  tapAction: viewOnTap,
  rowMenu: [designAction],
  functional: {
    rights: standardRights('scf.scf2200'),
    searchFields: ['fisno', 'belgeno'],
    row: {
      nameField: 'fisno',
      design: functionalLineDesign(
        ['carikodu', 'turuack', 'unvan'],
        ['kartkodu', 'kartaciklama', 'sipbirimi'],
      ),
    },
    tapAction: undefined,
    rowMenu: [
      copyAction,
      viewAction,
      conversionAction(
        'faturala',
        'Faturala',
        'scf.scf2200.08',
        conversionFromLine(orderLineToInvoice, '_key_scf_siparis'),
      ),
      designAction,
    ],
    reports: [
      recordReportAction('scf2201b', 'Sipariş Fişi', 'scf.scf2200.00', { key: '_key_scf_siparis' }),
      recordReportAction('scf2270b', 'Sipariş Kalemi', 'scf.scf2200.00', { field: 'kartaciklama' }),
    ],
  },
});

/** Users search the lines of all dispatch notes, and select those that are returned. */
export const DispatchNoteLineList = defineList<DispatchNoteLineRow, LinkedLines>({
  code: 'Scf2280',
  title: 'İrsaliye Listesi (Ayrıntılı)',
  ...lineListBase('IRS', recordForms.dispatchNote),
  rights: { list: 'scf.scf2210.00', view: 'scf.scf2210.01' },
  searchFields: ['turu', 'aciklama', 'fisno'],
  row: {
    nameField: 'fisno',
    design: lineDesign(
      '"İrs.: "+belgeno',
      'bilgi red 10 bold italic right 1',
      ['stokkartkodu', 'stokaciklama'],
      ['birim', 'doviz'],
    ),
  },
  tapAction: viewOnTap,
  rowMenu: [viewAction, designAction],
  functional: {
    rights: standardRights('scf.scf2210'),
    searchFields: ['fisno', 'belgeno'],
    row: {
      nameField: 'fisno',
      design: functionalLineDesign(
        ['carikodu', 'turuack', 'cariunvan'],
        ['stokkartkodu', 'stokaciklama', 'birim'],
        'doviz',
      ),
    },
    rowMenu: [
      copyAction,
      viewAction,
      conversionAction(
        'faturala',
        'Faturala',
        'scf.scf2210.07',
        conversionFromLine(noteToInvoice, '_key_scf_irsaliye'),
      ),
      designAction,
    ],
    reports: [recordReportAction('scf2201a', 'İrsaliye', 'scf.scf2210.00', { key: '_key_scf_irsaliye' })],
  },
});

/** Users search the lines of all invoices, and select those that are returned. */
export const InvoiceLineList = defineList<InvoiceLineRow, LinkedLines>({
  code: 'Scf2290',
  title: 'Fatura Listesi (Ayrıntılı)',
  ...lineListBase('FAT', recordForms.invoice, inVisibleWarehouses('_key_sis_depo_source')),
  rights: standardRights('scf.scf2220'),
  searchFields: ['siparisno', 'fisno', 'kartkodu'],
  row: {
    nameField: 'belgeno2',
    design: lineDesign(
      '"Ft.: "+belgeno2',
      'vadegun+""+ortalamavade black 10 italic right 1 sayi',
      ['kartkodu', 'kartaciklama'],
      ['fatbirimi', 'kalemdovizi'],
    ),
  },
  addMenu: addDocumentActions('FAT'),
  rowMenu: [viewAction, designAction],
  reports: [printInvoiceAction('_key_scf_fatura')],
});

/** Users search the lines of all offers, and select those that they invoice. */
export const OfferLineList = defineList<OfferLineRow, LinkedLines>({
  code: 'Scf2510',
  title: 'Teklif Listesi (Ayrıntılı)',
  ...lineListBase('TEK', { ...recordForms.offer, locks: offerLocks }),
  rights: { list: 'scf.scf2500.00', view: 'scf.scf2500.01' },
  searchFields: ['tipi', 'fisno', 'carikodu'],
  row: {
    nameField: 'fisno',
    design: lineDesign('"Tek.: "+belgeno', 'yok', ['kartkodu', 'aciklama'], ['tekbirimi', 'doviz']),
  },
  tapAction: viewOnTap,
  rowMenu: [viewAction, designAction],
  functional: {
    rights: standardRights('scf.scf2500'),
    searchFields: ['fisno', 'belgeno'],
    row: {
      nameField: 'fisno',
      design: functionalLineDesign(
        ['carikodu', 'turuack', 'unvan'],
        ['kartkodu', 'kartaciklama', 'tekbirimi'],
      ),
    },
    tapAction: undefined,
    rowMenu: [copyAction, viewAction, designAction],
    reports: [recordReportAction('scf2201d', 'Teklif', 'scf.scf2500.00', { key: '_key_scf_teklif' })],
  },
});

/** Users search the lines of all material slips. */
export const MaterialSlipLineList = defineList<MaterialSlipLineRow, LinkedLines>({
  code: 'Scf2710',
  title: 'Malzeme Fişleri Listesi (Ayrıntılı)',
  ...lineListBase('MAL', recordForms.materialSlip),
  options: [branchOption('_key_sis_sube', { includesNone: true })],
  rights: standardRights('scf.scf2700'),
  searchFields: ['fisno', 'belgeno'],
  row: {
    nameField: 'fisno',
    design: functionalLineDesign(
      ['carikodu', 'turuack', 'cariunvan'],
      ['stokkodu', 'aciklama', 'birim'],
      undefined,
      'toplam black 16 bold right 2 yerelpara',
    ),
  },
  rowMenu: [viewAction, designAction],
});

/*
 * Defines the lists that show single lines of requests, orders, dispatch notes, invoices, offers
 * and material slips. Each list spreads the result of linesOf first and then sets its own keys, so
 * a later key replaces a shared one. On opening, load finds the condition for lines linked with
 * another document, and baseRequest adds it to the list's own filters. The row designs come from
 * two builders, which run while the module loads and so have to stand above the lists.
 */
import { documentKinds, type SifType } from '@/core/documentKinds';
import { toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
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
import { branchField } from '../entry';
import { refusalOf, startOf } from '../returns/left';
import { goesOnBySlips, invoiceOfNote, invoiceOfOrderLine, ofLine, takenOver } from './conversions';
import { linkedTo } from './linked';
import { invoiceEntry } from './printing';

/**
 * Both texts are compared exactly, including the leading sign and the spelling without Turkish
 * letters in the first. A row that lacks the fields, or has another status, matches neither and
 * stays open for change.
 */
const offerLine = [
  openReadOnlyWhen(row => row.siparisdurum === '+ Siparis Tamam.', 'scf00770'),
  openReadOnlyWhen(row => row.faturadurum === '- Tamamı Faturalandırılmış', 'scf00770.1'),
];

/** The lines of all documents of a kind. A tap looks at the line's document; the functional twins change it. */
function linesOf(
  type: SifType,
  record: RecordForm,
  where: (list: ListContext) => RequestPart = () => ({ filters: [['durum', '=', 'A']] }),
) {
  // The table's name yields both the server method and the key field: scf_siparis would give
  // scf_siparis_listele_ayrintili and _key_scf_siparis. The key field is needed because a row's
  // own _key is that of the line, not of the document.
  const { table } = documentKinds[type];
  return {
    method: `${table}_listele_ayrintili`,
    record: linkedRecordForm(record, `_key_${table}`),
    options: [movementBranchOption(branchField({ type }))],
    // The lookup uses the services of the screen's fiscal period, not the plain appServices. Its
    // result has to be there before the first request, since baseRequest reads it from loadedData.
    load: async (list: ListContext) => ({
      linked: await linkedTo(
        type,
        list,
        servicesForPeriod(appServices, list.screenParams.fiscalPeriod).callServer,
      ),
    }),
    baseRequest: (list: ListContext<{ linked?: RequestPart }>): RequestPart => {
      // The filters are taken out of the part here so that they can be joined with the linked ones
      // below.
      const { filters = [], ...part } = where(list);
      const { linked } = list.loadedData;
      // The filters have to come last: spreading linked alone would replace the list's own filters
      // with its own. With durum = A from the list and _key = 0 from the link, the request carries
      // both conditions. If nothing is linked, the list's filters remain as they are.
      return { ...part, ...linked, filters: [...filters, ...(linked?.filters ?? [])] };
    },
    addMenu: [],
    pick: {
      ...takenOver(goesOnBySlips),
      describeSelection: (rows: Row[], list: ListContext) =>
        goesBack(list) ? '' : selectedTotal('toplamtutar')(rows),
      // Only a return gives each selected line a quantity of its own, starting at what startOf
      // finds, with the decimals set for miktar. Otherwise the result is undefined.
      quantityWhenSelected: (row: Row, list: ListContext) =>
        goesBack(list) ? startOf(row, decimalsFor('miktar')) : undefined,
      // For a return, every selected row is checked and the first refusal in row order becomes the
      // answer instead of the rows: from nothing, 'a', 'b' it is 'a'. If none refuses, or it is no
      // return, the rows themselves are the answer. As map also passes the index, refusalOf can't
      // take an unrelated second parameter.
      createAnswer: (rows: Row[], list: ListContext) =>
        (goesBack(list) && rows.map(refusalOf).find(Boolean)) || rows,
    },
  };
}

/** Lines are picked for a return document: each with as much of it as goes back. */
const goesBack = ({ screenParams }: ListContext) => Boolean(screenParams.parameters?.isIade);

const BLUE = '#1F6FB2';

/**
 * The caller gives `number` as a bare field expression and the colour and size are added here, but
 * `info` is a complete cell with its own style. For dispatch notes the first becomes '"İrs.:
 * "+belgeno #FF6D00 14 center 1'.
 */
const detailed = (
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
      // In lira, whatever the price is in.
      'tutari black 12 bold right 4 yerelpara',
    ],
  );

/**
 * A caller that changes only `total` passes undefined for `currency`, which keeps
 * birimfiyatidovizi. `total` is a complete cell, style included, whereas the other parameters are
 * field names.
 */
const twin = (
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

/**
 * The functional part puts the approved quantity where the other lists show an amount. Both
 * designs show onay, so both rows need approvalTexts.
 */
export const Scf2260 = defineList({
  code: 'Scf2260',
  title: 'Talep Listesi (Ayrıntılı)',
  ...linesOf('TLP', recordForms.request),
  rights: { list: 'scf.scf2260' },
  searchFields: ['fisno', 'belgeno'],
  row: {
    nameField: 'fisno',
    valueTexts: approvalTexts,
    design: rowDesign(
      ['onay #FF6D00 13 left 1', 'fisno #00994C 14 left 1', 'tarih #1E8CCC 14 right 1'],
      ['sube black 14 left 1', 'depo black 14 left 1', 'belgeno #00994C 14 right 1'],
      ['aciklama black 11 left 5', 'yok', 'yok'],
      // Who picks a line wants to know of what.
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
      design: twin(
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

/** Returns what is left of an ordered line in the unit that it was ordered in. The server tells it in the main unit. */
function leftInOwnUnit({ bekleyenmiktarhesaplanan: left, miktar, anamiktar, sipbirimi }: Row): Partial<Row> {
  const mainQuantity = toBigOrZero(anamiktar);
  // Without a main quantity there is nothing to divide by. Only the unit is returned, so the
  // quantity from the server stays, but isn't shown with a unit it may not be in.
  if (mainQuantity.eq(0)) return { birim: '' };
  // Multiplying first keeps the result exact where the ratio isn't: 60 × 10 / 120 is 5, while 10 /
  // 120 has no finite decimal form.
  const own = toBigOrZero(left).times(toBigOrZero(miktar)).div(mainQuantity);
  return { bekleyenmiktarhesaplanan: own.toFixed(), birim: sipbirimi };
}

/**
 * The locks go into a copy, so recordForms.order itself stays unchanged. The functional row shows
 * neither onay, turu nor the remaining quantity, and thus needs no valueTexts or shownValues.
 */
export const Scf2270 = defineList({
  code: 'Scf2270',
  title: 'Sipariş Listesi (Ayrıntılı)',
  ...linesOf(
    'SIP',
    { ...recordForms.order, locks: [acceptedLineLock] },
    inVisibleWarehouses('_key_sis_depo_source'),
  ),
  rights: { list: 'scf.scf2220.00' },
  searchFields: ['firmaadi', 'fisno', 'tarih'],
  row: {
    nameField: 'fisno',
    valueTexts: { ...approvalTexts, turu: { 1: 'Verilen', 2: 'Alınan' } },
    shownValues: leftInOwnUnit,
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
      design: twin(['carikodu', 'turuack', 'unvan'], ['kartkodu', 'kartaciklama', 'sipbirimi']),
    },
    tapAction: undefined,
    rowMenu: [
      copyAction,
      viewAction,
      conversionAction(
        'faturala',
        'Faturala',
        'scf.scf2200.08',
        ofLine(invoiceOfOrderLine, '_key_scf_siparis'),
      ),
      designAction,
    ],
    reports: [
      recordReportAction('scf2201b', 'Sipariş Fişi', 'scf.scf2200.00', { key: '_key_scf_siparis' }),
      recordReportAction('scf2270b', 'Sipariş Kalemi', 'scf.scf2200.00', { field: 'kartaciklama' }),
    ],
  },
});

/**
 * The rows name their currency in doviz, so the functional design replaces the default field.
 * Invoicing and the report both take the note's key, _key_scf_irsaliye, from the line.
 */
export const Scf2280 = defineList({
  code: 'Scf2280',
  title: 'İrsaliye Listesi (Ayrıntılı)',
  ...linesOf('IRS', recordForms.dispatchNote),
  rights: { list: 'scf.scf2210.00', view: 'scf.scf2210.01' },
  searchFields: ['turu', 'aciklama', 'fisno'],
  row: {
    nameField: 'fisno',
    design: detailed(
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
      design: twin(['carikodu', 'turuack', 'cariunvan'], ['stokkartkodu', 'stokaciklama', 'birim'], 'doviz'),
    },
    rowMenu: [
      copyAction,
      viewAction,
      conversionAction('faturala', 'Faturala', 'scf.scf2210.07', ofLine(invoiceOfNote, '_key_scf_irsaliye')),
      designAction,
    ],
    reports: [recordReportAction('scf2201a', 'İrsaliye', 'scf.scf2210.00', { key: '_key_scf_irsaliye' })],
  },
});

/**
 * The key field is passed for printing because a row here is a line, and its _key isn't the
 * invoice's. addMenu has to follow the spread, or the empty one from linesOf would win.
 */
export const Scf2290 = defineList({
  code: 'Scf2290',
  title: 'Fatura Listesi (Ayrıntılı)',
  ...linesOf('FAT', recordForms.invoice, inVisibleWarehouses('_key_sis_depo_source')),
  rights: standardRights('scf.scf2220'),
  searchFields: ['siparisno', 'fisno', 'kartkodu'],
  row: {
    nameField: 'belgeno2',
    design: detailed(
      '"Ft.: "+belgeno2',
      'vadegun+""+ortalamavade black 10 italic right 1 sayi',
      ['kartkodu', 'kartaciklama'],
      ['fatbirimi', 'kalemdovizi'],
    ),
  },
  addMenu: addDocumentActions('FAT'),
  rowMenu: [viewAction, designAction],
  reports: [invoiceEntry('_key_scf_fatura')],
});

export const Scf2510 = defineList({
  code: 'Scf2510',
  title: 'Teklif Listesi (Ayrıntılı)',
  ...linesOf('TEK', { ...recordForms.offer, locks: offerLine }),
  rights: { list: 'scf.scf2500.00', view: 'scf.scf2500.01' },
  searchFields: ['tipi', 'fisno', 'carikodu'],
  row: {
    nameField: 'fisno',
    design: detailed('"Tek.: "+belgeno', 'yok', ['kartkodu', 'aciklama'], ['tekbirimi', 'doviz']),
  },
  tapAction: viewOnTap,
  rowMenu: [viewAction, designAction],
  functional: {
    rights: standardRights('scf.scf2500'),
    searchFields: ['fisno', 'belgeno'],
    row: {
      nameField: 'fisno',
      design: twin(['carikodu', 'turuack', 'unvan'], ['kartkodu', 'kartaciklama', 'tekbirimi']),
    },
    tapAction: undefined,
    rowMenu: [copyAction, viewAction, designAction],
    reports: [recordReportAction('scf2201d', 'Teklif', 'scf.scf2500.00', { key: '_key_scf_teklif' })],
  },
});

/**
 * The options replace the movement branch option from linesOf, so they have to stay below the
 * spread. The list has no functional part and uses that design for its only row.
 */
export const Scf2710 = defineList({
  code: 'Scf2710',
  title: 'Malzeme Fişleri Listesi (Ayrıntılı)',
  ...linesOf('MAL', recordForms.materialSlip),
  options: [branchOption('_key_sis_sube', { includesNone: true })],
  rights: standardRights('scf.scf2700'),
  searchFields: ['fisno', 'belgeno'],
  row: {
    nameField: 'fisno',
    design: twin(
      ['carikodu', 'turuack', 'cariunvan'],
      ['stokkodu', 'aciklama', 'birim'],
      undefined,
      'toplam black 16 bold right 2 yerelpara',
    ),
  },
  rowMenu: [viewAction, designAction],
});

import { ACCEPTED, documentKinds, type SifType } from '@/core/documentKinds';
import { hasKey } from '@/core/keys';
import type { AnyDocumentLineRow, LineVariant } from '@/core/records/documents';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList, type ListScreen } from '@/framework/list/defineList';
import { designAction, standardRights, viewAction } from '@/framework/list/standardActions';
import type { Condition, ListAction, RecordForm } from '@/framework/list/types';
import { approvalTexts } from '@/framework/records/approvalAction';
import { recordReportAction } from '@/framework/records/menuActions';
import { linkedRecordForm, recordForms } from '@/framework/records/recordForms';
import { acceptedLineLock, openReadOnlyWhen } from '@/framework/records/recordLocks';
import { rowDesign } from '@/framework/rows/rowDesign';
import { branchField, hasOnlyProducts } from '../documentSetup';

interface VariantListOptions {
  code: string;
  title: string;
  type: SifType;
  record: RecordForm;
  /** Beginning of the list's rights, such as "scf.scf2220". */
  rights: string;
  /** Fields with code and name of the product, its quantity, the currency of its price, and what is shown last. */
  columns: [code: string, name: string, amount: string, currency: string, last: 'turuack' | 'onay'];
  reports: ListAction[];
}

/**
 * Defines the list of all lines of a type of document by variant: a line with three sizes has three rows. A tap opens
 * the line's document.
 */
function defineVariantList({
  code,
  title,
  type,
  record,
  rights,
  columns,
  reports,
}: VariantListOptions): ListScreen {
  const { table } = documentKinds[type];
  const plain = hasOnlyProducts({ type });
  const [stock, name, amount, currency, last] = columns;
  return defineList<AnyDocumentLineRow & LineVariant>({
    code,
    title: `${title} Listesi (Ayrıntılı-Varyantlı)`,
    method: `${table}_listele_ayrintili_varyantli`,
    rights: standardRights(rights),
    baseRequest: { filters: [['durum', '=', 'A'] satisfies Condition] },
    options: [branchOption(branchField({ type }), { includesNone: true })],
    searchFields: ['belgeno', 'fisno'],
    row: {
      nameField: 'fisno',
      valueTexts: approvalTexts,
      // All variants of a line carry the line's key.
      identityOf: row => [row._key, row.vdegeri1, row.vdegeri2].map(String).join(' '),
      design: rowDesign(
        [
          `${type === 'FAT' ? '"Fat :"+belgeno2' : '"Fiş :"+fisno'} #FF6D00 14 left 2`,
          `${plain ? '"Bel :"+belgeno' : '"Cari:"+carikodu'} #D01E4E 14 center 2`,
          'tarih #00994C 14 right 2',
        ],
        [
          'vdegeri1 black 12 left 2',
          'sube+"/"+depo black 12 center 2',
          'vmiktar #1F6FB2 14 bold right 2 miktar',
        ],
        [
          'vdegeri2 black 12 left 2',
          `"Stok :"+${stock} #1E3C76 14 center 2 miktar`,
          `${amount} #1F6FB2 14 bold right 2 miktar`,
        ],
        [
          `${name} black 12 left 2`,
          `vbirimfiyati+${currency} black 14 bold center 2 para`,
          `${last} black 14 right 2 ${last === 'onay' ? 'bold' : ''}`,
        ],
      ),
    },
    record: linkedRecordForm(record, `_key_${table}`),
    // Requests can be added: they have only one kind.
    addMenu: type === 'TLP' ? undefined : [],
    rowMenu: [viewAction, designAction],
    reports,
  });
}

/** Users search the lines of all invoices by size, colour and other variants. */
export const InvoiceVariantList = defineVariantList({
  code: 'Scf6610',
  title: 'Fatura',
  type: 'FAT',
  record: recordForms.invoice,
  rights: 'scf.scf2220',
  columns: ['kartkodu', 'kartaciklama', 'anamiktar', 'doviz', 'turuack'],
  reports: [
    recordReportAction('scf2201c', 'Fatura', 'scf.scf2220.00', { field: 'belgeno2', key: '_key_scf_fatura' }),
  ],
});

/** Users search the lines of all dispatch notes by variant. */
export const DispatchNoteVariantList = defineVariantList({
  code: 'Scf6620',
  title: 'İrsaliye',
  type: 'IRS',
  record: recordForms.dispatchNote,
  rights: 'scf.scf2210',
  columns: ['stokkartkodu', 'stokaciklama', 'anamiktar', 'doviz', 'turuack'],
  reports: [recordReportAction('scf2201a', 'İrsaliye', 'scf.scf2210.00', { key: '_key_scf_irsaliye' })],
});

/** Users search the lines of all orders by variant. */
export const OrderVariantList = defineVariantList({
  code: 'Scf6630',
  title: 'Sipariş',
  type: 'SIP',
  record: { ...recordForms.order, locks: [acceptedLineLock] },
  rights: 'scf.scf2200',
  columns: ['kartkodu', 'kartaciklama', 'faturaedilenmiktar', 'birimfiyatidovizi', 'onay'],
  reports: [
    recordReportAction('scf2201b', 'Sipariş Fişi', 'scf.scf2200.00', { key: '_key_scf_siparis' }),
    recordReportAction('scf2270b', 'Sipariş Kalemi', 'scf.scf2200.00', { field: 'kartaciklama' }),
  ],
});

/** Users search the lines of all offers by variant. */
export const OfferVariantList = defineVariantList({
  code: 'Scf6640',
  title: 'Teklif',
  type: 'TEK',
  record: {
    ...recordForms.offer,
    locks: [
      openReadOnlyWhen<Partial<AnyDocumentLineRow>>(
        row => hasKey(row._key_scf_siparis_kalemi_bagli),
        'scf00770',
      ),
      openReadOnlyWhen(row => row.onay === ACCEPTED, 'scf00770.1'),
    ],
  },
  rights: 'scf.scf2500',
  columns: ['kartkodu', 'kartaciklama', 'anamiktar', 'birimfiyatidovizi', 'onay'],
  reports: [recordReportAction('scf2201d', 'Teklif', 'scf.scf2500.00', { key: '_key_scf_teklif' })],
});

/** Users search the lines of all requests by variant. */
export const RequestVariantList = defineVariantList({
  code: 'Scf6650',
  title: 'Talep',
  type: 'TLP',
  record: { ...recordForms.request, locks: [acceptedLineLock] },
  rights: 'scf.scf2210',
  columns: ['stokkartkodu', 'stokaciklama', 'onaylananmiktar', 'birimfiyatidovizi', 'onay'],
  reports: [recordReportAction('scf2251a', 'Talep Fişi', 'scf.scf2210.00', { key: '_key_scf_talep' })],
});

/** Users search the lines of all material slips by variant. */
export const MaterialSlipVariantList = defineVariantList({
  code: 'Scf6660',
  title: 'Malzeme',
  type: 'MAL',
  record: recordForms.materialSlip,
  rights: 'scf.scf2700',
  columns: ['stokkodu', 'stokadi', 'anamiktar', 'doviz', 'turuack'],
  reports: [
    recordReportAction('scf2701a', 'Malzeme Fişi', 'scf.scf2700.00', { key: '_key_scf_malzeme_fisi' }),
  ],
});

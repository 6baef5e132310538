/*
 * Defines the outgoing e-archive list. The first tab holds states B and X and offers sending; the
 * second holds E and R and offers archiving, plus a switch for archived invoices. `NOT_SENT`
 * serves both the first tab and `sendAction`, so the action's `mustBeIn` matches what that tab
 * requests. The header from creditHeader.tsx fetches the remaining credit when it mounts and
 * counts 0.6 of it per invoice, so a credit of 12 pays for 20.
 */
import type { EArchiveInvoiceRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { Condition } from '@/framework/list/types';
import { creditHeader } from './creditHeader';
import { eDocumentAction } from './eDocumentAction';
import {
  archivedOptionFor,
  eDocumentRow,
  invoicePdfAction,
  linkedInvoiceForm,
  viewLinkedAction,
} from './listParts';

const METHOD = 'efa_earsiv_listele';
const VIEW_RIGHT = 'efa.efa2000.08';
/** Those that wait and those that were faulty. */
const NOT_SENT: Condition[] = [['durum', 'IN', 'B, X']];

const sendAction = eDocumentAction<EArchiveInvoiceRow>({
  key: 'gonder',
  text: 'E-Arşiv Gönder',
  right: 'efa.efa2000.01',
  numberField: 'faturano',
  question: 'Fatura entegratöre gönderilsin mi?',
  method: 'efa_earsiv_gonder',
  createParams: row => ({ earsivkeys: [row._key] }),
  successText: row => `E-arşiv faturası entegratöre iletilmiştir. (Fatura No:${row.faturano})`,
  mustBeIn: { method: METHOD, filters: NOT_SENT },
  // Covers both states that the second tab asks for. With E alone, an invoice already in R would
  // look unsent.
  isDone: ({ durum }) => ['E', 'R'].includes(durum),
  changesCredit: true,
});
const archiveAction = eDocumentAction<EArchiveInvoiceRow>({
  key: 'arsivle',
  text: 'Faturayı Arşivle',
  right: 'efa.efa2000.09',
  numberField: 'faturano',
  question: 'efa0199',
  method: 'efa_earsiv_arsivle',
  // The invoice number goes along as `extraInfo` next to the key; `sendAction` sends the key
  // alone.
  createParams: row => ({ earsivkeys: [row._key], extraInfo: row.faturano }),
  successText: 'kodlu e-fatura arşivlendi.',
});
const viewAction = viewLinkedAction('_key_scf_fatura', VIEW_RIGHT, 'efa0187');

const row = {
  ...eDocumentRow('faturano', 'eposta'),
  valueTexts: {
    durum_txt: {
      0: '-',
      B: 'Bekliyor',
      E: 'Entegratöre İletildi',
      R: 'Raporlandı',
      X: 'HATALI',
      A: 'Dosyadan Aktarıldı',
    },
  },
  // Stands below the spread so that it wins over a colour from `eDocumentRow`. For states other
  // than X it returns undefined and so names no colour.
  backgroundColor: ({ durum }: EArchiveInvoiceRow) => (durum === 'X' ? '#FFE4E4' : undefined),
};

/** Invoices for customers who aren't registered for e-invoices: users send, view and archive them. */
export const EArchiveInvoiceList = defineList<EArchiveInvoiceRow>({
  code: 'Efa2000',
  title: 'E-Arşiv Giden Kutusu',
  method: METHOD,
  rights: { list: 'efa.efa2000.00', view: VIEW_RIGHT },
  searchFields: ['faturano'],
  row,
  record: linkedInvoiceForm(VIEW_RIGHT),
  tapAction: viewAction,
  reports: [invoicePdfAction('E-Arşiv', VIEW_RIGHT, 'efa2000')],
  addMenu: [],
  headers: [creditHeader('e-arşiv')],
  tabs: [
    { label: 'efa0179', baseRequest: { filters: NOT_SENT }, rowMenu: [sendAction, viewAction, designAction] },
    {
      label: 'efa0181',
      baseRequest: { filters: [['durum', 'IN', 'E, R']] },
      options: [archivedOptionFor('efa.efa2000.10')],
      rowMenu: [viewAction, archiveAction, designAction],
    },
  ],
});

import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import type { InvoiceRow } from '@/core/records/documents';
import type { EInvoiceRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction, openMenuOnTap } from '@/framework/list/standardActions';
import type { Condition } from '@/framework/list/types';
import { creditHeader } from './creditHeader';
import { eDocumentAction, isSent } from './eDocumentAction';
import {
  archivedOptionFor,
  eDocumentRow,
  inquiryParams,
  invoicePdfAction,
  linkedInvoiceForm,
  viewLinkedAction,
} from './listParts';
import { hasDeliveryFailed, resendParams } from './resendParams';

const METHOD = 'efa_efatura_listele';
/** Kinds of invoices that the company sends: sales, and returns to suppliers. */
const OUTGOING_KINDS: Condition = ['turu', 'IN', '2, 3, 5, 6, 10'];
/** Invoices of which no e-invoice has been made yet. */
const INVOICES_TO_SEND: Condition[] = [
  OUTGOING_KINDS,
  ['efaturasenaryosu', 'IN', '0,1,8,9,5,4'],
  ['iptal', '=', '-'],
  ['efaturahazirlanacak', '=', 't'],
];
/** E-invoices that were made and not sent. */
const DRAFTS: Condition[] = [['durum', 'IN', '2, I'], OUTGOING_KINDS, ['_key_ent_fatura', '=', 0]];
const SENT: Condition[] = [['durum', '!', '2, I'], OUTGOING_KINDS, ['_key_ent_fatura', '!', 0]];

const VIEW_RIGHT = 'efa.efa1000.08';
const listRight = 'efa.efa1000.00';
const keyParam = (row: EInvoiceRow) => ({ keys: [row._key] });

/** Makes the draft of an e-invoice out of an invoice. */
const createAction = eDocumentAction<InvoiceRow>({
  key: 'gonder',
  text: 'E-Fatura Oluştur',
  numberField: 'belgeno2',
  question: "Fatura imzalanmadan E-Fatura 'ya dönüştürülsün mü?",
  method: 'efa_efatura_olustur',
  createParams: row => ({ faturakeys: [row._key], _key_xsltfile: data.ontanimli__efaturaxsltkey }),
  successText: row => `Fatura ${row.belgeno2} imzalanmadan E-Fatura'ya dönüştürüldü`,
  mustBeIn: { method: 'scf_fatura_listele', filters: INVOICES_TO_SEND },
  isDone: row => !isYes(row.efaturahazirlanacak),
  changesCredit: true,
});
const sendAction = eDocumentAction<EInvoiceRow>({
  key: 'gonderEfatura',
  text: 'E-Fatura Gönder',
  right: 'efa.efa1000.02',
  numberField: 'faturano',
  question: 'Entegratör sunucusuna aktarılsın mı?',
  method: 'efa_efatura_gonder',
  createParams: keyParam,
  successText: 'kodlu e-fatura entegratöre aktarıldı.',
  mustBeIn: { method: METHOD, filters: DRAFTS },
  isDone: row => isSent(row, '_key_ent_fatura'),
  changesCredit: true,
});
const removeDraftAction = eDocumentAction<EInvoiceRow>({
  key: 'taslakSil',
  text: 'Taslağı Sil',
  numberField: 'faturano',
  question: 'Taslak silinsin mi?',
  method: 'efa_efatura_sil',
  createParams: keyParam,
  successText: 'kodlu e-fatura taslaklar listesinden silindi',
});
/** Sends an e-invoice again whose envelope came back. */
const resendAction = eDocumentAction<EInvoiceRow>({
  key: 'modal',
  text: 'Tekrar Zarfla ve Gönder',
  numberField: 'faturano',
  method: 'efa_efatura_gonder',
  createParams: resendParams('faturano', 'efa_kayitli_kullanici_sorgula', () => data.efatura_entegrator_gbpk),
  mustBeIn: { method: METHOD, filters: SENT },
  isDone: row => !hasDeliveryFailed(row),
  changesCredit: true,
});
/** Asks the integrator what has become of a sent e-invoice, which updates its state on the server. */
const inquireAction = eDocumentAction<EInvoiceRow>({
  key: 'durumSorgula',
  text: 'Durum Sorgula',
  numberField: 'faturano',
  method: 'efa_fatura_durum_sorgula',
  createParams: inquiryParams('_key_ent_fatura', 'faturano', 'efa0186'),
  successText: 'nolu e-fatura durumu güncellendi.',
});
/**
 * Returns the menu entry that moves an e-invoice to the archive on the server, after asking the user, shows the outcome
 * and reads the list again. Without a `right` everybody sees it.
 */
export const archiveInvoiceAction = (right?: string) =>
  eDocumentAction<EInvoiceRow>({
    key: 'arsivle',
    text: 'Faturayı Arşivle',
    numberField: 'faturano',
    right,
    question: 'efa0199',
    method: 'efa_fatura_arsivle',
    createParams: row => ({ efaturakeys: [row._key], extraInfo: row.faturano }),
    successText: 'kodlu e-fatura arşivlendi.',
  });

const viewAction = viewLinkedAction('_key_scf_fatura', VIEW_RIGHT, 'efa0187');

/** The company's own e-invoices, in three tabs: invoices to make them of, drafts to send, and sent ones. */
export const SentEInvoiceList = defineList<EInvoiceRow>({
  code: 'Efa1030',
  title: 'E-Fatura Giden Kutusu',
  method: METHOD,
  fieldListCode: 'efa1009',
  filterStorageName: 'Efa1009',
  rights: { list: listRight, view: 'efa.efa1000.01' },
  searchFields: ['faturano'],
  row: eDocumentRow('faturano'),
  record: linkedInvoiceForm(VIEW_RIGHT),
  reports: [invoicePdfAction('E-Fatura', VIEW_RIGHT, 'efa1009')],
  addMenu: [],
  headers: [creditHeader('e-fatura')],
  tabs: [
    {
      label: 'efa0179',
      listScreen: 'Scf2220',
      storageName: 'Efa1030Gonderilecek',
      rights: { list: listRight },
      baseRequest: { filters: INVOICES_TO_SEND },
      tapAction: openMenuOnTap,
      rowMenu: [createAction, designAction],
    },
    {
      label: 'efa0180',
      storageName: 'Efa1030Taslak',
      baseRequest: { filters: DRAFTS },
      tapAction: openMenuOnTap,
      rowMenu: [sendAction, removeDraftAction, designAction],
    },
    {
      label: 'efa0181',
      storageName: 'Efa1030Giden',
      baseRequest: { filters: SENT },
      options: [archivedOptionFor('efa.efa1000.10')],
      tapAction: viewAction,
      rowMenu: [viewAction, resendAction, inquireAction, archiveInvoiceAction(), designAction],
    },
  ],
});

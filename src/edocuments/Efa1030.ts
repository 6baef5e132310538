/*
 * Sets up the outgoing e-invoice list with one tab per stage: commercial invoices to convert,
 * drafts, and sent e-invoices. Rows of the first tab are commercial invoices, so `create` works on
 * another row type than the operations of the later tabs. The filter constants serve twice, as a
 * tab's request and as the `place` of operations started there, so that both speak of the same
 * rows. An operation that names a `place` also brings a `became` test for the row's new state.
 */
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import type { InvoiceRow } from '@/core/records/documents';
import type { EInvoiceRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction, openMenuOnTap } from '@/framework/list/standardActions';
import type { Condition } from '@/framework/list/types';
import { archivedFor, inquiry, invoiceBehind, invoicePicture, opens, sentRow } from './boxes';
import { creditFor } from './credit';
import { isSent, operation } from './operations';
import { cameBack, newEnvelope } from './resend';

const METHOD = 'efa_efatura_listele';
const KINDS: Condition = ['turu', 'IN', '2, 3, 5, 6, 10'];
const READY: Condition[] = [
  KINDS,
  ['efaturasenaryosu', 'IN', '0,1,8,9,5,4'],
  ['iptal', '=', '-'],
  ['efaturahazirlanacak', '=', 't'],
];
const DRAFTS: Condition[] = [['durum', 'IN', '2, I'], KINDS, ['_key_ent_fatura', '=', 0]];
/**
 * Turns round both the state and the key condition of `DRAFTS`, while `KINDS` stays the same.
 * Change the two lists together, or a row may show up in both tabs or in neither.
 */
const SENT: Condition[] = [['durum', '!', '2, I'], KINDS, ['_key_ent_fatura', '!', 0]];

const VIEW = 'efa.efa1000.08';
const list = 'efa.efa1000.00';
const key = (row: EInvoiceRow) => ({ keys: [row._key] });

const create = operation<InvoiceRow>({
  key: 'gonder',
  text: 'E-Fatura Oluştur',
  number: 'belgeno2',
  ask: "Fatura imzalanmadan E-Fatura 'ya dönüştürülsün mü?",
  method: 'efa_efatura_olustur',
  // Here `_key` belongs to the commercial invoice and therefore travels as `faturakeys`, not as
  // the `keys` of `key()`. The XSLT key is read at each call, so a value set after this module
  // loaded still counts.
  params: row => ({ faturakeys: [row._key], _key_xsltfile: data.ontanimli__efaturaxsltkey }),
  done: row => `Fatura ${row.belgeno2} imzalanmadan E-Fatura'ya dönüştürüldü`,
  place: { method: 'scf_fatura_listele', filters: READY },
  // `READY` asks for this same flag with 't'. Once it is no longer yes, the invoice doesn't meet
  // the first tab's filters any more.
  became: row => !isYes(row.efaturahazirlanacak),
  credit: true,
});
const send = operation<EInvoiceRow>({
  key: 'gonderEfatura',
  text: 'E-Fatura Gönder',
  right: 'efa.efa1000.02',
  number: 'faturano',
  ask: 'Entegratör sunucusuna aktarılsın mı?',
  method: 'efa_efatura_gonder',
  params: key,
  done: 'kodlu e-fatura entegratöre aktarıldı.',
  place: { method: METHOD, filters: DRAFTS },
  became: row => isSent(row, '_key_ent_fatura'),
  credit: true,
});
const removeDraft = operation<EInvoiceRow>({
  key: 'taslakSil',
  text: 'Taslağı Sil',
  number: 'faturano',
  ask: 'Taslak silinsin mi?',
  method: 'efa_efatura_sil',
  params: key,
  done: 'kodlu e-fatura taslaklar listesinden silindi',
});
/**
 * Uses the server method of `send`, but with params from `newEnvelope` instead of the bare key.
 * The last argument is a function, so its value isn't read while the module loads.
 */
const resend = operation<EInvoiceRow>({
  key: 'modal',
  text: 'Tekrar Zarfla ve Gönder',
  number: 'faturano',
  method: 'efa_efatura_gonder',
  params: newEnvelope('faturano', 'efa_kayitli_kullanici_sorgula', () => data.efatura_entegrator_gbpk),
  place: { method: METHOD, filters: SENT },
  became: row => !cameBack(row),
  credit: true,
});
const inquire = operation<EInvoiceRow>({
  key: 'durumSorgula',
  text: 'Durum Sorgula',
  number: 'faturano',
  method: 'efa_fatura_durum_sorgula',
  params: inquiry('_key_ent_fatura', 'faturano', 'efa0186'),
  done: 'nolu e-fatura durumu güncellendi.',
});
/**
 * Builds a new operation at each call, so that a caller can pass its own right. The sent tab calls
 * it without one and leaves `right` undefined.
 */
export const archiveInvoice = (right?: string) =>
  operation<EInvoiceRow>({
    key: 'arsivle',
    text: 'Faturayı Arşivle',
    number: 'faturano',
    right,
    ask: 'efa0199',
    method: 'efa_fatura_arsivle',
    params: row => ({ efaturakeys: [row._key], extraInfo: row.faturano }),
    done: 'kodlu e-fatura arşivlendi.',
  });

const view = opens('_key_scf_fatura', VIEW, 'efa0187');

/** The company's e-invoices: still to be made, made, and sent. */
export const Efa1030 = defineList<EInvoiceRow>({
  code: 'Efa1030',
  title: 'E-Fatura Giden Kutusu',
  method: METHOD,
  fieldListCode: 'efa1009',
  filterStorageName: 'Efa1009',
  rights: { list, view: 'efa.efa1000.01' },
  searchFields: ['faturano'],
  row: sentRow('faturano'),
  record: invoiceBehind(VIEW),
  reports: [invoicePicture('E-Fatura', VIEW, 'efa1009')],
  addMenu: [],
  headers: [creditFor('e-fatura')],
  tabs: [
    {
      label: 'efa0179',
      listScreen: 'Scf2220',
      storageName: 'Efa1030Gonderilecek',
      rights: { list },
      baseRequest: { filters: READY },
      tapAction: openMenuOnTap,
      rowMenu: [create, designAction],
    },
    {
      label: 'efa0180',
      storageName: 'Efa1030Taslak',
      baseRequest: { filters: DRAFTS },
      tapAction: openMenuOnTap,
      rowMenu: [send, removeDraft, designAction],
    },
    {
      label: 'efa0181',
      storageName: 'Efa1030Giden',
      baseRequest: { filters: SENT },
      options: [archivedFor('efa.efa1000.10')],
      tapAction: view,
      rowMenu: [view, resend, inquire, archiveInvoice(), designAction],
    },
  ],
});

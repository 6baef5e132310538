import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import type { DispatchNoteRow } from '@/core/records/documents';
import type { EDispatchNoteRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction, openMenuOnTap } from '@/framework/list/standardActions';
import type { Condition } from '@/framework/list/types';
import { creditHeader } from './creditHeader';
import { type EDocumentAction, eDocumentAction, isSent } from './eDocumentAction';
import {
  archivedOption,
  dispatchNotePdfAction,
  eDocumentRow,
  inquiryParams,
  linkedDispatchNoteForm,
  viewLinkedAction,
} from './listParts';
import { hasDeliveryFailed, resendParams } from './resendParams';

const METHOD = 'efa_eirsaliye_listele';
/** Kinds of dispatch notes that the company sends: sales, and returns to suppliers. */
const OUTGOING_KINDS: Condition = ['turu', 'IN', '2, 3, 5, 6, 13'];
/** Leaves out answers to other dispatch notes. */
const NO_ANSWERS: Condition = ['_key_efa_irsaliye_bagli', '=', 0];
/** Dispatch notes of which no electronic one has been made yet. */
const DISPATCH_NOTES_TO_SEND: Condition[] = [
  OUTGOING_KINDS,
  ['eirsaliyesenaryosu', 'IN', '0,1,2,3'],
  ['iptal', '=', '-'],
  ['eirsaliyehazirlanacak', '=', 't'],
  ['eirsaliyecevap', '=', 'f'],
];
/** Electronic dispatch notes that were made and not sent. */
const DRAFTS: Condition[] = [
  ['durum', 'IN', '2, I'],
  OUTGOING_KINDS,
  ['_key_ent_irsaliye', '=', 0],
  NO_ANSWERS,
];
const SENT: Condition[] = [['durum', '!', '2, I'], OUTGOING_KINDS, ['_key_ent_irsaliye', '!', 0], NO_ANSWERS];

const [SEND_RIGHT, VIEW_RIGHT] = ['efa.efa3000.01', 'efa.efa3000.02'];
const listRight = 'efa.efa1000.00';
const keyParam = (row: EDispatchNoteRow) => ({ keys: [row._key] });

/** Makes the draft of an electronic dispatch note out of a dispatch note. */
const createAction = eDocumentAction<DispatchNoteRow>({
  key: 'gonder',
  text: 'E-İrsaliye Oluştur',
  right: SEND_RIGHT,
  numberField: 'belgeno2',
  question: 'numaralı irsaliye imzalanmadan e-irsaliyeye dönüştürülecektir. Onaylıyor musunuz?',
  method: 'efa_eirsaliye_olustur',
  createParams: row => ({ irsaliyekeys: [row._key], _key_xsltfile: data.ontanimli__eirsaliyexsltkey }),
  successText: () => 'İrsaliye oluşturuldu.',
  mustBeIn: { method: 'scf_irsaliye_listele', filters: DISPATCH_NOTES_TO_SEND },
  isDone: row => !isYes(row.eirsaliyehazirlanacak),
  changesCredit: true,
});
const sendAction = eDocumentAction<EDispatchNoteRow>({
  key: 'gonderEirsaliye',
  text: 'E-İrsaliye Gönder',
  right: SEND_RIGHT,
  numberField: 'irsaliyeno',
  question: 'Entegratör sunucusuna aktarılsın mı?',
  method: 'efa_eirsaliye_gonder',
  createParams: keyParam,
  successText: 'kodlu e-irsaliye entegratöre aktarıldı.',
  mustBeIn: { method: METHOD, filters: DRAFTS },
  isDone: row => isSent(row, '_key_ent_irsaliye'),
  changesCredit: true,
});
const removeDraftAction = eDocumentAction<EDispatchNoteRow>({
  key: 'taslakSil',
  text: 'Taslak Sil',
  right: 'efa.efa3000.05',
  numberField: 'irsaliyeno',
  question: 'Taslak silinsin mi?',
  method: 'efa_eirsaliye_taslak_sil',
  createParams: keyParam,
  successText: () => 'Taslak silindi.',
  changesCredit: true,
});
/** Sends a dispatch note again whose envelope came back. */
const resendAction = eDocumentAction<EDispatchNoteRow>({
  key: 'modal',
  text: 'Tekrar Gönder',
  right: 'efa.efa3000.06',
  numberField: 'irsaliyeno',
  method: 'efa_eirsaliye_gonder',
  createParams: resendParams(
    'irsaliyeno',
    'efa_eirsaliye_kayitli_kullanici_sorgula',
    () => data.eirsaliye_entegrator_gbpk,
  ),
  successText: 'kodlu e-irsaliye tekrar gönderildi.',
  mustBeIn: { method: METHOD, filters: SENT },
  isDone: row => !hasDeliveryFailed(row),
  changesCredit: true,
});
/** Asks the integrator what has become of a sent dispatch note, which updates its state on the server. */
const inquireAction = eDocumentAction<EDispatchNoteRow>({
  key: 'durumSorgula',
  text: 'Durum Sorgula',
  right: SEND_RIGHT,
  numberField: 'irsaliyeno',
  method: 'efa_irsaliye_durum_sorgula',
  createParams: inquiryParams(
    '_key_ent_irsaliye',
    'irsaliyeno',
    'Özel entegratörden gönderilmemiş irsaliyelerin durumları sorgulanamaz!',
  ),
  successText: 'irsaliye numaralı irsaliyenin durumu güncellendi.',
  changesCredit: true,
});
/**
 * Returns the menu entry that moves an electronic dispatch note to the archive on the server, without asking, shows the
 * outcome and reads the list again. Only users with this `right` see it.
 */
export const archiveDispatchNoteAction = (
  right: string,
  successText: EDocumentAction<EDispatchNoteRow>['successText'],
) =>
  eDocumentAction<EDispatchNoteRow>({
    key: 'irsaliyeArsivle',
    text: 'İrsaliyeyi Arşivle',
    right,
    numberField: 'irsaliyeno',
    method: 'efa_eirsaliye_arsivle',
    createParams: row => ({ eirsaliyekeys: [row._key], extraInfo: row.irsaliyeno }),
    successText,
    changesCredit: true,
  });

const viewAction = viewLinkedAction('_key_scf_irsaliye', VIEW_RIGHT, 'efa0202');

/**
 * The company's own electronic dispatch notes: those to be made, drafts, sent ones, and what their receivers have
 * answered.
 */
export const SentEDispatchNoteList = defineList<EDispatchNoteRow>({
  code: 'Efa3000',
  title: 'E-İrsaliye Giden Kutusu',
  method: METHOD,
  fieldListCode: 'Efa3000',
  rights: { list: listRight, view: 'efa.efa1000.01' },
  searchFields: ['irsaliyeno'],
  row: eDocumentRow('irsaliyeno'),
  record: linkedDispatchNoteForm(VIEW_RIGHT),
  reports: [dispatchNotePdfAction('E-İrsaliye Görüntüle', VIEW_RIGHT)],
  addMenu: [],
  headers: [creditHeader('e-irsaliye')],
  tabs: [
    {
      label: 'GÖNDERİLECEK İRSALİYELER',
      listScreen: 'Scf2210',
      storageName: 'Efa3000Gonderilecek',
      rights: { list: listRight },
      baseRequest: { filters: DISPATCH_NOTES_TO_SEND },
      tapAction: openMenuOnTap,
      rowMenu: [createAction, designAction],
    },
    {
      label: 'İRSALİYE TASLAKLARI',
      storageName: 'Efa3000Taslak',
      baseRequest: { filters: DRAFTS },
      tapAction: openMenuOnTap,
      rowMenu: [sendAction, removeDraftAction, viewAction, designAction],
    },
    {
      label: 'GİDEN KUTUSU',
      storageName: 'Efa3000Giden',
      baseRequest: { filters: SENT },
      options: [archivedOption],
      tapAction: viewAction,
      rowMenu: [viewAction, resendAction, inquireAction, designAction],
    },
    {
      label: 'ALINAN CEVAPLAR',
      storageName: 'Efa3000Cevap',
      baseRequest: { filters: [['turu', 'IN', '7']] },
      options: [archivedOption],
      tapAction: openMenuOnTap,
      rowMenu: [
        viewAction,
        archiveDispatchNoteAction(VIEW_RIGHT, () => 'E-irsaliye arşive kaldırıldı!'),
        designAction,
      ],
      reports: [dispatchNotePdfAction('Cevap Görüntüle', VIEW_RIGHT)],
    },
  ],
});

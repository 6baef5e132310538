/*
 * Sets up the outgoing e-dispatch note list, whose tabs follow a note from commercial record to
 * draft to sent note, with a fourth for answers received. The first tab lists commercial dispatch
 * notes through another list screen; the other three share one server method and are told apart by
 * filters. `create`, `send` and `resend` carry the filters of their tab as `place`, and a `became`
 * test on the row. The operations here are all marked with `credit`, even removing a draft and
 * inquiring.
 */
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import type { DispatchNoteRow } from '@/core/records/documents';
import type { EDispatchNoteRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction, openMenuOnTap } from '@/framework/list/standardActions';
import type { Condition } from '@/framework/list/types';
import { ARCHIVED, inquiry, noteBehind, notePicture, opens, sentRow } from './boxes';
import { creditFor } from './credit';
import { isSent, type Operation, operation } from './operations';
import { cameBack, newEnvelope } from './resend';

const METHOD = 'efa_eirsaliye_listele';
const KINDS: Condition = ['turu', 'IN', '2, 3, 5, 6, 13'];
/**
 * Keeps notes that are tied to another one out of the drafts and the sent notes. The tab of given
 * answers in Efa3010 asks for the opposite, a key other than 0.
 */
const OWN: Condition = ['_key_efa_irsaliye_bagli', '=', 0];
const READY: Condition[] = [
  KINDS,
  ['eirsaliyesenaryosu', 'IN', '0,1,2,3'],
  ['iptal', '=', '-'],
  ['eirsaliyehazirlanacak', '=', 't'],
  ['eirsaliyecevap', '=', 'f'],
];
const DRAFTS: Condition[] = [['durum', 'IN', '2, I'], KINDS, ['_key_ent_irsaliye', '=', 0], OWN];
const SENT: Condition[] = [['durum', '!', '2, I'], KINDS, ['_key_ent_irsaliye', '!', 0], OWN];

const [SEND, VIEW] = ['efa.efa3000.01', 'efa.efa3000.02'];
const list = 'efa.efa1000.00';
const key = (row: EDispatchNoteRow) => ({ keys: [row._key] });

const create = operation<DispatchNoteRow>({
  key: 'gonder',
  text: 'E-İrsaliye Oluştur',
  right: SEND,
  number: 'belgeno2',
  ask: 'numaralı irsaliye imzalanmadan e-irsaliyeye dönüştürülecektir. Onaylıyor musunuz?',
  method: 'efa_eirsaliye_olustur',
  // The row comes from the commercial list, so its key goes out as `irsaliyekeys`; `key()` is for
  // rows that are e-dispatch notes already.
  params: row => ({ irsaliyekeys: [row._key], _key_xsltfile: data.ontanimli__eirsaliyexsltkey }),
  done: () => 'İrsaliye oluşturuldu.',
  place: { method: 'scf_irsaliye_listele', filters: READY },
  became: row => !isYes(row.eirsaliyehazirlanacak),
  credit: true,
});
const send = operation<EDispatchNoteRow>({
  key: 'gonderEirsaliye',
  text: 'E-İrsaliye Gönder',
  right: SEND,
  number: 'irsaliyeno',
  ask: 'Entegratör sunucusuna aktarılsın mı?',
  method: 'efa_eirsaliye_gonder',
  params: key,
  done: 'kodlu e-irsaliye entegratöre aktarıldı.',
  place: { method: METHOD, filters: DRAFTS },
  became: row => isSent(row, '_key_ent_irsaliye'),
  credit: true,
});
const removeDraft = operation<EDispatchNoteRow>({
  key: 'taslakSil',
  text: 'Taslak Sil',
  right: 'efa.efa3000.05',
  number: 'irsaliyeno',
  ask: 'Taslak silinsin mi?',
  method: 'efa_eirsaliye_taslak_sil',
  params: key,
  done: () => 'Taslak silindi.',
  credit: true,
});
/**
 * Shares its server method with `send`, so the params from `newEnvelope` are what sets the two
 * calls apart.
 */
const resend = operation<EDispatchNoteRow>({
  key: 'modal',
  text: 'Tekrar Gönder',
  right: 'efa.efa3000.06',
  number: 'irsaliyeno',
  method: 'efa_eirsaliye_gonder',
  params: newEnvelope(
    'irsaliyeno',
    'efa_eirsaliye_kayitli_kullanici_sorgula',
    () => data.eirsaliye_entegrator_gbpk,
  ),
  done: 'kodlu e-irsaliye tekrar gönderildi.',
  place: { method: METHOD, filters: SENT },
  became: row => !cameBack(row),
  credit: true,
});
/**
 * For a note without `_key_ent_irsaliye`, `inquiry` shows the text given last and returns no
 * params. Otherwise it returns the note's key and number.
 */
const inquire = operation<EDispatchNoteRow>({
  key: 'durumSorgula',
  text: 'Durum Sorgula',
  right: SEND,
  number: 'irsaliyeno',
  method: 'efa_irsaliye_durum_sorgula',
  params: inquiry(
    '_key_ent_irsaliye',
    'irsaliyeno',
    'Özel entegratörden gönderilmemiş irsaliyelerin durumları sorgulanamaz!',
  ),
  done: 'irsaliye numaralı irsaliyenin durumu güncellendi.',
  credit: true,
});
/**
 * Efa3010 calls this too, with its own right and text; `done` borrows its type from `Operation`,
 * so a fixed text and a function both fit. As a `const` it has to stand above `Efa3000`, which
 * calls it while the module loads. Importing it from elsewhere also runs the whole list definition
 * here.
 */
export const archiveNote = (right: string, done: Operation<EDispatchNoteRow>['done']) =>
  operation<EDispatchNoteRow>({
    key: 'irsaliyeArsivle',
    text: 'İrsaliyeyi Arşivle',
    right,
    number: 'irsaliyeno',
    method: 'efa_eirsaliye_arsivle',
    params: row => ({ eirsaliyekeys: [row._key], extraInfo: row.irsaliyeno }),
    done,
    credit: true,
  });

const view = opens('_key_scf_irsaliye', VIEW, 'efa0202');

/** The company's e-dispatch notes: still to be made, made, sent, and what their receivers answered. */
export const Efa3000 = defineList<EDispatchNoteRow>({
  code: 'Efa3000',
  title: 'E-İrsaliye Giden Kutusu',
  method: METHOD,
  fieldListCode: 'Efa3000',
  rights: { list, view: 'efa.efa1000.01' },
  searchFields: ['irsaliyeno'],
  row: sentRow('irsaliyeno'),
  record: noteBehind(VIEW),
  reports: [notePicture('E-İrsaliye Görüntüle', VIEW)],
  addMenu: [],
  headers: [creditFor('e-irsaliye')],
  tabs: [
    {
      label: 'GÖNDERİLECEK İRSALİYELER',
      listScreen: 'Scf2210',
      storageName: 'Efa3000Gonderilecek',
      rights: { list },
      baseRequest: { filters: READY },
      tapAction: openMenuOnTap,
      rowMenu: [create, designAction],
    },
    {
      label: 'İRSALİYE TASLAKLARI',
      storageName: 'Efa3000Taslak',
      baseRequest: { filters: DRAFTS },
      tapAction: openMenuOnTap,
      rowMenu: [send, removeDraft, view, designAction],
    },
    {
      label: 'GİDEN KUTUSU',
      storageName: 'Efa3000Giden',
      baseRequest: { filters: SENT },
      options: [ARCHIVED],
      tapAction: view,
      rowMenu: [view, resend, inquire, designAction],
    },
    {
      label: 'ALINAN CEVAPLAR',
      storageName: 'Efa3000Cevap',
      baseRequest: { filters: [['turu', 'IN', '7']] },
      options: [ARCHIVED],
      tapAction: openMenuOnTap,
      rowMenu: [view, archiveNote(VIEW, () => 'E-irsaliye arşive kaldırıldı!'), designAction],
      reports: [notePicture('Cevap Görüntüle', VIEW)],
    },
  ],
});

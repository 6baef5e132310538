/*
 * Sets up the inbox of e-dispatch notes, with one tab for notes received and one for the answers
 * given. It queries the same server method as Efa3000 and is told apart from it by filters.
 * Accepting and rejecting share the `answer` base and get their params from answers.ts, which
 * turns down a row whose `durum` is neither 6 nor H.
 */
import type { EDispatchNoteRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { accept, reject, sureToAccept } from './answers';
import { ARCHIVED, noteBehind, notePicture, opens, sentRow } from './boxes';
import { creditFor } from './credit';
import { archiveNote } from './Efa3000';
import { operation } from './operations';

const METHOD = 'efa_eirsaliye_listele';
const VIEW = 'efa.efa3010.01';
const PICTURE = 'scf.scf2210.01';

/**
 * `as const` keeps the field name as a literal type, which would otherwise widen to `string`. The
 * empty `filters` don't narrow `place` to a kind or state.
 */
const answer = {
  method: 'efa_eirsaliye_redkabulkismi',
  number: 'irsaliyeno' as const,
  place: { method: METHOD, filters: [] },
};
/**
 * With `durum` 6 or H the user gets a question, and `accept()` builds params with KABUL. In other
 * states `sureToAccept` returns no question, and `accept()` shows the warning instead.
 */
const accepting = operation<EDispatchNoteRow>({
  ...answer,
  key: 'kabul',
  text: 'Kabul Et',
  ask: sureToAccept,
  params: accept(),
  done: 'kodlu e-irsaliye kabuledildi..',
});
/**
 * Has no `ask`, because `reject` opens its own dialog for the reason; if that returns undefined,
 * there are no params.
 */
const rejecting = operation<EDispatchNoteRow>({
  ...answer,
  key: 'reddet',
  text: 'Reddet',
  params: reject('irsaliyeno'),
  done: 'kodlu e-irsaliye reddedildi.',
});
const archive = archiveNote('efa.efa3010.09', 'kodlu e-irsaliye arşive kaldırıldı!');
const view = opens('_key_scf_irsaliye', VIEW, 'efa0202');

/** E-dispatch notes that came in, and what was answered. */
export const Efa3010 = defineList<EDispatchNoteRow>({
  code: 'Efa3010',
  title: 'E-İrsaliye Gelen Kutusu',
  method: METHOD,
  fieldListCode: 'Efa3000',
  filterStorageName: 'Efa3000',
  rights: { list: 'efa.efa3010.00', view: VIEW },
  options: [ARCHIVED],
  searchFields: ['irsaliyeno'],
  row: sentRow('irsaliyeno', 'entegrator_txt'),
  record: noteBehind(VIEW),
  tapAction: view,
  addMenu: [],
  headers: [creditFor('e-irsaliye')],
  tabs: [
    {
      label: 'GELEN İRSALİYELER',
      storageName: 'Efa3010Gelen',
      baseRequest: { filters: [['turu', 'IN', '1']] },
      rowMenu: [accepting, rejecting, view, archive, designAction],
      reports: [notePicture('E-İrsaliye Görüntüle', PICTURE)],
    },
    {
      label: 'VERİLEN CEVAPLAR',
      storageName: 'Efa3010Cevap',
      baseRequest: {
        filters: [
          ['turu', 'IN', '6'],
          ['_key_ent_irsaliye', '!', 0],
          ['_key_efa_irsaliye_bagli', '!', 0],
          ['eirsaliyecevap', '!', 'f'],
        ],
      },
      rowMenu: [view, archive, designAction],
      reports: [notePicture('Cevap Görüntüle', PICTURE)],
    },
  ],
});

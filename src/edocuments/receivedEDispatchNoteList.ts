/*
 * Sets up a list screen with two tabs that read the same server method and are told apart by their
 * filters. Accepting and rejecting are built from one set of shared properties, so both call the
 * same server method and differ in parameters and texts. Only the first tab offers them, while
 * viewing, archiving and the design action stand in both. The actions are created once, when the
 * module loads, and the tabs share them.
 */
import type { EDispatchNoteRow } from '@/core/records/edocuments';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { acceptParams, acceptQuestion, rejectParams } from './answerParams';
import { creditHeader } from './creditHeader';
import { eDocumentAction } from './eDocumentAction';
import {
  archivedOption,
  dispatchNotePdfAction,
  eDocumentRow,
  linkedDispatchNoteForm,
  viewLinkedAction,
} from './listParts';
import { archiveDispatchNoteAction } from './sentEDispatchNoteList';

/**
 * The list of sent dispatch notes reads the same method, so filters alone separate the two
 * screens. Kind 6 occurs in both: there `_key_efa_irsaliye_bagli` must be 0, in the tab of given
 * answers here it must not be 0.
 */
const METHOD = 'efa_eirsaliye_listele';
const VIEW_RIGHT = 'efa.efa3010.01';
const PDF_RIGHT = 'scf.scf2210.01';

const commonToAnswers = {
  method: 'efa_eirsaliye_redkabulkismi',
  numberField: 'irsaliyeno' as const,
  mustBeIn: { method: METHOD, filters: [] },
};
const acceptAction = eDocumentAction<EDispatchNoteRow>({
  ...commonToAnswers,
  key: 'kabul',
  text: 'Kabul Et',
  question: acceptQuestion,
  createParams: acceptParams(),
  successText: 'kodlu e-irsaliye kabuledildi..',
});
/**
 * Has no `question`, unlike accepting. `rejectParams` gets the name of the number's field instead.
 */
const rejectAction = eDocumentAction<EDispatchNoteRow>({
  ...commonToAnswers,
  key: 'reddet',
  text: 'Reddet',
  createParams: rejectParams('irsaliyeno'),
  successText: 'kodlu e-irsaliye reddedildi.',
});
const archiveAction = archiveDispatchNoteAction('efa.efa3010.09', 'kodlu e-irsaliye arşive kaldırıldı!');
/**
 * Also the list's `tapAction`, so tapping a row does the same as choosing this menu entry.
 */
const viewAction = viewLinkedAction('_key_scf_irsaliye', VIEW_RIGHT, 'efa0202');

/** Electronic dispatch notes from suppliers, which users accept or reject, and the answers that were given. */
export const ReceivedEDispatchNoteList = defineList<EDispatchNoteRow>({
  code: 'Efa3010',
  title: 'E-İrsaliye Gelen Kutusu',
  method: METHOD,
  fieldListCode: 'Efa3000',
  filterStorageName: 'Efa3000',
  rights: { list: 'efa.efa3010.00', view: VIEW_RIGHT },
  options: [archivedOption],
  searchFields: ['irsaliyeno'],
  row: eDocumentRow('irsaliyeno', 'entegrator_txt'),
  record: linkedDispatchNoteForm(VIEW_RIGHT),
  tapAction: viewAction,
  addMenu: [],
  headers: [creditHeader('e-irsaliye')],
  tabs: [
    {
      label: 'GELEN İRSALİYELER',
      storageName: 'Efa3010Gelen',
      baseRequest: { filters: [['turu', 'IN', '1']] },
      rowMenu: [acceptAction, rejectAction, viewAction, archiveAction, designAction],
      reports: [dispatchNotePdfAction('E-İrsaliye Görüntüle', PDF_RIGHT)],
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
      rowMenu: [viewAction, archiveAction, designAction],
      reports: [dispatchNotePdfAction('Cevap Görüntüle', PDF_RIGHT)],
    },
  ],
});

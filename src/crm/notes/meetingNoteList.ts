import { today } from '@/core/days';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, type Key } from '@/core/keys';
import type { MeetingNoteRow } from '@/core/records/crm';
import { newOpportunityAction } from '@/crm/prospects/newOpportunityAction';
import { appServices } from '@/framework/appServices';
import { defineList } from '@/framework/list/defineList';
import {
  defaultMenu,
  reportAction,
  screenAction,
  showPhotos,
  standardRights,
} from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { newTaskAction } from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Returns key, code and name of the account that the note is about. */
const accountOfNote = ({ _key_scf_carikart, cariunvan, carikodu }: MeetingNoteRow) => ({
  _key: _key_scf_carikart,
  unvan: cariunvan,
  carikartkodu: carikodu,
});
/** Returns the account as forms of new records take it. */
const accountParameter = (row: MeetingNoteRow) => ({ carikartkodu: accountOfNote(row) });

/**
 * Returns the action with a condition: if the note has such a record already, `refusal` is shown and nothing happens.
 * `linkedKeyOf` returns that record's key.
 */
const unlessLinked = (
  action: ListAction<MeetingNoteRow>,
  linkedKeyOf: (row: MeetingNoteRow) => Key,
  refusal: string,
): ListAction<MeetingNoteRow> => ({
  ...action,
  run: (row, list) =>
    hasKey(linkedKeyOf(row)) ? infoPanel.updatePanel(refusal, 'Error') : action.run(row, list),
});

const taskParameters = (row: MeetingNoteRow) => ({
  ...accountParameter(row),
  aciklama: row.konu,
  note: row.note,
});

const addTaskAction = unlessLinked(
  newTaskAction(taskParameters),
  row => row._key_gts_gorev,
  'Görüşmeye bağlı görev mevcut!',
);

/** Opens a new service form about what was said and, once that is saved, links the note to it. */
const addServiceFormAction = unlessLinked(
  {
    key: 'servis_formu_ekle',
    text: 'Servis Formu Ekle',
    right: 'shy.shy1000.02',
    screen: 'Shy1001',
    async run(row, list) {
      const link = (form: unknown) =>
        list.sendRowChange(row, 'gts_notlar_guncelle', {
          kart: { _key: row._key, _key_shy_servisformu: form },
        });
      const aciklama = [row.konu, row.note].filter(Boolean).join(' - ');
      const answer = await appServices.openScreen('Shy1001', {
        mod: 'New',
        title: 'Servis Formu',
        parameters: { ...accountParameter(row), aciklama, isCallbackActive: true },
        onRecoveredRecord: link,
        ...(list.fiscalPeriod && { donem_kodu: list.fiscalPeriod }),
      });
      if (answer) await link(answer.key);
    },
  },
  row => row._key_shy_servisformu,
  'Görüşmeye bağlı servis formu mevcut!',
);

/** Opens a new calendar entry for today with the note's subject and text. */
const addCalendarEntryAction = screenAction<MeetingNoteRow>(
  'Sis4001',
  'Takvime Ekle',
  row => ({
    __mod: 'New',
    date: today(),
    duzenleAciklama: [row.konu && `Konu :${row.konu}`, row.note && `Not :${row.note}`]
      .filter(Boolean)
      .join('\n'),
    title: 'Takvim girdisi',
  }),
  { key: 'takvim_ekle', right: 'gen.sis.sis4100.02' },
);

/** Opens the photos of the note's task, because notes have none of their own. Without a task the user is told so. */
const taskPhotosAction: ListAction<MeetingNoteRow> = {
  key: 'resim_ekle',
  text: 'Resim Ekle',
  run: (row, list) =>
    hasKey(row._key_gts_gorev)
      ? showPhotos('gts_gorev', { ...row, _key: row._key_gts_gorev }, list)
      : infoPanel.updatePanel('Görüşmeye bağlı görev yok.', 'Warning'),
};

/** Notes about meetings and calls with customers. Tasks, opportunities and service forms can be made from them. */
export const MeetingNoteList = defineList<MeetingNoteRow>({
  code: 'Gts2000',
  title: 'Görüşme Notları Listesi',
  method: 'gts_notlar_listele',
  rights: standardRights('gts.gts2000'),
  searchFields: ['ilgilikullaniciadi', 'tarih'],
  row: {
    nameField: 'note',
    design: rowDesign(
      [
        'gorevno #FF6D00 12 left 3',
        '"İlg.Kul:"+ilgilikullaniciadi #FF6D00 12 center 4',
        'tarih+"-"+saat #00994C 14 right 4',
      ],
      ['gorevbilgisi #1E8CCC 12 left 5', 'yok', 'gorusmesekli_txt black 12 right 2'],
      ['carikodu+cariunvan black 12 left 5', 'yok', '"Harcanan Zaman" black 10 right 2'],
      [
        '"Konu:"+konu black 12 italic left 5',
        'yok',
        'harcananzaman+harcananzamanturu_txt black 14 right 2 sayi',
      ],
      ['"Not:"+note black 12 italic left 5', 'yok', 'yok'],
    ),
  },
  record: recordForms.meetingNote,
  rowMenu: defaultMenu(
    addTaskAction,
    newOpportunityAction(accountOfNote),
    addServiceFormAction,
    addCalendarEntryAction,
    taskPhotosAction,
  ),
  reports: [reportAction('gts2000a', 'Görüşme Notları Listesi', () => ({}), 'gts.gts2000.01')],
  remove: { method: 'gts_notlar_sil', entityName: 'Görüşme Notu' },
});

/*
 * Defines the list of meeting notes and the menu entries that make other records from a note. The
 * entries turn the row into parameters for another screen. Those for a task and a service form go
 * through `once`, which looks at the key that the row already holds and refuses a second record.
 * The service form is the one entry here that writes back to the note itself, through `link`.
 */
import { today } from '@/core/days';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, type Key } from '@/core/keys';
import type { MeetingNoteRow } from '@/core/records/crm';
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
import { newOpportunity } from '../prospects/newOpportunity';

const accountOf = ({ _key_scf_carikart, cariunvan, carikodu }: MeetingNoteRow) => ({
  _key: _key_scf_carikart,
  unvan: cariunvan,
  carikartkodu: carikodu,
});
/**
 * `carikartkodu` stands on two levels: outside it holds the whole account object, inside that
 * object the account's code from `carikodu`.
 */
const account = (row: MeetingNoteRow) => ({ carikartkodu: accountOf(row) });

/** A note leads to one of each: where there is one already, that is said. */
const once = (
  entry: ListAction<MeetingNoteRow>,
  of: (row: MeetingNoteRow) => Key,
  refusal: string,
): ListAction<MeetingNoteRow> => ({
  ...entry,
  // Must follow the spread, or the entry's own `run` would win and the check would be skipped. The
  // original is still reached through `entry.run`.
  run: (row, list) => (hasKey(of(row)) ? infoPanel.updatePanel(refusal, 'Error') : entry.run(row, list)),
});

/** What was said is what is to be done. */
const subject = (row: MeetingNoteRow) => ({ ...account(row), aciklama: row.konu, note: row.note });

const task = once(newTaskAction(subject), row => row._key_gts_gorev, 'Görüşmeye bağlı görev mevcut!');

const serviceForm = once(
  {
    key: 'servis_formu_ekle',
    text: 'Servis Formu Ekle',
    right: 'shy.shy1000.02',
    screen: 'Shy1001',
    async run(row, list) {
      // Used in two places: as `onRecoveredRecord` for the opened screen, and below with the key
      // of the answer. Both ways write the form's key into the note `row._key`.
      const link = (form: unknown) =>
        list.sendRowChange(row, 'gts_notlar_guncelle', {
          kart: { _key: row._key, _key_shy_servisformu: form },
        });
      // Leaves out empty parts together with their separator: "Fiyat" and "" give "Fiyat", not
      // "Fiyat - ".
      const aciklama = [row.konu, row.note].filter(Boolean).join(' - ');
      const answer = await appServices.openScreen('Shy1001', {
        mod: 'New',
        title: 'Servis Formu',
        parameters: { ...account(row), aciklama, isCallbackActive: true },
        onRecoveredRecord: link,
        ...(list.fiscalPeriod && { donem_kodu: list.fiscalPeriod }),
      });
      // Without an answer there is no key to store, so the note is left unlinked here.
      if (answer) await link(answer.key);
    },
  },
  row => row._key_shy_servisformu,
  'Görüşmeye bağlı servis formu mevcut!',
);

/**
 * Subject and text each get a labelled line, and an empty one gets none: with the subject "Fiyat"
 * and no text, `duzenleAciklama` is "Konu :Fiyat" without a line break.
 */
const calendarEntry = screenAction<MeetingNoteRow>(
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

/** Pictures are kept with the task that the talk was about. */
const pictures: ListAction<MeetingNoteRow> = {
  key: 'resim_ekle',
  text: 'Resim Ekle',
  // The row is copied with the task's key in place of its own, so that the key fits the table name
  // `gts_gorev`. The row in the list keeps its key.
  run: (row, list) =>
    hasKey(row._key_gts_gorev)
      ? showPhotos('gts_gorev', { ...row, _key: row._key_gts_gorev }, list)
      : infoPanel.updatePanel('Görüşmeye bağlı görev yok.', 'Warning'),
};

export const Gts2000 = defineList<MeetingNoteRow>({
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
  rowMenu: defaultMenu(task, newOpportunity(accountOf), serviceForm, calendarEntry, pictures),
  reports: [reportAction('gts2000a', 'Görüşme Notları Listesi', () => ({}), 'gts.gts2000.01')],
  remove: { method: 'gts_notlar_sil', entityName: 'Görüşme Notu' },
});

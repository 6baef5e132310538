import { hasKey } from '@/core/keys';
import type {
  GuestComment,
  GuestCommentRow,
  HotelDepartment,
  HotelNote,
  HotelNoteRow,
  ReservationRow,
} from '@/core/records/hotel';
import { resultOf } from '@/core/webservice';
import { defineForm } from '@/framework/form/defineForm';
import { startOnHotelDay } from '@/framework/form/hotelDay';
import { skipRuleIf } from '@/framework/form/skipRuleIf';
import { isCopyOfFutureRecord } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/defineList';
import { recordForm, reportAction, standardRights } from '@/framework/list/standardActions';
import { stayOfOpeningScreen } from '@/hotel/folio/slipValues';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';
import { roomOfOpeningScreen } from '@/hotel/rooms/newReport';

/** What guests have said about the hotel, with their points. */
export const GuestCommentList = defineList<GuestCommentRow>({
  code: 'Ote1120',
  title: 'Misafir Yorumları Listesi',
  method: 'ote_misafiryorum_listele',
  rights: standardRights('ote.ote1120'),
  searchFields: ['misafiradisoyadi', 'yorumtext', 'puan'],
  row: {
    nameField: 'yorumtext',
    design: hotelRowDesign(
      ['rezno+"-"+odano', '', 'misafiradisoyadi+"/"+puan sayi'],
      [],
      ['tarih+"/"+departmanadi', '', 'yorumtext'],
    ),
  },
  record: recordForm('Ote1121', 'Misafir Yorumu'),
  remove: { method: 'ote_misafiryorum_sil', entityName: 'Misafir Yorumu' },
  reports: [reportAction('ote1120a', 'Misafir Yorumları', () => ({}), 'ote.ote1120.00')],
});

/** A guest's comment about a department, with one to five points. */
export const GuestCommentForm = defineForm<GuestComment>({
  code: 'Ote1121',
  title: 'Misafir Yorumu',
  template: ['ote1121', 'SHS'],
  api: 'ote_misafiryorum',
  initialValues: form => ({
    _key_ote_departman: 0,
    puan: 1,
    ...stayOfOpeningScreen(form),
  }),
  fieldStates: ({ values }) => ({
    _key_ote_departman: values.$departments && { widgetType: 'combo', choices: values.$departments },
    puan: { widgetType: 'combo', choices: [1, 2, 3, 4, 5].map(stars => [stars, '*'.repeat(stars)]) },
  }),
  rules: [
    startOnHotelDay('tarih'),
    {
      on: 'open',
      async run(_, app) {
        const rows = resultOf(await app.callServer<HotelDepartment[]>('ote_departman_listele'));
        if (!rows) return;
        const choices = rows.map(row => [row._key, `${row.kodu} / ${row.aciklama}`]);
        return { set: { $departments: [[0, 'Belirtilmemiş'], ...choices] } };
      },
    },
  ],
});

/** Notes of the staff about stays and rooms. */
export const HotelNoteList = defineList<HotelNoteRow>({
  code: 'Ote1700',
  title: 'Not Listesi',
  method: 'ote_notlar_listele',
  rights: standardRights('ote.ote1700'),
  searchFields: ['aciklama', 'odano', 'kimden'],
  row: {
    nameField: 'aciklama',
    design: hotelRowDesign(
      ['durum+"-"+turu', '', 'misafirbilgisi+"/"+odano'],
      [],
      ['tarih+"/"+saat', '', 'aciklama'],
    ),
  },
  record: recordForm('Ote1701', 'Misafir Notu'),
  remove: { method: 'ote_notlar_sil', entityName: 'Not' },
  reports: [reportAction('ote1700a', 'Not Listesi', () => ({}), 'ote.ote1700.00')],
});

/** A note about a stay or a room. Choosing another stay also sets its room. */
export const HotelNoteForm = defineForm<HotelNote>({
  code: 'Ote1701',
  title: 'Misafir Notu',
  template: ['ote1701', 'SHS'],
  api: 'ote_notlar',
  initialValues: form => ({
    ...roomOfOpeningScreen(form),
    ...(hasKey(form.screenParams.keyNo) && {
      _key_ote_rezervasyonkarti: { _key: form.screenParams.keyNo, rezno: form.screenParams.misafiradisoyadi },
    }),
  }),
  rules: [
    skipRuleIf(startOnHotelDay('tarih'), isCopyOfFutureRecord),
    {
      on: '_key_ote_rezervasyonkarti',
      run: (_form, _app, { row }: { row?: Partial<ReservationRow> }) =>
        row && {
          set: {
            _key_ote_oda: hasKey(row._key_ote_oda) ? { _key: row._key_ote_oda, odano: row.odano } : null,
          },
        },
    },
  ],
});

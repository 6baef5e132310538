import type { PeriodicRoomTask, PeriodicRoomTaskRow } from '@/core/records/hotel';
import { defineForm } from '@/framework/form/defineForm';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';

const title = 'Periyodik Oda İşlemleri';

/** What is done in rooms at regular times, such as cleaning the carpets. */
export const PeriodicRoomTaskList = defineList<PeriodicRoomTaskRow>({
  code: 'Ote3400',
  title,
  method: 'ote_oda_periyodikislemler_listele',
  rights: standardRights('ote.ote3400'),
  searchFields: ['kodu'],
  options: [{ ...statusOption('Aktif-Pasif'), initialValue: undefined }],
  row: {
    nameField: 'kodu',
    design: hotelRowDesign(
      ['kodu', 'aciklama', 'odatipleri+odalar'],
      [],
      ['peryod', '', 'ekleyenkullaniciadi'],
    ),
  },
  record: recordForm('Ote3401', title),
  remove: { method: 'ote_oda_periyodikislemler_sil', entityName: title },
});

/** A regular task: in which rooms, and how often. */
export const PeriodicRoomTaskForm = defineForm<PeriodicRoomTask>({
  code: 'Ote3401',
  title,
  template: ['ote3401', 'SHS'],
  api: 'ote_oda_periyodikislemler',
  emptiedInCopy: ['kodu'],
});

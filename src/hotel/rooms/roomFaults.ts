import { data } from '@/core/data';
import type { Room, RoomFault, RoomFaultRow } from '@/core/records/hotel';
import type { Linked } from '@/core/records/values';
import { defineForm } from '@/framework/form/defineForm';
import { valueName } from '@/framework/form/template';
import type { FormDefinition } from '@/framework/form/types';
import { lockedWhen } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/defineList';
import { pushScreen } from '@/framework/list/openRecord';
import { newRecordAction, recordForm, reportAction, standardRights } from '@/framework/list/standardActions';
import { type Choice, type ListContext, NO_RESTRICTION } from '@/framework/list/types';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';
import { initialReportTime, reportCopyNowRule, roomOfOpeningScreen } from './newReport';

const title = 'Arıza-Bakım Formu';
const FAULT_STATES: Choice[] = [
  ['B', 'Bekliyor'],
  ['Ç', 'Çözüldü'],
  ['X', 'Çözülemiyor'],
];
/** Returns the fault as a parameter for reports, by number and by name. */
const reportParameters = ({ _key, fisno, adi }: RoomFaultRow) => ({
  fisno: { _key, fisno },
  adi: { _key, adi },
});

/** Faults in rooms; at first only those that wait to be repaired. Opened from a room it has all that room's faults. */
export const RoomFaultList = defineList<RoomFaultRow>({
  code: 'Ote3200',
  title: 'Arıza Bakım Formu Listesi',
  method: 'ote_arizaformu_listele',
  rights: standardRights('ote.ote3200'),
  baseRequest: ({ screenParams: { props } }) =>
    props.filterOdaNo ? { filters: [['odano', '=', props.filterOdaNo]] } : {},
  searchFields: ['fisno'],
  options: [
    {
      key: 'durum',
      title: 'Bekliyor/Çözüldü/Çözülemiyor',
      choices: (list: ListContext): Choice[] => [
        ...(list.screenParams.props.filterOdaNo ? ([[NO_RESTRICTION, 'Hepsi']] as Choice[]) : []),
        ...FAULT_STATES,
      ],
      initialValue: (list: ListContext) => (list.screenParams.props.filterOdaNo ? NO_RESTRICTION : 'B'),
      requestPart: (state: unknown) =>
        state === NO_RESTRICTION ? {} : { filters: [['durum', state === 'Ç' ? '' : '=', state]] },
      ignoredWhenFiltered: true,
    },
  ],
  row: {
    nameField: 'fisno',
    design: hotelRowDesign(['fisno', '', 'odano'], [], ['arizaaciklama', '', 'durum']),
    valueTexts: { durum: Object.fromEntries(FAULT_STATES) },
  },
  record: recordForm('Ote3201', title),
  addMenu: [
    newRecordAction('ariza', title, {}),
    {
      key: 'toplu',
      text: 'Toplu Arıza Formu',
      right: 'add',
      screen: 'Ote3201Toplu',
      run: (_, list) =>
        pushScreen(
          'Ote3201Toplu',
          { mod: 'New', title: 'Toplu Arıza Formu', parameters: list.screenParams.newRecordParameters },
          list,
        ),
    },
  ],
  remove: { method: 'ote_arizaformu_sil', entityName: 'Arıza Bakım Formu' },
  reports: [
    reportAction('ote3201a', 'Arıza Formu', reportParameters, 'ote.ote3200.01'),
    reportAction('ote3200a', 'Arıza Formları Listesi', reportParameters, 'ote.ote3200.01'),
  ],
});

/** What the forms for one room and for several have in common. */
const commonDefinition = {
  title,
  template: ['ote3201', 'SHS'],
} satisfies Partial<FormDefinition<RoomFault>>;

/** A fault in a room, and how it was solved. When and by whom can be filled in once its state is "Çözüldü" (solved). */
export const RoomFaultForm = defineForm<RoomFault>({
  ...commonDefinition,
  code: 'Ote3201',
  leadingFields: ['_key_ote_oda', 'arizaaciklama'],
  api: 'ote_arizaformu',
  emptiedInCopy: ['fisno', 'cozumtarihi', 'cozumsaati', 'cozenpersonel'],
  initialValues: form => ({
    bildiren: data.user_name,
    ...initialReportTime(form, 'tarih', 'saat'),
    ...roomOfOpeningScreen(form),
  }),
  fieldStates: ({ values }) => lockedWhen('cozumtarihi cozumsaati cozenpersonel', values.durum !== 'Ç'),
  // A copy is a new fault, which waits to be repaired.
  rules: [reportCopyNowRule<RoomFault>('tarih', 'saat', () => ({ bildiren: data.user_name, durum: 'B' }))],
});

/** A fault in several rooms; a stored one is about one of them. */
interface FaultInRooms extends Omit<RoomFault, '_key_ote_oda'> {
  _key_ote_oda: Linked<Room> | Linked<Room>[];
}

/** The same fault in several rooms. The server makes one record for each room. */
export const FaultInRoomsForm = defineForm<FaultInRooms>({
  ...commonDefinition,
  code: 'Ote3201Toplu',
  listScreen: 'Ote3200',
  api: {
    read: 'ote_arizaformu_getir',
    add: (body, _, send) =>
      send('ote_toplu_arizaformu_ekle', { kart: { ...body, odakeys: body._key_ote_oda } }),
    change: 'ote_arizaformu_guncelle',
    copy: 'ote_arizaformu_ekle',
  },
  adaptPages(pages, form) {
    if (form.mode === 'New')
      for (const field of pages[0]?.alanlar ?? [])
        if (valueName(field.fieldname) === '_key_ote_oda') field.widgettype = 'mlookup';
  },
  initialValues: form => {
    const { _key_ote_oda: room } = roomOfOpeningScreen(form);
    return { ...initialReportTime(form, 'tarih', 'saat'), ...(room && { _key_ote_oda: [room] }) };
  },
});

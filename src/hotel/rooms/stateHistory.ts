import type { HousekeepingCheck, RoomStateChangeRow } from '@/core/records/hotel';
import { defineList } from '@/framework/list/defineList';
import { designAction, reportAction } from '@/framework/list/standardActions';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';

/** Which states a room has had, and since when. Opened from a room it has only that one's. */
export const RoomStateHistoryList = defineList<RoomStateChangeRow>({
  code: 'Ote3010',
  title: 'Oda Durum Listesi',
  method: 'ote_oda_durumtarihcesi_listele',
  rights: { list: 'ote.ote3200.00' },
  baseRequest: ({ screenParams: { props } }) =>
    props.filterOdaNo ? { filters: [['_key_ote_oda', '=', props.odaKey]] } : {},
  searchFields: ['fisno', '_key_ote_oda'],
  row: {
    nameField: 'odano',
    design: hotelRowDesign(
      ['odadurum+peryodikislemturu', '', 'odano'],
      [],
      ['tarih', 'saat', 'ekleyenkullaniciadi'],
    ),
    valueTexts: {
      odadurum: { K: 'KİRLİ', T: 'TEMİZ', M: 'KONTROLE HAZIR', R: 'RAHATSIZ ETMEYİN', A: 'ARIZALI' },
    },
  },
  tapAction: null,
  rowMenu: [designAction],
});

/** Checks of the rooms by housekeeping, to be looked at and printed. */
export const HousekeepingCheckList = defineList<HousekeepingCheck>({
  code: 'Ote3020',
  title: 'Housekeeper Kontrol Formları',
  method: 'ote_hk_kontrolfisi_listele',
  rights: { list: 'ote.ote3020.00' },
  searchFields: ['hazirlayan'],
  row: {
    nameField: 'hazirlayan',
    design: hotelRowDesign(['hazirlayan', '', 'onaylayan'], ['saat'], ['tarih', '', 'ekleyenkullaniciadi']),
  },
  tapAction: null,
  rowMenu: [designAction],
  reports: [
    reportAction(
      'ote3021a',
      'Housekeeper Kontrol Formu',
      ({ _key, tarih }) => ({ tarih: { _key, tarih } }),
      'ote.ote3020.00',
    ),
  ],
});

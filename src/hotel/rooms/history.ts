import { defineList } from '@/framework/list/define';
import { report, rowDesign } from '@/framework/list/entries';
import { grid } from '../grid';

/** What state a room was in, and since when. A room opens it for itself. */
export const Ote3010 = defineList({
  code: 'Ote3010',
  title: 'Oda Durum Listesi',
  method: 'ote_oda_durumtarihcesi_listele',
  rights: { list: 'ote.ote3200.00' },
  base: ({ opening: { props } }) =>
    props.filterOdaNo ? { filters: [['_key_ote_oda', '=', props.odaKey]] } : {},
  search: ['fisno', '_key_ote_oda'],
  row: {
    name: 'odano',
    design: grid(['odadurum+peryodikislemturu', '', 'odano'], [], ['tarih', 'saat', 'ekleyenkullaniciadi']),
    words: {
      odadurum: { K: 'KİRLİ', T: 'TEMİZ', M: 'KONTROLE HAZIR', R: 'RAHATSIZ ETMEYİN', A: 'ARIZALI' },
    },
  },
  tap: null,
  menu: [rowDesign],
});

export const Ote3020 = defineList({
  code: 'Ote3020',
  title: 'Housekeeper Kontrol Formları',
  method: 'ote_hk_kontrolfisi_listele',
  rights: { list: 'ote.ote3020.00' },
  search: ['hazirlayan'],
  row: {
    name: 'hazirlayan',
    design: grid(['hazirlayan', '', 'onaylayan'], ['saat'], ['tarih', '', 'ekleyenkullaniciadi']),
  },
  tap: null,
  menu: [rowDesign],
  reports: [
    report(
      'ote3021a',
      'Housekeeper Kontrol Formu',
      ({ _key, tarih }) => ({ tarih: { _key, tarih } }),
      'ote.ote3020.00',
    ),
  ],
});

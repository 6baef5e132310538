import { keyOf } from '@/core/keys';
import { defineForm } from '@/framework/form/define';
import { closed } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/define';
import { five, form, report } from '@/framework/list/entries';
import type { Choice } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { grid } from '../grid';
import { openedRoom, reportedAnew, reportedNow } from './room';

const title = 'Kayıp Eşya Kartı';
const STATES: Choice[] = [
  ['K', 'Kayıp'],
  ['B', 'Bulundu'],
  ['T', 'Teslim Edildi'],
];

/** What guests lost, what was found, and what was handed back. */
export const Ote3100 = defineList({
  code: 'Ote3100',
  title: 'Kayıp Bulundu Listesi',
  method: 'ote_kayipesya_listele',
  rights: five('ote.ote3100'),
  search: ['_key_ote_oda', 'kayipesyabilgisi'],
  options: [{ key: 'durum', title: 'Kayıp/Bulundu/Teslim Edildi', choices: STATES, start: 'K' }],
  row: {
    name: 'kayipesyabilgisi',
    design: grid(['odano'], ['', 'kayipesyabilgisi'], ['misafiradisoyadi']),
  },
  record: form('Ote3101', title),
  remove: { method: 'ote_kayipesya_sil', entity: title },
  reports: [
    report(
      'ote3100a',
      'Kayıp Bulundu Listesi',
      ({ _key, tarih }) => ({ tarih: { _key, tarih } }),
      'ote.ote3100.00',
    ),
  ],
  functional: {
    row: {
      name: 'kayipesyabilgisi',
      words: { durum: Object.fromEntries(STATES) },
      design: design(
        ['odano #FF6D00 14 left 1', 'durum #FF6D00 14 center 1', 'bildirimtarihi #00994C 14 right 1 bold'],
        ['bildirimsaati black 14 left 1', 'kayipesyabilgisi black 14 left 1', 'nerede black 12 right 1'],
        ['misafiradisoyadi #1E8CCC 14 left 2', 'note black 14 center 1', 'bulan black 14 right 2 bold'],
      ),
    },
  },
});

export const Ote3101 = defineForm({
  code: 'Ote3101',
  lead: ['kayipesyabilgisi'],
  title,
  template: ['ote3101', 'SHS'],
  api: 'ote_kayipesya',
  clears: ['teslimeden', 'teslimtarihi'],
  first: f => ({ ...reportedNow(f, 'bildirimtarihi', 'bildirimsaati'), ...openedRoom(f) }),
  // Who found it is known from then on; who took it back, when it has gone.
  look: ({ v }) => ({
    ...closed('bulan', v.durum !== 'B' && v.durum !== 'T'),
    ...closed('teslimeden teslimtarihi', v.durum !== 'T'),
  }),
  // Only its source was handed back.
  rules: [
    reportedAnew('bildirimtarihi', 'bildirimsaati', ({ v }) =>
      keyOf(v.durum) === 'T' ? { durum: 'B' } : {},
    ),
  ],
});

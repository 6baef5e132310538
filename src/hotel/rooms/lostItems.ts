import { keyOf } from '@/core/keys';
import type { LostItem, LostItemRow } from '@/core/records/hotel';
import { defineForm } from '@/framework/form/defineForm';
import { lockedWhen } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/defineList';
import { recordForm, reportAction, standardRights } from '@/framework/list/standardActions';
import type { Choice } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';
import { initialReportTime, reportCopyNowRule, roomOfOpeningScreen } from './newReport';

const title = 'Kayıp Eşya Kartı';
const LOST_ITEM_STATES: Choice[] = [
  ['K', 'Kayıp'],
  ['B', 'Bulundu'],
  ['T', 'Teslim Edildi'],
];

/** What guests have lost, what was found, and what was handed back to them. */
export const LostItemList = defineList<LostItemRow>({
  code: 'Ote3100',
  title: 'Kayıp Bulundu Listesi',
  method: 'ote_kayipesya_listele',
  rights: standardRights('ote.ote3100'),
  searchFields: ['_key_ote_oda', 'kayipesyabilgisi'],
  options: [
    { key: 'durum', title: 'Kayıp/Bulundu/Teslim Edildi', choices: LOST_ITEM_STATES, initialValue: 'K' },
  ],
  row: {
    nameField: 'kayipesyabilgisi',
    design: hotelRowDesign(['odano'], ['', 'kayipesyabilgisi'], ['misafiradisoyadi']),
  },
  record: recordForm('Ote3101', title),
  remove: { method: 'ote_kayipesya_sil', entityName: title },
  reports: [
    reportAction(
      'ote3100a',
      'Kayıp Bulundu Listesi',
      ({ _key, tarih }) => ({ tarih: { _key, tarih } }),
      'ote.ote3100.00',
    ),
  ],
  functional: {
    row: {
      nameField: 'kayipesyabilgisi',
      valueTexts: { durum: Object.fromEntries(LOST_ITEM_STATES) },
      design: rowDesign(
        ['odano #FF6D00 14 left 1', 'durum #FF6D00 14 center 1', 'bildirimtarihi #00994C 14 right 1 bold'],
        ['bildirimsaati black 14 left 1', 'kayipesyabilgisi black 14 left 1', 'nerede black 12 right 1'],
        ['misafiradisoyadi #1E8CCC 14 left 2', 'note black 14 center 1', 'bulan black 14 right 2 bold'],
      ),
    },
  },
});

/** Something that was lost or found. A copy of an item that was handed back begins as found. */
export const LostItemForm = defineForm<LostItem>({
  code: 'Ote3101',
  leadingFields: ['kayipesyabilgisi'],
  title,
  template: ['ote3101', 'SHS'],
  api: 'ote_kayipesya',
  emptiedInCopy: ['teslimeden', 'teslimtarihi'],
  initialValues: form => ({
    ...initialReportTime(form, 'bildirimtarihi', 'bildirimsaati'),
    ...roomOfOpeningScreen(form),
  }),
  // Who has found the item can be filled in once it is found, the rest once it is handed back.
  fieldStates: ({ values }) => ({
    ...lockedWhen('bulan', values.durum !== 'B' && values.durum !== 'T'),
    ...lockedWhen('teslimeden teslimtarihi', values.durum !== 'T'),
  }),
  rules: [
    reportCopyNowRule<LostItem>('bildirimtarihi', 'bildirimsaati', ({ values }) =>
      keyOf(values.durum) === 'T' ? { durum: 'B' } : {},
    ),
  ],
});

/*
 * Declares a list of delivery companies and a list of sent parcels, both without a record form.
 * The parcel list takes its state filter and the texts in its rows from one table, so the words
 * the user picks from are those shown.
 */
import type { ParcelRow, ParcelServiceRow } from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Pairs of stored code and text. The parcel list offers them in this order as choices and also
 * turns them into a lookup, where G gives 'Gönderildi'. That list starts with G chosen, so
 * removing or renaming this code means changing `initialValue` too.
 */
const STATES: [string, string][] = [
  ['H', 'Hazırlanıyor'],
  ['G', 'Gönderildi'],
  ['U', 'Ulaştı'],
  ['X', 'İptal Edildi'],
];

/** Companies that deliver parcels. Only to look at. */
export const ParcelServiceList = defineList<ParcelServiceRow>({
  code: 'Krg1000',
  title: 'Kargo Firmaları',
  method: 'krg_firma_listele',
  rights: { list: 'krg.krg1000.00' },
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #FF6D00 14 left 1', 'aciklama black 14 left 1'],
      ['koodemeplaniack black 14 left 1', 'kapidaodemefiyati+unvan black 14 left 1'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});

/** Parcels that were sent, and how far they have got. Only to look at. */
export const ParcelList = defineList<ParcelRow>({
  code: 'Krg1100',
  title: 'Gönderi Fişleri',
  method: 'krg_gonderifisi_listele',
  rights: { list: 'krg.krg1100.00' },
  options: [{ key: 'durum', title: 'Teslim Durumu', choices: STATES, initialValue: 'G' }],
  row: {
    nameField: 'fisno',
    valueTexts: { durum: Object.fromEntries(STATES) },
    design: rowDesign(
      ['fisno #FF6D00 14 left 2', 'yok', 'tarih black 14 right 2'],
      ['durum black 14 left 1', 'turu black 14 center 1', 'odemesekli+unvan black 14 right 1'],
      ['kargofirmasiaciklama black 14 left 3', 'kapidaodemefiyati+unvan black 14 left 1', 'yok'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});

/*
 * Defines the lists from which a hotel's code records are picked: meal plans, markets, room
 * features, departments, booking sources, VIP codes, newspapers, deposit items, fault codes,
 * employees and booked services. Each constant is what defineList returns for one server method,
 * with its rights, search fields and row design. All of them spread the same base, which turns off
 * the tap and leaves the row design as the only menu entry. Nothing here runs later or keeps
 * state; the definitions are built once, when the module loads.
 */
import type {
  HotelCode,
  HotelDepartment,
  HotelEmployee,
  HotelServiceBooking,
  MealPlan,
  RoomFeature,
} from '@/core/records/hotel';
import { ACTIVE_TEXTS, statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { grid, readOnly } from '../grid';

/**
 * Spread first in each list, so a key that a list sets itself wins over this one. The spread is
 * shallow: all lists share this one rowMenu array, and changing it in place would change them all.
 */
const picked = { tapAction: null, rowMenu: [designAction] };
/**
 * For records whose fields are kodu and aciklama. "as const" keeps nameField the literal 'kodu'
 * instead of any string.
 */
const code = { nameField: 'kodu', design: grid(['kodu'], ['aciklama']) } as const;

/**
 * Can't use the shared row, because its code is in pansiyonkodu.
 */
export const Ote9070 = defineList<MealPlan>({
  ...picked,
  code: 'Ote9070',
  title: 'Pansiyon Listesi',
  method: 'ote_pansiyon_listele',
  rights: { list: 'ote.ote9070.00' },
  searchFields: ['pansiyonkodu'],
  row: { nameField: 'pansiyonkodu', design: grid(['pansiyonkodu'], ['aciklama']) },
});

export const Ote9080 = defineList<HotelCode>({
  ...picked,
  code: 'Ote9080',
  title: 'Pazar Tanımları',
  method: 'ote_market_listele',
  rights: readOnly('ote9080'),
  searchFields: ['kodu'],
  row: code,
});

export const Ote9090 = defineList<RoomFeature>({
  ...picked,
  code: 'Ote9090',
  title: 'Oda Özellikleri Listesi',
  method: 'ote_oda_ozellik_listele',
  rights: readOnly('ote9090'),
  searchFields: ['ozellikkodu', 'aciklama'],
  row: { nameField: 'ozellikkodu', design: grid(['ozellikkodu'], ['aciklama']) },
});

/**
 * The tax rate stands third in its line, after two empty cells.
 */
export const Ote9100 = defineList<HotelDepartment>({
  ...picked,
  code: 'Ote9100',
  title: 'Departman Listesi',
  method: 'ote_departman_listele',
  fieldListCode: 'Ote9100',
  rights: readOnly('Ote9100'),
  searchFields: ['kodu'],
  row: { nameField: 'kodu', design: grid(['kodu'], ['', '', 'kdvorani sayi'], ['aciklama', 'hizmetkodu']) },
});

export const Ote9130 = defineList<HotelCode>({
  ...picked,
  code: 'Ote9130',
  title: 'Kaynak Tanımları',
  method: 'ote_kaynak_listele',
  rights: readOnly('ote9130'),
  searchFields: ['kodu', 'aciklama'],
  row: code,
});

/**
 * The functional part carries its own title and searches kodu alone, while the list itself also
 * searches aciklama.
 */
export const Ote9140 = defineList<HotelCode>({
  ...picked,
  code: 'Ote9140',
  title: 'Vip Listesi',
  method: 'ote_vipkarti_listele',
  rights: readOnly('ote9140'),
  searchFields: ['kodu', 'aciklama'],
  row: code,
  functional: { title: 'VIP Listesi', searchFields: ['kodu'] },
});

export const Ote9150 = defineList<HotelCode>({
  ...picked,
  code: 'Ote9150',
  title: 'Gazete Listesi',
  method: 'ote_gazete_listele',
  rights: readOnly('ote9150'),
  searchFields: ['kodu', 'aciklama'],
  options: [statusOption('Aktif-Pasif')],
  row: code,
});

/**
 * initialValue comes after the spread, so it replaces whatever statusOption sets, and no status is
 * preselected. valueTexts shows durum as text instead of its stored code.
 */
export const Ote9160 = defineList<HotelCode>({
  ...picked,
  code: 'Ote9160',
  title: 'Depozito Kartları Listesi',
  method: 'ote_depozito_listele',
  fieldListCode: 'Ote9160',
  rights: readOnly('Ote9160'),
  searchFields: ['aciklama', 'kodu', 'ekleyenkullaniciadi'],
  options: [{ ...statusOption('Aktif-Pasif'), initialValue: undefined }],
  row: {
    nameField: 'kodu',
    design: grid(['kodu', '', 'durum'], [], ['ekleyenkullaniciadi+_date', '', 'aciklama']),
    valueTexts: { durum: ACTIVE_TEXTS },
  },
  functional: { rights: readOnly('ote9160'), searchFields: ['kodu', 'aciklama', 'ekleyenkullaniciadi'] },
});

/**
 * Has its own row because aciklama belongs in the third group of the grid; the shared row puts it
 * in the second.
 */
export const Ote3210 = defineList<HotelCode>({
  ...picked,
  code: 'Ote3210',
  title: 'Arıza-Bakım Kodları Listesi',
  method: 'ote_arizabakimkodlari_listele',
  rights: { list: 'ote.ote3210.00' },
  searchFields: ['kodu'],
  row: { nameField: 'kodu', design: grid(['kodu'], [], ['aciklama']) },
  functional: { rights: { list: true } },
});

/**
 * Rows are named by adisoyadi, but the search covers only kodu.
 */
export const Ote3500 = defineList<HotelEmployee>({
  ...picked,
  code: 'Ote3500',
  title: 'Otel Personel Listesi',
  method: 'ote_personel_listele',
  rights: { list: 'ote.ote3500.00' },
  searchFields: ['kodu'],
  options: [{ ...statusOption('Aktif-Pasif'), initialValue: undefined }],
  row: {
    nameField: 'adisoyadi',
    design: grid(['kodu', 'adisoyadi', 'gorevi'], [], ['', '', 'ekleyenkullaniciadi']),
  },
});

export const Ote4010 = defineList<HotelServiceBooking>({
  ...picked,
  code: 'Ote4010',
  title: 'Hizmet Rezervasyon Talepleri',
  method: 'ote_hizmetrezkarti_listele',
  fieldListCode: 'Ote4010',
  rights: readOnly('Ote4010'),
  searchFields: ['fisno'],
  row: {
    nameField: 'fisno',
    design: grid(['fisno'], ['odano', 'tutar', 'misafiradisoyadi'], ['notlar']),
  },
});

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
import { hotelRowDesign, viewRights } from '@/hotel/hotelRowDesign';

/** A tap does nothing, and the menu has only the design of rows: these records are looked at and picked. */
const pickOnly = { tapAction: null, rowMenu: [designAction] };
/** Rows that show a code and its description. */
const codeAndDescription = { nameField: 'kodu', design: hotelRowDesign(['kodu'], ['aciklama']) } as const;

/** Which meals can be included, such as half board. */
export const MealPlanList = defineList<MealPlan>({
  ...pickOnly,
  code: 'Ote9070',
  title: 'Pansiyon Listesi',
  method: 'ote_pansiyon_listele',
  rights: { list: 'ote.ote9070.00' },
  searchFields: ['pansiyonkodu'],
  row: { nameField: 'pansiyonkodu', design: hotelRowDesign(['pansiyonkodu'], ['aciklama']) },
});

/** Markets from which guests come, such as Europe. */
export const MarketList = defineList<HotelCode>({
  ...pickOnly,
  code: 'Ote9080',
  title: 'Pazar Tanımları',
  method: 'ote_market_listele',
  rights: viewRights('ote9080'),
  searchFields: ['kodu'],
  row: codeAndDescription,
});

/** What a room can have, such as a balcony. */
export const RoomFeatureList = defineList<RoomFeature>({
  ...pickOnly,
  code: 'Ote9090',
  title: 'Oda Özellikleri Listesi',
  method: 'ote_oda_ozellik_listele',
  rights: viewRights('ote9090'),
  searchFields: ['ozellikkodu', 'aciklama'],
  row: { nameField: 'ozellikkodu', design: hotelRowDesign(['ozellikkodu'], ['aciklama']) },
});

/** Departments that earn money, such as the bar, with their tax rates. */
export const HotelDepartmentList = defineList<HotelDepartment>({
  ...pickOnly,
  code: 'Ote9100',
  title: 'Departman Listesi',
  method: 'ote_departman_listele',
  fieldListCode: 'Ote9100',
  rights: viewRights('Ote9100'),
  searchFields: ['kodu'],
  row: {
    nameField: 'kodu',
    design: hotelRowDesign(['kodu'], ['', '', 'kdvorani sayi'], ['aciklama', 'hizmetkodu']),
  },
});

/** Ways by which reservations come in, such as the phone. */
export const BookingSourceList = defineList<HotelCode>({
  ...pickOnly,
  code: 'Ote9130',
  title: 'Kaynak Tanımları',
  method: 'ote_kaynak_listele',
  rights: viewRights('ote9130'),
  searchFields: ['kodu', 'aciklama'],
  row: codeAndDescription,
});

/** Reasons why a guest is treated as very important. */
export const VipCodeList = defineList<HotelCode>({
  ...pickOnly,
  code: 'Ote9140',
  title: 'Vip Listesi',
  method: 'ote_vipkarti_listele',
  rights: viewRights('ote9140'),
  searchFields: ['kodu', 'aciklama'],
  row: codeAndDescription,
  functional: { title: 'VIP Listesi', searchFields: ['kodu'] },
});

/** Newspapers that guests can have in the morning. */
export const NewspaperList = defineList<HotelCode>({
  ...pickOnly,
  code: 'Ote9150',
  title: 'Gazete Listesi',
  method: 'ote_gazete_listele',
  rights: viewRights('ote9150'),
  searchFields: ['kodu', 'aciklama'],
  options: [statusOption('Aktif-Pasif')],
  row: codeAndDescription,
});

/** Things that are lent to guests for a deposit, such as towels. */
export const DepositItemList = defineList<HotelCode>({
  ...pickOnly,
  code: 'Ote9160',
  title: 'Depozito Kartları Listesi',
  method: 'ote_depozito_listele',
  fieldListCode: 'Ote9160',
  rights: viewRights('Ote9160'),
  searchFields: ['aciklama', 'kodu', 'ekleyenkullaniciadi'],
  options: [{ ...statusOption('Aktif-Pasif'), initialValue: undefined }],
  row: {
    nameField: 'kodu',
    design: hotelRowDesign(['kodu', '', 'durum'], [], ['ekleyenkullaniciadi+_date', '', 'aciklama']),
    valueTexts: { durum: ACTIVE_TEXTS },
  },
  functional: { rights: viewRights('ote9160'), searchFields: ['kodu', 'aciklama', 'ekleyenkullaniciadi'] },
});

/** Codes for faults in rooms, such as "Elektrik". */
export const FaultCodeList = defineList<HotelCode>({
  ...pickOnly,
  code: 'Ote3210',
  title: 'Arıza-Bakım Kodları Listesi',
  method: 'ote_arizabakimkodlari_listele',
  rights: { list: 'ote.ote3210.00' },
  searchFields: ['kodu'],
  row: { nameField: 'kodu', design: hotelRowDesign(['kodu'], [], ['aciklama']) },
  functional: { rights: { list: true } },
});

/** Who works in the hotel, and what he does. */
export const HotelEmployeeList = defineList<HotelEmployee>({
  ...pickOnly,
  code: 'Ote3500',
  title: 'Otel Personel Listesi',
  method: 'ote_personel_listele',
  rights: { list: 'ote.ote3500.00' },
  searchFields: ['kodu'],
  options: [{ ...statusOption('Aktif-Pasif'), initialValue: undefined }],
  row: {
    nameField: 'adisoyadi',
    design: hotelRowDesign(['kodu', 'adisoyadi', 'gorevi'], [], ['', '', 'ekleyenkullaniciadi']),
  },
});

/** Services that guests have booked, such as a boat trip. */
export const HotelServiceBookingList = defineList<HotelServiceBooking>({
  ...pickOnly,
  code: 'Ote4010',
  title: 'Hizmet Rezervasyon Talepleri',
  method: 'ote_hizmetrezkarti_listele',
  fieldListCode: 'Ote4010',
  rights: viewRights('Ote4010'),
  searchFields: ['fisno'],
  row: {
    nameField: 'fisno',
    design: hotelRowDesign(['fisno'], ['odano', 'tutar', 'misafiradisoyadi'], ['notlar']),
  },
});

import type { GuestRow, HotelPackageRow, ReservationGroupRow } from '@/core/records/hotel';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { hotelRowDesign, viewRights } from '@/hotel/hotelRowDesign';
import { stateNames } from '@/hotel/reservations/reservationStates';

const title = 'Misafir Kartı';

/** Everybody who has ever stayed or booked, with the last stay. Guests can be added, changed and deleted. */
export const GuestList = defineList<GuestRow>({
  code: 'Ote1100',
  title: 'Misafir Kartları Listesi',
  method: 'ote_misafirkarti_listele',
  rights: standardRights('ote.ote1100'),
  baseRequest: { params: { misafirKartListesiDefault: 'False' } },
  searchFields: ['adisoyadi', 'sonodano', 'songelistarihi'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'adisoyadi',
    design: hotelRowDesign(
      ['sonrezdurum+"-"+kodu', '', 'adisoyadi+"/"+uyrukadi'],
      [],
      ['songelistarihi+"/"+sonayrilistarihi', '', 'toplamgecelemesayisi sayi'],
    ),
    valueTexts: { sonrezdurum: { ...stateNames, A: 'Ayrıldı' } },
  },
  record: recordForm('Ote1101', title),
  remove: { method: 'ote_misafirkarti_sil', entityName: title },
});

/** Groups of reservations that belong together, such as a tour. Only to be looked at and picked. */
export const ReservationGroupList = defineList<ReservationGroupRow>({
  code: 'Ote1400',
  title: 'Grup Kartları Listesi',
  method: 'ote_rezervasyon_grubu_listele',
  fieldListCode: 'Ote1400',
  rights: viewRights('ote1100'),
  searchFields: ['adi'],
  row: {
    nameField: 'kodu',
    design: hotelRowDesign(
      ['kodu', 'aciklama', 'rezno'],
      ['reztarihi', 'acentaadi', 'toplamoda sayi'],
      ['gerceklestitext', 'toplamgeceleme sayi', 'odemesekli+doviz1'],
    ),
  },
  tapAction: null,
  rowMenu: [],
});

/** Packages of services with their days. Only to be looked at and picked. */
export const HotelPackageList = defineList<HotelPackageRow>({
  code: 'Ote1300',
  title: 'Paket Listesi',
  method: 'ote_paket_listele',
  rights: viewRights('Ote1300'),
  searchFields: ['aciklama', 'odemeturu', 'departmanadi'],
  row: {
    nameField: 'kodu',
    design: hotelRowDesign(
      ['kodu', '', 'aciklama'],
      [],
      ['baslangictarihi+"/"+bitistarihi', '', '"Ödeme Türü:"+odemeturu'],
    ),
  },
  tapAction: null,
  rowMenu: [],
});

import { ACTIVE_TEXTS } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** What these lists share: their rows can only be looked at. `code`: that of their rights. */
const readOnlyList = (code: string) => ({
  rights: { list: `rst.${code}.00`, view: `rst.${code}.01` },
  tapAction: null,
  rowMenu: [designAction],
});
/** Returns a design of two lines with two fields each. The first field is the record's name. */
const designOfFour = (first: string, second: string, third: string, fourth: string) =>
  rowDesign(
    [`${first} #FF6D00 14 left 1`, `${second} black 14 right 1`],
    [`${third} black 14 left 1`, `${fourth} black 14 right 1`],
  );

export const RestaurantOrderList = defineList({
  code: 'Rst1010',
  title: 'Sipariş Listesi',
  method: 'rst_siparis_listele',
  ...readOnlyList('rst1010'),
  searchFields: ['fisno', 'turu', 'tarih'],
  row: {
    nameField: 'fisno',
    valueTexts: {
      siparisturu: { M: 'Masa', P: 'Paket', S: 'Satış', O: 'Ödenmez' },
      durum: { A: 'Açık', K: 'Kapalı', P: 'Ödendi', İ: 'İptal' },
    },
    design: rowDesign(
      ['fisno #FF6D00 14 left 1', 'salonadi+"/"+masano black 14 left 1', 'siparisturu #00994C 14 right 1'],
      ['cariunvan black 14 italic left 5', 'yok #FF6D00 14 left 1', 'yok black 14 right 1'],
      [
        'durum black 14 left 1',
        '"Nakit Öd."+nakitodenen black 14 left 1',
        '"Tutar:"+tumsiparistutari black 16 bold right 1',
      ],
    ),
  },
});

export const HallList = defineList({
  code: 'Rst1100',
  title: 'Salon Listesi',
  method: 'rst_salon_listele',
  ...readOnlyList('rst1100'),
  searchFields: ['kodu', 'salonadi', 'kullaniciadi'],
  row: {
    nameField: 'salonadi',
    valueTexts: { durum: ACTIVE_TEXTS },
    design: designOfFour('kodu', 'durum', 'salonadi', 'masasayisi sayi'),
  },
});

export const WaiterList = defineList({
  code: 'Rst1200',
  title: 'Garson/Kurye Listesi',
  method: 'rst_garson_listele',
  ...readOnlyList('rst1200'),
  searchFields: ['adisoyadi', 'kodu', 'kullaniciadi'],
  row: { nameField: 'adisoyadi', design: designOfFour('kodu', 'adisoyadi', 'ceptelefonu', 'kullaniciadi') },
});

export const MenuHeadingList = defineList({
  code: 'Rst1300',
  title: 'Menü Başlığı Listesi',
  method: 'rst_menugrubu_listele',
  ...readOnlyList('rst1300'),
  searchFields: ['kodu', 'aciklama', 'anamenu'],
  row: { nameField: 'aciklama', design: designOfFour('kodu', 'ustgrup', 'aciklama', 'kullaniciadi') },
});

/**
 * Accounts whose orders nobody pays for: staff, owners, promotion. Only active ones, unless it is opened with a filter.
 */
export const UnpayableAccountList = defineList({
  code: 'Rst1700',
  title: 'Ödenmez Listesi',
  method: 'rst_odenmez_listele',
  ...readOnlyList('rst1700'),
  searchFields: ['kodu', 'adisoyadi', 'carikartkodu'],
  row: {
    nameField: 'adisoyadi',
    valueTexts: { durum: ACTIVE_TEXTS },
    design: designOfFour('kodu', 'adisoyadi', 'durum', 'kullaniciadi'),
  },
  functional: {
    // Whoever opens it with conditions of his own, even none, sees all.
    baseRequest: list => (list.screenParams.props.listFilter ? {} : { filters: [['durum', '=', 'A']] }),
  },
});

import { defineList } from '@/framework/list/define';
import { five, form } from '@/framework/list/entries';
import { status } from '@/framework/list/options';
import { grid, readOnly } from '../grid';
import { stateNames } from '../reservations/states';

const title = 'Misafir Kartı';

export const Ote1100 = defineList({
  code: 'Ote1100',
  title: 'Misafir Kartları Listesi',
  method: 'ote_misafirkarti_listele',
  rights: five('ote.ote1100'),
  base: { params: { misafirKartListesiDefault: 'False' } },
  search: ['adisoyadi', 'sonodano', 'songelistarihi'],
  options: [status('Aktif-Pasif')],
  row: {
    name: 'adisoyadi',
    design: grid(
      ['sonrezdurum+"-"+kodu', '', 'adisoyadi+"/"+uyrukadi'],
      [],
      ['songelistarihi+"/"+sonayrilistarihi', '', 'toplamgecelemesayisi sayi'],
    ),
    words: { sonrezdurum: { ...stateNames, A: 'Ayrıldı' } },
  },
  record: form('Ote1101', title),
  remove: { method: 'ote_misafirkarti_sil', entity: title },
});

/** Reservations that travel together. */
export const Ote1400 = defineList({
  code: 'Ote1400',
  title: 'Grup Kartları Listesi',
  method: 'ote_rezervasyon_grubu_listele',
  template: 'Ote1400',
  rights: readOnly('ote1100'),
  search: ['adi'],
  row: {
    name: 'kodu',
    design: grid(
      ['kodu', 'aciklama', 'rezno'],
      ['reztarihi', 'acentaadi', 'toplamoda sayi'],
      ['gerceklestitext', 'toplamgeceleme sayi', 'odemesekli+doviz1'],
    ),
  },
  tap: null,
  menu: [],
});

export const Ote1300 = defineList({
  code: 'Ote1300',
  title: 'Paket Listesi',
  method: 'ote_paket_listele',
  rights: readOnly('Ote1300'),
  search: ['aciklama', 'odemeturu', 'departmanadi'],
  row: {
    name: 'kodu',
    design: grid(
      ['kodu', '', 'aciklama'],
      [],
      ['baslangictarihi+"/"+bitistarihi', '', '"Ödeme Türü:"+odemeturu'],
    ),
  },
  tap: null,
  menu: [],
});

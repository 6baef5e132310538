import { defineList } from '@/framework/list/define';
import { five, form } from '@/framework/list/entries';
import { status } from '@/framework/list/options';
import { cardRow } from './Prj1000';

export const Prj2000 = defineList({
  code: 'Prj2000',
  title: 'Proje Dağıtım Şablonları Listesi',
  method: 'prj_proje_dagitim_listele',
  rights: five('prj.prj2000'),
  options: [status('Aktif-Pasif')],
  search: ['aciklama', 'kodu', 'tarih_baslangic'],
  row: cardRow,
  record: form('Prj2001', 'Proje Dağıtım Şablonu'),
  remove: { method: 'prj_proje_dagitim_sil', entity: 'Proje Dağıtım Şablonu' },
});

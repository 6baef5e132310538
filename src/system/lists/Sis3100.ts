/*
 * Declares the list of users, found by user name, description or e-mail.
 */
import { defineList } from '@/framework/list/define';
import { five } from '@/framework/list/entries';
import { design } from '@/framework/rows/design';

/**
 * `add: undefined` has to follow the spread, or an add right from `five` would win.
 */
export const Sis3100 = defineList({
  code: 'Sis3100',
  title: 'Kullanıcılar Listesi',
  method: 'sis_kullanici_listele',
  rights: { ...five('scf.scf3100'), add: undefined },
  search: ['kullaniciadi', 'aciklama', 'eposta'],
  row: {
    name: 'kullaniciadi',
    design: design(['kullaniciadi black 13 left 1', 'gercekadi black 14 right 1']),
  },
});

/*
 * Declares the list of users, whose rows show the user name and the real name.
 */
import type { UserRow } from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * `add` is set after the spread so that it removes the add right that `standardRights` may supply.
 */
export const UserList = defineList<UserRow>({
  code: 'Sis3100',
  title: 'Kullanıcılar Listesi',
  method: 'sis_kullanici_listele',
  rights: { ...standardRights('scf.scf3100'), add: undefined },
  searchFields: ['kullaniciadi', 'aciklama', 'eposta'],
  row: {
    nameField: 'kullaniciadi',
    design: rowDesign(['kullaniciadi black 13 left 1', 'gercekadi black 14 right 1']),
  },
});

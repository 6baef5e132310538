/*
 * Declares lists of basic records and exports each under its own screen code. The screen table in
 * src/system/screens.ts picks exports such as Sis3400 from this module by name, so renaming one of
 * those means changing the table as well. Two constants carry what the lists have in common:
 * `active` limits the base request to records whose durum is A, and `functional` holds the
 * settings of the version for picking. Everything else is passed to `defineList` list by list.
 */
import { methods } from '@/core/methods';
import type {
  AuthorityCodeRow,
  BankRow,
  CityRow,
  CountryRow,
  DepartmentRow,
  NationalityRow,
  OperationTypeRow,
  TaxOfficeRow,
} from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { standardRights } from '@/framework/list/standardActions';
import type { RequestPart } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

/** The functional twin is only picked from, by everybody. */
const functional = { rights: { list: true }, tapAction: null } as const;

/** Lists that other forms point into. Passive records are for nobody to pick. */
const active: RequestPart = { filters: [['durum', '=', 'A']] };

/**
 * Has no base request, so unlike the other lists here it does not leave out records by their
 * durum. It spreads `functional` into a new object to add a title of its own, which leaves the
 * shared constant unchanged for Sis3600 and Sis3610.
 */
export const Sis3400 = defineList<AuthorityCodeRow>({
  code: 'Sis3400',
  title: 'Yetki Kodları',
  method: 'sis_seviyekodu_listele',
  rights: standardRights('scf.scf3400'),
  searchFields: ['turu_txt', 'aciklama', '_cdate'],
  row: {
    nameField: 'kod',
    design: rowDesign(
      ['kod #FF6D00 13 left 1', 'turu_txt black 14 right 3'],
      ['aciklama black 12 left 5', 'yok black 14 right 1'],
    ),
  },
  functional: { ...functional, title: 'Yetki Kodları Listesi' },
});

/**
 * Uses `functional` as it is, so the picking version has no title of its own, unlike that of
 * Sis3400.
 */
export const Sis3600 = defineList<CityRow>({
  code: 'Sis3600',
  title: 'Şehirler Listesi',
  method: 'sis_sehirler_listele',
  rights: standardRights('scf.scf3600'),
  baseRequest: active,
  searchFields: ['plaka', 'sehiradi', 'kullaniciadi'],
  row: {
    nameField: 'sehiradi',
    design: rowDesign(['plaka #FF6D00 14 left 1'], ['sehiradi black 14 left 1']),
  },
  functional,
});

/**
 * Countries are named by ulkeadi, but isaret comes first in the row and can be searched as well.
 */
export const Sis3610 = defineList<CountryRow>({
  code: 'Sis3610',
  title: 'Ülkeler Listesi',
  method: 'sis_ulkeler_listele',
  rights: standardRights('scf.scf3610'),
  baseRequest: active,
  searchFields: ['ulkeadi', 'telefonkodu', 'isaret'],
  row: {
    nameField: 'ulkeadi',
    design: rowDesign(
      ['isaret #FF6D00 13 left 2', 'yok black 13 right 1'],
      ['ulkeadi black 13 left 1', 'ulkeadi_en black 13 right 1'],
    ),
  },
  functional,
});

/**
 * `list` and `add` must stay after the spread, because the later key wins in an object literal.
 * That way the list right is gen.sis.sis3620 without a suffix, and no add right remains.
 */
export const Sis3620 = defineList<BankRow>({
  code: 'Sis3620',
  title: 'Bankalar Listesi',
  method: 'sis_banka_listele',
  rights: { ...standardRights('gen.sis.sis3620'), list: 'gen.sis.sis3620', add: undefined },
  baseRequest: active,
  row: {
    nameField: 'bankakodu',
    design: rowDesign(['bankakodu #FF6D00 14 left 1'], ['aciklama black 14 left 1']),
  },
});

/**
 * Passes no row type to `defineList`, so the field names here are not tied to a record type as
 * those of the neighbouring lists are.
 */
export const Sis3630 = defineList({
  code: 'Sis3630',
  title: 'Birimler Listesi',
  method: 'sis_stok_birim_listesi_listele',
  rights: standardRights('scf.scf3630'),
  baseRequest: active,
  searchFields: ['birimkod', 'birimadi', 'efaturabirimkodu'],
  row: {
    nameField: 'birimkod',
    design: rowDesign(['birimkod #FF6D00 14 left 1'], ['birimadi black 14 left 1']),
  },
});

/**
 * Both kod and vdkod are codes of a tax office; kod is the one that names the record.
 */
export const Sis9100 = defineList<TaxOfficeRow>({
  code: 'Sis9100',
  title: 'Vergi Daireleri Listesi',
  method: 'sis_vergidairesi_listele',
  rights: standardRights('sis.Sis9100'),
  baseRequest: active,
  searchFields: ['kod', 'daire', 'vdkod'],
  row: {
    nameField: 'kod',
    design: rowDesign(
      ['vdkod #FF6D00 14 left 1', 'daire #1E8CCC 13 right 1'],
      ['kod black 13 left 5', 'yok black 13 right 1'],
    ),
  },
});

/**
 * The search fields are the same two that the row shows.
 */
export const Sis4500 = defineList<NationalityRow>({
  code: 'Sis4500',
  title: 'Uyruk Listesi',
  method: 'sis_uyruk_listele',
  rights: standardRights('sis.sis4500'),
  baseRequest: active,
  searchFields: ['uyrukkodu', 'aciklama'],
  row: {
    nameField: 'uyrukkodu',
    design: rowDesign(['uyrukkodu #FF6D00 14 left 1'], ['aciklama black 14 left 1']),
  },
});

/**
 * The code in kodu names a department, and aciklama stands below it in the row.
 */
export const Sis4700 = defineList<DepartmentRow>({
  code: 'Sis4700',
  title: 'Departman Listesi',
  method: 'sis_departman_listele',
  rights: standardRights('sis.sis4700'),
  baseRequest: active,
  searchFields: ['aciklama', 'kodu'],
  row: { nameField: 'kodu', design: rowDesign(['kodu #FF6D00 13 left 1'], ['aciklama black 13 left 1']) },
});

/**
 * The rights hold a single entry, for opening the list, written out instead of coming from
 * `standardRights`. The method name is taken from `methods`, so it changes there and not here.
 */
export const Sis6100 = defineList<OperationTypeRow>({
  code: 'Sis6100',
  title: 'Üst İşlem Türü Listesi',
  method: methods.ustIslem,
  rights: { list: 'gen.sis.sis6100.00' },
  baseRequest: active,
  searchFields: ['adi'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #1F4068 12 left 8', 'doviz black 12 right 1'],
      ['aciklama black 14 left 8', 'yok'],
    ),
  },
});

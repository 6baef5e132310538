/*
 * Declares lists of basic records, such as cities and banks, that other records refer to. Each
 * definition joins a server method, rights, search fields and a row design, and `defineList` turns
 * them into a component. Two constants are shared: `activeOnly` is the base request of every list
 * here but AuthorityCodeList, and `functionalVersion` sets up the second version of the authority
 * code, city and country lists. A change to either constant therefore reaches several lists at
 * once.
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

/** Settings of the lists' second version: everybody can pick from it, and a tap opens nothing. */
const functionalVersion = { rights: { list: true }, tapAction: null } as const;

/** Leaves out passive records, which nobody should pick. */
const activeOnly: RequestPart = { filters: [['durum', '=', 'A']] };

/** Authority codes, which say who may see a record. */
export const AuthorityCodeList = defineList<AuthorityCodeRow>({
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
  functional: { ...functionalVersion, title: 'Yetki Kodları Listesi' },
});

/**
 * The normal version asks for the standard rights under scf.scf3600, while the functional one
 * replaces them with `list: true`. Method, filter and row design are written once, outside
 * `functional`.
 */
export const CityList = defineList<CityRow>({
  code: 'Sis3600',
  title: 'Şehirler Listesi',
  method: 'sis_sehirler_listele',
  rights: standardRights('scf.scf3600'),
  baseRequest: activeOnly,
  searchFields: ['plaka', 'sehiradi', 'kullaniciadi'],
  row: {
    nameField: 'sehiradi',
    design: rowDesign(['plaka #FF6D00 14 left 1'], ['sehiradi black 14 left 1']),
  },
  functional: functionalVersion,
});

/**
 * The search also covers telefonkodu, which the row does not show, so a match may have no visible
 * reason in the row. The English name ulkeadi_en is shown but is not among the search fields.
 */
export const CountryList = defineList<CountryRow>({
  code: 'Sis3610',
  title: 'Ülkeler Listesi',
  method: 'sis_ulkeler_listele',
  rights: standardRights('scf.scf3610'),
  baseRequest: activeOnly,
  searchFields: ['ulkeadi', 'telefonkodu', 'isaret'],
  row: {
    nameField: 'ulkeadi',
    design: rowDesign(
      ['isaret #FF6D00 13 left 2', 'yok black 13 right 1'],
      ['ulkeadi black 13 left 1', 'ulkeadi_en black 13 right 1'],
    ),
  },
  functional: functionalVersion,
});

/**
 * The order within `rights` matters: `list` and `add` follow the spread and so replace what
 * `standardRights` returns for them. The list right becomes the bare gen.sis.sis3620, and add
 * becomes undefined. Put before the spread, both would be overwritten by any standard values. This
 * definition names no search fields.
 */
export const BankList = defineList<BankRow>({
  code: 'Sis3620',
  title: 'Bankalar Listesi',
  method: 'sis_banka_listele',
  rights: { ...standardRights('gen.sis.sis3620'), list: 'gen.sis.sis3620', add: undefined },
  baseRequest: activeOnly,
  row: {
    nameField: 'bankakodu',
    design: rowDesign(['bankakodu #FF6D00 14 left 1'], ['aciklama black 14 left 1']),
  },
});

/** Units in which products are counted. */
export const UnitList = defineList({
  code: 'Sis3630',
  title: 'Birimler Listesi',
  method: 'sis_stok_birim_listesi_listele',
  rights: standardRights('scf.scf3630'),
  baseRequest: activeOnly,
  searchFields: ['birimkod', 'birimadi', 'efaturabirimkodu'],
  row: {
    nameField: 'birimkod',
    design: rowDesign(['birimkod #FF6D00 14 left 1'], ['birimadi black 14 left 1']),
  },
});

/**
 * A record is named by kod, although vdkod stands first in the row. All three fields that the row
 * shows apart from yok can be searched.
 */
export const TaxOfficeList = defineList<TaxOfficeRow>({
  code: 'Sis9100',
  title: 'Vergi Daireleri Listesi',
  method: 'sis_vergidairesi_listele',
  rights: standardRights('sis.Sis9100'),
  baseRequest: activeOnly,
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
 * Has no functional part, so the `list: true` setting does not apply here and the standard rights
 * under sis.sis4500 hold.
 */
export const NationalityList = defineList<NationalityRow>({
  code: 'Sis4500',
  title: 'Uyruk Listesi',
  method: 'sis_uyruk_listele',
  rights: standardRights('sis.sis4500'),
  baseRequest: activeOnly,
  searchFields: ['uyrukkodu', 'aciklama'],
  row: {
    nameField: 'uyrukkodu',
    design: rowDesign(['uyrukkodu #FF6D00 14 left 1'], ['aciklama black 14 left 1']),
  },
});

/**
 * Records are named by the code in kodu, while the search lists aciklama before it.
 */
export const DepartmentList = defineList<DepartmentRow>({
  code: 'Sis4700',
  title: 'Departman Listesi',
  method: 'sis_departman_listele',
  rights: standardRights('sis.sis4700'),
  baseRequest: activeOnly,
  searchFields: ['aciklama', 'kodu'],
  row: { nameField: 'kodu', design: rowDesign(['kodu #FF6D00 13 left 1'], ['aciklama black 13 left 1']) },
});

/** Upper operation types, which group documents. */
export const OperationTypeList = defineList<OperationTypeRow>({
  code: 'Sis6100',
  title: 'Üst İşlem Türü Listesi',
  method: methods.ustIslem,
  rights: { list: 'gen.sis.sis6100.00' },
  baseRequest: activeOnly,
  searchFields: ['adi'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #1F4068 12 left 8', 'doviz black 12 right 1'],
      ['aciklama black 14 left 8', 'yok'],
    ),
  },
});

/*
 * Declares custom codes and warehouse groups, each as a list and a form that belong together. The
 * list names the form's code in `recordForm`, and the form declares that same code, so the two
 * must change together. A new custom code also carries data along this path: the filter of the
 * open list becomes a parameter of the form, and from there an initial value.
 */
import type { CustomCodeRow, WarehouseGroupRow } from '@/core/records/system';
import { defineForm } from '@/framework/form/defineForm';
import { ACTIVE_TEXTS, statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { recordForm } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Codes that the company has made up to group accounts, products and documents. `turkodu` says which of these. */
export const CustomCodeList = defineList<CustomCodeRow>({
  code: 'Sis3500',
  title: 'Özel-Grup Kodu Listesi',
  method: 'sis_ozelkod_listele',
  rights: {
    list: 'gen.sis.sis3500',
    view: 'gen.sis.sis3500.03',
    add: 'gen.sis.sis3500.02',
    change: 'gen.sis.sis3500.03',
    remove: 'gen.sis.sis3500.04',
  },
  options: [statusOption()],
  searchFields: ['kod', 'aciklama', 'ekleyenkullaniciadi'],
  row: {
    nameField: 'kod',
    valueTextsFromForm: { columns: ['turkodu'], template: ['sis3501', 'SHS'] },
    design: rowDesign(
      ['kod #FF6D00 13 left 1', 'turkodu black 13 right 1'],
      ['aciklama black 13 left 5', 'yok black 13 right 1'],
    ),
  },
  record: recordForm('Sis3501', 'Özel-Grup Kodu Bilgileri', {
    // A new code is of the same kind as those from which the user was picking.
    parameters: (row, { screenParams }) =>
      row ? {} : { turkodu: screenParams.requestPart.filters?.find(([field]) => field === 'turkodu')?.[2] },
  }),
  remove: { method: 'sis_ozelkod_sil', entityName: 'Özel Kod' },
});

/**
 * CustomCodeList names the same template for the texts of its turkodu column, so the two
 * references have to stay equal.
 */
export const CustomCodeForm = defineForm<CustomCodeRow>({
  code: 'Sis3501',
  title: 'Özel-Grup Kodu Bilgileri',
  template: ['sis3501', 'SHS'],
  api: 'sis_ozelkod',
  // Picks up what the list passed on. A list filtered by ['turkodu', '=', 7] opens the form for a
  // new code with { turkodu: 7 }, which becomes the initial value. Without such a filter, or for
  // an existing row, turkodu is undefined and the form gets no initial values from here.
  initialValues: ({ screenParams: { turkodu } }) => (turkodu ? { turkodu } : {}),
});

/**
 * Names no add right, unlike CustomCodeList. The durum codes are shown through ACTIVE_TEXTS.
 */
export const WarehouseGroupList = defineList<WarehouseGroupRow>({
  code: 'Sis3200',
  title: 'Depo Grup Listesi',
  method: 'sis_depo_grubu_listele',
  rights: {
    list: 'scf.scf3200.00',
    view: 'scf.scf3200.01',
    change: 'scf.scf3200.03',
    remove: 'scf.scf3200.04',
  },
  searchFields: ['filtreAciklama', 'durum', 'filtreadi'],
  row: {
    nameField: 'filtreadi',
    valueTexts: { durum: ACTIVE_TEXTS },
    design: rowDesign(
      ['filtreadi #FF6D00 13 left 1', 'oncelik black 14 right 1'],
      ['durum #1E8CCC 14 left 1', 'filtreAciklama black 14 right 1'],
    ),
  },
  record: recordForm('Sis3201', 'Depo Grubu'),
  remove: { method: 'sis_depo_grubu_sil', entityName: 'Depo Grubu' },
});

/**
 * Sets no initial values, as its list passes no parameters.
 */
export const WarehouseGroupForm = defineForm<WarehouseGroupRow>({
  code: 'Sis3201',
  title: 'Depo Grubu',
  template: ['sis3201', 'SHS'],
  api: 'sis_depo_grubu',
});

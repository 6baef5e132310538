import type { BrandRow } from '@/core/records/stock';
import { defineList } from '@/framework/list/defineList';
import { recordForm } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Users look for brands, and add and change them. */
export const BrandList = defineList<BrandRow>({
  code: 'Scf2190',
  title: 'Marka Listesi',
  method: 'scf_marka_listele',
  rights: {
    list: 'scf.scf2190',
    view: 'scf.scf2190',
    add: 'scf.scf2190.02',
    change: 'scf.scf2190.02',
    remove: 'scf.scf2190.04',
  },
  searchFields: ['kod', 'marka', 'ekleyenkullaniciadi'],
  row: { nameField: 'kod', design: rowDesign(['kod #FF6D00 14 left 1'], ['marka black 14 left 1']) },
  record: recordForm('Scf2191', 'Marka Bilgileri'),
  remove: { method: 'scf_marka_sil', entityName: 'Marka' },
});

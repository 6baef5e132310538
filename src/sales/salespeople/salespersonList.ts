import type { SalespersonRow } from '@/core/records/accounts';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Salespeople, only to look at. */
export const SalespersonList = defineList<SalespersonRow>({
  code: 'Scf6000',
  title: 'Satış Elemanı Listesi',
  method: 'scf_satiselemani_listele',
  rights: { list: 'scf.scf6000.00', view: 'scf.scf6000.01' },
  searchFields: ['aciklama', 'carikodu', 'cariunvan'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #FF6D00 14 left 1', 'yok black 12 right 1'],
      ['aciklama black 14 left 1', 'carikodu black 12 right 1'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});

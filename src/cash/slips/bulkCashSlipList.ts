import type { BulkCashSlipRow } from '@/core/records/cash';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Slips with many cash movements each. Users can only look at the list; such slips are entered on a desktop computer. */
export const BulkCashSlipList = defineList<BulkCashSlipRow>({
  code: 'Scf3110',
  title: 'Toplu Kasa Fişleri Listesi',
  method: 'scf_kasaislemleri_toplu_listele',
  rights: { list: 'scf.scf3110' },
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['fisno #FF6D00 15 left 1', 'yok', 'tarih black 15 right 1'],
      ['kasakodu black 15 left 1', 'kasaadi black 15 center 3', 'yok'],
      ['"B "+borc black 13 left 5 para', 'yok', '"A "+alacak black 15 right 5 para'],
    ),
  },
  rowMenu: [designAction],
});

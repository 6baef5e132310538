import type { ProductionSlipRow } from '@/core/records/stock';
import { branchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { recordForm, reportAction, slipParameter } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Users see and add slips about what was produced, and from which materials. */
export const ProductionSlipList = defineList<ProductionSlipRow>({
  code: 'Scf2750',
  title: 'Üretim Fişleri Listesi',
  method: 'scf_uretim_fisi_listele',
  rights: {
    list: true,
    view: 'scf.scf2750.01',
    add: 'scf.scf2750.02',
    change: 'scf.scf2750.03',
    remove: 'scf.scf2750.04',
  },
  searchFields: ['fisno', 'firmaadi', 'stokkartkodu'],
  baseRequest: { filters: [['durum', '=', 'A']] },
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['fisno #FF6D00 12 left 1', 'stokkartkodu black 12 center 1', 'tarih black 12 right 1'],
      ['sube black 12 left 1', 'depo black 12 center 1', 'saat black 12 right 1'],
      ['stokaciklama black 12 left 1', 'miktar black 12 center 1', 'birimadi black 12 right 1'],
    ),
  },
  record: recordForm('Scf2751', 'Üretim Fişi'),
  reports: [reportAction('scf2751a', 'Üretim Fişi', slipParameter, 'scf.scf2100.01')],
  remove: { method: 'scf_uretim_fisi_sil', entityName: 'Üretim Fişi' },
  functional: { options: [branchOption('_key_sis_sube', { includesNone: true })] },
});

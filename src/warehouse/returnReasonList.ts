import type { ReturnReason } from '@/core/records/stock';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Users look up and pick the reasons for returned products here. The reasons are edited in the ERP's desktop program
 * only.
 */
export const ReturnReasonList = defineList<ReturnReason>({
  code: 'Scf2370',
  title: 'İade Nedeni Listesi',
  method: 'scf_iadenedeni_listele',
  rights: { list: 'scf.scf.Scf2370.00', view: 'scf.scf.Scf2370.01' },
  searchFields: ['aciklama', 'kodu', 'ekleyenkullaniciadi'],
  row: { nameField: 'kodu', design: rowDesign(['kodu #FF6D00 14 left 1'], ['aciklama black 13 left 1']) },
  rowMenu: [designAction],
});

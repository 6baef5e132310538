import type { BankBranch } from '@/core/records/bank';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** All branches of all banks in Turkey. Users pick the branch of a cheque here. */
export const BankBranchList = defineList<BankBranch>({
  code: 'Bcs2130',
  title: 'TCMB Kayıtlı Banka Şube Listesi',
  method: 'bcs_kayitli_banka_sube_listele',
  rights: { list: 'bcs.bcs2000.05' },
  searchFields: ['bankaadi', 'subeadi', 'bankakodu', 'subekodu'],
  row: {
    nameField: 'subeadi',
    design: rowDesign(
      ['bankakodu #1F4068 14 left 1', 'bankaadi #1C2733 12 left 4'],
      ['subekodu #00994C 14 left 1', 'subeadi #1C2733 14 bold left 4'],
    ),
  },
  rowMenu: [designAction],
});

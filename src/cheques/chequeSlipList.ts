/*
 * Declares the list screen for cheque and bond slips and hands it to `defineList`. The branch
 * option decides which filters go with the request, `rowDesign` lays out the returned rows, and
 * `record` tells which form belongs to a row.
 */
import type { ChequeSlipRow } from '@/core/records/bank';
import { movementBranchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction, viewOnTap } from '@/framework/list/standardActions';
import { type ListOption, resolveValue } from '@/framework/list/types';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

const standardBranchOption = movementBranchOption('_key_sis_sube_source');
/** The standard option, but a single branch is sent as `_key_sis_sube`. */
const branchOption: ListOption = {
  ...standardBranchOption,
  // While the initial value is chosen, the standard request part is used. Another value becomes
  // one equality filter: 5 gives `_key_sis_sube = 5`.
  requestPart: (value, list) =>
    value === resolveValue(standardBranchOption.initialValue, list)
      ? standardBranchOption.requestPart!(value, list)
      : { filters: [['_key_sis_sube', '=', value]] },
};

/** Slips with which cheques or bonds were received or passed on. A tap shows one; stored slips can't be changed. */
export const ChequeSlipList = defineList<ChequeSlipRow>({
  code: 'Bcs2100',
  title: 'Çek-Senet Bordro Listesi',
  method: 'bcs_cs_bordro_listele',
  rights: { list: true },
  searchFields: ['firmaadi', 'hesapkodu', 'aciklama'],
  options: [branchOption],
  row: {
    nameField: 'bordrono',
    design: rowDesign(
      ['bordrono #1F4068 12 left 2', 'turuack black 12 left 5', 'bordrotarihi #00994C 12 right 2'],
      ['hesap black 12 left 5', 'yok', 'sube TEXTDARK 14 right 2'],
      ['aciklama black 12 left 5', 'yok', 'toplamtutar TEXTDARK 14 bold right 2 para'],
    ),
  },
  // Without a row, or if its `turuack` is null or undefined, the title of the form itself remains.
  record: row => ({ ...recordForms.chequeSlip, title: row?.turuack ?? recordForms.chequeSlip.title }),
  tapAction: viewOnTap,
  rowMenu: [designAction],
});

/*
 * Configures the list of bank slips, with its adding driven by the table slipKinds. A kind with an
 * `addRight` gets an entry in the add menu; KF has none and is left out. The record's right to add
 * comes from the same table, but a row may spell its kind in the long form, so findKindCode
 * translates it first: "Virman (Banka)" becomes VRM, which needs 'bcs.bcs1100.02.01'.
 */
import type { BankSlipRow } from '@/core/records/bank';
import { movementBranchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { openRecord } from '@/framework/list/openRecord';
import {
  newRecordAction,
  reportAction,
  slipParameter,
  standardRights,
} from '@/framework/list/standardActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { findKindCode, slipKinds } from './slipKinds';

/** Bank slips, such as transfers. Users add them here. */
export const BankSlipList = defineList<BankSlipRow>({
  code: 'Bcs1100',
  title: 'Banka Fişleri Listesi',
  method: 'bcs_banka_fisi_listele',
  rights: standardRights('bcs.bcs1100'),
  searchFields: ['fisno', 'tarih', 'aciklama'],
  options: [movementBranchOption('_key_sis_sube_source')],
  row: {
    nameField: 'fisno',
    design: rowDesign(
      ['turuack #FF6D00 16 left 4', 'yok', 'tarih #00994C 14 right 4'],
      ['"Fiş No:"+fisno black 14 left 4', 'sube #1E8CCC 12 left 4', 'yok'],
      ['aciklama black 14 left 6', 'yok', '"Borç:"+borc black 14 right 4'],
      ['yok', 'yok', '"Alacak:"+alacak black 14 right 4'],
    ),
  },
  record: { ...recordForms.bankSlip, addRight: ({ turu }) => slipKinds[findKindCode(turu)]?.addRight },
  addMenu: Object.entries(slipKinds).flatMap(([fisTur, { name, addRight }]) =>
    addRight
      ? {
          ...newRecordAction(fisTur, name, {}, { right: addRight, icon: 'receipt' }),
          // Has to follow the spread, because it replaces the `run` of newRecordAction. The code
          // goes along as `fisTur`, which kindCodeOf reads before `turu`, so a new slip has its
          // kind from the start.
          run: (_, list) =>
            openRecord({ ...recordForms.bankSlip, title: name }, 'New', undefined, list, { fisTur }),
        }
      : [],
  ),
  reports: [reportAction('bcs1101a', 'Banka Hesap Fişi', slipParameter, 'bcs.bcs1100.01')],
  remove: { method: 'bcs_banka_fisi_sil', entityName: 'Banka Fişi' },
});

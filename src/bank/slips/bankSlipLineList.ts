/*
 * Configures a list that has one row for each slip line but acts on whole slips. The server method
 * fills the rows, and a debit or credit of zero shows as empty. For a removal, slipKeyOf turns the
 * row into the key of its slip, taking `_key_bcs_banka_fisi` if that is filled and else the row's
 * own `_key`.
 */
import type { BankSlipLineRow } from '@/core/records/bank';
import { defineList } from '@/framework/list/defineList';
import { designAction, removeAction, viewAction, viewOnTap } from '@/framework/list/standardActions';
import { recordForms } from '@/framework/records/recordForms';
import { ZERO_AS_EMPTY } from '@/framework/rows/listFields';
import { rowDesign } from '@/framework/rows/rowDesign';
import { slipKeyOf } from './slipKinds';

/** The lines of all bank slips. A tap shows the whole slip. Deleting a line deletes its slip with all lines. */
export const BankSlipLineList = defineList<BankSlipLineRow>({
  code: 'Bcs1110',
  title: 'Banka Fişleri Listesi Ayrıntılı',
  method: 'bcs_banka_fisi_listele_ayrintili',
  rights: { list: 'bcs.bcs1000.00', view: 'bcs.bcs1000.01', remove: 'bcs.bcs1100.04' },
  row: {
    nameField: 'fisno',
    valueTexts: { borc: ZERO_AS_EMPTY, alacak: ZERO_AS_EMPTY },
    design: rowDesign(
      ['turuack #1F4068 12 left 8', 'sube #1C2733 12 center 3', 'doviz #1C2733 12 right 1'],
      ['borc+hesapsubesi #1C2733 14 left 8', 'alacak red 14 right 4', 'tarih #1C2733 11 right 4'],
      ['bankahesapadi #1C2733 10 left 8', 'yok', 'kalemaciklama #1C2733 10 right 5'],
    ),
  },
  record: recordForms.bankSlip,
  tapAction: viewOnTap,
  // Built from the rights of the list: without 'bcs.bcs1000.04' the spread adds nothing, and only
  // viewing and design remain.
  rowMenu: (_, list) => [
    ...(list.hasRight('bcs.bcs1000.04') ? [removeAction] : []),
    viewAction,
    designAction,
  ],
  remove: { method: 'bcs_banka_fisi_sil', entityName: 'Tüm satırlarıyla banka fişi', keyOf: slipKeyOf },
});

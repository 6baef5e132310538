import {
  type BankAccountSummary,
  statementAction,
  VIEW_MOVEMENTS_RIGHT,
} from '@/bank/accounts/bankAccountStatement';
import { slipKindNames } from '@/bank/slips/slipKinds';
import { hasKey } from '@/core/keys';
import type { BankMovement } from '@/core/records/bank';
import { yesNoOption } from '@/framework/list/commonOptions';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { designAction, viewAction } from '@/framework/list/standardActions';
import type { ListContext, RecordForm, RequestPart } from '@/framework/list/types';
import { formOfMovement, movementId } from '@/framework/records/formOfMovement';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Returns the bank account that the list was opened for. */
const bankAccountOf = ({ screenParams }: ListContext): BankAccountSummary | undefined =>
  screenParams.parameters?.dataScreen;

/**
 * Returns the request for the movements of this bank account. Matches nothing if none was given, because the server
 * would return those of all.
 */
function createBaseRequest(list: ListContext): RequestPart {
  const account = bankAccountOf(list);
  return hasKey(account?._key) ? { params: { _key: account!._key } } : { matchesNothing: true };
}

/** Opens the bank slip of a movement. Its lines can be changed, too. */
const bankSlipForm = {
  ...recordForms.bankSlip,
  parameters: (row?: BankMovement) => ({ fisTur: row?.turu, bcsfisiDuzenlenebilir: true }),
};

/**
 * Returns the form of the slip that a movement comes from: a bank slip, a cheque slip or, for cash that was paid in or
 * drawn, a cash slip.
 */
function formOfRow(row: BankMovement | undefined): RecordForm | undefined {
  if (row?.bilgi === 'Ç') return { ...recordForms.chequeSlip, title: row.turu };
  return row?.tip === 'KASAISLEM' ? formOfMovement(row) : bankSlipForm;
}

/**
 * What has gone in and out of one bank account, which the opening screen passes as `parameters.dataScreen`. A tap opens
 * the movement's slip.
 */
export const BankMovementList = defineList<BankMovement>({
  code: 'Bcs1010',
  title: 'Banka Hesap Hareketleri Listesi',
  method: 'bcs_bankahesap_hareket_listele',
  rights: { list: 'bcs.bcs1100.00', view: 'bcs.bcs1100.01', change: 'bcs.bcs1100.03' },
  baseRequest: createBaseRequest,
  headers: [createHeading(list => [bankAccountOf(list)?.hesapadi, bankAccountOf(list)?.hesapkodu])],
  searchFields: ['fisno', 'turu'],
  options: [yesNoOption('ceksenetislemlerigoster', 'Çek Senetleri Dahil Et', 'False')],
  row: {
    nameField: 'fisno',
    valueTexts: { turu: slipKindNames },
    // A bank slip and a cheque slip can have the same key.
    identityOf: row => `${row.bilgi}/${movementId(row)}`,
    design: rowDesign(
      ['fisno #1F4068 14 left 3', 'subeadi #1E8CCC 10 center 4', 'tarih #1C2733 12 right 2'],
      ['turu #1C2733 14 left 8', 'yok', 'detay #1C2733 11 right 4'],
      [
        'borc+"(B)" #1C2733 14 bold left 4',
        'alacak+"(A)" #1C2733 14 bold center 4',
        'kbakiye_yerel #1C2733 14 bold right 4 yerelpara',
      ],
      // The balance is in the main currency, the movement in that of the account.
      ['aciklama #1C2733 10 left 6', 'yok', 'doviz #1C2733 10 right 2'],
    ),
  },
  record: formOfRow,
  tapAction: {
    key: 'duzenle',
    text: 'Düzenle',
    right: VIEW_MOVEMENTS_RIGHT,
    run: (row, list) => list.openRecord('Modify', row),
  },
  rowMenu: [viewAction, designAction],
  reports: [
    {
      ...statementAction,
      run: (_, list) => statementAction.run(bankAccountOf(list)!, list),
    },
  ],
});

import { hasKey } from '@/core/keys';
import type { CostCenterMovement } from '@/core/records/accounting';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { designAction, viewAction } from '@/framework/list/standardActions';
import type { ListContext } from '@/framework/list/types';
import { linkedRecordForm, recordForms, voucherNames } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { type CostCenterName, createStatementReport } from './costCenterReport';

/** Returns the cost centre that the list was opened for, {} if there is none. */
const costCenterOfList = ({ screenParams }: ListContext): CostCenterName =>
  screenParams.parameters?.dataScreen ?? {};
const statementReport = createStatementReport('muh.muh1000.05');

export const CostCenterMovementList = defineList<CostCenterMovement>({
  code: 'Muh1110',
  title: 'Masraf Merkezi Hareketleri Listesi',
  method: 'muh_masrafmerkezi_hareket_listele',
  rights: { list: 'muh.muh1100.00', view: 'muh.muh1100.01', change: 'muh.muh1100.03' },
  // Without a cost centre the server would send the bookings on all of them.
  baseRequest: list =>
    hasKey(costCenterOfList(list)._key)
      ? { params: { _key: costCenterOfList(list)._key } }
      : { matchesNothing: true },
  headers: [createHeading(list => [costCenterOfList(list).aciklama, costCenterOfList(list).kodu])],
  row: {
    nameField: 'fisno',
    valueTexts: { turu: voucherNames },
    design: rowDesign(
      ['fisno #FF6D00 14 left 3', 'sube #1E8CCC 10 center 4', 'tarih black 12 right 2'],
      ['turu black 14 left 8'],
      [
        'borc+" (B)" black 14 bold left 4 para',
        'alacak+" (A)" black 14 bold center 4 para',
        'kbakiye_yerel+doviz black 14 bold right 4 para',
      ],
      ['hesapaciklama black 10 left 6'],
    ),
  },
  // The right to change cost centres is also the one to change what was booked on them.
  record: { ...linkedRecordForm(recordForms.voucher, '_key_muh_muhasebefisi'), rights: undefined },
  rowMenu: [viewAction, designAction],
  reports: (_, openList) => [
    { ...statementReport, run: (__, list) => statementReport.run(costCenterOfList(openList), list) },
  ],
});

import { hideZeroAmounts } from '@/accounts/accountActions';
import type { AccountSlipRow } from '@/core/records/accounts';
import { movementBranchOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  newRecordAction,
  reportAction,
  slipParameter,
  standardRights,
} from '@/framework/list/standardActions';
import { accountSlipNames, addAccountSlipRight, recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

/** All slips that book amounts on accounts without an invoice, such as debit notes, transfers and card payments. */
export const AccountSlipList = defineList<AccountSlipRow>({
  code: 'Scf1300',
  title: 'Cari Hesap Fişleri Listesi',
  method: 'scf_carihesap_fisi_listele',
  rights: standardRights('scf.scf1300'),
  searchFields: ['tarih', 'fisno', 'belgeno'],
  options: [movementBranchOption()],
  row: {
    nameField: 'fisno',
    valueTexts: hideZeroAmounts,
    design: rowDesign(
      ['"Fiş : "+fisno #FF6D00 14 left 1', '"Bel : "+belgeno #FF6D00 14 left 1', 'tarih #1E8CCC 14 right 1'],
      ['aciklama #FF6D00 12 left 5', 'yok', 'sube black 12 right 2'],
      [
        'turuack black 12 left 1',
        'borc black 14 bold left 1 yerelpara',
        'alacak black 14 bold right 1 yerelpara',
      ],
    ),
  },
  record: recordForms.accountSlip,
  addMenu: Object.entries(accountSlipNames).map(([fisTur, text]) =>
    newRecordAction(fisTur, text, { fisTur }, { right: addAccountSlipRight(fisTur), icon: 'receipt' }),
  ),
  reports: [
    reportAction('scf1301a', 'Cari Hesap Fişi', slipParameter, 'scf.scf1300.01'),
    reportAction('scf4301a', 'Taksit Fişlerini Yaz', () => ({ fisno: null }), 'scf.scf4300.00'),
  ],
  remove: { method: 'scf_carihesap_fisi_sil', entityName: 'Cari Hesap Fişi' },
});

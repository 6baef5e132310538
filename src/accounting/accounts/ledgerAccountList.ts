import { createVoucherStateOption } from '@/accounting/voucherStateOption';
import { bookingDay, firstDayOfPeriod } from '@/core/fiscalPeriod';
import { keyText } from '@/core/keys';
import type { CostCenterRow, LedgerAccountRow } from '@/core/records/accounting';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { fetchRows } from '@/framework/list/listService';
import { defaultMenu, recordForm, screenAction, standardRights } from '@/framework/list/standardActions';
import type { Choice, ListOption } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { ledgerReport, trialBalanceReport } from './accountReports';

const movementsAction = screenAction<LedgerAccountRow>(
  'Muh1010',
  'Muhasebe Hesap Hareketleri',
  ({ _key, hesapkodu, hesapturu, aciklama }) => ({
    parameters: { dataScreen: { _key, hesapkodu, hesapturu, aciklama } },
  }),
  { key: 'hesaphareket', right: 'muh.muh1000.05' },
);

/** Limits the balances to one cost centre. Users who may not see cost centres can't choose one. */
const costCenterOption: ListOption = {
  key: '_key_muh_masrafmerkezi',
  title: 'Masraf Merkezi',
  initialValue: '',
  async fetchChoices(list) {
    const maySeeCostCenters = list.hasRight('muh.muh1100.01');
    const rows = maySeeCostCenters
      ? await fetchRows<CostCenterRow>('muh_masrafmerkezi_listele', {
          filters: [],
          sorts: [],
          params: {},
          limit: 0,
          offset: 0,
        })
      : [];
    const choices = (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
    return [['', 'Tüm Masraf Merkezleri'], ...choices];
  },
  requestPart: key => (key ? { params: { _key_muh_masrafmerkezi: key } } : {}),
};

/** Lists the accounts of the ledger, with what was booked on them from the fiscal period's beginning until today. */
export const LedgerAccountList = defineList<LedgerAccountRow>({
  code: 'Muh1000',
  title: 'Muhasebe Hesap Planı',
  method: 'muh_hesapkarti_listele',
  rights: standardRights('muh.muh1000'),
  baseRequest: () => ({ params: { baslangictarihi: firstDayOfPeriod(), tarih: bookingDay() } }),
  options: [statusOption('Aktif-Pasif'), createVoucherStateOption('A', 'B', 'A+B'), costCenterOption],
  searchFields: ['hesapkodu', 'aciklama'],
  row: {
    nameField: 'hesapkodu',
    design: rowDesign(
      ['hesapkodu #1F4068 13 left 8', 'ba #00994C 12 right 1'],
      ['aciklama+hesapsubesi black 14 left 8', '"Borç:"+borc black 14 right 4 para'],
      ['"Bakiye:"+bakiye #1E8CCC 12 italic left 2 para', '"Alacak:"+alacak black 14 right 4 para'],
    ),
  },
  record: recordForm('Muh1001', 'Muhasebe Hesabı Bilgileri'),
  tapAction: movementsAction,
  rowMenu: defaultMenu(movementsAction),
  reports: [ledgerReport, trialBalanceReport],
  remove: { method: 'muh_hesapkarti_sil', entityName: 'Muhasebe Hesabı' },
});

import { createVoucherStateOption } from '@/accounting/voucherStateOption';
import { bookingDay, firstDayOfPeriod } from '@/core/fiscalPeriod';
import type { CostCenterRow } from '@/core/records/accounting';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { defaultMenu, recordForm, screenAction, standardRights } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { createStatementReport } from './costCenterReport';

const movementsAction = screenAction<CostCenterRow>(
  'Muh1110',
  'Masraf Merkezi Hareketleri',
  ({ _key, kodu, aciklama }) => ({ parameters: { dataScreen: { _key, kodu, aciklama } } }),
  { key: 'masrafmerkezihareketleri', right: 'muh.muh1100.05' },
);

/**
 * Lists the cost centres, such as departments and vehicles, with what they have cost from the fiscal period's beginning
 * until today.
 */
export const CostCenterList = defineList<CostCenterRow>({
  code: 'Muh1100',
  title: 'Masraf Merkezi Listesi',
  method: 'muh_masrafmerkezi_listele',
  rights: standardRights('muh.muh1100'),
  baseRequest: () => ({ params: { tarihbaslangic: firstDayOfPeriod(), tarihbitis: bookingDay() } }),
  options: [
    statusOption('Aktif-Pasif'),
    createVoucherStateOption('A', 'B'),
    {
      key: 'bakiyehesaplamayontemi',
      title: 'Bakiye',
      choices: [
        ['M', 'Muhasebe'],
        ['Ö', 'Ön Muhasebe'],
      ],
      requestPart: bakiyehesaplamayontemi =>
        bakiyehesaplamayontemi ? { params: { bakiyehesaplamayontemi } } : {},
    },
  ],
  searchFields: ['kodu', 'aciklama'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      ['kodu #1F4068 13 left 4', 'ba #424949 12 center 2', '"Bütçe:"+butce #00994C 12 right 3 para'],
      ['aciklama+hesapsubesi black 14 left 8', 'yok', '"Borç:"+borc black 14 right 4 para'],
      ['"Bakiye:"+bakiye #1E8CCC 12 italic left 2 para', 'yok', '"Alacak:"+alacak black 14 right 4 para'],
    ),
  },
  record: recordForm('Muh1101', 'Masraf Merkezi Bilgileri'),
  tapAction: movementsAction,
  rowMenu: defaultMenu(movementsAction),
  reports: [createStatementReport('muh.muh1100.01')],
  remove: { method: 'muh_masrafmerkezi_sil', entityName: 'Masraf Merkezi' },
});

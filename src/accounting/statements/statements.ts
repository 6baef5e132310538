import { infoPanel } from '@/core/infoPanel';
import type { FinancialStatementRow, TaxDeclarationRow } from '@/core/records/accounting';
import { defineList } from '@/framework/list/defineList';
import type { ListAction } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Creates an action that only tells the user to open these records on a computer. */
const createDesktopOnlyAction = (records: string): ListAction => ({
  key: 'nerede',
  text: 'Görüntüle',
  run: () => infoPanel.updatePanel(`${records} bilgisayardaki programda açılır.`, 'Info'),
});

/** How rows of both lists look. */
const rowDisplay = {
  nameField: 'kodu' as const,
  design: rowDesign(
    ['kodu #1F4068 13 left 4', '"İlg.Kul:"+ekleyenkullaniciadi black 12 right 4'],
    ['aciklama black 14 left 8'],
  ),
};

/** Lists financial statements. They can only be opened on a computer. */
export const FinancialStatementList = defineList<FinancialStatementRow>({
  code: 'Muh3000',
  title: 'Mali Tablo Listesi',
  method: 'muh_malitablo_listele',
  rights: { list: 'muh.muh3000.00' },
  searchFields: ['aciklama', 'ekleyenkullaniciadi', '_cdate'],
  row: rowDisplay,
  tapAction: createDesktopOnlyAction('Mali tablolar'),
  rowMenu: [],
});

/** Lists declarations for the tax office. They can only be opened on a computer. */
export const TaxDeclarationList = defineList<TaxDeclarationRow>({
  code: 'Muh3010',
  title: 'Beyannameler',
  method: 'muh_beyanname_listele',
  rights: { list: 'muh.muh3010.00' },
  searchFields: ['aciklama', 'kodu', 'turu'],
  row: rowDisplay,
  tapAction: createDesktopOnlyAction('Beyannameler'),
  rowMenu: [],
});

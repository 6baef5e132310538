import { infoPanel } from '@/core/infoPanel';
import type { FinancialStatementRow, TaxDeclarationRow } from '@/core/records/accounting';
import { defineList } from '@/framework/list/defineList';
import type { ListAction } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

const elsewhere = (what: string): ListAction => ({
  key: 'nerede',
  text: 'Görüntüle',
  run: () => infoPanel.updatePanel(`${what} bilgisayardaki programda açılır.`, 'Info'),
});

/** Made at the desk; here they are only looked up. */
const row = {
  nameField: 'kodu' as const,
  design: rowDesign(
    ['kodu #1F4068 13 left 4', '"İlg.Kul:"+ekleyenkullaniciadi black 12 right 4'],
    ['aciklama black 14 left 8'],
  ),
};

export const Muh3000 = defineList<FinancialStatementRow>({
  code: 'Muh3000',
  title: 'Mali Tablo Listesi',
  method: 'muh_malitablo_listele',
  rights: { list: 'muh.muh3000.00' },
  searchFields: ['aciklama', 'ekleyenkullaniciadi', '_cdate'],
  row,
  tapAction: elsewhere('Mali tablolar'),
  rowMenu: [],
});

export const Muh3010 = defineList<TaxDeclarationRow>({
  code: 'Muh3010',
  title: 'Beyannameler',
  method: 'muh_beyanname_listele',
  rights: { list: 'muh.muh3010.00' },
  searchFields: ['aciklama', 'kodu', 'turu'],
  row,
  tapAction: elsewhere('Beyannameler'),
  rowMenu: [],
});

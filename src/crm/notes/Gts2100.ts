/*
 * Defines the list of meeting categories, with code and description in each row, no tap action and
 * the row design as its single menu entry.
 */
import { defineList } from '@/framework/list/define';
import { five, rowDesign } from '@/framework/list/entries';
import { design } from '@/framework/rows/design';

interface Category {
  kodu: string;
  aciklama: string;
}

export const Gts2100 = defineList<Category>({
  code: 'Gts2100',
  title: 'Görüşme Kategorileri Listesi',
  method: 'gts_gorusme_kategori_listele',
  rights: five('gts.gts2100'),
  row: { name: 'kodu', design: design(['kodu #1F4068 12 left 1'], ['aciklama #1C2733 14 left 1']) },
  tap: null,
  menu: [rowDesign],
});

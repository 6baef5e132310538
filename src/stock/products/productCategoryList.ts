import type { ProductCategoryRow } from '@/core/records/stock';
import { defineList } from '@/framework/list/defineList';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Users look at the tree of categories that products belong to. */
export const ProductCategoryList = defineList<ProductCategoryRow>({
  code: 'Scf5200',
  title: 'Malzeme Ürün Ağaç Kategori Listesi',
  method: 'scf_malzeme_urun_agac_kategori_listele',
  rights: { list: 'scf.scf5200', view: 'scf.scf5200' },
  searchFields: ['ustler', 'altlar', 'aciklama'],
  row: {
    nameField: 'aciklama',
    // In which web shop customers see it.
    valueTexts: { b2cgoster: { E: 'B2C', H: '' }, b2bgoster: { E: 'B2B', H: '' } },
    design: rowDesign(
      ['ustler #FF6D00 14 left 5', 'b2cgoster black 14 left 1'],
      ['aciklama black 12 left 5', 'b2bgoster black 12 left 1'],
      ['seviye black 12 left 5', 'kullaniciadi black 12 left 3'],
    ),
  },
});

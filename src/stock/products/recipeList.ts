/*
 * Lists the products of three fixed kinds with the server method of the product list, and opens
 * their product form for viewing. The base request always restricts the kinds; the switch shared
 * with the product list can narrow the result further to products in stock. The row shows each
 * kind by its text from PRODUCT_KINDS.
 */
import type { ProductRow } from '@/core/records/stock';
import { defineList } from '@/framework/list/defineList';
import { designAction, recordForm, viewOnTap } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { PRODUCT_KINDS } from './productKinds';
import { inStockOption } from './productList';

/**
 * Takes the second and fourth entry of each kind, so that the row can turn the value of
 * `stokkartturu` into its text.
 */
const kindTexts = Object.fromEntries(PRODUCT_KINDS.map(([, text, , kind]) => [kind, text]));

/** Users look at the products that are made of others: finished and semi-finished products, and mixed boxes. */
export const RecipeList = defineList<ProductRow>({
  code: 'Scf2140',
  title: 'Reçete Listesi',
  method: 'scf_stokkart_listele',
  fieldListCode: 'scf2300',
  storageName: 'Scf2300',
  rights: { list: 'scf.scf2140.00', view: 'scf.scf2140.01' },
  baseRequest: { filters: [['stokkartturu', 'IN', 'MML, YMML, KK']] },
  options: [inStockOption],
  searchFields: ['firmaadi', 'durum', 'stokkartkodu', 'aciklama'],
  row: {
    nameField: 'stokkartkodu',
    valueTexts: { stokkartturu: kindTexts },
    design: rowDesign(
      ['stokkartkodu black 12 left 1', 'aciklama black 12 right 1'],
      ['stokkartturu black 14 left 1', 'anabirimadi black 12 center 1'],
    ),
  },
  record: recordForm('Scf2101', 'Stok Kart Bilgileri'),
  tapAction: viewOnTap,
  rowMenu: [designAction],
});

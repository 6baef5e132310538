import { companyAndPeriodArguments, data } from '@/core/data';
import { hasKey, type Key, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { decimalsFor } from '@/core/parameters';
import type { ProductRow, ShelfStockLevel, WarehouseStockLevel } from '@/core/records/stock';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { Choice, ListAction, ListContext, RequestPart, SelectedQuantity } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { openRowsSheet } from '@/ui/dialogs/rowsSheet';

/** A warehouse with its stock level and what the user wants to take from it. */
type WarehouseRow = WarehouseStockLevel & SelectedQuantity;

/** The product whose stock levels are shown, as the opening screen hands it over. */
interface ShownProduct extends Pick<ProductRow, '_key' | 'stokkartkodu' | 'aciklama'> {
  birimadi?: string;
  /** The unit in which quantities are entered. */
  _key_secilibirim?: Key;
  /** Key and name of the product's units, the main one first. */
  birimler?: Choice[];
}
const productOf = ({ screenParams }: ListContext): ShownProduct | undefined =>
  screenParams.parameters?.dataScreen;

/**
 * Returns what the list adds to its request to get the product's stock levels in the warehouses that the user may see.
 * The list stays empty if he may see none, or there is no product.
 */
function requestForProduct(list: ListContext): RequestPart {
  const visibleWarehouses = data.depoListMiktar.map(row => keyText(row._key)).join(',');
  const key = productOf(list)?._key;
  return visibleWarehouses && hasKey(key)
    ? { filters: [['_key', 'IN', visibleWarehouses]], params: { _key: key } }
    : { matchesNothing: true };
}

/** Shows on which shelves of a warehouse the product lies. */
const shelvesAction: ListAction<WarehouseRow> = {
  key: 'rafyerleri',
  text: 'Raf Yerleri',
  run: (row, list) =>
    openRowsSheet<ShelfStockLevel>({
      title: `${row.subeadi} - ${row.depoadi}`,
      method: methods.rafYeriStokMiktar,
      params: {
        _key_sis_depo: row._key,
        ...companyAndPeriodArguments(),
        _key_scf_stokkart: productOf(list)?._key,
      },
      emptyText: 'Raf Miktarı Bulunamadı',
      columns: [
        ['rafyerikodu', 'R.Y. Kodu'],
        ['rafyerimiktar', 'Miktar', decimalsFor('miktar')],
        ['birimadi', 'Birim'],
      ],
    }),
};

/** Users see how much of a product is in each warehouse. For a document they also enter how much to take from where. */
export const WarehouseStockLevelList = defineList<WarehouseRow>({
  code: 'Scf2320',
  title: 'Stok Depo Miktarları',
  method: 'scf_stok_depo_miktarlari_listele',
  rights: { list: 'scf.scf2350' },
  baseRequest: requestForProduct,
  headers: [
    createHeading(list => {
      const { aciklama, stokkartkodu, birimadi, birimler } = productOf(list) ?? {};
      // Stock levels are in the main unit, also if a document's line is in another one.
      return [aciklama, [stokkartkodu, birimadi ?? birimler?.[0]?.[1]].filter(Boolean).join(' · ')];
    }),
  ],
  searchFields: ['depoadi', 'subeadi'],
  row: {
    nameField: 'depoadi',
    design: rowDesign(
      ['subeadi #FF6D00 14 left 1', 'yok'],
      ['depoadi #00994C 14 left 1', 'fiili_stok black 16 bold right 1 miktar'],
    ),
  },
  tapAction: shelvesAction,
  rowMenu: [shelvesAction, designAction],
  pick: {
    quantityOfEveryRow: (_, list) => ({
      selectedMiktar: '',
      selectedBirim: productOf(list)?._key_secilibirim,
      ...({ birimList: productOf(list)?.birimler } as object),
    }),
    createAnswer: (rows, list) =>
      rows.length
        ? rows.map(row => ({
            selectedMiktar: row.selectedMiktar,
            selectedBirim: keyText(row.selectedBirim),
            _key_sis_depo: row._key,
            _key_sis_sube: row._key_sis_sube,
            _key: keyText(productOf(list)?._key),
          }))
        : 'Ürün eklemelisiniz!',
  },
});

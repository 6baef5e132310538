import { companyAndPeriodArguments, data } from '@/core/data';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { Observable } from '@/core/observable';
import type {
  BarcodeResult,
  Product,
  ProductRow,
  SerialRow,
  ShelfRow,
  ShelfStockLevel,
} from '@/core/records/stock';
import { webservice } from '@/core/webservice';
import { statusOption, warehouseChoices } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { fetchRows } from '@/framework/list/listService';
import { defaultMenu, recordForm, screenAction, standardRights } from '@/framework/list/standardActions';
import { type ListContext, ListUnavailable, type RequestPart } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { type ProductOnShelves, type ScannedProducts, ShelfQuantity } from './ShelfQuantity';
import { fetchWarehousesWithShelves } from './warehousesWithShelves';

const NO_CONNECTION = 'Sunucuya erişilemiyor!';

/**
 * Fetches how much of a product lies on each shelf, for the list's rows to show. Returns the request with which the
 * caller then lists only the shelves that have the product. If the quantities can't be read, the user is told, and the
 * shelves are listed without them.
 */
async function searchByProduct(
  product: Pick<Product, '_key' | 'aciklama'>,
  list: ListContext<LoadedData>,
): Promise<RequestPart> {
  const params = { _key_scf_stokkart: product._key, ...companyAndPeriodArguments() };
  const levels = await fetchRows<ShelfStockLevel>(methods.rafYeriStokMiktar, {
    filters: [],
    params,
    limit: 500,
    offset: 0,
  });
  // This answer may come after that to a newer scan, so the products before it are kept.
  list.loadedData.scannedProducts.set([
    { product, levels: levels ?? [] },
    ...list.loadedData.scannedProducts.get().slice(0, 9),
  ]);
  return { params: { __stokFiltreli: true }, searchTrees: [['_key_scf_stokkart', '=', product._key]] };
}

/**
 * Returns the request with which the list shows what a scanned code stands for: one shelf, or the shelves that a
 * product, serial or lot lies on. Returns a text to show if nothing has this code, or without an answer. For a shelf
 * also opens the list of its products, unless the user is picking a shelf. `codeType`: "Barkod", "Stok Kodu", "Seri" or
 * "Lot"; a shelf's code is found with any.
 */
async function interpretCode(
  code: string,
  codeType: string,
  list: ListContext<LoadedData>,
): Promise<RequestPart | string> {
  const byShelfCode = [{ field: 'kod', operator: '=', value: code }];
  const shelves = await fetchRows<ShelfRow>('scf_rafyeri_listele', {
    filters: byShelfCode,
    limit: 1,
    offset: 0,
  });
  if (!shelves) return NO_CONNECTION;
  const [shelf] = shelves;
  if (shelf) {
    if (list.screenParams.mode === 'list') productsAction.run(shelf, list);
    return { searchTrees: [['_key', '=', shelf._key]] };
  }
  if (codeType === 'Barkod') {
    const answer = await webservice.call<BarcodeResult[]>(methods.barkodOku, {
      barkodtipi: 'BARKOD',
      barkodlist: [code],
    });
    if (answer.state !== 'done') return NO_CONNECTION;
    const product = answer.reply.result?.[0]?.stokkart;
    return product ? searchByProduct(product, list) : 'Barkod bulunamadı';
  }
  if (codeType === 'Stok Kodu') {
    const filters = [
      { field: 'stokkartkodu', operator: '=', value: code },
      { field: 'durum', operator: '=', value: 'A' },
    ];
    const params = { miktarlariHesapla: false, ...companyAndPeriodArguments() };
    const found = await fetchRows<ProductRow>('scf_stokkart_listele', {
      filters,
      params,
      limit: 2,
      offset: 0,
    });
    if (!found) return NO_CONNECTION;
    return found.length === 1 ? searchByProduct(found[0]!, list) : 'scf02887';
  }
  const method = codeType === 'Seri' ? 'scf_seri_listele' : 'scf_lot_listele';
  const filters = [{ field: 'numarasi', operator: '=', value: code }];
  const found = await fetchRows<SerialRow>(method, { filters, limit: 2, offset: 0 });
  if (!found) return NO_CONNECTION;
  const [serialOrLot] = found;
  if (!serialOrLot) return `${codeType} bulunamadı`;
  return {
    params: { __seriLotFiltreli: true },
    searchTrees: [
      ['_key_scf_stokkart', '=', serialOrLot._key_kalemturu],
      ['_key_scf_serilot', '=', serialOrLot._key],
    ],
  };
}

interface LoadedData extends ScannedProducts {
  /** The warehouses with shelves that the user may see. */
  visibleWarehouses: typeof data.depolar;
}

const productsAction = screenAction<ShelfRow>(
  'Scf7000Stoklar',
  'Stoklar',
  row => ({ data: row, mod: 'View', title: 'Raf Yeri' }),
  {
    key: 'stoklar',
  },
);

/** Users look for shelves, by their code or by a product that lies there, and see what lies on them. */
export const ShelfList = defineList<ShelfRow, LoadedData>({
  code: 'Scf7000',
  title: 'Raf Yeri Listesi',
  method: 'scf_rafyeri_listele',
  rights: standardRights('scf.scf7000'),
  async load() {
    const tracked = (await fetchWarehousesWithShelves()).map(([key]) => keyText(key));
    if (!tracked.length) throw new ListUnavailable('scf03229');
    const visibleWarehouses = data.depolar.filter(row => tracked.includes(keyText(row._key)));
    return { visibleWarehouses, scannedProducts: new Observable<readonly ProductOnShelves[]>([]) };
  },
  options: [
    {
      key: '_key_sis_depo',
      title: 'Depo',
      limitsAccess: true,
      choices: list => [
        ['', 'Yetkili Olduğum Depolar'],
        ...warehouseChoices(list.loadedData.visibleWarehouses),
      ],
      initialValue: '',
      requestPart(value, list) {
        const keys = value ? [value] : list.loadedData.visibleWarehouses.map(row => keyText(row._key));
        return keys.length
          ? { filters: [['_key_sis_depo', 'IN', keys.join(',')]] }
          : { matchesNothing: true };
      },
    },
    statusOption('Durum'),
  ],
  searchFields: ['kod'],
  scan: {
    codeTypes: ['Barkod', 'Seri', 'Lot', 'Stok Kodu'],
    // A typed text with a digit can be a shelf's code.
    typedCodePattern: /\d/,
    interpretCode,
    notFoundText: 'Bu stok hiçbir rafta yok.',
  },
  row: {
    nameField: 'kod',
    design: rowDesign(
      ['depoadi #FF6D00 14 left 1', 'kod #00994C 14 right 1'],
      ['aciklama black 14 left 6', 'yok'],
    ),
    footer: ShelfQuantity,
  },
  record: recordForm('Scf7001', 'Raf Yeri'),
  tapAction: productsAction,
  rowMenu: defaultMenu(productsAction),
  remove: { method: 'scf_rafyeri_sil', entityName: 'Raf Yeri' },
});

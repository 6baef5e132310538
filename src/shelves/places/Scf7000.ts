/*
 * Lists shelf places, narrowed by warehouse, status, typed text or a scanned code. Loading keeps
 * the warehouses that appear both in readTracked's answer and in the user's own data, and the
 * warehouse option builds its filter from these. A scan goes through placesOf, which answers with
 * a request part for the list or with a text. Where a barcode or product code leads to goods,
 * holding also puts their amounts in front of those of earlier scans in the shared observable
 * held.
 */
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
import { readTracked } from '../tracked';
import { Amount, type Held } from './Amount';

/**
 * Given as the answer to a scan when the barcode, product, serial or lot read brings no result, so
 * that a lost connection isn't reported as an unknown code.
 */
const UNREAD = 'Sunucuya erişilemiyor!';

/** The shelves of a stock, with how much of it lies there. */
async function holding(
  stock: Pick<Product, '_key' | 'aciklama'>,
  list: ListContext<Loaded>,
): Promise<RequestPart> {
  const params = { _key_scf_stokkart: stock._key, ...companyAndPeriodArguments() };
  // The product goes in as a parameter, so the filters stay empty. One product brings at most 500
  // rows.
  const amounts = await fetchRows<ShelfStockLevel>(methods.rafYeriStokMiktar, {
    filters: [],
    params,
    limit: 500,
    offset: 0,
  });
  // An answer may come after that to a newer scan.
  list.loadedData.held.set([{ stock, amounts: amounts ?? [] }, ...list.loadedData.held.get().slice(0, 9)]);
  // By now held has the new stock first and up to nine earlier ones behind it, so an eleventh scan
  // drops the oldest. If the amounts couldn't be read, an empty array stands for them and the list
  // is still narrowed to the stock.
  return { params: { __stokFiltreli: true }, searchTrees: [['_key_scf_stokkart', '=', stock._key]] };
}

/** What a code leads to: the shelf that it hangs on, and what lies there, or the shelves of goods; else why to nothing. */
async function placesOf(
  code: string,
  mode: string,
  list: ListContext<Loaded>,
): Promise<RequestPart | string> {
  const own = [{ field: 'kod', operator: '=', value: code }];
  // Shelf codes are tried first in every mode, so a shelf's code wins over a barcode, product code
  // or number with the same text.
  const [place] =
    (await fetchRows<ShelfRow>('scf_rafyeri_listele', { filters: own, limit: 1, offset: 0 })) ?? [];
  if (place) {
    // In any other mode the list is only narrowed to the shelf, and its stocks aren't opened.
    if (list.screenParams.mode === 'list') stocks.run(place, list);
    return { searchTrees: [['_key', '=', place._key]] };
  }
  if (mode === 'Barkod') {
    const answer = await webservice.call<BarcodeResult[]>(methods.barkodOku, {
      barkodtipi: 'BARKOD',
      barkodlist: [code],
    });
    if (answer.state !== 'done') return UNREAD;
    // One code was sent, so only the first result is looked at.
    const stock = answer.reply.result?.[0]?.stokkart;
    return stock ? holding(stock, list) : 'Barkod bulunamadı';
  }
  if (mode === 'Stok Kodu') {
    const filters = [
      { field: 'stokkartkodu', operator: '=', value: code },
      { field: 'durum', operator: '=', value: 'A' },
    ];
    const params = { miktarlariHesapla: false, ...companyAndPeriodArguments() };
    // Two rows are enough to tell a single match from several: with 0 or 2 rows the length isn't
    // 1, and the message code is returned instead of a guess between products.
    const found = await fetchRows<ProductRow>('scf_stokkart_listele', {
      filters,
      params,
      limit: 2,
      offset: 0,
    });
    if (!found) return UNREAD;
    return found.length === 1 ? holding(found[0]!, list) : 'scf02887';
  }
  // Only "Seri" and "Lot" of the scan's codeTypes get this far, so whatever isn't "Seri" is looked
  // up as a lot.
  const method = mode === 'Seri' ? 'scf_seri_listele' : 'scf_lot_listele';
  const filters = [{ field: 'numarasi', operator: '=', value: code }];
  const found = await fetchRows<SerialRow>(method, { filters, limit: 2, offset: 0 });
  if (!found) return UNREAD;
  const [number] = found;
  if (!number) return `${mode} bulunamadı`;
  return {
    params: { __seriLotFiltreli: true },
    searchTrees: [
      ['_key_scf_stokkart', '=', number._key_kalemturu],
      ['_key_scf_serilot', '=', number._key],
    ],
  };
}

interface Loaded {
  /** The warehouses that keep shelf places, as far as the user may see them. */
  seen: typeof data.depolar;
  /** What was scanned, and how much of it lies where, the newest first. */
  held: Observable<readonly Held[]>;
}

/**
 * The row is handed over as data; the stock list reads its shelf key and warehouse from there.
 */
const stocks = screenAction<ShelfRow>(
  'Scf7000Stoklar',
  'Stoklar',
  row => ({ data: row, mod: 'View', title: 'Raf Yeri' }),
  {
    key: 'stoklar',
  },
);

export const Scf7000 = defineList<ShelfRow, Loaded>({
  code: 'Scf7000',
  title: 'Raf Yeri Listesi',
  method: 'scf_rafyeri_listele',
  rights: standardRights('scf.scf7000'),
  async load() {
    // Keys are turned to text here and in the filter below, so that includes compares like with
    // like.
    const tracked = (await readTracked()).map(([key]) => keyText(key));
    // Only the lack of any tracked warehouse keeps the list from opening. If there are some but
    // the user sees none of them, it opens and the warehouse option makes it match nothing.
    if (!tracked.length) throw new ListUnavailable('scf03229');
    const seen = data.depolar.filter(row => tracked.includes(keyText(row._key)));
    return { seen, held: new Observable<readonly Held[]>([]) };
  },
  options: [
    {
      key: '_key_sis_depo',
      title: 'Depo',
      limitsAccess: true,
      choices: list => [['', 'Yetkili Olduğum Depolar'], ...warehouseChoices(list.loadedData.seen)],
      initialValue: '',
      // With warehouses 3 and 7 visible, the empty choice gives the filter value "3,7" and the
      // choice "7" gives "7". Without any key the request is marked as matching nothing, so no IN
      // filter with an empty list is sent.
      requestPart(value, list) {
        const keys = value ? [value] : list.loadedData.seen.map(row => keyText(row._key));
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
    interpretCode: placesOf,
    notFoundText: 'Bu stok hiçbir rafta yok.',
  },
  row: {
    nameField: 'kod',
    design: rowDesign(
      ['depoadi #FF6D00 14 left 1', 'kod #00994C 14 right 1'],
      ['aciklama black 14 left 6', 'yok'],
    ),
    footer: Amount,
  },
  record: recordForm('Scf7001', 'Raf Yeri'),
  tapAction: stocks,
  rowMenu: defaultMenu(stocks),
  remove: { method: 'scf_rafyeri_sil', entityName: 'Raf Yeri' },
});

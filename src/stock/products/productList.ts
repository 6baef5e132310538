import { data, defaultWarehouse } from '@/core/data';
import { isYes } from '@/core/flags';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { parameter } from '@/core/parameters';
import type { BarcodeResult, ProductRow } from '@/core/records/stock';
import { rowsOf, webservice } from '@/core/webservice';
import { parseWeight } from '@/framework/barcode/weightBarcodes';
import { TAX_TEXTS, upperOperationsOption, warehouseOptions } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  copyAction,
  designAction,
  filesAction,
  newRecordAction,
  photosAction,
  recordForm,
  removeAction,
  reportAction,
  screenAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import type { ListAction, ListContext, ListDefinition, ListOption, Params } from '@/framework/list/types';
import { STOCK_LEVELS_RIGHT } from '@/framework/records/amountRights';
import { rowDesign } from '@/framework/rows/rowDesign';
import { PRODUCT_KINDS } from './productKinds';
import { ShopGroupTiles } from './ShopGroupTiles';

/** Returns the fields of a product that other screens are opened with. */
const productForScreen = ({ _key, stokkartkodu, aciklama, birimadi }: ProductRow) => ({
  _key,
  stokkartkodu,
  aciklama,
  birimadi,
});
/** Returns the key of the user's default warehouse; "" if he may see no quantities. */
const defaultWarehouseKey = () => keyText(defaultWarehouse(data.depoListMiktar)?._key);

const movementsAction = screenAction<ProductRow>(
  'Scf2110',
  'Malzeme Hareketleri',
  row => ({
    parameters: {
      dataScreen: { ...productForScreen(row), depolar: data.depoListMiktar.map(depot => depot._key) },
    },
  }),
  { key: 'malzemehareket', right: 'scf.scf2100.06' },
);

/**
 * Returns an action that opens a screen about a product's stock level, and doesn't wait for it. `moreProps` returns
 * further props for that screen.
 */
const createStockLevelAction = (
  screen: string,
  text: string,
  key: string,
  moreProps?: (list: ListContext) => Params,
  right: string = STOCK_LEVELS_RIGHT,
): ListAction<ProductRow> =>
  screenAction<ProductRow>(
    screen,
    text,
    (row, list) => ({ parameters: { dataScreen: productForScreen(row) }, ...moreProps?.(list) }),
    { key, right },
  );
/** Opens the status of a product: how much there is, came in and went out. */
const statusAction = createStockLevelAction(
  'Scf2130',
  'Malzeme Durumu',
  'malzemedurum',
  () => ({ params: { _key_sis_depo: defaultWarehouseKey() } }),
  'scf.scf2100.09',
);

const printLabelsAction = screenAction(
  'Etk1202',
  'Barkod Bas',
  row => ({
    data: row,
    mod: 'New',
    title: 'Malzeme Etiket/Barkod Basımı',
    subeler: data.subeler.map(one => [one._key, one.subeadi, one.depolar.map(depot => depot._key)]),
  }),
  { key: 'barkodbas', right: 'etk.etk1200.02' },
);

/** Lists only products of which there are some. The company decides whether it is on at first. */
export const inStockOption: ListOption = {
  key: 'stoktakiler',
  title: 'Yalnız Stokta Olanlar',
  control: 'switch',
  initialValue: () => isYes(parameter('scf.stok.stoktakilerigoster')),
  requestPart: on => (on ? { filters: [['fiili_stok', '>', '0']] } : {}),
  ignoredWhenScanned: true,
};

/** Returns the parameter with which a report is about this product. */
const reportParameter = (row: Pick<ProductRow, '_key' | 'stokkartkodu'>) => ({
  stokkartkodu: { _key: row._key, stokkartkodu: row.stokkartkodu },
});

export const productReports = [
  reportAction('scf2110a', 'Malzeme Ekstresi', reportParameter, 'scf.scf2100.06'),
  reportAction('scf2110b', 'Sipariş Hareketleri Listesi', reportParameter, 'scf.scf2100.06'),
  reportAction('scf2110c', 'İrsaliye-Fatura Kalemleri Listesi', reportParameter, 'scf.scf2100.06'),
  reportAction('scf2150a', 'Malzeme Depo Asgari Miktarları', reportParameter, 'scf.scf2100.10'),
];

const productListDefinition: Omit<ListDefinition<ProductRow>, 'code'> = {
  title: 'Stok-Malzeme Listesi',
  method: 'scf_stokkart_listele',
  rights: standardRights('scf.scf2100'),
  baseRequest: list => ({ params: { ...list.screenParams.props.paramsDefault, birimisimleri: 'True' } }),
  searchFields: ['karebarkod', 'aciklama', 'stokkartkodu'],
  scan: {
    interpretCode: code => ({ params: { barkodWhere: code } }),
    async fetchQuantity(code) {
      const args = { barkodtipi: 'BARKOD', barkodlist: [code] };
      const [read]: BarcodeResult[] =
        rowsOf(await webservice.call(methods.barkodOku, args, { silent: true })) ?? [];
      const weight = read && parseWeight(code, read);
      return (
        read && {
          _key: read.stokkart?._key,
          selectedBirim: read._key_secilibirim,
          ...(weight && { selectedMiktar: weight }),
        }
      );
    },
  },
  headers: [ShopGroupTiles],
  options: [
    ...warehouseOptions({
      visibleWarehouses: () => data.depoListMiktar,
      // An opening screen that hands over parameters has chosen the warehouse, too.
      initialValue: ({ screenParams: { props } }) =>
        props.paramsDefault ? undefined : keyText(props.key_sis_depo) || defaultWarehouseKey(),
      requestForOne: key => ({ params: { _key_sis_depo: key } }),
      requestForGroup: ({ key }) => ({ params: { _key_sis_depo_filtre: key } }),
      needsFullGroups: true,
    }),
    {
      key: 'aktifpasif',
      title: 'Aktif-Pasif',
      choices: [
        ['A', 'Aktif'],
        ['P', 'Pasif'],
        ['H', 'Hepsi'],
      ],
      initialValue: 'A',
      requestPart: value => (value === 'H' ? {} : { filters: [['durum', '=', value]] }),
    },
    inStockOption,
    upperOperationsOption,
  ],
  row: {
    nameField: 'stokkartkodu',
    valueTexts: { kdvdurumu1: TAX_TEXTS },
    // Companies without photos can use the room for text.
    photoKind: () => (!isYes(parameter('scf.stok.resimgosterme'), true) ? undefined : 'scf_stokkart'),
    badge: row =>
      Number(row.ozelliksayisi) > 0 ? 'V' : ['S', 'L'].includes(row.takip) ? row.takip : undefined,
    design: rowDesign(
      [
        'marka #FF6D00 14 left 1',
        'ozelkod2 #FF6D00 14 center 2',
        'fiili_stok+birimadi #00994C 14 bold right 1',
      ],
      ['stokkartkodu black 12 left 1', 'yok', 'aciklama black 12 right 5'],
      [
        'anabarkod #1E8CCC 14 left 2',
        '"%"+kdvsatis+kdvdurumu1 black 14 center 1 sayi',
        'fiyat1+doviz1 black 14 bold right 2 para',
      ],
    ),
  },
  record: recordForm('Scf2101', 'Stok Kart Bilgileri'),
  tapAction: movementsAction,
  addMenu: PRODUCT_KINDS.map(([key, text, right, stokkartturu]) =>
    newRecordAction(key, text, { stokkartturu }, { right, icon: 'cube' }),
  ),
  rowMenu: (_, list) => [
    removeAction,
    copyAction,
    viewAction,
    ...(list.hasRight(STOCK_LEVELS_RIGHT) ? [statusAction] : []),
    movementsAction,
    createStockLevelAction('Scf2170', 'Varyant Miktarları', 'stokvaryantmiktarlari', () => ({
      selectedDepoKey: list.optionValues.depo,
    })),
    createStockLevelAction('Scf2320', 'Depo Miktarları', 'stokdepomiktarlari'),
    printLabelsAction,
    designAction,
    filesAction('scf_stokkart'),
    photosAction('scf_stokkart', 'Stok Resimleri'),
  ],
  reports: productReports,
  remove: { method: 'scf_stokkart_sil', entityName: 'Stok Malzeme' },
  pick: {
    // Documents can't take serials and lots from this list; offers and orders need none. Stocktakes count them by their
    // numbers.
    refusalReason: (row, { screenParams: { mode, parameters, props } }) => {
      const kind = mode === 'pick' ? parameters?.sifType : undefined;
      const isByNumber = props.isDepoSayim || (kind && !['TEK', 'SIP'].includes(kind));
      return isByNumber && ['S', 'L'].includes(row.takip) ? 'Serili ürünleri seçmeyiniz!' : undefined;
    },
  },
};

/** Users look for products, by text, barcode or shop group, and open everything about them. */
export const ProductList = defineList<ProductRow>({ ...productListDefinition, code: 'Scf2100' });
/** The same list, where users pick products for documents and other records. */
export const ProductPickList = defineList<ProductRow>({ ...productListDefinition, code: 'Scf2300' });

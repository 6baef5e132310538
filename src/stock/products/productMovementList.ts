/*
 * Shows one product's movements and, in further tabs, the lines of each kind of document that
 * contain it. loadProduct runs first and merges the opening screen's dataScreen with the server's
 * answer; the heading, the tabs' base requests and the report menu then read the result as
 * loadedData. Each tab's base request ties it to that product and matches nothing without its key.
 * The warehouse option serves all tabs, so its requests depend on the open tab's label.
 * createDocumentTab builds the document tabs, so they differ only in names, rights, fields and
 * designs.
 */
import { data } from '@/core/data';
import { hasKey, keyNumber, sameKey } from '@/core/keys';
import type { Product, ProductMovement } from '@/core/records/stock';
import { fiscalPeriodOption, upperOperationsOption, warehouseOptions } from '@/framework/list/commonOptions';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { fetchForLoad } from '@/framework/list/listService';
import { actionsOnRecord, designAction, viewOnTap } from '@/framework/list/standardActions';
import type { Condition, ListContext, ListTab, RecordForm, RequestPart } from '@/framework/list/types';
import { approvalTexts } from '@/framework/records/approvalAction';
import { formOfMovement, movementId } from '@/framework/records/formOfMovement';
import { linkedRecordForm, recordForms } from '@/framework/records/recordForms';
import { fieldsInDesign, type RowDesign, rowDesign } from '@/framework/rows/rowDesign';
import { productReports } from './productList';

/**
 * Fetches the product with its units. What the opening screen has handed over is kept where the server's answer lacks
 * it.
 */
async function loadProduct({ screenParams }: ListContext): Promise<Product> {
  // An opening screen without parameters leaves dataScreen undefined. Spreading it below then adds
  // no fields, and the key that is asked for is undefined.
  const { dataScreen } = screenParams.parameters ?? {};
  // The order of the two spreads matters: a field that is present in the answer wins, even if it
  // is empty or null there. Only fields absent from it keep the value from dataScreen.
  return { ...dataScreen, ...(await fetchForLoad<Product>('scf_stokkart_getir', { key: dataScreen?._key })) };
}

/** Returns the code of the product's main unit, such as "AD"; "Birim Yok" if it has none. */
const mainUnitCode = (product: Product | undefined): string =>
  product?.m_birimler?.findLast(unit => String(unit.anabirim) === '1')?._key_sis_stok_birim_listesi
    ?.birimkod ?? 'Birim Yok';

/**
 * This is the label of the first tab and also what requestForWarehouse compares with. If the two
 * differed, the movements would be asked for with a filter instead of the parameter `depolar`.
 */
const MOVEMENTS_TAB = 'HAREKETLER';

/**
 * Documents in these tabs have one warehouse. Others also have the one that the products leave, and are found by that.
 */
const TABS_WITH_ONE_WAREHOUSE = ['TALEP', 'MALZEME FİŞİ', 'İŞ EMRİ'];
/**
 * The names in TABS_WITH_ONE_WAREHOUSE must equal the labels given to createDocumentTab letter by
 * letter. "TALEP" leads to `_key_sis_depo`, "FATURA" to `_key_sis_depo_source`. A missing label
 * counts as "" and so leads to `_key_sis_depo_source`, too.
 */
const warehouseFieldOf = ({ tabLabel = '' }: ListContext) =>
  TABS_WITH_ONE_WAREHOUSE.includes(tabLabel) ? '_key_sis_depo' : '_key_sis_depo_source';
/**
 * The movements take the warehouse as a parameter, a list with one entry; documents take it as a
 * filter on their own field. For warehouse 12 the movements get `depolar: [12]`, while invoices
 * are filtered by `_key_sis_depo_source` = 12. Only the parameter passes through keyNumber; the
 * filter keeps the key as the string it came in.
 */
const requestForWarehouse = (key: string, list: ListContext): RequestPart =>
  list.tabLabel === MOVEMENTS_TAB
    ? { params: { depolar: [keyNumber(key)] } }
    : { filters: [[warehouseFieldOf(list), '=', key]] };
/**
 * Unlike requestForWarehouse, this doesn't ask which tab is open: the condition and the parameter
 * go out together. For warehouses 3 and 5 in the tab "İŞ EMRİ", the condition is `_key_sis_depo`
 * IN [3, 5] and `depolar` is [3, 5].
 */
const requestForWarehouses = (warehouseKeys: string[], list: ListContext): RequestPart => {
  const depolar = warehouseKeys.map(keyNumber);
  return { searchTrees: [[warehouseFieldOf(list), 'IN', depolar]], params: { depolar } };
};

/**
 * Returns the request for lines whose `field` contains the product. It matches nothing without a product, as the list
 * would show everybody's documents.
 */
const requestForProduct =
  (field: string) =>
  ({ loadedData }: ListContext<Product>): RequestPart =>
    hasKey(loadedData?._key)
      ? { filters: [[field, '=', loadedData._key] as Condition] }
      : { matchesNothing: true };

/**
 * What differs between the kinds of document, apart from label, server name and right, which
 * createDocumentTab takes separately. The tabs that set `productField` are the same three that are
 * in TABS_WITH_ONE_WAREHOUSE, so a new tab has to be checked for both.
 */
interface DocumentTabOptions {
  /**
   * Becomes the tab's own method. The movements tab names none and relies on the one of the whole
   * list.
   */
  method: string;
  /** The list of the same lines for all products. The server describes its columns. */
  generalList: string;
  /**
   * Must be fields of the lines that `method` returns. They differ even between similar documents:
   * invoices name `kartkodu`, dispatch notes `aciklama`.
   */
  searchFields: string[];
  /**
   * Also decides on two other settings of the row: `fisno` in the design makes it the name field,
   * and `onay` brings in the approval texts. Work orders have neither, so they get neither
   * setting; requests have both. Removing a field from a design can therefore change more than the
   * layout.
   */
  design: RowDesign;
  /** The form that opens a line's document. */
  record: RecordForm;
  /** The line's field that contains the product. */
  productField?: string;
}

/**
 * Returns the tab with the lines of one kind of document that the product is in. `name`: its name for the server;
 * `right`: the right to that kind of document.
 */
const createDocumentTab = (
  label: string,
  name: string,
  right: string,
  options: DocumentTabOptions,
): ListTab => ({
  label,
  method: options.method,
  storageName: `Scf2110${name}`,
  fieldListParams: { tab: name === 'MalzemeFisi' ? 'MalFis' : name, screenNameTab: options.generalList },
  rights: { list: `${right}.00` },
  baseRequest: requestForProduct(options.productField ?? '_key_kalemturu'),
  searchFields: options.searchFields,
  // All lines are of the same product, so they need no picture.
  row: {
    design: options.design,
    ...(fieldsInDesign(options.design).includes('fisno') && { nameField: 'fisno' }),
    ...(fieldsInDesign(options.design).includes('onay') && { valueTexts: approvalTexts }),
    // A function that returns undefined is also how the product list does without photos.
    photoKind: () => undefined,
  },
  record: options.record,
});

/** Returns the first two rows of a design: kind, numbers, date, branch and warehouse. */
const headerRows = (firstField: string, numberField = 'belgeno'): [string[], string[]] => [
  [`${firstField} #FF6D00 13 left 2`, 'fisno #00994C 14 left 1', 'tarih #1E8CCC 14 right 1'],
  ['sube black 14 left 1', 'depo black 14 left 1', `${numberField} #00994C 14 right 1`],
];
/** Returns a row of a design with quantity, price and amount. */
const amountsRow = (unitField: string, currencyField: string): string[] => [
  `miktar+${unitField} black 14 left 1 miktar`,
  `birimfiyati+${currencyField} black 14 left 1 para`,
  'tutari black 14 right 1 para',
];
/** Returns a row of a design with the account's name. */
const accountRow = (field: string): string[] => [`${field} black 11 left 5`, 'yok', 'yok'];

/** Users see what came in and went out of a product, and the documents that it is in. */
export const ProductMovementList = defineList<ProductMovement, Product>({
  code: 'Scf2110',
  title: 'Malzeme Hareketleri',
  method: 'scf_stokkart_hareket_listele',
  rights: { list: 'scf.scf2100.00', view: 'scf.scf2100.01' },
  load: loadProduct,
  headers: [
    createHeading(({ loadedData, optionValues }) => {
      // Without a loaded product there is no heading. The lines below rely on this return, as they
      // read loadedData without further checks.
      if (!loadedData?._key) return undefined;
      // Searches the same warehouses that the option offers. A chosen value that is no warehouse's
      // key finds nothing, and `place` stays undefined.
      const place = data.depoListHareket.find(row => sameKey(row._key, optionValues.depo))?.depoadi;
      // Dropping empty parts first avoids a dangling separator: "A1" and "Merkez" become "A1 ·
      // Merkez", and "A1" without a warehouse stays "A1".
      const code = [loadedData.stokkartkodu, place].filter(Boolean).join(' · ');
      // Two texts: unit and name, then code and warehouse. A product "Vida" counted in "AD" gives
      // "[AD] Vida", one without a main unit "[Birim Yok] Vida".
      return [`[${mainUnitCode(loadedData)}] ${loadedData.aciklama}`, code];
    }),
  ],
  searchFields: ['fisno', 'belgeno'],
  row: {
    nameField: 'fisno',
    identityOf: movementId,
    design: rowDesign(
      ['turuack #FF6D00 13 left 5', 'yok', 'tarih #1E8CCC 14 right 3'],
      ['sube black 14 left 1', 'depo black 14 left 1', 'yok'],
      [
        '"(Fiş)"+fisno #00994C 14 left 1',
        '"(İrs)"+belgeno2 #00994C 14 left 1',
        '"(Fat)"+faturano #00994C 14 left 1',
      ],
      [
        'miktar+birim black 14 left 1 miktar',
        'birimfiyati+doviz black 14 left 1 para',
        'tutari black 14 right 1 para',
      ],
    ),
  },
  record: formOfMovement,
  tapAction: viewOnTap,
  rowMenu: [designAction],
  options: [
    fiscalPeriodOption,
    ...warehouseOptions({
      // A function, so that the warehouses are read when it is called and not once when the module
      // loads. The heading must search this same list, or it couldn't name a chosen warehouse.
      visibleWarehouses: () => data.depoListHareket,
      requestForOne: requestForWarehouse,
      // Sends the keys of the group's visible warehouses one by one, whereas the product list
      // sends the key of the group itself.
      requestForGroup: (group, list) => requestForWarehouses(group.visibleKeys, list),
    }),
    upperOperationsOption,
  ],
  // The reports come from the product list, where they run on a row. Here they get the loaded
  // product instead, and reportParameter needs only its `_key` and `stokkartkodu`.
  addMenu: (_, { loadedData }) => actionsOnRecord(productReports, loadedData, 'document-text'),
  addButton: { label: 'Raporlar', icon: 'reader' },
  tabs: [
    {
      label: MOVEMENTS_TAB,
      rights: { list: 'scf.scf2100.00', view: 'scf.scf2100.01' },
      // Doesn't use requestForProduct, because the movements take the product as the parameter
      // `_key` and not as a filter on a field. The check for a key is the same. The permitted
      // branches are read anew whenever the request is built.
      baseRequest: ({ loadedData }) =>
        hasKey(loadedData?._key)
          ? {
              filters: [
                ['bilgi', '!', 'X'],
                ['_key_sis_sube', 'IN', data.yetkiliSubelerJson.value],
              ],
              params: { _key: loadedData._key },
            }
          : { matchesNothing: true },
    },
    createDocumentTab('FATURA', 'Fatura', 'scf.scf2220', {
      method: 'scf_fatura_listele_ayrintili',
      generalList: 'Scf2290',
      searchFields: ['siparisno', 'fisno', 'kartkodu'],
      design: rowDesign(
        ...headerRows('turuack', 'belgeno2'),
        accountRow('unvan'),
        amountsRow('fatbirimi', 'kalemdovizi'),
      ),
      record: linkedRecordForm(recordForms.invoice, '_key_scf_fatura'),
    }),
    createDocumentTab('İRSALİYE', 'Irsaliye', 'scf.scf2210', {
      method: 'scf_irsaliye_listele_ayrintili',
      generalList: 'Scf2280',
      searchFields: ['aciklama', 'fisno'],
      design: rowDesign(
        ...headerRows('turuack', 'belgeno2'),
        accountRow('cariunvan'),
        amountsRow('birim', 'doviz'),
      ),
      record: linkedRecordForm(recordForms.dispatchNote, '_key_scf_irsaliye'),
    }),
    createDocumentTab('TESLİMAT FİŞİ', 'TeslimatFisi', 'scf.scf2520', {
      method: 'scf_teslimat_fisi_listele_ayrintili',
      generalList: 'Scf2530',
      searchFields: ['firmaadi', 'fisno', 'tarih'],
      design: rowDesign(
        ...headerRows('turuack'),
        ['aciklama black 11 left 5', 'yok', 'miktar+birim black 14 left 1 miktar'],
        [
          'durumack black 14 left 1',
          'birimfiyati+doviz black 14 left 1 para',
          'tutari black 14 right 1 para',
        ],
      ),
      record: linkedRecordForm(recordForms.delivery, '_key_scf_teslimat_fisi'),
    }),
    createDocumentTab('SİPARİŞ', 'Siparis', 'scf.scf2200', {
      method: 'scf_siparis_listele_ayrintili',
      generalList: 'Scf2270',
      searchFields: ['firmaadi', 'fisno', 'tarih'],
      design: rowDesign(
        ...headerRows('turuack+"-"+onay'),
        accountRow('unvan'),
        amountsRow('sipbirimi', 'birimfiyatidovizi'),
      ),
      record: linkedRecordForm(recordForms.order, '_key_scf_siparis'),
    }),
    createDocumentTab('TEKLİF', 'Teklif', 'scf.scf2500', {
      method: 'scf_teklif_listele_ayrintili',
      generalList: 'Scf2510',
      searchFields: ['tipi', 'fisno', 'carikodu'],
      design: rowDesign(
        ...headerRows('turuack+"-"+onay'),
        accountRow('unvan'),
        amountsRow('tekbirimi', 'birimfiyatidovizi'),
      ),
      record: linkedRecordForm(recordForms.offer, '_key_scf_teklif'),
    }),
    createDocumentTab('TALEP', 'Talep', 'scf.scf2250', {
      method: 'scf_talep_listele_ayrintili',
      generalList: 'Scf2260',
      productField: '_key_scf_stokkart',
      searchFields: ['fisno', 'belgeno'],
      design: rowDesign(...headerRows('onay'), accountRow('aciklama'), [
        '"Talep:"+miktar+talepbirimi black 14 left 3 para',
        'yok',
        '"Onaylanan:"+onaylananmiktar black 14 right 3 para',
      ]),
      record: linkedRecordForm(recordForms.request, '_key_scf_talep'),
    }),
    createDocumentTab('MALZEME FİŞİ', 'MalzemeFisi', 'scf.scf2700', {
      method: 'scf_malzeme_fisi_listele_ayrintili',
      generalList: 'Scf2710',
      productField: '_key_scf_stokkart',
      searchFields: ['aciklama'],
      design: rowDesign(...headerRows('turuack'), accountRow('aciklama'), amountsRow('birim', 'doviz')),
      record: linkedRecordForm(recordForms.materialSlip, '_key_scf_malzeme_fisi'),
    }),
    createDocumentTab('İŞ EMRİ', 'IsEmri', 'ure.ure3100', {
      method: 'ure_uretim_emri_listele_ayrintili',
      generalList: 'Ure3130',
      productField: '_key_scf_stokkart',
      searchFields: ['aciklama'],
      design: rowDesign(
        [
          'isemrikodu #FF6D00 13 left 2',
          'aciklama #00994C 14 left 2',
          'baslangictarihi_plan #1E8CCC 14 right 1',
        ],
        [
          'stokkodu black 14 left 1',
          'stokaciklama black 14 left 1',
          'baslangicsaati_plan #00994C 14 right 1',
        ],
        [
          '"Miktar G."+miktar_gercek black 14 left 1 miktar',
          '"Ana Miktar G."+anamiktar_gercek black 14 left 1 miktar',
          'tarih black 11 left 1',
        ],
        [
          '"Miktar P."+miktar_plan black 14 left 1 miktar',
          '"Ana Miktar P."+anamiktar_plan black 14 left 1 miktar',
          'durum black 14 right 1',
        ],
      ),
      record: linkedRecordForm(recordForms.workOrder, '_key_scf_uretim_fisi'),
    }),
  ],
});

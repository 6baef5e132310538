import { data } from '@/core/data';
import { keyText } from '@/core/keys';
import { sumField, toBigOrZero } from '@/core/numbers';
import type { LotRow, SerialRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { createSearchPart } from '@/framework/list/listRequest';
import type { LotSelection } from '@/framework/list/rowSelection';
import {
  defaultMenu,
  filesAction,
  recordForm,
  reportAction,
  standardRights,
} from '@/framework/list/standardActions';
import type { Choice, ListContext, ListDefinition, ListOption } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { quantityWithUnit } from '@/framework/session/lineInfo';

/** Returns all warehouses that the user may see, as choices of an option: key and "branch-warehouse". */
const warehouseChoices = (): Choice[] =>
  data.depolar.map((row): Choice => [keyText(row._key), `${row.subeadi ?? ''}-${row.depoadi}`]);

/** Returns the parameter with which a report is about this serial or lot: its key and number. */
const reportParameter = (row: SerialRow) => ({ numarasi: { _key: row._key, numarasi: row.numarasi } });
const statementReport = reportAction('scf2410a', 'Seri-Lot Ekstresi', reportParameter, 'list');

/**
 * Returns how a list opens its records: in the form for serials and lots, under this title. `tipi`: what a new record
 * becomes, "serinumarası" a serial, "lotnumarası" a lot.
 */
const serialOrLotRecord = (title: string, tipi: string) =>
  recordForm<SerialRow>('Scf2401', title, {
    parameters: row => ({ ...(!row && { tipi }), hizliSeriGuncelleme: false }),
  });

/** What both lists share. */
const COMMON_PARTS = {
  rights: standardRights('scf.scf2400'),
  searchFields: ['stokkodu', 'aciklama', 'numarasi'],
} satisfies Partial<ListDefinition<SerialRow>>;

/** Parts of the row designs: the product, who it was bought from, who it was sold to. */
const [PRODUCT, SUPPLIER, CUSTOMER] = [
  'stokkodu+stokaciklama black 12 left 5',
  'aliscariunvan #00994C 14 left 5',
  'satiscariunvan red 14 right 5',
] as const;

/** Users look up serials here, and see who each was bought from and sold to. */
export const SerialList = defineList<SerialRow>({
  ...COMMON_PARTS,
  code: 'Scf2400',
  title: 'Seri Listesi',
  method: 'scf_seri_listele',
  scan: { interpretCode: code => createSearchPart(code, ['numarasi'], {}) },
  row: {
    nameField: 'numarasi',
    design: rowDesign(
      ['numarasi #FF6D00 14 left 5', 'aciklama black 14 center 4', 'miktar black 14 right 4 miktar'],
      ['sldurumu black 12 left 1', 'subeadi+"/"+depoadi black 14 center 2', 'tarih black 14 center 1'],
      [PRODUCT],
      [SUPPLIER, CUSTOMER],
    ),
  },
  record: serialOrLotRecord('Seri Bilgileri', 'serinumarası'),
  rowMenu: defaultMenu(filesAction('scf2400')),
  reports: [statementReport, reportAction('scf2400a', 'Seri Listesi', reportParameter, 'list')],
  remove: { method: 'scf_serilot_sil', entityName: 'Seri' },
  functional: {
    options: [
      {
        key: '_key_sis_depo',
        title: 'Son Depo',
        choices: () => [[everyWarehouse(), '...'], ...warehouseChoices()],
        initialValue: () => everyWarehouse(),
      },
      statusOption(),
    ],
  },
});

/**
 * Returns the filter value that finds serials in all warehouses that the user may see, and those in none, as a new
 * serial isn't in a warehouse yet: "1,2,0".
 */
const everyWarehouse = (): string => `${data.depolar.map(row => keyText(row._key)).join(',')},0`;

/**
 * Returns the option with which the user chooses the warehouse whose quantities are shown, or all together ("0"). It
 * never hides lots. `initialValue`: key of the warehouse until he chooses one.
 */
const quantityWarehouseOption = (initialValue: ListOption['initialValue']): ListOption => ({
  key: 'miktarDepoKey',
  title: 'Depo',
  choices: () => [['0', '...'], ...warehouseChoices()],
  initialValue,
  requestPart: miktarDepoKey => ({ params: { miktarDepoKey } }),
});

/** Users look up lots here with their quantities, or pick lots with quantities for a line. */
export const LotList = defineList<LotRow>({
  ...COMMON_PARTS,
  code: 'Scf2440',
  title: 'Lot Listesi',
  method: 'scf_lot_listele',
  options: [quantityWarehouseOption((list: ListContext) => keyText(list.screenParams.props.depot) || '0')],
  row: {
    nameField: 'numarasi',
    design: rowDesign(
      ['numarasi #FF6D00 14 left 5', 'aciklama black 14 center 4', 'miktar black 15 bold right 4 miktar'],
      ['sldurumu black 12 left 1', 'tarih black 14 right 1'],
      [PRODUCT],
      [SUPPLIER, CUSTOMER],
    ),
  },
  record: serialOrLotRecord('Lot Bilgileri', 'lotnumarası'),
  pick: {
    describeSelection(rows, { screenParams }) {
      const lots: LotSelection | undefined = screenParams.props.lots;
      const missingQuantity = toBigOrZero(lots?.lacks).minus(sumField(rows, 'selectedMiktar'));
      return lots?.lacks ? `${translate._('Kalan')}: ${quantityWithUnit(missingQuantity, lots.unit)}` : '';
    },
    // No quantity was proposed, as the line needs no more or the lot is used up. The user has to enter one.
    createAnswer(rows, { screenParams }) {
      const withoutQuantity = screenParams.props.lots ? rows.find(row => !row.selectedMiktar) : undefined;
      return withoutQuantity ? `${withoutQuantity.numarasi}: ${translate._('miktar girin.')}` : rows;
    },
  },
  rowMenu: defaultMenu(filesAction('scf2440')),
  reports: [statementReport, reportAction('scf2400b', 'Lot Listesi', reportParameter, 'list')],
  remove: { method: 'scf_serilot_sil', entityName: 'Lot' },
  functional: {
    options: [quantityWarehouseOption('0'), statusOption()],
  },
});

import { data } from '@/core/data';
import { keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { createSearchPart } from '@/framework/list/listRequest';
import type { LotSelection } from '@/framework/list/rowSelection';
import {
  defaultMenu,
  designAction,
  filesAction,
  recordForm,
  reportAction,
  standardRights,
} from '@/framework/list/standardActions';
import type { Choice, ListContext, ListDefinition, ListOption, Row } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { quantityWithUnit } from '@/framework/session/lineInfo';

const warehouseChoices = () =>
  data.depolar.map((row): Choice => [keyText(row._key), `${row.subeadi ?? ''}-${row.depoadi}`]);

const reportParameter = (row: Row) => ({ numarasi: { _key: row._key, numarasi: row.numarasi } });
const statementReport = reportAction('scf2410a', 'Seri-Lot Ekstresi', reportParameter, 'list');

const serialOrLotRecord = (title: string, tipi: string) =>
  recordForm('Scf2401', title, {
    parameters: row => ({ ...(!row && { tipi }), hizliSeriGuncelleme: false }),
  });

/** Serials and lots are records of one kind; these hold for both lists. */
const COMMON_PARTS = {
  rights: standardRights('scf.scf2400'),
  searchFields: ['stokkodu', 'aciklama', 'numarasi'],
} satisfies Partial<ListDefinition>;

const ROWS = [
  'stokkodu+stokaciklama black 12 left 5',
  'aliscariunvan #00994C 14 left 5',
  'satiscariunvan red 14 right 5',
] as const;

export const SerialList = defineList({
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
      [ROWS[0]],
      [ROWS[1], ROWS[2]],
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

/** All of the user's warehouses, and none: a new serial has been nowhere yet. */
const everyWarehouse = () => `${data.depolar.map(row => keyText(row._key)).join(',')},0`;

/** Not which lots are shown, but in which warehouse their quantity is asked for. */
const quantityWarehouseOption = (initialValue: ListOption['initialValue']): ListOption => ({
  key: 'miktarDepoKey',
  title: 'Depo',
  choices: () => [['0', '...'], ...warehouseChoices()],
  initialValue,
  requestPart: miktarDepoKey => ({ params: { miktarDepoKey } }),
});

export const LotList = defineList({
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
      [ROWS[0]],
      [ROWS[1], ROWS[2]],
    ),
  },
  record: serialOrLotRecord('Lot Bilgileri', 'lotnumarası'),
  pick: {
    describeSelection(rows, { screenParams }) {
      const lots: LotSelection | undefined = screenParams.props.lots;
      const left = toBigOrZero(lots?.lacks).minus(sumField(rows, 'selectedMiktar'));
      return lots ? `${translate._('Kalan')}: ${quantityWithUnit(left, lots.unit)}` : '';
    },
    // The line is full, or the lot empty: only the user knows how much he wants.
    createAnswer(rows, { screenParams }) {
      const empty = screenParams.props.lots && rows.find(row => !row.selectedMiktar);
      return empty ? `${empty.numarasi}: ${translate._('miktar girin.')}` : rows;
    },
  },
  rowMenu: defaultMenu(filesAction('scf2440')),
  reports: [statementReport, reportAction('scf2400b', 'Lot Listesi', reportParameter, 'list')],
  remove: { method: 'scf_serilot_sil', entityName: 'Lot' },
  functional: {
    options: [quantityWarehouseOption('0'), statusOption()],
  },
});

/** The company's own definitions of square codes: kept on the desktop, only read here. */
export const BarcodeDefinitionList = defineList({
  code: 'Scf2420',
  title: 'Kare Barkod Tanımı Listesi',
  method: methods.kareBarkodListele,
  rights: {
    list: 'scf.scf2420.00',
    view: 'scf.scf2420.01',
    change: 'scf.scf2420.03',
    remove: 'scf.scf2420.04',
  },
  searchFields: ['kodu', 'aciklama', 'ekleyenkullaniciadi'],
  row: { nameField: 'kodu', design: rowDesign(['kodu #FF6D00 14 left 1'], ['aciklama black 14 left 1']) },
  rowMenu: [designAction],
});

/*
 * Shows the products on one shelf with their quantities. The shelf is the row that the opening
 * screen passed in its props, and both the base request and the heading take it from there through
 * shelfOf. Tapping a product opens a sheet with its serials and lots on that shelf.
 */
import { companyAndPeriodArguments } from '@/core/data';
import { methods } from '@/core/methods';
import { decimalsFor } from '@/core/parameters';
import type { ShelfRow, ShelfSerialOrLotLevel, ShelfStockLevel } from '@/core/records/stock';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import type { ListAction, ListContext } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';
import { openRowsSheet } from '@/ui/dialogs/rowsSheet';

/** Returns the shelf that the list was opened for; {} if there is none. */
const shelfOf = ({ screenParams }: ListContext): Partial<ShelfRow> => screenParams.props.data ?? {};

/** Shows the serials and lots of a product on this shelf. */
const serialsAndLotsAction: ListAction<ShelfStockLevel> = {
  key: 'serilot',
  text: 'Seriler/Lotlar',
  // Shelf and product keys both come from the tapped row, so the action doesn't depend on how the
  // list was opened.
  run: row =>
    openRowsSheet<ShelfSerialOrLotLevel>({
      title: row.stokaciklama,
      method: methods.rafYeriSeriLotMiktar,
      params: { _key_scf_rafyeri: row._key_scf_rafyeri, _key_scf_stokkart: row._key_scf_stokkart },
      emptyText: 'Seri Lot Bulunamadı',
      columns: [
        ['turu', 'Tür'],
        ['serinumarasi', 'S/L No'],
        ['rafyerimiktar', 'Miktar', decimalsFor('miktar')],
        ['rafyerikodu', 'R.Y. Kodu'],
      ],
    }),
};

/** Users see which products lie on one shelf, and how many. */
export const ProductsOnShelfList = defineList<ShelfStockLevel>({
  code: 'Scf7000Stoklar',
  title: 'Stoklar',
  method: methods.rafYeriStokMiktar,
  fieldListCode: false,
  rights: { list: 'scf.scf7000.00' },
  // Without a shelf, shelfOf gives {} and both shelf parameters are undefined. matchesNothing then
  // keeps the list empty, so that a request without a shelf key can't bring the stock of other
  // shelves.
  baseRequest: list => ({
    params: {
      ...companyAndPeriodArguments(),
      _key_scf_rafyeri: shelfOf(list)._key,
      _key_sis_depo: shelfOf(list)._key_sis_depo,
    },
    matchesNothing: !shelfOf(list)._key,
  }),
  headers: [createHeading(list => [shelfOf(list).aciklama, shelfOf(list).kod])],
  searchFields: ['stokaciklama', 'stokkartkodu'],
  row: {
    nameField: 'stokkartkodu',
    fieldTypes: { rafyerimiktar: 'numeric' },
    // The product key is enough to tell rows apart because the request is for one shelf; over
    // several shelves the same product would come up again.
    identityOf: row => String(row._key_scf_stokkart),
    design: rowDesign(
      ['stokaciklama black 16 bold left 9', 'rafyerikodu #1E8CCC 14 right 3'],
      ['rafyerimiktar+birimadi black 16 left 9 miktar', 'stokkartkodu black 12 right 3'],
    ),
  },
  tapAction: serialsAndLotsAction,
  rowMenu: [serialsAndLotsAction, designAction],
});

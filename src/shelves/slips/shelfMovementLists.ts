import { companyAndPeriodArguments } from '@/core/data';
import { methods, shelfSlipStates } from '@/core/methods';
import { formatNumber } from '@/core/numbers';
import type { ShelfMovement, ShelfMovementSerialOrLot, ShelfStockLevel } from '@/core/records/stock';
import { appServices, confirmRemoval } from '@/framework/appServices';
import { defineList } from '@/framework/list/defineList';
import { pushScreen } from '@/framework/list/openRecord';
import { designAction, openMenuOnTap } from '@/framework/list/standardActions';
import type { ListAction, ListContext, ListDefinition } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Returns the names under which a list finds its fields, filters and row design on the server. For a shelf slip's lists
 * these are numbers, not the codes of their screens.
 */
export const storedUnder = (code: string) => ({
  fieldListCode: code,
  filterStorageName: code,
  storageName: code,
});

/** As the opening screen says. Movements of a closed slip can't be deleted. */
const isSlipOpen = (list: ListContext): boolean => list.screenParams.props.surec === shelfSlipStates.open;

/** Opens the list of a movement's serials and lots. */
const serialsAndLotsAction: ListAction<ShelfMovement> = {
  key: 'serilot',
  text: 'Seriler/Lotlar',
  run: (row, list) =>
    pushScreen(
      'Scf7101IslemlerSeriLot',
      {
        title: 'Seriler Lotlar',
        listFilter: [{ field: '_key_scf_rafyeri_fisi_kalemi', operator: '=', value: row._key }],
        fisKalemiKey: row._key,
        surec: list.screenParams.props.surec,
        removed: list.screenParams.props.removed,
      },
      list,
    ),
};

/**
 * Asks the user, deletes a movement on the server, and calls the opening screen's `removed` with it. Without it if that
 * is unsure.
 */
const deleteAction: ListAction<ShelfMovement> = {
  key: 'sil',
  text: 'Sil',
  async run(row, list) {
    // A slip can have several movements of the same product, so quantity and shelf are named, too.
    const description = `${row.stokkartkodu}: ${formatNumber(row.miktar)} ${row.birimadi}, ${row.rafyerikodu}`;
    if (!(await confirmRemoval(appServices, description))) return;
    const isDeleted = await list.sendRowChange(row, methods.rafYeriFisiIslem, {
      islem: 'islemsil',
      _key: row._key,
    });
    list.screenParams.props.removed?.(isDeleted ? row : undefined);
  },
};

/** Asks the user, deletes one serial or lot of a movement on the server, and calls the opening screen's `removed`. */
const deleteSerialOrLotAction: ListAction<ShelfMovementSerialOrLot> = {
  ...deleteAction,
  async run(row, list) {
    const { miktar, numarasi } = row;
    const _key_scf_rafyeri_fisi_kalemi = list.screenParams.props.fisKalemiKey;
    if (!(await confirmRemoval(appServices, numarasi))) return;
    await list.sendRowChange(row, methods.rafYeriFisiIslem, {
      islem: 'serilotislemsil',
      rows: [[row._key, { miktar, _key_scf_rafyeri_fisi_kalemi }]],
    });
    list.screenParams.props.removed?.();
  },
};

/** The movements of a slip. The slip's own screen shows the same list in a tab. */
export const movementListDefinition: ListDefinition<ShelfMovement> = {
  code: 'Scf7106',
  ...storedUnder('scf7106'),
  title: 'İşlemler',
  method: 'scf_rafyeri_fisi_islemler_listele',
  rights: { list: true },
  baseRequest: () => ({ params: companyAndPeriodArguments() }),
  searchFields: ['stokkartkodu'],
  row: {
    nameField: 'stokkartkodu',
    fieldTypes: { miktar: 'numeric' },
    design: rowDesign(
      ['stokkartkodu #FF6D00 14 left 1', 'miktar+birimadi #00994C 14 right 1 miktar'],
      ['rafyerikodu black 14 left 1', 'yok'],
    ),
  },
  tapAction: serialsAndLotsAction,
  rowMenu: (_, list) => [serialsAndLotsAction, designAction, ...(isSlipOpen(list) ? [deleteAction] : [])],
};
/** Users see what was put onto shelves or taken from them, and delete what was wrong. */
export const ShelfMovementList = defineList(movementListDefinition);

/** Users see the serials and lots of one movement, and delete what was wrong. */
export const MovementSerialsAndLotsList = defineList<ShelfMovementSerialOrLot>({
  code: 'Scf7101IslemlerSeriLot',
  ...storedUnder('scf7110'),
  title: 'Seriler Lotlar',
  method: 'scf_rafyeri_fisi_islemler_serilot_listele',
  rights: { list: true },
  searchFields: ['numarasi'],
  row: {
    nameField: 'numarasi',
    fieldTypes: { miktar: 'numeric' },
    design: rowDesign(
      ['numarasi #FF6D00 14 left 1', 'miktar #00994C 14 right 1 miktar'],
      ['aciklama black 14 left 1', 'turu black 14 right 1'],
    ),
  },
  tapAction: openMenuOnTap,
  rowMenu: (_, list) => [designAction, ...(isSlipOpen(list) ? [deleteSerialOrLotAction] : [])],
});

/** Users pick one of the shelves that a product lies on. */
export const ShelvesWithProductList = defineList<ShelfStockLevel>({
  code: 'Scf7101Rafyerleri',
  ...storedUnder('scf7108'),
  title: 'Mevcut Raf Yerleri',
  method: methods.rafYeriStokMiktar,
  rights: { list: true },
  searchFields: ['rafyerikodu'],
  row: {
    nameField: 'rafyerikodu',
    fieldTypes: { rafyerimiktar: 'numeric' },
    design: rowDesign(
      ['rafyerikodu #FF6D00 14 left 1', 'rafyerimiktar #00994C 14 right 1 miktar'],
      ['stokkartkodu black 14 left 1', 'birimadi black 14 right 1'],
    ),
  },
  rowMenu: [designAction],
});

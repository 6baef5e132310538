import { keyOf, keyText, sameKey } from '@/core/keys';
import { Big, toBig, toBigOrZero } from '@/core/numbers';
import type { FeatureValue, ProductVariant } from '@/core/records/stock';
import type { Row } from '@/framework/session/editingSession';

/** Numbers of the features that aren't columns. */
const OTHER_FEATURES = [2, 3, 4, 5, 6, 7, 8, 9] as const;
/**
 * Returns a variant's value for its n-th feature, such as the size "M". Undefined if the product has no such feature.
 */
const featureValueOf = (
  variant: ProductVariant,
  n: 1 | (typeof OTHER_FEATURES)[number],
): FeatureValue | undefined => {
  const value = variant[`_key_scf_stokkart_ozellik${n}`];
  return value && typeof value === 'object' && keyText(value._key) ? (value as FeatureValue) : undefined;
};

/** A row of the grid: one combination of the features that aren't columns. */
export interface GridRow {
  /** Keys of its values. Names alone can be the same. */
  id: string;
  values: FeatureValue[];
}
/** A product's variants as a table, such as sizes against colours. */
export interface VariantGrid {
  /** Values of the first feature. */
  columns: FeatureValue[];
  rows: GridRow[];
  variants: ProductVariant[];
}

/** Returns each value once, by its key, in the order in which they first come. Leaves out undefined ones. */
const distinctValues = (values: (FeatureValue | undefined)[]): FeatureValue[] => {
  const found: FeatureValue[] = [];
  for (const value of values)
    if (value && !found.some(one => sameKey(one._key, value._key))) found.push(value);
  return found;
};

/**
 * Arranges variants in a grid: a column for each value of the first feature, a row for each combination of the others.
 * A product with only one feature has one row. No columns and rows without variants.
 */
export function createVariantGrid(variants: ProductVariant[]): VariantGrid {
  const columns = distinctValues(variants.map(variant => featureValueOf(variant, 1)));
  const rows = new Map<string, GridRow>();
  for (const variant of variants) {
    const values = OTHER_FEATURES.map(n => featureValueOf(variant, n)).filter(value => !!value);
    const id = values.map(value => keyText(value._key)).join('-');
    if (!rows.has(id)) rows.set(id, { id, values });
  }
  return { columns, rows: [...rows.values()], variants };
}

/** Returns the keys of all features in this cell. */
const variantIdAt = (row: GridRow, column: FeatureValue) =>
  [keyText(column._key), row.id].filter(Boolean).join('-');

/** Finds the variant of a cell. Undefined if the product doesn't come in this combination. */
const variantAt = ({ variants }: VariantGrid, row: GridRow, column: FeatureValue): Row | undefined =>
  variants.find(variant => {
    const keys = ([1, ...OTHER_FEATURES] as const)
      .map(n => keyText(featureValueOf(variant, n)?._key))
      .filter(Boolean);
    return keys.join('-') === variantIdAt(row, column);
  });

/** Entered quantities, by `cellId`. Stored in drafts. */
export type CellQuantities = Record<string, string>;
export const cellId = (row: GridRow, column: FeatureValue) => `${row.id}|${keyText(column._key)}`;

/**
 * Returns new quantities after the user has entered a number of packs for a row: each variant gets what so many packs
 * contain of it, in place of what was entered there. 2.5 packs count as 2; without a number the row is emptied.
 */
export function withPacksInRow(
  grid: VariantGrid,
  cells: CellQuantities,
  row: GridRow,
  packs: string,
): CellQuantities {
  const next = { ...cells };
  const count = toBig(packs)?.round(0, 0);
  for (const column of grid.columns) {
    const share = toBig(variantAt(grid, row, column)?.asorti);
    next[cellId(row, column)] = count && share ? count.times(share).toFixed() : '';
  }
  return next;
}

/** Returns the sum of the quantities in these rows and columns as text; "" for 0. */
export const sumOfCells = (cells: CellQuantities, rows: GridRow[], columns: FeatureValue[]): string => {
  const sum = rows
    .flatMap(row => columns.map(column => toBigOrZero(cells[cellId(row, column)])))
    .reduce((all, one) => all.plus(one), new Big(0));
  return sum.eq(0) ? '' : sum.toFixed();
};

/**
 * Returns an entry for the server for each cell with a quantity, row by row; [] if none has one. `fiyat1`: price of a
 * unit, left out if it is undefined. `commonFields` are added to each entry.
 */
export function createVariantEntries(
  grid: VariantGrid,
  cells: CellQuantities,
  fiyat1: unknown,
  commonFields: Row = {},
): Row[] {
  const price = toBig(fiyat1);
  return grid.rows.flatMap(row =>
    grid.columns.flatMap(column => {
      const miktar = toBig(cells[cellId(row, column)]);
      if (!miktar || miktar.eq(0)) return [];
      const keys = [column, ...row.values].map(value => String(keyOf(value)));
      return [
        {
          ...(price && { birimfiyati: price.toNumber() }),
          miktar: miktar.toNumber(),
          ozellikkeys: keys.join('-'),
          ...Object.fromEntries(keys.map((key, n) => [`_key_scf_stokkart_ozellik${n + 1}`, key])),
          _key: variantAt(grid, row, column)?._key,
          ...commonFields,
        },
      ];
    }),
  );
}

import { keyOf, keyText, sameKey } from '@/core/keys';
import { Big, toBig, toBigOrZero } from '@/core/numbers';
import type { Row } from '@/framework/session/editingSession';

const OTHER_FEATURES = [2, 3, 4, 5, 6, 7, 8, 9];
const featureValueOf = (variant: Row, n: number): Row | undefined => {
  const value = variant[`_key_scf_stokkart_ozellik${n}`];
  return value && typeof value === 'object' && keyText(value._key) ? value : undefined;
};

export interface GridRow {
  /** Keys of the values behind the row; two values may read alike. */
  id: string;
  values: Row[];
}
export interface VariantGrid {
  columns: Row[];
  rows: GridRow[];
  variants: Row[];
}

const distinctValues = (values: (Row | undefined)[]): Row[] => {
  const found: Row[] = [];
  for (const value of values)
    if (value && !found.some(one => sameKey(one._key, value._key))) found.push(value);
  return found;
};

/** One column per value of the first property, one row per combination of the others. */
export function createVariantGrid(variants: Row[]): VariantGrid {
  const columns = distinctValues(variants.map(variant => featureValueOf(variant, 1)));
  const rows = new Map<string, GridRow>();
  for (const variant of variants) {
    const values = OTHER_FEATURES.map(n => featureValueOf(variant, n)).filter(value => !!value);
    const id = values.map(value => keyText(value._key)).join('-');
    if (!rows.has(id)) rows.set(id, { id, values });
  }
  return { columns, rows: [...rows.values()], variants };
}

const variantIdAt = (row: GridRow, column: Row) => [keyText(column._key), row.id].filter(Boolean).join('-');

const variantAt = ({ variants }: VariantGrid, row: GridRow, column: Row): Row | undefined =>
  variants.find(variant => {
    const keys = [1, ...OTHER_FEATURES].map(n => keyText(featureValueOf(variant, n)?._key)).filter(Boolean);
    return keys.join('-') === variantIdAt(row, column);
  });

/** Typed quantities by row and column; packs by row. */
export type CellQuantities = Record<string, string>;
export const cellId = (row: GridRow, column: Row) => `${row.id}|${keyText(column._key)}`;

/** Whole packs fill a row by each variant's own share, wherever its column stands. */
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

export const sumOfCells = (cells: CellQuantities, rows: GridRow[], columns: Row[]): string => {
  const sum = rows
    .flatMap(row => columns.map(column => toBigOrZero(cells[cellId(row, column)])))
    .reduce((all, one) => all.plus(one), new Big(0));
  return sum.eq(0) ? '' : sum.toFixed();
};

/** One entry per filled cell, row by row. */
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

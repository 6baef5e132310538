import type { Hall, Table } from '../house/types';

/** A table by its number, or all tables of an account by its whole code or title. */
export type Wanted =
  { by: 'table'; hall: string; masano: string } | { by: 'carikartkodu' | 'cariunvan'; text: string };

export const fits = (wanted: Wanted | undefined, table: Table): boolean =>
  !!wanted &&
  (wanted.by === 'table'
    ? table.salonadi === wanted.hall && table.masano === wanted.masano
    : !!wanted.text && table.order?.[wanted.by] === wanted.text);

/** The hall that has the first match, as its place; -1 for none. */
export const placeOf = (wanted: Wanted, halls: readonly Hall[]): number =>
  halls.findIndex(hall => hall.__masalar.some(table => fits(wanted, table)));

/** A table that was looked for by its number stands alone; an account's tables are marked among the others. */
export const shownOf = (wanted: Wanted | undefined, hall: Hall): readonly Table[] =>
  wanted?.by === 'table' && wanted.hall === hall.salonadi
    ? hall.__masalar.filter(table => fits(wanted, table))
    : hall.__masalar;

import { normalizeForSearch } from '@/core/text';
import type { Hall, Table } from '@/restaurant/shared/types';

/** A table by its number, or all tables of an account by its whole code or a part of its title. */
export type TableSearch =
  { by: 'table'; hall: string; masano: string } | { by: 'carikartkodu' | 'cariunvan'; text: string };

export function matchesSearch(wanted: TableSearch | undefined, { order, salonadi, masano }: Table): boolean {
  if (wanted?.by === 'table') return salonadi === wanted.hall && masano === wanted.masano;
  if (!wanted?.text) return false;
  if (wanted.by === 'carikartkodu') return order?.carikartkodu === wanted.text;
  return normalizeForSearch(order?.cariunvan ?? '').includes(normalizeForSearch(wanted.text));
}

/** The hall that has the first match, as its place; -1 for none. */
export const hallIndexOfMatch = (wanted: TableSearch, halls: readonly Hall[]): number =>
  halls.findIndex(hall => hall.__masalar.some(table => matchesSearch(wanted, table)));

/** A table that was looked for by its number stands alone; an account's tables are marked among the others. */
export const tablesToShow = (wanted: TableSearch | undefined, hall: Hall): readonly Table[] =>
  wanted?.by === 'table' && wanted.hall === hall.salonadi
    ? hall.__masalar.filter(table => matchesSearch(wanted, table))
    : hall.__masalar;

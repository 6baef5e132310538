import { isSameCode } from '@/core/spelling';
import { normalizeForSearch } from '@/core/text';
import type { Hall, Table } from '@/restaurant/shared/types';

/** A search for a table by its number, or for all tables of an account by its whole code or a part of its name. */
export type TableSearch =
  { by: 'table'; hall: string; masano: string } | { by: 'carikartkodu' | 'cariunvan'; text: string };

/**
 * Returns whether a table matches the waiter's search: it has this hall and number, or its order's account has exactly
 * this code, or this text in its name, in upper or lower case. False without a search.
 */
export function matchesSearch(wanted: TableSearch | undefined, { order, salonadi, masano }: Table): boolean {
  if (wanted?.by === 'table') return salonadi === wanted.hall && masano === wanted.masano;
  if (!wanted?.text) return false;
  if (wanted.by === 'carikartkodu') return isSameCode(order?.carikartkodu, wanted.text);
  return normalizeForSearch(order?.cariunvan ?? '').includes(normalizeForSearch(wanted.text));
}

/** Returns the index of the first hall with a match, -1 if there is none. */
export const hallIndexOfMatch = (wanted: TableSearch, halls: readonly Hall[]): number =>
  halls.findIndex(hall => hall.__masalar.some(table => matchesSearch(wanted, table)));

/** Returns the tables of a hall to show: only the one that is searched for by its number, or else all. */
export const tablesToShow = (wanted: TableSearch | undefined, hall: Hall): readonly Table[] =>
  wanted?.by === 'table' && wanted.hall === hall.salonadi
    ? hall.__masalar.filter(table => matchesSearch(wanted, table))
    : hall.__masalar;

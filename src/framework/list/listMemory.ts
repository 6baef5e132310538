import { data, type ListSortEntry } from '@/core/data';
import type { ListFieldGroups } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';

/** A condition as the user has typed it, such as ">=5". */
export interface UserFilter {
  field: string;
  value: string;
}
export interface UserSort extends ListSortEntry {
  title: string;
}

/**
 * What a list still knows when it is opened again, until the app closes: the user's sorts and filter, and what was read
 * from the server.
 */
export interface ListMemory {
  filters?: UserFilter[];
  filterName?: string;
  sorts?: UserSort[];
  /** Chosen values of options that only filter, such as all records instead of the active ones. */
  optionValues?: Record<string, unknown>;
  fields?: ListFieldGroups;
  /** Texts for values that were read from the record's form, by column. */
  formTexts?: Record<string, Record<string, string>>;
  design?: RowDesign;
  /** The fields that the user has chosen to search in. Empty if he hasn't. */
  searchFields?: string[];
}

let memories: Record<string, ListMemory> = {};
let owner = '';

/**
 * Returns what the app remembers of a list. Callers change this object in place; nothing is stored on the device. It is
 * empty after another login and in another company.
 */
export function listMemoryOf(code: string): ListMemory {
  const now = `${data.loginNumber}/${data.firma_kodu}`;
  if (now !== owner) {
    memories = {};
    owner = now;
  }
  memories[code] ??= {};
  return memories[code];
}

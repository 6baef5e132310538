import { data, type ListSortEntry } from '@/core/data';
import type { ListFieldGroups } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';

/** A condition as the user typed it. */
export interface UserFilter {
  field: string;
  value: string;
}
export interface UserSort extends ListSortEntry {
  title: string;
}

/** What a list still knows when it is opened again: the user's own sorts and filter, and what it read once. */
export interface ListMemory {
  filters?: UserFilter[];
  /** Name of the saved filter in force, "" for none. */
  filterName?: string;
  sorts?: UserSort[];
  /** Choices that are filters too, such as all records in place of the active ones. */
  optionValues?: Record<string, unknown>;
  fields?: ListFieldGroups;
  /** What the form of its records calls their letters, by column. */
  formTexts?: Record<string, Record<string, string>>;
  design?: RowDesign;
  /** The fields that the user has chosen for the search; empty for "not chosen". */
  searchFields?: string[];
}

let memories: Record<string, ListMemory> = {};
let owner = '';

/** Nothing of one login or company may be left for the next, so the memory belongs to both. */
export function listMemoryOf(code: string): ListMemory {
  const now = `${data.loginNumber}/${data.firma_kodu}`;
  if (now !== owner) {
    memories = {};
    owner = now;
  }
  memories[code] ??= {};
  return memories[code];
}

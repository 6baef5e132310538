import type { ColumnInfo } from './listColumns';
import type { ListMemory, UserFilter, UserSort } from './listMemory';
import type { PreferenceInfo } from './listPreferences';
import type { SharedOptions } from './optionValues';
import type { SelectionState } from './rowSelection';
import type { Dialect, ListContext, ListParams, Row } from './types';

/** What all tabs of an opened list share. */
export interface OpenedList extends SharedOptions {
  componentId: string;
  screenParams: ListParams;
  dialect: Dialect;
  /** The definition's `load`. It runs once for all tabs. */
  load?: (list: ListContext) => Promise<any>;
  /** The running or finished `load`. Undefined before the first tab needs it, and after a failure. */
  loadPromise?: Promise<any>;
}

/** What an open list shows. */
export interface ListState extends ColumnInfo, PreferenceInfo, SelectionState {
  /**
   * `first`: nothing to show yet. `failed`: couldn't be read, `reasons` say why, and the user can try again. `left`:
   * the list can't be used, and closes.
   */
  phase: 'first' | 'ready' | 'failed' | 'noRight' | 'left';
  reasons: string[];
  rows: Row[];
  /** Index of the row that the user has just added; -1 if there is none. */
  addedIndex: number;
  /** What follows after these rows: `more` can be read, are `loading` or have `failed`, or it is the `end`. */
  nextPage: 'more' | 'loading' | 'failed' | 'end';
  /** The rows are being read again, and stay until the new ones are there. */
  isRefreshing: boolean;
  searchText: string;
  /** The fields in which the text was searched. */
  searchedIn: string[];
  /** The text may also be found in other fields or spellings. */
  canSearchMore: boolean;
  filters: UserFilter[];
  /** Name of the saved filter that applies; "" for none. */
  filterName: string;
  sorts: UserSort[];
  /** What the functions of the definition get. A new object after each change, so that components draw again. */
  list: ListContext;
}

/** Returns what a list shows before anything has been read: the search, filters, sorts and selection that it begins with. */
export function createListState(
  screenParams: ListParams,
  memory: ListMemory,
): Omit<ListState, keyof ColumnInfo | keyof PreferenceInfo | 'list'> {
  const remembered = screenParams.mode === 'list' && !screenParams.newestFirstWith ? memory : {};
  const shared = screenParams.sharedSelection?.get();
  return {
    phase: 'first',
    reasons: [],
    rows: [],
    addedIndex: -1,
    nextPage: 'loading',
    isRefreshing: false,
    searchText: screenParams.searchText,
    searchedIn: [],
    canSearchMore: false,
    filters: remembered.filters ?? [],
    filterName: remembered.filterName ?? '',
    sorts: remembered.sorts ?? [],
    selected: shared?.length ? shared : screenParams.selectedRows,
  };
}

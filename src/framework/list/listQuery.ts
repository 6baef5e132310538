import { columnOf, queryFields } from '@/framework/rows/listFields';
import { fieldsInDesign } from '@/framework/rows/rowDesign';
import type { ListColumns } from './listColumns';
import { createSearchPart, type ListRequest, mergeParts, parseUserFilter } from './listRequest';
import type { ListState } from './listState';
import type { OptionValues } from './optionValues';
import {
  type Dialect,
  type ListBody,
  type ListParams,
  type RequestPart,
  resolveValue,
  textsByValue,
} from './types';
import { createWideSearch, hasOtherSpellings } from './wideSearch';

/**
 * Puts together what an open list asks the server for: conditions of its definition, of the opening screen, of options
 * and headers, and of the user.
 */
export class ListQuery {
  /** What each header adds to the request, by owner. */
  headerParts: Record<string, RequestPart> = {};
  /** Conditions for the rows that the scanned code stands for. Undefined if no code was scanned. */
  scannedPart: RequestPart | undefined;
  /** Whether the server can sort this list by time. Undefined until it has answered once. */
  canSortByTime?: boolean;

  constructor(
    private readonly body: ListBody<any, any>,
    private readonly openedList: { screenParams: ListParams; dialect: Dialect },
    private readonly columns: ListColumns,
    private readonly options: OptionValues,
    private readonly getState: () => ListState,
  ) {}

  private get state(): ListState {
    return this.getState();
  }

  /**
   * Returns the names of the fields that a search looks into: those that the user has chosen, else the list's own, else
   * the text fields of its design that he may see.
   */
  selectedSearchFields(): string[] {
    if (this.state.userSearchFields.length) return this.state.userSearchFields;
    const listFields = this.body.searchFields;
    if (listFields?.length) return listFields;
    const hidden = this.columns.createHiddenTest();
    return fieldsInDesign(this.body.row.design).filter(field => !this.state.types[field] && !hidden?.(field));
  }

  /**
   * Returns the fields that a search looks into. If a form's field has opened the list, these include the code that
   * this field needs.
   */
  searchFields(): string[] {
    const code = this.openedList.screenParams.props.lookupCode;
    return [...new Set([...(code ? [String(code)] : []), ...this.selectedSearchFields()])];
  }

  /**
   * Returns the names of the fields for the wider search, after the usual one has found nothing: all that the rows
   * show, or only those that the user has chosen. Undefined if that couldn't find more.
   */
  wideSearchFields(): string[] | undefined {
    const { searchText, userSearchFields, design, fields, valueTexts } = this.state;
    if (!searchText.trim() || this.scannedPart || this.body.createSearch) return undefined;
    if (userSearchFields.length)
      return userSearchFields.some(name => valueTexts[name]) || hasOtherSpellings(searchText)
        ? userSearchFields
        : undefined;
    const searchable = queryFields(fields).map(columnOf);
    const usualFields = this.searchFields();
    const all = [
      ...new Set([...usualFields, ...fieldsInDesign(design).filter(field => searchable.includes(field))]),
    ];
    return all.length > usualFields.length || hasOtherSpellings(searchText) ? all : undefined;
  }

  /**
   * Returns the conditions of the wider search for the typed text: every word in one of the fields, in any spelling.
   * Undefined if that couldn't find more than the usual search. Sends nothing.
   */
  createWideSearchPart(): RequestPart | undefined {
    const { types, searchText, valueTexts } = this.state;
    const fields = this.wideSearchFields()?.map(name => ({
      name,
      type: types[name],
      valueTexts: textsByValue(valueTexts[name]),
      hasSeveralKeys: typeof valueTexts[name] === 'function',
    }));
    return fields && createWideSearch(searchText, fields);
  }

  /** Whether a header leaves out rows, among which a missing one may be. */
  get isFilteredByHeader(): boolean {
    return Object.values(this.headerParts).some(part => part.filters?.length);
  }

  /**
   * Returns the request for the rows that the list shows now, by its search, filters, options and sorts, without limit
   * and offset. The caller sends it. Undefined if no row can match. `isWide`: searches in all shown fields and in other
   * spellings.
   */
  createRequest({
    isWide = false,
    searchPart,
  }: {
    isWide?: boolean;
    /** Conditions in place of what the user has typed or scanned; `{}` for none. */
    searchPart?: RequestPart;
  } = {}): ListRequest | undefined {
    const { body, openedList, state } = this;
    const { dialect, screenParams } = openedList;
    const user: RequestPart = {
      filters: state.filters.flatMap(({ field, value }) =>
        parseUserFilter(field, value, state.types, dialect),
      ),
      sorts: state.sorts,
    };
    const text = state.searchText.trim();
    const fields = this.searchFields();
    const filters =
      text && !state.userSearchFields.length ? body.interpretText?.(text, state.list) : undefined;
    const search =
      searchPart ??
      (isWide ? this.createWideSearchPart() : this.scannedPart) ??
      (filters && { filters }) ??
      (text && body.createSearch
        ? body.createSearch(text, { fields, types: state.types }, state.list)
        : createSearchPart(text, fields, state.types));
    const base = resolveValue(body.baseRequest, state.list);
    const userParts = this.options.requestParts(
      option =>
        !option.limitsAccess &&
        !(option.ignoredWhenFiltered && state.filters.length) &&
        !(option.ignoredWhenScanned && this.scannedPart),
    );
    const accessParts = this.options.requestParts(option => !!option.limitsAccess);
    const headerParts = Object.values(this.headerParts);
    const period: RequestPart = { fiscalPeriod: this.options.openedForPeriod };
    const openedWith =
      this.canSortByTime === false ? { ...screenParams.requestPart, sorts: [] } : screenParams.requestPart;
    const parts =
      dialect === 'class'
        ? [period, base, ...userParts, user, ...accessParts, ...headerParts, openedWith]
        : [period, user, ...userParts, ...accessParts, ...headerParts, base, openedWith];
    // Only one of the parts sorts: the user's sorts replace those of the list.
    const sortingPart = state.sorts.length
      ? user
      : screenParams.newestFirstWith && this.canSortByTime !== false && openedWith;
    const partsToMerge = sortingPart
      ? parts.map(part => (part === sortingPart ? part : { ...part, sorts: [] }))
      : parts;
    return mergeParts([...partsToMerge, search], dialect);
  }

  /** Returns a text that changes whenever the request does. */
  signature = (): string =>
    JSON.stringify(this.createRequest(), (_, v) => (typeof v === 'bigint' ? `${v}n` : v)) ?? 'none';
}

import { columnOf, queryFields } from '@/framework/rows/listFields';
import { fieldsInDesign } from '@/framework/rows/rowDesign';
import type { ListColumns } from './listColumns';
import type { ListState } from './listModel';
import { createSearchPart, type ListRequest, mergeParts, parseUserFilter } from './listRequest';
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

/** What an open list asks the server for: all that its definition, its opener, its options and its user want. */
export class ListQuery {
  /** What headers restrict the list to, by owner. */
  headerParts: Record<string, RequestPart> = {};
  /** What a read code restricts the list to. */
  scannedPart: RequestPart | undefined;
  /** Whether the server can put this list in order by time: that shows with its first answer. */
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

  /** The fields that a search looks into now. */
  defaultSearchFields(): string[] {
    if (this.state.userSearchFields.length) return this.state.userSearchFields;
    const own = this.body.searchFields;
    if (own?.length) return own;
    const hidden = this.columns.hiddenTest();
    return fieldsInDesign(this.body.row.design).filter(field => !this.state.types[field] && !hidden?.(field));
  }

  /** Who picks for a field looks for its code, whatever else the list searches by itself. */
  searchFields(): string[] {
    const code = this.openedList.screenParams.props.lookupCode;
    return [...new Set([...(code ? [String(code)] : []), ...this.defaultSearchFields()])];
  }

  /**
   * For a text that the usual fields don't hold: all that the rows show, as far as the server knows these fields.
   * Nothing where that says no more. Whoever has chosen where to search finds there what the rows say in words, and other
   * spellings.
   */
  wideSearchFields(): string[] | undefined {
    const { searchText, userSearchFields, design, fields, valueTexts } = this.state;
    if (!searchText.trim() || this.scannedPart || this.body.createSearch) return undefined;
    if (userSearchFields.length)
      return userSearchFields.some(name => valueTexts[name]) || hasOtherSpellings(searchText)
        ? userSearchFields
        : undefined;
    const known = queryFields(fields).map(columnOf);
    const usual = this.searchFields();
    const all = [...new Set([...usual, ...fieldsInDesign(design).filter(field => known.includes(field))])];
    return all.length > usual.length || hasOtherSpellings(searchText) ? all : undefined;
  }

  createWidePart(): RequestPart | undefined {
    const { types, searchText, valueTexts } = this.state;
    const fields = this.wideSearchFields()?.map(name => ({
      name,
      type: types[name],
      valueTexts: textsByValue(valueTexts[name]),
      hasSeveralKeys: typeof valueTexts[name] === 'function',
    }));
    return fields && createWideSearch(searchText, fields);
  }

  /** Something above the rows leaves out others: what isn't found can be among them. */
  get isFilteredByHeader(): boolean {
    return Object.values(this.headerParts).some(part => part.filters?.length);
  }

  /** The sum of all parts, in the order in which each kind of list sends them. `only`: in place of what was typed. */
  createRequest(isWide = false, searchPart?: RequestPart): ListRequest | undefined {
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
      (isWide ? this.createWidePart() : this.scannedPart) ??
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
    // The user's order comes before the one that the list starts with.
    const first = state.sorts.length
      ? user
      : screenParams.newestFirstWith && this.canSortByTime !== false && openedWith;
    const ordered = first ? parts.map(part => (part === first ? part : { ...part, sorts: [] })) : parts;
    return mergeParts([...ordered, search], dialect);
  }

  /** Two queries that ask for the same have the same. */
  signature = (): string =>
    JSON.stringify(this.createRequest(), (_, v) => (typeof v === 'bigint' ? `${v}n` : v)) ?? 'none';
}

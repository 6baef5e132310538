import { fieldsOf } from '../rows/design';
import { columnOf, plainFields } from '../rows/fields';
import type { ChosenOptions } from './chosen';
import type { Columns } from './columns';
import type { ListState } from './model';
import { type ListRequest, searchPart, sum, typed } from './request';
import {
  type Dialect,
  type ListBody,
  type ListParams,
  type RequestPart,
  resolve,
  textsByValue,
} from './types';
import { hasOtherWays, wideSearch } from './wideSearch';

/** What an open list asks the server for: all that its definition, its opener, its options and its user want. */
export class Query {
  /** What headers restrict the list to, by owner. */
  headers: Record<string, RequestPart> = {};
  /** What a read code restricts the list to. */
  scanned: RequestPart | undefined;
  /** Whether the server can put this list in order by time: that shows with its first answer. */
  isTimed?: boolean;

  constructor(
    private readonly body: ListBody<any, any>,
    private readonly shared: { opening: ListParams; dialect: Dialect },
    private readonly columns: Columns,
    private readonly options: ChosenOptions,
    private readonly now: () => ListState,
  ) {}

  private get state(): ListState {
    return this.now();
  }

  /** The fields that a search looks into now. */
  searchedFields(): string[] {
    if (this.state.searched.length) return this.state.searched;
    const own = this.body.searchFields;
    if (own?.length) return own;
    const hidden = this.columns.hidden();
    return fieldsOf(this.body.row.design).filter(field => !this.state.types[field] && !hidden?.(field));
  }

  /** Who picks for a field looks for its code, whatever else the list searches by itself. */
  fields(): string[] {
    const code = this.shared.opening.props.lookupCode;
    return [...new Set([...(code ? [String(code)] : []), ...this.searchedFields()])];
  }

  /**
   * For a text that the usual fields don't hold: all that the rows show, as far as the server knows these fields.
   * Nothing where that says no more. Whoever has chosen where to search finds there what the rows say in words, and other
   * spellings.
   */
  widerFields(): string[] | undefined {
    const { search, searched, design, fields, words } = this.state;
    if (!search.trim() || this.scanned || this.body.createSearch) return undefined;
    if (searched.length)
      return searched.some(name => words[name]) || hasOtherWays(search) ? searched : undefined;
    const known = plainFields(fields).map(columnOf);
    const usual = this.fields();
    const all = [...new Set([...usual, ...fieldsOf(design).filter(field => known.includes(field))])];
    return all.length > usual.length || hasOtherWays(search) ? all : undefined;
  }

  widely(): RequestPart | undefined {
    const { types, search, words } = this.state;
    const fields = this.widerFields()?.map(name => ({
      name,
      type: types[name],
      words: textsByValue(words[name]),
      several: typeof words[name] === 'function',
    }));
    return fields && wideSearch(search, fields);
  }

  /** Something above the rows leaves out others: what isn't found can be among them. */
  get isNarrowed(): boolean {
    return Object.values(this.headers).some(part => part.filters?.length);
  }

  /** The sum of all parts, in the order in which each kind of list sends them. `only`: in place of what was typed. */
  request(wide = false, only?: RequestPart): ListRequest | undefined {
    const { body, shared, state } = this;
    const { dialect, opening } = shared;
    const user: RequestPart = {
      filters: state.filters.flatMap(({ field, value }) => typed(field, value, state.types, dialect)),
      sorts: state.sorts,
    };
    const text = state.search.trim();
    const fields = this.fields();
    const filters = text && !state.searched.length ? body.interpretText?.(text, state.list) : undefined;
    const search =
      only ??
      (wide ? this.widely() : this.scanned) ??
      (filters && { filters }) ??
      (text && body.createSearch
        ? body.createSearch(text, { fields, types: state.types }, state.list)
        : searchPart(text, fields, state.types));
    const base = resolve(body.baseRequest, state.list);
    const plain = this.options.partsOf(
      option =>
        !option.limitsAccess &&
        !(option.ignoredWhenFiltered && state.filters.length) &&
        !(option.ignoredWhenScanned && this.scanned),
    );
    const scope = this.options.partsOf(option => !!option.limitsAccess);
    const others = Object.values(this.headers);
    const period: RequestPart = { fiscalPeriod: this.options.openedFor };
    const opened = this.isTimed === false ? { ...opening.requestPart, sorts: [] } : opening.requestPart;
    const parts =
      dialect === 'class'
        ? [period, base, ...plain, user, ...scope, ...others, opened]
        : [period, user, ...plain, ...scope, ...others, base, opened];
    // The user's order comes before the one that the list starts with.
    const first = state.sorts.length ? user : opening.newestFirstWith && this.isTimed !== false && opened;
    const ordered = first ? parts.map(part => (part === first ? part : { ...part, sorts: [] })) : parts;
    return sum([...ordered, search], dialect);
  }

  /** Two queries that ask for the same have the same. */
  signature = (): string =>
    JSON.stringify(this.request(), (_, v) => (typeof v === 'bigint' ? `${v}n` : v)) ?? 'none';
}

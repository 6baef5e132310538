import { infoPanel } from '@/core/infoPanel';
import { type RowDesign, withTopLine } from '@/framework/rows/rowDesign';
import type { ListMemory, UserFilter } from './listMemory';
import type { ListService } from './listService';
import type { Dialect, ListBody, ListParams } from './types';

export interface PreferenceInfo {
  design: RowDesign;
  /** The fields in which the user wants to search. Empty if he hasn't chosen any. */
  userSearchFields: string[];
}

/** How the server stores whether a field is searched: `[yes, no]`. Each kind of list writes that differently. */
const SEARCHED_FLAGS = { class: ['2', '3'], functional: [2, 3] };

/**
 * What the user has stored on the server for a list: the layout of its rows, the fields to search in, and named
 * filters.
 */
export class ListPreferences {
  constructor(
    private readonly body: ListBody<any, any>,
    private readonly code: string,
    private readonly openedList: { screenParams: ListParams; dialect: Dialect },
    private readonly service: ListService,
    private readonly memory: ListMemory,
  ) {}

  /**
   * Returns the user's row design and search fields as far as they have been read; until then the list's own design,
   * and [] for the fields. Asks the server nothing.
   */
  get current(): PreferenceInfo {
    const { design = this.body.row.design, searchFields: userSearchFields = [] } = this.memory;
    const [time, amount] = this.openedList.screenParams.newestFirstWith ?? [];
    const top = [`${time} black 14 bold left 2`, ...(amount ? [`${amount} black 14 bold right 1 para`] : [])];
    return { design: time ? withTopLine(top, design) : design, userSearchFields };
  }

  get designName(): string {
    return storageNameOf(this.body, this.code, this.openedList.screenParams);
  }

  /** The name under which the server keeps filters and search fields. */
  private get filtersName(): string {
    return this.body.filterStorageName ?? this.code;
  }

  /** The server keeps the search fields as a filter with this name. */
  private get searchFieldsName(): string {
    return `mobil.${this.filtersName}.filtrelerim`;
  }

  /**
   * Asks the server for the user's row design and search fields, unless they have been read before, and keeps them
   * until the app closes. The user isn't told if there is no answer; the next call asks again.
   */
  async loadMissing(): Promise<void> {
    const { memory } = this;
    const [rows, searched] = await Promise.all([
      memory.design ? undefined : this.service.getListDesign(this.designName),
      memory.searchFields ?? this.fetchSearchFields(),
    ]);
    if (rows?.design) memory.design = rows.design;
    memory.searchFields = searched;
  }

  /**
   * Asks the server for the fields that the user has chosen to search in. Undefined if he hasn't, or there is no
   * answer.
   */
  private async fetchSearchFields(): Promise<string[] | undefined> {
    const marks = await this.fetchFilter(this.searchFieldsName);
    return marks ? Object.keys(marks).filter(field => Number(marks[field]) === 2) : undefined;
  }

  /**
   * Stores on the server which of `allFields` are searched. Returns false, after telling the user, if the server
   * doesn't confirm it. The caller searches again.
   */
  async saveSearchFields(fields: string[], allFields: string[]): Promise<boolean> {
    const [searched, other] = SEARCHED_FLAGS[this.openedList.dialect];
    const marks = allFields.map(field => [field, fields.includes(field) ? searched : other]);
    const isSaved = await this.saveValues(this.searchFieldsName, Object.fromEntries(marks));
    if (isSaved) this.memory.searchFields = fields;
    return isSaved;
  }

  /**
   * Asks the server for a saved filter: a value for each field. Undefined without an answer, which the user isn't told.
   */
  fetchFilter = (name: string) =>
    this.service.getSavedFilter(this.filtersName, name, this.body.fieldListParams);

  /**
   * Stores the conditions on the server under this name. Returns false, after telling the user, if the server doesn't
   * confirm it.
   */
  saveFilter = (name: string, filters: UserFilter[]): Promise<boolean> =>
    this.saveValues(name, Object.fromEntries(filters.map(({ field, value }) => [field, value])));

  /**
   * Deletes a saved filter on the server, without asking the user, and shows what the server says. Returns false, after
   * telling him, if the server doesn't confirm it. The list's rows and its names of filters stay as they are.
   */
  async deleteFilter(name: string): Promise<boolean> {
    const answer = await this.service.deleteListScreenDesign(
      this.filtersName,
      name,
      this.body.fieldListParams,
    );
    if (answer.state === 'done' && answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
    return answer.state === 'done';
  }

  /**
   * Stores values by field on the server, under this name. Returns false, after telling the user, if it doesn't confirm
   * that.
   */
  private async saveValues(name: string, values: Record<string, unknown>): Promise<boolean> {
    const { fieldListParams } = this.body;
    const answer = await this.service.saveListScreenDesign(this.filtersName, name, values, fieldListParams);
    return answer.state === 'done';
  }
}

/** Returns the name under which a list's sorts, filter and row design are kept. */
export const storageNameOf = (
  { storageName }: ListBody<any, any>,
  code: string,
  params: ListParams,
): string => (typeof storageName === 'function' ? storageName(params) : (storageName ?? code));

/**
 * Returns the conditions of a saved filter, `{ durum: 'A', kod: '' }`, each with its value as text: `[{ field: 'durum',
 * value: 'A' }]`. Empty ones are left out.
 */
export const filtersFromValues = (values: Record<string, unknown>): UserFilter[] =>
  Object.entries(values)
    .filter(
      ([field, value]) =>
        field !== '__tablotercihleri' && value !== '' && value !== null && value !== undefined,
    )
    .map(([field, value]) => ({ field, value: String(value) }));

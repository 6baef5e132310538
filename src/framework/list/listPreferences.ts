import { infoPanel } from '@/core/infoPanel';
import { type RowDesign, withTopLine } from '@/framework/rows/rowDesign';
import type { ListMemory, UserFilter } from './listMemory';
import type { ListService } from './listService';
import type { Dialect, ListBody, ListParams } from './types';

export interface PreferenceInfo {
  /** How a row is laid out. */
  design: RowDesign;
  /** The fields in which the user wants to search; none: he has not chosen. */
  userSearchFields: string[];
}

/** How the server marks the fields of a list: searched or not. Each kind of list spells that otherwise. */
const SEARCHED_FLAGS = { class: ['2', '3'], functional: [2, 3] };

/**
 * What a user has saved for a list, for himself on every device: how its rows are laid out, where the search looks, and
 * filters under names.
 */
export class ListPreferences {
  constructor(
    private readonly body: ListBody<any, any>,
    private readonly code: string,
    private readonly openedList: { screenParams: ListParams; dialect: Dialect },
    private readonly service: ListService,
    private readonly memory: ListMemory,
  ) {}

  /** As far as it has been read. */
  get current(): PreferenceInfo {
    const { design = this.body.row.design, searchFields: userSearchFields = [] } = this.memory;
    const [time, amount] = this.openedList.screenParams.newestFirstWith ?? [];
    const top = [`${time} black 14 bold left 2`, ...(amount ? [`${amount} black 14 bold right 1 para`] : [])];
    return { design: time ? withTopLine(top, design) : design, userSearchFields };
  }

  /** The name under which the layout of the rows is saved. */
  get designName(): string {
    return storageNameOf(this.body, this.code, this.openedList.screenParams);
  }

  /** The name under which filters and searched fields are saved. */
  private get filtersName(): string {
    return this.body.filterStorageName ?? this.code;
  }

  private get searchFieldsName(): string {
    return `mobil.${this.filtersName}.filtrelerim`;
  }

  /** Asks for what hasn't been read yet. */
  async loadMissing(): Promise<void> {
    const { memory } = this;
    const [rows, searched] = await Promise.all([
      memory.design ? undefined : this.service.getListDesign(this.designName),
      memory.searchFields ?? this.fetchSearchFields(),
    ]);
    if (rows?.design) memory.design = rows.design;
    memory.searchFields = searched;
  }

  private async fetchSearchFields(): Promise<string[] | undefined> {
    const marks = await this.fetchFilter(this.searchFieldsName);
    return marks ? Object.keys(marks).filter(field => Number(marks[field]) === 2) : undefined;
  }

  async saveSearchFields(fields: string[], allFields: string[]): Promise<boolean> {
    const [searched, other] = SEARCHED_FLAGS[this.openedList.dialect];
    const marks = allFields.map(field => [field, fields.includes(field) ? searched : other]);
    const isSaved = await this.saveValues(this.searchFieldsName, Object.fromEntries(marks));
    if (isSaved) this.memory.searchFields = fields;
    return isSaved;
  }

  /** Values by field. */
  fetchFilter = (name: string) =>
    this.service.getSavedFilter(this.filtersName, name, this.body.fieldListParams);

  saveFilter = (name: string, filters: UserFilter[]): Promise<boolean> =>
    this.saveValues(name, Object.fromEntries(filters.map(({ field, value }) => [field, value])));

  async deleteFilter(name: string): Promise<boolean> {
    const answer = await this.service.deleteListScreenDesign(
      this.filtersName,
      name,
      this.body.fieldListParams,
    );
    if (answer.state === 'done' && answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
    return answer.state === 'done';
  }

  private async saveValues(name: string, values: Record<string, unknown>): Promise<boolean> {
    const { fieldListParams } = this.body;
    const answer = await this.service.saveListScreenDesign(this.filtersName, name, values, fieldListParams);
    return answer.state === 'done';
  }
}

/** The name under which a list's sorts, filter and rows' layout are kept. */
export const storageNameOf = (
  { storageName }: ListBody<any, any>,
  code: string,
  params: ListParams,
): string => (typeof storageName === 'function' ? storageName(params) : (storageName ?? code));

/** A saved filter's values, without the empty ones. */
export const filtersFromValues = (values: Record<string, unknown>): UserFilter[] =>
  Object.entries(values)
    .filter(
      ([field, value]) =>
        field !== '__tablotercihleri' && value !== '' && value !== null && value !== undefined,
    )
    .map(([field, value]) => ({ field, value: String(value) }));

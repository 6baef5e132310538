import { infoPanel } from '@/core/info';
import { below, type RowDesign } from '../rows/design';
import type { Memory, UserFilter } from './memory';
import type { ListService } from './service';
import type { Dialect, ListBody, ListParams } from './types';

export interface KnownDesigns {
  /** How a row is laid out. */
  design: RowDesign;
  /** The fields in which the user wants to search; none: he has not chosen. */
  searched: string[];
}

/** How the server marks the fields of a list: searched or not. Each kind of list spells that otherwise. */
const MARKS = { class: ['2', '3'], functional: [2, 3] };

/**
 * What a user has saved for a list, for himself on every device: how its rows are laid out, where the search looks, and
 * filters under names.
 */
export class SavedDesigns {
  constructor(
    private readonly body: ListBody<any, any>,
    private readonly code: string,
    private readonly shared: { opening: ListParams; dialect: Dialect },
    private readonly service: ListService,
    private readonly memory: Memory,
  ) {}

  /** As far as it has been read. */
  get known(): KnownDesigns {
    const { design = this.body.row.design, searched = [] } = this.memory;
    const [time, amount] = this.shared.opening.newestFirstWith ?? [];
    const top = [`${time} black 14 bold left 2`, ...(amount ? [`${amount} black 14 bold right 1 para`] : [])];
    return { design: time ? below(top, design) : design, searched };
  }

  /** The name under which the layout of the rows is saved. */
  get rowsKey(): string {
    return stateKeyOf(this.body, this.code, this.shared.opening);
  }

  /** The name under which filters and searched fields are saved. */
  private get key(): string {
    return this.body.filterStorageName ?? this.code;
  }

  private get searchedKey(): string {
    return `mobil.${this.key}.filtrelerim`;
  }

  /** Asks for what hasn't been read yet. */
  async read(): Promise<void> {
    const { memory } = this;
    const [rows, searched] = await Promise.all([
      memory.design ? undefined : this.service.getListDesign(this.rowsKey),
      memory.searched ?? this.readSearched(),
    ]);
    if (rows?.design) memory.design = rows.design;
    memory.searched = searched;
  }

  private async readSearched(): Promise<string[] | undefined> {
    const marks = await this.readFilter(this.searchedKey);
    return marks ? Object.keys(marks).filter(field => Number(marks[field]) === 2) : undefined;
  }

  async saveSearched(fields: string[], offered: string[]): Promise<boolean> {
    const [searched, other] = MARKS[this.shared.dialect];
    const marks = offered.map(field => [field, fields.includes(field) ? searched : other]);
    const isSaved = await this.save(this.searchedKey, Object.fromEntries(marks));
    if (isSaved) this.memory.searched = fields;
    return isSaved;
  }

  /** Values by field. */
  readFilter = (name: string) => this.service.getSavedFilter(this.key, name, this.body.templateParams);

  saveFilter = (name: string, filters: UserFilter[]): Promise<boolean> =>
    this.save(name, Object.fromEntries(filters.map(({ field, value }) => [field, value])));

  async deleteFilter(name: string): Promise<boolean> {
    const answer = await this.service.deleteListScreenDesign(this.key, name, this.body.templateParams);
    if (answer.state === 'done' && answer.reply.msg) infoPanel.updatePanel(answer.reply.msg, 'Success');
    return answer.state === 'done';
  }

  private async save(name: string, values: Record<string, unknown>): Promise<boolean> {
    const { templateParams } = this.body;
    const answer = await this.service.saveListScreenDesign(this.key, name, values, templateParams);
    return answer.state === 'done';
  }
}

/** The name under which a list's sorts, filter and rows' layout are kept. */
export const stateKeyOf = ({ storageName }: ListBody<any, any>, code: string, opening: ListParams): string =>
  typeof storageName === 'function' ? storageName(opening) : (storageName ?? code);

/** A saved filter's values, without the empty ones. */
export const filtersOf = (values: Record<string, unknown>): UserFilter[] =>
  Object.entries(values)
    .filter(
      ([field, value]) =>
        field !== '__tablotercihleri' && value !== '' && value !== null && value !== undefined,
    )
    .map(([field, value]) => ({ field, value: String(value) }));

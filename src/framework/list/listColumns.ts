import { keyOf } from '@/core/keys';
import { resultOf } from '@/core/webservice';
import { createColumnFilter, type IsColumnHidden } from '@/framework/records/amountRights';
import {
  columnOf,
  type FieldTypeMap,
  getFieldTypes,
  type ListField,
  type ListFieldGroups,
  textsByField,
} from '@/framework/rows/listFields';
import type { ListMemory } from './listMemory';
import type { ListService } from './listService';
import { hasRight } from './rights';
import type { ListBody, ListParams, ValueTexts } from './types';

export interface ColumnInfo {
  /** By these the list can be sorted and filtered. The names of the saved filters stand in the first one. */
  fields: ListFieldGroups | undefined;
  types: FieldTypeMap;
  /** Letters and keys that are shown as words, by column: as the list says, else as the server does. */
  valueTexts: Record<string, ValueTexts | undefined>;
}

/** What is known of a list's columns: what the list itself says, and what the server does. */
export class ListColumns {
  constructor(
    private readonly body: ListBody<any, any>,
    /** Name of the server's field list. */
    private readonly fieldListCode: string | false,
    private readonly screenParams: ListParams,
    private readonly service: ListService,
    private readonly memory: ListMemory,
  ) {}

  /** As far as it has been read. */
  get current(): ColumnInfo {
    const { fields } = this.memory;
    const { fieldTypes, valueTexts } = this.body.row;
    return {
      fields,
      types: {
        ...fieldTypes,
        ...getFieldTypes(fields),
        ...(this.screenParams.newestFirstWith && { _cdate: 'moment' }),
      },
      valueTexts: { ...textsByField(fields), ...this.memory.formTexts, ...valueTexts },
    };
  }

  get isRead(): boolean {
    return Boolean(this.memory.fields) || this.fieldListCode === false;
  }

  /** Asks for what hasn't been read yet. */
  async loadMissing(): Promise<void> {
    const { memory } = this;
    const [, words] = await Promise.all([
      memory.fields ?? this.readFields(),
      memory.formTexts ?? this.fetchFormTexts(),
    ]);
    memory.formTexts = words;
  }

  async readFields(): Promise<void> {
    if (this.fieldListCode === false) return;
    const groups = await this.service.getFields(this.fieldListCode, this.body.fieldListParams);
    if (!groups) return;
    // Filtering or sorting by a hidden amount would tell it.
    const hidden = this.hiddenTest();
    this.memory.fields = !Array.isArray(groups)
      ? groups
      : groups.map(group => ({
          ...group,
          alanlar: group.alanlar?.filter(field => field && !hidden?.(columnOf(field))),
        }));
  }

  private async fetchFormTexts(): Promise<ListMemory['formTexts']> {
    const { valueTextsFromForm } = this.body.row;
    if (!valueTextsFromForm) return undefined;
    const [screen_name, screen_type] = valueTextsFromForm.template;
    const pages = resultOf<{ alanlar?: ListField[] }[]>(
      await this.service.call('sis_dinamik_ekran_getir', { screen_name, screen_type, params: {} }),
    );
    return (
      pages &&
      textsByField([{ alanlar: pages.flatMap(page => page.alanlar ?? []) }], valueTextsFromForm.columns)
    );
  }

  /** What the user may not see of the rows; nothing for whoever may see all. */
  hiddenTest(): IsColumnHidden | undefined {
    const amounts = createColumnFilter(
      this.body.method,
      hasRight,
      keyOf(this.screenParams.props.key_sis_depo),
    );
    const own = Object.entries(this.body.row.hiddenWithoutRight ?? {}).flatMap(([right, fields]) =>
      hasRight(right) ? [] : (fields ?? []),
    );
    return own.length ? (field, row) => own.includes(field) || Boolean(amounts?.(field, row)) : amounts;
  }
}

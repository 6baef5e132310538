import { keyOf } from '@/core/keys';
import { hasRight } from '@/core/rights';
import { resultOf } from '@/core/webservice';
import { createHiddenColumnsTest, type IsColumnHidden } from '@/framework/records/amountRights';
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
import type { ListBody, ListParams, ValueTexts } from './types';

export interface ColumnInfo {
  /** Fields by which the list can be sorted and filtered. The first one holds the names of the saved filters. */
  fields: ListFieldGroups | undefined;
  types: FieldTypeMap;
  /** Texts that are shown in place of values, by column. */
  valueTexts: Record<string, ValueTexts | undefined>;
}

/** What is known of a list's columns from its definition and, once they have been read, from the server. */
export class ListColumns {
  constructor(
    private readonly body: ListBody<any, any>,
    /** Code of the server's field list; `false` if there is none. */
    private readonly fieldListCode: string | false,
    private readonly screenParams: ListParams,
    private readonly service: ListService,
    private readonly memory: ListMemory,
  ) {}

  /**
   * Returns what is known by now, without asking the server. `fields` is undefined until the server's field list has
   * been read.
   */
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

  /** Whether the server's field list has been read, or there is none. */
  get isRead(): boolean {
    return Boolean(this.memory.fields) || this.fieldListCode === false;
  }

  /**
   * Asks the server for the field list and for texts of values, unless they have been read before, waits for them and
   * keeps them until the app closes. What isn't answered stays missing, and the next call asks for it again.
   */
  async loadMissing(): Promise<void> {
    const { memory } = this;
    const [, words] = await Promise.all([
      memory.fields ?? this.readFields(),
      memory.formTexts ?? this.fetchFormTexts(),
    ]);
    memory.formTexts = words;
  }

  /**
   * Asks the server for the field list, also if it has been read before, and keeps it until the app closes. Leaves out
   * fields that the user may not see. Without an answer, of which he isn't told, the list keeps what it has.
   */
  async readFields(): Promise<void> {
    if (this.fieldListCode === false) return;
    const groups = await this.service.getFields(this.fieldListCode, this.body.fieldListParams);
    if (!groups) return;
    // Filtering or sorting by a hidden amount would give it away.
    const hidden = this.createHiddenTest();
    this.memory.fields = !Array.isArray(groups)
      ? groups
      : groups.map(group => ({
          ...group,
          alanlar: group.alanlar?.filter(field => field && !hidden?.(columnOf(field))),
        }));
  }

  /**
   * Asks the server for texts of values that only the record's form has: `{ renk: { 1: 'Sarı' } }`. Undefined if the
   * list needs none, or after telling the user that they couldn't be read.
   */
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

  /**
   * Returns a function that is true for fields that the user may not see in a row, such as amounts without the right to
   * them. Undefined if he may see all.
   */
  createHiddenTest(): IsColumnHidden | undefined {
    const amounts = createHiddenColumnsTest(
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

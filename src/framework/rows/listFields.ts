import { parseOptions } from '@/ui/fields/options';

/** A field as the server describes it for a list. */
export interface ListField {
  fieldname: string;
  title: string;
  widgettype?: string;
  tablefieldtype?: string;
  show?: unknown;
  widgetinit?: string;
  default?: string;
  [entry: string]: unknown;
}
export type ListFieldGroups = { alanlar?: ListField[] }[];
export type FieldTypeMap = Record<string, string>;
/** What a picker offers: key and text. */
export type Choice = [key: any, text: string];

/** "filtre.kod" is known as "kod". */
export const columnOf = (field: { fieldname: string }): string =>
  field.fieldname.slice(field.fieldname.indexOf('.') + 1);

const fieldsInGroups = (groups: ListFieldGroups | undefined | ''): ListField[] =>
  (Array.isArray(groups) && groups[0]?.alanlar) || [];

const SAVED_FILTERS_FIELD = '__tablotercihleri';

/** The fields a user can sort and filter by; one more only names the saved filters. */
export const queryFields = (groups: ListFieldGroups | undefined): ListField[] =>
  fieldsInGroups(groups).filter(field => columnOf(field) !== SAVED_FILTERS_FIELD);

export function getFieldTypes(groups: ListFieldGroups | undefined | ''): FieldTypeMap {
  const typed = fieldsInGroups(groups)
    .slice(1)
    .filter(field => ['numeric', 'date', 'time'].includes(field.tablefieldtype ?? ''));
  return Object.fromEntries(typed.map(field => [columnOf(field), field.tablefieldtype!]));
}

export const parseChoices = (given: unknown): Choice[] => parseOptions(given) as unknown as Choice[];

/** What a field can hold: as the server names it, or as the rows of a list say it in words. */
export function choicesOfField(field: ListField, valueTexts: Record<string, string> = {}): Choice[] {
  const named =
    field.widgettype === 'combo' ? parseChoices(field.widgetinit).filter(([key]) => key !== '') : [];
  return named.length ? named : Object.entries(valueTexts).filter(([, text]) => text);
}

/** By field, the words that the server has for letters. */
export const textsByField = (
  groups: ListFieldGroups | undefined,
  columns?: readonly string[],
): Record<string, Record<string, string>> =>
  Object.fromEntries(
    queryFields(groups).flatMap(field => {
      const choices = columns?.includes(columnOf(field)) === false ? [] : choicesOfField(field);
      return choices.length ? [[columnOf(field), Object.fromEntries(choices)]] : [];
    }),
  );

/** The choice of searched fields is kept beside the filters under such a name and is never offered as one. */
const isSearchFieldsName = (name: unknown) => String(name ?? '').includes('mobil.');

/** The user's saved filters and the one that applies from the start. */
export function savedFilterChoices(groups: ListFieldGroups | undefined): {
  choices: Choice[];
  initial: string;
} {
  const selector = fieldsInGroups(groups).find(field => columnOf(field) === SAVED_FILTERS_FIELD);
  const initial = selector?.default ?? '';
  return {
    choices: parseChoices(selector?.widgetinit).filter(
      ([name]) => name && name !== '...' && !isSearchFieldsName(name),
    ),
    initial: isSearchFieldsName(initial) || initial === '...' ? '' : initial,
  };
}

/** For the words of a row: an amount stands on one side, the other side stays empty. */
export const ZERO_AS_EMPTY = { 0: '', '0.00': '', '0.0000000000': '' };
/** For `iptal`: whoever cancelled a document sees that it is done. */
export const CANCELLED_TEXTS = { X: 'İptal', '-': '' };

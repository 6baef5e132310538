import { parseOptions } from '@/ui/fields/options';

/** A field of a list, as the server describes it. */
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
/** The server's field list. All fields are in its first group. */
export type ListFieldGroups = { alanlar?: ListField[] }[];
/** The type of each field that isn't a text: `numeric`, `date` or `time`. */
export type FieldTypeMap = Record<string, string>;
/** What a choice offers: its value and its text. */
export type Choice = [key: any, text: string];

/** Returns the name that the field has in the rows: "kod" for "filtre.kod". */
export const columnOf = (field: { fieldname: string }): string =>
  field.fieldname.slice(field.fieldname.indexOf('.') + 1);

/** Returns all fields; `[]` if there is no field list. */
const fieldsInGroups = (groups: ListFieldGroups | undefined | ''): ListField[] =>
  (Array.isArray(groups) && groups[0]?.alanlar) || [];

/** No real field: its choices are the names of the saved filters. */
const SAVED_FILTERS_FIELD = '__tablotercihleri';

/** Returns the fields by which the user can sort and filter. */
export const queryFields = (groups: ListFieldGroups | undefined): ListField[] =>
  fieldsInGroups(groups).filter(field => columnOf(field) !== SAVED_FILTERS_FIELD);

/**
 * Returns the type of each number, day and time in the server's field list: `{ tutar: 'numeric', tarih: 'date' }`.
 * Texts are left out. `{}` as long as the field list is missing.
 */
export function getFieldTypes(groups: ListFieldGroups | undefined | ''): FieldTypeMap {
  const typed = fieldsInGroups(groups)
    .slice(1)
    .filter(field => ['numeric', 'date', 'time'].includes(field.tablefieldtype ?? ''));
  return Object.fromEntries(typed.map(field => [columnOf(field), field.tablefieldtype!]));
}

/** Returns the choices that the server describes in a field, `[]` if there are none. */
export const parseChoices = (given: unknown): Choice[] => parseOptions(given) as unknown as Choice[];

/**
 * Returns what the field can hold: the choices that the server names, else those in `valueTexts`. `[]` if it can hold
 * anything.
 */
export function choicesOfField(field: ListField, valueTexts: Record<string, string> = {}): Choice[] {
  const named =
    field.widgettype === 'combo' ? parseChoices(field.widgetinit).filter(([key]) => key !== '') : [];
  return named.length ? named : Object.entries(valueTexts).filter(([, text]) => text);
}

/**
 * Returns the texts for values where the server's field list names some, by field: `{ durum: { A: 'Aktif' } }`. Only
 * for these `columns`, if given. `{}` as long as the field list is missing.
 */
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

/** Whether this is the name under which search fields are stored. They are kept among the saved filters. */
const isSearchFieldsName = (name: unknown) => String(name ?? '').includes('mobil.');

/**
 * Returns the user's saved filters by name, [] if there are none, and in `initial` the name of the one that he wants to
 * begin with; "" for none. Reads them from the field list, and asks the server nothing.
 */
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

/** For `valueTexts`: shows nothing for 0, where an amount is either on one side or on the other. */
export const ZERO_AS_EMPTY = { 0: '', '0.00': '', '0.0000000000': '' };
/** For `valueTexts` of `iptal`: whether a document is cancelled. */
export const CANCELLED_TEXTS = { X: 'İptal', '-': '' };

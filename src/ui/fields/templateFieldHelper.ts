import { toJson } from '@/core/json';
import type { Option, OptionKey } from './options';

interface Definition {
  /** "<table>.<field>" */
  fieldname: string;
  [key: string]: any;
}

type Template = readonly { alanlar?: Definition[] }[] | null | undefined;

function getTargetField(template: Template, fieldname: string): Definition | undefined {
  for (const page of template ?? []) {
    const field = page.alanlar?.find(candidate => candidate.fieldname === fieldname);
    if (field) return field;
  }
  return undefined;
}

function updateField(template: Template, fieldname: string, changes: Partial<Definition>): void {
  const field = getTargetField(template, fieldname);
  if (field) Object.assign(field, changes);
}

/** Adjusts the server's field definitions in place, before or while a form shows them. */
export const templateFieldHelper = {
  setMandatory: (template: Template, fieldname: string, flag: boolean) =>
    updateField(template, fieldname, { mandatory: flag }),

  setData(template: Template, fieldname: string, value: unknown, key = 'default', update = true): void {
    if (Array.isArray(template)) updateField(template, fieldname, { [key]: value, update });
  },

  /** Other entries for a combo; the first becomes the value that a new record starts with. */
  setWidgetInitData(
    template: Template,
    fieldname: string,
    entries: readonly Option[] | null | undefined,
    update = true,
  ): void {
    updateField(template, fieldname, {
      widgetinit: toJson(entries ?? []),
      default: entries?.[0]?.[0] ?? null,
      update,
    });
  },

  getData: (object: Record<string, unknown>, key: string): unknown => object[key],

  setReadOnlyProperty: (template: Template, fieldname: string, flag: boolean) =>
    updateField(template, fieldname, { readonly: flag }),

  setShowProperty: (template: Template, fieldname: string, flag: boolean) =>
    updateField(template, fieldname, { show: flag }),

  /** Combo entries from server rows: { _key: 'depoadi' } takes the key and its label from each. */
  generateKeyValueArray(rows: readonly Record<string, any>[], fields: Record<string, string>): Option[] {
    const [key, label] = Object.entries(fields)[0]!;
    return rows.map(row => [row[key] as OptionKey, row[label] as string]);
  },

  getTargetField,

  /** Without a field name, on every field of every page. */
  setTargetFieldNewProperty(template: Template, key: string, value: unknown, fieldname = ''): void {
    if (fieldname) updateField(template, fieldname, { [key]: value });
    else for (const page of template ?? []) for (const field of page.alanlar ?? []) field[key] = value;
  },

  setDataChangeProperty: getTargetField,
};

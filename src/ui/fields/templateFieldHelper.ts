import { toJson } from '@/core/json';
import type { Option, OptionKey } from './options';

interface Definition {
  /** "<table>.<field>" */
  fieldname: string;
  [key: string]: any;
}

type Template = readonly { alanlar?: Definition[] }[] | null | undefined;

/** Returns the definition of a field; undefined if the template has no such field. */
function getTargetField(template: Template, fieldname: string): Definition | undefined {
  for (const page of template ?? []) {
    const field = page.alanlar?.find(candidate => candidate.fieldname === fieldname);
    if (field) return field;
  }
  return undefined;
}

/** Changes the definition of a field in place. Does nothing if the template has no such field. */
function updateField(template: Template, fieldname: string, changes: Partial<Definition>): void {
  const field = getTargetField(template, fieldname);
  if (field) Object.assign(field, changes);
}

/** Changes the server's field definitions in place, before or while a form shows them. */
export const templateFieldHelper = {
  setMandatory: (template: Template, fieldname: string, flag: boolean) =>
    updateField(template, fieldname, { mandatory: flag }),

  /** Sets one property of a field, its default value if no `key` is given, and its `update` mark. */
  setData(template: Template, fieldname: string, value: unknown, key = 'default', update = true): void {
    if (Array.isArray(template)) updateField(template, fieldname, { [key]: value, update });
  },

  /** Replaces the options of a combo. The first one becomes the default value. */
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

  /** Returns options made of server rows: { _key: 'depoadi' } takes the key and the label from these two fields. */
  generateKeyValueArray(rows: readonly Record<string, any>[], fields: Record<string, string>): Option[] {
    const [key, label] = Object.entries(fields)[0]!;
    return rows.map(row => [row[key] as OptionKey, row[label] as string]);
  },

  getTargetField,

  /** Sets one property of a field, or of all fields if no field name is given. */
  setTargetFieldNewProperty(template: Template, key: string, value: unknown, fieldname = ''): void {
    if (fieldname) updateField(template, fieldname, { [key]: value });
    else for (const page of template ?? []) for (const field of page.alanlar ?? []) field[key] = value;
  },

  setDataChangeProperty: getTargetField,
};

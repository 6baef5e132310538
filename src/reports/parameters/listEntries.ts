import type { ReportFilter } from '@/core/records/system';
import { choicesOf, type FieldDefinition, type Page, valueName } from '@/framework/form/template';
import type { FieldState, FieldStates, Values } from '@/framework/form/types';

/** The fields of a filter that hold values to compare with. */
const VALUE_FIELDS: (keyof ReportFilter)[] = ['ilkdeger', 'sondeger', 'serbest'];
/** Which of these fields each type of filter uses. */
const USED_FIELDS: Record<string, (keyof ReportFilter)[]> = {
  serbest: ['serbest'],
  denbuyuk: ['ilkdeger'],
  denkucuk: ['ilkdeger'],
  aralik: ['ilkdeger', 'sondeger'],
};

/**
 * Returns the states of a filter's value fields: those that its type uses are required, the others hidden. Without a
 * type, or with an unknown one, a filter has a first and a last value. For "less than" the only value is titled as the
 * last one.
 */
export function filterFieldStates(type: unknown): FieldStates<ReportFilter> {
  const used = USED_FIELDS[String(type)] ?? USED_FIELDS.aralik!;
  const states: Partial<Record<keyof ReportFilter, FieldState>> = {};
  for (const name of VALUE_FIELDS)
    states[name] = used.includes(name) ? { shown: true, required: true } : { shown: false };
  return {
    ...states,
    ilkdeger: { ...states.ilkdeger, title: type === 'denkucuk' ? 'Son Değer' : 'İlk Değer' },
  };
}

/**
 * Returns the text that the user sees for a choice of a field, "Fiş No" for "fisno". Returns the key itself if the
 * field doesn't offer it.
 */
export const choiceLabel = (field: FieldDefinition | undefined, key: unknown): unknown =>
  (field && choicesOf(field).find(([one]) => String(one) === String(key))?.[1]) ?? key;

/**
 * Returns a line of a list page together with the texts that its row shows, such as `$filtreadi: 'Fiş No'`
 * beside `filtreadi: 'fisno'`. Values that its type of filter doesn't use are shown as "".
 */
export function withShownTexts(entry: Values, page: Page | undefined): Values {
  const shown: Values = { ...entry };
  const { filtreturu }: Partial<ReportFilter> = entry;
  const used = USED_FIELDS[filtreturu ?? ''] ?? VALUE_FIELDS;
  for (const field of page?.alanlar ?? []) {
    const name = valueName(field.fieldname);
    const isUnused = VALUE_FIELDS.some(one => one === name) && !used.some(one => one === name);
    shown[`$${name}`] = isUnused ? '' : choiceLabel(field, entry[name]);
  }
  return shown;
}

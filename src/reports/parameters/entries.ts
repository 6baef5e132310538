import { choicesOf, type FieldDefinition, type Page, valueName } from '@/framework/form/template';
import type { FieldState, FieldStates, Values } from '@/framework/form/types';

const VALUES = ['ilkdeger', 'sondeger', 'serbest'];
/** The values that each type of filter compares with. */
const USED: Record<string, string[]> = {
  serbest: ['serbest'],
  denbuyuk: ['ilkdeger'],
  denkucuk: ['ilkdeger'],
  aralik: ['ilkdeger', 'sondeger'],
};

/** The form of a filter asks for the values that its type uses. */
export function filterLooks(type: unknown): FieldStates {
  const used = USED[String(type)] ?? USED.aralik!;
  const looks: Record<string, FieldState> = {};
  for (const name of VALUES)
    looks[name] = used.includes(name) ? { shown: true, required: true } : { shown: false };
  return {
    ...looks,
    ilkdeger: { ...looks.ilkdeger, title: type === 'denkucuk' ? 'Son Değer' : 'İlk Değer' },
  };
}

export const labelIn = (field: FieldDefinition | undefined, key: unknown): unknown =>
  (field && choicesOf(field).find(([one]) => String(one) === String(key))?.[1]) ?? key;

/**
 * An entry of a list page with what its row shows: words for codes ("$filtreadi"), and of the values only those
 * that its type uses.
 */
export function shownEntry(entry: Values, page: Page | undefined): Values {
  const shown: Values = { ...entry };
  const used = USED[entry.filtreturu] ?? VALUES;
  for (const field of page?.alanlar ?? []) {
    const name = valueName(field.fieldname);
    const unused = VALUES.includes(name) && !used.includes(name);
    shown[`$${name}`] = unused ? '' : labelIn(field, entry[name]);
  }
  return shown;
}

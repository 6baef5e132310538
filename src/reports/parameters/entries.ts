import { type Page, valueName } from '@/framework/form/template';
import type { Values } from '@/framework/form/types';
import { labelIn } from './rules';

const UNUSED: Record<string, string[]> = {
  serbest: ['ilkdeger', 'sondeger'],
  denbuyuk: ['sondeger', 'serbest'],
  denkucuk: ['sondeger', 'serbest'],
  aralik: ['serbest'],
};

/**
 * An entry of a list page with what its row shows: words for codes ("$filtreadi"), and of the values only those
 * that its type uses.
 */
export function shownEntry(entry: Values, page: Page | undefined): Values {
  const shown: Values = { ...entry };
  for (const field of page?.alanlar ?? []) {
    const name = valueName(field.fieldname);
    const unused = UNUSED[entry.filtreturu]?.includes(name);
    shown[`$${name}`] = unused ? '' : labelIn(field, entry[name]);
  }
  return shown;
}

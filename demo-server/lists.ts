import type { Area } from './core.ts';

/** The table that each list shows, by the list's code; or a method, as "scf_fatura_listele_ayrintili". */
export const listTables: Record<string, string> = {};

/**
 * Adds the lists of all areas to `listTables`. A form "scf2191" has a list "scf2190", unless its area says otherwise.
 */
export function registerLists(areas: Area[]): void {
  for (const { forms = {} } of areas)
    for (const [code, form] of Object.entries(forms))
      if (Array.isArray(form) && code.endsWith('1')) listTables[code.replace(/1$/, '0')] = form[0];
  for (const area of areas) Object.assign(listTables, area.lists);
}

/** Returns the method of a list's code. Undefined if there is no such list. */
export const methodOfList = (code: string): string | undefined => {
  const name = listTables[code.toLowerCase()];
  return name && (name.includes('_listele_') ? name : `${name}_listele`);
};

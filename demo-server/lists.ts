/** The list screens by code, each with its method without "_listele". */
import type { Area } from './core.ts';

export const listTables: Record<string, string> = {};

/** A form's list has the code before it: "scf2190" shows what "scf2191" changes. An area names those that differ. */
export function registerLists(areas: Area[]): void {
  for (const { forms = {} } of areas)
    for (const [code, form] of Object.entries(forms))
      if (Array.isArray(form) && code.endsWith('1')) listTables[code.replace(/1$/, '0')] = form[0];
  for (const area of areas) Object.assign(listTables, area.lists);
}

/** The method behind a screen code; a line list's name has more behind "_listele". */
export const methodOfList = (code: string): string | undefined => {
  const name = listTables[code.toLowerCase()];
  return name && (name.includes('_listele_') ? name : `${name}_listele`);
};

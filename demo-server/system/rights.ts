/** All rights, and which of them each role has. */

/** Returns the single rights that an area's entry stands for: "scf1100*:05" gives "scf.scf1100.00" to ".05". */
function expandRights(module: string, entry: string): string[] {
  const [, code, usual, more] = /^(\w+)(\*?):?(.*)$/.exec(entry)!;
  const numbers = [...(usual ? ['00-04'] : []), ...more!.split(',').filter(Boolean)].flatMap(part => {
    const [, before, first, last] = /^(.*?)(\d\d)-(\d\d)$/.exec(part) ?? [];
    if (!first) return [part];
    const count = Number(last) - Number(first) + 1;
    return Array.from({ length: count }, (_, i) => before + String(Number(first) + i).padStart(2, '0'));
  });
  return numbers.map(number => `${module}.${code}${number === '-' ? '' : `.${number}`}`);
}

/** All rights that the areas have named. */
export const rights = new Set<string>();
export function addRights(text: string): void {
  let module = '';
  for (const word of text.trim().split(/\s+/))
    if (/\d/.test(word)) for (const key of expandRights(module, word)) rights.add(key);
    else module = word;
}

/** A role. Without `only` it has all rights except those in `closedModules` and `removedRights`. */
type Role = {
  title: string;
  /** Modules that it can't use at all, not even by calling their methods. */
  closedModules?: string;
  only?: RegExp;
  removedRights?: RegExp;
  /** It can't delete anything in sales, accounts and stock. */
  mayNotRemove?: true;
  /** How many branches it works in; all if missing. */
  branches?: number;
};

/** Rights for routes and visits, which only sales people have. */
const ROUTES = /^dag\.dag1[14]00/;

export const roles: Record<string, Role> = {
  yonetici: { title: 'Her yetki' },
  satis: {
    title: 'Satış elemanı',
    closedModules: 'per muh ote rst ure nuv',
    // Sees what he sells for, but neither balances nor stocks.
    removedRights: /^gen\.scf\.scf1100|^(?!gen).*\.04$/,
    mayNotRemove: true,
  },
  depo: {
    title: 'Depo görevlisi',
    closedModules: 'per muh ote rst nuv bcs',
    // Sees what is in stock, but no amounts; attaches files, but removes none.
    removedRights: new RegExp(`^gen\\.(scf(?!\\.scf1100\\.05)|sis\\.sis5100\\.04)|${ROUTES.source}`),
    branches: 1,
  },
  garson: {
    title: 'Garson',
    closedModules: 'per muh ure nuv bcs',
    // Charges dinner to a hotel guest's card.
    only: /^(gen\.)?rst|^gen\.sis|^scf\.scf(1100|2100|2800)\.0[01]|^ote\.ote1060\.0[01]/,
  },
  onburo: { title: 'Ön büro', closedModules: 'per muh ure nuv rst', removedRights: ROUTES },
  kat: {
    title: 'Kat görevlisi',
    closedModules: 'per muh ure nuv rst bcs',
    only: /^ote\.ote(1050|3\d{3}|9000)|^gen\.sis\.sis5/,
    branches: 2,
  },
  muhasebe: { title: 'Muhasebeci', closedModules: 'ote rst ure nuv shy', removedRights: ROUTES },
  personel: { title: 'Personel sorumlusu', closedModules: 'muh ote rst ure nuv bcs', only: /^per|^gen\.sis/ },
  sef: {
    title: 'Bölüm şefi',
    closedModules: 'muh ote rst ure nuv bcs',
    only: /^per\.per(1000\.00|1060|1070|2000|35\d0\.00)|^gen\.sis\.sis5/,
    branches: 2,
  },
  uretim: {
    title: 'Üretim operatörü',
    closedModules: 'per muh ote rst nuv bcs',
    only: /^ure|^gen\.sis\.sis5|^scf\.scf(2100|2140)\.0[01]$/,
  },
  teknisyen: {
    title: 'Servis teknisyeni',
    closedModules: 'per muh ote rst ure nuv bcs',
    only: /^shy|^gts|^gen\.sis|^scf\.scf(1100|2100|2800)\.0[01]$/,
  },
  bayi: {
    title: 'Bayi',
    closedModules: 'per muh ote rst ure bcs',
    only: /^(gen\.)?nuv|^gen\.sis|^scf\.scf(1100|2220)\.0[01]$/,
  },
};

const moduleOf = (key: string) => key.replace(/^gen\./, '').slice(0, 3);

/** This right hides all calendar entries from its owner, so nobody gets it. */
const HIDES = 'gen.sis.sis4100.00';

export function hasRight(role: string, right: string): boolean {
  if (right === HIDES) return false;
  const { closedModules = '', only, removedRights } = roles[role]!;
  return (
    !closedModules.includes(moduleOf(right)) && (!only || only.test(right)) && !removedRights?.test(right)
  );
}

export const rightsOf = (role: string): string[] => [...rights].filter(right => hasRight(role, right));

export const mayCall = (role: string, method: string): boolean =>
  !roles[role]!.closedModules?.includes(method.slice(0, 3)) &&
  !(roles[role]!.mayNotRemove && /^scf_.*_sil$/.test(method));

/** The rights that the areas name, and what a role holds of them. */

/** "scf1100*:05,07", as an area writes it, in single keys. */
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

/** Every right that the server knows. */
export const rights = new Set<string>();
export function addRights(text: string): void {
  let module = '';
  for (const word of text.trim().split(/\s+/))
    if (/\d/.test(word)) for (const key of expandRights(module, word)) rights.add(key);
    else module = word;
}

/** Without `only` a role works everywhere but in the modules of `not`; `without` takes single rights away. */
type Role = {
  title: string;
  closedModules?: string;
  only?: RegExp;
  removedRights?: RegExp;
  mayNotRemove?: true;
  branches?: number;
};

/** Those who visit no customers have neither routes nor visits. */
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

/** Takes something away: whoever holds it sees no calendar entries. */
const HIDES = 'gen.sis.sis4100.00';

export function hasRight(role: string, right: string): boolean {
  if (right === HIDES) return false;
  const { closedModules = '', only, removedRights } = roles[role]!;
  return (
    !closedModules.includes(moduleOf(right)) && (!only || only.test(right)) && !removedRights?.test(right)
  );
}

export const rightsOf = (role: string): string[] => [...rights].filter(right => hasRight(role, right));

/** What a role that may not see a module calls there is refused, too. */
export const mayCall = (role: string, method: string): boolean =>
  !roles[role]!.closedModules?.includes(method.slice(0, 3)) &&
  !(roles[role]!.mayNotRemove && /^scf_.*_sil$/.test(method));

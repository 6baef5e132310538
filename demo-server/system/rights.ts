/**
 * Every right that the server knows, and what a role holds of them. A screen that asks for another one is refused it
 * everywhere, so this table is never made from the client's source, and a test looks for what isn't here.
 *
 * "scf1100*:05,07" is `scf.scf1100` with the usual .00 to .04 (list, view, add, change, remove), .05 and .07; "-" is the
 * code alone.
 */
const table = `
bcs bcs1000*:05 bcs1100*:02.00-05,05 bcs2000*:05 bcs2100:01-02
crm crm1120*
dag dag1300* dag1400*:05
dmr dmr1100*
efa efa1000*:08,10 efa1010:09,11-12,15-16 efa2000*:08-10 efa3000:01-02,05-06 efa3010*:09
etk etk1100* etk1200:02
gts gts1000*:05-06,08-09,18 gts1030:03 gts1900* gts2000* gts2100*
ith ith1000*
krg krg1000* krg1100*
miy miy1000:02 miy1100* miy1200* miy9000:- miy9001:-
muh muh1000*:05 muh1100*:05 muh1200*:02.00-02,02.04-05,02.08,05 muh3000* muh3010*
ote ote1000* ote1060* ote1070* ote1080* ote1100* ote1120* ote1200*:02.01-03,07 ote1210:01.01-02 Ote1300*
  ote1700* ote2000* ote2100* ote2200* ote3020* ote3100* ote3200* ote3210*:- ote3400* ote3500* Ote4010*
  ote9000* ote9040* ote9070* ote9080* ote9090* Ote9100* ote9130* ote9140* ote9150* Ote9160* ote9160*
per per1000* per1030* per1040* per1060:- per1090* per1100* per1300* per2000* per3000* per3400* per3500* per3510* per3520* per4000* per4010*
  per4100* per9000:01-07,18-19
prj prj1000*:-,06 prj2000*:- prj3000*:-
rez rez1100*
rst rst1000:01-07,09,11-12,14,17-19,21-22,30 rst1010* rst1100* rst1200* rst1300* rst1700* rst1910* rst1920*
scf.scf Scf2370*:- scf2820* scf2840*
scf scf1100*:05,07,12 scf1110* scf1300*:02.00-09,05 scf1700* scf2100*:02.00-06,06,09-10,14-15 scf2140*
  scf2180:02,04 scf2190:-,02,04 scf2200*:02.00-01,05-08 scf2210*:02.00.00-05,02.01.00-06,05-07
  scf2220*:02.00,02.00.00-04,02.01,02.01.00-05,05-06 scf2250*:06 scf2260:- scf2350*:- scf2400* scf2420*
  scf2500*:00.02,02.00-01,05-07,09 scf2520* scf2610* scf2620:05 scf2650* scf2670* scf2700*:02.00-08,06
  scf2750:01-04 scf2800*:05 scf3000*:05 scf3100*:02.00.00-01,02.01.00-01,02.02.00-06,02.03.00-07 scf3110:-
  scf3200*:- scf3400* scf3600* scf3610* scf3630* scf4300* scf4310* scf5200:-,02 scf5520* scf6000:00-02,04
  scf7000* scf7100*:05-06 scf9000:9005a,9014b
shy shy1000*:06 shy1900* shy1910*
sis efa1040* efa3040* sis4500* sis4700* sis4800* Sis9100*:-
ure ure1000* ure1100*:07 ure1400* ure3000* ure3100* ure3110* ure3111*
gen.nuv nuv2250* nuv3100:01,03,05-06,09-10
gen.scf scf1100:01-03,05-06 scf1130* scf2000:01-05,11-13,15-16 scf2100:01-06 scf22010:- scf3000:01-04 scf4000*
  scf4100*
gen.sis sis1250:01-02,04,06 sis3500:-,02-04 sis3620:-,01,03-04 sis4100* sis4400:03 sis5100*:- sis5500*:05
  sis6100* sis9500:-
`;

function keysOf(module: string, entry: string): string[] {
  const [, code, usual, more] = /^(\w+)(\*?):?(.*)$/.exec(entry)!;
  const numbers = [...(usual ? ['00-04'] : []), ...more.split(',').filter(Boolean)].flatMap(part => {
    const [, before, first, last] = /^(.*?)(\d\d)-(\d\d)$/.exec(part) ?? [];
    if (!first) return [part];
    const count = Number(last) - Number(first) + 1;
    return Array.from({ length: count }, (_, i) => before + String(Number(first) + i).padStart(2, '0'));
  });
  return numbers.map(number => `${module}.${code}${number === '-' ? '' : `.${number}`}`);
}

export const rights: ReadonlySet<string> = new Set(
  table
    .trim()
    .split(/\n(?! )/)
    .flatMap(line => {
      const [module, ...entries] = line.split(/\s+/);
      return entries.flatMap(entry => keysOf(module, entry));
    }),
);

/** Without `only` a role works everywhere but in the modules of `not`; `without` takes single rights away. */
type Role = { title: string; not?: string; only?: RegExp; without?: RegExp; keeps?: true; branches?: number };

/** Those who visit no customers have neither routes nor visits. */
const ROUTES = /^dag\.dag1[14]00/;

export const roles: Record<string, Role> = {
  yonetici: { title: 'Her yetki' },
  satis: {
    title: 'Satış elemanı',
    not: 'per muh ote rst ure nuv',
    // Sees what he sells for, but neither balances nor stocks.
    without: /^gen\.scf\.scf1100|^(?!gen).*\.04$/,
    keeps: true,
  },
  depo: {
    title: 'Depo görevlisi',
    not: 'per muh ote rst nuv bcs',
    // Sees what is in stock, but no amounts; attaches files, but removes none.
    without: new RegExp(`^gen\\.(scf(?!\\.scf1100\\.05)|sis\\.sis5100\\.04)|${ROUTES.source}`),
    branches: 1,
  },
  garson: {
    title: 'Garson',
    not: 'per muh ure nuv bcs',
    // Charges dinner to a hotel guest's card.
    only: /^(gen\.)?rst|^gen\.sis|^scf\.scf(1100|2100|2800)\.0[01]|^ote\.ote1060\.0[01]/,
  },
  onburo: { title: 'Ön büro', not: 'per muh ure nuv rst', without: ROUTES },
  kat: {
    title: 'Kat görevlisi',
    not: 'per muh ure nuv rst bcs',
    only: /^ote\.ote(1050|3\d{3}|9000)|^gen\.sis\.sis5/,
    branches: 2,
  },
  muhasebe: { title: 'Muhasebeci', not: 'ote rst ure nuv shy', without: ROUTES },
  personel: { title: 'Personel sorumlusu', not: 'muh ote rst ure nuv bcs', only: /^per|^gen\.sis/ },
  sef: {
    title: 'Bölüm şefi',
    not: 'muh ote rst ure nuv bcs',
    only: /^per\.per(1000\.00|1060|1070|2000|35\d0\.00)|^gen\.sis\.sis5/,
    branches: 2,
  },
  uretim: {
    title: 'Üretim operatörü',
    not: 'per muh ote rst nuv bcs',
    only: /^ure|^gen\.sis\.sis5|^scf\.scf(2100|2140)\.0[01]$/,
  },
  teknisyen: {
    title: 'Servis teknisyeni',
    not: 'per muh ote rst ure nuv bcs',
    only: /^shy|^gts|^gen\.sis|^scf\.scf(1100|2100|2800)\.0[01]$/,
  },
  bayi: {
    title: 'Bayi',
    not: 'per muh ote rst ure bcs',
    only: /^(gen\.)?nuv|^gen\.sis|^scf\.scf(1100|2220)\.0[01]$/,
  },
};

const moduleOf = (key: string) => key.replace(/^gen\./, '').slice(0, 3);

/** Takes something away: whoever holds it sees no calendar entries. */
const HIDES = 'gen.sis.sis4100.00';

export function holds(role: string, right: string): boolean {
  if (right === HIDES) return false;
  const { not = '', only, without } = roles[role];
  return !not.includes(moduleOf(right)) && (!only || only.test(right)) && !without?.test(right);
}

export const rightsOf = (role: string): string[] => [...rights].filter(right => holds(role, right));

/** What a role that may not see a module calls there is refused, too. */
export const mayCall = (role: string, method: string): boolean =>
  !roles[role].not?.includes(method.slice(0, 3)) && !(roles[role].keeps && /^scf_.*_sil$/.test(method));

/*
 * Turns the values of a report form into two things: how its fields look, and which other values
 * follow from a change. Both `looksOf` and `valuesAfter` take the rules of the report from one
 * table and let `effectsOf` pick the case that fits, so a single `clear` locks a field in the one
 * and empties it in the other. Looks are computed from all values each time, first from the table
 * and then from `special`, which is laid over it. Value changes are computed for one changed field
 * only, and some of them only if the user made the change.
 */
import { addDays, daysBetween } from '@/core/days';
import { isYes } from '@/core/flags';
import type { FieldState, FieldStates, Values } from '@/framework/form/types';

/** Names with blanks between them. */
interface Effects {
  show?: string;
  hide?: string;
  /** Hidden, and not sent. */
  drop?: string;
  lock?: string;
  free?: string;
  /** Locked, emptied, and not sent. */
  clear?: string;
  /** Emptied, but sent. */
  empty?: string;
}

interface ReportRule {
  /**
   * Name of the field whose value picks the case. While that value is undefined no case applies,
   * not even "*".
   */
  on: string;
  /** By the value of the field; "*" for all others. */
  is: Record<string, Effects>;
}

const DUE = 'vadeyontem vadetarihibaslangic vadetarihibitis vadealt vadeust';
/**
 * `codes` is declared further down; this works because function declarations are hoisted. As a
 * `const` it would throw here.
 */
const BUYERS = `alicicarikartkodu1 alicicarikartkodu2 ${codes('_key_sis_cariozelkod_')}`;
const SELLERS = `saticicarikartkodu1 saticicarikartkodu2 ${codes('_key_sis_cariozelkod_satici_')}`;
const WEIGHED = '_key_scf_stokkart _key_scf_carikart miktar _key_scf_stokkart_dara';
const HEADING =
  'faturabaslik_unvan faturabaslik_musteriadresi1 faturabaslik_musteriadresi2 faturabaslik_musteriadresi3 ' +
  'faturabaslik_musterivergitcno faturabaslik_musterivergidairesi';

function codes(stem: string): string {
  return [1, 2, 3, 4, 5, 6].map(number => stem + number).join(' ');
}

/** Fields that are only there for a "yes". */
const onlyWith = (on: string, names: string, how: 'drop' | 'hide' = 'drop'): ReportRule => ({
  on,
  is: { False: { [how]: names }, '*': { show: names } },
});
/**
 * The other fields are hidden with `shown: false`, whereas `onlyWith` by default marks them as not
 * to be sent.
 */
const onlyIf = (on: string, value: string, names: string): ReportRule => ({
  on,
  is: { [value]: { show: names }, '*': { hide: names } },
});
/**
 * Reports must share this very array: `valuesAfter` recognises them by comparing with `===`, so a
 * copy with the same rules would no longer set `aygunsayisi`.
 */
const payroll = [onlyIf('bordrotarihturu', 'BRDR_TAR', 'raporlamabitisayi')];

/** What the forms of some reports do while they are filled in. */
const rules: Record<string, ReportRule[]> = {
  scf9024a: [
    onlyWith('alinanhizmetgoster', 'alinanhizmetkeys'),
    onlyWith('verilenhizmetgoster', 'verilenhizmetkeys'),
    {
      on: 'depoenvanterigoster',
      is: { False: { lock: 'depokeys envanterbirimfiyat' }, '*': { free: 'depokeys envanterbirimfiyat' } },
    },
  ],
  scf1100a: [
    onlyWith('sabitkuragorehesapla', 'sabitdovizkuru'),
    onlyWith('vadehesapla', DUE),
    onlyWith('hareketler', '__fisturleri', 'hide'),
  ],
  scf1700a: [onlyWith('hareketler', '__fisturleri', 'hide'), onlyWith('vadehesapla', DUE, 'hide')],
  scf2270b: [{ on: 'islemturu', is: { SK: { hide: WEIGHED }, SL: { show: WEIGHED } } }],
  scf2530b: [
    { on: 'islemturu', is: { TSLK: { show: '_key', hide: WEIGHED }, SL: { hide: '_key', show: WEIGHED } } },
  ],
  scf9007a: [
    {
      on: 'raporlamaturu',
      is: {
        A: { clear: BUYERS, free: SELLERS },
        S: { clear: SELLERS, free: BUYERS },
        '*': { free: `${BUYERS} ${SELLERS}` },
      },
    },
  ],
  scf9018a: [
    {
      on: 'satirturu',
      is: {
        stokkartkodu: { clear: '_key_satir', free: 'stokkart1 stokkart2' },
        '*': { free: '_key_satir', lock: 'stokkart1 stokkart2', empty: 'stokkart1 stokkart2' },
      },
    },
    {
      on: 'carifiltreturu',
      is: {
        carikartkodu: { clear: '_key_filtre_cari', free: 'carikart1 carikart2' },
        '*': { free: '_key_filtre_cari', lock: 'carikart1 carikart2', empty: 'carikart1 carikart2' },
      },
    },
  ],
  scf2201c: [
    { on: 'faturabaslikkullan', is: { False: { hide: HEADING, empty: HEADING }, '*': { show: HEADING } } },
  ],
  scf2170b: [onlyIf('siparis', 'True', 'siparis_turu siparis_onay')],
  muh1201a: [
    { on: 'secim', is: { toplusecim: { lock: 'fisno2' }, '*': { free: 'fisno2' } } },
    {
      on: 'ayrintilifisdokumu',
      is: { False: { free: 'onceborclarlistelensin' }, '*': { lock: 'onceborclarlistelensin' } },
    },
  ],
  bcs1020a: [{ on: 'detay', is: { '*': { free: 'detay' } } }],
  scf2811a: [{ on: 'hizmetturu', is: { '*': { free: 'hizmetturu' } } }],
  muh1030a: [
    {
      on: 'mizanturu',
      is: {
        MZ_TAR: { lock: 'aylar', free: 'tarihbaslangic tarihbitis' },
        MZ_GNL: { lock: 'aylar', free: 'tarihbaslangic tarihbitis' },
        MZ_AYL: { free: 'aylar', lock: 'tarihbaslangic tarihbitis' },
      },
    },
  ],
  per9030a: payroll,
  per1090a: payroll,
  per9031a: payroll,
};

/**
 * Only the visible half of an effect. `clear` therefore looks like `lock`, and `empty` like
 * nothing; the values themselves are emptied in `valuesAfter`.
 */
const LOOK: Record<keyof Effects, FieldState> = {
  show: { shown: true },
  hide: { shown: false },
  drop: { shown: 'hiddenAndNotSent' },
  lock: { locked: true },
  free: { locked: false },
  clear: { locked: true },
  empty: {},
};

/**
 * Without a text the result is an empty list, since splitting '' gives one empty name, which the
 * filter removes.
 */
const namesIn = (text = '') => text.split(' ').filter(Boolean);

/**
 * Values are compared as text. One that has no case of its own falls to "*", and without a "*" the
 * rule has no effect: `scf2270b` neither shows nor hides anything for values other than SK and SL.
 */
function effectsOf({ on, is }: ReportRule, v: Values): Effects {
  return v[on] === undefined ? {} : (is[String(v[on])] ?? is['*'] ?? {});
}

/** The special codes of cards: type 2 is the group code, so the second special code is type 3. */
function codeLookup(value: unknown, of: 'Stok' | 'Cari', type: 'M' | 'CHK'): FieldState {
  // For "_key_sis_cariozelkod3" this is 3. With 'Cari' and 'CHK' the title is then "Cari Özel Kod
  // 2" and the filter asks for CHK3. A value that doesn't end in such a number gives NaN.
  const number = Number(/ozelkod(\d+)$/.exec(String(value))?.[1]);
  // No look at all, so that what the rules of the table have set for the field stays as it is.
  if (!number) return {};
  const title = number === 2 ? `${of} Grup Kodu` : `${of} Özel Kod ${number === 1 ? 1 : number - 1}`;
  return {
    title,
    lookupScreen: 'sis3500',
    lookupField: 'kod',
    lookupFilter: [['turkodu', '=', `${type}${number}`]],
  };
}

const DETAILS: [string, string][] = [
  ['CHSP', 'Cari Hesap'],
  ['TSNT', 'Tahsil Senetleri'],
  ['TCEK', 'Takas Çekleri'],
  ['KCEK', 'Kesilen Çekler'],
  ['HZMT', 'Hizmet/Gider'],
  ['T', 'Müşteri Kredi Kartı Bloke'],
  ['O', 'Kendi Kredi Kartı Bloke'],
];
const SERVICES: Record<string, [string, string]> = {
  A: ['A', 'Alınan Hizmet'],
  V: ['V', 'Verilen Hizmet'],
  tumhizmetturleri: ['tumhizmetturleri', 'Tüm Hizmet Türleri'],
};

/** The chosen entry and the first one change places. */
function chosenFirst(value: unknown): [string, string][] {
  // A copy, because the swap would otherwise change the shared list for every later call.
  const list = [...DETAILS];
  const at = list.findIndex(([key]) => key === value);
  // Neither an unknown value (-1) nor the first entry (0) moves anything. TCEK, at 2, gives TCEK,
  // TSNT, CHSP and then the rest as before.
  if (at > 0) [list[0], list[at]] = [list[at]!, list[0]!];
  return list;
}

/** Looks that are more than a switch. */
const special: Record<string, (v: Values) => FieldStates> = {
  // The type of the control must fit the value that `valuesAfter` puts there: a list for
  // `mlookup`, one record or null for `lookup`.
  muh1201a: v => ({ fisno1: { widgetType: v.secim === 'toplusecim' ? 'mlookup' : 'lookup' } }),
  bcs1020a: v => ({ detay: { choices: chosenFirst(v.detay) } }),
  scf2811a: v => {
    // Values other than A and V, including undefined, get the order that starts with all kinds of
    // service.
    const order = { A: 'A V tumhizmetturleri', V: 'V A tumhizmetturleri' }[String(v.hizmetturu)];
    return { hizmetturu: { choices: namesIn(order ?? 'tumhizmetturleri V A').map(key => SERVICES[key]!) } };
  },
  // Only a choice of the user changes the list; it is remembered as such.
  scf4320a: ({ $liste }) =>
    $liste ? { _key: { lookupScreen: $liste === 'sip' ? 'scf2200' : 'scf2220', lookupField: 'fisno' } } : {},
  scf6000b: ({ $person }) =>
    $person ? { satiselemani1: { locked: true }, satiselemani2: { locked: true } } : {},
  scf9018a: v => ({
    _key_satir:
      v.satirturu === '_key_scf_marka'
        ? { title: 'Stok Markası', lookupScreen: 'scf2190', lookupField: 'kod' }
        : codeLookup(v.satirturu, 'Stok', 'M'),
    _key_filtre_cari: codeLookup(v.carifiltreturu, 'Cari', 'CHK'),
  }),
};

export function looksOf(report: string, v: Values): FieldStates {
  const looks: FieldStates = {};
  const add = (name: string, look: FieldState) => {
    // Merged property by property: a later look replaces only what it names itself, so a title
    // from `special` keeps a lock from the table.
    looks[name] = { ...looks[name], ...look };
  };
  for (const rule of rules[report] ?? [])
    for (const [kind, names] of Object.entries(effectsOf(rule, v)))
      for (const name of namesIn(names)) add(name, LOOK[kind as keyof Effects]);
  for (const [name, look] of Object.entries(special[report]?.(v) ?? {})) add(name, look ?? {});
  return looks;
}

const daysIn = (day: unknown): number | undefined => {
  const [year, month] = String(day).split('-').map(Number);
  // Months count from 0 here, so the number from the text already means the next month, and its
  // day 0 is the last day of the wanted one: "2024-02" gives 29.
  return year && month ? new Date(year, month, 0).getDate() : undefined;
};

/** Leave: both days count, and work goes on the day after. */
function leaveSpan(v: Values): Values {
  const { izinbaslangictarihi: from, izinbitistarihi: to } = v;
  const days = daysBetween(from, to);
  // Without a usable span nothing is set, and the earlier values stay.
  if (days === undefined || to < from) return {};
  // With 4 days between the dates, the leave has "5" days.
  return { gunaraligi: String(days + 1), izindonustarihi: addDays(to, 1) };
}

/**
 * Fields that decide which list another field looks into, with the name of that other field.
 */
const OTHER_LISTS: Record<string, string> = { satirturu: '_key_satir', carifiltreturu: '_key_filtre_cari' };

/** Names whose changes set other values. */
export const causes = [
  ...new Set([
    ...Object.values(rules).flatMap(list => list.map(rule => rule.on)),
    'listeturu',
    'raporlamaayi',
    'izinbaslangictarihi',
    'izinbitistarihi',
  ]),
];

/** Values that follow the change of a field. */
export function valuesAfter(
  report: string,
  field: string,
  v: Values,
  by: { user: boolean; par: (name: string) => unknown },
): Values {
  const set: Values = {};
  for (const rule of rules[report] ?? []) {
    if (rule.on !== field) continue;
    // `clear` gives undefined and `empty` gives null; that difference decides whether the value is
    // sent. `empty` also skips names that the form has no value for.
    const { clear, empty } = effectsOf(rule, v);
    for (const name of namesIn(clear)) set[name] = undefined;
    for (const name of namesIn(empty)) if (name in v) set[name] = null;
  }
  if (report === 'muh1201a' && field === 'ayrintilifisdokumu') {
    // "True" needs both the choice "False", at which the rules free this field, and the parameter.
    // Any other change resets it to "False".
    const debitsFirst = v[field] === 'False' && isYes(by.par('muh.muhasebefisi.onceborclargelsin'));
    set.onceborclarlistelensin = debitsFirst ? 'True' : 'False';
  }
  // When the choice changes between one voucher and several, the chosen ones stay.
  if (report === 'muh1201a' && field === 'secim') {
    // Null becomes an empty list and a single record a list of one. Going back to one voucher
    // keeps the first of several.
    const chosen = [v.fisno1 ?? []].flat();
    set.fisno1 = v.secim === 'toplusecim' ? chosen : (chosen[0] ?? null);
  }
  // What follows would overwrite values that were set together with this one, so it is left to
  // changes by the user.
  if (!by.user) return set;
  if (report === 'scf4320a' && field === 'listeturu') Object.assign(set, { $liste: v.listeturu, _key: null });
  // What was chosen is a record of the list that the field looked into before.
  const looksInto = report === 'scf9018a' && OTHER_LISTS[field];
  // Tested with `in`, because `clear` may have put undefined there, and null would make it a value
  // that is sent.
  if (looksInto && !(looksInto in set)) set[looksInto] = null;
  if (rules[report] === payroll && field === 'raporlamaayi') set.aygunsayisi = daysIn(v.raporlamaayi);
  if (field.startsWith('izin')) Object.assign(set, leaveSpan(v));
  return set;
}

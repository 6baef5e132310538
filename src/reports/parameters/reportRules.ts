import { addDays, daysBetween } from '@/core/days';
import { isYes } from '@/core/flags';
import type { FieldState, FieldStates, Values } from '@/framework/form/types';

/** What happens to fields. Each text has the names of the fields, separated by blanks. */
interface Effects {
  show?: string;
  /** Hidden, but sent. */
  hide?: string;
  /** Hidden, and not sent. */
  hideAndOmit?: string;
  lock?: string;
  unlock?: string;
  /** Locked, emptied, and not sent. */
  lockAndOmit?: string;
  /** Emptied, but sent. */
  empty?: string;
}

/** What happens to other fields, depending on the value of one field. */
interface ReportRule {
  field: string;
  /** By the field's value; "*" for all other values. */
  effects: Record<string, Effects>;
}

const DUE = 'vadeyontem vadetarihibaslangic vadetarihibitis vadealt vadeust';
const BUYERS = `alicicarikartkodu1 alicicarikartkodu2 ${numberedFields('_key_sis_cariozelkod_')}`;
const SELLERS = `saticicarikartkodu1 saticicarikartkodu2 ${numberedFields('_key_sis_cariozelkod_satici_')}`;
const WEIGHED = '_key_scf_stokkart _key_scf_carikart miktar _key_scf_stokkart_dara';
const HEADING =
  'faturabaslik_unvan faturabaslik_musteriadresi1 faturabaslik_musteriadresi2 faturabaslik_musteriadresi3 ' +
  'faturabaslik_musterivergitcno faturabaslik_musterivergidairesi';

/** Returns the names of six numbered fields: "kod1 kod2 … kod6" for "kod". */
function numberedFields(stem: string): string {
  return [1, 2, 3, 4, 5, 6].map(number => stem + number).join(' ');
}

/**
 * Returns a rule that shows fields only while another one is ticked. `how`: whether hidden ones are sent ('hide') or
 * not.
 */
const showIfYes = (
  field: string,
  names: string,
  how: 'hideAndOmit' | 'hide' = 'hideAndOmit',
): ReportRule => ({
  field,
  effects: { False: { [how]: names }, '*': { show: names } },
});
/** Returns a rule that shows fields only while another one has this value. Hidden ones are sent. */
const showIfEqual = (field: string, value: string, names: string): ReportRule => ({
  field,
  effects: { [value]: { show: names }, '*': { hide: names } },
});
/** Rules that several reports on payrolls share. */
const payroll = [showIfEqual('bordrotarihturu', 'BRDR_TAR', 'raporlamabitisayi')];

/** The rules of each report, by its code. */
const rules: Record<string, ReportRule[]> = {
  scf9024a: [
    showIfYes('alinanhizmetgoster', 'alinanhizmetkeys'),
    showIfYes('verilenhizmetgoster', 'verilenhizmetkeys'),
    {
      field: 'depoenvanterigoster',
      effects: {
        False: { lock: 'depokeys envanterbirimfiyat' },
        '*': { unlock: 'depokeys envanterbirimfiyat' },
      },
    },
  ],
  scf1100a: [
    showIfYes('sabitkuragorehesapla', 'sabitdovizkuru'),
    showIfYes('vadehesapla', DUE),
    showIfYes('hareketler', '__fisturleri', 'hide'),
  ],
  scf1700a: [showIfYes('hareketler', '__fisturleri', 'hide'), showIfYes('vadehesapla', DUE, 'hide')],
  scf2270b: [{ field: 'islemturu', effects: { SK: { hide: WEIGHED }, SL: { show: WEIGHED } } }],
  scf2530b: [
    {
      field: 'islemturu',
      effects: { TSLK: { show: '_key', hide: WEIGHED }, SL: { hide: '_key', show: WEIGHED } },
    },
  ],
  scf9007a: [
    {
      field: 'raporlamaturu',
      effects: {
        A: { lockAndOmit: BUYERS, unlock: SELLERS },
        S: { lockAndOmit: SELLERS, unlock: BUYERS },
        '*': { unlock: `${BUYERS} ${SELLERS}` },
      },
    },
  ],
  scf9018a: [
    {
      field: 'satirturu',
      effects: {
        stokkartkodu: { lockAndOmit: '_key_satir', unlock: 'stokkart1 stokkart2' },
        '*': { unlock: '_key_satir', lock: 'stokkart1 stokkart2', empty: 'stokkart1 stokkart2' },
      },
    },
    {
      field: 'carifiltreturu',
      effects: {
        carikartkodu: { lockAndOmit: '_key_filtre_cari', unlock: 'carikart1 carikart2' },
        '*': { unlock: '_key_filtre_cari', lock: 'carikart1 carikart2', empty: 'carikart1 carikart2' },
      },
    },
  ],
  scf2201c: [
    {
      field: 'faturabaslikkullan',
      effects: { False: { hide: HEADING, empty: HEADING }, '*': { show: HEADING } },
    },
  ],
  scf2170b: [showIfEqual('siparis', 'True', 'siparis_turu siparis_onay')],
  muh1201a: [
    { field: 'secim', effects: { toplusecim: { lock: 'fisno2' }, '*': { unlock: 'fisno2' } } },
    {
      field: 'ayrintilifisdokumu',
      effects: { False: { unlock: 'onceborclarlistelensin' }, '*': { lock: 'onceborclarlistelensin' } },
    },
  ],
  bcs1020a: [{ field: 'detay', effects: { '*': { unlock: 'detay' } } }],
  scf2811a: [{ field: 'hizmetturu', effects: { '*': { unlock: 'hizmetturu' } } }],
  muh1030a: [
    {
      field: 'mizanturu',
      effects: {
        MZ_TAR: { lock: 'aylar', unlock: 'tarihbaslangic tarihbitis' },
        MZ_GNL: { lock: 'aylar', unlock: 'tarihbaslangic tarihbitis' },
        MZ_AYL: { unlock: 'aylar', lock: 'tarihbaslangic tarihbitis' },
      },
    },
  ],
  per9030a: payroll,
  per1090a: payroll,
  per9031a: payroll,
};

const STATES: Record<keyof Effects, FieldState> = {
  show: { shown: true },
  hide: { shown: false },
  hideAndOmit: { shown: 'hiddenAndNotSent' },
  lock: { locked: true },
  unlock: { locked: false },
  lockAndOmit: { locked: true },
  empty: {},
};

/** Returns the names in a text that has blanks between them; [] for none. */
const namesIn = (text = '') => text.split(' ').filter(Boolean);

/**
 * Returns what a rule does with the form's present values. {} if the report has no such field, or nothing is said about
 * its value.
 */
function currentEffects({ field, effects }: ReportRule, values: Values): Effects {
  return values[field] === undefined ? {} : (effects[String(values[field])] ?? effects['*'] ?? {});
}

/**
 * Returns the title and choices of a field in which a custom code is chosen. The second code is the group code, so all
 * later ones count one less: "Stok Grup Kodu" for "_key_sis_ozelkod2", "Stok Özel Kod 3" for "_key_sis_ozelkod4". {} if
 * `value` names no custom code.
 */
function customCodeLookup(value: unknown, of: 'Stok' | 'Cari', type: 'M' | 'CHK'): FieldState {
  const number = Number(/ozelkod(\d+)$/.exec(String(value))?.[1]);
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

/** Returns the choices for details. The chosen one and the first one change places. */
function detailChoices(value: unknown): [string, string][] {
  const list = [...DETAILS];
  const at = list.findIndex(([key]) => key === value);
  if (at > 0) [list[0], list[at]] = [list[at]!, list[0]!];
  return list;
}

/** By report code: returns field states that depend on values in another way than by `rules`. */
const specialStates: Record<string, (values: Values) => FieldStates> = {
  muh1201a: values => ({ fisno1: { widgetType: values.secim === 'toplusecim' ? 'mlookup' : 'lookup' } }),
  bcs1020a: values => ({ detay: { choices: detailChoices(values.detay) } }),
  scf2811a: values => {
    const order = { A: 'A V tumhizmetturleri', V: 'V A tumhizmetturleri' }[String(values.hizmetturu)];
    return { hizmetturu: { choices: namesIn(order ?? 'tumhizmetturleri V A').map(key => SERVICES[key]!) } };
  },
  // `$liste` is set only if the user has chosen another kind of list.
  scf4320a: ({ $liste }) =>
    $liste ? { _key: { lookupScreen: $liste === 'sip' ? 'scf2200' : 'scf2220', lookupField: 'fisno' } } : {},
  scf6000b: ({ $person }) =>
    $person ? { satiselemani1: { locked: true }, satiselemani2: { locked: true } } : {},
  scf9018a: values => ({
    _key_satir:
      values.satirturu === '_key_scf_marka'
        ? { title: 'Stok Markası', lookupScreen: 'scf2190', lookupField: 'kod' }
        : customCodeLookup(values.satirturu, 'Stok', 'M'),
    _key_filtre_cari: customCodeLookup(values.carifiltreturu, 'Cari', 'CHK'),
  }),
};

/** Returns the states of a report's fields for the form's present values; {} if the report has no rules. */
export function reportFieldStates(report: string, values: Values): FieldStates {
  const states: FieldStates = {};
  /** Adds to a field's state; what was set before for another property stays. */
  const addState = (name: string, state: FieldState) => {
    states[name] = { ...states[name], ...state };
  };
  for (const rule of rules[report] ?? [])
    for (const [effect, names] of Object.entries(currentEffects(rule, values)))
      for (const name of namesIn(names)) addState(name, STATES[effect as keyof Effects]);
  for (const [name, state] of Object.entries(specialStates[report]?.(values) ?? {}))
    addState(name, state ?? {});
  return states;
}

/** Returns the number of days in a day's month: 29 for "2024-02-10". Undefined for an empty day. */
const daysInMonth = (day: unknown): number | undefined => {
  const [year, month] = String(day).split('-').map(Number);
  return year && month ? new Date(year, month, 0).getDate() : undefined;
};

/**
 * Returns the length of a leave, first and last day included, and the day after it, on which work goes on: {
 * gunaraligi: '3', izindonustarihi: '2024-03-01' }. {} if a day is missing or the end is before the beginning.
 */
function leaveValues(values: Values): Values {
  const { izinbaslangictarihi: from, izinbitistarihi: to } = values;
  const days = daysBetween(from, to);
  if (days === undefined || to < from) return {};
  return { gunaraligi: String(days + 1), izindonustarihi: addDays(to, 1) };
}

/** By field: the lookup that shows another list after a change of the field. */
const FIELD_WITH_OTHER_LIST: Record<string, string> = {
  satirturu: '_key_satir',
  carifiltreturu: '_key_filtre_cari',
};

/** Names of all fields, of any report, whose changes can set other values. */
export const fieldsWithEffects = [
  ...new Set([
    ...Object.values(rules).flatMap(list => list.map(rule => rule.field)),
    'listeturu',
    'raporlamaayi',
    'izinbaslangictarihi',
    'izinbitistarihi',
  ]),
];

/**
 * Returns the values that a report's form has to take over after a change of `field`, such as { aygunsayisi: 29 }; {}
 * for none. undefined: the value isn't sent any more, null: it is emptied. Some changes have effects only if the user
 * made them (`isByUser`). `parameter`: returns a setting of the company.
 */
export function valuesAfterChange(
  report: string,
  field: string,
  values: Values,
  options: { isByUser: boolean; parameter: (name: string) => unknown },
): Values {
  const newValues: Values = {};
  for (const rule of rules[report] ?? []) {
    if (rule.field !== field) continue;
    const { lockAndOmit, empty } = currentEffects(rule, values);
    for (const name of namesIn(lockAndOmit)) newValues[name] = undefined;
    for (const name of namesIn(empty)) if (name in values) newValues[name] = null;
  }
  if (report === 'muh1201a' && field === 'ayrintilifisdokumu') {
    const debitsFirst =
      values[field] === 'False' && isYes(options.parameter('muh.muhasebefisi.onceborclargelsin'));
    newValues.onceborclarlistelensin = debitsFirst ? 'True' : 'False';
  }
  // Chosen slips stay when the user switches between one and several; of several only the first.
  if (report === 'muh1201a' && field === 'secim') {
    const chosen = [values.fisno1 ?? []].flat();
    newValues.fisno1 = values.secim === 'toplusecim' ? chosen : (chosen[0] ?? null);
  }
  if (!options.isByUser) return newValues;
  if (report === 'scf4320a' && field === 'listeturu')
    Object.assign(newValues, { $liste: values.listeturu, _key: null });
  // The chosen record isn't in the list that the field shows now.
  const lookup = report === 'scf9018a' && FIELD_WITH_OTHER_LIST[field];
  if (lookup && !(lookup in newValues)) newValues[lookup] = null;
  if (rules[report] === payroll && field === 'raporlamaayi')
    newValues.aygunsayisi = daysInMonth(values.raporlamaayi);
  if (field.startsWith('izin')) Object.assign(newValues, leaveValues(values));
  return newValues;
}

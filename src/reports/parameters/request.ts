import { keyText } from '@/core/keys';
import type { FormModel } from '@/framework/form/formModel';
import { type FieldDefinition, toServerValue, valueName } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import { fetchByKey } from '@/ui/lookup/lookup';

/** The code that was settled when the form opened. */
export const reportOf = (form: Form): string => String(form.values.$report ?? '');

export const LISTS = ['filtreler', 'gruplama', 'siralama'];

/** Names of the parameters, also of those that stand hidden. */
export const namesOf = (form: FormModel): string[] =>
  [...form.neverShownNames, ...form.sentNames].filter(name => !name.startsWith('$'));

export const fieldIn = (form: FormModel, name: string): FieldDefinition | undefined =>
  form.widgetTypeOf(name) === undefined ? undefined : form.observableField(name).get().field;

/** An entry of a list page as it travels: what its template names, and nothing that is only for the eye. */
export function entriesOf(form: FormModel, tag: string): Values[] {
  const names = (form.linePage(tag)?.alanlar ?? []).map(field => valueName(field.fieldname));
  return form.lines(tag).map(line => Object.fromEntries(names.map(name => [name, line[name] ?? ''])));
}

/**
 * Every parameter of the report by its name, also those that stand hidden. Built anew for each run: the form keeps
 * its own values.
 */
export function parametersOf(form: FormModel): Values {
  const looks = form.def.fieldStates?.(form) ?? {};
  const map: Values = {};
  for (const name of namesOf(form))
    if (looks[name]?.shown !== 'hiddenAndNotSent')
      map[name] = toServerValue(form.widgetTypeOf(name), form.values[name]) ?? '';
  for (const tag of LISTS) if (form.linePage(tag)) map[tag] = entriesOf(form, tag);
  return map;
}

/** Some reports look for stock cards by their codes. A card known by its key only is asked for. */
async function codesIn(form: FormModel, name: string): Promise<string> {
  const { targetscreenid = '', targetresultkey = '' } = fieldIn(form, name) ?? {};
  const codes = [form.values[name] ?? []].flat().map(async (row: Values) => {
    const known =
      row[targetresultkey] ??
      (await fetchByKey({ targetscreenid, targetresultkey }, row._key))?.[targetresultkey];
    if (!known) throw new Error(name);
    return known;
  });
  return (await Promise.all(codes)).join(',');
}

/** All parameters of a run; undefined when something about them can't be read now. */
export async function readParameters(form: FormModel): Promise<Values | undefined> {
  const map = parametersOf(form);
  const byCode = reportOf(form) === 'scf9007a' ? ['stokkartkodu1', 'stokkartkodu2'] : [];
  try {
    for (const name of byCode)
      if (form.widgetTypeOf(name) === 'mlookup') map[name] = await codesIn(form, name);
    return map;
  } catch {
    return undefined;
  }
}

const none = (value: unknown) => !keyText(value);
const listed = (value: unknown) => (Array.isArray(value) && value.length === 1 ? value : [value]);
const ACCOUNTS = ['_key_cari', '_key_cari_gk', ...[1, 2, 3, 4, 5].map(n => `_key_cari_ok${n}`)];

/** What some reports want in another form. */
const wishes: Record<string, (map: Values) => Values> = {
  Miy9000a: () => ({ _key_scf_satiselemani: '' }),
  scf9007a({ raporlamaturu, ...map }) {
    const open = { A: ['Z', ''], S: ['', 'Z'] }[String(raporlamaturu)] ?? [0, 0];
    const set: Values = {};
    for (const number of [1, 2]) {
      if (!map[`stokkartkodu${number}`]) set[`stokkartkodu${number}`] = 0;
      for (const [at, side] of ['alici', 'satici'].entries()) {
        const name = `${side}carikartkodu${number}`;
        if (none(map[name])) set[name] = open[at];
      }
    }
    return set;
  },
  scf9010a: map =>
    Object.fromEntries(
      ['sevkaracikodu1', 'sevkaracikodu2'].filter(name => none(map[name])).map(name => [name, '']),
    ),
  ote3500a: map => ({ maidkeys: [map.maidkeys] }),
  scf9004a: map =>
    ACCOUNTS.every(name => none(map[name]))
      ? {}
      : Object.fromEntries(ACCOUNTS.map(name => [name, listed(map[name] ?? 0)])),
};

/** The map as the server wants it for this report. */
export function requestOf(report: string, parameters: Values): Values {
  const map: Values = { ...parameters, ...wishes[report]?.(parameters), yazdir: true };
  // A range with one open end is no range.
  if (map.kodu1 === 0 || map.kodu2 === 0) Object.assign(map, { kodu1: '', kodu2: '' });
  return map;
}

/** What is missing for a run; it isn't tried then. */
export function refusalOf(report: string, map: Values): string | undefined {
  const empty = (value: unknown) => !value || (Array.isArray(value) && !value.length);
  if (report === 'per9031a' && none(map._key) && empty(map.departmankeys) && empty(map.grupkodkeys))
    return 'Lütfen Personel, Departman veya Grup Kodu Seçiniz!';
  return undefined;
}

const reasons: [reports: string, text: string][] = [
  ['muh1110a muh1120a', 'Lütfen Masraf Merkezi Kodunu Giriniz!'],
  ['muh9001a', 'Lütfen Kasa Kart Hesap Kodunu Seçiniz!'],
  ['muh1020a', 'Lütfen Hesap Kart Kodunu Seçiniz!'],
  ['muh3011a muh3011b muh3012a muh3016a muh3013a muh3017a', 'Lütfen Beyanname Kodunu Giriniz!'],
];
const PERSONNEL =
  'per9010a per9000a per9004a per9004b per9003a per9000b per9000c per9015a per1030a per1070a per9034a per9012a ' +
  'per9037a per9035a per5000a per9016a per9014a per9023a per9011a per9007a per9006a per9005a per9013a';

/** Why a report most likely came to nothing, for those that need one certain record. */
export function likelyReason(report: string, map: Values): string | undefined {
  if (PERSONNEL.split(' ').includes(report)) {
    if (none(map._key)) return 'Lütfen Personel Seçiniz!';
    return map._key_per_personel_yakini === 0 ? 'Lütfen Personel Yakını Seçiniz!' : undefined;
  }
  return reasons.find(([reports]) => reports.split(' ').includes(report))?.[1];
}

import { keyText } from '@/core/keys';
import type { FormModel } from '@/framework/form/formModel';
import { type FieldDefinition, toServerValue, valueName } from '@/framework/form/template';
import type { Form, Values } from '@/framework/form/types';
import { fetchByKey } from '@/ui/lookup/lookup';

/**
 * Returns the code of the report that the form is for: the company's own version of a standard report if it has one.
 */
export const reportCodeOf = (form: Form): string => String(form.values.$report ?? '');

/** Fields of a report's filters, groupings and sortings. */
export const LINES_FIELDS = ['filtreler', 'gruplama', 'siralama'];

/** Returns the names of a report's parameters, hidden ones included. Leaves out those that aren't sent at present. */
export const parameterNames = (form: FormModel): string[] =>
  [...form.neverShownNames, ...form.sentNames].filter(name => !name.startsWith('$'));

export const fieldDefinition = (form: FormModel, name: string): FieldDefinition | undefined =>
  form.widgetTypeOf(name) === undefined ? undefined : form.observableField(name).get().field;

/**
 * Returns the filters, groupings or sortings of a report as the server expects them, without the texts that only their
 * rows show. A field without a value is "".
 */
export function linesToSend(form: FormModel, linesField: string): Values[] {
  const names = (form.linePage(linesField)?.alanlar ?? []).map(field => valueName(field.fieldname));
  return form.lines(linesField).map(line => Object.fromEntries(names.map(name => [name, line[name] ?? ''])));
}

/**
 * Returns all parameters of a report by name, hidden ones included, as a new object: keys for chosen records, "" for
 * empty fields, and lists of filters, groupings and sortings.
 */
export function currentParameters(form: FormModel): Values {
  const states = form.def.fieldStates?.(form) ?? {};
  const parameters: Values = {};
  for (const name of parameterNames(form))
    if (states[name]?.shown !== 'hiddenAndNotSent')
      parameters[name] = toServerValue(form.widgetTypeOf(name), form.values[name]) ?? '';
  for (const linesField of LINES_FIELDS)
    if (form.linePage(linesField)) parameters[linesField] = linesToSend(form, linesField);
  return parameters;
}

/**
 * Returns the codes of the products chosen in a field, separated by commas; "" if none is chosen. Fetches codes that
 * aren't known. Throws if one can't be found.
 */
async function fetchProductCodes(form: FormModel, name: string): Promise<string> {
  const { targetscreenid = '', targetresultkey = '' } = fieldDefinition(form, name) ?? {};
  const codes = [form.values[name] ?? []].flat().map(async (row: Values) => {
    const known =
      row[targetresultkey] ??
      (await fetchByKey({ targetscreenid, targetresultkey }, row._key))?.[targetresultkey];
    if (!known) throw new Error(name);
    return known;
  });
  return (await Promise.all(codes)).join(',');
}

/**
 * Returns the same as `currentParameters`, with product codes in place of keys for the report that needs them.
 * Undefined if a code can't be fetched; the caller tells the user.
 */
export async function fetchParameters(form: FormModel): Promise<Values | undefined> {
  const parameters = currentParameters(form);
  const byCode = reportCodeOf(form) === 'scf9007a' ? ['stokkartkodu1', 'stokkartkodu2'] : [];
  try {
    for (const name of byCode)
      if (form.widgetTypeOf(name) === 'mlookup') parameters[name] = await fetchProductCodes(form, name);
    return parameters;
  } catch {
    return undefined;
  }
}

/** Whether no record is chosen: the key is 0, "" or missing. */
const isEmptyKey = (value: unknown) => !keyText(value);
/** Returns the value as a list with one element; a list that has one element already stays as it is. */
const asList = (value: unknown) => (Array.isArray(value) && value.length === 1 ? value : [value]);
/** Parameters of one report that all have to be lists if one of them is filled. */
const ACCOUNTS = ['_key_cari', '_key_cari_gk', ...[1, 2, 3, 4, 5].map(n => `_key_cari_ok${n}`)];

/** By report code: returns the parameters that this report expects in another form than the rest. */
const changesForReport: Record<string, (parameters: Values) => Values> = {
  Miy9000a: () => ({ _key_scf_satiselemani: '' }),
  scf9007a({ raporlamaturu, ...parameters }) {
    const otherSide = { A: ['Z', ''], S: ['', 'Z'] }[String(raporlamaturu)] ?? [0, 0];
    const set: Values = {};
    for (const number of [1, 2]) {
      if (!parameters[`stokkartkodu${number}`]) set[`stokkartkodu${number}`] = 0;
      for (const [at, side] of ['alici', 'satici'].entries()) {
        const name = `${side}carikartkodu${number}`;
        if (isEmptyKey(parameters[name])) set[name] = otherSide[at];
      }
    }
    return set;
  },
  scf9010a: parameters =>
    Object.fromEntries(
      ['sevkaracikodu1', 'sevkaracikodu2']
        .filter(name => isEmptyKey(parameters[name]))
        .map(name => [name, '']),
    ),
  ote3500a: parameters => ({ maidkeys: [parameters.maidkeys] }),
  scf9004a: parameters =>
    ACCOUNTS.every(name => isEmptyKey(parameters[name]))
      ? {}
      : Object.fromEntries(ACCOUNTS.map(name => [name, asList(parameters[name] ?? 0)])),
};

/**
 * Returns a report's parameters as the server expects them. A range of codes needs both ends: with only one it is sent
 * as empty.
 */
export function createRequest(report: string, parameters: Values): Values {
  const request: Values = { ...parameters, ...changesForReport[report]?.(parameters), yazdir: true };
  if (request.kodu1 === 0 || request.kodu2 === 0) Object.assign(request, { kodu1: '', kodu2: '' });
  return request;
}

/**
 * Returns the text that tells the user what he has to choose before the report can be fetched; the caller shows it.
 * Undefined if nothing is missing, as in nearly all reports.
 */
export function missingParameterText(report: string, request: Values): string | undefined {
  const empty = (value: unknown) => !value || (Array.isArray(value) && !value.length);
  if (
    report === 'per9031a' &&
    isEmptyKey(request._key) &&
    empty(request.departmankeys) &&
    empty(request.grupkodkeys)
  )
    return 'Lütfen Personel, Departman veya Grup Kodu Seçiniz!';
  return undefined;
}

/** What the user most likely hasn't entered if these reports fail. */
const likelyReasons: [reports: string, text: string][] = [
  ['muh1110a muh1120a', 'Lütfen Masraf Merkezi Kodunu Giriniz!'],
  ['muh9001a', 'Lütfen Kasa Kart Hesap Kodunu Seçiniz!'],
  ['muh1020a', 'Lütfen Hesap Kart Kodunu Seçiniz!'],
  ['muh3011a muh3011b muh3012a muh3016a muh3013a muh3017a', 'Lütfen Beyanname Kodunu Giriniz!'],
];
const PERSONNEL =
  'per9010a per9000a per9004a per9004b per9003a per9000b per9000c per9015a per1030a per1070a per9034a per9012a ' +
  'per9037a per9035a per5000a per9016a per9014a per9023a per9011a per9007a per9006a per9005a per9013a';

/**
 * Returns a text that says which choice is probably missing, after the server has sent no report. Undefined if nothing
 * is known to be needed. The server's own reasons are shown before it.
 */
export function likelyFailureReason(report: string, request: Values): string | undefined {
  if (PERSONNEL.split(' ').includes(report)) {
    if (isEmptyKey(request._key)) return 'Lütfen Personel Seçiniz!';
    return request._key_per_personel_yakini === 0 ? 'Lütfen Personel Yakını Seçiniz!' : undefined;
  }
  return likelyReasons.find(([reports]) => reports.split(' ').includes(report))?.[1];
}

import type { Row } from './keys';

const LIST_METHODS = /_listele(_|$)/;
/** Other methods that return a list. */
const OTHER_LIST_METHODS =
  /_(barkod_(okut|islem)|rafyeri_fisi_islem|sureci_getir|bakiye_ozet|kayitliepostaadresleri|chatekran_guncelle)$|^sis_((parametreler|firma_yetki_listesi|doviz_kuru)_getir|takvim_girdi_hatirla)$/;

/** Fields that hold a list, such as the lines of a record. */
const LIST_FIELDS = /^(m_|__)\w*l[ae]r[iı]?$|keys$/;
const OTHER_LIST_FIELDS = new Set([
  ...['m_ceksenet', 'm_malzemehizmet', 'alanlar', 'subpages', 'infofields', 'filter'],
  ...['subeler', 'depolar', 'donemler', 'hesaplar', 'yoneticiler', 'gblist', '_key_sis_kullanicilar'],
  ...['birim_listesi', 'siparisnotulistesi', 'recetekalemleri'],
]);
const isListField = (name: string): boolean => LIST_FIELDS.test(name) || OTHER_LIST_FIELDS.has(name);

/** Returns whether a value is an object or a list. */
const isObject = (value: unknown): value is Row => typeof value === 'object' && value !== null;
/** Returns whether a value is missing, 0, "" or an object without fields. */
const isEmpty = (value: unknown): boolean =>
  !value || (isObject(value) && !Array.isArray(value) && !Object.keys(value).length);

/** Returns a value as a list. The server can send an empty list as nothing, and a list of one record as that record. */
const toList = (value: unknown): unknown =>
  isEmpty(value) ? [] : isObject(value) && !Array.isArray(value) ? [value] : value;

/**
 * Turns every field that should hold a list into one, at any depth: nothing becomes [], a single record a list of one.
 * Changes the record in place.
 */
function normalizeLists(value: Row, fields: readonly string[] = Object.keys(value)): void {
  for (const name of fields) {
    const one = value[name];
    // Most values are short texts and numbers, where nothing has to be done.
    if (one && typeof one !== 'object') continue;
    if (isListField(name)) value[name] = toList(one);
    if (one) normalizeLists(value[name]);
  }
}

/** Passes on a delivery platform's answer: its reasons, or one record with an error code. */
const PLATFORM_REASONS = 'rst_getiryemek_iptalnedeni_listele';

/**
 * Turns everything in a successful reply that should be a list into one, and changes the reply for that. Returns false
 * if the part is missing that the method was called for, such as a list's rows: the caller can't use the reply then.
 */
export function normalizeReply(method: string, reply: { msg?: unknown; result?: any }): boolean {
  if (method === 'login') return Boolean(reply.msg);
  if (method === PLATFORM_REASONS) return Boolean(reply.result);
  const isListMethod = LIST_METHODS.test(method);
  if (
    (isListMethod || OTHER_LIST_METHODS.test(method)) &&
    (isEmpty(reply.result) || '_key' in Object(reply.result))
  )
    reply.result = toList(reply.result);
  const { result } = reply;
  if (isListMethod && !Array.isArray(result)) return false;
  if (!isListMethod) {
    if (isObject(result)) normalizeLists(result);
    return true;
  }
  // For speed only those columns are looked at that hold more than texts and numbers in the first row.
  const first = Object(result[0]);
  const nestedFields = Object.keys(first).filter(name => isListField(name) || isObject(first[name]));
  if (nestedFields.length) for (const row of result) if (isObject(row)) normalizeLists(row, nestedFields);
  return true;
}

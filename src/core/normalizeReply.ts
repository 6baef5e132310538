import type { Row } from './keys';

const READS_ROWS = /_listele(_|$)/;
/** Calls that answer a list, too. */
const ALSO =
  /_(barkod_(okut|islem)|rafyeri_fisi_islem|sureci_getir|bakiye_ozet|kayitliepostaadresleri|chatekran_guncelle)$|^sis_((parametreler|firma_yetki_listesi|doviz_kuru)_getir|takvim_girdi_hatirla)$/;

/** Fields that hold a list: a record's lines, the rows behind a row, the parts of a template. */
const LISTED = /^(m_|__)\w*l[ae]r[iı]?$|keys$/;
const ALSO_LISTED = new Set([
  ...['m_ceksenet', 'm_malzemehizmet', 'alanlar', 'subpages', 'infofields', 'filter'],
  ...['subeler', 'depolar', 'donemler', 'hesaplar', 'yoneticiler', 'gblist', '_key_sis_kullanicilar'],
  ...['birim_listesi', 'siparisnotulistesi', 'recetekalemleri'],
]);
const isListed = (name: string): boolean => LISTED.test(name) || ALSO_LISTED.has(name);

const isObject = (value: unknown): value is Row => typeof value === 'object' && value !== null;
const isNothing = (value: unknown): boolean =>
  !value || (isObject(value) && !Array.isArray(value) && !Object.keys(value).length);

/** The server can write an empty list as nothing at all, and one of a single row as that row. */
const listOf = (value: unknown): unknown =>
  isNothing(value) ? [] : isObject(value) && !Array.isArray(value) ? [value] : value;

function mend(value: Row, names: readonly string[] = Object.keys(value)): void {
  for (const name of names) {
    const one = value[name];
    // Most values are short texts and numbers.
    if (one && typeof one !== 'object') continue;
    if (isListed(name)) value[name] = listOf(one);
    if (one) mend(value[name]);
  }
}

/** Hands on what a delivery platform says: its reasons, or a record with the code of its refusal. */
const PLATFORM_REASONS = 'rst_getiryemek_iptalnedeni_listele';

/**
 * Reads what a successful call has brought: whatever should be a list is one from here on. False where it lacks what it is
 * about: that would be taken for an empty list, or for a session.
 */
export function normalizeReply(method: string, reply: { msg?: unknown; result?: any }): boolean {
  if (method === 'login') return Boolean(reply.msg);
  if (method === PLATFORM_REASONS) return Boolean(reply.result);
  const readsRows = READS_ROWS.test(method);
  if ((readsRows || ALSO.test(method)) && (isNothing(reply.result) || '_key' in Object(reply.result)))
    reply.result = listOf(reply.result);
  const { result } = reply;
  if (readsRows && !Array.isArray(result)) return false;
  if (!readsRows) {
    if (isObject(result)) mend(result);
    return true;
  }
  // A list can be long, and its rows are alike: most columns hold nothing but texts and numbers.
  const first = Object(result[0]);
  const deep = Object.keys(first).filter(name => isListed(name) || isObject(first[name]));
  if (deep.length) for (const row of result) if (isObject(row)) mend(row, deep);
  return true;
}

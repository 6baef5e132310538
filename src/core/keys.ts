/** A record's key: a 64-bit integer. Never convert it to a number, which would round it to another record's key. */
export type Key = number | bigint | string;

/** A record as the server sends it. */
export type Row = Record<string, any>;

/** Returns a key as text, "" if there is none (empty, false or 0). */
export function keyText(key: unknown): string {
  if (key === null || key === undefined || key === '' || key === false) return '';
  const text = String(key).trim();
  return text === '0' ? '' : text;
}

/** Returns whether a value is a record's key. False for nothing, "", false and 0. */
export const hasKey = (key: unknown): boolean => keyText(key) !== '';

/**
 * Returns whether two keys name the same record, whether given as number, bigint or text. Two missing keys are the
 * same.
 */
export const sameKey = (a: unknown, b: unknown): boolean => keyText(a) === keyText(b);

/**
 * Returns the row with this key, undefined if there is none. A server may ignore a filter by key and return other rows,
 * too.
 */
export const findRowByKey = <R extends Row>(rows: readonly R[] | undefined, key: unknown): R | undefined =>
  rows?.find(row => sameKey(row._key, key));

/** Returns a key as an exact integer, as the server expects it. 0 if there is none. */
export const keyNumber = (key: unknown): bigint | 0 => (hasKey(key) ? BigInt(keyText(key)) : 0);

/**
 * Returns the key in a field's value, which can be the key itself, a record, or a list with one record. Undefined if a
 * record has none.
 */
export function keyOf(value: any): any {
  const one = Array.isArray(value) && value.length === 1 ? value[0] : value;
  return typeof one === 'object' && one !== null && !Array.isArray(one) ? one._key : one;
}

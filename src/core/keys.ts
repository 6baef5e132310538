/** Record keys are 64-bit integers; as a double a key would silently name its neighbour. */
export type Key = number | bigint | string;

/** A record as the server sends it. */
export type Row = Record<string, any>;

export function keyText(key: unknown): string {
  if (key === null || key === undefined || key === '' || key === false) return '';
  const text = String(key).trim();
  return text === '0' ? '' : text;
}

export const hasKey = (key: unknown): boolean => keyText(key) !== '';

export const sameKey = (a: unknown, b: unknown): boolean => keyText(a) === keyText(b);

/** The record that was asked for: a server that doesn't know the condition gives others as well. */
export const findRowByKey = <R extends Row>(rows: readonly R[] | undefined, key: unknown): R | undefined =>
  rows?.find(row => sameKey(row._key, key));

/** A key as the server takes it: an exact integer, also where the app holds a text or a record. 0 for none. */
export const keyNumber = (key: unknown): bigint | 0 => (hasKey(key) ? BigInt(keyText(key)) : 0);

/** The key in a value: servers and fields give it as a number, a text, a record, or a list with a record in it. */
export function keyOf(value: any): any {
  const one = Array.isArray(value) && value.length === 1 ? value[0] : value;
  return typeof one === 'object' && one !== null && !Array.isArray(one) ? one._key : one;
}

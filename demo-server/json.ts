/** JSON with exact record keys. These are 64-bit integers, and `JSON.parse` alone would round them to the key of another record. */
type Reviver = (key: string, value: unknown, context: { source?: string }) => unknown;
/** `JSON` with its newer functions, which TypeScript doesn't know yet. */
export const exactJson = JSON as unknown as {
  parse(text: string, reviver: Reviver): unknown;
  rawJSON(text: string): unknown;
};

/** Parses JSON. Integers that a number can't hold exactly become a `bigint`. */
export const readJson = (text: string): any =>
  exactJson.parse(text, (_, value, { source }) =>
    typeof value === 'number' && !Number.isSafeInteger(value) && /^-?\d+$/.test(source ?? '')
      ? BigInt(source!)
      : value,
  );

/**
 * Returns a value as JSON, each `bigint` as a number with all its digits. `replace` may return another value for a
 * field.
 */
export const writeJson = (value: unknown, replace?: (name: string, value: unknown) => unknown): string =>
  JSON.stringify(value, function (name, v) {
    const replaced = replace ? replace.call(this, name, v) : v;
    return typeof replaced === 'bigint' ? exactJson.rawJSON(String(replaced)) : replaced;
  });

/**
 * Returns the key that a client has sent as a number, a text, a record with `_key` or a list with one of these. 0n if
 * it is none.
 */
export function keyOf(value: any): bigint {
  if (typeof value === 'bigint') return value;
  if (Array.isArray(value)) return value.length === 1 ? keyOf(value[0]) : 0n;
  if (value && typeof value === 'object') return keyOf(value._key);
  return /^\d+$/.test(String(value ?? '').trim()) ? BigInt(value) : 0n;
}

/** Record keys are 64-bit integers: JSON.parse alone would turn a key into its neighbour's. */
type Reviver = (key: string, value: unknown, context: { source?: string }) => unknown;
export const exactJson = JSON as unknown as {
  parse(text: string, reviver: Reviver): unknown;
  rawJSON(text: string): unknown;
};

export const readJson = (text: string): any =>
  exactJson.parse(text, (_, value, { source }) =>
    typeof value === 'number' && !Number.isSafeInteger(value) && /^-?\d+$/.test(source ?? '')
      ? BigInt(source!)
      : value,
  );

/** `as` may put something else in a value's place. */
export const writeJson = (value: unknown, replace?: (name: string, value: unknown) => unknown): string =>
  JSON.stringify(value, function (name, v) {
    const replaced = replace ? replace.call(this, name, v) : v;
    return typeof replaced === 'bigint' ? exactJson.rawJSON(String(replaced)) : replaced;
  });

/** The key in whatever dress it comes: number, text, record, list of one. 0n is "none". */
export function keyOf(value: any): bigint {
  if (typeof value === 'bigint') return value;
  if (Array.isArray(value)) return value.length === 1 ? keyOf(value[0]) : 0n;
  if (value && typeof value === 'object') return keyOf(value._key);
  return /^\d+$/.test(String(value ?? '').trim()) ? BigInt(value) : 0n;
}

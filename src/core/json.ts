import { parse, stringify } from 'lossless-json';

/** Returns a number, or a bigint if it is an integer that a number can't hold exactly. */
function toExactNumber(text: string): number | bigint {
  if (text.length < 16) return Number(text);
  const value = Number(text);
  return /^-?\d+$/.test(text) && !Number.isSafeInteger(value) ? BigInt(text) : value;
}

/** Parses JSON with exact integers. Always right, but ten times slower than the browser's parser. */
const parseExactly = (text: string): unknown => parse(text, undefined, toExactNumber);

/** Marks a long integer that was made a text for the fast parser. */
const LONG_NUMBER_MARK = '\x7f';
/** Finds long integers, also some that stand within a text. */
const LONG_NUMBER = /(^|[[,:])(\s*)(-?\d{16,})(?=\s*(?:[,\]}]|$))/g;

/**
 * Turns the texts that `parseJson` has marked back into long integers (bigint), at any depth, and returns the value.
 * Other texts stay, also those of digits only. Changes objects and lists in place.
 */
function restoreLongNumbers(value: any): unknown {
  if (typeof value === 'string')
    return value.startsWith(LONG_NUMBER_MARK) ? toExactNumber(value.slice(1)) : value;
  if (value === null || typeof value !== 'object') return value;
  if (Array.isArray(value))
    value.forEach((one, at) => {
      value[at] = restoreLongNumbers(one);
    });
  else
    for (const name in value) {
      const one = value[name];
      // Most values are short texts and numbers and stay as they are.
      if (typeof one === 'object' || (typeof one === 'string' && one.startsWith(LONG_NUMBER_MARK)))
        value[name] = restoreLongNumbers(one);
    }
  return value;
}

/**
 * Parses JSON; integers beyond 2^53, such as record keys, become bigints and stay exact. Throws if the text is no JSON.
 */
export function parseJson(text: string): unknown {
  if (text.includes(LONG_NUMBER_MARK) || text.includes('\\u007')) return parseExactly(text);
  const marked = text.replace(LONG_NUMBER, `$1$2"${LONG_NUMBER_MARK}$3"`);
  if (marked === text) return JSON.parse(text);
  try {
    return restoreLongNumbers(JSON.parse(marked));
  } catch {
    // A marked integer within a text ends that text too early, which makes the JSON invalid.
    return parseExactly(text);
  }
}

/** Returns a value as JSON, bigints as plain integers. `replace` may return another value for a field. */
export const toJson = (value: unknown, replace?: (name: string, value: unknown) => unknown): string =>
  stringify(value, replace) ?? 'null';

/** Parses a text stored on the device. Undefined if there is none or it is damaged. */
export function parseStored<T>(text: string | null | undefined): T | undefined {
  if (!text) return undefined;
  try {
    return parseJson(text) as T;
  } catch {
    return undefined;
  }
}

/** Returns a copy of a value that shares nothing with it. */
export const deepCopy = <T>(value: T): T => (value === undefined ? value : (parseJson(toJson(value)) as T));

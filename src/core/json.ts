import { parse, stringify } from 'lossless-json';

function toExactNumber(text: string): number | bigint {
  if (text.length < 16) return Number(text);
  const value = Number(text);
  return /^-?\d+$/.test(text) && !Number.isSafeInteger(value) ? BigInt(text) : value;
}

/** Reads every number by itself: right for any text, and ten times as slow as the browser's own reader. */
const parseExactly = (text: string): unknown => parse(text, undefined, toExactNumber);

/** Stands before a long integer that was made a text for the way through the fast reader. */
const MARK = '\x7f';
/** What looks like a long integer: one in the middle of a text can look the same. */
const LONG = /(^|[[,:])(\s*)(-?\d{16,})(?=\s*(?:[,\]}]|$))/g;

function unmark(value: any): unknown {
  if (typeof value === 'string') return value.startsWith(MARK) ? toExactNumber(value.slice(1)) : value;
  if (value === null || typeof value !== 'object') return value;
  if (Array.isArray(value))
    value.forEach((one, at) => {
      value[at] = unmark(one);
    });
  else
    for (const name in value) {
      const one = value[name];
      // Most values are short texts and numbers: they stay where they are.
      if (typeof one === 'object' || (typeof one === 'string' && one.startsWith(MARK)))
        value[name] = unmark(one);
    }
  return value;
}

/** Reads JSON with every integer exact: beyond 2^53 it becomes a bigint. Throws on text that is no JSON. */
export function parseJson(text: string): unknown {
  if (text.includes(MARK) || text.includes('\\u007')) return parseExactly(text);
  const marked = text.replace(LONG, `$1$2"${MARK}$3"`);
  if (marked === text) return JSON.parse(text);
  try {
    return unmark(JSON.parse(marked));
  } catch {
    // In the middle of a text the first quote ends the text, and no mark may follow there.
    return parseExactly(text);
  }
}

/** Writes JSON; a bigint becomes a bare integer, absent fields are left out. `as` may put something else in a value's place. */
export const toJson = (value: unknown, as?: (name: string, value: unknown) => unknown): string =>
  stringify(value, as) ?? 'null';

/** The value behind a stored text, or undefined when there is none or it can't be read. */
export function parseStored<T>(text: string | null | undefined): T | undefined {
  if (!text) return undefined;
  try {
    return parseJson(text) as T;
  } catch {
    return undefined;
  }
}

export const deepCopy = <T>(value: T): T => (value === undefined ? value : (parseJson(toJson(value)) as T));

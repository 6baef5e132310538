import { parse, stringify } from 'lossless-json';

function readNumber(text: string): number | bigint {
  if (text.length < 16) return Number(text);
  const value = Number(text);
  return /^-?\d+$/.test(text) && !Number.isSafeInteger(value) ? BigInt(text) : value;
}

/** Reads JSON with every integer exact: beyond 2^53 it becomes a bigint. Throws on text that is no JSON. */
export const parseJson = (text: string): unknown => parse(text, undefined, readNumber);

/** Writes JSON; a bigint becomes a bare integer, absent fields are left out. */
export const toJson = (value: unknown): string => stringify(value) ?? 'null';

/** The value behind a stored text, or undefined when there is none or it can't be read. */
export function readStored<T>(text: string | null | undefined): T | undefined {
  if (!text) return undefined;
  try {
    return parseJson(text) as T;
  } catch {
    return undefined;
  }
}

export const deepCopy = <T>(value: T): T => (value === undefined ? value : (parseJson(toJson(value)) as T));

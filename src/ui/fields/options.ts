import { parseJson } from '@/core/json';
import { normalizeForSearch } from '@/core/text';

export type OptionKey = string | number | bigint | boolean | null;
export type Option<K extends OptionKey = OptionKey> = readonly [key: K, label: string];

/**
 * Returns a key as text that can be compared, because the server sends the same key as a number or a text, as
 * "4.0000000000", and dates with or without a time.
 */
const normalizeKey = (key: unknown) =>
  String(key ?? '').replace(/^(-?\d+)\.0+$|^(\d{4}-\d\d-\d\d)[ T]00:00:00.*$/, '$1$2');
/**
 * Returns whether two keys belong to the same option, even if the server has written them differently, such as 4 and
 * "4.000".
 */
export const isSameOption = (a: unknown, b: unknown): boolean => normalizeKey(a) === normalizeKey(b);

/** Returns the option with this key, even if the key is written differently; undefined if there is none. */
export const findOption = <O extends Option>(options: readonly O[], key: unknown): O | undefined =>
  options.find(option => isSameOption(option[0], key));

/**
 * Returns the options in a list of pairs, in the JSON text of one, or in an object with the labels by key. The last one
 * with the same key counts. Returns [] if there are none, or the text is invalid.
 */
export function parseOptions(source: unknown): Option[] {
  if (typeof source === 'string') {
    try {
      return parseOptions(parseJson(source));
    } catch {
      return [];
    }
  }
  if (!source || typeof source !== 'object') return [];
  const pairs: unknown[] = Array.isArray(source) ? source.filter(Array.isArray) : Object.entries(source);
  return [...new Map((pairs as Option[]).map(pair => [String(pair[0] ?? ''), pair])).values()];
}

/**
 * Returns the options whose label contains all words of the text, in any order; parts of words count, case and Turkish
 * dots make no difference. Returns all options for an empty text, [] if none fits.
 */
export function filterOptions<O extends Option>(options: readonly O[], text: string): readonly O[] {
  const words = normalizeForSearch(text).split(/\s+/).filter(Boolean);
  if (!words.length) return options;
  return options.filter(option => {
    const label = normalizeForSearch(option[1]);
    return words.every(word => label.includes(word));
  });
}

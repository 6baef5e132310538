import { parseJson } from '@/core/json';
import { normalizeForSearch } from '@/core/text';

export type OptionKey = string | number | bigint | boolean | null;
export type Option<K extends OptionKey = OptionKey> = readonly [key: K, label: string];

/**
 * The server sends one key now as number, now as text, a number of a decimal column as "4.0000000000", and a date with or
 * without a time.
 */
const normalizeKey = (key: unknown) =>
  String(key ?? '').replace(/^(-?\d+)\.0+$|^(\d{4}-\d\d-\d\d)[ T]00:00:00.*$/, '$1$2');
/** Entries are told apart by their key, never by label. */
export const isSameOption = (a: unknown, b: unknown): boolean => normalizeKey(a) === normalizeKey(b);

export const findOption = <O extends Option>(options: readonly O[], key: unknown): O | undefined =>
  options.find(option => isSameOption(option[0], key));

/**
 * From a list of pairs, the JSON text of one, or an object from key to label. A later pair with the same key wins; the server
 * also sends nothing in place of a pair.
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

/** Every word of the search must occur; case and Turkish dots make no difference. */
export function filterOptions<O extends Option>(options: readonly O[], text: string): readonly O[] {
  const words = normalizeForSearch(text).split(/\s+/).filter(Boolean);
  if (!words.length) return options;
  return options.filter(option => {
    const label = normalizeForSearch(option[1]);
    return words.every(word => label.includes(word));
  });
}

import { parseJson } from '@/core/json';
import { normalizeForSearch } from '@/core/text';

export type OptionKey = string | number | bigint | boolean | null;
export type Option<K extends OptionKey = OptionKey> = readonly [key: K, label: string];

/**
 * The server sends one key now as number, now as text, a number of a decimal column as "4.0000000000", and a date with or
 * without a time.
 */
const spelled = (key: unknown) =>
  String(key ?? '').replace(/^(-?\d+)\.0+$|^(\d{4}-\d\d-\d\d)[ T]00:00:00.*$/, '$1$2');
/** Entries are told apart by their key, never by label. */
export const sameOption = (a: unknown, b: unknown): boolean => spelled(a) === spelled(b);

export const optionOf = <O extends Option>(options: readonly O[], key: unknown): O | undefined =>
  options.find(option => sameOption(option[0], key));

/**
 * From a list of pairs, the JSON text of one, or an object from key to label. A later pair with the same key wins; the server
 * also sends nothing in place of a pair.
 */
export function readOptions(given: unknown): Option[] {
  if (typeof given === 'string') {
    try {
      return readOptions(parseJson(given));
    } catch {
      return [];
    }
  }
  if (!given || typeof given !== 'object') return [];
  const pairs: unknown[] = Array.isArray(given) ? given.filter(Array.isArray) : Object.entries(given);
  return [...new Map((pairs as Option[]).map(pair => [String(pair[0] ?? ''), pair])).values()];
}

/** Every word of the search must occur; case and Turkish dots make no difference. */
export function searchOptions<O extends Option>(options: readonly O[], text: string): readonly O[] {
  const words = normalizeForSearch(text).split(/\s+/).filter(Boolean);
  if (!words.length) return options;
  return options.filter(option => {
    const label = normalizeForSearch(option[1]);
    return words.every(word => label.includes(word));
  });
}

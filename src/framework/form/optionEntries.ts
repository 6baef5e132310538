import { keyOf, sameKey } from '@/core/keys';
import { nextTimestamp } from '@/core/timestamp';
import { lookupsBefore } from '@/ui/lookup/lookup';
import type { FieldRule } from './types';

/** Some records carry what can be chosen, and behind it what is: [[7, 'Adet', '1'], [9, 'Koli', '12'], 9]. */
export type OptionEntry = [key: unknown, label: string, ...more: unknown[]];

export const optionEntriesIn = (value: unknown): OptionEntry[] =>
  Array.isArray(value) ? value.filter((one): one is OptionEntry => Array.isArray(one) && one.length > 0) : [];

/** The same as a field offers them. */
export const choicesIn = (value: unknown): [key: any, label: string][] =>
  optionEntriesIn(value).map(([key, label]) => [key, label]);

/** The chosen key; a value that is no list is one already. */
export const selectedKey = (value: unknown): any =>
  Array.isArray(value) ? value.findLast(one => !Array.isArray(one)) : value;

export const withSelectedKey = (value: unknown, key: unknown): readonly unknown[] => [
  ...optionEntriesIn(value),
  key,
];

/** The chosen entry, or the first one where none matches. */
export function selectedEntry(value: unknown): OptionEntry | undefined {
  const options = optionEntriesIn(value);
  return options.find(([key]) => sameKey(key, selectedKey(value))) ?? options[0];
}

/**
 * What is picked once its entries are those of another owner, such as the units of other goods: the one of the same name. 3 boxes
 * stay boxes. Else the usual one counts.
 */
export function keyOfSameName(
  selected: unknown,
  oldEntries: readonly OptionEntry[] = [],
  newEntries: readonly OptionEntry[] = [],
  fallback?: unknown,
): unknown {
  const name = oldEntries.find(([key]) => sameKey(key, keyOf(selected)))?.[1];
  return newEntries.find(one => one[1] === name)?.[0] ?? fallback;
}

/**
 * Another `owner`, such as another kind of documents, has other records: the one in `field` goes, and so does one whose code was
 * typed before and is still looked up.
 */
export const clearWhenChanged = (changedField: string, fieldToClear: string): FieldRule => ({
  on: changedField,
  run() {
    const patch = { set: { [fieldToClear]: null } };
    return { ...patch, later: Promise.allSettled(lookupsBefore(nextTimestamp())).then(() => patch) };
  },
});

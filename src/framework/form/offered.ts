import { keyOf, sameKey } from '@/core/keys';
import { nextTimestamp } from '@/core/timestamp';
import { lookupsBefore } from '@/ui/lookup/lookup';
import type { FieldRule } from './types';

/** Some records carry what can be chosen, and behind it what is: [[7, 'Adet', '1'], [9, 'Koli', '12'], 9]. */
export type Entry = [key: unknown, label: string, ...more: unknown[]];

export const optionsOf = (value: unknown): Entry[] =>
  Array.isArray(value) ? value.filter((one): one is Entry => Array.isArray(one) && one.length > 0) : [];

/** The same as a field offers them. */
export const optionsIn = (value: unknown): [key: any, label: string][] =>
  optionsOf(value).map(([key, label]) => [key, label]);

/** The chosen key; a value that is no list is one already. */
export const selectedKey = (value: unknown): any =>
  Array.isArray(value) ? value.findLast(one => !Array.isArray(one)) : value;

export const withChosen = (value: unknown, key: unknown): readonly unknown[] => [...optionsOf(value), key];

/** The chosen entry, or the first one where none matches. */
export function entryOf(value: unknown): Entry | undefined {
  const options = optionsOf(value);
  return options.find(([key]) => sameKey(key, selectedKey(value))) ?? options[0];
}

/**
 * What is picked once its entries are those of another owner, such as the units of other goods: the one of the same name. 3 boxes
 * stay boxes. Else the usual one counts.
 */
export function sameNamed(
  picked: unknown,
  before: readonly Entry[] = [],
  now: readonly Entry[] = [],
  usual?: unknown,
): unknown {
  const name = before.find(([key]) => sameKey(key, keyOf(picked)))?.[1];
  return now.find(one => one[1] === name)?.[0] ?? usual;
}

/**
 * Another `owner`, such as another kind of documents, has other records: the one in `field` goes, and so does one whose code was
 * typed before and is still looked up.
 */
export const emptiedBy = (owner: string, field: string): FieldRule => ({
  on: owner,
  run() {
    const patch = { set: { [field]: null } };
    return { ...patch, later: Promise.allSettled(lookupsBefore(nextTimestamp())).then(() => patch) };
  },
});

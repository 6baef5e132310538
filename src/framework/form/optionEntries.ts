import { keyOf, sameKey } from '@/core/keys';
import { nextTimestamp } from '@/core/timestamp';
import { lookupsBefore } from '@/ui/lookup/lookup';
import type { FieldRule } from './types';

/**
 * Some fields hold their choices, and behind them the selected key: [[7, 'Adet', '1'], [9, 'Koli', '12'], 9]. This is
 * one of the choices.
 */
export type OptionEntry = [key: unknown, label: string, ...more: unknown[]];

/** Returns the choices in a field's value (see `OptionEntry`); [] if it holds none. */
export const optionEntriesIn = (value: unknown): OptionEntry[] =>
  Array.isArray(value) ? value.filter((one): one is OptionEntry => Array.isArray(one) && one.length > 0) : [];

/** Returns the choices in a field's value, only their keys and texts. */
export const choicesIn = (value: unknown): [key: any, label: string][] =>
  optionEntriesIn(value).map(([key, label]) => [key, label]);

/**
 * Returns the selected key in a field's value: 9 for `[[7, 'Adet'], [9, 'Koli'], 9]`. A value without choices is
 * returned as it is.
 */
export const selectedKey = (value: unknown): any =>
  Array.isArray(value) ? value.findLast(one => !Array.isArray(one)) : value;

export const withSelectedKey = (value: unknown, key: unknown): readonly unknown[] => [
  ...optionEntriesIn(value),
  key,
];

/**
 * Returns the selected choice, or the first one if the selected key isn't among them. Undefined if there are no
 * choices.
 */
export function selectedEntry(value: unknown): OptionEntry | undefined {
  const options = optionEntriesIn(value);
  return options.find(([key]) => sameKey(key, selectedKey(value))) ?? options[0];
}

/**
 * Returns the key among new choices whose text is that of the selected old one: after a change of product, boxes stay
 * boxes. `fallback` if no text is the same.
 */
export function keyOfSameName<K>(
  selected: unknown,
  oldEntries: readonly OptionEntry[] = [],
  newEntries: readonly [key: K, label: string, ...more: unknown[]][] = [],
  fallback?: K,
): K | undefined {
  const name = oldEntries.find(([key]) => sameKey(key, keyOf(selected)))?.[1];
  return newEntries.find(one => one[1] === name)?.[0] ?? fallback;
}

/**
 * Creates a rule: when the user changes one field, the lookup in `fieldToClear` is emptied at once and without a
 * question, because its record belongs to the field's old value. A code there that is still being looked up is dropped,
 * too.
 */
export const clearWhenChanged = (changedField: string, fieldToClear: string): FieldRule => ({
  on: changedField,
  run() {
    const patch = { set: { [fieldToClear]: null } };
    return { ...patch, later: Promise.allSettled(lookupsBefore(nextTimestamp())).then(() => patch) };
  },
});

import { sameKey } from '@/core/keys';
import { amount, toBig } from '@/core/numbers';
import { unitsOf } from '@/framework/form/cards';
import type { Io } from '@/framework/form/types';

/** Some records carry what can be chosen, and behind it what is: [[7, 'Adet', '1'], [9, 'Koli', '12'], 9]. */
type Choices = readonly unknown[];
type Entry = [key: unknown, label: string, ...more: unknown[]];

export const optionsOf = (value: unknown): Entry[] =>
  Array.isArray(value) ? value.filter((one): one is Entry => Array.isArray(one) && one.length > 0) : [];

/** The same as a field offers them. */
export const offeredBy = (value: unknown): [key: any, label: string][] =>
  optionsOf(value).map(([key, label]) => [key, label]);

/** The chosen key; a value that is no list is one already. */
export const chosenOf = (value: unknown): any =>
  Array.isArray(value) ? value.findLast(one => !Array.isArray(one)) : value;

export const withChosen = (value: unknown, key: unknown): Choices => [...optionsOf(value), key];

/** The chosen entry, or the first one where none matches. */
export function entryOf(value: unknown): Entry | undefined {
  const options = optionsOf(value);
  return options.find(([key]) => sameKey(key, chosenOf(value))) ?? options[0];
}

/** Units of a card as choices, each with how many main units it is. `named`: the same units with their full names. */
export async function unitChoices(stock: unknown, io: Pick<Io, 'call'>, named: unknown): Promise<Entry[]> {
  const nameOf = (unit: unknown) => optionsOf(named).find(([key]) => sameKey(key, unit))?.[1];
  const units = (await unitsOf(stock, io)) ?? [];
  return units.map(({ _key, birimkod, carpan }) => [_key, nameOf(_key) ?? birimkod, carpan]);
}

/** The same in main units; nothing where it isn't known how many the chosen one is. */
export function inMainUnits(quantity: unknown, units: unknown): string | undefined {
  const factor = toBig(entryOf(units)?.[2]);
  return factor && amount(quantity).times(factor).toFixed();
}

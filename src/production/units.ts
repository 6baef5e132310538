import { sameKey } from '@/core/keys';
import { amount, toBig } from '@/core/numbers';
import { readUnits } from '@/framework/form/cards';
import { type Entry, entryOf, optionsOf } from '@/framework/form/offered';
import type { Io } from '@/framework/io';

/** Units of a card as choices, each with how many main units it is. `named`: the same units with their full names. */
export async function unitChoices(stock: unknown, io: Pick<Io, 'call'>, named: unknown): Promise<Entry[]> {
  const nameOf = (unit: unknown) => optionsOf(named).find(([key]) => sameKey(key, unit))?.[1];
  const units = (await readUnits(stock, io)) ?? [];
  return units.map(({ _key, birimkod, carpan }) => [_key, nameOf(_key) ?? birimkod, carpan]);
}

/** The same in main units; nothing where it isn't known how many the chosen one is. */
export function inMainUnits(quantity: unknown, units: unknown): string | undefined {
  const factor = toBig(entryOf(units)?.[2]);
  return factor && amount(quantity).times(factor).toFixed();
}

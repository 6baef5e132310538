import { sameKey } from '@/core/keys';
import { type Big, toBig, toBigOrZero } from '@/core/numbers';
import type { AppServices } from '@/framework/appServices';
import {
  type OptionEntry,
  optionEntriesIn,
  selectedEntry,
  selectedKey,
} from '@/framework/form/optionEntries';
import { fetchProductUnits } from '@/framework/form/productCards';

/** Units of a card as choices, each with how many main units it is. `named`: the same units with their full names. */
export async function fetchUnitChoices(
  productKey: unknown,
  app: Pick<AppServices, 'callServer'>,
  namedUnits: unknown,
): Promise<OptionEntry[]> {
  const nameOf = (unit: unknown) => optionEntriesIn(namedUnits).find(([key]) => sameKey(key, unit))?.[1];
  const units = (await fetchProductUnits(productKey, app)) ?? [];
  return units.map(({ _key, birimkod, carpan }) => [_key, nameOf(_key) ?? birimkod, carpan]);
}

/** How many that are of another unit, `main` of the main one; as many, where that isn't known. */
export function convertQuantity(quantity: unknown, main: unknown, from: unknown, to: unknown): Big {
  const factor = toBig(selectedEntry(to)?.[2]);
  const isSame = sameKey(selectedKey(from), selectedKey(to));
  return isSame || !factor || factor.eq(0) || main === undefined
    ? toBigOrZero(quantity)
    : toBigOrZero(main).div(factor);
}

/** The same in main units; nothing where it isn't known how many the chosen one is. */
export function quantityInMainUnit(quantity: unknown, units: unknown): string | undefined {
  const factor = toBig(selectedEntry(units)?.[2]);
  return factor && toBigOrZero(quantity).times(factor).toFixed();
}

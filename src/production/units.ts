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

/**
 * Fetches a product's units as choices: key, name, and how many main units one is, such as [9, 'Koli', '12']. [] if the
 * server doesn't answer, after telling the user. `namedUnits`: choices whose names are shown in place of the codes, for
 * the same units.
 */
export async function fetchUnitChoices(
  productKey: unknown,
  app: Pick<AppServices, 'callServer'>,
  namedUnits: unknown,
): Promise<OptionEntry[]> {
  const fullNameOf = (unit: unknown) => optionEntriesIn(namedUnits).find(([key]) => sameKey(key, unit))?.[1];
  const units = (await fetchProductUnits(productKey, app)) ?? [];
  return units.map(({ _key, birimkod, carpan }) => [_key, fullNameOf(_key) ?? birimkod, carpan]);
}

interface QuantityToConvert {
  quantity: unknown;
  /** The same quantity in the main unit, undefined if that isn't known. */
  mainQuantity: unknown;
  /** The choices of units with the selected key: the quantity's own unit. */
  fromUnits: unknown;
  /** The same for the unit that is wanted. */
  toUnits: unknown;
}

/**
 * Returns a line's quantity in another of its product's units, not rounded: 2 boxes for 24 pieces. Returns the number
 * unchanged if the unit is the same one, or if it isn't known how many main units the units are.
 */
export function convertQuantity({ quantity, mainQuantity, fromUnits, toUnits }: QuantityToConvert): Big {
  const factor = toBig(selectedEntry(toUnits)?.[2]);
  const isSame = sameKey(selectedKey(fromUnits), selectedKey(toUnits));
  return isSame || !factor || factor.eq(0) || mainQuantity === undefined
    ? toBigOrZero(quantity)
    : toBigOrZero(mainQuantity).div(factor);
}

/**
 * Returns a quantity in the product's main unit: "24" for 2 boxes of 12. `units`: the choices with the selected key.
 * Undefined if it isn't known how many main units the selected one is.
 */
export function quantityInMainUnit(quantity: unknown, units: unknown): string | undefined {
  const factor = toBig(selectedEntry(units)?.[2]);
  return factor && toBigOrZero(quantity).times(factor).toFixed();
}

import { sameKey } from '@/core/keys';
import { type Big, integerPart, toBigOrZero } from '@/core/numbers';
import type { Material } from './movementKinds';

/**
 * Returns the weighed quantity without its container: less the container's weight if one was chosen, which can give a
 * negative number. Undefined if nothing was weighed.
 */
export function netWeight(
  weighed: unknown,
  containerKey: unknown,
  materials: readonly Material[],
): Big | undefined {
  if (!weighed) return undefined;
  const container = materials.find(one => sameKey(one.stokKey, containerKey));
  return toBigOrZero(weighed).minus(toBigOrZero(container?.netagirlik));
}

/**
 * Returns the text that stops a save, for the form to show, if a work order's quantities planned and recorded so far
 * (`made`) together are more than the earlier movement has made (`before`). Undefined if they aren't. Decimals don't
 * count.
 */
export function describeExcess(quantities: {
  before: unknown;
  planned: unknown;
  made: unknown;
}): string | undefined {
  const there = integerPart(quantities.before);
  const wanted = integerPart(quantities.made).plus(integerPart(quantities.planned));
  return wanted.gt(there)
    ? `Ön üretim miktarından (${there.toFixed()}) daha fazla (${wanted.toFixed()}) üretilemez!`
    : undefined;
}

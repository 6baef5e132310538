import { sameKey } from '@/core/keys';
import { type Big, integerPart, toBigOrZero } from '@/core/numbers';
import type { Material } from './movementKinds';

/** What the scale shows, less its container. */
export function netWeight(
  weighed: unknown,
  containerKey: unknown,
  materials: readonly Material[],
): Big | undefined {
  if (!weighed) return undefined;
  const container = materials.find(one => sameKey(one.stokKey, containerKey));
  return toBigOrZero(weighed).minus(toBigOrZero(container?.netagirlik));
}

/** More can't be made than has come from the step before. */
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

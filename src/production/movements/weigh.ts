import { sameKey } from '@/core/keys';
import { type Big, integerPart, toBigOrZero } from '@/core/numbers';
import type { Material } from './kinds';

/** What the scale shows, less its container. */
export function netWeight(scale: unknown, tare: unknown, materials: readonly Material[]): Big | undefined {
  if (!scale) return undefined;
  const container = materials.find(one => sameKey(one.stokKey, tare));
  return toBigOrZero(scale).minus(toBigOrZero(container?.netagirlik));
}

/** More can't be made than has come from the step before. */
export function tooMuch(of: { before: unknown; planned: unknown; made: unknown }): string | undefined {
  const there = integerPart(of.before);
  const wanted = integerPart(of.made).plus(integerPart(of.planned));
  return wanted.gt(there)
    ? `Ön üretim miktarından (${there.toFixed()}) daha fazla (${wanted.toFixed()}) üretilemez!`
    : undefined;
}

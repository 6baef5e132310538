/** Creates random numbers that are the same in every run with this seed. */
export function createRandom(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
  /** Returns an integer from 0 up to, but not including, `limit`. */
  const integerBelow = (limit: number) => Math.floor(next() * limit);
  return {
    /** Returns true with this probability, 0 to 1. */
    chance: (probability: number) => next() < probability,
    integerBelow,
    /** Returns one of the items. */
    pick: <T>(items: readonly T[]): T => items[integerBelow(items.length)]!,
  };
}
export type Random = ReturnType<typeof createRandom>;

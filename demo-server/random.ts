/** Numbers that look drawn and are the same in every run. */
export function createRandom(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
  const integerBelow = (limit: number) => Math.floor(next() * limit);
  return {
    chance: (probability: number) => next() < probability,
    integerBelow: integerBelow,
    pick: <T>(items: readonly T[]): T => items[integerBelow(items.length)]!,
  };
}
export type Random = ReturnType<typeof createRandom>;

/** Numbers that look drawn and are the same in every run. */
export function dice(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (most: number) => Math.floor(next() * most);
  return {
    chance: (share: number) => next() < share,
    below,
    of: <T>(all: readonly T[]): T => all[below(all.length)]!,
  };
}
export type Dice = ReturnType<typeof dice>;

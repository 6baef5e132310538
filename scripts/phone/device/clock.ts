/** A phone's clock. While it stands still only what is said to take time does, however busy this machine is. */
let still: number | undefined;
let ahead = 0;

export const clock = {
  now: (): number => still ?? performance.now() + ahead,
  stop(): void {
    still = clock.now();
  },
  /** Only forward. */
  setTo(time: number): void {
    still = Math.max(clock.now(), time);
  },
  start(): void {
    ahead = Math.max(ahead, clock.now() - performance.now());
    still = undefined;
  },
};

/** The simulated phone's clock. While it is stopped, time passes only by `setTo`, however slow this machine is. */
let still: number | undefined;
let ahead = 0;

export const clock = {
  now: (): number => still ?? performance.now() + ahead,
  stop(): void {
    still = clock.now();
  },
  /** Sets a later time. Does nothing for an earlier one. */
  setTo(time: number): void {
    still = Math.max(clock.now(), time);
  },
  start(): void {
    ahead = Math.max(ahead, clock.now() - performance.now());
    still = undefined;
  },
};

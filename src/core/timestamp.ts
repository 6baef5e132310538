let last = 0;

/**
 * The time of something that the user does: later than all that he has done before, on any screen, also after the device's clock
 * was set back. `known`: when he last did something at an earlier visit that goes on here.
 */
export function nextTimestamp(previous = 0): number {
  last = Math.max(last + 1, previous + 1, Date.now());
  return last;
}

let last = 0;

/**
 * Returns the present time in milliseconds, but always more than the last result and more than `previous`, even if the
 * device's clock was set back.
 */
export function nextTimestamp(previous = 0): number {
  last = Math.max(last + 1, previous + 1, Date.now());
  return last;
}

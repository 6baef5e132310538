let last = 0;

/**
 * When the user does something: later than all that he has done before, on any screen, also after the device's clock was
 * set back. `known`: what an earlier visit has left is of that time.
 */
export function moment(known = 0): number {
  last = Math.max(last + 1, known + 1, Date.now());
  return last;
}

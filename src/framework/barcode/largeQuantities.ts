import { toBig } from '@/core/numbers';

/** A larger quantity is probably a code that was typed into the wrong field. */
let largestConfirmed = toBig(1000)!;

/** Returns whether a quantity is above 1000, and above all that the user has confirmed since the app was started. */
export const isUnusuallyLarge = (quantity: unknown): boolean => !!toBig(quantity)?.abs().gt(largestConfirmed);

/** Notes that the user has confirmed a quantity: up to this size he isn't asked again. */
export function rememberAsConfirmed(quantity: unknown): void {
  const size = toBig(quantity)?.abs();
  if (size?.gt(largestConfirmed)) largestConfirmed = size;
}

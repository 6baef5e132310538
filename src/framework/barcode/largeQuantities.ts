import { toBig } from '@/core/numbers';

/** A larger quantity is probably a code that was typed into the wrong field. */
let largestConfirmed = toBig(1000)!;

/** Far beyond the usual: somebody has to say that it is meant. */
export const isUnusuallyLarge = (quantity: unknown): boolean => !!toBig(quantity)?.abs().gt(largestConfirmed);

/** The user has said that this quantity is right. Whoever sells screws by the thousand isn't asked each time. */
export function rememberAsConfirmed(quantity: unknown): void {
  const size = toBig(quantity)?.abs();
  if (size?.gt(largestConfirmed)) largestConfirmed = size;
}

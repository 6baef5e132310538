import { toBig } from '@/core/numbers';

/** Above this a quantity is rather a code that went into the wrong field. */
let most = toBig(1000)!;

/** Far beyond the usual: somebody has to say that it is meant. */
export const isUnusual = (quantity: unknown): boolean => !!toBig(quantity)?.abs().gt(most);

/** It is meant. Whoever sells screws by the thousand isn't asked each time. */
export function confirmQuantity(quantity: unknown): void {
  const meant = toBig(quantity)?.abs();
  if (meant?.gt(most)) most = meant;
}

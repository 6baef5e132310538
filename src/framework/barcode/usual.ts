import { toBig } from '@/core/numbers';

/** A larger quantity is probably a code that was typed into the wrong field. */
let most = toBig(1000)!;

/** Far beyond the usual: somebody has to say that it is meant. */
export const isUnusual = (quantity: unknown): boolean => !!toBig(quantity)?.abs().gt(most);

/** The user has said that this quantity is right. Whoever sells screws by the thousand isn't asked each time. */
export function confirmQuantity(quantity: unknown): void {
  const meant = toBig(quantity)?.abs();
  if (meant?.gt(most)) most = meant;
}

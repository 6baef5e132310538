import { Big, showNumber, toBig } from '@/core/numbers';
import { commonParameter, decimalsFor } from '@/core/parameters';

/** Decimals of counted quantities: one setting for all companies. */
export const quantityDecimals = (): number => decimalsFor('miktar', commonParameter);

/** Cut, never rounded: nobody has counted what rounding would add. */
export function showQuantity(value: unknown): string {
  const decimals = quantityDecimals();
  return showNumber(toBig(value)?.round(decimals, Big.roundDown), decimals);
}

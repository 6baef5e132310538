import { Big, formatNumber, toBig } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';

/**
 * Returns a quantity as the user reads it: "12,50", with as many decimals as the company shows for quantities. Further
 * ones are cut off, not rounded, as nobody has counted what rounding would add. "" if it isn't a number.
 */
export function formatCountedQuantity(quantity: unknown): string {
  const decimals = decimalsFor('miktar');
  return formatNumber(toBig(quantity)?.round(decimals, Big.roundDown), decimals);
}

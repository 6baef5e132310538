import { Big, formatNumber, toBig } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';

/** Cut, never rounded: nobody has counted what rounding would add. */
export function formatCountedQuantity(value: unknown): string {
  const decimals = decimalsFor('miktar');
  return formatNumber(toBig(value)?.round(decimals, Big.roundDown), decimals);
}

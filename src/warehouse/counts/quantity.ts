import { data } from '@/core/data';
import { Big, showNumber, toBig } from '@/core/numbers';

/** Decimals of counted quantities: one setting for all companies. */
export const quantityDecimals = (): number =>
  Number(data.sistemParametreleri['32767']?.sis?.['sis.ondalik.miktar']?.degeri) || 0;

/** Cut, never rounded: nobody has counted what rounding would add. */
export function showQuantity(value: unknown): string {
  const decimals = quantityDecimals();
  return showNumber(toBig(value)?.round(decimals, Big.roundDown), decimals);
}

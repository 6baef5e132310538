import { decimalsFor } from '@/core/parameters';
import type { Form } from '@/framework/form/types';

export const rateDecimals = (form: Form): number => decimalsFor('doviz', form.parameter);

/** The next leaf of a cheque book: "A0099" is followed by "A0100". */
export function nextChequeNumber(serial: unknown): string {
  const text = String(serial ?? '');
  const [digits] = /\d+$/.exec(text) ?? [];
  if (!digits) return text && `${text}000001`;
  return text.slice(0, -digits.length) + String(BigInt(digits) + 1n).padStart(digits.length, '0');
}

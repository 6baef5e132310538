import { amount, cut } from '@/core/numbers';
import type { Form, Values } from '@/framework/form/types';

export const rateDecimals = (f: Form): number => Number(f.par('sis.ondalik.doviz') ?? 4);

/**
 * What a cheque is worth in the main currency and in that of the account, cut as the books cut it. Without a rate the
 * value before stays.
 */
export function worth(tutar: unknown, rate: unknown, accountRate: unknown, decimals: number): Values {
  const own = amount(tutar);
  if (own.eq(0)) return { toplamtutar: '0.00', tutar_cari: '0.00' };
  if (!amount(rate).gt(0)) return {};
  const total = own.times(amount(rate));
  return {
    toplamtutar: cut(total, decimals),
    ...(amount(accountRate).gt(0) && { tutar_cari: cut(total.div(amount(accountRate)), decimals) }),
  };
}

/** The next leaf of a cheque book: "A0099" is followed by "A0100". */
export function nextSerial(serial: unknown): string {
  const text = String(serial ?? '');
  const [digits] = /\d+$/.exec(text) ?? [];
  if (!digits) return text && `${text}000001`;
  return text.slice(0, -digits.length) + String(BigInt(digits) + 1n).padStart(digits.length, '0');
}

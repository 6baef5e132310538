import { amount, cut } from '@/core/numbers';
import type { Form, Rule, Values } from '@/framework/form/types';
import { dayRate } from '@/framework/form/vouchers';

export const rateDecimals = (f: Form): number => Number(f.par('sis.ondalik.doviz') ?? 4);

/** A currency that is chosen brings the day's rate. One that nobody knows is empty: the rate before was another's. */
export const rateOf = (
  currency: string,
  rate: string,
  day: (f: Form) => unknown,
  { by = 'form', parameter }: { by?: Rule['by']; parameter?: string } = {},
): Rule => ({
  on: currency,
  by,
  async run(f, io, { value }) {
    const now = (await dayRate(f, io, value, day(f), parameter)) ?? null;
    return { set: { [rate]: now, [`$${rate}`]: now } };
  },
});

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

import { data } from '@/core/data';
import { sameKey } from '@/core/keys';
import { type Big, divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import type { InvoicePayment } from '@/core/records/cash';
import { translate } from '@/core/translate';
import type { EarlierPayments } from '@/framework/payment/fetchEarlierPayments';
import type { PaymentMethod } from './paymentMethods';

/** Returns what a row adds to the customer's debt, in the main currency; below 0 if it reduces the debt. */
const debtIn = ({ borc, alacak }: InvoicePayment): Big => toBigOrZero(borc).minus(toBigOrZero(alacak));

/** Returns what was left for later, in the main currency; below 0 if the company pays. */
const leftForLater = ({ invoice, payments }: EarlierPayments): Big =>
  payments.reduce<Big>((left, row) => left.plus(debtIn(row)), debtIn(invoice));

/**
 * Returns whether the invoice was surely paid by this plan alone: nothing in another way, and no less at once than the
 * plan demands.
 */
export function wasPaidBy({ planKey, shareDueLater }: PaymentMethod, earlier: EarlierPayments): boolean {
  const left = leftForLater(earlier);
  const leftByPlan = debtIn(earlier.invoice).times(shareDueLater ?? 0);
  return (
    earlier.payments.every(row => sameKey(row._key_scf_odeme_plani, planKey)) &&
    (left.eq(0) || left.eq(leftByPlan.round(2)))
  );
}

/** Returns which part of the invoice was left for later: 1 is all of it, below 0 is what was paid too much. */
const shareLeftForLater = (earlier: EarlierPayments): Big =>
  divideOrZero(leftForLater(earlier), debtIn(earlier.invoice));

/** Returns whether something was left for later. It may have been paid since, with a slip of its own. */
export const isPartLeftForLater = (earlier: EarlierPayments): boolean => shareLeftForLater(earlier).gt(0);

/**
 * Returns a translated text with each payment, and what was left for later or paid too much: "NAKIT 30,00 TL, Sonra
 * Ödenecek 55,50 TL".
 */
export function describeEarlierPayments(earlier: EarlierPayments): string {
  const describe = (title: string, row: InvoicePayment, share: Big | number = 1) => {
    const own = toBigOrZero(row.dovizborc).minus(toBigOrZero(row.dovizalacak));
    const [amount, currency] = own.eq(0) ? [debtIn(row), data.anadovizadi] : [own, row.doviz];
    return `${title} ${formatNumber(amount.times(share).abs(), 2)}\u00a0${currency}`;
  };
  const shareLeft = shareLeftForLater(earlier);
  const titleOfRest = translate._(shareLeft.lt(0) ? 'Fazla Ödenen' : 'Sonra Ödenecek');
  return [
    ...earlier.payments.map(row => describe(row.fisturu, row)),
    ...(shareLeft.eq(0) ? [] : [describe(titleOfRest, earlier.invoice, shareLeft)]),
  ].join(', ');
}

import { data } from '@/core/data';
import { hasKey, type Key, sameKey } from '@/core/keys';
import { type Big, divideOrZero, formatNumber, toBigOrZero } from '@/core/numbers';
import type { InvoicePayment } from '@/core/records/cash';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { PaymentMethod } from './paymentMethods';

/** How a stored invoice was paid when it was last saved, as the server has booked it. */
export interface EarlierPayments {
  /** The booking of the invoice itself. */
  invoice: InvoicePayment;
  /** What was paid with it. What was left for later has no booking. */
  payments: InvoicePayment[];
}

/**
 * Fetches how a stored invoice was paid. Without later payments that have slips of their own, as they stay when the
 * invoice is saved again. Undefined, without telling the user, if no usable answer came within ten seconds.
 */
export async function fetchEarlierPayments(
  { callServer }: Pick<AppServices, 'callServer'>,
  invoiceKey: Key,
): Promise<EarlierPayments | undefined> {
  const query = listArguments({ params: { _key: invoiceKey } });
  const outcome = await callServer<InvoicePayment[]>('scf_fatura_odeme_listele', query, {
    silent: true,
    ms: 10_000,
  });
  const rows = rowsOf(outcome) ?? [];
  const invoice = rows.find(({ tip }) => tip === 'FATURA');
  const isSavedWithIt = ({ _key_scf_fatura: key }: InvoicePayment) => key === undefined || hasKey(key);
  return invoice && { invoice, payments: rows.filter(row => row !== invoice && isSavedWithIt(row)) };
}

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

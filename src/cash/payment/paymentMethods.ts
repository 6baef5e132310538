import type { Key } from '@/core/keys';
import { Big, divideOrZero, toBigOrZero } from '@/core/numbers';

/** One way to pay an invoice: a payment plan, or cash in one currency. */
export interface PaymentMethod {
  /** For cash it contains the rate: at another rate it is another method, and amounts entered before don't count. */
  id: string;
  title: string;
  /** Such as "TL". Amounts paid by this method are in this currency. */
  currencyName: string;
  /** Key of the payment plan; undefined for cash. */
  planKey?: Key;
  /**
   * Part of a payment that the customer hands over later, from 0 to 1. Undefined for cash, and for plans if unknown.
   */
  shareDueLater?: Big;
  /** The payment plan that puts the whole amount on the customer's account. */
  isOpenAccount?: boolean;
  /**
   * Only for cash. `rate`: what one unit is worth in the invoice's currency. `isNegotiated`: that isn't the day's rate.
   */
  cash?: { currencyKey: Key; rate: string; isNegotiated?: boolean };
  /** For cash in another currency than the invoice's: "1 EUR = 48 TL". */
  rateText?: string;
}

/** What is paid by one method. These fields are stored on the device. */
export interface PaidAmount {
  /** In the method's currency. */
  amount: string;
  /** The part of the invoice that this pays, in the invoice's currency. */
  worth: string;
  /** The app has filled in the whole invoice, by the invoice's own payment plan. */
  own?: true;
  /** The app has filled in what remains beside the amounts that the user has entered. */
  rest?: true;
}
/** By the method's id. Methods by which nothing is paid are missing. */
export type Payments = Readonly<Record<string, PaidAmount>>;

/** Returns how much of the invoice is paid, in its currency and not rounded. 0 without payments. */
const totalWorth = (payments: Payments): Big =>
  Object.values(payments).reduce<Big>((sum, { worth }) => sum.plus(worth), new Big(0));

interface InvoiceTotal {
  total: string;
  /** To which amounts are rounded. */
  decimals: number;
}
/**
 * Returns what is still to be paid, in the invoice's currency and rounded. Below 0 if the payments exceed the total.
 */
export const remainingAmount = (payments: Payments, { total, decimals }: InvoiceTotal): Big =>
  toBigOrZero(total).minus(totalWorth(payments)).round(decimals);

/**
 * Returns the sum of all payments in the invoice's currency, of each only the share that `shareOf` gives for its
 * method: from 0 (none of it) to 1 (all). Rounded.
 */
const sumOfShares = (
  methods: readonly PaymentMethod[],
  payments: Payments,
  { decimals }: InvoiceTotal,
  shareOf: (method: PaymentMethod) => Big | number,
): Big =>
  methods
    .reduce<Big>(
      (sum, method) => sum.plus(toBigOrZero(payments[method.id]?.worth).times(shareOf(method))),
      new Big(0),
    )
    .round(decimals);

/**
 * Returns how much of the payments the customer hands over later, in the invoice's currency. Plans of which that isn't
 * known count as 0: they are in `amountWithUnknownDueDates`.
 */
export const amountDueLater = (
  methods: readonly PaymentMethod[],
  payments: Payments,
  invoice: InvoiceTotal,
): Big => sumOfShares(methods, payments, invoice, ({ shareDueLater }) => shareDueLater ?? 0);

/**
 * Returns how much is paid by payment plans of which isn't known when it is due, in the invoice's currency. Cash never
 * counts.
 */
export const amountWithUnknownDueDates = (
  methods: readonly PaymentMethod[],
  payments: Payments,
  invoice: InvoiceTotal,
): Big =>
  sumOfShares(methods, payments, invoice, ({ planKey, shareDueLater }) =>
    planKey && !shareDueLater ? 1 : 0,
  );

/** Returns what one unit of the method's currency is worth in the invoice's currency. 1 for payment plans. */
const rateOf = ({ cash }: PaymentMethod): Big => (cash ? toBigOrZero(cash.rate) : new Big(1));

/**
 * Returns the payment by which this method pays all that the other methods leave. What the method pays already is part
 * of it. 0 if the others pay all, below 0 if they pay too much.
 */
export function paymentOfRemainder(
  method: PaymentMethod,
  payments: Payments,
  invoice: InvoiceTotal,
): PaidAmount {
  const paidBefore = payments[method.id]?.worth ?? 0;
  const remaining = remainingAmount(payments, invoice).plus(paidBefore);
  return {
    amount: divideOrZero(remaining, rateOf(method)).toFixed(invoice.decimals),
    // Not rounded: half a cent of an invoice in dollars is many kuruş in the main currency.
    worth: toBigOrZero(invoice.total).minus(totalWorth(payments)).plus(paidBefore).toFixed(),
  };
}

/**
 * Returns the payments with another amount for this method, in the method's currency. Without the method if the amount
 * is 0, negative or no number. Undefined if it is more than the other methods leave, and not lower than before; the
 * caller tells the user.
 */
export function withPayment(
  method: PaymentMethod,
  typedAmount: string,
  payments: Payments,
  invoice: InvoiceTotal,
): Payments | undefined {
  const amount = toBigOrZero(typedAmount);
  const { [method.id]: _, ...others } = payments;
  if (amount.lte(0)) return others;
  // In another currency the remainder can't always be paid to the last kuruş: this amount counts as all of it.
  const remainder = paymentOfRemainder(method, payments, invoice);
  if (amount.eq(remainder.amount)) return { ...others, [method.id]: remainder };
  const worth = amount.times(rateOf(method));
  const isLowered = amount.lt(payments[method.id]?.amount ?? 0);
  if (worth.gt(remainder.worth) && !isLowered) return undefined;
  return { ...others, [method.id]: { amount: amount.toFixed(), worth: worth.toFixed() } };
}

/** Returns only the payments that the user has entered, without amounts that the app has filled in. */
export const paymentsByUser = (payments: Payments): Payments =>
  Object.fromEntries(Object.entries(payments).filter(([, paid]) => !paid.own && !paid.rest));

/** Returns the same payments, with the amounts that the app has filled in as if the user had entered them. */
export const asEnteredByUser = (payments: Payments): Payments =>
  Object.fromEntries(Object.entries(payments).map(([id, { amount, worth }]) => [id, { amount, worth }]));

/**
 * Returns the payments with all that remains of the invoice added as a payment by this method, marked as filled in by
 * the app. Returns them unchanged if nothing remains, if they have an amount for the method already, or without a
 * method.
 */
export function withRemainderIn(
  payments: Payments,
  method: PaymentMethod | undefined,
  invoice: InvoiceTotal,
): Payments {
  const remainder = method && !payments[method.id] && paymentOfRemainder(method, payments, invoice);
  return remainder && toBigOrZero(remainder.amount).gt(0)
    ? { ...payments, [method.id]: { ...remainder, rest: true } }
    : payments;
}

/** Decides which users may see a record. */
export interface AuthorityCode {
  key: Key;
  kodu: string;
}

interface InvoiceCurrency {
  currency: Key;
  /** Whether that isn't the company's main currency. */
  isForeign: boolean;
  /** What one unit is worth in the main currency. */
  rate: unknown;
  /** Decimals of the booked amounts. */
  decimals: number;
}

/** A payment as the server wants it when the invoice is saved. */
export interface PaymentLine {
  /** Key of the payment plan; 0 for cash. */
  _key_scf_odeme_plani: Key;
  /** What is paid, in the method's currency. */
  tutar: number;
  /** Key of the currency. 0 for payment plans, unless the app has filled in the whole invoice. */
  _key_sis_doviz: Key;
  /** Key of the authority code. */
  _key_sis_seviyekodu?: Key;
  /** The authority code. */
  seviyekodu?: string;
  /** What is paid, in the main currency. */
  toplamtutar: string;
}

/**
 * Returns a line for each method by which something is paid. If `authorityOf` returns undefined, the line has no
 * authority code.
 */
export const createPaymentLines = (
  methods: readonly PaymentMethod[],
  payments: Payments,
  invoice: InvoiceCurrency,
  authorityOf: (method: PaymentMethod) => AuthorityCode | undefined,
): PaymentLine[] =>
  methods.flatMap(method => {
    const paid = payments[method.id];
    if (!paid) return [];
    const authority = authorityOf(method);
    // For an invoice in dollars, lira count as the dollars that they pay. Cash at a negotiated rate counts as what was agreed.
    const bookedAmount = invoice.isForeign || method.cash?.isNegotiated ? paid.worth : paid.amount;
    return [
      {
        _key_scf_odeme_plani: method.planKey ?? 0,
        tutar: Number(paid.amount),
        _key_sis_doviz: method.cash?.currencyKey ?? (paid.own ? invoice.currency : 0),
        ...(authority && { _key_sis_seviyekodu: authority.key, seviyekodu: authority.kodu }),
        toplamtutar: toBigOrZero(bookedAmount).times(toBigOrZero(invoice.rate)).toFixed(invoice.decimals),
      },
    ];
  });

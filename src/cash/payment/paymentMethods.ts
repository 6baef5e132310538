import type { Key } from '@/core/keys';
import { Big, divideOrZero, toBigOrZero } from '@/core/numbers';

/** One way to pay: a payment plan, or cash in one currency. */
export interface PaymentMethod {
  id: string;
  title: string;
  currencyName: string;
  planKey?: Key;
  /** The part of it that is owed: nobody hands it over now. Undefined where a plan's rows haven't been read. */
  shareDueLater?: Big;
  /** A plan by which all goes on the customer's account. */
  isOpenAccount?: boolean;
  /** For cash: its currency and the rate at which it counts. `agreed`: that isn't the day's. */
  cash?: { currencyKey: Key; rate: string; isNegotiated?: boolean };
  /** Of cash in another currency than the document's, in words: "1 EUR = 48 TL". */
  rateText?: string;
}

/** What was paid in a box: in the box's currency, and what it settles of the document. */
export interface PaidAmount {
  amount: string;
  worth: string;
  /** Filled in on opening, from the document's own plan. */
  own?: true;
  /** What is left of that beside what somebody has entered. */
  rest?: true;
}
export type Payments = Readonly<Record<string, PaidAmount>>;

const totalSettled = (payments: Payments): Big =>
  Object.values(payments).reduce<Big>((sum, one) => sum.plus(one.worth), new Big(0));

interface InvoiceTotal {
  total: string;
  decimals: number;
}
/** Less than half of the last decimal is nothing. */
export const remainingAmount = (payments: Payments, { total, decimals }: InvoiceTotal): Big =>
  toBigOrZero(total).minus(totalSettled(payments)).round(decimals);

/** What goes of it by parts of the boxes. */
const createPartialSum =
  (shareOf: (box: PaymentMethod) => Big | number) =>
  (boxes: readonly PaymentMethod[], payments: Payments, { decimals }: InvoiceTotal): Big =>
    boxes
      .reduce<Big>(
        (sum, box) => sum.plus(toBigOrZero(payments[box.id]?.worth).times(shareOf(box))),
        new Big(0),
      )
      .round(decimals);

/** What of it is still to come, as far as that is known. */
export const amountDueLater = createPartialSum(({ shareDueLater }) => shareDueLater ?? 0);
/** What of it goes by plans whose rows nobody has read. */
export const amountWithUnknownDueDates = createPartialSum(({ planKey, shareDueLater }) =>
  planKey && !shareDueLater ? 1 : 0,
);

const rateOf = ({ cash }: PaymentMethod): Big => (cash ? toBigOrZero(cash.rate) : new Big(1));

/** What a box would have to take to settle the rest, itself included. */
export function paymentOfRemainder(box: PaymentMethod, payments: Payments, of: InvoiceTotal): PaidAmount {
  const own = payments[box.id]?.worth ?? 0;
  const asked = remainingAmount(payments, of).plus(own);
  return {
    amount: divideOrZero(asked, rateOf(box)).toFixed(of.decimals),
    // Half a cent of a dollar invoice is many kuruş in the books.
    worth: toBigOrZero(of.total).minus(totalSettled(payments)).plus(own).toFixed(),
  };
}

/**
 * Another amount in a box; undefined when that is more than the document asks for. In another currency the rest can't
 * always be paid to the last kuruş: whoever pays as much as is asked for has paid it all.
 */
export function withPayment(
  box: PaymentMethod,
  typed: string,
  payments: Payments,
  of: InvoiceTotal,
): Payments | undefined {
  const entered = toBigOrZero(typed).lt(0) ? new Big(0) : toBigOrZero(typed);
  const whole = paymentOfRemainder(box, payments, of);
  const { [box.id]: _, ...others } = payments;
  if (entered.eq(0)) return others;
  if (entered.eq(whole.amount)) return { ...others, [box.id]: whole };
  const worth = entered.times(rateOf(box));
  if (worth.gt(whole.worth)) return undefined;
  return { ...others, [box.id]: { amount: entered.toFixed(), worth: worth.toFixed() } };
}

/** What somebody has entered himself. */
export const paymentsByUser = (payments: Payments): Payments =>
  Object.fromEntries(Object.entries(payments).filter(([, paid]) => !paid.own && !paid.rest));

/** An amount that only the app has filled in gives way: it is what the others leave. */
export function withRemainderIn(
  payments: Payments,
  filled: PaymentMethod | undefined,
  of: InvoiceTotal,
): Payments {
  const rest = filled && !payments[filled.id] && paymentOfRemainder(filled, payments, of);
  return rest && toBigOrZero(rest.amount).gt(0)
    ? { ...payments, [filled.id]: { ...rest, rest: true } }
    : payments;
}

export interface AuthorityCode {
  key: unknown;
  kodu: unknown;
}

interface InvoiceCurrency {
  currency: Key;
  /** The currency isn't the company's own. */
  isForeign: boolean;
  rate: unknown;
  decimals: number;
}

/** The payments as the document's save wants them. `authorityOf`: undefined leaves the line without one. */
export const createPaymentLines = (
  boxes: readonly PaymentMethod[],
  payments: Payments,
  document: InvoiceCurrency,
  authorityOf: (box: PaymentMethod) => AuthorityCode | undefined,
) =>
  boxes.flatMap(box => {
    const paid = payments[box.id];
    if (!paid) return [];
    const authority = authorityOf(box);
    // Lira that settle dollars are first worth so many dollars, and euros as many lira as was agreed.
    const counted = document.isForeign || box.cash?.isNegotiated ? paid.worth : paid.amount;
    return [
      {
        _key_scf_odeme_plani: box.planKey ?? 0,
        tutar: Number(paid.amount),
        _key_sis_doviz: box.cash?.currencyKey ?? (paid.own ? document.currency : 0),
        ...(authority && { _key_sis_seviyekodu: authority.key, seviyekodu: authority.kodu }),
        toplamtutar: toBigOrZero(counted).times(toBigOrZero(document.rate)).toFixed(document.decimals),
      },
    ];
  });

import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { type Key, keyText } from '@/core/keys';
import { Big, sumField, toBigOrZero } from '@/core/numbers';
import { isPaidLater } from '@/framework/payment/paymentPlans';
import { discountAmount, mainCurrencyKey } from '@/restaurant/shared/amounts';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';

/** P: cash, X: a payment plan, A: on account, İ: discount, O: on the room, B: tip. */
export type PaymentKind = 'P' | 'X' | 'A' | 'İ' | 'O' | 'B';

/** One way to pay a bill, and what goes this way so far, in its own currency. */
export interface PaymentMethod {
  id: string;
  _key: Key;
  aciklama: string;
  _key_sis_doviz: Key;
  kur: string;
  turu: PaymentKind;
  tutar: string;
  /** If it is a payment plan: how its first part is paid. */
  ilksatirodemetipi?: string;
}

/** A bill that is being paid. All in the main currency. */
export interface Bill {
  due: string;
  /** The same before money that came in advance: a customer's discount is reckoned from it. */
  ordered: string;
  /** It closes nothing: a party pays ahead, and orders later. */
  isAdvance: boolean;
  methods: readonly PaymentMethod[];
  paid: string;
  /** Below 0: so much more was paid in advance than has been ordered by now. */
  remaining: string;
  /** Cash on the table beyond what is due. */
  excessCash: string;
  /** What the guest gets back of it. */
  change: string;
  /** So much more is left as a tip than there is change. */
  missingForTip: string;
}

type Sums = Pick<Bill, 'due' | 'ordered' | 'isAdvance'>;

/** Grey for cash, salmon for plans, green for the room, and cyan for the rest: pale, for eyes in a dark bar. */
const colors: Record<PaymentKind, string> = {
  P: '#E9ECEF',
  X: '#FFDCCD',
  A: '#CDF3F3',
  İ: '#CDF3F3',
  O: '#DDF3C6',
  B: '#CDF3F3',
};
export const methodColor = (method: PaymentMethod): string => colors[method.turu];

export function createPaymentMethods(
  { parameters, settings, currencies, paymentPlans }: RestaurantData,
  { advance = false, mayRoom }: { advance?: boolean; mayRoom: boolean },
): PaymentMethod[] {
  const own = (turu: PaymentKind, aciklama: string, more: Partial<PaymentMethod> = {}): PaymentMethod => ({
    id: `${turu}${keyText(more._key ?? more._key_sis_doviz)}`,
    _key: 0,
    aciklama,
    _key_sis_doviz: mainCurrencyKey(),
    kur: '1',
    turu,
    tutar: '0',
    ...more,
  });
  const cash = isYes(settings.dovizlitahsilat)
    ? currencies.map(({ _key, adi, kur }) => own('P', `NAKİT - ${adi}`, { _key_sis_doviz: _key, kur }))
    : [own('P', `NAKİT - ${data.anadovizadi}`)];
  return [
    ...(parameters.takesCash ? cash : []),
    ...paymentPlans.map(plan =>
      own('X', plan.aciklama, {
        _key: plan._key,
        _key_sis_doviz: plan._key_sis_doviz,
        kur: String(plan.kur),
        ilksatirodemetipi: plan.ilksatirodemetipi,
      }),
    ),
    ...(!advance && isYes(settings.tahsilattaacikhesap) ? [own('A', 'AÇIK HESAP')] : []),
    ...(!advance && isYes(settings.tahsilattaindirim) ? [own('İ', 'İNDİRİM')] : []),
    ...(!advance && mayRoom ? [own('O', 'ODA KREDİ')] : []),
    ...(parameters.takesTips ? [own('B', 'BAHŞİŞ')] : []),
  ];
}

/** A payment device prints only what it has taken itself, less discounts. */
export const isMethodOffered = (method: PaymentMethod, prints: boolean): boolean =>
  !prints || method.turu === 'İ' || (method.turu === 'X' && isPaidLater(method) === false);

const withTwoDecimals = (value: unknown) => toBigOrZero(value).toFixed(2);

const amountPaidBy = (methods: readonly PaymentMethod[], turu: PaymentKind): Big =>
  sumField(
    methods.filter(method => method.turu === turu),
    'tutar',
  );

function withTotals(
  { due, ordered, isAdvance }: Sums,
  methods: readonly PaymentMethod[],
  excessCash = '0.00',
): Bill {
  const paid = methods
    .filter(method => method.turu !== 'B')
    .reduce<Big>(
      (sum, method) => sum.plus(toBigOrZero(method.tutar).times(toBigOrZero(method.kur))),
      new Big(0),
    )
    .round(2);
  const remaining = toBigOrZero(due).minus(paid).toFixed(2);
  const back = toBigOrZero(excessCash).minus(amountPaidBy(methods, 'B'));
  const change = back.gt(0) ? back.toFixed(2) : '0.00';
  // Without any change it was handed over by itself.
  const missingForTip = toBigOrZero(excessCash).gt(0) && back.lt(0) ? back.abs().toFixed(2) : '0.00';
  return {
    due,
    ordered,
    isAdvance,
    methods,
    paid: paid.toFixed(2),
    remaining,
    excessCash,
    change,
    missingForTip,
  };
}

/** What has really come in: a discount hasn't. */
export const receivedAmount = ({ methods, paid }: Bill): string =>
  toBigOrZero(paid).minus(amountPaidBy(methods, 'İ')).toFixed(2);

export const createBill = (
  due: unknown,
  methods: readonly PaymentMethod[],
  ordered = due,
  isAdvance = false,
): Bill => withTotals({ due: withTwoDecimals(due), ordered: withTwoDecimals(ordered), isAdvance }, methods);

export const withoutPayments = (bill: Bill): Bill =>
  withTotals(
    bill,
    bill.methods.map(method => ({ ...method, tutar: '0' })),
  );

/**
 * The same payments for another sum. `rate` is a customer's own discount, which follows the sum as long as nobody has
 * changed it. Too much cash is change.
 */
export function withNewTotal(bill: Bill, due: unknown, rate: unknown = 0, ordered = due): Bill {
  const sums = { due: withTwoDecimals(due), ordered: withTwoDecimals(ordered), isAdvance: bill.isAdvance };
  const methods = bill.methods.map(method =>
    method.turu === 'İ' &&
    toBigOrZero(method.tutar).gt(0) &&
    toBigOrZero(method.tutar).eq(discountAmount(bill.ordered, rate))
      ? { ...method, tutar: discountAmount(ordered, rate).toFixed() }
      : method,
  );
  const worth = (method: PaymentMethod) => toBigOrZero(method.tutar).times(toBigOrZero(method.kur));
  const [cash] = methods
    .filter(method => method.turu === 'P' && toBigOrZero(method.tutar).gt(0))
    .sort((a, b) => worth(b).cmp(worth(a)));
  if (!cash || bill.isAdvance) return withTotals(sums, methods);
  // What the guest has put down is his as a whole, and the change is worked out anew.
  const withCash = (more: Big) =>
    methods.map(method =>
      method === cash
        ? {
            ...method,
            tutar: toBigOrZero(cash.tutar)
              .plus(more.div(toBigOrZero(cash.kur)))
              .toFixed(),
          }
        : method,
    );
  const given = withTotals(sums, withCash(toBigOrZero(bill.excessCash)));
  const over = toBigOrZero(given.remaining).times(-1);
  if (over.lte(0) || over.gt(worth(cash).plus(toBigOrZero(bill.excessCash)))) return given;
  return withTotals(sums, withCash(toBigOrZero(bill.excessCash).minus(over)), over.toFixed(2));
}

/** Of all that was entered only what a payment device has taken, by the plans that it was entered for. */
export function withTerminalPayment(bill: Bill, taken: unknown): Bill {
  let rest = toBigOrZero(taken);
  const methods = bill.methods.map(method => {
    const entered =
      method.turu === 'X' ? toBigOrZero(method.tutar).times(toBigOrZero(method.kur)) : new Big(0);
    const own = entered.lt(rest) ? entered : rest;
    rest = rest.minus(own);
    return { ...method, tutar: own.gt(0) ? own.div(toBigOrZero(method.kur)).toFixed() : '0' };
  });
  return withTotals(bill, methods);
}

/** All that is left, in the currency of this way. */
export const remainingIn = (bill: Bill, method: PaymentMethod): string =>
  toBigOrZero(method.kur).eq(0)
    ? '0.00'
    : toBigOrZero(bill.remaining).div(toBigOrZero(method.kur)).toFixed(2);

/**
 * Only cash can be more than what is left, since change is given; a tip is no part of the bill, and money in advance is for what
 * comes later, too.
 */
export const maxAmount = (bill: Bill, method: PaymentMethod): string | undefined =>
  bill.isAdvance || method.turu === 'P' || method.turu === 'B' ? undefined : remainingIn(bill, method);

/** Money comes on top of what went this way before. */
export function withPayment(bill: Bill, id: string, typed: string): Bill {
  const method = bill.methods.find(one => one.id === id)!;
  const given = toBigOrZero(typed);
  const rest = remainingIn(bill, method);
  const isAll = given.eq(toBigOrZero(rest));
  const isEnough = isAll || (!bill.isAdvance && given.gt(toBigOrZero(rest)));
  const settles = method.turu !== 'B' && isEnough && toBigOrZero(bill.remaining).gt(0);
  // What settles the bill settles it to the kuruş, whatever the rate makes of it.
  const added = settles ? toBigOrZero(bill.remaining).div(toBigOrZero(method.kur)) : given.round(2);
  const over = isAll ? new Big(0) : given.times(toBigOrZero(method.kur)).minus(toBigOrZero(bill.remaining));
  const methods = bill.methods.map(one =>
    one.id === id ? { ...one, tutar: toBigOrZero(one.tutar).plus(added).toFixed() } : one,
  );
  return withTotals(bill, methods, settles && method.turu === 'P' ? over.toFixed(2) : bill.excessCash);
}

/** A customer's own discount holds for all that was ordered and replaces whatever was entered. */
export function withDiscount(bill: Bill, rate: unknown): Bill {
  const before = withoutPayments(bill);
  const method = before.methods.find(one => one.turu === 'İ');
  const whole = discountAmount(before.ordered, rate);
  // Who has paid nearly all in advance gets what is left.
  const value = whole.gt(toBigOrZero(before.remaining)) ? toBigOrZero(before.remaining) : whole;
  return method && value.gt(0) ? withPayment(before, method.id, value.toFixed(2)) : before;
}

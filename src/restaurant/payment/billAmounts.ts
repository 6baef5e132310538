import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { type Key, keyText } from '@/core/keys';
import { Big, sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { isPaidLater } from '@/framework/payment/paymentPlans';
import { discountAmount, formatWithCurrency, mainCurrencyKey } from '@/restaurant/shared/amounts';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';

/** P: cash, X: a payment plan, A: on account, İ: a discount, O: on the hotel room, B: a tip. */
export type PaymentKind = 'P' | 'X' | 'A' | 'İ' | 'O' | 'B';

/** A way to pay a bill, and what was entered for it (`tutar`), in its own currency. */
export interface PaymentMethod {
  /** Tells the method apart: kind, then the key of its plan or currency. */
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

/** A bill with the payments that were entered. Amounts are texts in the main currency. */
export interface Bill {
  /** What is to be paid, without what was paid in advance. */
  due: string;
  /** The same with what was paid in advance: an account's discount is computed from it. */
  ordered: string;
  /** The money is taken in advance, and may be more than is due. */
  isAdvance: boolean;
  methods: readonly PaymentMethod[];
  /** What was entered for all methods, discounts included, tips not. */
  paid: string;
  /** What is left to pay. Below 0: so much more was paid in advance than was ordered. */
  remaining: string;
  /** Cash that the guest has given beyond what was left to pay. */
  excessCash: string;
  /** What he gets back of it, after the tip. */
  change: string;
  /** How much the tip is more than `excessCash`. */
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
/** Returns the colour of a method's button. */
export const methodColor = (method: PaymentMethod): string => colors[method.turu];

/**
 * Returns the methods by which this company lets a bill be paid, without amounts, in the order of their buttons.
 * `mayRoom`: it can be charged to a hotel room. `advance`: the money is taken in advance, so there are no discounts,
 * accounts and rooms.
 */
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

/**
 * Returns whether a method can be used. `prints`: a terminal takes the money, which knows only card plans and
 * discounts.
 */
export const isMethodOffered = (method: PaymentMethod, prints: boolean): boolean =>
  !prints || method.turu === 'İ' || (method.turu === 'X' && isPaidLater(method) === false);

const withTwoDecimals = (value: unknown) => toBigOrZero(value).toFixed(2);

/** Returns what was entered for this kind of method, in the methods' own currencies. */
const amountPaidBy = (methods: readonly PaymentMethod[], turu: PaymentKind): Big =>
  sumField(
    methods.filter(method => method.turu === turu),
    'tutar',
  );

/** Returns a bill with these methods and what was entered for them, and computes all totals anew. */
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

/** Returns the money that was paid: all payments without discounts. */
export const receivedAmount = ({ methods, paid }: Bill): string =>
  toBigOrZero(paid).minus(amountPaidBy(methods, 'İ')).toFixed(2);

/** Returns a new bill. `ordered`: what was ordered, if some was paid in advance. */
export const createBill = (
  due: unknown,
  methods: readonly PaymentMethod[],
  ordered = due,
  isAdvance = false,
): Bill => withTotals({ due: withTwoDecimals(due), ordered: withTwoDecimals(ordered), isAdvance }, methods);

/** Returns the bill with all payments cleared. */
export const withoutPayments = (bill: Bill): Bill =>
  withTotals(
    bill,
    bill.methods.map(method => ({ ...method, tutar: '0' })),
  );

/**
 * Returns the bill with the same payments for another total (`due`). Cash that is too much now becomes change; other
 * payments that are too much make `remaining` negative. `rate`: the account's own discount in percent; it follows the
 * total if nobody has changed it. `ordered`: the total before advance payments.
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

/**
 * Returns the bill with only the money that the terminal has taken (`taken`, in the main currency), on the card plans
 * that it was entered for. All other payments are cleared, discounts too; the rest is left to pay.
 */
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

const OVERPAID = 'Ön ödeme %s fazla: masada iptal edip hesabı tahsil edin.';

/**
 * Returns why this bill can't be stored as it is, as a text to show: an amount is left, or too much was paid in
 * advance; for money in advance, that none was entered. Undefined if it can.
 */
export function paymentRefusal({ paid, remaining, due, ordered, isAdvance }: Bill): string | undefined {
  if (isAdvance) return toBigOrZero(paid).gt(0) ? undefined : 'Ödeme girilmedi.';
  const rest = toBigOrZero(remaining);
  if (rest.eq(0)) return undefined;
  if (rest.gt(0)) return `${formatWithCurrency(rest)} ${translate._('kaldı: ödeme türü seçin')}`;
  // A guest has paid more in advance than he has eaten for.
  return rest.abs().lte(toBigOrZero(ordered).minus(toBigOrZero(due)))
    ? translate._(OVERPAID, { r: [formatWithCurrency(rest.abs())] })
    : 'Hesap tutarı eksi. Masadaki ön ödeme, indirim ya da iade satırını iptal ediniz.';
}

/** Returns what is left to pay, in the method's currency: "12.50". "0.00" if that has no exchange rate. */
export const remainingIn = (bill: Bill, method: PaymentMethod): string =>
  toBigOrZero(method.kur).eq(0)
    ? '0.00'
    : toBigOrZero(bill.remaining).div(toBigOrZero(method.kur)).toFixed(2);

/**
 * Returns the largest amount that can be entered: what is left to pay. Undefined for cash, tips and money in advance,
 * which have no limit.
 */
export const maxAmount = (bill: Bill, method: PaymentMethod): string | undefined =>
  bill.isAdvance || method.turu === 'P' || method.turu === 'B' ? undefined : remainingIn(bill, method);

/**
 * Returns the bill with an amount added to what was entered for the method with this `id`. `typed`: in the method's
 * currency. If it is more than is left, cash becomes change, and all other methods get only what is left; money in
 * advance and tips have no limit.
 */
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

/**
 * Returns the bill with an account's own discount as its only payment: all others are cleared, also if `rate` is 0.
 * `rate`: in percent of what was ordered. The discount is never more than what is left to pay.
 */
export function withDiscount(bill: Bill, rate: unknown): Bill {
  const before = withoutPayments(bill);
  const method = before.methods.find(one => one.turu === 'İ');
  const whole = discountAmount(before.ordered, rate);
  const value = whole.gt(toBigOrZero(before.remaining)) ? toBigOrZero(before.remaining) : whole;
  return method && value.gt(0) ? withPayment(before, method.id, value.toFixed(2)) : before;
}

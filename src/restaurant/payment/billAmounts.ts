import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { type Key, keyText } from '@/core/keys';
import { Big, sumField, toBigOrZero } from '@/core/numbers';
import { isPaidLater } from '@/framework/payment/paymentPlans';
import { discountOf, mainCurrency } from '@/restaurant/shared/amounts';
import type { House } from '@/restaurant/shared/restaurantData';

/** P: cash, X: a payment plan, A: on account, İ: discount, O: on the room, B: tip. */
export type Kind = 'P' | 'X' | 'A' | 'İ' | 'O' | 'B';

/** One way to pay a bill, and what goes this way so far, in its own currency. */
export interface Way {
  id: string;
  _key: Key;
  aciklama: string;
  _key_sis_doviz: Key;
  kur: string;
  turu: Kind;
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
  ways: readonly Way[];
  paid: string;
  /** Below 0: so much more was paid in advance than has been ordered by now. */
  left: string;
  /** Cash on the table beyond what is due. */
  over: string;
  /** What the guest gets back of it. */
  change: string;
  /** So much more is left as a tip than there is change. */
  missing: string;
}

type Sums = Pick<Bill, 'due' | 'ordered' | 'isAdvance'>;

/** Grey for cash, salmon for plans, green for the room, and cyan for the rest: pale, for eyes in a dark bar. */
const colors: Record<Kind, string> = {
  P: '#E9ECEF',
  X: '#FFDCCD',
  A: '#CDF3F3',
  İ: '#CDF3F3',
  O: '#DDF3C6',
  B: '#CDF3F3',
};
export const colorOf = (way: Way): string => colors[way.turu];

export function waysOf(
  { par, settings, currencies, plans }: House,
  { advance = false, mayRoom }: { advance?: boolean; mayRoom: boolean },
): Way[] {
  const own = (turu: Kind, aciklama: string, more: Partial<Way> = {}): Way => ({
    id: `${turu}${keyText(more._key ?? more._key_sis_doviz)}`,
    _key: 0,
    aciklama,
    _key_sis_doviz: mainCurrency(),
    kur: '1',
    turu,
    tutar: '0',
    ...more,
  });
  const cash = isYes(settings.dovizlitahsilat)
    ? currencies.map(({ _key, adi, kur }) => own('P', `NAKİT - ${adi}`, { _key_sis_doviz: _key, kur }))
    : [own('P', `NAKİT - ${data.anadovizadi}`)];
  return [
    ...(par.cash ? cash : []),
    ...plans.map(plan =>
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
    ...(par.tips ? [own('B', 'BAHŞİŞ')] : []),
  ];
}

/** A payment device prints only what it has taken itself, less discounts. */
export const isOffered = (way: Way, prints: boolean): boolean =>
  !prints || way.turu === 'İ' || (way.turu === 'X' && isPaidLater(way) === false);

const two = (value: unknown) => toBigOrZero(value).toFixed(2);

const ofKind = (ways: readonly Way[], turu: Kind): Big =>
  sumField(
    ways.filter(way => way.turu === turu),
    'tutar',
  );

function counted({ due, ordered, isAdvance }: Sums, ways: readonly Way[], over = '0.00'): Bill {
  const paid = ways
    .filter(way => way.turu !== 'B')
    .reduce<Big>((sum, way) => sum.plus(toBigOrZero(way.tutar).times(toBigOrZero(way.kur))), new Big(0))
    .round(2);
  const left = toBigOrZero(due).minus(paid).toFixed(2);
  const back = toBigOrZero(over).minus(ofKind(ways, 'B'));
  const change = back.gt(0) ? back.toFixed(2) : '0.00';
  // Without any change it was handed over by itself.
  const missing = toBigOrZero(over).gt(0) && back.lt(0) ? back.abs().toFixed(2) : '0.00';
  return { due, ordered, isAdvance, ways, paid: paid.toFixed(2), left, over, change, missing };
}

/** What has really come in: a discount hasn't. */
export const received = ({ ways, paid }: Bill): string =>
  toBigOrZero(paid).minus(ofKind(ways, 'İ')).toFixed(2);

export const openBill = (due: unknown, ways: readonly Way[], ordered = due, isAdvance = false): Bill =>
  counted({ due: two(due), ordered: two(ordered), isAdvance }, ways);

export const emptied = (bill: Bill): Bill =>
  counted(
    bill,
    bill.ways.map(way => ({ ...way, tutar: '0' })),
  );

/**
 * The same payments for another sum. `rate` is a customer's own discount, which follows the sum as long as nobody has
 * changed it. Too much cash is change.
 */
export function withDue(bill: Bill, due: unknown, rate: unknown = 0, ordered = due): Bill {
  const sums = { due: two(due), ordered: two(ordered), isAdvance: bill.isAdvance };
  const ways = bill.ways.map(way =>
    way.turu === 'İ' &&
    toBigOrZero(way.tutar).gt(0) &&
    toBigOrZero(way.tutar).eq(discountOf(bill.ordered, rate))
      ? { ...way, tutar: discountOf(ordered, rate).toFixed() }
      : way,
  );
  const worth = (way: Way) => toBigOrZero(way.tutar).times(toBigOrZero(way.kur));
  const [cash] = ways
    .filter(way => way.turu === 'P' && toBigOrZero(way.tutar).gt(0))
    .sort((a, b) => worth(b).cmp(worth(a)));
  if (!cash || bill.isAdvance) return counted(sums, ways);
  // What the guest has put down is his as a whole, and the change is worked out anew.
  const withCash = (more: Big) =>
    ways.map(way =>
      way === cash
        ? {
            ...way,
            tutar: toBigOrZero(cash.tutar)
              .plus(more.div(toBigOrZero(cash.kur)))
              .toFixed(),
          }
        : way,
    );
  const given = counted(sums, withCash(toBigOrZero(bill.over)));
  const over = toBigOrZero(given.left).times(-1);
  if (over.lte(0) || over.gt(worth(cash).plus(toBigOrZero(bill.over)))) return given;
  return counted(sums, withCash(toBigOrZero(bill.over).minus(over)), over.toFixed(2));
}

/** Of all that was entered only what a payment device has taken, by the plans that it was entered for. */
export function charged(bill: Bill, taken: unknown): Bill {
  let rest = toBigOrZero(taken);
  const ways = bill.ways.map(way => {
    const entered = way.turu === 'X' ? toBigOrZero(way.tutar).times(toBigOrZero(way.kur)) : new Big(0);
    const own = entered.lt(rest) ? entered : rest;
    rest = rest.minus(own);
    return { ...way, tutar: own.gt(0) ? own.div(toBigOrZero(way.kur)).toFixed() : '0' };
  });
  return counted(bill, ways);
}

/** All that is left, in the currency of this way. */
export const restIn = (bill: Bill, way: Way): string =>
  toBigOrZero(way.kur).eq(0) ? '0.00' : toBigOrZero(bill.left).div(toBigOrZero(way.kur)).toFixed(2);

/**
 * Only cash can be more than what is left, since change is given; a tip is no part of the bill, and money in advance is for what
 * comes later, too.
 */
export const limitOf = (bill: Bill, way: Way): string | undefined =>
  bill.isAdvance || way.turu === 'P' || way.turu === 'B' ? undefined : restIn(bill, way);

/** Money comes on top of what went this way before. */
export function pay(bill: Bill, id: string, typed: string): Bill {
  const way = bill.ways.find(one => one.id === id)!;
  const given = toBigOrZero(typed);
  const rest = restIn(bill, way);
  const isAll = given.eq(toBigOrZero(rest));
  const isEnough = isAll || (!bill.isAdvance && given.gt(toBigOrZero(rest)));
  const settles = way.turu !== 'B' && isEnough && toBigOrZero(bill.left).gt(0);
  // What settles the bill settles it to the kuruş, whatever the rate makes of it.
  const added = settles ? toBigOrZero(bill.left).div(toBigOrZero(way.kur)) : given.round(2);
  const over = isAll ? new Big(0) : given.times(toBigOrZero(way.kur)).minus(toBigOrZero(bill.left));
  const ways = bill.ways.map(one =>
    one.id === id ? { ...one, tutar: toBigOrZero(one.tutar).plus(added).toFixed() } : one,
  );
  return counted(bill, ways, settles && way.turu === 'P' ? over.toFixed(2) : bill.over);
}

/** A customer's own discount holds for all that was ordered and replaces whatever was entered. */
export function withDiscount(bill: Bill, rate: unknown): Bill {
  const before = emptied(bill);
  const way = before.ways.find(one => one.turu === 'İ');
  const whole = discountOf(before.ordered, rate);
  // Who has paid nearly all in advance gets what is left.
  const value = whole.gt(toBigOrZero(before.left)) ? toBigOrZero(before.left) : whole;
  return way && value.gt(0) ? pay(before, way.id, value.toFixed(2)) : before;
}

import { hasKey, keyOf, sameKey } from '@/core/keys';
import { amount, Big, toBig } from '@/core/numbers';
import type { Io } from '@/framework/io';
import type { Form, Maybe, Patch, Rule, Tie, Values } from './types';

/**
 * Amounts in two currencies. Whichever was given last stays, and the other follows from it as soon as there is a rate;
 * it makes no difference whether the rate came late, was typed, or changed with the day.
 */

/** Rounded once, to kuruş: what is shown, checked and sent is the same. Amounts travel with three places. */
export const inMain = (own: Big, rate: unknown): string =>
  own.times(amount(rate)).round(2, Big.roundHalfUp).toFixed(3);
const fromMain = (main: Big, rate: unknown): string => main.div(amount(rate)).toFixed(3);

/** An amount, and what it is in the main currency. Nothing is computed without a rate. */
export const atRate = (own: string, main: string, rate = 'dovizkuru'): Tie => ({
  of: [own, main],
  by: [rate],
  follow({ v }, [last = own]) {
    const other = last === own ? main : own;
    const given = toBig(v[last]);
    if (!given || !amount(v[rate]).gt(0)) return { [other]: null };
    return { [other]: last === own ? inMain(given, v[rate]) : fromMain(given, v[rate]) };
  },
});

const ZERO = '0.00';
const OTHER: Record<string, string> = { borc: 'alacak', alacak: 'borc' };

/** Debit or credit of a voucher's line, each in its own currency and in the main one. The other side is empty. */
export const twoSides: Tie = {
  of: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  by: ['dovizkuru'],
  follow({ v }, [last = amount(v.alacak).gt(0) ? 'alacak' : 'borc']) {
    const name = last.replace('yerel', '');
    const main = `yerel${name}`;
    const given = toBig(v[last]);
    if (given?.eq(0)) return undefined;
    const none = { [OTHER[name]!]: ZERO, [`yerel${OTHER[name]}`]: ZERO };
    if (!given) return { [name]: ZERO, [main]: ZERO, ...none };
    if (!amount(v.dovizkuru).gt(0)) return { [last === name ? main : name]: null, ...none };
    return last === name
      ? { [main]: inMain(given, v.dovizkuru), ...none }
      : { [name]: fromMain(given, v.dovizkuru), ...none };
  },
};

/** Both sides of a line in the main currency. */
export const localSides = (line: Values, rate: unknown): Values => ({
  yerelborc: inMain(amount(line.borc), rate),
  yerelalacak: inMain(amount(line.alacak), rate),
});

/** The day whose rates count: that of the voucher, also for its lines. */
export const voucherDay = (f: Form): string => (f.up ?? f).v.tarih || f.my.today;

const isHome = (f: Form, currency: unknown): boolean => sameKey(keyOf(currency), f.my.currency);

/** In the main currency a rate is 1 and can't be typed. */
export const isMain = (f: Form, currency = '_key_sis_doviz'): boolean =>
  hasKey(keyOf(f.v[currency])) && isHome(f, f.v[currency]);

/** The rate can't be typed: the line is in the main currency, or the rate that was fetched begins with 1. */
export const atPar = (f: Form, currency = '_key_sis_doviz', rate = 'dovizkuru'): boolean =>
  isMain(f, currency) || Math.trunc(Number(f.v[`$${rate}`])) === 1;

interface RateOptions {
  /** The day whose rate it is; one that has still to be asked for is waited for. */
  day?: (f: Form, io: Io) => unknown;
  /** Company parameter that chooses among a day's rates. */
  parameter?: string;
  /** 'load': a rate that isn't stored with the record is looked up as soon as it opens. */
  by?: Rule['by'];
}

/** What a currency is worth on a day; the main one is worth 1 without asking. */
export const dayRate = async (
  f: Form,
  io: Io,
  currency: unknown,
  day: unknown,
  parameter = 'sis.doviz.genel',
) => (isHome(f, currency) ? '1' : io.rate(currency, day, parameter));

const UNKNOWN = 'Bu dövizin kuru bulunamadı. Kuru kendiniz yazın.';

/**
 * The rate of a currency. The one before belongs to another currency or day: it is gone at once, and a save waits for the
 * new one, or for one that the user types. `stays`: until then the stored rate counts.
 */
function fetched(
  f: Form,
  io: Io,
  [currency, rate]: [unknown, string],
  day: unknown,
  parameter: string,
  stays: boolean,
): Maybe<Patch> {
  const to = (now: string | null): Patch => ({ set: { [rate]: now, [`$${rate}`]: now }, whole: true });
  if (!hasKey(keyOf(currency))) return undefined;
  if (isHome(f, currency)) return to('1');
  const later = (async () => {
    const on = await day;
    const now = on ? await io.rate(currency, on, parameter) : undefined;
    if (!now && !stays) io.say(UNKNOWN);
    return now || !stays ? to(now ?? null) : undefined;
  })();
  return stays ? { later } : { ...to(null), later };
}

/** A currency that is chosen, or that another rule sets, brings its rate. A stored rate stays. */
export const rateOf = (
  currency: string,
  rate: string,
  { day = voucherDay, parameter = 'sis.doviz.genel', by = 'form' }: RateOptions = {},
): Rule => ({
  on: currency,
  by,
  run: (f, io, { value, by: cause }) =>
    fetched(f, io, [value, rate], day(f, io), parameter, cause === 'load'),
});

/** The same for a voucher that has one currency itself: another day brings another rate too, and so does a copy. */
export const headRate = (currency: string, rate: string, parameter = 'sis.doviz.genel'): Rule => ({
  on: [currency, 'tarih'],
  by: 'load',
  run(f, io, { field, by }) {
    if (by === 'load' ? !f.copy || field === 'tarih' : by === 'form' && field === 'tarih') return undefined;
    return fetched(f, io, [f.v[currency], rate], voucherDay(f), parameter, by === 'load');
  },
});

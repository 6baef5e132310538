import { hasKey, keyOf, sameKey } from '@/core/keys';
import { amount, Big, toBig } from '@/core/numbers';
import type { Io } from '@/framework/io';
import { follow, remembered, rememberedIn } from './origins';
import { isSame } from './template';
import type { Form, Maybe, Patch, Rule, Tie, Values } from './types';
import { unless } from './unless';

/**
 * Amounts in two currencies. Whichever was given last stays, and the other follows from it as soon as there is a rate;
 * it makes no difference whether the rate came late, was typed, or changed with the day.
 */

/** Rounded once, to kuruş: what is shown, checked and sent is the same. Amounts travel with three places. */
export const money = (value: Big): string => value.round(2, Big.roundHalfUp).toFixed(3);
export const inMain = (own: Big, rate: unknown): string => money(own.times(amount(rate)));
const fromMain = (main: Big, rate: unknown): string => main.div(amount(rate)).toFixed(3);

/** A currency and its rate are one. */
export const SLIP_RATE = '_key_sis_doviz dovizkuru';
export const REPORTING_RATE = '_key_sis_doviz_raporlama raporlamadovizkuru';

/** An amount, and what it is in the main currency. Nothing is computed without a rate. `stands`: see `Tie`. */
export const atRate = (own: string, main: string, rate = 'dovizkuru', stands = own): Tie => ({
  of: [own, main],
  by: [rate],
  stands: [stands],
  faces: { [main]: own },
  follow({ v }, [last = stands]) {
    const other = last === own ? main : own;
    const given = toBig(v[last]);
    if (!given || !amount(v[rate]).gt(0)) return { [other]: null };
    return { [other]: last === own ? inMain(given, v[rate]) : fromMain(given, v[rate]) };
  },
});

const ZERO = '0.00';
const OTHER: Record<string, string> = { borc: 'alacak', alacak: 'borc' };

/** Debit or credit of a voucher's line, each in its own currency and in the main one. A line has only one of the two. */
export const twoSides: Tie = {
  of: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  by: ['dovizkuru'],
  stands: ['borc', 'alacak'],
  faces: { yerelborc: 'borc', yerelalacak: 'alacak' },
  follow({ v }, given) {
    const own = (name: string) => name.replace('yerel', '');
    const has = (name: string) => !amount(v[name]).eq(0) || !amount(v[`yerel${name}`]).eq(0);
    // A 0 beside an amount on the other side says nothing.
    const last = given.find(name => !toBig(v[name])?.eq(0) || !has(OTHER[own(name)]!));
    if (!last) return undefined;
    const name = own(last);
    const main = `yerel${name}`;
    const value = toBig(v[last]);
    const none = { [OTHER[name]!]: ZERO, [`yerel${OTHER[name]}`]: ZERO };
    if (!value) return { [name]: ZERO, [main]: ZERO, ...none };
    if (!amount(v.dovizkuru).gt(0)) return { [last === name ? main : name]: null, ...none };
    return last === name
      ? { [main]: inMain(value, v.dovizkuru), ...none }
      : { [name]: fromMain(value, v.dovizkuru), ...none };
  },
};

const ACCOUNT = '_key_sis_doviz_cari';
/** What the account's currency is worth. It is asked for and never sent. */
const ACCOUNT_RATE = '$carikuru';

/** The account behind a slip is kept in the slip's own currency, or none is chosen yet. */
export const sharesCurrency = ({ v }: Form): boolean => {
  const account = keyOf(v[ACCOUNT]);
  return !hasKey(account) || sameKey(account, keyOf(v._key_sis_doviz));
};

/** The account has an amount of its own. Where nobody knows what its currency is worth, that has to be typed. */
export const isConverted = (f: Form): boolean => f.mode !== 'View' && !sharesCurrency(f);

/**
 * The amount that is paid, and the same in the currency of the account: equal if they share one, else converted at
 * both rates. Then the account's amount can also be corrected by itself, until an account in another currency is
 * chosen. `main`: the field that has the amount in the main currency already, to the kuruş.
 */
export const forAccount = (own: string, theirs: string, rate = 'dovizkuru', main?: string): Tie => ({
  of: [own, theirs, '_key_sis_doviz', ACCOUNT],
  by: [rate, ACCOUNT_RATE],
  stands: [own],
  follow(f, given) {
    const { v } = f;
    const stands = (name: string) => given.includes(name) && !amount(v[name]).eq(0);
    const isTheirs = stands(theirs) && (given[0] === theirs || !stands(own));
    const [from, to] = isTheirs ? [theirs, own] : [own, theirs];
    const value = toBig(v[from]);
    if (sharesCurrency(f)) return { [to]: v[from] };
    if (isTheirs && stands(own)) return undefined;
    const [at, by] = isTheirs ? [ACCOUNT_RATE, rate] : [rate, ACCOUNT_RATE];
    if (!value || ![at, by].every(name => amount(v[name]).gt(0))) return { [to]: null };
    const worth = (!isTheirs && main && toBig(v[main])) || value.times(amount(v[at]));
    return { [to]: money(worth.div(amount(v[by]))) };
  },
});

/** Debit and credit in the main currency, for lines that don't show them. */
export const localSides: Tie = {
  of: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  by: ['dovizkuru'],
  follow: ({ v }) => ({
    yerelborc: inMain(amount(v.borc), v.dovizkuru),
    yerelalacak: inMain(amount(v.alacak), v.dovizkuru),
  }),
};

/**
 * Computes a line with other rates, or for an account in another currency, as the line's own form would: the amount
 * that was set last stays.
 */
export function atRates(f: Form, line: Values, rates: Values, ties: readonly Tie[]): Values {
  const v = { ...line, ...rates };
  const form: Form = Object.assign(Object.create(f), { v, up: f, record: line });
  const names = Object.keys(rates);
  const origins = rememberedIn(line);
  for (const name of names) origins.set(name, { by: 'rule', at: 1 });
  const moved = follow(form, names, { ties, origins });
  const changes = Object.fromEntries([...names, ...moved].map(name => [name, v[name]]));
  const isNews = Object.keys(changes).some(name => !isSame(changes[name], line[name]));
  return isNews ? { ...changes, ...remembered(origins, ties) } : changes;
}

/** The day whose rates count: that of the voucher, also for its lines. */
const voucherDay = (f: Form): string => (f.up ?? f).v.tarih || f.my.today;

const isHome = (f: Form, currency: unknown): boolean => sameKey(keyOf(currency), f.my.currency);

/** In the main currency a rate is 1 and can't be typed. */
export const isMain = (f: Form, currency = '_key_sis_doviz'): boolean =>
  hasKey(keyOf(f.v[currency])) && isHome(f, f.v[currency]);

/** The rate can't be typed: the line is in the main currency, or the rate that was fetched begins with 1. */
export const atPar = (f: Form, currency = '_key_sis_doviz', rate = 'dovizkuru'): boolean =>
  isMain(f, currency) || Math.trunc(Number(f.v[`$${rate}`])) === 1;

interface RateOptions {
  /** The day whose rate counts. It can be a promise. */
  day?: (f: Form, io: Io) => unknown;
  /** Company parameter that chooses among a day's rates. */
  parameter?: string;
  /** 'load': a rate that isn't stored with the record is looked up as soon as it opens. */
  by?: Rule['by'];
  /** The form has the day as a field of its own: when it changes, the rate is fetched again. */
  dated?: true;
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
const ACCOUNT_UNKNOWN = 'Cari dövizinin kuru bulunamadı. Cari tutarını kendiniz yazın.';

/**
 * Fetches the rate of a currency. The old rate belongs to another currency or day, so it is removed at once, and a
 * save waits for the new one or for one that the user types. `stays`: the stored rate counts until the new one is
 * there. `anew`: the currency has changed, so even a rate that the user has typed is replaced.
 */
function fetched(
  f: Form,
  io: Io,
  [currency, rate]: [unknown, string],
  day: unknown,
  parameter: string,
  stays: boolean,
  anew?: true,
): Maybe<Patch> {
  const to = (now: string | null): Patch => ({ set: { [rate]: now, [`$${rate}`]: now }, whole: true });
  if (!hasKey(keyOf(currency))) return undefined;
  if (isHome(f, currency)) return { ...to('1'), anew };
  const later = (async () => {
    const on = await day;
    const now = on ? await io.rate(currency, on, parameter) : undefined;
    // Nothing is reckoned with the rate for reports: without one there is nothing to do.
    if (!now && !stays && !f.v[rate] && rate !== 'raporlamadovizkuru')
      io.say(rate === ACCOUNT_RATE ? ACCOUNT_UNKNOWN : UNKNOWN);
    return now || !stays ? to(now ?? null) : undefined;
  })();
  return stays ? { later } : { ...to(null), anew, later };
}

/**
 * Fetches the rate when a currency is chosen, or set by another rule, and once more when it is missing at a save. A stored rate
 * stays.
 */
export const rateOf = (
  currency: string,
  rate: string,
  { day = voucherDay, parameter = 'sis.doviz.genel', by = 'form', dated }: RateOptions = {},
): Rule => ({
  on: [currency, 'missing', ...(dated ? ['tarih'] : [])],
  by,
  run: (f, io, { field, by: cause }) =>
    // A new record is of today, until the hotel's day comes.
    (field === 'tarih' && cause !== 'user' && (cause === 'load' || f.v.tarih === f.my.day)) ||
    (field === 'missing' && amount(f.v[rate]).gt(0))
      ? undefined
      : fetched(
          f,
          io,
          [f.v[currency], rate],
          day(f, io),
          parameter,
          cause === 'load',
          field === currency || undefined,
        ),
});

/** The same for a voucher that has one currency itself: another day brings another rate, and so does a copy. */
export const headRate = (currency: string, rate: string, parameter?: string): Rule =>
  unless(rateOf(currency, rate, { parameter, by: 'load', dated: true }), (f, by) => by === 'load' && !f.copy);

/** The rate of the account's currency isn't stored: it is looked up as soon as a record opens to be changed. */
export const accountRate = (options?: RateOptions): Rule =>
  unless(rateOf(ACCOUNT, ACCOUNT_RATE, { ...options, by: 'load' }), f => f.mode === 'View');

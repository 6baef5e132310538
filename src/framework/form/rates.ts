import { hasKey, keyOf, sameKey } from '@/core/keys';
import { Big, formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import {
  computeLinkedFields,
  type Origins,
  originsForNextOpening,
  originsInLine,
  typedByUser,
} from './origins';
import { skipRuleIf } from './skipRuleIf';
import { isSameFieldValue } from './template';
import type { FieldRule, Form, FormPatch, LinkedFields, Maybe, Values } from './types';

/**
 * Amounts in two currencies. What was given stays, and the other follows from it as soon as there is a rate; it makes no
 * difference whether the rate came late, was typed, or changed with the day. Where somebody types both, `yielding` says
 * what gives way.
 */

/** Rounded once, to kuruş: what is shown, checked and sent is the same. Amounts travel with three places. */
export const money = (value: Big): string => value.round(2, Big.roundHalfUp).toFixed(3);
export const inMain = (own: Big, rate: unknown): string => money(own.times(toBigOrZero(rate)));
const fromMain = (main: Big, rate: unknown): string => main.div(toBigOrZero(rate)).toFixed(3);

/** A currency and its rate are one. */
export const SLIP_RATE = '_key_sis_doviz dovizkuru';
export const REPORTING_RATE = '_key_sis_doviz_raporlama raporlamadovizkuru';

/** An amount in some currency, its rate, and what that is in the main one, here called lira. */
type Deal = readonly [own: string, rate: string, lira: string, currency?: string];

/**
 * Which of the three follows from the others. Foreign money was counted, or stands on a receipt: an amount of it that somebody
 * has given never changes by itself. Lira that are typed, too, set its rate; they follow from a rate that was typed since, or
 * accepted for another day.
 */
export function yielding(
  { values, record }: Form,
  [own, rate, lira, currency = '_key_sis_doviz']: Deal,
  given: readonly string[],
  origins: Origins,
): string {
  const has = (name: string) => !toBigOrZero(values[name]).eq(0);
  const isEmptied = given.find(name => name === own || name === lira) === own;
  if (!given.includes(own) || !(has(own) || isEmptied)) return own;
  const [last] = typedByUser(origins, [rate, ...given.filter(name => name === lira)].filter(has));
  if (last !== lira || !has(own)) return lira;
  // A stored amount of the currency that was there before isn't one of the new currency.
  const isOther = !origins.has(own) && !sameKey(keyOf(record[currency]), keyOf(values[currency]));
  return isOther ? own : rate;
}

/** The rate that makes two amounts worth the same. All its places count: rounded it would be lira apart for large amounts. */
export const rateBetween = (lira: Big, own: Big): string => lira.div(own).round(10).toFixed();

/** No rate can give way to these amounts: the company's people can't type it, or one comes in and the other goes out. */
const isFixed = (form: Form, [own, rate, lira]: Deal): boolean =>
  atPar(form, '_key_sis_doviz', rate) ||
  !toBigOrZero(form.values[own]).times(toBigOrZero(form.values[lira])).gt(0);

const ZERO = '0.00';

function settled(form: Form, deal: Deal, given: readonly string[], origins: Origins): Values {
  const { values } = form;
  const [own, rate, lira] = deal;
  // In the main currency both are the same money.
  const leads = given.find(name => name === own || name === lira);
  const free = isMain(form) ? (leads === lira ? own : lira) : yielding(form, deal, given, origins);
  if (free === rate)
    return isFixed(form, deal)
      ? {}
      : { [rate]: rateBetween(toBigOrZero(values[lira]), toBigOrZero(values[own])) };
  const value = toBig(values[free === own ? lira : own]);
  if (!value) return { [own]: ZERO, [lira]: ZERO };
  // A rate that came from two amounts goes with them.
  const now = (origins.get(rate)?.by === 'tie' && values[`$${rate}`]) || values[rate];
  if (!toBigOrZero(now).gt(0)) return { [free]: null };
  return { [rate]: now, [free]: free === own ? fromMain(value, now) : inMain(value, now) };
}

/** Two typed amounts at a fixed rate: nothing changes, and whoever saves reads what doesn't fit. */
function misfit(form: Form, deal: Deal): string | undefined {
  const [own, rate, lira] = deal;
  const [value, worth] = [toBigOrZero(form.values[own]), toBigOrZero(form.values[lira])];
  if (!form.lastSetByUser(own, lira) || value.eq(0) || worth.eq(0) || isMain(form) || !isFixed(form, deal))
    return undefined;
  const right = inMain(value, form.values[rate]);
  return worth.minus(right).abs().gt('0.01')
    ? translate._('Kur sabit olduğu için %s olmalı.', { r: [formatNumber(right, 2)] })
    : undefined;
}

/**
 * An amount, and what it is in the main currency, at a rate that is the day's, whatever anybody pays: what was given last stays.
 * Nothing is computed without a rate. `base`: see `Tie`.
 */
export const atRate = (own: string, main: string, rate = 'dovizkuru', base = own) => ({
  fields: [own, main],
  dependsOn: [rate],
  defaultSources: [base],
  aliases: { [main]: own },
  compute({ values }: Form, [last = base]: readonly string[]): Values {
    const other = last === own ? main : own;
    const given = toBig(values[last]);
    if (!given || !toBigOrZero(values[rate]).gt(0)) return { [other]: null };
    return { [other]: last === own ? inMain(given, values[rate]) : fromMain(given, values[rate]) };
  },
});

const OTHER: Record<string, string> = { borc: 'alacak', alacak: 'borc' };

/** Debit or credit of a voucher's line, each in its own currency and in the main one. A line has only one of the two. */
export const twoSides: LinkedFields = {
  fields: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  dependsOn: ['dovizkuru'],
  defaultSources: ['borc', 'alacak'],
  aliases: { yerelborc: 'borc', yerelalacak: 'alacak' },
  compute(form, given, origins) {
    const { values } = form;
    const own = (name: string) => name.replace('yerel', '');
    const has = (name: string) =>
      !toBigOrZero(values[name]).eq(0) || !toBigOrZero(values[`yerel${name}`]).eq(0);
    // A 0 beside an amount on the other side says nothing.
    const last = given.find(name => !toBig(values[name])?.eq(0) || !has(OTHER[own(name)]!));
    if (!last) return undefined;
    const name = own(last);
    const none = { [OTHER[name]!]: ZERO, [`yerel${OTHER[name]}`]: ZERO };
    return { ...settled(form, [name, 'dovizkuru', `yerel${name}`], given, origins), ...none };
  },
  describeMismatch: (form, name) =>
    name.startsWith('yerel') ? misfit(form, [name.replace('yerel', ''), 'dovizkuru', name]) : undefined,
};

const ACCOUNT = '_key_sis_doviz_cari';
/** What the account's currency is worth. It is asked for and never sent. */
const ACCOUNT_RATE = '$carikuru';

/** The account behind a slip is kept in the slip's own currency, or none is chosen yet. */
export const sharesCurrency = ({ values }: Form): boolean => {
  const account = keyOf(values[ACCOUNT]);
  return !hasKey(account) || sameKey(account, keyOf(values._key_sis_doviz));
};

/** The account has an amount of its own. Where nobody knows what its currency is worth, that has to be typed. */
export const isConverted = (form: Form): boolean => form.mode !== 'View' && !sharesCurrency(form);

/**
 * The amount that is paid, and the same in the currency of the account: equal if they share one, else converted at
 * both rates. Then the account's amount can also be corrected by itself, until an account in another currency is
 * chosen. `main`: the field that has the amount in the main currency already, to the kuruş.
 */
export const forAccount = (own: string, theirs: string, rate = 'dovizkuru', main?: string): LinkedFields => ({
  fields: [own, theirs, '_key_sis_doviz', ACCOUNT],
  dependsOn: [rate, ACCOUNT_RATE],
  defaultSources: [own],
  compute(form, given) {
    const { values } = form;
    const isTyped = (name: string) => given.includes(name) && !toBigOrZero(values[name]).eq(0);
    const isTheirs = isTyped(theirs) && (given[0] === theirs || !isTyped(own));
    const [from, to] = isTheirs ? [theirs, own] : [own, theirs];
    const value = toBig(values[from]);
    if (sharesCurrency(form)) return { [to]: values[from] };
    // Both were typed since their currencies were chosen.
    if (isTyped(own) && isTyped(theirs) && given.find(name => name !== own) === theirs) return undefined;
    const [at, by] = isTheirs ? [ACCOUNT_RATE, rate] : [rate, ACCOUNT_RATE];
    if (!value || ![at, by].every(name => toBigOrZero(values[name]).gt(0))) return { [to]: null };
    const worth = (!isTheirs && main && toBig(values[main])) || value.times(toBigOrZero(values[at]));
    return { [to]: money(worth.div(toBigOrZero(values[by]))) };
  },
});

/** Debit and credit in the main currency, for lines that don't show them. */
export const localSides: LinkedFields = {
  fields: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  dependsOn: ['dovizkuru'],
  compute: ({ values }) => ({
    yerelborc: inMain(toBigOrZero(values.borc), values.dovizkuru),
    yerelalacak: inMain(toBigOrZero(values.alacak), values.dovizkuru),
  }),
};

/**
 * Computes a line with other rates, or for an account in another currency, as the line's own form would after somebody had
 * typed them.
 */
export function atRates(
  parentForm: Form,
  line: Values,
  rates: Values,
  linkedFields: readonly LinkedFields[],
): Values {
  const values = { ...line, ...rates };
  const form: Form = Object.assign(Object.create(parentForm) as Form, { values, parentForm, record: line });
  const names = Object.keys(rates);
  const origins = originsInLine(line);
  for (const name of names) origins.set(name, { by: 'user', at: 1 });
  const moved = computeLinkedFields(form, names, { linkedFields, origins });
  const changes = Object.fromEntries([...names, ...moved].map(name => [name, values[name]]));
  const isNews = Object.keys(changes).some(name => !isSameFieldValue(changes[name], line[name]));
  return isNews ? { ...changes, ...originsForNextOpening(origins, linkedFields) } : changes;
}

/** The day whose rates count: that of the voucher, also for its lines. */
const voucherDay = (form: Form): string => (form.parentForm ?? form).values.tarih || form.defaults.today;

const isHome = (form: Form, currency: unknown): boolean => sameKey(keyOf(currency), form.defaults.currency);

/** In the main currency a rate is 1 and can't be typed. */
export const isMain = (form: Form, currency = '_key_sis_doviz'): boolean =>
  hasKey(keyOf(form.values[currency])) && isHome(form, form.values[currency]);

/** The rate can't be typed: the line is in the main currency, or the rate that was fetched begins with 1. */
export const atPar = (form: Form, currency = '_key_sis_doviz', rate = 'dovizkuru'): boolean =>
  isMain(form, currency) || Math.trunc(Number(form.values[`$${rate}`])) === 1;

interface RateOptions {
  /** The day whose rate counts. It can be a promise. */
  day?: (form: Form, app: AppServices) => unknown;
  /** Company parameter that chooses among a day's rates. */
  parameter?: string;
  /** 'load': a rate that isn't stored with the record is looked up as soon as it opens. */
  by?: FieldRule['alsoRunsFor'];
  /** The record has its day in a field of its own. */
  dated?: true;
}

/** What a currency is worth on a day; the main one is worth 1 without asking. */
export const dayRate = async (
  form: Form,
  app: AppServices,
  currency: unknown,
  day: unknown,
  parameter = 'sis.doviz.genel',
) => (isHome(form, currency) ? '1' : app.fetchRate(currency, day, parameter));

/** Nothing is reckoned with the rate for reports: without one there is nothing to do. */
export function sayUnknown(app: AppServices, rate: string): void {
  if (rate !== 'raporlamadovizkuru')
    app.showMessage(
      rate === ACCOUNT_RATE
        ? 'Cari dövizinin kuru bulunamadı. Cari tutarını kendiniz yazın.'
        : 'Bu dövizin kuru bulunamadı. Kuru kendiniz yazın.',
    );
}

/**
 * Fetches the rate of a currency. The old rate belongs to another currency or day, so it is removed at once, and a
 * save waits for the new one or for one that the user types. `stays`: the stored rate counts until the new one is
 * there. `anew`: the currency has changed, so even a rate that the user has typed is replaced.
 */
function fetched(
  form: Form,
  app: AppServices,
  [currency, rate]: [unknown, string],
  day: unknown,
  parameter: string,
  stays: boolean,
  overridesUser?: true,
): Maybe<FormPatch> {
  const to = (now: string | null): FormPatch => ({
    set: { [rate]: now, [`$${rate}`]: now },
    allOrNothing: true,
  });
  if (!hasKey(keyOf(currency))) return undefined;
  if (isHome(form, currency)) return { ...to('1'), overridesUser };
  const later = (async () => {
    const on = await day;
    const now = on ? await app.fetchRate(currency, on, parameter) : undefined;
    if (!now && !stays && !form.values[rate]) sayUnknown(app, rate);
    return now || !stays ? to(now ?? null) : undefined;
  })();
  return stays ? { later } : { ...to(null), overridesUser, later };
}

/**
 * Fetches the rate when a currency is chosen, or set by another rule. One that is missing is asked for once more at a save, and for
 * another day. A stored rate stays: see `otherDay.ts`.
 */
export const rateOf = (
  currency: string,
  rate: string,
  { day = voucherDay, parameter = 'sis.doviz.genel', by: alsoRunsFor = 'form', dated }: RateOptions = {},
): FieldRule => ({
  on: [currency, 'missing', ...(dated ? ['tarih'] : [])],
  alsoRunsFor,
  run: (form, app, { field, by: cause }) =>
    (field === 'tarih' && form.values[rate] !== null) ||
    (field === 'missing' && toBigOrZero(form.values[rate]).gt(0))
      ? undefined
      : fetched(
          form,
          app,
          [form.values[currency], rate],
          day(form, app),
          parameter,
          cause === 'load',
          field === currency || undefined,
        ),
});

/** The same for a voucher that has one currency itself: a copy brings another rate. */
export const headRate = (currency: string, rate: string, parameter?: string): FieldRule =>
  skipRuleIf(
    rateOf(currency, rate, { parameter, by: 'load', dated: true }),
    (form, by) => by === 'load' && !form.isCopy,
  );

/** The rate of the account's currency isn't stored: it is looked up as soon as a record opens to be changed. */
export const accountRate = (options?: RateOptions): FieldRule =>
  skipRuleIf(rateOf(ACCOUNT, ACCOUNT_RATE, { ...options, by: 'load' }), form => form.mode === 'View');

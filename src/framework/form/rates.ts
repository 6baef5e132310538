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
export const roundAmount = (value: Big): string => value.round(2, Big.roundHalfUp).toFixed(3);
export const toMainCurrency = (foreignAmount: Big, rate: unknown): string =>
  roundAmount(foreignAmount.times(toBigOrZero(rate)));
const fromMainCurrency = (mainAmount: Big, rate: unknown): string =>
  mainAmount.div(toBigOrZero(rate)).toFixed(3);

/** A currency and its rate are one. */
export const CURRENCY_AND_RATE = '_key_sis_doviz dovizkuru';
export const REPORTING_CURRENCY_AND_RATE = '_key_sis_doviz_raporlama raporlamadovizkuru';

/** An amount in some currency, its rate, and what that is in the main one, here called lira. */
type ConversionFields = readonly [own: string, rate: string, lira: string, currency?: string];

/**
 * Which of the three follows from the others. Foreign money was counted, or stands on a receipt: an amount of it that somebody
 * has given never changes by itself. Lira that are typed, too, set its rate; they follow from a rate that was typed since, or
 * accepted for another day.
 */
export function fieldToCompute(
  { values, record }: Form,
  [amountField, rateField, mainAmountField, currencyField = '_key_sis_doviz']: ConversionFields,
  given: readonly string[],
  origins: Origins,
): string {
  const isSet = (name: string) => !toBigOrZero(values[name]).eq(0);
  const isEmptied = given.find(name => name === amountField || name === mainAmountField) === amountField;
  if (!given.includes(amountField) || !(isSet(amountField) || isEmptied)) return amountField;
  const [lastTyped] = typedByUser(
    origins,
    [rateField, ...given.filter(name => name === mainAmountField)].filter(isSet),
  );
  if (lastTyped !== mainAmountField || !isSet(amountField)) return mainAmountField;
  // A stored amount of the currency that was there before isn't one of the new currency.
  const isOfOldCurrency =
    !origins.has(amountField) && !sameKey(keyOf(record[currencyField]), keyOf(values[currencyField]));
  return isOfOldCurrency ? amountField : rateField;
}

/** The rate that makes two amounts worth the same. All its places count: rounded it would be lira apart for large amounts. */
export const rateBetween = (mainAmount: Big, foreignAmount: Big): string =>
  mainAmount.div(foreignAmount).round(10).toFixed();

/** No rate can give way to these amounts: the company's people can't type it, or one comes in and the other goes out. */
const isRateFixed = (form: Form, [amountField, rateField, mainAmountField]: ConversionFields): boolean =>
  isRateLocked(form, '_key_sis_doviz', rateField) ||
  !toBigOrZero(form.values[amountField]).times(toBigOrZero(form.values[mainAmountField])).gt(0);

const ZERO = '0.00';

function computeConversion(
  form: Form,
  fields: ConversionFields,
  given: readonly string[],
  origins: Origins,
): Values {
  const { values } = form;
  const [amountField, rateField, mainAmountField] = fields;
  // In the main currency both are the same money.
  const lastGiven = given.find(name => name === amountField || name === mainAmountField);
  const computedField = isInMainCurrency(form)
    ? lastGiven === mainAmountField
      ? amountField
      : mainAmountField
    : fieldToCompute(form, fields, given, origins);
  if (computedField === rateField)
    return isRateFixed(form, fields)
      ? {}
      : { [rateField]: rateBetween(toBigOrZero(values[mainAmountField]), toBigOrZero(values[amountField])) };
  const value = toBig(values[computedField === amountField ? mainAmountField : amountField]);
  if (!value) return { [amountField]: ZERO, [mainAmountField]: ZERO };
  // A rate that came from two amounts goes with them.
  const rate = (origins.get(rateField)?.by === 'tie' && values[`$${rateField}`]) || values[rateField];
  if (!toBigOrZero(rate).gt(0)) return { [computedField]: null };
  return {
    [rateField]: rate,
    [computedField]:
      computedField === amountField ? fromMainCurrency(value, rate) : toMainCurrency(value, rate),
  };
}

/** Two typed amounts at a fixed rate: nothing changes, and whoever saves reads what doesn't fit. */
function describeAmountMismatch(form: Form, fields: ConversionFields): string | undefined {
  const [amountField, rateField, mainAmountField] = fields;
  const [value, mainValue] = [
    toBigOrZero(form.values[amountField]),
    toBigOrZero(form.values[mainAmountField]),
  ];
  if (
    !form.lastSetByUser(amountField, mainAmountField) ||
    value.eq(0) ||
    mainValue.eq(0) ||
    isInMainCurrency(form) ||
    !isRateFixed(form, fields)
  )
    return undefined;
  const expected = toMainCurrency(value, form.values[rateField]);
  return mainValue.minus(expected).abs().gt('0.01')
    ? translate._('Kur sabit olduğu için %s olmalı.', { r: [formatNumber(expected, 2)] })
    : undefined;
}

/**
 * An amount, and what it is in the main currency, at a rate that is the day's, whatever anybody pays: what was given last stays.
 * Nothing is computed without a rate. `base`: see `Tie`.
 */
export const linkToMainCurrency = (
  amountField: string,
  mainAmountField: string,
  rateField = 'dovizkuru',
  defaultSource = amountField,
) => ({
  fields: [amountField, mainAmountField],
  dependsOn: [rateField],
  defaultSources: [defaultSource],
  aliases: { [mainAmountField]: amountField },
  compute({ values }: Form, [source = defaultSource]: readonly string[]): Values {
    const other = source === amountField ? mainAmountField : amountField;
    const given = toBig(values[source]);
    if (!given || !toBigOrZero(values[rateField]).gt(0)) return { [other]: null };
    return {
      [other]:
        source === amountField
          ? toMainCurrency(given, values[rateField])
          : fromMainCurrency(given, values[rateField]),
    };
  },
});

const OPPOSITE_SIDE: Record<string, string> = { borc: 'alacak', alacak: 'borc' };

/** Debit or credit of a voucher's line, each in its own currency and in the main one. A line has only one of the two. */
export const debitAndCredit: LinkedFields = {
  fields: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  dependsOn: ['dovizkuru'],
  defaultSources: ['borc', 'alacak'],
  aliases: { yerelborc: 'borc', yerelalacak: 'alacak' },
  compute(form, given, origins) {
    const { values } = form;
    const sideOf = (name: string) => name.replace('yerel', '');
    const hasAmount = (name: string) =>
      !toBigOrZero(values[name]).eq(0) || !toBigOrZero(values[`yerel${name}`]).eq(0);
    // A 0 beside an amount on the other side says nothing.
    const last = given.find(name => !toBig(values[name])?.eq(0) || !hasAmount(OPPOSITE_SIDE[sideOf(name)]!));
    if (!last) return undefined;
    const name = sideOf(last);
    const emptyOpposite = { [OPPOSITE_SIDE[name]!]: ZERO, [`yerel${OPPOSITE_SIDE[name]}`]: ZERO };
    return {
      ...computeConversion(form, [name, 'dovizkuru', `yerel${name}`], given, origins),
      ...emptyOpposite,
    };
  },
  describeMismatch: (form, name) =>
    name.startsWith('yerel')
      ? describeAmountMismatch(form, [name.replace('yerel', ''), 'dovizkuru', name])
      : undefined,
};

const ACCOUNT_CURRENCY = '_key_sis_doviz_cari';
/** What the account's currency is worth. It is asked for and never sent. */
const ACCOUNT_RATE = '$carikuru';

/** The account behind a slip is kept in the slip's own currency, or none is chosen yet. */
export const isInAccountCurrency = ({ values }: Form): boolean => {
  const account = keyOf(values[ACCOUNT_CURRENCY]);
  return !hasKey(account) || sameKey(account, keyOf(values._key_sis_doviz));
};

/** The account has an amount of its own. Where nobody knows what its currency is worth, that has to be typed. */
export const needsAccountAmount = (form: Form): boolean => form.mode !== 'View' && !isInAccountCurrency(form);

/**
 * The amount that is paid, and the same in the currency of the account: equal if they share one, else converted at
 * both rates. Then the account's amount can also be corrected by itself, until an account in another currency is
 * chosen. `main`: the field that has the amount in the main currency already, to the kuruş.
 */
export const linkToAccountCurrency = (
  amountField: string,
  accountAmountField: string,
  rateField = 'dovizkuru',
  mainAmountField?: string,
): LinkedFields => ({
  fields: [amountField, accountAmountField, '_key_sis_doviz', ACCOUNT_CURRENCY],
  dependsOn: [rateField, ACCOUNT_RATE],
  defaultSources: [amountField],
  compute(form, given) {
    const { values } = form;
    const isTyped = (name: string) => given.includes(name) && !toBigOrZero(values[name]).eq(0);
    const isFromAccount =
      isTyped(accountAmountField) && (given[0] === accountAmountField || !isTyped(amountField));
    const [from, to] = isFromAccount ? [accountAmountField, amountField] : [amountField, accountAmountField];
    const value = toBig(values[from]);
    if (isInAccountCurrency(form)) return { [to]: values[from] };
    // Both were typed since their currencies were chosen.
    if (
      isTyped(amountField) &&
      isTyped(accountAmountField) &&
      given.find(name => name !== amountField) === accountAmountField
    )
      return undefined;
    const [fromRate, toRate] = isFromAccount ? [ACCOUNT_RATE, rateField] : [rateField, ACCOUNT_RATE];
    if (!value || ![fromRate, toRate].every(name => toBigOrZero(values[name]).gt(0))) return { [to]: null };
    const mainAmount =
      (!isFromAccount && mainAmountField && toBig(values[mainAmountField])) ||
      value.times(toBigOrZero(values[fromRate]));
    return { [to]: roundAmount(mainAmount.div(toBigOrZero(values[toRate]))) };
  },
});

/** Debit and credit in the main currency, for lines that don't show them. */
export const hiddenMainAmounts: LinkedFields = {
  fields: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  dependsOn: ['dovizkuru'],
  compute: ({ values }) => ({
    yerelborc: toMainCurrency(toBigOrZero(values.borc), values.dovizkuru),
    yerelalacak: toMainCurrency(toBigOrZero(values.alacak), values.dovizkuru),
  }),
};

/**
 * Computes a line with other rates, or for an account in another currency, as the line's own form would after somebody had
 * typed them.
 */
export function computeLineAtRates(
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
  const computed = computeLinkedFields(form, names, { linkedFields, origins });
  const changes = Object.fromEntries([...names, ...computed].map(name => [name, values[name]]));
  const hasChanges = Object.keys(changes).some(name => !isSameFieldValue(changes[name], line[name]));
  return hasChanges ? { ...changes, ...originsForNextOpening(origins, linkedFields) } : changes;
}

/** The day whose rates count: that of the voucher, also for its lines. */
const voucherDay = (form: Form): string => (form.parentForm ?? form).values.tarih || form.defaults.today;

const isMainCurrency = (form: Form, currency: unknown): boolean =>
  sameKey(keyOf(currency), form.defaults.currency);

/** In the main currency a rate is 1 and can't be typed. */
export const isInMainCurrency = (form: Form, currencyField = '_key_sis_doviz'): boolean =>
  hasKey(keyOf(form.values[currencyField])) && isMainCurrency(form, form.values[currencyField]);

/** The rate can't be typed: the line is in the main currency, or the rate that was fetched begins with 1. */
export const isRateLocked = (
  form: Form,
  currencyField = '_key_sis_doviz',
  rateField = 'dovizkuru',
): boolean => isInMainCurrency(form, currencyField) || Math.trunc(Number(form.values[`$${rateField}`])) === 1;

interface RateOptions {
  /** The day whose rate counts. It can be a promise. */
  day?: (form: Form, app: AppServices) => unknown;
  /** Company parameter that chooses among a day's rates. */
  rateParameter?: string;
  /** 'load': a rate that isn't stored with the record is looked up as soon as it opens. */
  runsFor?: FieldRule['alsoRunsFor'];
  /** The record has its day in a field of its own. */
  hasDateField?: true;
}

/** What a currency is worth on a day; the main one is worth 1 without asking. */
export const fetchDayRate = async (
  form: Form,
  app: AppServices,
  currency: unknown,
  day: unknown,
  rateParameter = 'sis.doviz.genel',
) => (isMainCurrency(form, currency) ? '1' : app.fetchRate(currency, day, rateParameter));

/** Nothing is reckoned with the rate for reports: without one there is nothing to do. */
export function showRateNotFound(app: AppServices, rateField: string): void {
  if (rateField !== 'raporlamadovizkuru')
    app.showMessage(
      rateField === ACCOUNT_RATE
        ? 'Cari dövizinin kuru bulunamadı. Cari tutarını kendiniz yazın.'
        : 'Bu dövizin kuru bulunamadı. Kuru kendiniz yazın.',
    );
}

/**
 * Fetches the rate of a currency. The old rate belongs to another currency or day, so it is removed at once, and a
 * save waits for the new one or for one that the user types. `stays`: the stored rate counts until the new one is
 * there. `anew`: the currency has changed, so even a rate that the user has typed is replaced.
 */
function createRatePatch(
  form: Form,
  app: AppServices,
  [currency, rateField]: [unknown, string],
  day: unknown,
  rateParameter: string,
  keepsOldRate: boolean,
  overridesUser?: true,
): Maybe<FormPatch> {
  const patchWith = (now: string | null): FormPatch => ({
    set: { [rateField]: now, [`$${rateField}`]: now },
    allOrNothing: true,
  });
  if (!hasKey(keyOf(currency))) return undefined;
  if (isMainCurrency(form, currency)) return { ...patchWith('1'), overridesUser };
  const later = (async () => {
    const on = await day;
    const now = on ? await app.fetchRate(currency, on, rateParameter) : undefined;
    if (!now && !keepsOldRate && !form.values[rateField]) showRateNotFound(app, rateField);
    return now || !keepsOldRate ? patchWith(now ?? null) : undefined;
  })();
  return keepsOldRate ? { later } : { ...patchWith(null), overridesUser, later };
}

/**
 * Fetches the rate when a currency is chosen, or set by another rule. One that is missing is asked for once more at a save, and for
 * another day. A stored rate stays: see `otherDay.ts`.
 */
export const rateRule = (
  currencyField: string,
  rateField: string,
  {
    day = voucherDay,
    rateParameter = 'sis.doviz.genel',
    runsFor: alsoRunsFor = 'form',
    hasDateField,
  }: RateOptions = {},
): FieldRule => ({
  on: [currencyField, 'missing', ...(hasDateField ? ['tarih'] : [])],
  alsoRunsFor,
  run: (form, app, { field, by: cause }) =>
    (field === 'tarih' && form.values[rateField] !== null) ||
    (field === 'missing' && toBigOrZero(form.values[rateField]).gt(0))
      ? undefined
      : createRatePatch(
          form,
          app,
          [form.values[currencyField], rateField],
          day(form, app),
          rateParameter,
          cause === 'load',
          field === currencyField || undefined,
        ),
});

/** The same for a voucher that has one currency itself: a copy brings another rate. */
export const voucherRateRule = (
  currencyField: string,
  rateField: string,
  rateParameter?: string,
): FieldRule =>
  skipRuleIf(
    rateRule(currencyField, rateField, { rateParameter, runsFor: 'load', hasDateField: true }),
    (form, by) => by === 'load' && !form.isCopy,
  );

/** The rate of the account's currency isn't stored: it is looked up as soon as a record opens to be changed. */
export const accountRateRule = (options?: RateOptions): FieldRule =>
  skipRuleIf(
    rateRule(ACCOUNT_CURRENCY, ACCOUNT_RATE, { ...options, runsFor: 'load' }),
    form => form.mode === 'View',
  );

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

/** Rounds an amount to two decimals. The text has three, as on the server. */
export const roundAmount = (value: Big): string => value.round(2, Big.roundHalfUp).toFixed(3);
/** Converts a foreign amount into the main currency, rounded to two decimals. */
export const toMainCurrency = (foreignAmount: Big, rate: unknown): string =>
  roundAmount(foreignAmount.times(toBigOrZero(rate)));
/** Converts an amount in the main currency into a foreign one, with three decimals. */
const fromMainCurrency = (mainAmount: Big, rate: unknown): string =>
  mainAmount.div(toBigOrZero(rate)).toFixed(3);

/** A record's currency and its rate, for `mergeTogether`: two users' changes never mix them. */
export const CURRENCY_AND_RATE = '_key_sis_doviz dovizkuru';
/** The same for the currency of reports. */
export const REPORTING_CURRENCY_AND_RATE = '_key_sis_doviz_raporlama raporlamadovizkuru';

/** The fields that hold an amount, its rate, and the amount in the main currency. */
type ConversionFields<Name extends string = string> = readonly [
  amountField: Name,
  rateField: Name,
  mainAmountField: Name,
  currencyField?: string,
];

/**
 * Returns the name of the field that is computed from the other two, without computing it: the foreign amount if nobody
 * has given it; else the amount in the main currency, or the rate if the user typed that amount later than the rate.
 * `given`: names of the amounts that were set and not computed, the latest first.
 */
export function fieldToCompute<Name extends string>(
  { values, record }: Form,
  [amountField, rateField, mainAmountField, currencyField = '_key_sis_doviz']: ConversionFields<Name>,
  given: readonly string[],
  origins: Origins,
): Name {
  const isSet = (name: string) => !toBigOrZero(values[name]).eq(0);
  const isEmptied = given.find(name => name === amountField || name === mainAmountField) === amountField;
  if (!given.includes(amountField) || !(isSet(amountField) || isEmptied)) return amountField;
  const [lastTyped] = typedByUser(
    origins,
    [rateField, ...given.filter(name => name === mainAmountField)].filter(isSet),
  );
  if (lastTyped !== mainAmountField || !isSet(amountField)) return mainAmountField;
  // The currency has changed: the stored amount is in the old one.
  const isOfOldCurrency =
    !origins.has(amountField) && !sameKey(keyOf(record[currencyField]), keyOf(values[currencyField]));
  return isOfOldCurrency ? amountField : rateField;
}

/**
 * Returns the rate that makes two amounts worth the same, with ten decimals: rounded it would be too far off for large
 * amounts.
 */
export const rateBetween = (mainAmount: Big, foreignAmount: Big): string =>
  mainAmount.div(foreignAmount).round(10).toFixed();

/**
 * Returns whether the rate can't be computed from the two amounts: users can't change it, or one of the amounts is 0 or
 * has another sign.
 */
const isRateFixed = (form: Form, [amountField, rateField, mainAmountField]: ConversionFields): boolean =>
  isRateLocked(form, '_key_sis_doviz', rateField) ||
  !toBigOrZero(form.values[amountField]).times(toBigOrZero(form.values[mainAmountField])).gt(0);

const ZERO = '0.00';

/**
 * Returns new values for the field that is computed from the other two, without setting them: { yerelborc: '412.000',
 * dovizkuru: '41.2' }. Without a rate that field is emptied; if the given amount is empty, both are 0. {} if two typed
 * amounts meet a rate that can't be changed.
 */
function computeConversion(
  form: Form,
  fields: ConversionFields,
  given: readonly string[],
  origins: Origins,
): Values {
  const { values } = form;
  const [amountField, rateField, mainAmountField] = fields;
  // In the main currency both amounts are the same.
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
  // A rate that was computed from two amounts no longer counts: the day's does.
  const rate = (origins.get(rateField)?.by === 'tie' && values[`$${rateField}`]) || values[rateField];
  if (!toBigOrZero(rate).gt(0)) return { [computedField]: null };
  return {
    [rateField]: rate,
    [computedField]:
      computedField === amountField ? fromMainCurrency(value, rate) : toMainCurrency(value, rate),
  };
}

/**
 * Returns a text for the user with the right amount in the main currency, if he has typed an amount and the two are
 * more than a cent apart at a rate that can't be changed. Undefined if they fit, or if one is empty. Shows nothing.
 */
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
 * Creates linked fields for an amount and the same in the main currency, at the record's own rate (`rateField`). The
 * one that was set last stays, and the other is computed, in the main currency to two decimals; without a rate it is
 * emptied.
 */
export const linkToMainCurrency = (
  amountField: string,
  mainAmountField: string,
  rateField = 'dovizkuru',
) => ({
  fields: [amountField, mainAmountField],
  dependsOn: [rateField],
  defaultSources: [amountField],
  aliases: { [mainAmountField]: amountField },
  compute({ values }: Form, [source = amountField]: readonly string[]): Values {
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

/** Debit belongs to credit, and credit to debit. */
const OPPOSITE_SIDE: Record<string, string> = { borc: 'alacak', alacak: 'borc' };

/**
 * Links debit and credit of a voucher's line, each in its own currency and in the main one. An amount on one side
 * empties the other.
 */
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
    // A 0 doesn't count if the other side has an amount.
    const last = given.find(name => !toBig(values[name])?.eq(0) || !hasAmount(OPPOSITE_SIDE[sideOf(name)]!));
    if (!last) return undefined;
    const side = sideOf(last);
    const emptyOpposite = { [OPPOSITE_SIDE[side]!]: ZERO, [`yerel${OPPOSITE_SIDE[side]}`]: ZERO };
    return {
      ...computeConversion(form, [side, 'dovizkuru', `yerel${side}`], given, origins),
      ...emptyOpposite,
    };
  },
  describeMismatch: (form, name) =>
    name.startsWith('yerel')
      ? describeAmountMismatch(form, [name.replace('yerel', ''), 'dovizkuru', name])
      : undefined,
};

const ACCOUNT_CURRENCY = '_key_sis_doviz_cari';
/** The rate of the account's currency. It is fetched and never sent. */
const ACCOUNT_RATE = '$carikuru';

/** Returns whether the slip has the currency of its account, or no account is chosen yet. */
export const isInAccountCurrency = ({ values }: Form): boolean => {
  const account = keyOf(values[ACCOUNT_CURRENCY]);
  return !hasKey(account) || sameKey(account, keyOf(values._key_sis_doviz));
};

/**
 * Returns whether the user can enter the amount in the account's currency, because that is another one. False in a
 * view-only form.
 */
export const needsAccountAmount = (form: Form): boolean => form.mode !== 'View' && !isInAccountCurrency(form);

/**
 * Creates linked fields for the paid amount and the same in the currency of the account (the customer or supplier):
 * equal if both share one, else converted at the rates of both and rounded to two decimals, or emptied if a rate is
 * missing. If the user has typed both, both stay. `mainAmountField`: has the amount in the main currency already.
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
    // The user has typed both since the currencies were chosen.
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

/** Computes debit and credit in the main currency, for lines that don't show them. */
export const hiddenMainAmounts: LinkedFields = {
  fields: ['borc', 'alacak', 'yerelborc', 'yerelalacak'],
  dependsOn: ['dovizkuru'],
  compute: ({ values }) => ({
    yerelborc: toMainCurrency(toBigOrZero(values.borc), values.dovizkuru),
    yerelalacak: toMainCurrency(toBigOrZero(values.alacak), values.dovizkuru),
  }),
};

/**
 * Returns these rates and all values that they change in a line, computed as its own form would: { dovizkuru: '41.2',
 * yerelborc: '412.000' }. The line itself stays as it is: the caller sets them. `linkedFields`: those of the line's
 * form.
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

/** Returns the date whose rates count: that of the voucher, also for its lines. Today if it has none. */
const voucherDay = (form: Form): string => (form.parentForm ?? form).values.tarih || form.defaults.today;

const isMainCurrency = (form: Form, currency: unknown): boolean =>
  sameKey(keyOf(currency), form.defaults.currency);

/** Returns whether the record has the main currency: its rate is 1 and can't be typed. False without a currency. */
export const isInMainCurrency = (form: Form, currencyField = '_key_sis_doviz'): boolean =>
  hasKey(keyOf(form.values[currencyField])) && isMainCurrency(form, form.values[currencyField]);

/** Returns whether the user can't type the rate: the currency is the main one, or its rate of the day begins with 1. */
export const isRateLocked = (
  form: Form,
  currencyField = '_key_sis_doviz',
  rateField = 'dovizkuru',
): boolean => isInMainCurrency(form, currencyField) || Math.trunc(Number(form.values[`$${rateField}`])) === 1;

interface RateOptions {
  /** The date whose rate counts; the voucher's, if not given. */
  day?: (form: Form, app: AppServices) => unknown;
  /** Company parameter that chooses among a day's rates. */
  rateParameter?: string;
  /** 'load': a rate that isn't stored with the record is fetched as soon as the record opens. */
  runsFor?: FieldRule['alsoRunsFor'];
  /** The record has its own date, and fetches a missing rate when that changes. */
  hasDateField?: true;
}

/**
 * Fetches a currency's rate on a day. The main currency has '1', without asking the server. Undefined if there is no
 * rate, or after telling the user that there is no answer.
 */
export const fetchDayRate = async (
  form: Form,
  app: AppServices,
  currency: unknown,
  day: unknown,
  rateParameter = 'sis.doviz.genel',
): Promise<string | undefined> =>
  isMainCurrency(form, currency) ? '1' : app.fetchRate(currency, day, rateParameter);

/**
 * Shows a message that no rate was found and that the user has to type it, and doesn't wait. Says nothing for the rate
 * of reports, which isn't needed. Changes nothing in the form.
 */
export function showRateNotFound(app: AppServices, rateField: string): void {
  if (rateField !== 'raporlamadovizkuru')
    app.showMessage(
      rateField === ACCOUNT_RATE
        ? 'Cari dövizinin kuru bulunamadı. Cari tutarını kendiniz yazın.'
        : 'Bu dövizin kuru bulunamadı. Kuru kendiniz yazın.',
    );
}

/**
 * Starts to fetch the rate of `day`, and returns a patch that sets it once it is there. Until then the rate is empty,
 * and a save waits; if none is found it stays so, and the user is told. The main currency gets 1 at once. Undefined
 * without a currency. `keepsOldRate`: the stored rate stays until a new one is found. `overridesUser`: also replaces a
 * typed rate.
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
 * Creates a rule that fetches the rate of the voucher's date when the currency changes, without a question and also in
 * place of a typed one. If none is found, the rate is empty and the user is told to type it. A missing rate is fetched
 * again before a save. When the date changes, a rate that is there stays: `updateRatesWithDate` replaces it.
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

/**
 * Creates the rule for a voucher that has a currency itself. It also fetches the rate for a copy, and a missing one
 * when the date changes.
 */
export const voucherRateRule = (
  currencyField: string,
  rateField: string,
  rateParameter?: string,
): FieldRule =>
  skipRuleIf(
    rateRule(currencyField, rateField, { rateParameter, runsFor: 'load', hasDateField: true }),
    (form, by) => by === 'load' && !form.isCopy,
  );

/**
 * Creates the rule that fetches the rate of the account's currency, also when a stored record opens, because that rate
 * isn't stored.
 */
export const accountRateRule = (options?: RateOptions): FieldRule =>
  skipRuleIf(
    rateRule(ACCOUNT_CURRENCY, ACCOUNT_RATE, { ...options, runsFor: 'load' }),
    form => form.mode === 'View',
  );

import { formatDay } from '@/core/days';
import { keyOf, keyText } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { type ConfirmationRule as Says, warning } from '@/framework/question/confirmationRules';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import type { Origin } from './origins';
import { computeLineAtRates, debitAndCredit, fetchDayRate, showRateNotFound } from './rates';
import { isSameFieldValue } from './template';
import type { FieldRule, Form, FormPatch, LinkedFields, Values } from './types';

/**
 * Another day has other rates. What somebody has agreed on, a rate or an amount, isn't what the rates of the day before give: it
 * stays. Everything else becomes what those of the new day give.
 */

/** By rate: the currency that it belongs to. */
type RateFields = Readonly<Record<string, string>>;
const VOUCHER_RATES: RateFields = { dovizkuru: '_key_sis_doviz' };
/** An account has a currency of its own. */
export const VOUCHER_AND_ACCOUNT_RATES: RateFields = { ...VOUCHER_RATES, $carikuru: '_key_sis_doviz_cari' };
export const REPORTING_RATES: RateFields = { raporlamadovizkuru: '_key_sis_doviz_raporlama' };

interface RateUpdateOptions {
  rateFields?: RateFields;
  /** What follows from the rates. */
  linkedFields?: readonly LinkedFields[];
  /** Company parameter that chooses among a day's rates. */
  rateParameter?: string;
  /** The record's own day. */
  dateField?: string;
}

interface RateUpdate {
  /** The new rates, and those of the day for what keeps its own. */
  rates: Values;
  /** Amounts that were agreed. */
  negotiated: string[];
  /** All that the row gets. */
  changes: Values;
  /** Rates that nobody knows. */
  unknownRates: string[];
  /** What people read of it: "USD: 41,25 → 41,49". */
  rateChanges: string[];
}
const NO_UPDATE: RateUpdate = { rates: {}, negotiated: [], changes: {}, unknownRates: [], rateChanges: [] };

/** As if it had been typed at an earlier visit. */
const TYPED_EARLIER: Origin = { by: 'user', at: -1 };

/** Asks for the rates that rows of a record need, and answers what they make of a row, also of one that is changed meanwhile. */
async function fetchRateUpdater(
  form: Form,
  app: AppServices,
  rows: readonly Values[],
  newDay: unknown,
  options: RateUpdateOptions,
) {
  const { rateFields = VOUCHER_RATES, linkedFields = [], rateParameter, dateField = 'tarih' } = options;
  const currencyIn = (row: Values, name: string) => keyText(keyOf(row[rateFields[name]!]));
  // What was entered here knows what its day gave.
  const hasNoKnownDayRate = (row: Values, name: string) => !(`$${name}` in row);
  const oldDay = String(form.record[dateField] ?? form.defaults.today).slice(0, 10);
  const requests = new Map<string, Promise<string | undefined>>();
  const request = (currency: string, on: unknown) => {
    const key = `${currency} ${on}`;
    if (!requests.has(key)) requests.set(key, fetchDayRate(form, app, currency, on, rateParameter));
  };
  for (const row of rows)
    for (const name of Object.keys(rateFields)) {
      if (!currencyIn(row, name)) continue;
      request(currencyIn(row, name), newDay);
      if (hasNoKnownDayRate(row, name)) request(currencyIn(row, name), oldDay);
    }
  const dayRates = new Map(
    await Promise.all([...requests].map(async ([key, rate]) => [key, await rate] as const)),
  );
  const decimals = decimalsFor('doviz', form.parameter);
  const isSameAmount = (name: string, one: unknown, other: unknown) =>
    name in rateFields
      ? toBigOrZero(one).round(decimals).eq(toBigOrZero(other).round(decimals))
      : toBigOrZero(one).minus(toBigOrZero(other)).abs().lte('0.01');

  return (row: Values): RateUpdate => {
    const rateOn = (name: string, on: unknown) => dayRates.get(`${currencyIn(row, name)} ${on}`);
    const oldDayRate = (name: string) =>
      hasNoKnownDayRate(row, name) ? rateOn(name, oldDay) : row[`$${name}`];
    // Nobody has agreed on a copy yet.
    const isUntouchedCopy = form.isCopy && !form.lastSetByUser(dateField);
    // Where no day's rate was known somebody has typed it. A currency that was chosen meanwhile asks for itself.
    const names = Object.keys(rateFields).filter(
      name =>
        dayRates.has(`${currencyIn(row, name)} ${newDay}`) &&
        (isUntouchedCopy || toBigOrZero(oldDayRate(name)).gt(0)),
    );
    const hasNegotiatedRate = (name: string) =>
      !isUntouchedCopy && name in row && !isSameAmount(name, row[name], oldDayRate(name));
    const ratesToUpdate = names.filter(name => !hasNegotiatedRate(name));
    const oldRates = names.map(name => [name, hasNegotiatedRate(name) ? row[name] : oldDayRate(name)]);
    const valuesAtOldRates = isUntouchedCopy
      ? {}
      : computeLineAtRates(form, row, Object.fromEntries(oldRates), linkedFields);
    const negotiated = Object.keys(valuesAtOldRates).filter(
      name => !name.startsWith('$') && name in row && !isSameAmount(name, valuesAtOldRates[name], row[name]),
    );
    const unknownRates = ratesToUpdate.filter(name => !rateOn(name, newDay));
    if (unknownRates.length) return { ...NO_UPDATE, negotiated, unknownRates };
    const rates = Object.fromEntries([
      ...names.map(name => [`$${name}`, rateOn(name, newDay)]),
      ...ratesToUpdate.map(name => [name, rateOn(name, newDay)]),
    ]);
    const $origins = {
      ...row.$origins,
      ...Object.fromEntries(negotiated.map(name => [name, TYPED_EARLIER])),
    };
    const changes = computeLineAtRates(form, { ...row, $origins }, rates, linkedFields);
    const changesValues = Object.keys(changes).some(
      name => !name.startsWith('$') && !isSameAmount(name, changes[name], row[name]),
    );
    const rateChanges = (changesValues ? ratesToUpdate : []).flatMap(name => {
      const [before, after] = [row[name] ?? oldDayRate(name), rates[name]].map(rate =>
        formatNumber(toBigOrZero(rate).round(decimals)),
      );
      const currency = currencySymbolOf('scf_fatura.net', { _key_sis_doviz: currencyIn(row, name) });
      return before === after ? [] : `${currency}: ${before} → ${after}`;
    });
    return { rates, negotiated, changes, unknownRates, rateChanges };
  };
}

/** For a record that has its rates itself. */
export const updateRatesWithDate = (options: RateUpdateOptions = {}): FieldRule => ({
  on: 'tarih',
  alsoRunsFor: 'form',
  dependsOn: Object.values(options.rateFields ?? VOUCHER_RATES),
  async run(form, app, { value, by }) {
    // A new record is of today, until the hotel's day comes.
    if (by !== 'user' && value === form.defaults.bookingDay) return undefined;
    const updateOf = await fetchRateUpdater(form, app, [form.values], value, options);
    const { rates, unknownRates } = updateOf(form.values);
    for (const name of unknownRates) showRateNotFound(app, name);
    // The form itself knows what was typed since.
    const { negotiated } = form.mode === 'Modify' ? updateOf({ ...form.values, ...form.record }) : NO_UPDATE;
    return {
      set: {
        ...rates,
        ...Object.fromEntries(unknownRates.flatMap(name => [name, `$${name}`]).map(name => [name, null])),
        ...Object.fromEntries(
          negotiated.flatMap(name =>
            isSameFieldValue(form.values[name], form.record[name]) ? [[name, form.values[name]]] : [],
          ),
        ),
      },
    };
  },
});

/**
 * For the question before a save: rates that somebody has typed, or that follow from two amounts, beside those of the day. A digit
 * too few in an amount shows there.
 */
export const warnOfUnusualRates =
  (linesField?: string, rateFields = VOUCHER_RATES): Says<Form> =>
  form =>
    (linesField ? form.lines(linesField) : [form.values]).flatMap(row =>
      Object.entries(rateFields).flatMap(([name, currencyField]) => {
        const decimals = decimalsFor('doviz', form.parameter);
        const [used, official] = [name, `$${name}`].map(name => toBigOrZero(row[name]).round(decimals));
        if (used!.eq(0) || official!.eq(0) || used!.eq(official!)) return [];
        const currency = currencySymbolOf('scf_fatura.net', { _key_sis_doviz: row[currencyField] });
        const text = '%s kuru %s kaydedilecek, o günün kuru %s';
        return warning(translate._(text, { r: [currency, formatNumber(used), formatNumber(official)] }));
      }),
    );

interface LineUpdateOptions extends Omit<RateUpdateOptions, 'parameter'> {
  /** The field of a line that is due on the voucher's day. */
  dueDateField?: string;
  /** What its user is asked, and under which title. */
  question?: string;
  title?: string;
  /** Which lines hang on the day; all, if not given. */
  followsDate?(line: Values): boolean;
  /** The voucher has a rate for the reports, too, which changes with the others or not at all: the parameter that chooses it. */
  reportingRateParameter?: string;
}

/** For a voucher's lines: who has moved it says whether they follow, and whether they are due then. */
export const updateLinesWithDate = (
  linesField: string,
  {
    dueDateField,
    dateField = 'tarih',
    question = 'Fiş kalemlerinde döviz kurlarını değiştirmek istiyor musunuz?',
    title = 'Döviz Kur Değişikliği',
    linkedFields = [debitAndCredit],
    rateFields,
    followsDate = () => true,
    reportingRateParameter,
  }: LineUpdateOptions = {},
): FieldRule => ({
  on: dateField,
  async run(form, app, { value }) {
    const lines = form.lines(linesField);
    const [updateOf, reportingUpdateOf] = await Promise.all([
      fetchRateUpdater(form, app, lines, value, { rateFields, linkedFields, dateField }),
      reportingRateParameter
        ? fetchRateUpdater(form, app, [form.values], value, {
            rateFields: REPORTING_RATES,
            rateParameter: reportingRateParameter,
            dateField,
          })
        : undefined,
    ]);
    // A newer date asks for itself.
    const hasDateChangedAgain = () => form.values[dateField] !== value;
    if (hasDateChangedAgain()) return undefined;
    const updates = lines.filter(followsDate).map(updateOf);
    if (updates.some(({ unknownRates }) => unknownRates.length))
      app.showMessage('Yeni kurların bir kısmı bulunamadı. O satırlar eski kurlarıyla kaldı.', 'Warning');
    const rateChanges = new Set(updates.flatMap(one => one.rateChanges));
    const text = [translate._(question), `${translate._('Tarih')}: ${formatDay(value)}`, ...rateChanges].join(
      '\n',
    );
    const updatesRates =
      !rateChanges.size || (await app.askUser(title, text, ['Tamam', 'Vazgeç'])) === 'Tamam';
    if (hasDateChangedAgain()) return undefined;
    const set = updatesRates ? reportingUpdateOf?.(form.values) : undefined;
    if (set?.unknownRates.length && toBigOrZero(form.values.raporlamadovizkuru).gt(0))
      app.showMessage('Raporlama dövizinin yeni kuru bulunamadı, eski kur kaldı.', 'Warning');
    // Where the app has dated a copy today, what was agreed to be due later stays so.
    const isDateSetByUser = !!form.lastSetByUser(dateField);
    const canMoveDueDate = (line: Values) =>
      !!dueDateField && (isDateSetByUser || (!!line[dueDateField] && line[dueDateField] < value));
    const dueText = translate._(
      isDateSetByUser
        ? 'Satırlardaki tutarların vade tarihleri değiştirilsin mi?'
        : 'Vadesi geçmiş satırların vade tarihleri değiştirilsin mi?',
    );
    const dueQuestion = `${dueText}\n${translate._('Yeni vade')}: ${formatDay(value)}`;
    const movesDueDates =
      lines.some(canMoveDueDate) &&
      (await app.askUser('Vade Değişikliği!', dueQuestion, ['Tamam', 'Vazgeç'])) === 'Tamam';
    const change = (line: Values) => ({
      ...(updatesRates && followsDate(line) && updateOf(line).changes),
      ...(movesDueDates && canMoveDueDate(line) && { [dueDateField!]: value }),
    });
    return { ...(set && { set: set.rates }), ...createLinesPatch(linesField, change) };
  },
});

/** For each line as it stands once everything is there and answered. */
export const createLinesPatch = (
  linesField: string,
  change: (line: Values) => Values | undefined,
): FormPatch => ({
  later: Promise.resolve({ lines: { [linesField]: change } }),
});

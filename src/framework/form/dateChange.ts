import { formatDay } from '@/core/days';
import { keyOf, keyText } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { type ConfirmationRule, warning } from '@/framework/question/confirmationRules';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import type { Origin } from './origins';
import { computeLineAtRates, debitAndCredit, fetchDayRate, showRateNotFound } from './rates';
import { isSameFieldValue } from './template';
import type { FieldRule, Form, FormPatch, LinkedFields, Values } from './types';

/** The field of each rate, with that of its currency. */
type RateFields = Readonly<Record<string, string>>;
const VOUCHER_RATES: RateFields = { dovizkuru: '_key_sis_doviz' };
/** Also the rate of the account, which can have another currency. */
export const VOUCHER_AND_ACCOUNT_RATES: RateFields = { ...VOUCHER_RATES, $carikuru: '_key_sis_doviz_cari' };
export const REPORTING_RATES: RateFields = { raporlamadovizkuru: '_key_sis_doviz_raporlama' };

interface RateUpdateOptions {
  /** `dovizkuru` and its currency, if not given. */
  rateFields?: RateFields;
  /** Amounts that are computed from the rates. */
  linkedFields?: readonly LinkedFields[];
  /** Company parameter that chooses among a day's rates. */
  rateParameter?: string;
  /** 'tarih', if not given. */
  dateField?: string;
}

interface RateUpdate {
  /** The new rates. For a rate that the user has negotiated only the day's, under its $ name. */
  rates: Values;
  /** Fields with amounts that didn't follow from the old rates: somebody has negotiated them. */
  negotiated: string[];
  /** All values that change in the row. */
  changes: Values;
  /** Rate fields for which no rate was found. Then nothing else changes. */
  unknownRates: string[];
  /** Texts for the user: "USD: 41,25 → 41,49". */
  rateChanges: string[];
}
const NO_UPDATE: RateUpdate = { rates: {}, negotiated: [], changes: {}, unknownRates: [], rateChanges: [] };

/** As if it had been typed at an earlier visit. */
const TYPED_EARLIER: Origin = { by: 'user', at: -1 };

/**
 * Fetches the rates that these rows need on another day. Returns a function that computes what they change in a row,
 * also if the row has changed meanwhile. It changes nothing itself.
 */
async function fetchRateUpdater(
  form: Form,
  app: AppServices,
  rows: readonly Values[],
  newDay: unknown,
  options: RateUpdateOptions,
): Promise<(row: Values) => RateUpdate> {
  const { rateFields = VOUCHER_RATES, linkedFields = [], rateParameter, dateField = 'tarih' } = options;
  const currencyIn = (row: Values, name: string) => keyText(keyOf(row[rateFields[name]!]));
  // A row that was entered or changed in this form has the day's rate under its $ name; a stored one doesn't.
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
    const rateOn = (name: string, day: unknown) => dayRates.get(`${currencyIn(row, name)} ${day}`);
    const oldDayRate = (name: string) =>
      hasNoKnownDayRate(row, name) ? rateOn(name, oldDay) : row[`$${name}`];
    // Nothing in a copy is negotiated until the user has set its date.
    const isUntouchedCopy = form.isCopy && !form.lastSetByUser(dateField);
    // Without a known rate of the old day, the user has typed the rate: it stays. For a currency that was chosen meanwhile,
    // `rateRule` fetches the rate.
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

/**
 * Creates a rule: when the record's date changes, fetches that day's rates and sets them in the record itself (not in
 * its lines), without a question. A rate or amount that differs from the old day's official one was agreed with
 * somebody, and stays. A rate that isn't found is emptied, and the user is told to type it.
 */
export const updateRatesWithDate = (options: RateUpdateOptions = {}): FieldRule => ({
  on: 'tarih',
  alsoRunsFor: 'form',
  dependsOn: Object.values(options.rateFields ?? VOUCHER_RATES),
  async run(form, app, { value, by }) {
    // The first date of a new record needs no other rates.
    if (by !== 'user' && value === form.defaults.bookingDay) return undefined;
    const updateOf = await fetchRateUpdater(form, app, [form.values], value, options);
    const { rates, unknownRates } = updateOf(form.values);
    for (const name of unknownRates) showRateNotFound(app, name);
    // Stored values that were negotiated are set again, as if the user had typed them now.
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
 * Creates a rule for the question before a save: adds a warning for each rate that isn't the official one of its day,
 * in these lines or, without `linesField`, in the record. The user can save all the same. Fetches no rates, and says
 * nothing where the official one isn't known.
 */
export const warnOfUnusualRates =
  (linesField?: string, rateFields = VOUCHER_RATES): ConfirmationRule<Form> =>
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

interface LineUpdateOptions extends Omit<RateUpdateOptions, 'rateParameter'> {
  /** The lines' due date, if it may move along with the voucher's date. */
  dueDateField?: string;
  /** Asked before the rates change, with this title. */
  question?: string;
  title?: string;
  /** Whether the rate of a line depends on the date. Always, if not given. */
  followsDate?(line: Values): boolean;
  /** Company parameter for the voucher's own rate for reports, which then changes together with those of the lines. */
  reportingRateParameter?: string;
}

/**
 * Creates a rule: after the user has changed a voucher's date, asks him whether its lines get the rates of that day,
 * then whether they become due on that day. Asks only what would change something. Unless he agrees, the lines stay as
 * they are; the new date stays in any case. Rates and amounts that differ from the old day's official ones were agreed,
 * and stay; so do lines for which no rate is found, which he is told.
 */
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
    // If the date has changed again meanwhile, the rule runs again for that one.
    const hasDateChangedAgain = () => form.values[dateField] !== value;
    if (hasDateChangedAgain()) return undefined;
    const updates = lines.filter(followsDate).map(updateOf);
    const rateChanges = new Set(updates.flatMap(one => one.rateChanges));
    const text = [translate._(question), `${translate._('Tarih')}: ${formatDay(value)}`, ...rateChanges].join(
      '\n',
    );
    const updatesRates =
      !rateChanges.size || (await app.askUser(title, text, ['Tamam', 'Vazgeç'])) === 'Tamam';
    if (hasDateChangedAgain()) return undefined;
    const reportingUpdate = updatesRates ? reportingUpdateOf?.(form.values) : undefined;
    // Shown together, as a message replaces the one before.
    const missingRates: string[] = [];
    if (updates.some(({ unknownRates }) => unknownRates.length))
      missingRates.push('Yeni kurların bir kısmı bulunamadı. O satırlar eski kurlarıyla kaldı.');
    if (reportingUpdate?.unknownRates.length && toBigOrZero(form.values.raporlamadovizkuru).gt(0))
      missingRates.push('Yeni raporlama kuru yok, eski kur kaldı.');
    if (missingRates.length) app.showMessage(missingRates, 'Warning');
    // If the app has set a copy's date, only due dates before that one may move.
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
    return {
      ...(reportingUpdate && { set: reportingUpdate.rates }),
      ...createLinesPatch(linesField, change),
    };
  },
});

/**
 * Returns a patch that merges what `change` returns into each line, after all earlier patches; undefined leaves the
 * line as it is.
 */
export const createLinesPatch = (
  linesField: string,
  change: (line: Values) => Values | undefined,
): FormPatch => ({
  later: Promise.resolve({ lines: { [linesField]: change } }),
});

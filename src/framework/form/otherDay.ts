import { formatDay } from '@/core/days';
import { keyOf, keyText } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { type ConfirmationRule as Says, warning } from '@/framework/question/rules';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import type { Origin } from './origins';
import { atRates, dayRate, sayUnknown, twoSides } from './rates';
import { isSameFieldValue } from './template';
import type { FieldRule, Form, FormPatch, LinkedFields, Values } from './types';

/**
 * Another day has other rates. What somebody has agreed on, a rate or an amount, isn't what the rates of the day before give: it
 * stays. Everything else becomes what those of the new day give.
 */

/** By rate: the currency that it belongs to. */
type Currencies = Readonly<Record<string, string>>;
const OWN: Currencies = { dovizkuru: '_key_sis_doviz' };
/** An account has a currency of its own. */
export const WITH_ACCOUNT: Currencies = { ...OWN, $carikuru: '_key_sis_doviz_cari' };
export const OF_REPORTS: Currencies = { raporlamadovizkuru: '_key_sis_doviz_raporlama' };

interface Depends {
  currencies?: Currencies;
  /** What follows from the rates. */
  linkedFields?: readonly LinkedFields[];
  /** Company parameter that chooses among a day's rates. */
  parameter?: string;
  /** The record's own day. */
  on?: string;
}

interface Renewed {
  /** The new rates, and those of the day for what keeps its own. */
  rates: Values;
  /** Amounts that were agreed. */
  agreed: string[];
  /** All that the row gets. */
  changes: Values;
  /** Rates that nobody knows. */
  missing: string[];
  /** What people read of it: "USD: 41,25 → 41,49". */
  news: string[];
}
const NOTHING: Renewed = { rates: {}, agreed: [], changes: {}, missing: [], news: [] };

/** As if it had been typed at an earlier visit. */
const TYPED: Origin = { by: 'user', at: -1 };

/** Asks for the rates that rows of a record need, and answers what they make of a row, also of one that is changed meanwhile. */
async function onDay(form: Form, app: AppServices, rows: readonly Values[], day: unknown, depends: Depends) {
  const { currencies = OWN, linkedFields = [], parameter, on = 'tarih' } = depends;
  const keyIn = (row: Values, name: string) => keyText(keyOf(row[currencies[name]!]));
  // What was entered here knows what its day gave.
  const isStored = (row: Values, name: string) => !(`$${name}` in row);
  const before = String(form.record[on] ?? form.defaults.today).slice(0, 10);
  const asked = new Map<string, Promise<string | undefined>>();
  const ask = (currency: string, on: unknown) => {
    const key = `${currency} ${on}`;
    if (!asked.has(key)) asked.set(key, dayRate(form, app, currency, on, parameter));
  };
  for (const row of rows)
    for (const name of Object.keys(currencies)) {
      if (!keyIn(row, name)) continue;
      ask(keyIn(row, name), day);
      if (isStored(row, name)) ask(keyIn(row, name), before);
    }
  const known = new Map(await Promise.all([...asked].map(async ([key, rate]) => [key, await rate] as const)));
  const places = decimalsFor('doviz', form.parameter);
  const isAlike = (name: string, one: unknown, other: unknown) =>
    name in currencies
      ? toBigOrZero(one).round(places).eq(toBigOrZero(other).round(places))
      : toBigOrZero(one).minus(toBigOrZero(other)).abs().lte('0.01');

  return (row: Values): Renewed => {
    const rateOn = (name: string, on: unknown) => known.get(`${keyIn(row, name)} ${on}`);
    const gaveThen = (name: string) => (isStored(row, name) ? rateOn(name, before) : row[`$${name}`]);
    // Nobody has agreed on a copy yet.
    const isCopied = form.isCopy && !form.lastSetByUser(on);
    // Where no day's rate was known somebody has typed it. A currency that was chosen meanwhile asks for itself.
    const names = Object.keys(currencies).filter(
      name => known.has(`${keyIn(row, name)} ${day}`) && (isCopied || toBigOrZero(gaveThen(name)).gt(0)),
    );
    const isOwn = (name: string) => !isCopied && name in row && !isAlike(name, row[name], gaveThen(name));
    const open = names.filter(name => !isOwn(name));
    const then = names.map(name => [name, isOwn(name) ? row[name] : gaveThen(name)]);
    const given = isCopied ? {} : atRates(form, row, Object.fromEntries(then), linkedFields);
    const agreed = Object.keys(given).filter(
      name => !name.startsWith('$') && name in row && !isAlike(name, given[name], row[name]),
    );
    const missing = open.filter(name => !rateOn(name, day));
    if (missing.length) return { ...NOTHING, agreed, missing };
    const rates = Object.fromEntries([
      ...names.map(name => [`$${name}`, rateOn(name, day)]),
      ...open.map(name => [name, rateOn(name, day)]),
    ]);
    const $origins = { ...row.$origins, ...Object.fromEntries(agreed.map(name => [name, TYPED])) };
    const changes = atRates(form, { ...row, $origins }, rates, linkedFields);
    const isMoved = Object.keys(changes).some(
      name => !name.startsWith('$') && !isAlike(name, changes[name], row[name]),
    );
    const news = (isMoved ? open : []).flatMap(name => {
      const [was, now] = [row[name] ?? gaveThen(name), rates[name]].map(rate =>
        formatNumber(toBigOrZero(rate).round(places)),
      );
      const currency = currencySymbolOf('scf_fatura.net', { _key_sis_doviz: keyIn(row, name) });
      return was === now ? [] : `${currency}: ${was} → ${now}`;
    });
    return { rates, agreed, changes, missing, news };
  };
}

/** For a record that has its rates itself. */
export const followsDay = (depends: Depends = {}): FieldRule => ({
  on: 'tarih',
  alsoRunsFor: 'form',
  dependsOn: Object.values(depends.currencies ?? OWN),
  async run(form, app, { value, by }) {
    // A new record is of today, until the hotel's day comes.
    if (by !== 'user' && value === form.defaults.bookingDay) return undefined;
    const renew = await onDay(form, app, [form.values], value, depends);
    const { rates, missing } = renew(form.values);
    for (const name of missing) sayUnknown(app, name);
    // The form itself knows what was typed since.
    const { agreed } = form.mode === 'Modify' ? renew({ ...form.values, ...form.record }) : NOTHING;
    return {
      set: {
        ...rates,
        ...Object.fromEntries(missing.flatMap(name => [name, `$${name}`]).map(name => [name, null])),
        ...Object.fromEntries(
          agreed.flatMap(name =>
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
export const ownRates =
  (tag?: string, currencies = OWN): Says<Form> =>
  form =>
    (tag ? form.lines(tag) : [form.values]).flatMap(row =>
      Object.entries(currencies).flatMap(([name, its]) => {
        const places = decimalsFor('doviz', form.parameter);
        const [own, usual] = [name, `$${name}`].map(name => toBigOrZero(row[name]).round(places));
        if (own!.eq(0) || usual!.eq(0) || own!.eq(usual!)) return [];
        const currency = currencySymbolOf('scf_fatura.net', { _key_sis_doviz: row[its] });
        const text = '%s kuru %s kaydedilecek, o günün kuru %s';
        return warning(translate._(text, { r: [currency, formatNumber(own), formatNumber(usual)] }));
      }),
    );

interface Redate extends Omit<Depends, 'parameter'> {
  /** The field of a line that is due on the voucher's day. */
  due?: string;
  /** What its user is asked, and under which title. */
  question?: string;
  title?: string;
  /** Which lines hang on the day; all, if not given. */
  hangs?(line: Values): boolean;
  /** The voucher has a rate for the reports, too, which changes with the others or not at all: the parameter that chooses it. */
  reports?: string;
}

/** For a voucher's lines: who has moved it says whether they follow, and whether they are due then. */
export const redate = (
  tag: string,
  {
    due,
    on = 'tarih',
    question = 'Fiş kalemlerinde döviz kurlarını değiştirmek istiyor musunuz?',
    title = 'Döviz Kur Değişikliği',
    linkedFields = [twoSides],
    currencies,
    hangs = () => true,
    reports,
  }: Redate = {},
): FieldRule => ({
  on,
  async run(form, app, { value }) {
    const lines = form.lines(tag);
    const [renew, reporting] = await Promise.all([
      onDay(form, app, lines, value, { currencies, linkedFields, on }),
      reports
        ? onDay(form, app, [form.values], value, { currencies: OF_REPORTS, parameter: reports, on })
        : undefined,
    ]);
    // A newer date asks for itself.
    const isOver = () => form.values[on] !== value;
    if (isOver()) return undefined;
    const all = lines.filter(hangs).map(renew);
    if (all.some(({ missing }) => missing.length))
      app.showMessage('Yeni kurların bir kısmı bulunamadı. O satırlar eski kurlarıyla kaldı.', 'Warning');
    const news = new Set(all.flatMap(one => one.news));
    const asked = [translate._(question), `${translate._('Tarih')}: ${formatDay(value)}`, ...news].join('\n');
    const isWanted = !news.size || (await app.askUser(title, asked, ['Tamam', 'Vazgeç'])) === 'Tamam';
    if (isOver()) return undefined;
    const set = isWanted ? reporting?.(form.values) : undefined;
    if (set?.missing.length && toBigOrZero(form.values.raporlamadovizkuru).gt(0))
      app.showMessage('Raporlama dövizinin yeni kuru bulunamadı, eski kur kaldı.', 'Warning');
    // Where the app has dated a copy today, what was agreed to be due later stays so.
    const isTyped = !!form.lastSetByUser(on);
    const moves = (line: Values) => !!due && (isTyped || (!!line[due] && line[due] < value));
    const dueText = translate._(
      isTyped
        ? 'Satırlardaki tutarların vade tarihleri değiştirilsin mi?'
        : 'Vadesi geçmiş satırların vade tarihleri değiştirilsin mi?',
    );
    const dues = `${dueText}\n${translate._('Yeni vade')}: ${formatDay(value)}`;
    const isDue =
      lines.some(moves) && (await app.askUser('Vade Değişikliği!', dues, ['Tamam', 'Vazgeç'])) === 'Tamam';
    const change = (line: Values) => ({
      ...(isWanted && hangs(line) && renew(line).changes),
      ...(isDue && moves(line) && { [due!]: value }),
    });
    return { ...(set && { set: set.rates }), ...toAll(tag, change) };
  },
});

/** For each line as it stands once everything is there and answered. */
export const toAll = (tag: string, change: (line: Values) => Values | undefined): FormPatch => ({
  later: Promise.resolve({ lines: { [tag]: change } }),
});

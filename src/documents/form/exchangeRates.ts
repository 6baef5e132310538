import { documentKinds, type SifType } from '@/core/documentKinds';
import { showWhileSending } from '@/core/infoPanel';
import { keyOf, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import type { DayRates } from '@/core/records/system';
import { translate } from '@/core/translate';
import { type CallOutcome, rowsOf } from '@/core/webservice';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import { isSameValue } from '@/framework/sending/compare';
import { callWithRetry, confirm, showRefusal } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { fetchStoredDocument } from '../documentSession';
import { hasRef, keyTextOf, mayChangeExchangeRate, returnedLineField, sameRef } from '../documentSetup';

/** Returns whether a document or line has an exchange rate other than 1. False if it has none, as in requests. */
const hasForeignRate = ({ dovizkuru }: { dovizkuru?: unknown }): boolean => toBig(dovizkuru)?.eq(1) === false;

/** Returns whether two numbers are equal; an empty one counts as 0. */
const isSameNumber = (a: unknown, b: unknown) => toBigOrZero(a).eq(toBigOrZero(b));

const TITLE = 'Döviz Kuru Değişikliği!';

/** A kind of exchange rate, such as the selling rate `kur2`. */
type RateKind = Exclude<keyof DayRates, '_key'>;

/** A currency with its exchange rate in the document and the one that would replace it. */
type RateChange = readonly [currency: unknown, was: unknown, now: unknown];

/**
 * Asks the user whether exchange rates shall be updated to the new date, and shows each: "$: 41,20 → 42,05". False
 * without asking if none would change or he may not change rates.
 */
async function confirmNewRates(
  { setup, app, ensureSession }: DocumentContext,
  changes: RateChange[],
): Promise<boolean> {
  const places = decimalsFor('doviz', setup.parameter);
  const descriptions = changes.flatMap(([_key_sis_doviz, ...rates]) => {
    const [was, now] = rates.map(rate => formatNumber(toBigOrZero(rate).round(places)));
    return was === now ? [] : `${currencySymbolOf('scf_fatura.net', { _key_sis_doviz })}: ${was} → ${now}`;
  });
  if (!descriptions.length || !mayChangeExchangeRate(setup) || !(await ensureSession())) return false;
  const question = translate._('Döviz kurları yeni tarihe göre güncellensin mi?');
  return confirm(app, TITLE, [question, ...new Set(descriptions)].join('\n'));
}

/** Sends an exchange rate and shows a refusal: the user expects the amounts that were agreed on. */
const sendRate = async (context: DocumentContext, send: () => Promise<CallOutcome<any>>): Promise<void> =>
  showRefusal(context.app, await callWithRetry(context, send));

/** Exchange rates by line. The document's own rate has `undefined` as its key. */
type RatesByLine = ReadonlyMap<LineId | undefined, unknown>;

/** Date, currency and exchange rates of a document before a change that can affect them. */
interface RatesBefore {
  day: unknown;
  currency: AnyDocumentHeader['_key_sis_doviz'] | undefined;
  /** The currency came with the account, so it changes with it. */
  isCurrencyOfAccount: boolean;
  rates: RatesByLine;
}
/**
 * Returns the document's present date, currency and exchange rates, with those of its lines. Call it before a change,
 * and pass the result to the functions below after it.
 */
export function currentRates({ session }: DocumentContext): RatesBefore {
  const { document, editLogWithUnanswered, protocol } = session;
  const { fields } =
    editLogWithUnanswered.steps.findLast(
      step =>
        step.method === protocol.changeHeaderMethod &&
        /^_key_(sis_doviz|scf_carikart)$/.test(step.fields.veri_key),
    ) ?? {};
  return {
    day: document?.tarih,
    currency: document?._key_sis_doviz,
    isCurrencyOfAccount: fields?.veri_key === '_key_scf_carikart',
    rates: new Map([
      [undefined, document?.dovizkuru],
      ...[...session.linesById()].map(([id, line]) => [id, line.dovizkuru] as const),
    ]),
  };
}

/**
 * Gives document and lines the exchange rates of the document's new date, and sends them. A selling rate becomes the
 * new day's selling rate; a rate that isn't one of the old day's was agreed on and stays. With `mayAskUser` asks first,
 * and after a no the old rates stay; a user who may not change rates gets the new ones without a question. Does nothing
 * if the date is the same.
 */
export async function updateRatesToDate(
  context: DocumentContext,
  before: RatesBefore,
  { mayAskUser }: { mayAskUser: boolean },
): Promise<void> {
  const { session, setup } = context;
  const { _key_sis_doviz: documentCurrency, dovizkuru, tarih } = session.document!;
  if (isSameValue(before.day, tarih)) return;
  const rates = new Map([...before.rates].filter(([, rate]) => hasForeignRate({ dovizkuru: rate })));
  if (!rates.size) return;
  const oldDayRates = await fetchRatesOfDay(context, before.day);
  const newDayRates = await fetchRatesOfDay(context);
  const changes = new Map<LineId | undefined, RateChange>();
  for (const [id, was] of rates) {
    const currency = id === undefined ? documentCurrency : session.findLine(id)?._key_sis_doviz;
    const kind = oldDayRates.kindOf(currency, was);
    const now =
      kind && (sameRef(currency, documentCurrency) ? dovizkuru : newDayRates.rateOf(currency, kind));
    if (now) changes.set(id, [currency, was, now]);
  }
  if (!mayAskUser || !mayChangeExchangeRate(setup) || (await confirmNewRates(context, [...changes.values()])))
    for (const [id, [, , now]] of changes) rates.set(id, now);
  await applyRates(context, rates);
}

/**
 * Call it after the account was changed. If the document had a foreign currency that hadn't come with the previous
 * account, and the new one has brought another, asks the user which of the two it shall have. Sends the earlier one
 * again, with its exchange rates, unless he presses "Değişsin". Doesn't ask without lines.
 */
export async function askWhichCurrency(context: DocumentContext, before: RatesBefore): Promise<void> {
  const { app, session } = context;
  const { _key_sis_doviz: newCurrency } = session.document!;
  const wasForeignCurrencyChosen =
    session.lines.length > 0 &&
    hasForeignRate({ dovizkuru: before.rates.get(undefined) }) &&
    !before.isCurrencyOfAccount;
  if (!wasForeignCurrencyChosen || sameRef(newCurrency, before.currency) || !(await context.ensureSession()))
    return;
  const names = [before.currency, newCurrency]
    .map(currency => currency?.adi)
    .filter(Boolean)
    .join(' → ');
  const question = translate._('Bu cari hesabın dövizi farklı. Belge önceki dövizinde kalsın mı?');
  const choices = ['Kalsın', 'Değişsin'] as const;
  if ((await app.askUser('Döviz Değişikliği!', `${question}\n${names}`, choices, 'Warning')) === choices[1])
    return;
  const outcome = await callWithRetry(context, () =>
    session.changeHeader('_key_sis_doviz', keyOf(before.currency)),
  );
  showRefusal(app, outcome);
  // If the currency couldn't be restored, its rates would be wrong.
  if (outcome.state === 'done') await applyRates(context, before.rates);
}

/**
 * Call it after the currency was changed. Asks whether the document keeps the day's exchange rate, which the server has
 * set. Otherwise sends the rate that the document or one of its lines had in this currency before, without asking if
 * the user may not change rates. Does nothing if they had none, or the same one.
 */
export async function askWhichDocumentRate(context: DocumentContext, before: RatesBefore): Promise<void> {
  const { session } = context;
  const { _key_sis_doviz: currency, dovizkuru } = session.document!;
  const isInCurrency = (id?: LineId) => id !== undefined || sameRef(currency, before.currency);
  const currentRateOf = (id?: LineId) => (id === undefined ? dovizkuru : session.findLine(id)?.dovizkuru);
  // The rate 1 belongs to a line in the main currency.
  const [, rate] =
    [...before.rates].find(
      ([id, was]) =>
        isInCurrency(id) && hasForeignRate({ dovizkuru: was }) && !isSameNumber(currentRateOf(id), was),
    ) ?? [];
  if (rate && !(await confirmNewRates(context, [[currency, rate, dovizkuru]])))
    await sendRate(context, () => session.changeHeader('dovizkuru', rate));
}

/**
 * Sends these exchange rates for the document and its lines, as far as they differ from the present ones. Shows
 * refusals.
 */
async function applyRates(context: DocumentContext, rates: RatesByLine): Promise<void> {
  const { session } = context;
  const documentRate = rates.get(undefined);
  if (documentRate && !isSameNumber(session.document!.dovizkuru, documentRate))
    await sendRate(context, () => session.changeHeader('dovizkuru', documentRate));
  for (const [id, rate] of rates) {
    const line = id === undefined ? undefined : session.findLine(id);
    if (line && !isSameNumber(line.dovizkuru, rate))
      await sendRate(context, () => session.changeLine(id!, 'dovizkuru', rate));
  }
}

/**
 * Fetches all currencies' exchange rates of a day, by default the document's date. Without an answer asks the user
 * whether to try again; if he gives up, `rateOf` and `kindOf` find nothing.
 */
async function fetchRatesOfDay(context: DocumentContext, day: unknown = context.session.document?.tarih) {
  const { setup, app } = context;
  const outcome = await callWithRetry(context, () =>
    app.callServer(methods.dovizKuru, { _key_sis_doviz: '', tarih: day }),
  );
  const rows = new Map((rowsOf<DayRates>(outcome) ?? []).map(row => [keyText(row._key), row]));
  const usual = `kur${(Number(setup.parameter('sis.doviz.genel')) || 0) + 1}` as RateKind;
  const places = decimalsFor('doviz', setup.parameter);
  const rateIn = (currency: unknown, name: RateKind) =>
    toBigOrZero(rows.get(keyTextOf(currency))?.[name]).round(places);
  return {
    /** Returns a currency's rate of a kind, such as "kur2". Undefined if there is none. */
    rateOf: (currency: unknown, kind: RateKind): string | undefined =>
      rateIn(currency, kind).gt(0) ? rateIn(currency, kind).toFixed(places) : undefined,
    /** Which of that day's rates it is. None: somebody has agreed on it. */
    kindOf: (currency: unknown, rate: unknown): RateKind | undefined =>
      ([usual, 'kur1', 'kur2', 'kur3', 'kur4'] as const).find(kind =>
        rateIn(currency, kind).eq(toBigOrZero(rate).round(places)),
      ),
  };
}

/** A line or document, with its currency and rate. */
type RateHolder = { [F in '_key_sis_doviz' | 'dovizkuru' | 'birimfiyati']?: any } & {
  m_varyantlar?: { birimfiyati?: any }[];
};

/**
 * Call it before sold lines are added to a return: writes exchange rates and prices into `lines`, in place. If they are
 * the return's first ones from a sale, and that had another rate, asks the user which one counts; the sale's if he
 * leaves or may not change rates. The return itself then gets that rate, too. `sales`: the document of each line, false
 * if it couldn't be read.
 */
export async function convertToReturnRate(
  context: DocumentContext,
  lines: RateHolder[],
  sales: (RateHolder | false)[],
): Promise<void> {
  const { setup, app, session } = context;
  const doc = session.document!;
  const isInDocumentCurrency = (row: RateHolder | false) =>
    row && hasForeignRate(row) && sameRef(row._key_sis_doviz, doc._key_sis_doviz);
  const { dovizkuru: soldRate } = [...lines, ...sales].find(isInDocumentCurrency) || {};
  const isFirst = !session.lines.some(line => hasRef(line[returnedLineField(setup)]));
  if (isFirst && toBigOrZero(soldRate).gt(0) && !isSameNumber(soldRate, doc.dovizkuru)) {
    const [then, now] = ['İlk Belgedeki', 'Bu Belgedeki'];
    const describeRate = (name: string, rate: unknown) =>
      `${translate._(name)}: ${formatNumber(rate, decimalsFor('doviz', setup.parameter))}`;
    const question = translate._('İlk belgedeki kur farklı. Hangi kurla iade edilsin?');
    const text = [question, describeRate(then, soldRate), describeRate(now, doc.dovizkuru)].join('\n');
    if (
      !mayChangeExchangeRate(setup) ||
      (await app.askUser(TITLE, text, [then, now], 'WarningMulti')) !== now
    )
      await sendRate(context, () => session.changeHeader('dovizkuru', soldRate));
  }
  const rate = toBigOrZero(session.document!.dovizkuru);
  for (const [at, line] of lines.entries()) {
    const sale = sales[at]!;
    if (isInDocumentCurrency(line)) line.dovizkuru = rate.toFixed();
    else if (sale && isInDocumentCurrency(sale))
      for (const priced of [line, ...(line.m_varyantlar ?? [])])
        priced.birimfiyati = toBigOrZero(priced.birimfiyati)
          .times(rate)
          .div(toBigOrZero(sale.dovizkuru))
          .round(10)
          .toFixed();
  }
}

/** The rate that was agreed for a line in the document that it was taken from. */
interface AgreedRate {
  currency: unknown;
  rate: unknown;
  /** The day of that agreement. */
  day: string;
}

/**
 * Returns the exchange rate that the document itself gets if its lines have these rates: theirs or, if they differ, the
 * average weighted by their amounts. Only lines in the document's currency count; undefined without one.
 */
function documentRateFor({ session }: DocumentContext, rates: RatesByLine): string | undefined {
  const lines = [...session.linesById()].flatMap(([id, line]) => {
    const sum = divideOrZero(toBigOrZero(line.sontutaryerel ?? line.tutari), toBigOrZero(line.dovizkuru));
    const rate = toBigOrZero(rates.get(id) ?? line.dovizkuru);
    return sameRef(line._key_sis_doviz, session.document!._key_sis_doviz) ? [{ sum, rate }] : [];
  });
  const all = lines.reduce<Big>((sum, one) => sum.plus(one.sum), new Big(0));
  const worth = lines.reduce<Big>((sum, one) => sum.plus(one.sum.times(one.rate)), new Big(0));
  const isOne = lines.every(({ rate }) => rate.eq(lines[0]!.rate));
  return (isOne || all.eq(0) ? lines[0]?.rate : worth.div(all).round(10))?.toFixed();
}

/**
 * Call it after lines of other documents were transferred: the server has given them the day's exchange rates, and this
 * sends the agreed ones of their documents, which it reads for that. If those are older than this document, first asks
 * whether to keep the day's rates; a user who may not change rates gets the agreed ones. `rows`: the documents, or
 * their lines, as their list showed them.
 */
export async function restoreAgreedRates(
  context: DocumentContext,
  type: SifType,
  rows: readonly Row[],
): Promise<void> {
  const { session } = context;
  const { table } = documentKinds[type];
  const document = session.document!;
  const allLines: [LineId, Row][] = [...session.linesById()];
  const transferredLines = allLines.filter(([, line]) => hasRef(line[`_key_${table}_kalemi`]));
  if (![document, ...transferredLines.map(([, line]) => line)].some(hasForeignRate)) return;
  const dayOf = (value: unknown) => String(value ?? '').slice(0, 10);
  const agreed = new Map<LineId | undefined, AgreedRate>();
  for (const [key, row] of new Map(rows.map(one => [keyTextOf(one[`_key_${table}`] ?? one), one]))) {
    // Lists don't always have the exchange rates, so read the document.
    const source =
      (await showWhileSending(fetchStoredDocument(context, { type, turu: row.turu, key }))) || row;
    const ofDocument = { currency: source._key_sis_doviz, rate: source.dovizkuru, day: dayOf(source.tarih) };
    // A line can have another currency than its document.
    if (hasForeignRate(source) && sameRef(ofDocument.currency, document._key_sis_doviz))
      agreed.set(undefined, ofDocument);
    for (const [id, line] of transferredLines) {
      const isSourceLine = (one: Row) => sameRef(one, line[`_key_${table}_kalemi`]);
      const sourceLine: Partial<AnyDocumentLine> | undefined = source.m_kalemler
        ? source.m_kalemler.find(isSourceLine)
        : source;
      // The rate was agreed in the order, also if it came here by a dispatch note.
      const order = line._key_scf_siparis_kalemi || sourceLine?._key_scf_siparis_kalemi;
      const day = dayOf(order?.siptarih) || ofDocument.day;
      if (sourceLine && hasForeignRate(sourceLine) && sameRef(sourceLine._key_sis_doviz, line._key_sis_doviz))
        agreed.set(id, { currency: sourceLine._key_sis_doviz, rate: sourceLine.dovizkuru, day });
    }
  }
  const rates = new Map(currentRates(context).rates);
  const olderRates = [...agreed].filter(([, { day }]) => day < dayOf(document.tarih));
  const changes = olderRates.map(([id, { currency, rate }]): RateChange => [currency, rate, rates.get(id)]);
  const takesNewRates = await confirmNewRates(context, changes);
  for (const [id, { rate }] of agreed) rates.set(id, rate);
  if (takesNewRates) for (const [at, [id]] of olderRates.entries()) rates.set(id, changes[at]![2]);
  const isInDocumentCurrency = ([id]: [LineId, Row]) =>
    sameRef(agreed.get(id)?.currency, document._key_sis_doviz);
  if (transferredLines.some(isInDocumentCurrency)) rates.set(undefined, documentRateFor(context, rates));
  await applyRates(context, rates);
}

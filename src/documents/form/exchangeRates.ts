import { documentKinds, type SifType } from '@/core/documentKinds';
import { showWhileSending } from '@/core/infoPanel';
import { keyOf, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import { isSameValue } from '@/framework/sending/compare';
import { callWithRetry, confirm, showRefusal } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { fetchStoredDocument } from '../documentSession';
import { hasRef, keyTextOf, mayChangeExchangeRate, returnedLineField, sameRef } from '../documentSetup';

/** Of a document or one of its lines. Requests know no rates. */
const hasForeignRate = ({ dovizkuru }: Row): boolean => toBig(dovizkuru)?.eq(1) === false;

const isSameNumber = (a: unknown, b: unknown) => toBigOrZero(a).eq(toBigOrZero(b));

const TITLE = 'Döviz Kuru Değişikliği!';

/** A rate in the document, and what would take its place. */
type RateChange = readonly [currency: unknown, was: unknown, now: unknown];

/** Whoever may change rates reads what they become. Who has left meanwhile is asked nothing. */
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

/** By line; the document's own, for its currency, stands under no line. */
type RatesByLine = ReadonlyMap<LineId | undefined, unknown>;

/** A document before something changes that its rates hang on. */
interface RatesBefore {
  day: unknown;
  currency: any;
  /** It came with the customer, and goes with him. */
  isCurrencyOfAccount: boolean;
  rates: RatesByLine;
}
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
 * After another day. What wasn't a rate of the day before was agreed, and stays. The others become the same kind of rate of the new
 * day. Where the user has moved it (`asks`) and may change rates he has to want that.
 */
export async function updateRatesToDate(
  context: DocumentContext,
  before: RatesBefore,
  asks: boolean,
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
  if (!asks || !mayChangeExchangeRate(setup) || (await confirmNewRates(context, [...changes.values()])))
    for (const [id, [, , now]] of changes) rates.set(id, now);
  await applyRates(context, rates);
}

/** After another customer, who brings his currency: only the user knows whether what was sold in dollars is to be paid in lira. */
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
  // A document in lira would get the dollar's rate.
  if (outcome.state === 'done') await applyRates(context, before.rates);
}

/**
 * After another currency, or a customer who brings his. The server has given the document the day's rate by then, and the lines in
 * its currency have followed: it stays, when the user wants that; else the document takes the one that was agreed.
 */
export async function askWhichDocumentRate(context: DocumentContext, before: RatesBefore): Promise<void> {
  const { session } = context;
  const { _key_sis_doviz: currency, dovizkuru } = session.document!;
  const isIts = (id?: LineId) => id !== undefined || sameRef(currency, before.currency);
  const nowOf = (id?: LineId) => (id === undefined ? dovizkuru : session.findLine(id)?.dovizkuru);
  // A lira line's 1 would be no rate of a dollar.
  const [, rate] =
    [...before.rates].find(
      ([id, was]) => isIts(id) && hasForeignRate({ dovizkuru: was }) && !isSameNumber(nowOf(id), was),
    ) ?? [];
  if (rate && !(await confirmNewRates(context, [[currency, rate, dovizkuru]])))
    await callWithRetry(context, () => session.changeHeader('dovizkuru', rate));
}

/** Gives the document and its lines these rates. Lines in the document's currency follow its own. */
async function applyRates(context: DocumentContext, rates: RatesByLine): Promise<void> {
  const { session } = context;
  const documentRate = rates.get(undefined);
  if (documentRate && !isSameNumber(session.document!.dovizkuru, documentRate))
    await callWithRetry(context, () => session.changeHeader('dovizkuru', documentRate));
  for (const [id, rate] of rates) {
    const line = id === undefined ? undefined : session.findLine(id);
    if (line && !isSameNumber(line.dovizkuru, rate))
      await callWithRetry(context, () => session.changeLine(id!, 'dovizkuru', rate));
  }
}

/** What currencies are worth on a day. Each has several rates, and the company says which one counts. */
async function fetchRatesOfDay(context: DocumentContext, day: unknown = context.session.document?.tarih) {
  const { setup, app } = context;
  const outcome = await callWithRetry(context, () =>
    app.callServer(methods.dovizKuru, { _key_sis_doviz: '', tarih: day }),
  );
  const rows = new Map((rowsOf<Row>(outcome) ?? []).map(row => [keyText(row._key), row]));
  const usual = `kur${(Number(setup.parameter('sis.doviz.genel')) || 0) + 1}`;
  const places = decimalsFor('doviz', setup.parameter);
  const rateIn = (currency: unknown, name: string) =>
    toBigOrZero(rows.get(keyTextOf(currency))?.[name]).round(places);
  return {
    rateOf: (currency: unknown, kind: string): string | undefined =>
      rateIn(currency, kind).gt(0) ? rateIn(currency, kind).toFixed(places) : undefined,
    /** Which of that day's rates it is. None: somebody has agreed on it. */
    kindOf: (currency: unknown, rate: unknown): string | undefined =>
      [usual, 'kur1', 'kur2', 'kur3', 'kur4'].find(kind =>
        rateIn(currency, kind).eq(toBigOrZero(rate).round(places)),
      ),
  };
}

/**
 * Before sold goods come back; `sales` has the document of each line. A document has one rate for its own currency: where it
 * isn't that of the first sale, the user says which one counts. As many dollars as were paid come back at either.
 */
export async function convertToReturnRate(
  context: DocumentContext,
  lines: Row[],
  sales: (Row | false)[],
): Promise<void> {
  const { setup, app, session } = context;
  const doc = session.document!;
  const inOwn = (sold: Row | false) =>
    sold && hasForeignRate(sold) && sameRef(sold._key_sis_doviz, doc._key_sis_doviz);
  const { dovizkuru: sold } = [...lines, ...sales].find(inOwn) || {};
  const isFirst = !session.lines.some(line => hasRef(line[returnedLineField(setup)]));
  if (isFirst && toBigOrZero(sold).gt(0) && !isSameNumber(sold, doc.dovizkuru)) {
    const [then, now] = ['İlk Belgedeki', 'Bu Belgedeki'];
    const said = (name: string, rate: unknown) =>
      `${translate._(name)}: ${formatNumber(rate, decimalsFor('doviz', setup.parameter))}`;
    const question = translate._('İlk belgedeki kur farklı. Hangi kurla iade edilsin?');
    const text = [question, said(then, sold), said(now, doc.dovizkuru)].join('\n');
    if (
      !mayChangeExchangeRate(setup) ||
      (await app.askUser(TITLE, text, [then, now], 'WarningMulti')) !== now
    )
      await callWithRetry(context, () => session.changeHeader('dovizkuru', sold));
  }
  const rate = toBigOrZero(session.document!.dovizkuru);
  for (const [at, line] of lines.entries()) {
    const sale = sales[at]!;
    if (inOwn(line)) line.dovizkuru = rate.toFixed();
    else if (sale && inOwn(sale))
      for (const priced of [line, ...(line.m_varyantlar ?? [])])
        priced.birimfiyati = toBigOrZero(priced.birimfiyati)
          .times(rate)
          .div(toBigOrZero(sale.dovizkuru))
          .round(10)
          .toFixed();
  }
}

/** What was agreed in the document that goods came from, and when. */
interface AgreedRate {
  currency: unknown;
  rate: unknown;
  day: string;
}

/**
 * The rate for the document's own currency. Where its lines have several, as much of it is owed as they come to, and as many lira.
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
 * After older documents were taken over. The server gives their goods the day's rates: each line has the one back that was agreed,
 * unless somebody who may change rates wants those of a new day. `rows`: the documents in their list, or lines of them.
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
    // Its list needn't tell the rates.
    const source =
      (await showWhileSending(fetchStoredDocument(context, { type, turu: row.turu, key }))) || row;
    const own = { currency: source._key_sis_doviz, rate: source.dovizkuru, day: dayOf(source.tarih) };
    // Goods in lira can be sold in dollars.
    if (hasForeignRate(source) && sameRef(own.currency, document._key_sis_doviz)) agreed.set(undefined, own);
    for (const [id, line] of transferredLines) {
      const isIts = (one: Row) => sameRef(one, line[`_key_${table}_kalemi`]);
      const its: Row | undefined = source.m_kalemler ? source.m_kalemler.find(isIts) : source;
      // Who may not change the rates of an order ships it at them, and whoever bills it is asked.
      const order = line._key_scf_siparis_kalemi || its?._key_scf_siparis_kalemi;
      const day = dayOf(order?.siptarih) || own.day;
      if (its && hasForeignRate(its) && sameRef(its._key_sis_doviz, line._key_sis_doviz))
        agreed.set(id, { currency: its._key_sis_doviz, rate: its.dovizkuru, day });
    }
  }
  const rates = new Map(currentRates(context).rates);
  const older = [...agreed].filter(([, { day }]) => day < dayOf(document.tarih));
  const changes = older.map(([id, { currency, rate }]): RateChange => [currency, rate, rates.get(id)]);
  const isWanted = await confirmNewRates(context, changes);
  for (const [id, { rate }] of agreed) rates.set(id, rate);
  if (isWanted) for (const [at, [id]] of older.entries()) rates.set(id, changes[at]![2]);
  const isOwn = ([id]: [LineId, Row]) => sameRef(agreed.get(id)?.currency, document._key_sis_doviz);
  if (transferredLines.some(isOwn)) rates.set(undefined, documentRateFor(context, rates));
  await applyRates(context, rates);
}

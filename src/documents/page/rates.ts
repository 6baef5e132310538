import { keyOf, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { amount, showNumber, toBig } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import type { LineId, Row } from '@/framework/session/editingSession';
import { confirm, insist, sayRefusal } from '@/framework/session/road';
import type { Road } from '../documentRoad';
import { hasRef, refText, returnLink, sameRef } from '../entry';

/** Of a document or one of its lines. */
export const isForeign = (line: Row) => !toBig(line.dovizkuru)?.eq(1);

const isSame = (a: unknown, b: unknown) => amount(a).eq(amount(b));

const TITLE = 'Döviz Kuru Değişikliği!';
/** Who has left meanwhile is asked nothing. */
const wantsNewRates = async ({ io, renewed }: Road): Promise<boolean> =>
  (await renewed()) && confirm(io, TITLE, 'Döviz kurları yeni tarihe göre güncellensin mi?');

/** The rates that a document holds: its own, in its currency, and those of its lines. */
interface Rates {
  currency: any;
  /** It came with the customer, and goes with him. */
  isHis: boolean;
  own: unknown;
  lines: Map<LineId, unknown>;
}
export function ratesIn({ session }: Road): Rates {
  const { document, whole, names } = session;
  const { fields } =
    whole.steps.findLast(
      step => step.method === names.change && /^_key_(sis_doviz|scf_carikart)$/.test(step.fields.veri_key),
    ) ?? {};
  return {
    currency: document?._key_sis_doviz,
    isHis: fields?.veri_key === '_key_scf_carikart',
    own: document?.dovizkuru,
    lines: new Map([...session.linesById()].map(([id, line]) => [id, line.dovizkuru])),
  };
}

/**
 * After a new date. The server has given the document the day's rate by then: it stays, and the foreign lines get theirs, when
 * the user wants that; else what was agreed comes back.
 */
export async function askForRates(road: Road, agreed: Rates): Promise<void> {
  const { session } = road;
  const currencies = new Set(session.lines.filter(isForeign).map(line => refText(line._key_sis_doviz)));
  if (!currencies.size && isSame(agreed.own, session.document!.dovizkuru)) return;
  if (await wantsNewRates(road)) await updateLineRates(road, currencies);
  else await putBack(road, agreed);
}

/** After another customer, who brings his currency: only the user knows whether what was sold in dollars is to be paid in lira. */
export async function askForCurrency(road: Road, agreed: Rates): Promise<void> {
  const { io, session } = road;
  const { _key_sis_doviz: its } = session.document!;
  const isAgreed = session.lines.length > 0 && isForeign({ dovizkuru: agreed.own }) && !agreed.isHis;
  if (!isAgreed || sameRef(its, agreed.currency) || !(await road.renewed())) return;
  const names = [agreed.currency, its]
    .map(currency => currency?.adi)
    .filter(Boolean)
    .join(' → ');
  const question = translate._('Bu cari hesabın dövizi farklı. Belge önceki dövizinde kalsın mı?');
  const choices = ['Kalsın', 'Değişsin'];
  if ((await io.ask('Döviz Değişikliği!', `${question}\n${names}`, choices, 'Warning')) === choices[1])
    return;
  const outcome = await insist(road, () => session.change('_key_sis_doviz', keyOf(agreed.currency)));
  sayRefusal(io, outcome);
  // A document in lira would get the dollar's rate.
  if (outcome.state === 'done') await putBack(road, agreed);
}

/**
 * After another currency, or a customer who brings his. The server has given the document the day's rate by then, and the lines in
 * its currency have followed: it stays, when the user wants that; else the document takes the one that was agreed.
 */
export async function askForOwnRate(road: Road, agreed: Rates): Promise<void> {
  const { session } = road;
  const { _key_sis_doviz: currency, dovizkuru } = session.document!;
  const own = sameRef(currency, agreed.currency) ? [[agreed.own, dovizkuru]] : [];
  const lines = [...agreed.lines].map(([id, was]) => [was, session.lineOf(id)?.dovizkuru]);
  // A lira line's 1 would be no rate of a dollar.
  const [rate] =
    [...own, ...lines].find(([was, now]) => isForeign({ dovizkuru: was }) && !isSame(now, was)) ?? [];
  if (rate && !(await wantsNewRates(road))) await insist(road, () => session.change('dovizkuru', rate));
}

/** After the app has moved the day. The server has given the document that day's rate by then: a typed one stays. */
export async function keepTypedRates(road: Road, agreed: Rates): Promise<void> {
  const { document, whole } = road.session;
  const typed = whole.steps.filter(step => step.fields.veri_key === 'dovizkuru' && !step.quiet);
  const isTyped = (rate: unknown, id?: LineId) =>
    typed.some(step => step.line === id && isSame(step.fields.deger, rate));
  const isOwn = isTyped(agreed.own);
  // Lines in the document's currency have followed.
  const lines = new Map([...agreed.lines].filter(([id, rate]) => isOwn || isTyped(rate, id)));
  await putBack(road, { ...agreed, own: isOwn ? agreed.own : document!.dovizkuru, lines });
}

async function putBack(road: Road, agreed: Rates): Promise<void> {
  const { session } = road;
  if (!isSame(session.document!.dovizkuru, agreed.own))
    await insist(road, () => session.change('dovizkuru', agreed.own));
  // Lines in the document's currency have followed its rate.
  for (const [id, rate] of agreed.lines)
    if (!isSame(session.lineOf(id)?.dovizkuru, rate))
      await insist(road, () => session.changeLine(id, 'dovizkuru', rate));
}

async function ratesOf(road: Road): Promise<Map<string, string>> {
  const { of, io, session } = road;
  const args = { _key_sis_doviz: '', tarih: session.document?.tarih };
  const outcome = await insist(road, () => io.call(methods.dovizKuru, args));
  const column = `kur${(Number(of.par('sis.doviz.genel')) || 0) + 1}`;
  const rows: Row[] = rowsOf(outcome) ?? [];
  return new Map(
    rows.filter(row => Number(row[column]) > 0).map(row => [keyText(row._key), String(row[column])]),
  );
}

/**
 * Before sold goods come back; `sales` has the document of each line. A document has one rate for its own currency: where it
 * isn't that of the first sale, the user says which one counts. As many dollars as were paid come back at either.
 */
export async function askForSoldRate(road: Road, lines: Row[], sales: (Row | false)[]): Promise<void> {
  const { of, io, session } = road;
  const doc = session.document!;
  const inOwn = (sold: Row | false) =>
    sold && isForeign(sold) && sameRef(sold._key_sis_doviz, doc._key_sis_doviz);
  const { dovizkuru: sold } = [...lines, ...sales].find(inOwn) || {};
  const isFirst = !session.lines.some(line => hasRef(line[returnLink(of)]));
  if (isFirst && amount(sold).gt(0) && !isSame(sold, doc.dovizkuru)) {
    const [then, now] = ['İlk Belgedeki', 'Bu Belgedeki'];
    const said = (name: string, rate: unknown) =>
      `${translate._(name)}: ${showNumber(rate, decimalsFor('doviz', of.par))}`;
    const question = translate._('İlk belgedeki kur farklı. Hangi kurla iade edilsin?');
    const text = [question, said(then, sold), said(now, doc.dovizkuru)].join('\n');
    if ((await io.ask(TITLE, text, [then, now], 'WarningMulti')) !== now)
      await insist(road, () => session.change('dovizkuru', sold));
  }
  const rate = amount(session.document!.dovizkuru);
  for (const [at, line] of lines.entries()) {
    const sale = sales[at]!;
    if (inOwn(line)) line.dovizkuru = rate.toFixed();
    else if (sale && inOwn(sale))
      for (const priced of [line, ...(line.m_varyantlar ?? [])])
        priced.birimfiyati = amount(priced.birimfiyati)
          .times(rate)
          .div(amount(sale.dovizkuru))
          .round(10)
          .toFixed();
  }
}

/** Rates of the document's date for every foreign line in one of these currencies. */
async function updateLineRates(road: Road, currencies: Set<string>): Promise<void> {
  const { of, session } = road;
  const rates = await ratesOf(road);
  const decimals = decimalsFor('doviz', of.par);
  for (const [id, line] of session.linesById()) {
    const currency = refText(line._key_sis_doviz);
    const rate = rates.get(currency);
    if (rate && isForeign(line) && currencies.has(currency))
      await insist(road, () => session.changeLine(id, 'dovizkuru', toBig(rate)!.toFixed(decimals)));
  }
}

/**
 * After a transfer of older documents. The header takes the new rate only when it is in the transferred currency:
 * a document in lira must never get the dollar's rate. The server gives one that is made `from` another the day's rate: what was
 * agreed comes back, unless the user wants a new day's.
 */
export async function askForTransferredRates(road: Road, from: Row = {}): Promise<void> {
  const { session } = road;
  const doc = session.document!;
  const own = refText(doc._key_sis_doviz);
  const dayOf = (value: unknown) => String(value ?? '').slice(0, 10);
  const isOlder = (day: string) => day !== '' && day < dayOf(doc.tarih);
  const made = dayOf(from.tarih);
  const older = session.lines.filter(
    line => isForeign(line) && isOlder(dayOf(line._key_scf_siparis_kalemi?.siptarih) || made),
  );
  const isReplaced =
    refText(from._key_sis_doviz) === own &&
    amount(from.dovizkuru).gt(0) &&
    !isSame(from.dovizkuru, doc.dovizkuru);
  const isNewDay = older.length > 0 || (isReplaced && isOlder(made));
  if (!isNewDay || !(await wantsNewRates(road))) {
    if (isReplaced) await insist(road, () => session.change('dovizkuru', from.dovizkuru));
    return;
  }
  const currencies = new Set(older.map(line => refText(line._key_sis_doviz)));
  if (currencies.delete(own)) {
    const rate = (await ratesOf(road)).get(own);
    if (rate) await insist(road, () => session.change('dovizkuru', rate));
  }
  if (currencies.size) await updateLineRates(road, currencies);
}

import { documentKinds } from '@/core/documentKinds';
import { hasKey, keyOf } from '@/core/keys';
import { divideOrZero, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import type { ServerCall } from '@/core/webservice';
import { currencySymbolOf } from '@/framework/records/amountCurrency';
import { isSameValue } from '@/framework/sending/compare';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { lineUnits } from '@/framework/session/lineInfo';
import type { DocumentContext } from '../documentContext';
import { documentSession } from '../documentSession';
import {
  branchField,
  DISCOUNTS,
  type DocumentSetup,
  hasRef,
  mayChangePrices,
  maySeeAmounts,
  productOrServiceField,
  sameRef,
  warehouseField,
} from '../documentSetup';

/** Returns the names of the header fields that decide about prices, beside the payment plan. */
const priceRelevantFields = (setup: DocumentSetup): string[] => [
  '_key_scf_carikart',
  'tarih',
  branchField(setup),
  warehouseField(setup),
  '_key_sis_doviz',
  'dovizkuru',
];

/**
 * Returns the document's lines as the server would price them with another payment plan, in the same order. For that it
 * enters them into a second document, which is never saved; the open one stays as it is. Undefined without an answer or
 * if a line is refused, which isn't shown.
 */
async function fetchLinesWithPlan(
  { setup, session, app }: DocumentContext,
  plan: unknown,
): Promise<AnyDocumentLine[] | undefined> {
  const call: ServerCall = (method, args, options) =>
    app.callServer(method, args, { ...options, silent: true });
  const temporarySession = new EditingSession<AnyDocumentHeader, AnyDocumentLine>(documentSession, call);
  const opened = await temporarySession.open({ key: '0', sifType: setup.type, sifTur: setup.turu });
  if (opened.state !== 'done' || !temporarySession.document) return undefined;
  const document: Row = session.document!;
  const pairs = [...priceRelevantFields(setup), '_key_scf_odeme_plani'].map(veri_key => ({
    veri_key,
    deger: veri_key === '_key_scf_odeme_plani' ? plan : (keyOf(document[veri_key]) ?? ''),
  }));
  const changed = await temporarySession.changeHeader(
    '_key_scf_odeme_plani',
    plan,
    {},
    {
      isAutomatic: true,
      values: pairs,
    },
  );
  const goods = session.lines.map((line: Row) => ({
    kalem_turu: line.kalemturu ?? 'MLZM',
    key: keyOf(line[productOrServiceField(setup)]),
    birim_key: lineUnits(line).unitKey,
    miktar: String(line.miktar),
    kdv: line.kdv,
    ...Object.fromEntries(DISCOUNTS.map(name => [name, line[name]])),
  }));
  const added = changed.state === 'done' && (await temporarySession.addLines(goods));
  void temporarySession.endWithoutSaving();
  const isWhole = added && added.state === 'done' && temporarySession.lines.length === goods.length;
  return isWhole ? temporarySession.lines : undefined;
}

const isGift = ({ hediye }: AnyDocumentLine) => !!Number(hediye);
/** Compares unit price, currency and VAT handling. */
const hasSamePrice = (line: AnyDocumentLine, now: AnyDocumentLine) =>
  toBigOrZero(line.birimfiyati).eq(toBigOrZero(now.birimfiyati)) &&
  sameRef(line._key_sis_doviz, now._key_sis_doviz) &&
  isSameValue(line.kdvdurumu, now.kdvdurumu);
/** Compares quantity, discounts and VAT rate. */
const isSameApartFromPrice = (line: AnyDocumentLine, now: AnyDocumentLine) =>
  ([...DISCOUNTS, 'kdv', 'miktar'] as const).every(name =>
    toBigOrZero(line[name]).eq(toBigOrZero(now[name])),
  );

/** Returns whether a line came from another document: from an order, an offer, a dispatch note … */
const isFromOtherDocument = (line: Row) =>
  Object.values(documentKinds).some(({ table }) => hasRef(line[`_key_${table}_kalemi`]));

/**
 * Returns whether somebody can have agreed on the lines' prices: the user himself if he may change any, or whoever
 * entered lines that were stored or came from another document. Those are compared with the prices of `plan`, the
 * payment plan that the document had so far; true if the server doesn't tell these. Asks the user nothing.
 */
export async function fetchMayHaveAgreedPrices(context: DocumentContext, plan: unknown): Promise<boolean> {
  const { setup, session } = context;
  if (mayChangePrices(setup)) return true;
  const { lines, documentAtOpen } = session;
  if (!documentAtOpen?.m_kalemler?.length && !lines.some(isFromOtherDocument)) return false;
  const usual = await fetchLinesWithPlan(context, plan);
  return !usual?.every((now, at) => isGift(lines[at]!) || hasSamePrice(lines[at]!, now));
}

/** Returns what all lines cost before and after a change: "2 780,00 → 3 002,40 TL". */
function describeTotals(document: AnyDocumentHeader, ...both: (readonly AnyDocumentLine[])[]): string {
  const sums = both.map(lines =>
    formatNumber(divideOrZero(sumField(lines, 'sontutaryerel'), toBigOrZero(document.dovizkuru)), 2),
  );
  // With discounts on the whole document these sums aren't its total.
  const what = document.m_altlar?.length ? `${translate._('Kalemler')}: ` : '';
  return `${what}${sums.join(' → ')} ${currencySymbolOf('scf_fatura.net', document)}`;
}

/** Title of all questions about the payment plan. */
export const PLAN_TITLE = 'Ödeme Planı Değişikliği!';

/**
 * Asks the user whether the lines shall get the prices of a payment plan, or those without one if `plan` is 0, and shows
 * the old and new total if he may see it. False if he says no; also without asking if none would change. Undefined if he
 * leaves. If the server doesn't tell the new prices, asks without them. Changes nothing itself.
 */
export async function confirmPlanPrices(
  context: DocumentContext,
  plan: unknown,
): Promise<boolean | undefined> {
  const { setup, app, session } = context;
  const { lines, document } = session;
  const linesWithPlan = await fetchLinesWithPlan(context, plan);
  // Promotional gifts keep their price.
  const newLines = linesWithPlan?.map((now, at) => (isGift(lines[at]!) ? lines[at]! : now));
  if (newLines?.every((now, at) => hasSamePrice(lines[at]!, now))) return false;
  const areKnown = newLines?.every((now, at) => isSameApartFromPrice(lines[at]!, now));
  const news = areKnown && maySeeAmounts(setup) ? describeTotals(document!, lines, newLines!) : '';
  const question = hasKey(plan)
    ? 'Ödeme Planına tanımlanmış fiyatlar getirilsin mi?'
    : 'Ödeme planı olmadan geçerli fiyatlar getirilsin mi?';
  const text = [translate._(question), news].filter(Boolean);
  const answer = await app.askUser(PLAN_TITLE, text.join('\n'), ['Tamam', 'Vazgeç'], 'Warning');
  return answer === undefined ? undefined : answer === 'Tamam';
}

/**
 * Call it after a header change. If that has changed the payment plan and with it prices, tells a user who may not
 * change any himself, with the old and new total, and waits until he has read it. Does nothing if he may not see
 * amounts. `before`: the document before the change.
 */
export async function showPlanPrices(
  { setup, session, app }: DocumentContext,
  before: AnyDocumentHeader | undefined,
): Promise<void> {
  const { lines, document } = session;
  const isSamePlan = sameRef(before?._key_scf_odeme_plani, document?._key_scf_odeme_plani);
  if (!before || !document || isSamePlan || mayChangePrices(setup) || !maySeeAmounts(setup)) return;
  const earlier = before.m_kalemler;
  if (lines.every((line, at) => !earlier[at] || hasSamePrice(earlier[at], line))) return;
  const text = `${translate._('Fiyatlar da değişti.')}\n${describeTotals(document, earlier, lines)}`;
  await app.askUser(PLAN_TITLE, text, ['Tamam'], 'Info');
}

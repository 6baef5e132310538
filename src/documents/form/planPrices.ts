import { keyOf } from '@/core/keys';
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

/**
 * Asks the user whether the lines shall get the prices of a payment plan, and shows the old and new total if he may see
 * it. False if he says no; also without asking if he may not change prices, or none would change. Undefined if he
 * leaves. If the server doesn't tell the new prices, asks without them. Changes nothing itself.
 */
export async function confirmPlanPrices(
  context: DocumentContext,
  plan: unknown,
): Promise<boolean | undefined> {
  const { setup, app, session } = context;
  if (!mayChangePrices(setup)) return false;
  const { lines, document } = session;
  const linesWithPlan = await fetchLinesWithPlan(context, plan);
  // Promotional gifts keep their price.
  const newLines = linesWithPlan?.map((now, at) => (isGift(lines[at]!) ? lines[at]! : now));
  if (newLines?.every((now, at) => hasSamePrice(lines[at]!, now))) return false;
  const isTold = maySeeAmounts(setup) && newLines?.every((now, at) => isSameApartFromPrice(lines[at]!, now));
  const sums = [lines, newLines ?? []].map(all =>
    formatNumber(divideOrZero(sumField(all, 'sontutaryerel'), toBigOrZero(document!.dovizkuru)), 2),
  );
  // With discounts on the whole document these sums aren't its total.
  const what = document!.m_altlar?.length ? `${translate._('Kalemler')}: ` : '';
  const news = isTold ? `${what}${sums.join(' → ')} ${currencySymbolOf('scf_fatura.net', document!)}` : '';
  const text = [translate._('Ödeme Planına tanımlanmış fiyatlar getirilsin mi?'), news].filter(Boolean);
  const title = 'Ödeme Planı Değişikliği!';
  const answer = await app.askUser(title, text.join('\n'), ['Tamam', 'Vazgeç'], 'Warning');
  return answer === undefined ? undefined : answer === 'Tamam';
}

import { keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { BarcodeResult, ScannedVariant } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { type CallOutcome, rowsOf } from '@/core/webservice';
import type { DocumentContext } from '@/documents/documentContext';
import { hasRef, isNewOrCopy, keyTextOf, returnedLineField } from '@/documents/documentSetup';
import { lineLockOf, quantityCheckParameter } from '@/documents/form/fieldStates';
import {
  lookupFailure,
  type ScanEntry,
  type ScanFailure,
  type ScanLogEntry,
  type ScanLogText,
  type ScanQueue,
} from '@/framework/barcode/scanQueue';
import { parseWeight } from '@/framework/barcode/weightBarcodes';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { callInLiveSession, callWithRetry, showRefusal } from '@/framework/session/editContext';
import type { LineChange, LineId, Row } from '@/framework/session/editingSession';
import {
  detailName,
  type LineDetail,
  lineDetails,
  lineName,
  lineUnits,
  mainUnitName,
  mainUnitsPerUnit,
  productOrServiceOf,
} from '@/framework/session/lineInfo';
import { isIncoming } from './codeCollection';
import { setDetailQuantities } from './lineReductions';

/**
 * What scans mean of goods that something else has brought into the document: its user says it once. Where they check what came, how
 * much of it was read, by its `goodsOf`.
 */
export interface DeliveryCheck {
  checks: boolean;
  read: Record<string, string>;
  /** So much of them had its serials or lots before: nobody has read those here. */
  had?: Record<string, string>;
  /** What the order had of those that were written as read, by its lines: whatever was left out can come after all. */
  ordered?: Record<string, Record<string, string>>;
}

const productKeyOf = (line: AnyDocumentLine): string => keyText(keyOf(productOrServiceOf(line)));

const FEATURE_FIELDS = [1, 2, 3, 4, 5, 6, 7, 8, 9].map(n => `_key_scf_stokkart_ozellik${n}`);

/** Another size is another piece: the stock's key, and those of its features. */
const goodsIdOf = (productKey: string, variant: Row = {}): string =>
  [productKey, ...FEATURE_FIELDS.map(name => (hasRef(variant[name]) ? keyTextOf(variant[name]) : ''))]
    .join(' ')
    .trim();

/** What a correction of such a scan needs: its goods, or one of their serials or lots, and how many main units one of it is. */
interface CountedGoods {
  goods: string;
  no?: string;
  holds: string;
  isWeighed?: boolean;
}

/** Under which what was read is kept. */
const countIdOf = ({ goods, no }: Pick<CountedGoods, 'goods' | 'no'>): string =>
  no ? `${goods} #${no}` : goods;

/** Goods that are expected, in their main unit. */
interface ExpectedGoods {
  line: AnyDocumentLine;
  name: string;
  quantity: Big;
  /** So much of it has got its serials or lots here: whoever has read those has seen it. */
  numberedQuantity: Big;
  /** The serials and lots that came with it. */
  deliveredNumbers: Map<string, Big>;
  /** The lines that hold them. `ordered`: so much they held at first; `size`: what they are called among its sizes. */
  lines: { id: LineId; line: AnyDocumentLine; quantity: Big; orderedQuantity: Big; variantName?: string }[];
}

export const isProductLine = ({ kalemturu }: { kalemturu?: string }): boolean =>
  !kalemturu || kalemturu === 'MLZM';
const isFromOrder = (line: AnyDocumentLine): boolean => hasRef(line._key_scf_siparis_kalemi);
const orderLineKeyOf = (line: AnyDocumentLine): string => keyTextOf(line._key_scf_siparis_kalemi);

/** Another warehouse has sent it, or the office has entered a supplier's paper: whoever scans now sees whether it has come. */
const cameWithDocument = ({ setup, session }: DocumentContext, id: LineId): boolean =>
  !isNewOrCopy(setup) &&
  (hasRef(session.document?._key_sis_depo_dest) || isIncoming(setup.type, setup.turu)) &&
  !!session.findLineAtOpen(id);

/** So much of each serial or lot. */
const quantitiesByNumber = (line?: AnyDocumentLine): Map<string, Big> =>
  new Map(
    lineDetails({ m_seriler: line?.m_seriler }).map(({ name, quantity }) => [
      name,
      productOrServiceOf(line ?? {}).takip === 'S' ? new Big(1) : quantity,
    ]),
  );

/** Those that a line had when it came. An order's are chosen here. */
function deliveredNumbersOf(context: DocumentContext, id: LineId, line: AnyDocumentLine): Map<string, Big> {
  if (cameWithDocument(context, id)) return quantitiesByNumber(context.session.findLineAtOpen(id));
  return hasRef(line._key_scf_irsaliye_kalemi) ? quantitiesByNumber(line) : new Map();
}

/**
 * An order or a dispatch note has brought it in, or another warehouse has sent it. Of what comes back only that which was picked from its
 * sale: it is counted by then, so that a scan is no further piece, and the others needn't be scanned. Services have no code.
 */
function isExpected(context: DocumentContext, id: LineId, line: AnyDocumentLine): boolean {
  const { setup } = context;
  if (!isProductLine(line)) return false;
  if (setup.subKind?.returnOf) return hasRef(line[returnedLineField(setup)]);
  return isFromOrder(line) || hasRef(line._key_scf_irsaliye_kalemi) || cameWithDocument(context, id);
}

function expectedGoodsIn(
  context: DocumentContext,
  lines: Map<LineId, AnyDocumentLine> = context.session.linesById(),
): Map<string, ExpectedGoods> {
  const expected = new Map<string, ExpectedGoods>();
  const { ordered: orderedByGoods = {} } = context.deliveryCheck.get() ?? {};
  for (const [id, line] of lines) {
    if (!isExpected(context, id, line)) continue;
    const wholeLine = { miktar: line.anamiktar ?? line.miktar };
    const brought = deliveredNumbersOf(context, id, line);
    const enteredHere = [...quantitiesByNumber(line)].map(([no, many]) => many.minus(brought.get(no) ?? 0));
    const numberedQuantity = enteredHere.reduce(
      (sum, many) => (many.gt(0) ? sum.plus(many) : sum),
      new Big(0),
    );
    for (const one of line.m_varyantlar?.length ? (line.m_varyantlar as Row[]) : [wholeLine]) {
      const goods = goodsIdOf(productKeyOf(line), one);
      const before = expected.get(goods);
      const quantity = toBigOrZero(one.miktar);
      const orderedQuantity = toBigOrZero(orderedByGoods[goods]?.[orderLineKeyOf(line)] ?? one.miktar);
      const variantName = detailName(one);
      expected.set(goods, {
        line,
        name: [lineName(line), variantName].filter(Boolean).join(' '),
        quantity: quantity.plus(before?.quantity ?? 0),
        numberedQuantity: numberedQuantity.plus(before?.numberedQuantity ?? 0),
        deliveredNumbers: new Map([
          ...(before?.deliveredNumbers ?? []),
          ...[...brought].map(
            ([no, many]) => [no, many.plus(before?.deliveredNumbers.get(no) ?? 0)] as const,
          ),
        ]),
        lines: [
          ...(before?.lines ?? []),
          { id, line, quantity, orderedQuantity, ...(variantName && { variantName }) },
        ],
      });
    }
  }
  return expected;
}

/** All of a stock that is expected, in whichever sizes. */
const expectedVariantsOf = (expected: Map<string, ExpectedGoods>, productKey: string): ExpectedGoods[] =>
  [...expected.values()].filter(({ line }) => productKeyOf(line) === productKey);

/** In the line's own unit, or in the main one where that would be 7 pieces of a box of 12. */
function formatInOneUnit(line: AnyDocumentLine, ...quantities: Big[]): { unit: string; texts: string[] } {
  const one = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar));
  const inLineUnit = quantities.map(it => (one.gt(0) ? it.div(one).round(6) : it));
  const isLineUnit = inLineUnit.every(it => it.eq(it.round(3)));
  const unit = (isLineUnit && lineUnits(line).unitName) || mainUnitName(line);
  return { unit, texts: (isLineUnit ? inLineUnit : quantities).map(it => formatNumber(it)) };
}

const sourceText = (line: AnyDocumentLine): string =>
  translate._(isFromOrder(line) ? 'Siparişten gelen:' : 'Belgede olan:');

/**
 * Whoever scans what came with an order may want to check it, and not to add as much again. Says whether these codes, which have just
 * been added, are meant so; undefined: that isn't known yet.
 */
export async function askIfScansAdd(
  context: DocumentContext,
  changes: LineChange<AnyDocumentLine>[],
  before: Map<LineId, AnyDocumentLine>,
): Promise<boolean | undefined> {
  if (context.deliveryCheck.get() || context.setup.subKind?.returnOf) return true;
  const expected = expectedGoodsIn(context, before);
  const addsToExpected = ({ line, addedQuantity }: LineChange<AnyDocumentLine>) =>
    addedQuantity.gt(0) && expectedVariantsOf(expected, productKeyOf(line)).length > 0;
  const { line } = changes.find(addsToExpected) ?? {};
  return !line || askIfCodesAdd(context, expected, line);
}

async function askIfCodesAdd(
  context: DocumentContext,
  expected: Map<string, ExpectedGoods>,
  line: AnyDocumentLine,
): Promise<boolean | undefined> {
  const variants = expectedVariantsOf(expected, productKeyOf(line));
  const { unit, texts } = formatInOneUnit(variants[0]!.line, sumField(variants, 'quantity'));
  const ask = translate._('Okuttuklarınız bunun kontrolü mü, yoksa eklensin mi?');
  const text = `${sourceText(variants[0]!.line)} ${texts} ${unit} ${lineName(line)}\n${ask}`;
  const title = isFromOrder(variants[0]!.line) ? 'Siparişte Var' : 'Belgede Var';
  const answer = await context.app.askUser(title, text, ['Kontrol', 'Ekle'], 'Warning');
  const had = Object.fromEntries(
    [...expected].map(([goods, { numberedQuantity }]) => [goods, numberedQuantity.toFixed()]),
  );
  if (answer) context.deliveryCheck.set({ checks: answer === 'Kontrol', read: {}, had });
  return answer ? answer === 'Ekle' : undefined;
}

interface CheckResult {
  logEntries: ScanLogText[];
  /** They aren't expected, and are added. */
  codesToAdd: ScanEntry[];
  /** Nobody could say what they are, or they are ordered in other sizes. */
  failedCodes: (ScanFailure & { entry: ScanEntry })[];
}

/** So much of these goods, or of one of their serials or lots, was scanned. */
const scannedQuantity = ({ deliveryCheck }: DocumentContext, one: Pick<CountedGoods, 'goods' | 'no'>): Big =>
  toBigOrZero(deliveryCheck.get()?.read[countIdOf(one)]);

/** So much of them was read by the serials and lots that they came with. */
const quantityScannedByNumber = (
  context: DocumentContext,
  goods: string,
  { deliveredNumbers }: ExpectedGoods,
): Big =>
  [...deliveredNumbers.keys()].reduce(
    (sum, no) => sum.plus(scannedQuantity(context, { goods, no })),
    new Big(0),
  );

/** So much of expected goods was read. */
function arrivedQuantity(context: DocumentContext, goods: string, expected: ExpectedGoods): Big {
  const { had = {} } = context.deliveryCheck.get() ?? {};
  const scanned = scannedQuantity(context, { goods });
  const byNumber = expected.numberedQuantity
    .minus(toBigOrZero(had[goods]))
    .plus(quantityScannedByNumber(context, goods, expected));
  return byNumber.gt(scanned) ? byNumber : scanned;
}

/**
 * Counts so many more of goods, and says how many there are now. What was weighed is what will be billed, whatever was ordered; what was
 * sent had its weight.
 */
async function addToCount(
  context: DocumentContext,
  counted: CountedGoods,
  addedQuantity: Big,
): Promise<string> {
  const { deliveryCheck } = context;
  const { goods, no, holds, isWeighed } = counted;
  const { read = {}, ...before } = deliveryCheck.get() ?? { checks: false };
  const total = addedQuantity.times(holds).plus(scannedQuantity(context, counted));
  deliveryCheck.set({ ...before, read: { ...read, [countIdOf(counted)]: total.toFixed() } });
  const expected = expectedGoodsIn(context).get(goods);
  if (!expected) return '';
  if (no)
    return [total, expected.deliveredNumbers.get(no) ?? new Big(0)]
      .map(many => formatNumber(many))
      .join(' / ');
  if (isWeighed && canChangeQuantity(context, goods, expected)) await writeScannedQuantity(context, goods);
  const expectedNow = expectedGoodsIn(context).get(goods)?.quantity ?? new Big(0);
  const isWritten = isWeighed && expectedNow.eq(total);
  const { texts } = formatInOneUnit(expected.line, total, isWritten ? expected.quantity : expectedNow);
  return `${sourceText(expected.line)} ${isWritten ? texts.toReversed().join(' → ') : texts.join(' / ')}`;
}

/** So much was meant of a scan that checks what came. False: it is none. */
export async function correctCheckedQuantity(
  context: DocumentContext,
  scanQueue: ScanQueue<any>,
  logEntry: ScanLogEntry,
  correctQuantity: string,
): Promise<boolean> {
  const counted = logEntry.of as CountedGoods;
  if (!counted.goods) return false;
  const detail = await addToCount(
    context,
    counted,
    toBigOrZero(correctQuantity).minus(toBigOrZero(logEntry.amount)),
  );
  scanQueue.writeLog({ amount: correctQuantity, detail }, logEntry.id);
  return true;
}

/**
 * Counts serials and lots that check what came with them: a transfer's, or those of a dispatch note. A lot without a quantity is all that
 * is left of it, as where it is entered.
 */
export async function checkSerialsAndLots(context: DocumentContext, rows: ScanEntry[]): Promise<CheckResult> {
  const result: CheckResult = { logEntries: [], codesToAdd: [], failedCodes: [] };
  const expected = context.setup.subKind?.returnOf
    ? new Map<string, ExpectedGoods>()
    : expectedGoodsIn(context);
  for (const entry of rows) {
    const no = String(entry.no).trim();
    const [goods, expectedItem] =
      [...expected].find(([, { deliveredNumbers }]) => deliveredNumbers.has(no)) ?? [];
    const isAdded =
      !expectedItem ||
      (context.deliveryCheck.get()
        ? !context.deliveryCheck.get()!.checks
        : await askIfCodesAdd(context, expected, expectedItem.line));
    if (isAdded) result.codesToAdd.push(entry);
    else if (isAdded === undefined) result.failedCodes.push({ entry });
    else {
      const of: CountedGoods = { goods: goods!, no, holds: '1' };
      const left = expectedItem!.deliveredNumbers.get(no)!.minus(scannedQuantity(context, of));
      const isSerial = productOrServiceOf(expectedItem!.line).takip === 'S';
      const many = isSerial || entry.miktar === undefined ? left : toBigOrZero(entry.miktar);
      result.logEntries.push({
        name: `${expectedItem!.name} ${no}`,
        detail: await addToCount(context, of, many),
        amount: many.toFixed(),
        unit: mainUnitName(expectedItem!.line),
        of,
      });
    }
  }
  return result;
}

/** Counts codes that check what came. */
export async function checkBarcodes(context: DocumentContext, rows: ScanEntry[]): Promise<CheckResult> {
  const result: CheckResult = { logEntries: [], codesToAdd: [], failedCodes: [] };
  const isReturn = !!context.setup.subKind?.returnOf;
  const { checks: isCheck, ordered } = context.deliveryCheck.get() ?? {};
  let expected = isReturn || isCheck ? expectedGoodsIn(context) : new Map<string, ExpectedGoods>();
  if (!expected.size && !ordered) return { ...result, codesToAdd: rows };
  for (const entry of rows) {
    const args = { barkodtipi: 'BARKOD', barkodlist: [entry.no] };
    const answer = await context.app.callServer<BarcodeResult[]>(methods.barkodOku, args, { silent: true });
    const [found] = rowsOf(answer) ?? [];
    const productKey = keyText(found?.stokkart?._key);
    // An assortment has several sizes.
    const variants: Partial<ScannedVariant>[] = found?.varyantbilgi?.length ? found.varyantbilgi : [{}];
    const goodsIds = variants.map(size => goodsIdOf(productKey, size));
    const restored = await restoreOrderLines(context, goodsIds);
    if (restored) expected = expectedGoodsIn(context);
    const isThere = goodsIds.every(goods => expected.has(goods));
    // Another size comes back without its sale, and "-1" takes out what was picked.
    const isOther = isReturn && (!isThere || toBigOrZero(entry.miktar).lt(0));
    if (answer.state === 'unknown') result.failedCodes.push({ ...lookupFailure(answer), entry });
    else if (restored && restored.state !== 'done')
      result.failedCodes.push({ ...lookupFailure(restored), entry });
    else if (!found || !expectedVariantsOf(expected, productKey).length || isOther)
      result.codesToAdd.push(entry);
    else if (!isThere) result.failedCodes.push({ reason: translate._('Siparişte bu varyant yok.'), entry });
    else {
      const unit = found.stokkart?.m_birimler?.find(one => sameKey(one._key, found._key_secilibirim));
      const weight = parseWeight(String(entry.no), found);
      for (const size of variants) {
        const goods = goodsIdOf(productKey, size);
        const { line, name } = expected.get(goods)!;
        // Sizes are told in the main unit.
        const isSize = size.miktar !== undefined;
        const holds = isSize ? '1' : mainUnitsPerUnit(unit).toFixed();
        const isWeighed = !!weight && isFromOrder(line);
        const of: CountedGoods = { goods, holds, ...(isWeighed && { isWeighed }) };
        const many = toBigOrZero(entry.miktar).times(size.miktar ?? weight ?? 1);
        result.logEntries.push({
          name,
          detail: await addToCount(context, of, many),
          amount: many.toFixed(),
          unit: (!isSize && unit?._key_sis_stok_birim_listesi?.birimadi) || mainUnitName(line),
          of,
        });
      }
    }
  }
  return result;
}

/**
 * Whether its lines can take another quantity. Those of a dispatch note say what has left. Of several serials or lots nobody knows
 * which didn't come, unless they were read themselves.
 */
const canChangeQuantity = (context: DocumentContext, goods: string, expected: ExpectedGoods): boolean =>
  expected.lines.every(
    ({ line, variantName }) =>
      !lineLockOf(context.setup, line).locked &&
      !hasRef(line._key_scf_irsaliye_kalemi) &&
      (variantName || lineDetails(line).length < 2 || isScannedByNumber(context, goods, expected)),
  );
const isScannedByNumber = (context: DocumentContext, goods: string, expected: ExpectedGoods): boolean =>
  quantityScannedByNumber(context, goods, expected).gt(0) && scannedQuantity(context, { goods }).eq(0);

/** What was left out has come after all: its order's lines come in again. Undefined: none is missing. */
async function restoreOrderLines(
  context: DocumentContext,
  goods: string[],
): Promise<CallOutcome<any> | undefined> {
  const { session, deliveryCheck } = context;
  const { ordered = {} } = deliveryCheck.get() ?? {};
  const orderLineKeys = new Set(goods.flatMap(one => Object.keys(ordered[one] ?? {})));
  const missingKeys = () =>
    [...orderLineKeys].filter(key => !session.lines.some(line => orderLineKeyOf(line) === key));
  if (!missingKeys().length) return undefined;
  // An earlier try can have brought them in, though nobody has heard of it.
  if (!(await context.ensureSession()) || !(await session.syncWithServer())) return { state: 'unknown' };
  const args = { keyler: missingKeys(), aktarim_tipi: 'siparishareketi' };
  if (!args.keyler.length) return { state: 'done', reply: { code: 200 } };
  return callInLiveSession(context, () => session.callMethod(methods.tsifmFisAktar, args, 'document'));
}

/** How many main units are one of a line's own: a box of twelve. */
const mainUnitsPerLineUnit = (line: AnyDocumentLine): Big => {
  const one = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar)).round(6);
  return one.gt(0) ? one : new Big(1);
};

/**
 * What of the goods that came belongs to which of their lines: whole boxes first, then pieces. What is missing is left out of the last
 * ones, and what is over is sold, and no part of a gift.
 */
function divideAmongLines({ lines }: ExpectedGoods, arrived: Big): Big[] {
  let remaining = arrived;
  const shares = lines.map(({ line, orderedQuantity }, at) => {
    const unitSize = mainUnitsPerLineUnit(line);
    const possible = remaining.lt(orderedQuantity) ? remaining : orderedQuantity;
    const isWhole = lines.slice(at + 1).some(later => mainUnitsPerLineUnit(later.line).lt(unitSize));
    const share = isWhole ? possible.div(unitSize).round(0, Big.roundDown).times(unitSize) : possible;
    remaining = remaining.minus(share);
    return share;
  });
  const prices = lines.map(({ line }) => toBigOrZero(line.birimfiyati).div(mainUnitsPerLineUnit(line)));
  const dearest = prices.reduce((best, price, at) => (price.gt(prices[best]!) ? at : best), 0);
  return shares.with(dearest, shares[dearest]!.plus(remaining));
}

/** So much of goods the lines can take: what was read, and no more than was ordered where the server refuses that. */
function quantityToWrite(context: DocumentContext, goods: string, expected: ExpectedGoods): Big {
  const arrived = arrivedQuantity(context, goods, expected);
  const ordered = sumField(expected.lines, 'orderedQuantity');
  // How much the order had for a stored line, nobody knows any more.
  const isLimited =
    isNewOrCopy(context.setup) &&
    isFromOrder(expected.line) &&
    context.setup.parameter(quantityCheckParameter(context.setup)) === '3';
  return isLimited && arrived.gt(ordered) ? ordered : arrived;
}

/** So much of each serial or lot was read for one of the lines: what is missing is left out of the last ones. */
function scannedDetailsOf(
  context: DocumentContext,
  goods: string,
  { lines, deliveredNumbers }: ExpectedGoods,
  lineIndex: number,
): LineDetail[] {
  const quantitiesOfLines = lines.map(({ line }) => quantitiesByNumber(line));
  const details = lineDetails(lines[lineIndex]!.line).filter(({ name }) => deliveredNumbers.has(name));
  return details.map(detail => {
    const before = quantitiesOfLines
      .slice(0, lineIndex)
      .reduce((sum, one) => sum.plus(one.get(detail.name) ?? 0), new Big(0));
    const left = scannedQuantity(context, { goods, no: detail.name }).minus(before);
    const isLast = !quantitiesOfLines.slice(lineIndex + 1).some(one => one.has(detail.name));
    return {
      ...detail,
      quantity: left.lt(0) ? new Big(0) : isLast || left.lt(detail.quantity) ? left : detail.quantity,
    };
  });
}

/** Puts into the lines what was read of goods, and says what became of them: what is left out stays open in its order. */
async function writeScannedQuantity(context: DocumentContext, goods: string): Promise<string | undefined> {
  const { session, app, deliveryCheck } = context;
  const expected = expectedGoodsIn(context).get(goods);
  if (!expected) return undefined;
  const { line: first, name, lines } = expected;
  if (isFromOrder(first)) {
    const { ordered = {}, ...before } = deliveryCheck.get()!;
    const own = lines.map(({ line, orderedQuantity: many }) => [orderLineKeyOf(line), many.toFixed()]);
    const all = { ...ordered[goods], ...Object.fromEntries(own) };
    deliveryCheck.set({ ...before, ordered: { ...ordered, [goods]: all } });
  }
  const shares = divideAmongLines(expected, quantityToWrite(context, goods, expected));
  const isByNumber = isScannedByNumber(context, goods, expected);
  for (const [at, { id, line, quantity, variantName }] of lines.entries()) {
    if (isByNumber) {
      await setDetailQuantities(context, id, scannedDetailsOf(context, goods, expected, at));
      continue;
    }
    const all = shares[at]!;
    if (all.eq(quantity)) continue;
    const part = lineDetails(line).find(one => !variantName || one.name === variantName);
    // A size can only come back to a line that still names it.
    if (part) await setDetailQuantities(context, id, [{ ...part, quantity: all }], !!variantName);
    else {
      const more = all.minus(quantity).div(mainUnitsPerLineUnit(line));
      showRefusal(
        app,
        await callWithRetry(context, () => session.addQuantity(id, more.round(10)), session.wasCarriedOut),
      );
    }
  }
  const quantityNow = expectedGoodsIn(context).get(goods)?.quantity ?? new Big(0);
  // What still differs is named as that.
  if (quantityNow.eq(expected.quantity) || !quantityNow.eq(arrivedQuantity(context, goods, expected)))
    return undefined;
  const ordered = Object.values(deliveryCheck.get()?.ordered?.[goods] ?? {});
  const openInOrder = ordered.reduce<Big>((sum, many) => sum.plus(many), new Big(0)).minus(quantityNow);
  const { unit, texts } = formatInOneUnit(first, quantityNow, openInOrder);
  const [written, left] = texts.map(many => `${many} ${unit}`.trim());
  if (openInOrder.lte(0))
    return quantityNow.gt(0)
      ? translate._('%s: %s yazıldı', { r: [name, written!] })
      : `${name}: ${translate._('belgeden çıkarıldı')}`;
  return quantityNow.gt(0)
    ? translate._('%s: %s yazıldı, %s siparişte açık kalacak', { r: [name, written!, left!] })
    : translate._('%s: %s siparişte açık kalacak', { r: [name, left!] });
}

/**
 * Of what was checked, the goods of which more or fewer came: "Süt: 10 Koli kaydedilecek, 8 okutuldu". What was read can take the place
 * of what stands there.
 */
export function warnOfDeliveryDifferences(context: DocumentContext): readonly RuleAnswer[] {
  const { checks } = context.deliveryCheck.get() ?? {};
  const isReturn = !!context.setup.subKind?.returnOf;
  const expected = expectedGoodsIn(context);
  const isAnyRead = [...expected].some(([goods, expectedItem]) =>
    arrivedQuantity(context, goods, expectedItem).gt(0),
  );
  const differences = [...expected].flatMap(([goods, expectedItem]) => {
    const arrived = arrivedQuantity(context, goods, expectedItem);
    // Pieces are an endless fraction of their box.
    if (
      arrived.eq(expectedItem.quantity.round(6)) ||
      !(checks || (isReturn && arrived.gt(expectedItem.quantity)))
    )
      return [];
    const { unit, texts } = formatInOneUnit(expectedItem.line, expectedItem.quantity, arrived);
    const r = [expectedItem.name, `${texts[0]} ${unit}`.trim(), texts[1]!];
    const writeAction = { text: 'Okutulanı Yaz', apply: () => writeScannedQuantity(context, goods) };
    const written = quantityToWrite(context, goods, expectedItem);
    const text = [
      translate._('%s: %s kaydedilecek, %s okutuldu', { r }),
      written.lt(arrived) && translate._('siparişten fazlası kaydedilemez'),
    ];
    const canWrite =
      isAnyRead && canChangeQuantity(context, goods, expectedItem) && !written.eq(expectedItem.quantity);
    return warning(text.filter(Boolean).join(', '), canWrite ? writeAction : undefined);
  });
  return [...differences, ...(checks ? warnOfUnexpectedLines(context) : [])];
}

/** What came beside it. Gifts are given here. */
function warnOfUnexpectedLines(context: DocumentContext): readonly RuleAnswer[] {
  const isBrought = (line: AnyDocumentLine) => isProductLine(line) && !hasRef(line._key_scf_promosyon);
  const lines = [...context.session.linesById()].filter(([, line]) => isBrought(line));
  const others = lines.filter(([id, line]) => !isExpected(context, id, line));
  const text = lines.some(([, line]) => isFromOrder(line))
    ? '%s: siparişte yok, %s kaydedilecek'
    : '%s: belgede yoktu, %s kaydedilecek';
  return others.map(([, line]) => {
    const { unit, texts } = formatInOneUnit(line, toBigOrZero(line.anamiktar ?? line.miktar));
    return warning(translate._(text, { r: [lineName(line), `${texts} ${unit}`.trim()] }));
  });
}

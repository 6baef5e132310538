import { keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentLine } from '@/core/records/documents';
import type { BarcodeResult, ScannedVariant } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { type CallOutcome, rowsOf } from '@/core/webservice';
import type { DocumentContext } from '@/documents/documentContext';
import { hasRef, isNewOrCopy, keyTextOf, returnedLineField, sameRef } from '@/documents/documentSetup';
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
import type { LineId, Row } from '@/framework/session/editingSession';
import { CODES_FIELD } from '@/framework/session/editLog';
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
import type { LineChange } from '@/framework/session/localRecord';
import { CARDS_FIELD } from '@/framework/session/syncedRecord';
import { isIncoming } from './codeCollection';
import { setDetailQuantities } from './lineReductions';

/**
 * What scans of goods mean that an order or another document has brought into this one, as the user has said once.
 * Stored with the document's draft. Devices store it, so its fields keep their names.
 */
export interface DeliveryCheck {
  /** True: scans count what has come. False: they add further pieces. On returns they count whatever stands here. */
  checks: boolean;
  /** Scanned quantity in main units, by `countIdOf`. */
  read: Record<string, string>;
  /**
   * Ordered quantity, by goods and by key of the order's line. Only for goods whose scanned quantity was written into
   * the document: what was left out can still come.
   */
  ordered?: Record<string, Record<string, string>>;
}

const productKeyOf = (line: AnyDocumentLine): string => keyText(keyOf(productOrServiceOf(line)));

/** Fields with the features of a variant, such as size and colour. */
const FEATURE_FIELDS = [1, 2, 3, 4, 5, 6, 7, 8, 9].map(n => `_key_scf_stokkart_ozellik${n}`);

/**
 * Returns an id for a product or, with `variant`, for one of its variants: the product's key and those of the variant's
 * features.
 */
const goodsIdOf = (productKey: string, variant: Row = {}): string =>
  [productKey, ...FEATURE_FIELDS.map(name => (hasRef(variant[name]) ? keyTextOf(variant[name]) : ''))]
    .join(' ')
    .trim();
/** Returns the `goodsIdOf` of each variant on a line; of its product if it has none. */
export const goodsInLine = (line: AnyDocumentLine): string[] =>
  (line.m_varyantlar?.length ? line.m_varyantlar : [{}]).map(one => goodsIdOf(productKeyOf(line), one));
/** Returns the `goodsIdOf` of each variant that a barcode stands for; of its product if it names none. */
export const goodsOfBarcode = ({ stokkart, varyantbilgi }: BarcodeResult): string[] =>
  (varyantbilgi?.length ? varyantbilgi : [{}]).map(size => goodsIdOf(keyText(stokkart?._key), size));

/**
 * What was counted by a scan, so that its quantity can be corrected later. Devices store it, so its fields keep their
 * names.
 */
interface CountedGoods {
  /** As `goodsIdOf` returns it. */
  goods: string;
  /** Serial or lot number, if that was scanned. */
  no?: string;
  /** Main units in one piece of the scanned unit: "12" for a box of twelve. */
  holds: string;
  /** Its barcode had the weight. */
  isWeighed?: boolean;
}

/** Returns the id under which the scanned quantity is stored: the goods' own, or that of one serial or lot. */
const countIdOf = ({ goods, no }: Pick<CountedGoods, 'goods' | 'no'>): string =>
  no ? `${goods} #${no}` : goods;

/**
 * A product or variant that came into the document by an order, a dispatch note or another warehouse. Quantities are in
 * main units.
 */
interface ExpectedGoods {
  /** The last of its lines. */
  line: AnyDocumentLine;
  name: string;
  /** Quantity in the document at present. */
  quantity: Big;
  /** Quantity for which serials or lots have been entered in this document, beyond those that it came with. */
  numberedQuantity: Big;
  /** Serials and lots that it came with, with their quantities. */
  deliveredNumbers: Map<string, Big>;
  /** All lines that contain it. */
  lines: {
    id: LineId;
    line: AnyDocumentLine;
    quantity: Big;
    /** Quantity that the line had before the scanned one was written into it. */
    orderedQuantity: Big;
    /** Name of the variant on this line. Undefined without variants. */
    variantName?: string;
  }[];
}

/** Returns whether goods go back to whom they came from, whether they were sold or bought. */
const isReturn = ({ setup }: Pick<DocumentContext, 'setup'>): boolean => !!setup.subKind?.returnOf;
/** Returns whether scans check expected goods: always on returns. Undefined as long as the user hasn't been asked. */
const areScansChecks = (context: DocumentContext): boolean | undefined =>
  isReturn(context) || context.deliveryCheck.get()?.checks;

/** Returns false for services. */
export const isProductLine = ({ kalemturu }: { kalemturu?: string }): boolean =>
  !kalemturu || kalemturu === 'MLZM';
const isFromOrder = (line: AnyDocumentLine): boolean => hasRef(line._key_scf_siparis_kalemi);
/** Returns "" if the line wasn't made from an order. */
const orderLineKeyOf = (line: AnyDocumentLine): string => keyTextOf(line._key_scf_siparis_kalemi);

/**
 * Returns whether the line was already in a stored document that brings goods in: from another warehouse, or entered by
 * the office from a supplier's paper. Whoever scans now sees whether they have come. False for a new document.
 */
const cameWithDocument = ({ setup, session }: DocumentContext, id: LineId): boolean =>
  !isNewOrCopy(setup) &&
  (hasRef(session.document?._key_sis_depo_dest) || isIncoming(setup.type, setup.turu)) &&
  !!session.findLineAtOpen(id);

/** Returns the quantity of each serial or lot on a line, by its number: 1 for a serial. Empty if it has none. */
const quantitiesByNumber = (line?: AnyDocumentLine): Map<string, Big> =>
  new Map(
    lineDetails({ m_seriler: line?.m_seriler }).map(({ name, quantity }) => [
      name,
      productOrServiceOf(line ?? {}).takip === 'S' ? new Big(1) : quantity,
    ]),
  );

/**
 * Returns the line's serials and lots that weren't scanned, typed or picked since the document was opened, with their
 * quantities. Leaves out all that begin like a range of serials that was entered.
 */
function numbersNotEnteredHere({ session }: DocumentContext, line: AnyDocumentLine): Map<string, Big> {
  const numbers = quantitiesByNumber(line);
  if (!numbers.size) return numbers;
  const codes: ScanEntry[] = session.editLogWithUnanswered.steps.flatMap(
    ({ fields }) => fields[CODES_FIELD] ?? [],
  );
  const entered = new Set(codes.map(({ no }) => String(no).trim()));
  const ranges = codes.flatMap(({ start }) => (start ? String(start).trim().replace(/\d+$/, '') : []));
  return new Map(
    [...numbers].filter(([no]) => !entered.has(no) && !ranges.some(beginning => no.startsWith(beginning))),
  );
}

/**
 * Returns the serials and lots that the line came with, with their quantities, by number: those that it had when the
 * document was opened, or that an order, a dispatch note or, on a return, the sale has brought.
 */
function deliveredNumbersOf(context: DocumentContext, id: LineId, line: AnyDocumentLine): Map<string, Big> {
  const { setup, session } = context;
  const lineAtOpen = session.findLineAtOpen(id);
  if (cameWithDocument(context, id)) return quantitiesByNumber(lineAtOpen);
  if (hasRef(line._key_scf_irsaliye_kalemi)) return quantitiesByNumber(line);
  if (!isReturn(context))
    return lineAtOpen ? quantitiesByNumber(lineAtOpen) : numbersNotEnteredHere(context, line);
  const link = returnedLineField(setup);
  const addedLines: Row[] = session.editLogWithUnanswered.steps.flatMap(
    ({ fields }) => fields[CARDS_FIELD] ?? [],
  );
  const before = lineAtOpen ?? addedLines.findLast(row => sameRef(row[link], line[link]));
  return quantitiesByNumber({ ...line, m_seriler: before?.m_seriler });
}

/**
 * Returns whether scans of the line's product can check it instead of adding more: it comes from an order or a dispatch
 * note, or was in a stored document that brings goods in. On a return only if it was made from a sale or a dispatch
 * note. Never for services.
 */
function isExpected(context: DocumentContext, id: LineId, line: AnyDocumentLine): boolean {
  if (!isProductLine(line)) return false;
  if (hasRef(line._key_scf_irsaliye_kalemi)) return true;
  return isReturn(context)
    ? hasRef(line[returnedLineField(context.setup)])
    : isFromOrder(line) || cameWithDocument(context, id);
}

/**
 * Returns the goods that scans can check, by `goodsIdOf`: each product or variant once, with the quantities of all its
 * lines. Empty if there are none. `lines`: by default the document's present ones.
 */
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

/** Returns all expected variants of a product; the product itself if it has none. */
const expectedVariantsOf = (expected: Map<string, ExpectedGoods>, productKey: string): ExpectedGoods[] =>
  [...expected.values()].filter(({ line }) => productKeyOf(line) === productKey);

/**
 * Returns quantities, which are in main units, as texts in one unit: { unit: 'Koli', texts: ['2', '3'] }. That is the
 * line's own or, if one of them isn't a plain number there (7 pieces of a box of 12), the main unit.
 */
function formatInOneUnit(line: AnyDocumentLine, ...quantities: Big[]): { unit: string; texts: string[] } {
  const one = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar));
  const inLineUnit = quantities.map(it => (one.gt(0) ? it.div(one).round(6) : it));
  const isLineUnit = inLineUnit.every(it => it.eq(it.round(3)));
  const unit = (isLineUnit && lineUnits(line).unitName) || mainUnitName(line);
  return { unit, texts: (isLineUnit ? inLineUnit : quantities).map(it => formatNumber(it)) };
}

/** Returns what the user reads before a quantity: from the order, or from this document. */
const sourceText = (line: AnyDocumentLine): string =>
  translate._(isFromOrder(line) ? 'Siparişten gelen:' : 'Belgede olan:');

/**
 * Call it after codes have added goods. If the document had these from an order or another document, asks the user once
 * whether he wants to add more (true) or to check what has come (false); undefined if he leaves. Takes nothing back:
 * the caller does, unless it is true. True without asking for other goods, on returns, and once he has answered.
 */
export async function askIfScansAdd(
  context: DocumentContext,
  changes: LineChange<AnyDocumentLine>[],
  before: Map<LineId, AnyDocumentLine>,
): Promise<boolean | undefined> {
  if (context.deliveryCheck.get() || isReturn(context)) return true;
  const expected = expectedGoodsIn(context, before);
  const addsToExpected = ({ line, addedQuantity }: LineChange<AnyDocumentLine>) =>
    addedQuantity.gt(0) && expectedVariantsOf(expected, productKeyOf(line)).length > 0;
  const { line } = changes.find(addsToExpected) ?? {};
  return !line || askIfCodesAdd(context, expected, line);
}

/**
 * Asks the user whether scans add to these expected goods (true) or check them (false), and keeps the answer in
 * `deliveryCheck` for the whole document. Undefined if he leaves: then he is asked again at the next scan.
 */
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
  if (answer) context.deliveryCheck.set({ checks: answer === 'Kontrol', read: {} });
  return answer ? answer === 'Ekle' : undefined;
}

/** What has become of codes that may check expected goods. */
export interface CheckResult {
  /** For codes that were counted. */
  logEntries: ScanLogText[];
  /** Codes that check nothing: the caller adds them. */
  codesToAdd: ScanEntry[];
  /** Codes that were neither counted nor can be added: no answer, or the order has other variants of the product. */
  failedCodes: (ScanFailure & { entry: ScanEntry })[];
}

/** Returns how much of these goods, or of one of their serials or lots, was scanned, in main units. 0 if none was. */
const scannedQuantity = ({ deliveryCheck }: DocumentContext, one: Pick<CountedGoods, 'goods' | 'no'>): Big =>
  toBigOrZero(deliveryCheck.get()?.read[countIdOf(one)]);

/** Returns how much was scanned by the serials and lots that the goods came with. */
const quantityScannedByNumber = (
  context: DocumentContext,
  goods: string,
  { deliveredNumbers }: ExpectedGoods,
): Big =>
  [...deliveredNumbers.keys()].reduce(
    (sum, no) => sum.plus(scannedQuantity(context, { goods, no })),
    new Big(0),
  );

/**
 * Returns how much of the goods has come, in main units: what was scanned by barcode or by number, whichever is more.
 */
function arrivedQuantity(context: DocumentContext, goods: string, expected: ExpectedGoods): Big {
  const scanned = scannedQuantity(context, { goods });
  const byNumber = expected.numberedQuantity.plus(quantityScannedByNumber(context, goods, expected));
  return byNumber.gt(scanned) ? byNumber : scanned;
}

/**
 * Returns whether the weight on a label is written into the document at once: for goods from an order, and for those
 * that were selected for a return. Not if these are from several sales or were in a stored return: then nobody knows
 * yet which line further labels belong to, or which labels were scanned before.
 */
const isPaidByWeight = (
  context: DocumentContext,
  { line, lines: [first, another] }: ExpectedGoods,
): boolean =>
  isFromOrder(line) || (isReturn(context) && !another && !context.session.findLineAtOpen(first!.id));

/** Adds to the scanned quantity, in main units, and returns what it is now. The document stays as it is. */
function countScanned(
  context: DocumentContext,
  goods: Pick<CountedGoods, 'goods' | 'no'>,
  addedQuantity: Big,
): Big {
  const { read = {}, ...before } = context.deliveryCheck.get() ?? { checks: false };
  const total = addedQuantity.plus(scannedQuantity(context, goods));
  context.deliveryCheck.set({ ...before, read: { ...read, [countIdOf(goods)]: total.toFixed() } });
  return total;
}

/**
 * Counts the goods of a line that was scanned into a return and then deleted, because the line of their sale has taken
 * its place.
 */
export function countReplacedLine(context: DocumentContext, line: AnyDocumentLine): void {
  const numbers = quantitiesByNumber(line);
  const [product] = goodsInLine(line) as [string];
  for (const [no, quantity] of numbers) countScanned(context, { goods: product, no }, quantity);
  if (numbers.size) return;
  const variants: Row[] = line.m_varyantlar?.length ? line.m_varyantlar : [{ miktar: line.anamiktar }];
  for (const [at, goods] of goodsInLine(line).entries())
    countScanned(context, { goods }, toBigOrZero(variants[at]!.miktar));
}

/**
 * Adds to the scanned quantity, and returns the result for the scan log: "Siparişten gelen: 8 / 10". The document stays
 * as it is, except for weighed goods, whose weight is what is paid: "10 → 9,8". "" if they aren't in the document any
 * more. `addedQuantity`: in scanned units, below 0 to take some back.
 */
async function addToCount(
  context: DocumentContext,
  counted: CountedGoods,
  addedQuantity: Big,
): Promise<string> {
  const { goods, no, holds, isWeighed } = counted;
  const total = countScanned(context, counted, addedQuantity.times(holds));
  const expected = expectedGoodsIn(context).get(goods);
  if (!expected) return '';
  if (no)
    return [total, expected.deliveredNumbers.get(no) ?? new Big(0)]
      .map(many => formatNumber(many))
      .join(' / ');
  // On a return the line would be deleted with the price of its sale, and the next label couldn't bring it back.
  const isLineKept = total.gt(0) || !isReturn(context);
  if (isWeighed && isLineKept && canChangeQuantity(context, goods, expected))
    await writeScannedQuantity(context, goods);
  const expectedNow = expectedGoodsIn(context).get(goods)?.quantity ?? new Big(0);
  const isWritten = isWeighed && expectedNow.eq(total);
  const { texts } = formatInOneUnit(expected.line, total, isWritten ? expected.quantity : expectedNow);
  return `${sourceText(expected.line)} ${isWritten ? texts.toReversed().join(' → ') : texts.join(' / ')}`;
}

/**
 * Corrects how much one scan has counted, also in the scan log, if it has checked expected goods. Returns false, and
 * does nothing, if it has added goods instead: the caller then corrects those. `correctQuantity`: the right one, not
 * the difference.
 */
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
 * Adds a serial again to the line that it came with. Doesn't ask the user, and the caller shows a refusal. Undefined if
 * it is still there.
 */
async function restoreSerial(
  context: DocumentContext,
  { lines }: ExpectedGoods,
  no: string,
): Promise<CallOutcome<any> | undefined> {
  const { session } = context;
  if (lines.some(({ line }) => quantitiesByNumber(line).has(no))) return undefined;
  const { id } = lines.find(one => deliveredNumbersOf(context, one.id, one.line).has(no))!;
  const add = () => session.scanCodes('multi_serial', [{ no, miktar: '1', turu: 'S' }], id);
  return callWithRetry(context, add, session.wasCarriedOut);
}

/** Finds the goods that came with this serial or lot, with their `goodsIdOf`. */
const findGoodsWithNumber = (expected: Map<string, ExpectedGoods>, { no }: ScanEntry) =>
  [...expected].find(([, { deliveredNumbers }]) => deliveredNumbers.has(String(no).trim()));

/**
 * Returns whether a code such as "-1" takes goods out of a return that were selected for it. If any of them were
 * scanned, it takes back a scan.
 */
const removesSelected = (
  context: DocumentContext,
  { miktar }: ScanEntry,
  counted: Pick<CountedGoods, 'goods' | 'no'>[],
): boolean =>
  isReturn(context) && toBigOrZero(miktar).lt(0) && !counted.some(one => scannedQuantity(context, one).gt(0));

/**
 * Counts scanned serials and lots that the document's goods came with. A lot without a quantity counts as all that is
 * left of it. Before the first one asks the user, once for the document and never on returns, whether scans check or
 * add; if he leaves, it is in `failedCodes`. A serial that was taken off its line comes back there.
 */
export async function checkSerialsAndLots(context: DocumentContext, rows: ScanEntry[]): Promise<CheckResult> {
  const result: CheckResult = { logEntries: [], codesToAdd: [], failedCodes: [] };
  const expected = expectedGoodsIn(context);
  for (const entry of rows) {
    const no = String(entry.no).trim();
    const [goods, expectedItem] = findGoodsWithNumber(expected, entry) ?? [];
    const isCheck = areScansChecks(context);
    const isAdded =
      !expectedItem ||
      removesSelected(context, entry, [{ goods: goods!, no }]) ||
      (isCheck === undefined ? await askIfCodesAdd(context, expected, expectedItem.line) : !isCheck);
    if (isAdded) result.codesToAdd.push(entry);
    else if (isAdded === undefined) result.failedCodes.push({ entry });
    else {
      const of: CountedGoods = { goods: goods!, no, holds: '1' };
      const scanned = scannedQuantity(context, of);
      const left = expectedItem!.deliveredNumbers.get(no)!.minus(scanned);
      const isSerial = productOrServiceOf(expectedItem!.line).takip === 'S';
      const typed = entry.miktar === undefined ? left : toBigOrZero(entry.miktar);
      const isTakenBack = typed.lt(0);
      const ofSerial = isTakenBack ? scanned.times(-1) : left;
      const many = isSerial ? ofSerial : typed;
      const restored = isSerial && !isTakenBack ? await restoreSerial(context, expectedItem!, no) : undefined;
      if (restored && restored.state !== 'done') {
        result.failedCodes.push({ ...lookupFailure(restored), entry });
        continue;
      }
      result.logEntries.push({
        name: `${expectedItem!.name} ${no}`,
        detail: await addToCount(context, of, many),
        amount: many.toFixed(),
        unit: mainUnitName(expectedItem!.line),
        of: isSerial ? undefined : of,
      });
    }
  }
  return result;
}

/**
 * Counts scanned barcodes whose goods are expected, on returns or if the user has said that scans check them. Only then
 * asks the server what each code is; asks the user nothing. A serial or lot that the goods came with is checked as
 * `checkSerialsAndLots` does it, unless it is also a barcode; without a quantity a lot counts one.
 */
export async function checkBarcodes(context: DocumentContext, rows: ScanEntry[]): Promise<CheckResult> {
  const result: CheckResult = { logEntries: [], codesToAdd: [], failedCodes: [] };
  const { ordered } = context.deliveryCheck.get() ?? {};
  const all = expectedGoodsIn(context);
  const numbers = new Set(rows.filter(entry => findGoodsWithNumber(all, entry)));
  let expected = areScansChecks(context) ? all : new Map<string, ExpectedGoods>();
  if (!expected.size && !ordered && !numbers.size) return { ...result, codesToAdd: rows };
  for (const entry of rows) {
    const args = { barkodtipi: 'BARKOD', barkodlist: [entry.no] };
    const answer = await context.app.callServer<BarcodeResult[]>(methods.barkodOku, args, { silent: true });
    const [found] = rowsOf(answer) ?? [];
    const productKey = keyText(found?.stokkart?._key);
    // One barcode can stand for several variants, such as an assortment of sizes.
    const variants: Partial<ScannedVariant>[] = found?.varyantbilgi?.length ? found.varyantbilgi : [{}];
    const goodsIds = goodsOfBarcode(found ?? {});
    const restored = await restoreOrderLines(context, goodsIds);
    if (restored) expected = expectedGoodsIn(context);
    const isThere = goodsIds.every(goods => expected.has(goods));
    const counted = goodsIds.map(goods => ({ goods }));
    // On a return another variant is added without a sale.
    const isOther = (isReturn(context) && !isThere) || removesSelected(context, entry, counted);
    if (answer.state === 'unknown') result.failedCodes.push({ ...lookupFailure(answer), entry });
    else if (restored && restored.state !== 'done')
      result.failedCodes.push({ ...lookupFailure(restored), entry });
    else if (!found && numbers.has(entry)) {
      const number = { ...entry, miktar: entry.miktar ?? '1' };
      const { logEntries, codesToAdd, failedCodes } = await checkSerialsAndLots(context, [number]);
      result.logEntries.push(...logEntries);
      if (codesToAdd.length)
        result.failedCodes.push({ reason: translate._('Bu bir barkod değil, seri ya da lot.'), entry });
      else if (failedCodes.length) result.failedCodes.push({ ...failedCodes[0], entry });
    } else if (!found || !expectedVariantsOf(expected, productKey).length || isOther)
      result.codesToAdd.push(entry);
    else if (!isThere) result.failedCodes.push({ reason: translate._('Siparişte bu varyant yok.'), entry });
    else {
      const unit = found.stokkart?.m_birimler?.find(one => sameKey(one._key, found._key_secilibirim));
      const weight = parseWeight(String(entry.no), found);
      for (const [at, size] of variants.entries()) {
        const goods = goodsIds[at]!;
        const expectedItem = expected.get(goods)!;
        const { line, name } = expectedItem;
        // Quantities of variants are in the main unit.
        const isSize = size.miktar !== undefined;
        const holds = isSize ? '1' : mainUnitsPerUnit(unit).toFixed();
        const isWeighed = !!weight && isPaidByWeight(context, expectedItem);
        const of: CountedGoods = { goods, holds, ...(isWeighed && { isWeighed }) };
        const many = toBigOrZero(entry.miktar ?? '1').times(size.miktar ?? weight ?? 1);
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
 * Returns whether the scanned quantity can be written into all lines of these goods. False for locked lines, for those
 * from a dispatch note, and if a line has several serials or lots that weren't scanned themselves.
 */
const canChangeQuantity = (context: DocumentContext, goods: string, expected: ExpectedGoods): boolean =>
  expected.lines.every(
    ({ line, variantName }) =>
      !lineLockOf(context.setup, line).locked &&
      !hasRef(line._key_scf_irsaliye_kalemi) &&
      (variantName || lineDetails(line).length < 2 || isScannedByNumber(context, goods, expected)),
  );
/** Returns whether the goods were scanned by their serials or lots only. */
const isScannedByNumber = (context: DocumentContext, goods: string, expected: ExpectedGoods): boolean =>
  quantityScannedByNumber(context, goods, expected).gt(0) && scannedQuantity(context, { goods }).eq(0);

/**
 * Transfers lines from the order again that were left out of the document, because their goods have come after all.
 * Doesn't ask the user, and the caller shows a refusal. Undefined if none of them is missing.
 */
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
  // An earlier try without an answer may have added them.
  if (!(await context.ensureSession()) || !(await session.syncWithServer())) return { state: 'unknown' };
  const args = { keyler: missingKeys(), aktarim_tipi: 'siparishareketi' };
  if (!args.keyler.length) return { state: 'done', reply: { code: 200 } };
  return callInLiveSession(context, () => session.callMethod(methods.tsifmFisAktar, args, 'document'));
}

/** Returns how many main units are in one of the line's own: 12 for a box of twelve. 1 without quantities. */
export const mainUnitsPerLineUnit = (line: AnyDocumentLine): Big => {
  const one = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar)).round(6);
  return one.gt(0) ? one : new Big(1);
};

/**
 * Returns for each line how much of the arrived quantity belongs to it, in main units. Lines in larger units get whole
 * ones. What is missing is taken from the last lines; what is too much goes to the dearest, not to a gift.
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

/**
 * Returns the arrived quantity in main units. For a new document no more than was ordered, if the company's parameters
 * forbid that.
 */
function quantityToWrite(context: DocumentContext, goods: string, expected: ExpectedGoods): Big {
  const arrived = arrivedQuantity(context, goods, expected);
  const ordered = sumField(expected.lines, 'orderedQuantity');
  // For a stored document it isn't known how much was ordered.
  const isLimited =
    isNewOrCopy(context.setup) &&
    isFromOrder(expected.line) &&
    context.setup.parameter(quantityCheckParameter(context.setup)) === '3';
  return isLimited && arrived.gt(ordered) ? ordered : arrived;
}

/**
 * Returns one line's serials and lots with the quantities that were scanned, 0 for those that weren't. If a lot is on
 * several lines, what is missing is taken from the last ones.
 */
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

/**
 * Changes the lines of these goods on the server to the scanned quantity, and deletes lines of which nothing is left.
 * Returns what was written and what stays open in the order, as a text that the caller shows. Undefined if nothing has
 * changed, or not all could be written. Refusals are shown.
 */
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
    // Variants stay with 0, so that they can be scanned later.
    if (part)
      await setDetailQuantities(context, id, [{ ...part, quantity: all }], { keepsEmpty: !!variantName });
    else {
      const more = all.minus(quantity).div(mainUnitsPerLineUnit(line));
      showRefusal(
        app,
        await callWithRetry(context, () => session.addQuantity(id, more.round(10)), session.wasCarriedOut),
      );
    }
  }
  const quantityNow = expectedGoodsIn(context).get(goods)?.quantity ?? new Big(0);
  // The save confirmation names what still differs.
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
 * Returns the warnings for the question before a save: each product of which more or less was scanned than the document
 * has and, except on returns, products that nobody expected. One button there writes the scanned quantities into
 * the document, another one takes out what wasn't scanned at all; without them the document's own are saved. [] if
 * nothing differs, or nothing was to be checked by scans.
 */
export function warnOfDeliveryDifferences(context: DocumentContext): readonly RuleAnswer[] {
  // A return into which nothing was scanned has no answer to a question either.
  if (!context.deliveryCheck.get() || !areScansChecks(context)) return [];
  const expected = expectedGoodsIn(context);
  const isAnyRead = [...expected].some(([goods, expectedItem]) =>
    arrivedQuantity(context, goods, expectedItem).gt(0),
  );
  const differences = [...expected].flatMap(([goods, expectedItem]) => {
    const arrived = arrivedQuantity(context, goods, expectedItem);
    // A piece can be an endless fraction of its box, such as a third.
    if (arrived.eq(expectedItem.quantity.round(6))) return [];
    const { unit, texts } = formatInOneUnit(expectedItem.line, expectedItem.quantity, arrived);
    const r = [expectedItem.name, `${texts[0]} ${unit}`.trim(), texts[1]!];
    // Goods that weren't scanned at all may have no code, so they only go if the user says that of them.
    const actionText = arrived.gt(0) ? 'Okutulanı Yaz' : 'Okutulmayanı Çıkar';
    const writeAction = { text: actionText, apply: () => writeScannedQuantity(context, goods) };
    const written = quantityToWrite(context, goods, expectedItem);
    const text = [
      translate._('%s: %s kaydedilecek, %s okutuldu', { r }),
      written.lt(arrived) && translate._('siparişten fazlası kaydedilemez'),
    ];
    const canWrite =
      isAnyRead && canChangeQuantity(context, goods, expectedItem) && !written.eq(expectedItem.quantity);
    return warning(text.filter(Boolean).join(', '), canWrite ? writeAction : undefined);
  });
  return isReturn(context) ? differences : [...differences, ...warnOfUnexpectedLines(context)];
}

/**
 * Returns a warning for each product line that no order and no other document has brought in. Leaves out gifts. [] if
 * there are none.
 */
function warnOfUnexpectedLines(context: DocumentContext): readonly RuleAnswer[] {
  const isBrought = (line: AnyDocumentLine) => isProductLine(line) && !hasRef(line._key_scf_promosyon);
  const lines = [...context.session.linesById()].filter(([, line]) => isBrought(line));
  const others = lines.filter(([id, line]) => !isExpected(context, id, line));
  const ordered = lines.flatMap(([, line]) => (isFromOrder(line) ? goodsInLine(line) : []));
  return others.map(([, line]) => {
    const { unit, texts } = formatInOneUnit(line, toBigOrZero(line.anamiktar ?? line.miktar));
    const isOrdered = goodsInLine(line).some(one => ordered.includes(one));
    const text = isOrdered
      ? '%s: siparişten fazla, %s kaydedilecek'
      : ordered.length
        ? '%s: siparişte yok, %s kaydedilecek'
        : '%s: belgede yoktu, %s kaydedilecek';
    return warning(translate._(text, { r: [lineName(line), `${texts} ${unit}`.trim()] }));
  });
}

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
import { isIncoming } from './bulk';
import { leave } from './takenOut';

/**
 * What scans mean of goods that something else has brought into the document: its user says it once. Where they check what came, how
 * much of it was read, by its `goodsOf`.
 */
export interface Checked {
  checks: boolean;
  read: Record<string, string>;
  /** So much of them had its serials or lots before: nobody has read those here. */
  had?: Record<string, string>;
  /** What the order had of those that were written as read, by its lines: whatever was left out can come after all. */
  ordered?: Record<string, Record<string, string>>;
}

const stockOf = (line: AnyDocumentLine): string => keyText(keyOf(productOrServiceOf(line)));

const FEATURES = [1, 2, 3, 4, 5, 6, 7, 8, 9].map(n => `_key_scf_stokkart_ozellik${n}`);

/** Another size is another piece: the stock's key, and those of its features. */
const goodsOf = (stock: string, size: Row = {}): string =>
  [stock, ...FEATURES.map(name => (hasRef(size[name]) ? keyTextOf(size[name]) : ''))].join(' ').trim();

/** What a correction of such a scan needs: its goods, or one of their serials or lots, and how many main units one of it is. */
interface CountedAs {
  goods: string;
  no?: string;
  holds: string;
  isWeighed?: boolean;
}

/** Under which what was read is kept. */
const readAs = ({ goods, no }: Pick<CountedAs, 'goods' | 'no'>): string => (no ? `${goods} #${no}` : goods);

/** Goods that are expected, in their main unit. */
interface Expected {
  line: AnyDocumentLine;
  name: string;
  many: Big;
  /** So much of it has got its serials or lots here: whoever has read those has seen it. */
  numbers: Big;
  /** The serials and lots that came with it. */
  brought: Map<string, Big>;
  /** The lines that hold them. `ordered`: so much they held at first; `size`: what they are called among its sizes. */
  places: { id: LineId; line: AnyDocumentLine; many: Big; ordered: Big; size?: string }[];
}

export const isGoods = ({ kalemturu }: { kalemturu?: string }): boolean => !kalemturu || kalemturu === 'MLZM';
const isOrdered = (line: AnyDocumentLine): boolean => hasRef(line._key_scf_siparis_kalemi);
const orderLineOf = (line: AnyDocumentLine): string => keyTextOf(line._key_scf_siparis_kalemi);

/** Another warehouse has sent it, or the office has entered a supplier's paper: whoever scans now sees whether it has come. */
const isSent = ({ setup, session }: DocumentContext, id: LineId): boolean =>
  !isNewOrCopy(setup) &&
  (hasRef(session.document?._key_sis_depo_dest) || isIncoming(setup.type, setup.turu)) &&
  !!session.findLineAtOpen(id);

/** So much of each serial or lot. */
const numbersOf = (line?: AnyDocumentLine): Map<string, Big> =>
  new Map(
    lineDetails({ m_seriler: line?.m_seriler }).map(({ name, quantity }) => [
      name,
      productOrServiceOf(line ?? {}).takip === 'S' ? new Big(1) : quantity,
    ]),
  );

/** Those that a line had when it came. An order's are chosen here. */
function numbersBrought(context: DocumentContext, id: LineId, line: AnyDocumentLine): Map<string, Big> {
  if (isSent(context, id)) return numbersOf(context.session.findLineAtOpen(id));
  return hasRef(line._key_scf_irsaliye_kalemi) ? numbersOf(line) : new Map();
}

/**
 * An order or a dispatch note has brought it in, or another warehouse has sent it. Of what comes back only that which was picked from its
 * sale: it is counted by then, so that a scan is no further piece, and the others needn't be scanned. Services have no code.
 */
function isExpected(context: DocumentContext, id: LineId, line: AnyDocumentLine): boolean {
  const { setup } = context;
  if (!isGoods(line)) return false;
  if (setup.subKind?.returnOf) return hasRef(line[returnedLineField(setup)]);
  return isOrdered(line) || hasRef(line._key_scf_irsaliye_kalemi) || isSent(context, id);
}

function expectedIn(
  context: DocumentContext,
  lines: Map<LineId, AnyDocumentLine> = context.session.linesById(),
): Map<string, Expected> {
  const expected = new Map<string, Expected>();
  const { ordered: kept = {} } = context.deliveryCheck.get() ?? {};
  for (const [id, line] of lines) {
    if (!isExpected(context, id, line)) continue;
    const whole = { miktar: line.anamiktar ?? line.miktar };
    const brought = numbersBrought(context, id, line);
    const here = [...numbersOf(line)].map(([no, many]) => many.minus(brought.get(no) ?? 0));
    const entered = here.reduce((sum, many) => (many.gt(0) ? sum.plus(many) : sum), new Big(0));
    for (const one of line.m_varyantlar?.length ? (line.m_varyantlar as Row[]) : [whole]) {
      const goods = goodsOf(stockOf(line), one);
      const before = expected.get(goods);
      const many = toBigOrZero(one.miktar);
      const ordered = toBigOrZero(kept[goods]?.[orderLineOf(line)] ?? one.miktar);
      const size = detailName(one);
      expected.set(goods, {
        line,
        name: [lineName(line), size].filter(Boolean).join(' '),
        many: many.plus(before?.many ?? 0),
        numbers: entered.plus(before?.numbers ?? 0),
        brought: new Map([
          ...(before?.brought ?? []),
          ...[...brought].map(([no, many]) => [no, many.plus(before?.brought.get(no) ?? 0)] as const),
        ]),
        places: [...(before?.places ?? []), { id, line, many, ordered, ...(size && { size }) }],
      });
    }
  }
  return expected;
}

/** All of a stock that is expected, in whichever sizes. */
const allOf = (expected: Map<string, Expected>, stock: string): Expected[] =>
  [...expected.values()].filter(({ line }) => stockOf(line) === stock);

/** In the line's own unit, or in the main one where that would be 7 pieces of a box of 12. */
function inUnit(line: AnyDocumentLine, ...many: Big[]): { unit: string; told: string[] } {
  const one = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar));
  const own = many.map(it => (one.gt(0) ? it.div(one).round(6) : it));
  const isOwn = own.every(it => it.eq(it.round(3)));
  const unit = (isOwn && lineUnits(line).unitName) || mainUnitName(line);
  return { unit, told: (isOwn ? own : many).map(it => formatNumber(it)) };
}

const fromWhere = (line: AnyDocumentLine): string =>
  translate._(isOrdered(line) ? 'Siparişten gelen:' : 'Belgede olan:');

/**
 * Whoever scans what came with an order may want to check it, and not to add as much again. Says whether these codes, which have just
 * been added, are meant so; undefined: that isn't known yet.
 */
export async function areAdded(
  context: DocumentContext,
  touched: LineChange<AnyDocumentLine>[],
  before: Map<LineId, AnyDocumentLine>,
): Promise<boolean | undefined> {
  if (context.deliveryCheck.get() || context.setup.subKind?.returnOf) return true;
  const expected = expectedIn(context, before);
  const isThere = ({ line, addedQuantity }: LineChange<AnyDocumentLine>) =>
    addedQuantity.gt(0) && allOf(expected, stockOf(line)).length > 0;
  const { line } = touched.find(isThere) ?? {};
  return !line || askIfAdded(context, expected, line);
}

async function askIfAdded(
  context: DocumentContext,
  expected: Map<string, Expected>,
  line: AnyDocumentLine,
): Promise<boolean | undefined> {
  const its = allOf(expected, stockOf(line));
  const { unit, told } = inUnit(its[0]!.line, sumField(its, 'many'));
  const ask = translate._('Okuttuklarınız bunun kontrolü mü, yoksa eklensin mi?');
  const text = `${fromWhere(its[0]!.line)} ${told} ${unit} ${lineName(line)}\n${ask}`;
  const title = isOrdered(its[0]!.line) ? 'Siparişte Var' : 'Belgede Var';
  const answer = await context.app.askUser(title, text, ['Kontrol', 'Ekle'], 'Warning');
  const had = Object.fromEntries([...expected].map(([goods, { numbers }]) => [goods, numbers.toFixed()]));
  if (answer) context.deliveryCheck.set({ checks: answer === 'Kontrol', read: {}, had });
  return answer ? answer === 'Ekle' : undefined;
}

interface Checks {
  reads: ScanLogText[];
  /** They aren't expected, and are added. */
  others: ScanEntry[];
  /** Nobody could say what they are, or they are ordered in other sizes. */
  unread: (ScanFailure & { entry: ScanEntry })[];
}

/** So much of these goods, or of one of their serials or lots, was scanned. */
const readOf = ({ deliveryCheck }: DocumentContext, one: Pick<CountedAs, 'goods' | 'no'>): Big =>
  toBigOrZero(deliveryCheck.get()?.read[readAs(one)]);

/** So much of them was read by the serials and lots that they came with. */
const readByNumbers = (context: DocumentContext, goods: string, { brought }: Expected): Big =>
  [...brought.keys()].reduce((sum, no) => sum.plus(readOf(context, { goods, no })), new Big(0));

/** So much of expected goods was read. */
function cameOf(context: DocumentContext, goods: string, its: Expected): Big {
  const { had = {} } = context.deliveryCheck.get() ?? {};
  const scanned = readOf(context, { goods });
  const numbers = its.numbers.minus(toBigOrZero(had[goods])).plus(readByNumbers(context, goods, its));
  return numbers.gt(scanned) ? numbers : scanned;
}

/**
 * Counts so many more of goods, and says how many there are now. What was weighed is what will be billed, whatever was ordered; what was
 * sent had its weight.
 */
async function count(context: DocumentContext, as: CountedAs, more: Big): Promise<string> {
  const { deliveryCheck } = context;
  const { goods, no, holds, isWeighed } = as;
  const { read = {}, ...before } = deliveryCheck.get() ?? { checks: false };
  const all = more.times(holds).plus(readOf(context, as));
  deliveryCheck.set({ ...before, read: { ...read, [readAs(as)]: all.toFixed() } });
  const its = expectedIn(context).get(goods);
  if (!its) return '';
  if (no) return [all, its.brought.get(no) ?? new Big(0)].map(many => formatNumber(many)).join(' / ');
  if (isWeighed && isWritable(context, goods, its)) await write(context, goods);
  const now = expectedIn(context).get(goods)?.many ?? new Big(0);
  const isWritten = isWeighed && now.eq(all);
  const { told } = inUnit(its.line, all, isWritten ? its.many : now);
  return `${fromWhere(its.line)} ${isWritten ? told.toReversed().join(' → ') : told.join(' / ')}`;
}

/** So much was meant of a scan that checks what came. False: it is none. */
export async function correctCheck(
  context: DocumentContext,
  scans: ScanQueue<any>,
  read: ScanLogEntry,
  meant: string,
): Promise<boolean> {
  const as = read.of as CountedAs;
  if (!as.goods) return false;
  const detail = await count(context, as, toBigOrZero(meant).minus(toBigOrZero(read.amount)));
  scans.writeLog({ amount: meant, detail }, read.id);
  return true;
}

/**
 * Counts serials and lots that check what came with them: a transfer's, or those of a dispatch note. A lot without a quantity is all that
 * is left of it, as where it is entered.
 */
export async function checkNumbers(context: DocumentContext, rows: ScanEntry[]): Promise<Checks> {
  const checks: Checks = { reads: [], others: [], unread: [] };
  const expected = context.setup.subKind?.returnOf ? new Map<string, Expected>() : expectedIn(context);
  for (const entry of rows) {
    const no = String(entry.no).trim();
    const [goods, its] = [...expected].find(([, { brought }]) => brought.has(no)) ?? [];
    const isAdded =
      !its ||
      (context.deliveryCheck.get()
        ? !context.deliveryCheck.get()!.checks
        : await askIfAdded(context, expected, its.line));
    if (isAdded) checks.others.push(entry);
    else if (isAdded === undefined) checks.unread.push({ entry });
    else {
      const of: CountedAs = { goods: goods!, no, holds: '1' };
      const left = its!.brought.get(no)!.minus(readOf(context, of));
      const isSerial = productOrServiceOf(its!.line).takip === 'S';
      const many = isSerial || entry.miktar === undefined ? left : toBigOrZero(entry.miktar);
      checks.reads.push({
        name: `${its!.name} ${no}`,
        detail: await count(context, of, many),
        amount: many.toFixed(),
        unit: mainUnitName(its!.line),
        of,
      });
    }
  }
  return checks;
}

/** Counts codes that check what came. */
export async function check(context: DocumentContext, rows: ScanEntry[]): Promise<Checks> {
  const checks: Checks = { reads: [], others: [], unread: [] };
  const isReturn = !!context.setup.subKind?.returnOf;
  const { checks: isCheck, ordered } = context.deliveryCheck.get() ?? {};
  let expected = isReturn || isCheck ? expectedIn(context) : new Map<string, Expected>();
  if (!expected.size && !ordered) return { ...checks, others: rows };
  for (const entry of rows) {
    const args = { barkodtipi: 'BARKOD', barkodlist: [entry.no] };
    const answer = await context.app.callServer<BarcodeResult[]>(methods.barkodOku, args, { silent: true });
    const [found] = rowsOf(answer) ?? [];
    const stock = keyText(found?.stokkart?._key);
    // An assortment has several sizes.
    const sizes: Partial<ScannedVariant>[] = found?.varyantbilgi?.length ? found.varyantbilgi : [{}];
    const all = sizes.map(size => goodsOf(stock, size));
    const again = await takeAgain(context, all);
    if (again) expected = expectedIn(context);
    const isThere = all.every(goods => expected.has(goods));
    // Another size comes back without its sale, and "-1" takes out what was picked.
    const isOther = isReturn && (!isThere || toBigOrZero(entry.miktar).lt(0));
    if (answer.state === 'unknown') checks.unread.push({ ...lookupFailure(answer), entry });
    else if (again && again.state !== 'done') checks.unread.push({ ...lookupFailure(again), entry });
    else if (!found || !allOf(expected, stock).length || isOther) checks.others.push(entry);
    else if (!isThere) checks.unread.push({ reason: translate._('Siparişte bu varyant yok.'), entry });
    else {
      const unit = found.stokkart?.m_birimler?.find(one => sameKey(one._key, found._key_secilibirim));
      const weight = parseWeight(String(entry.no), found);
      for (const size of sizes) {
        const goods = goodsOf(stock, size);
        const { line, name } = expected.get(goods)!;
        // Sizes are told in the main unit.
        const isSize = size.miktar !== undefined;
        const holds = isSize ? '1' : mainUnitsPerUnit(unit).toFixed();
        const isWeighed = !!weight && isOrdered(line);
        const of: CountedAs = { goods, holds, ...(isWeighed && { isWeighed }) };
        const many = toBigOrZero(entry.miktar).times(size.miktar ?? weight ?? 1);
        checks.reads.push({
          name,
          detail: await count(context, of, many),
          amount: many.toFixed(),
          unit: (!isSize && unit?._key_sis_stok_birim_listesi?.birimadi) || mainUnitName(line),
          of,
        });
      }
    }
  }
  return checks;
}

/**
 * Whether its lines can take another quantity. Those of a dispatch note say what has left. Of several serials or lots nobody knows
 * which didn't come, unless they were read themselves.
 */
const isWritable = (context: DocumentContext, goods: string, its: Expected): boolean =>
  its.places.every(
    ({ line, size }) =>
      !lineLockOf(context.setup, line).locked &&
      !hasRef(line._key_scf_irsaliye_kalemi) &&
      (size || lineDetails(line).length < 2 || isByNumbers(context, goods, its)),
  );
const isByNumbers = (context: DocumentContext, goods: string, its: Expected): boolean =>
  readByNumbers(context, goods, its).gt(0) && readOf(context, { goods }).eq(0);

/** What was left out has come after all: its order's lines come in again. Undefined: none is missing. */
async function takeAgain(context: DocumentContext, goods: string[]): Promise<CallOutcome<any> | undefined> {
  const { session, deliveryCheck } = context;
  const { ordered = {} } = deliveryCheck.get() ?? {};
  const keys = new Set(goods.flatMap(one => Object.keys(ordered[one] ?? {})));
  const missing = () => [...keys].filter(key => !session.lines.some(line => orderLineOf(line) === key));
  if (!missing().length) return undefined;
  // An earlier try can have brought them in, though nobody has heard of it.
  if (!(await context.ensureSession()) || !(await session.syncWithServer())) return { state: 'unknown' };
  const args = { keyler: missing(), aktarim_tipi: 'siparishareketi' };
  if (!args.keyler.length) return { state: 'done', reply: { code: 200 } };
  return callInLiveSession(context, () => session.callMethod(methods.tsifmFisAktar, args, 'document'));
}

/** How many main units are one of a line's own: a box of twelve. */
const mainUnitsOf = (line: AnyDocumentLine): Big => {
  const one = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar)).round(6);
  return one.gt(0) ? one : new Big(1);
};

/**
 * What of the goods that came belongs to which of their lines: whole boxes first, then pieces. What is missing is left out of the last
 * ones, and what is over is sold, and no part of a gift.
 */
function sharesOf({ places }: Expected, came: Big): Big[] {
  let left = came;
  const shares = places.map(({ line, ordered }, at) => {
    const one = mainUnitsOf(line);
    const most = left.lt(ordered) ? left : ordered;
    const isWhole = places.slice(at + 1).some(later => mainUnitsOf(later.line).lt(one));
    const share = isWhole ? most.div(one).round(0, Big.roundDown).times(one) : most;
    left = left.minus(share);
    return share;
  });
  const prices = places.map(({ line }) => toBigOrZero(line.birimfiyati).div(mainUnitsOf(line)));
  const dearest = prices.reduce((best, price, at) => (price.gt(prices[best]!) ? at : best), 0);
  return shares.with(dearest, shares[dearest]!.plus(left));
}

/** So much of goods the lines can take: what was read, and no more than was ordered where the server refuses that. */
function writtenOf(context: DocumentContext, goods: string, its: Expected): Big {
  const came = cameOf(context, goods, its);
  const ordered = sumField(its.places, 'ordered');
  // How much the order had for a stored line, nobody knows any more.
  const isLimited =
    isNewOrCopy(context.setup) &&
    isOrdered(its.line) &&
    context.setup.parameter(quantityCheckParameter(context.setup)) === '3';
  return isLimited && came.gt(ordered) ? ordered : came;
}

/** So much of each serial or lot was read for one of the lines: what is missing is left out of the last ones. */
function partsRead(
  context: DocumentContext,
  goods: string,
  { places, brought }: Expected,
  at: number,
): LineDetail[] {
  const has = places.map(({ line }) => numbersOf(line));
  const parts = lineDetails(places[at]!.line).filter(({ name }) => brought.has(name));
  return parts.map(part => {
    const before = has.slice(0, at).reduce((sum, one) => sum.plus(one.get(part.name) ?? 0), new Big(0));
    const left = readOf(context, { goods, no: part.name }).minus(before);
    const isLast = !has.slice(at + 1).some(one => one.has(part.name));
    return {
      ...part,
      quantity: left.lt(0) ? new Big(0) : isLast || left.lt(part.quantity) ? left : part.quantity,
    };
  });
}

/** Puts into the lines what was read of goods, and says what became of them: what is left out stays open in its order. */
async function write(context: DocumentContext, goods: string): Promise<string | undefined> {
  const { session, app, deliveryCheck } = context;
  const its = expectedIn(context).get(goods);
  if (!its) return undefined;
  const { line: first, name, places } = its;
  if (isOrdered(first)) {
    const { ordered = {}, ...before } = deliveryCheck.get()!;
    const own = places.map(({ line, ordered: many }) => [orderLineOf(line), many.toFixed()]);
    const all = { ...ordered[goods], ...Object.fromEntries(own) };
    deliveryCheck.set({ ...before, ordered: { ...ordered, [goods]: all } });
  }
  const shares = sharesOf(its, writtenOf(context, goods, its));
  const isRead = isByNumbers(context, goods, its);
  for (const [at, { id, line, many, size }] of places.entries()) {
    if (isRead) {
      await leave(context, id, partsRead(context, goods, its, at));
      continue;
    }
    const all = shares[at]!;
    if (all.eq(many)) continue;
    const part = lineDetails(line).find(one => !size || one.name === size);
    // A size can only come back to a line that still names it.
    if (part) await leave(context, id, [{ ...part, quantity: all }], !!size);
    else {
      const more = all.minus(many).div(mainUnitsOf(line));
      showRefusal(
        app,
        await callWithRetry(context, () => session.addQuantity(id, more.round(10)), session.wasCarriedOut),
      );
    }
  }
  const now = expectedIn(context).get(goods)?.many ?? new Big(0);
  // What still differs is named as that.
  if (now.eq(its.many) || !now.eq(cameOf(context, goods, its))) return undefined;
  const ordered = Object.values(deliveryCheck.get()?.ordered?.[goods] ?? {});
  const open = ordered.reduce<Big>((sum, many) => sum.plus(many), new Big(0)).minus(now);
  const { unit, told } = inUnit(first, now, open);
  const [written, left] = told.map(many => `${many} ${unit}`.trim());
  if (open.lte(0))
    return now.gt(0)
      ? translate._('%s: %s yazıldı', { r: [name, written!] })
      : `${name}: ${translate._('belgeden çıkarıldı')}`;
  return now.gt(0)
    ? translate._('%s: %s yazıldı, %s siparişte açık kalacak', { r: [name, written!, left!] })
    : translate._('%s: %s siparişte açık kalacak', { r: [name, left!] });
}

/**
 * Of what was checked, the goods of which more or fewer came: "Süt: 10 Koli kaydedilecek, 8 okutuldu". What was read can take the place
 * of what stands there.
 */
export function unlikeChecked(context: DocumentContext): readonly RuleAnswer[] {
  const { checks } = context.deliveryCheck.get() ?? {};
  const isReturn = !!context.setup.subKind?.returnOf;
  const expected = expectedIn(context);
  const isAnyRead = [...expected].some(([goods, its]) => cameOf(context, goods, its).gt(0));
  const unlike = [...expected].flatMap(([goods, its]) => {
    const came = cameOf(context, goods, its);
    // Pieces are an endless fraction of their box.
    if (came.eq(its.many.round(6)) || !(checks || (isReturn && came.gt(its.many)))) return [];
    const { unit, told } = inUnit(its.line, its.many, came);
    const r = [its.name, `${told[0]} ${unit}`.trim(), told[1]!];
    const other = { text: 'Okutulanı Yaz', apply: () => write(context, goods) };
    const written = writtenOf(context, goods, its);
    const text = [
      translate._('%s: %s kaydedilecek, %s okutuldu', { r }),
      written.lt(came) && translate._('siparişten fazlası kaydedilemez'),
    ];
    const isOther = isAnyRead && isWritable(context, goods, its) && !written.eq(its.many);
    return warning(text.filter(Boolean).join(', '), isOther ? other : undefined);
  });
  return [...unlike, ...(checks ? unexpected(context) : [])];
}

/** What came beside it. Gifts are given here. */
function unexpected(context: DocumentContext): readonly RuleAnswer[] {
  const isBrought = (line: AnyDocumentLine) => isGoods(line) && !hasRef(line._key_scf_promosyon);
  const lines = [...context.session.linesById()].filter(([, line]) => isBrought(line));
  const others = lines.filter(([id, line]) => !isExpected(context, id, line));
  const text = lines.some(([, line]) => isOrdered(line))
    ? '%s: siparişte yok, %s kaydedilecek'
    : '%s: belgede yoktu, %s kaydedilecek';
  return others.map(([, line]) => {
    const { unit, told } = inUnit(line, toBigOrZero(line.anamiktar ?? line.miktar));
    return warning(translate._(text, { r: [lineName(line), `${told} ${unit}`.trim()] }));
  });
}

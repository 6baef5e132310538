import { keyOf, keyText, type Row, sameKey } from '@/core/keys';
import { Big, sumField, toBig, toBigOrZero } from '@/core/numbers';
import { normalizeForSearch } from '@/core/text';
import { translate } from '@/core/translate';
import { rowsOf, SHORT_TIMEOUT_MS } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { ScanLogText } from '@/framework/barcode/scanQueue';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { confirm, type EditContext } from '@/framework/session/editContext';
import type { LineWithLots } from '@/framework/session/editedItems';
import type { EditingSession, LineId } from '@/framework/session/editingSession';
import {
  detailName,
  isMissingSerialsOrLots,
  lineName,
  lineUnits,
  mainUnitName,
  productOrServiceOf,
  quantityOfLot,
  quantityWithoutLot,
  quantityWithUnit,
  serialOrLotQuantities,
  serialsOrLots,
} from '@/framework/session/lineInfo';

const mainUnitQuantity = (line: Row): Big => toBigOrZero(line.anamiktar ?? line.miktar);

/** Returns what was noted of a line whose quantity is that of its serials or lots. Undefined if it was changed since. */
function findNote(session: EditingSession, id: LineId, line: Row): LineWithLots | undefined {
  const note = session.editedItemNotes.linesWithLots.get(id);
  // A quantity in sacks loses some decimals.
  return note && mainUnitQuantity(line).minus(note.entered).abs().lt(0.001) ? note : undefined;
}

/** Returns how much of a line has no lot yet, also if the server has reduced it to the lots entered so far. */
export function quantityLackingLots(session: EditingSession, id: LineId, line: Row): Big {
  const note = findNote(session, id, line);
  return note ? note.wanted.minus(note.entered) : quantityWithoutLot(line);
}

/** Names that companies give to units in which goods are measured, not counted; as `normalizeForSearch` writes them. */
const MEASURES = /^(kg|kilo|kilogram|gr?|gram|ton|m|mt|mtul|m[23²³]|metre( ?(tul|kare|kup))?|lt?|litre)$/;

/**
 * Returns whether only its lots can tell how much a line is: its goods are measured (m², kg), and it still has the 1
 * with which they were added from a list or by a scan.
 */
export function isQuantityLeftToLots(session: EditingSession, id: LineId, line: Row): boolean {
  const { addLinesMethod, scanMethod } = session.protocol;
  const { steps } = session.editLogWithUnanswered;
  return (
    toBigOrZero(line.miktar).eq(1) &&
    MEASURES.test(normalizeForSearch(lineUnits(line).unitName)) &&
    steps.some(
      ({ method, made }) =>
        (method === addLinesMethod || method === scanMethod) && made?.some(([one]) => one === id),
    ) &&
    !steps.some(step => step.line === id && step.fields.veri_key === 'miktar')
  );
}

/**
 * Returns whether lots belong to quantities that the record has already. Else lots are scanned to count pieces, and each
 * is one more.
 */
export const hasLinesForLots = (session: EditingSession): boolean =>
  [...session.linesById()].some(
    ([id, line]) =>
      productOrServiceOf(line).takip === 'L' &&
      (findNote(session, id, line) || quantityWithoutLot(line).gt(0)),
  );

/**
 * Call it after serials or lots were entered or corrected. Notes how much each line was to have, also for the draft, as
 * servers can reduce a line to the quantity of those entered so far. Sends and shows nothing. `before`: the lines before
 * that; `agreedLine`: the one whose present quantity the user has agreed to.
 */
export function noteLots(session: EditingSession, before: Map<LineId, Row>, agreedLine?: LineId): void {
  const notes = session.editedItemNotes.linesWithLots;
  for (const [id, previous] of before) {
    const line = session.findLine(id);
    const hadRoom = isMissingSerialsOrLots(previous);
    const entered = line && serialOrLotQuantities(line).entered;
    const wanted =
      id === agreedLine
        ? entered
        : (findNote(session, id, previous)?.wanted ?? (hadRoom && mainUnitQuantity(previous)));
    if (entered && wanted) notes.set(id, { wanted, entered });
    else notes.delete(id);
  }
}

/**
 * Returns a warning, for the question before a save, for each line that will be saved with less than was wanted,
 * because serials or lots are missing: "Un: 10 kg yerine 6 kg …". The user can save all the same.
 */
export const reducedLineWarnings = (session: EditingSession): RuleAnswer =>
  [...session.linesById()].map(([id, line]) => {
    const note = findNote(session, id, line);
    if (!note?.wanted.gt(note.entered)) return undefined;
    const unit = mainUnitName(line);
    const r = [lineName(line), quantityWithUnit(note.wanted, unit), quantityWithUnit(note.entered, unit)];
    const missing = productOrServiceOf(line).takip === 'S' ? 'serileri eksik' : 'lotları eksik';
    return warning(`${translate._('%s: %s yerine %s kaydedilecek', { r })}, ${translate._(missing)}`);
  });

/**
 * Returns how much of the lot with this number the open record has taken since it was opened, in the main unit: what
 * its lines have now, less what they had then. 0 if it isn't in any line.
 */
const quantityTaken = ({ lines, documentAtOpen, protocol }: EditingSession, no: string): Big => {
  const isLot = (lot: Row) => detailName(lot) === no;
  const quantityIn = (rows: Row[]) =>
    rows.reduce(
      (sum, { m_seriler = [], serikeys = [], ...line }) =>
        sum
          .plus(sumField(m_seriler.filter(isLot), 'miktar'))
          // In a service form the whole line is of its lot.
          .plus(serikeys.some(isLot) ? mainUnitQuantity(line) : 0),
      new Big(0),
    );
  return quantityIn(lines).minus(quantityIn(documentAtOpen?.[protocol.linesField] ?? []));
};

/**
 * Asks the server which products have a lot with this number. `held`: how much of it `warehouse` has in stock,
 * undefined if no warehouse is given or the server doesn't say. [] if there is no such lot, undefined without an
 * answer. Shows no message.
 */
export async function fetchLots(
  app: Pick<AppServices, 'callServer'>,
  no: string,
  warehouse?: unknown,
  ms = SHORT_TIMEOUT_MS,
): Promise<{ product: unknown; held?: Big }[] | undefined> {
  const filters = [{ field: 'numarasi', operator: '=', value: no }];
  const params = warehouse ? { miktarDepoKey: keyText(warehouse) } : {};
  const args = { filters, sorts: [], params, limit: 50, offset: 0 };
  // The lots themselves wait for this answer.
  const options = { silent: true, ms };
  const lots = rowsOf<Row>(await app.callServer('scf_lot_listele', args, options));
  return lots?.map(({ _key_kalemturu, miktar }) => ({
    product: keyOf(_key_kalemturu),
    held: warehouse ? toBig(miktar) : undefined,
  }));
}

const describeShortage = (no: string, held: Big, quantity: Big, unit: string): string =>
  translate._('%s: depoda %s var, %s eklenecek.', {
    r: [no, quantityWithUnit(held, unit), quantityWithUnit(quantity, unit)],
  });

/**
 * Asks the server again about `EditedItemNotes.uncheckedLots`, for the question before a save, and returns a warning for
 * each that gives more than the warehouse holds, or if there is no answer within 3 seconds. The user can save all the
 * same.
 */
export async function uncheckedLotWarnings({
  session,
  app,
  sourceWarehouse,
}: EditContext): Promise<RuleAnswer> {
  const warnings = [...session.editedItemNotes.uncheckedLots].map(async no => {
    const taken = quantityTaken(session, no);
    const line = session.lines.find(one => serialsOrLots(one)?.some(lot => detailName(lot) === no));
    if (!line || taken.lte(0)) return undefined;
    const lots = await fetchLots(app, no, sourceWarehouse?.(line), 3000);
    if (!lots) return warning(translate._('%s: depodaki miktarı okunamadı, kontrol edin', { r: [no] }));
    const held = lots.find(({ product }) => sameKey(product, productOrServiceOf(line)._key))?.held;
    return held?.lt(taken) && warning(describeShortage(no, held, taken, mainUnitName(line)));
  });
  return Promise.all(warnings);
}

const confirmLots = (app: AppServices, doubts: readonly string[]): Promise<boolean> =>
  confirm(app, 'Lot', [...doubts, translate._('Eklensin mi?')].join('\n'), 'Warning', ['Ekle', 'Vazgeç']);

/**
 * Call it before the quantity that a scan has added to a line is corrected. If it is a lot, and would give more than the
 * warehouse holds, asks the user, and returns false unless he agrees. Doesn't ask if it gives less than before, or if the
 * server doesn't say what is there.
 */
export async function confirmCorrectedLot(
  { session, app, sourceWarehouse }: EditContext,
  line: Row,
  { detail, amount }: Pick<ScanLogText, 'detail' | 'amount'>,
  correctedAmount: string,
): Promise<boolean> {
  const { takip, _key: product } = productOrServiceOf(line);
  const [before, quantity] = [toBigOrZero(amount), toBigOrZero(correctedAmount)];
  const no = detail ?? line.serikeys?.map(detailName)[0];
  const warehouse = takip === 'L' && no && quantity.gt(before) && sourceWarehouse?.(line);
  const lots = warehouse ? await fetchLots(app, no, warehouse) : [];
  const lot = lots?.find(one => sameKey(one.product, product));
  const held = lot?.held?.minus(quantityTaken(session, no)).plus(before);
  return !held?.lt(quantity) || confirmLots(app, [describeShortage(no, held, quantity, mainUnitName(line))]);
}

/** A line that can take lots. */
interface LineForLots {
  id: LineId;
  name: string;
  unit: string;
  product: unknown;
  /** How much of it has no lot yet. */
  lacking: Big;
  /** Its quantity comes from lots that were scanned one by one, and each is one more. */
  isCounted: boolean;
}

/**
 * Shares out what the lines lack among scanned lots, and takes it off their `lacking`. A lot without `miktar` gets all that
 * its product's line lacks, but no more than the warehouse holds. `found`: what `fetchLots` says of each lot; `line`: the only
 * one that can take them. Returns the quantity of each lot, a text for each about which the user has to be asked first, and
 * the line to which the last one belongs. Sends nothing.
 */
function shareOutLots(
  session: EditingSession,
  lots: readonly Row[],
  found: readonly Awaited<ReturnType<typeof fetchLots>>[],
  lines: readonly LineForLots[],
  line: LineId | undefined,
): { quantities: Map<Row, string>; doubts: string[]; lineOfLot?: LineId } {
  const quantities = new Map<Row, string>();
  const doubts: string[] = [];
  let lineOfLot = line;
  // Lots with a typed quantity leave the rest to the others.
  for (const at of [...lots.keys()].sort((a, b) => Number(!lots[a]!.miktar) - Number(!lots[b]!.miktar))) {
    const { no, miktar } = lots[at]!;
    const linesOfProduct = lines.filter(
      ({ id, product }) => id === line || found[at]?.some(lot => sameKey(lot.product, product)),
    );
    const target = linesOfProduct.find(({ lacking }) => lacking.gt(0)) ?? linesOfProduct[0];
    const lot = found[at]?.find(({ product }) => !target || sameKey(product, target.product));
    const held = lot?.held?.minus(quantityTaken(session, no));
    const lacking = target?.lacking.gt(0) ? target.lacking : undefined;
    const share = lacking && quantityOfLot(lacking, held);
    const quantity = toBig(miktar) ?? (share?.gt(0) ? share : (lacking ?? new Big(1)));
    const unit = target?.unit ?? '';
    if (held?.lt(quantity)) doubts.push(describeShortage(no, held, quantity, unit));
    else if (miktar === undefined && target && !lacking && !target.isCounted) {
      const r = [no, quantityWithUnit(quantity, unit)];
      doubts.push(translate._('%s: satırın lotları tamam, %s eklenecek.', { r }));
    }
    quantities.set(lots[at]!, quantity.toFixed());
    if (lacking) lineOfLot = target!.id;
    if (target) target.lacking = target.lacking.minus(quantity);
  }
  return { quantities, doubts, lineOfLot };
}

/**
 * Sets `miktar` of those lots in `entries` that have none: what the user has typed since they were read, else their share
 * of what is lacking, see `shareOutLots`. What the warehouse holds is asked from the server; if it doesn't answer,
 * `uncheckedLotWarnings` asks it again before the save. Asks him before a full line grows, a lot gives more than the
 * warehouse holds, or `line` gets smaller; unless he agrees, changes nothing and returns undefined. Returns the line that a
 * single lot belongs to. The caller sends the lots.
 */
export async function fillLotQuantities(
  { session, app, sourceWarehouse, takeTypedQuantity }: EditContext,
  entries: Row[],
  line?: LineId,
): Promise<{ line?: LineId } | undefined> {
  const lots = entries.filter(({ turu, miktar }) => turu === 'L' && !toBigOrZero(miktar).lt(0));
  if (!lots.length) return { line };
  const rows = [...session.linesById()].filter(([id, one]) =>
    line === undefined ? productOrServiceOf(one).takip === 'L' : id === line,
  );
  const lines = rows.map(
    ([id, one]): LineForLots => ({
      id,
      name: lineName(one),
      unit: mainUnitName(one),
      product: keyOf(productOrServiceOf(one)),
      lacking:
        id === line && isQuantityLeftToLots(session, id, one)
          ? new Big(0)
          : quantityLackingLots(session, id, one),
      isCounted: line === undefined && !findNote(session, id, one),
    }),
  );
  // Lines can leave from another warehouse than their document.
  const warehouse = sourceWarehouse?.((rows.find((_, at) => lines[at]!.lacking.gt(0)) ?? rows[0])?.[1]);
  const isTyped = lots.every(({ miktar }) => miktar !== undefined);
  const isLookedUp = !!warehouse || (line === undefined && !isTyped && lines.length > 0);
  const found = await Promise.all(lots.map(({ no }) => (isLookedUp ? fetchLots(app, no, warehouse) : [])));
  const copies = lines.map(one => ({ ...one }));
  const own = shareOutLots(session, lots, found, copies, line).quantities;
  for (const lot of lots) lot.miktar = takeTypedQuantity?.(lot, own.get(lot)!) ?? lot.miktar;
  const { quantities, doubts, lineOfLot } = shareOutLots(session, lots, found, lines, line);
  if (doubts.length && !(await confirmLots(app, doubts))) return undefined;
  const [smaller] = lines.filter(({ id, lacking }) => id === line && lacking.gt(0));
  if (smaller) {
    const r = [smaller.name, quantityWithUnit(smaller.lacking, smaller.unit)];
    const text = translate._('%s: %s için lot girilmedi. Satır lotlar kadar azaltılsın mı?', { r });
    if (!(await confirm(app, 'Lot', text, 'Warning', ['Azalt', 'Lot Ekle']))) return undefined;
  }
  const unchecked = lots.filter(({ miktar }, at) => warehouse && miktar === undefined && !found[at]);
  for (const { no } of unchecked) session.editedItemNotes.uncheckedLots.add(no);
  for (const [lot, quantity] of quantities) lot.miktar = quantity;
  return { line: entries.length === 1 ? lineOfLot : line };
}

import type { Row } from '@/core/keys';
import { Big, formatNumber, integerPart, sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { CallOutcome } from '@/core/webservice';
import {
  lookupFailure,
  type ScanFailure,
  type ScanLogEntry,
  type ScanLogText,
  type ScanQueue,
} from '@/framework/barcode/scanQueue';
import { callInLiveSession, type OpenRecord } from './editContext';
import type { EditingSession } from './editingSession';
import type { LineId } from './editLog';
import {
  type LineDetail,
  lineDetails,
  lineName,
  lineUnits,
  mainUnitName,
  productOrServiceOf,
  quantityWithUnit,
} from './lineInfo';
import type { LineChange } from './localRecord';
import { confirmCorrectedLot, noteLots } from './lotQuantities';

/** Returns the serial, lot or variant with this name. Undefined if the line has none. */
const findDetail = (line: Row | undefined, wanted?: string): LineDetail | undefined =>
  lineDetails(line).find(({ name }) => name === wanted);

/**
 * Returns by how much the quantities of a line's serials, lots or variants have changed together since `previous`, in
 * the main unit, with the `name` if it is only one. Undefined if none has. Deleted ones don't count. Without `previous`
 * all are new.
 */
function changedDetail(line: Row, previous?: Row): { quantity: Big; name?: string } | undefined {
  const changed = lineDetails(line)
    .map(detail => ({
      ...detail,
      quantity: detail.quantity.minus(findDetail(previous, detail.name)?.quantity ?? 0),
    }))
    .filter(({ quantity }) => !quantity.eq(0));
  return changed.length > 1 ? { quantity: sumField(changed, 'quantity') } : changed[0];
}

/**
 * Returns log entries for lines of `before` to which serials, lots or variants were added, or in which their quantities
 * have changed: those lines' own quantities don't show it. Leaves out new lines. Writes nothing into the log.
 */
export const serialsAddedSince = (
  { session }: Pick<OpenRecord, 'session'>,
  before: Map<LineId, Row>,
): (ScanLogText & { line: LineId })[] =>
  [...session.linesById()].flatMap(([id, line]) => {
    const previous = before.get(id);
    const added = previous && changedDetail(line, previous);
    return added && !added.quantity.eq(0)
      ? { ...describeAddition({ id, line, previous, addedQuantity: new Big(0) }), line: id }
      : [];
  });

/**
 * Returns what the scan log shows of a changed line: name, added quantity and unit, such as "Elma", "2", "Koli". `of`
 * is the line's id if the user can correct the quantity in the log; undefined for serials, and if several lots or
 * variants have changed. Writes nothing into the log.
 */
export function describeAddition({ id, line, previous, addedQuantity }: LineChange): ScanLogText {
  const detail = changedDetail(line, previous);
  const isSerial = productOrServiceOf(line).takip === 'S';
  // A lot in a service form has no quantity of its own: the line's can be corrected.
  const hasDetails = [line.m_varyantlar, line.m_seriler, isSerial && line.serikeys].some(
    parts => parts?.length,
  );
  const isGone = !previous && addedQuantity.lt(0);
  // Serials or lots that were added to a line which was there before, or pieces out of a box: the line's own quantity
  // doesn't show them.
  const isOnlyDetails =
    !!detail &&
    !isGone &&
    (addedQuantity.times(detail.quantity).lte(0) || !addedQuantity.eq(integerPart(addedQuantity)));
  const isOneDetail = !isSerial && !!detail?.name && (isOnlyDetails || detail.quantity.eq(addedQuantity));
  return {
    name: lineName(line),
    detail: detail?.name,
    amount: (isOnlyDetails ? detail.quantity : addedQuantity).toFixed(),
    unit: isOnlyDetails ? mainUnitName(line) : lineUnits(line).unitName,
    of: isOneDetail || !hasDetails ? id : undefined,
  };
}

export type ScannableRecord = OpenRecord & { scanQueue: ScanQueue<any> };

/**
 * Updates the scan log on the screen after a line was changed in its editor: joins the line's entries into one with its
 * present quantity. If the line was deleted, removes them. Quantities typed for them that were refused are no longer
 * missing, as the user has seen the line's own. Sends nothing. Does nothing if the log has no entry of this line that the
 * user can correct, as for serials.
 */
export function refreshScanLog({ session, scanQueue }: ScannableRecord, id: LineId): void {
  const entries = scanQueue.log.get();
  const newest = entries.find(({ of }) => of === id);
  const line = session.findLine(id);
  if (!newest) return;
  for (const { id: scan, reason, entry } of scanQueue.retryableCodes)
    if (reason && entry.corrects?.of === id) scanQueue.remove(scan);
  scanQueue.log.set(entries.filter(one => one.of !== id || (line && one === newest)));
  if (!line) return;
  scanQueue.writeLog(describeAddition({ id, line, addedQuantity: toBigOrZero(line.miktar) }), newest.id);
}

/** Returns a line's quantity in the main unit, rounded: seven pieces of a box of twelve come back as 6,9999999996. */
const mainUnitQuantity = (line: Row = {}): Big => toBigOrZero(line.anamiktar ?? line.miktar).round(6);

/**
 * Sets the quantity of a lot or variant on the server, in the main unit, and keeps it in the open record; the quantity
 * of its line follows from that. Asks nothing. The caller shows a refusal.
 */
async function setDetailQuantity(
  session: EditingSession,
  id: LineId,
  { list, name }: LineDetail,
  quantity: Big,
): Promise<CallOutcome<any>> {
  const edit = session.editLine(id);
  const outcome = await edit.changeDetail({ list, name, value: { miktar: quantity.toFixed() } });
  await edit.commit();
  return outcome;
}

/** Corrections that were sent without an answer, by the log entry that they correct. */
const unansweredCorrections = new WeakMap<ScanLogEntry, { quantity: string; outcome: CallOutcome }>();

/**
 * Changes on the server the quantity that a scanned code has added, to `quantity`; the rest of the line's quantity
 * stays. Asks the user if a lot would give more than the warehouse holds; without his consent nothing changes. Returns
 * true, or why it failed, for the caller to show; if he has declined, that names the quantity that is still in the
 * record. After a lost answer it can be called again: it then reads the record first, and changes nothing if the first
 * call has arrived. If a corrected lot or variant changes the line's quantity, shows the user the new one.
 */
export async function correctScannedQuantity(
  record: ScannableRecord,
  logEntry: ScanLogEntry,
  quantity: string,
): Promise<true | ScanFailure> {
  const { session, context, scanQueue } = record;
  const id = logEntry.of as LineId;
  const lastTry = unansweredCorrections.get(logEntry);
  if (lastTry) {
    // Whatever an ended session contained has to be sent again.
    if (!(await session.rereadRecord()) && !session.state.ended) return { unsent: true };
    unansweredCorrections.delete(logEntry);
    if (session.wasCarriedOut(lastTry.outcome)) {
      const { quantity: amount } = lastTry;
      scanQueue.writeLog({ amount }, logEntry.id);
      record.refreshHeader();
      // The user can have typed another number since.
      return amount === quantity || correctScannedQuantity(record, { ...logEntry, amount }, quantity);
    }
  }
  // He has agreed to the last try.
  const isAgreed = lastTry?.quantity === quantity;
  if (!isAgreed && !(await confirmCorrectedLot(context, session.findLine(id) ?? {}, logEntry, quantity))) {
    scanQueue.finishTyping();
    const { name, detail = name, amount = '', unit = '' } = logEntry;
    return {
      reason: translate._('%s: %s olarak kaldı, yeni okutulan buna eklenir.', {
        r: [detail, quantityWithUnit(amount, unit)],
      }),
    };
  }
  const detail = findDetail(session.findLine(id), logEntry.detail);
  if (!session.findLine(id) || (logEntry.detail && !detail)) return { reason: 'Kalem silinmiş.' };
  const linesBefore = session.linesById();
  const before = mainUnitQuantity(session.findLine(id));
  const difference = toBigOrZero(quantity).minus(toBigOrZero(logEntry.amount));
  const detailQuantity = detail?.quantity.plus(difference);
  if (detailQuantity?.lte(0)) return { reason: 'Miktarı değiştirilemez.' };
  const change = () =>
    detailQuantity
      ? setDetailQuantity(session, id, detail!, detailQuantity)
      : session.addQuantity(id, difference);
  const outcome = await callInLiveSession(context, change);
  if (outcome.state === 'unknown') {
    unansweredCorrections.set(logEntry, { quantity, outcome });
    // Mostly only one answer is lost.
    if (!lastTry) return correctScannedQuantity(record, logEntry, quantity);
  }
  if (outcome.state !== 'done') return lookupFailure(outcome);
  scanQueue.writeLog({ amount: quantity }, logEntry.id);
  if (detail) noteLots(session, linesBefore);
  const line = session.findLine(id);
  const now = mainUnitQuantity(line);
  if (detail && line && !now.eq(before))
    context.app.showMessage(
      `${lineName(line)}: ${formatNumber(before)} → ${formatNumber(now)} ${mainUnitName(line)}`,
      now.lt(before) ? 'Warning' : undefined,
    );
  // In place of the message that has named the old quantity.
  else
    context.app.showMessage(
      `${logEntry.name}: ${formatNumber(logEntry.amount)} → ${formatNumber(quantity)} ${logEntry.unit ?? ''}`.trim(),
      'Success',
    );
  record.refreshHeader();
  return true;
}

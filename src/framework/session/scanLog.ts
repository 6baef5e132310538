import type { Row } from '@/core/keys';
import { Big, formatNumber, integerPart, sumField, toBigOrZero } from '@/core/numbers';
import {
  lookupFailure,
  type ScanFailure,
  type ScanLogEntry,
  type ScanLogText,
  type ScanQueue,
} from '@/framework/barcode/scanQueue';
import { callWithRetry, type OpenRecord } from './editContext';
import type { EditingSession, LineChange } from './editingSession';
import type { LineId } from './editLog';
import {
  type LineDetail,
  lineDetails,
  lineName,
  lineUnits,
  mainUnitName,
  productOrServiceOf,
} from './lineInfo';

const findDetail = (line: Row | undefined, wanted?: string): LineDetail | undefined =>
  lineDetails(line).find(({ name }) => name === wanted);

/** How much of them was read, and which, if it is one. */
function changedDetail(line: Row, previous?: Row): { quantity: Big; name?: string } | undefined {
  const changed = lineDetails(line)
    .map(part => ({ ...part, quantity: part.quantity.minus(findDetail(previous, part.name)?.quantity ?? 0) }))
    .filter(({ quantity }) => !quantity.eq(0));
  return changed.length > 1 ? { quantity: sumField(changed, 'quantity') } : changed[0];
}

/** Serials and lots that have come to goods which stood there before: no quantity tells of them. */
export const serialsAddedSince = (
  { session }: Pick<OpenRecord, 'session'>,
  before: Map<LineId, Row>,
): (ScanLogText & { line: LineId })[] =>
  [...session.linesById()].flatMap(([id, line]) => {
    const previous = before.get(id);
    const isRead = previous && changedDetail(line, previous)?.name;
    return isRead ? { ...describeAddition({ id, line, previous, addedQuantity: new Big(0) }), line: id } : [];
  });

/** What a code has put into a line. */
export function describeAddition({ id, line, previous, addedQuantity }: LineChange): ScanLogText {
  const detail = changedDetail(line, previous);
  const hasDetails = [line.m_varyantlar, line.m_seriler, line.serikeys].some(parts => parts?.length);
  const isGone = !previous && addedQuantity.lt(0);
  // Numbers of goods that stood there before, even if fewer stand there now, or pieces of a box.
  const isOnlyDetails =
    !!detail &&
    !isGone &&
    (addedQuantity.times(detail.quantity).lte(0) || !addedQuantity.eq(integerPart(addedQuantity)));
  const isOneDetail =
    productOrServiceOf(line).takip !== 'S' &&
    !!detail?.name &&
    (isOnlyDetails || detail.quantity.eq(addedQuantity));
  return {
    name: lineName(line),
    detail: detail?.name,
    amount: (isOnlyDetails ? detail.quantity : addedQuantity).toFixed(),
    unit: isOnlyDetails ? mainUnitName(line) : lineUnits(line).unitName,
    of: isOneDetail || !hasDetails ? id : undefined,
  };
}

export type ScannableRecord = OpenRecord & { scanQueue: ScanQueue<any> };

/** A line was changed in its editor: what its codes have brought is what stands there now. */
export function refreshScanLog({ session, scanQueue }: ScannableRecord, id: LineId): void {
  const entries = scanQueue.log.get();
  const newest = entries.find(({ of }) => of === id);
  const line = session.findLine(id);
  if (!newest || !line) return;
  scanQueue.log.set(entries.filter(one => one === newest || one.of !== id));
  scanQueue.writeLog(describeAddition({ id, line, addedQuantity: toBigOrZero(line.miktar) }), newest.id);
}

/** Seven pieces of a box of twelve come back as 6,9999999996. */
const mainUnitQuantity = (line: Row = {}): Big => toBigOrZero(line.anamiktar ?? line.miktar).round(6);

/** Sizes and lots make the quantity of their line, which can't be changed by itself. */
async function setDetailQuantity(
  session: EditingSession,
  id: LineId,
  { list, name }: LineDetail,
  quantity: Big,
) {
  const edit = session.editLine(id);
  const outcome = await edit.changeDetail({ list, name, value: { miktar: quantity.toFixed() } });
  await edit.commit();
  return outcome;
}

/** So much was meant of what a code has brought. What else stands in its line stays. */
export async function correctScannedQuantity(
  record: ScannableRecord,
  logEntry: ScanLogEntry,
  quantity: string,
): Promise<true | ScanFailure> {
  const { session, context, scanQueue } = record;
  const id = logEntry.of as LineId;
  const detail = findDetail(session.findLine(id), logEntry.detail);
  if (!session.findLine(id) || (logEntry.detail && !detail)) return { reason: 'Kalem silinmiş.' };
  const before = mainUnitQuantity(session.findLine(id));
  const difference = toBigOrZero(quantity).minus(toBigOrZero(logEntry.amount));
  const detailQuantity = detail?.quantity.plus(difference);
  if (detailQuantity?.lte(0)) return { reason: 'Miktarı değiştirilemez.' };
  const change = () =>
    detailQuantity
      ? setDetailQuantity(session, id, detail!, detailQuantity)
      : session.addQuantity(id, difference);
  const outcome = await callWithRetry(context, change, session.wasCarriedOut);
  if (outcome.state === 'refused') return lookupFailure(outcome);
  // Without an answer the user has been asked, and has given it up.
  if (outcome.state === 'done') scanQueue.writeLog({ amount: quantity }, logEntry.id);
  const line = session.findLine(id);
  const now = mainUnitQuantity(line);
  // Six of a lot that was taken for all ten can leave six of the goods.
  if (detail && line && !now.eq(before))
    context.app.showMessage(
      `${lineName(line)}: ${formatNumber(before)} → ${formatNumber(now)} ${mainUnitName(line)}`,
      now.lt(before) ? 'Warning' : undefined,
    );
  record.refreshHeader();
  return true;
}

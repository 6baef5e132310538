import type { Row } from '@/core/keys';
import { amount, Big, showNumber, total, whole } from '@/core/numbers';
import { type LoggedRead, type NotTaken, type Read, type ScanQueue, unread } from '../barcode/queue';
import type { EditingSession, Touched } from './editingSession';
import type { LineId } from './journal';
import { cardName, cardOf, type Part, partsOf, unitOfNumbers, unitsOf } from './lineCard';
import { insist, type OpenRecord } from './road';

const partOf = (line: Row | undefined, called?: string): Part | undefined =>
  partsOf(line).find(({ name }) => name === called);

/** How much of them was read, and which, if it is one. */
function changedPart(line: Row, old?: Row): { many: Big; name?: string } | undefined {
  const changed = partsOf(line)
    .map(part => ({ ...part, many: part.many.minus(partOf(old, part.name)?.many ?? 0) }))
    .filter(({ many }) => !many.eq(0));
  return changed.length > 1 ? { many: total(changed, 'many') } : changed[0];
}

/** Serials and lots that have come to goods which stood there before: no quantity tells of them. */
export const numbersSince = (
  { session }: Pick<OpenRecord, 'session'>,
  before: Map<LineId, Row>,
): (Read & { line: LineId })[] =>
  [...session.linesById()].flatMap(([id, line]) => {
    const old = before.get(id);
    const isRead = old && changedPart(line, old)?.name;
    return isRead ? { ...readOf({ id, line, old, added: new Big(0) }), line: id } : [];
  });

/** What a code has put into a line. */
export function readOf({ id, line, old, added }: Touched): Read {
  const part = changedPart(line, old);
  const isMadeOfParts = [line.m_varyantlar, line.m_seriler, line.serikeys].some(parts => parts?.length);
  const isGone = !old && added.lt(0);
  // Numbers of goods that stood there before, even if fewer stand there now, or pieces of a box.
  const isNumber = !!part && !isGone && (added.times(part.many).lte(0) || !added.eq(whole(added)));
  const isPart = cardOf(line).takip !== 'S' && !!part?.name && (isNumber || part.many.eq(added));
  return {
    name: cardName(line),
    detail: part?.name,
    amount: (isNumber ? part.many : added).toFixed(),
    unit: isNumber ? unitOfNumbers(line) : unitsOf(line).unit,
    of: isPart || !isMadeOfParts ? id : undefined,
  };
}

export type Scanned = OpenRecord & { scans: ScanQueue<any> };

/** A line was changed in its editor: what its codes have brought is what stands there now. */
export function readAnew({ session, scans }: Scanned, id: LineId): void {
  const reads = scans.reads.get();
  const newest = reads.find(({ of }) => of === id);
  const line = session.lineOf(id);
  if (!newest || !line) return;
  scans.reads.set(reads.filter(one => one === newest || one.of !== id));
  scans.tell(readOf({ id, line, added: amount(line.miktar) }), newest.id);
}

/** Seven pieces of a box of twelve come back as 6,9999999996. */
const wholeOf = (line: Row = {}): Big => amount(line.anamiktar ?? line.miktar).round(6);

/** Sizes and lots make the quantity of their line, which can't be changed by itself. */
async function setPart(session: EditingSession, id: LineId, { list, name }: Part, many: Big) {
  const edit = session.editLine(id);
  const outcome = await edit.detail({ list, name, value: { miktar: many.toFixed() } });
  await edit.keep();
  return outcome;
}

/** So much was meant of what a code has brought. What else stands in its line stays. */
export async function correctRead(
  record: Scanned,
  corrects: LoggedRead,
  meant: string,
): Promise<true | NotTaken> {
  const { session, road, scans } = record;
  const id = corrects.of as LineId;
  const part = partOf(session.lineOf(id), corrects.detail);
  if (!session.lineOf(id) || (corrects.detail && !part)) return { reason: 'Kalem silinmiş.' };
  const before = wholeOf(session.lineOf(id));
  const more = amount(meant).minus(amount(corrects.amount));
  const many = part?.many.plus(more);
  if (many?.lte(0)) return { reason: 'Miktarı değiştirilemez.' };
  const change = () => (many ? setPart(session, id, part!, many) : session.addTo(id, more));
  const outcome = await insist(road, change, session.wasDone);
  if (outcome.state === 'refused') return unread(outcome);
  // Without an answer the user has been asked, and has given it up.
  if (outcome.state === 'done') scans.tell({ amount: meant }, corrects.id);
  const line = session.lineOf(id);
  const now = wholeOf(line);
  // Six of a lot that was taken for all ten can leave six of the goods.
  if (part && line && !now.eq(before))
    road.io.say(
      `${cardName(line)}: ${showNumber(before)} → ${showNumber(now)} ${unitOfNumbers(line)}`,
      now.lt(before) ? 'Warning' : undefined,
    );
  record.showHeader();
  return true;
}

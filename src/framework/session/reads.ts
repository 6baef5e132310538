import { type Row, sameKey } from '@/core/keys';
import { amount } from '@/core/numbers';
import { type LoggedRead, type NotTaken, type Read, type ScanQueue, unread } from '../barcode/queue';
import type { LineId, Touched } from './editingSession';
import { cardName, detailName, unitOfNumbers, unitsOf } from './lineCard';
import { insist, type OpenRecord } from './road';

/** The sizes, serials and lots of a line, with their quantities. */
const partsOf = (line: Row = {}): [name: string, many: string][] =>
  [line.m_varyantlar, line.m_seriler].flatMap((parts?: Row[]) =>
    (parts ?? []).map((part): [string, string] => [detailName(part), amount(part.miktar).toFixed()]),
  );

/** Which of them was read. Of several at once their line tells. */
function changedPart(line: Row, old?: Row): string | undefined {
  const before = new Map(partsOf(old));
  const changed = partsOf(line).filter(([name, many]) => before.get(name) !== many);
  return changed.length === 1 ? changed[0]![0] : undefined;
}

/** Serials and lots that have come to goods which stood there before: no quantity tells of them. */
export function numbersSince(
  { session }: Pick<OpenRecord, 'session'>,
  before: Map<LineId, Row>,
): (Read & { line: LineId })[] {
  return [...session.linesById()].flatMap(([line, now]) => {
    const old = before.get(line);
    const detail = old && changedPart(now, old);
    if (!detail) return [];
    const [many, were] = [now, old].map(one => amount(new Map(partsOf(one)).get(detail)));
    const more = many!.minus(were!).toFixed();
    return [{ line, name: cardName(now), detail, amount: more, unit: unitOfNumbers(now) }];
  });
}

/** What a code has put into a line. */
export function readOf({ id, line, old, added }: Touched): Read {
  const { units, chosen } = unitsOf(line);
  const isMadeOfParts = [line.m_varyantlar, line.m_seriler, line.serikeys].some(parts => parts?.length);
  return {
    name: cardName(line),
    detail: changedPart(line, old),
    amount: added.toFixed(),
    unit: units.find(([key]) => sameKey(key, chosen))?.[1] ?? '',
    of: isMadeOfParts ? undefined : id,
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

/** So much was meant of what a code has brought. What else stands in its line stays. */
export async function correctRead(
  record: Scanned,
  corrects: LoggedRead,
  meant: string,
): Promise<true | NotTaken> {
  const { session, road, scans } = record;
  const line = corrects.of as LineId;
  if (!session.lineOf(line)) return { reason: 'Kalem silinmiş.' };
  const more = amount(meant).minus(amount(corrects.amount));
  const outcome = await insist(road, () => session.addTo(line, more), session.wasDone);
  if (outcome.state === 'refused') return unread(outcome);
  // Without an answer the user has been asked, and has given it up.
  if (outcome.state === 'done') scans.tell({ amount: meant }, corrects.id);
  record.showHeader();
  return true;
}

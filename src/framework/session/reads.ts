import { sameKey } from '@/core/keys';
import { amount } from '@/core/numbers';
import type { LoggedRead, Read, ScanQueue } from '../barcode/queue';
import type { LineId, Touched } from './editingSession';
import { cardName, unitsOf } from './lineCard';
import { insist, type OpenRecord, sayRefusal } from './road';

/** What a code has put into a line. */
export function readOf({ id, line, added }: Touched): Read {
  const { units, chosen } = unitsOf(line);
  const isMadeOfParts = line.m_varyantlar?.length || line.m_seriler?.length;
  return {
    name: cardName(line),
    amount: added.toFixed(),
    unit: units.find(([key]) => sameKey(key, chosen))?.[1] ?? '',
    of: isMadeOfParts ? undefined : id,
  };
}

/** So much was meant of it. What else stands in its line stays. */
export async function correctRead(
  record: OpenRecord & { scans: ScanQueue<any> },
  { id, of, amount: before }: LoggedRead,
  meant: string,
): Promise<void> {
  const { session, road } = record;
  const line = of as LineId;
  if (!session.lineOf(line)) return road.io.say('Kalem silinmiş.', 'Warning');
  const left = amount(session.lineOf(line)!.miktar).minus(amount(before)).plus(amount(meant));
  const outcome = await insist(road, () =>
    left.gt(0) ? session.changeLine(line, 'miktar', left.toFixed()) : session.deleteLine(line),
  );
  sayRefusal(road.io, outcome);
  if (outcome.state !== 'done') return;
  record.scans.tell({ amount: meant }, id);
  record.showHeader();
}

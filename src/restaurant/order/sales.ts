import { sameKey } from '@/core/keys';
import type { Traces } from '@/framework/delivery/deliver';
import { isOwn, tracesOf } from '@/framework/delivery/traces';
import type { Io } from '@/framework/io';
import type { Row } from '../house/types';
import type { SentOrder } from './kitchen';
import { totalOf } from './lines';

export const SALES = { list: 'rst_siparis_listele', get: 'rst_siparis_getir' };

/**
 * Looks for an order without a table whose answer was lost: it is known by its user, time and total. `equal`: other
 * sales of the same sum whose answers were lost. Each of them has one of the records.
 */
export function saleTraces(
  io: Io,
  siparisturu: 'S' | 'O',
  sent: SentOrder,
  equal: readonly SentOrder[],
  isStored: boolean,
): Promise<Traces | undefined> {
  const tumsiparistutari = totalOf(sent.lines);
  const later = equal.filter(other => other.at > sent.at).length;
  const table = {
    ...SALES,
    isMine: (row: Row) => !sent.known.some(key => sameKey(key, row._key)) && isOwn(row),
    // The newest comes first. What is over was stored twice.
    share(records: Row[]) {
      const its = records.slice(later, records.length - (equal.length - later));
      return its.length ? its : records.slice(-1);
    },
  };
  return tracesOf(io.call, table, { ...sent, body: { siparisturu, tumsiparistutari } }, isStored);
}

import { isStoredByUser } from '@/core/data';
import { sameKey } from '@/core/keys';
import type { AppServices } from '@/framework/appServices';
import { findSentRecord } from '@/framework/sending/findSentRecord';
import type { PendingRequest, SearchResult } from '@/framework/sending/sendOnce';
import type { Row } from '@/restaurant/shared/types';
import { totalText } from './orderLine';
import type { SentOrder } from './orderRequests';

export const ORDER_METHODS = { listMethod: 'rst_siparis_listele', read: 'rst_siparis_getir' };

/** Returns which of several records with the same amount belong to this sale. */
export type PickOwnSales = (records: Row[]) => Row[];

/**
 * Several guests have paid the same amount, and their answers were lost. Returns this sale's records, by the order in
 * which they were sent; several if it was stored twice. `records`: the newest first. `others`: the other guests'
 * requests.
 */
export function pickOwnSales(
  records: Row[],
  { at }: PendingRequest,
  others: readonly PendingRequest[],
): Row[] {
  const later = others.filter(other => other.at > at).length;
  const own = records.slice(later, records.length - (others.length - later));
  return own.length ? own : records.slice(-1);
}

/**
 * Looks for an order without a table whose answer was lost, by user, time and total. Undefined without an answer.
 * `siparisturu` S: sale over the counter, O: for an account that nobody pays for.
 */
export function findSentSale(
  app: AppServices,
  siparisturu: 'S' | 'O',
  sent: SentOrder,
  pickOwn: PickOwnSales,
  isStored: boolean,
): Promise<SearchResult | undefined> {
  const isMine = (row: Row) => !sent.known.some(key => sameKey(key, row._key)) && isStoredByUser(row);
  const body = { siparisturu, tumsiparistutari: totalText(sent.lines) };
  return findSentRecord(app.callServer, { ...ORDER_METHODS, isMine, pickOwn }, { ...sent, body }, isStored);
}

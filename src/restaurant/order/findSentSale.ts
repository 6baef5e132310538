import { isStoredByUser } from '@/core/data';
import { sameKey } from '@/core/keys';
import type { AppServices } from '@/framework/appServices';
import { findSentRecord } from '@/framework/sending/findSentRecord';
import type { PendingRequest, SearchResult } from '@/framework/sending/sendOnce';
import type { Row } from '@/restaurant/shared/types';
import { totalText } from './orderLine';
import type { SentOrder } from './orderRequests';

export const ORDER_METHODS = { listMethod: 'rst_siparis_listele', read: 'rst_siparis_getir' };

/** Which of several records with the same sum are this sale's. */
export type PickOwnSales = (records: Row[]) => Row[];

/**
 * Several guests have paid the same sum, and their answers were lost: each has one of these records, the newest first.
 * What is over was stored twice.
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

/** Looks for an order without a table whose answer was lost: it is known by its user, time and total. */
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

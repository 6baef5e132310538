import type { Sent, Traces } from '@/framework/delivery/deliver';
import { tracesOf } from '@/framework/delivery/traces';
import type { Io } from '@/framework/io';

export const SALES = { list: 'rst_siparis_listele', get: 'rst_siparis_getir' };

/** Looks for an order without a table whose answer was lost: it is known by its user, time and total. */
export const saleTraces = (
  io: Io,
  siparisturu: 'S' | 'O',
  sent: Sent,
  tumsiparistutari: string,
  isStored: boolean,
): Promise<Traces | undefined> =>
  tracesOf(io.call, SALES, { ...sent, body: { siparisturu, tumsiparistutari } }, isStored);

import { amount } from '@/core/numbers';
import type { Io } from '@/framework/io';
import { ALL } from '../house/house';
import type { Row } from '../house/types';

export type Sought = 'found' | 'none' | 'unknown';

/**
 * Looks for an order without a table whose answer was lost. Only its total tells it from others, so the waiter says
 * whether it is the one.
 */
export async function findSale(
  io: Io,
  siparisturu: 'S' | 'O',
  total: string,
  isThisOne: (order: Row) => Promise<boolean | undefined>,
): Promise<Sought> {
  const query = {
    ...ALL,
    filters: [{ field: 'siparisturu', operator: '=', value: siparisturu }],
    sorts: [{ field: '_key', sorttype: 'DESC' }],
    limit: 10,
  };
  const outcome = await io.call('rst_siparis_listele', query);
  if (outcome.state !== 'done') return 'unknown';
  const rows: Row[] = outcome.reply.result ?? [];
  const found = rows.find(row => amount(row.tumsiparistutari).eq(amount(total)));
  if (!found) return 'none';
  const answer = await isThisOne(found);
  return answer === undefined ? 'unknown' : answer ? 'found' : 'none';
}

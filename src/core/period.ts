import { data } from './data';
import { type Day, today } from './days';

/** The first day of the books that are open. */
export const firstDay = (): Day => data.donem_baslangic_tarihi.slice(0, 10);

/**
 * Today, or the last day of books that are over: in spring accountants still work in last year's. `period`: other books
 * than the open ones.
 */
export function latestDay(now = today(), period?: number): Day {
  const other = data.donemler.find(({ donemkodu }) => donemkodu === period);
  const last = (other?.bitistarihi ?? data.donem_bitis_tarihi).slice(0, 10);
  return last && last < now ? last : now;
}

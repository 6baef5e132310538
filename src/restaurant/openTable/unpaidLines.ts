import { type Key, keyText, sameKey } from '@/core/keys';
import type { TableOrderLine } from '@/core/records/restaurant';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { ALL_ROWS } from '@/restaurant/shared/restaurantData';

/**
 * Fetches up to 500 unpaid lines of open orders. `of`: only those that meet this condition; all tables if undefined.
 * Undefined without an answer, of which the waiter was told unless `options` say otherwise.
 */
async function fetchUnpaidLines(
  app: AppServices,
  of: readonly [field: string, operator: '=' | 'IN', value: unknown] | undefined,
  options: CallOptions = { ms: 20_000 },
): Promise<TableOrderLine[] | undefined> {
  const __where = [...(of ? [of] : []), ['durum', '=', 'A'], ['odemealindi', '=', 'H']];
  return rowsOf(
    await app.callServer('rst_masa_siparis_listele', { ...ALL_ROWS, params: { __where } }, options),
  );
}

/** Fetches the unpaid lines of a table. */
export const fetchTableLines = (app: AppServices, table: Key, options?: CallOptions) =>
  fetchUnpaidLines(app, ['_key_rst_masa', '=', table], options);

/** Fetches the unpaid lines of all tables. */
export const fetchAllUnpaidLines = (app: AppServices, options?: CallOptions) =>
  fetchUnpaidLines(app, undefined, options);

/**
 * Fetches which of these lines are still unpaid, at whatever table they are by now: their dishes may have been moved,
 * or their table joined to another one. Undefined as in `fetchUnpaidLines`.
 */
export async function fetchUnpaidOf(
  app: AppServices,
  lines: readonly Key[],
  options?: CallOptions,
): Promise<TableOrderLine[] | undefined> {
  if (!lines.length) return [];
  const unpaid = await fetchUnpaidLines(app, ['_key', 'IN', lines.map(keyText).join()], options);
  return unpaid?.filter(line => lines.some(key => sameKey(key, line._key)));
}

import type { Key } from '@/core/keys';
import type { TableOrderLine } from '@/core/records/restaurant';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { ALL_ROWS } from '@/restaurant/shared/restaurantData';

/**
 * Fetches up to 500 unpaid lines of open orders. `of`: only those whose field has this key, such as a table's; all
 * tables if undefined. Undefined without an answer, of which the waiter was told unless `options` say otherwise.
 */
async function fetchUnpaidLines(
  app: AppServices,
  of: readonly [field: string, key: Key] | undefined,
  options: CallOptions = { ms: 20_000 },
): Promise<TableOrderLine[] | undefined> {
  const __where = [...(of ? [[of[0], '=', of[1]]] : []), ['durum', '=', 'A'], ['odemealindi', '=', 'H']];
  return rowsOf(
    await app.callServer('rst_masa_siparis_listele', { ...ALL_ROWS, params: { __where } }, options),
  );
}

/** Fetches the unpaid lines of a table. */
export const fetchTableLines = (app: AppServices, table: Key, options?: CallOptions) =>
  fetchUnpaidLines(app, ['_key_rst_masa', table], options);

/** Fetches the unpaid lines of an order, at whatever table it is by now. */
export const fetchOrderLines = (app: AppServices, order: Key) =>
  fetchUnpaidLines(app, ['_key_rst_siparis', order]);

/** Fetches the unpaid lines of all tables. */
export const fetchAllUnpaidLines = (app: AppServices, options?: CallOptions) =>
  fetchUnpaidLines(app, undefined, options);

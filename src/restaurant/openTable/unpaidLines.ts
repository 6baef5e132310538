import type { Key } from '@/core/keys';
import type { TableOrderLine } from '@/core/records/restaurant';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { ALL_ROWS } from '@/restaurant/shared/restaurantData';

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

/** What stands on a table and isn't paid yet. Undefined: nobody answered. */
export const fetchTableLines = (app: AppServices, table: Key, options?: CallOptions) =>
  fetchUnpaidLines(app, ['_key_rst_masa', table], options);

/** The same of one order, at whatever table it is by now. */
export const fetchOrderLines = (app: AppServices, order: Key, options?: CallOptions) =>
  fetchUnpaidLines(app, ['_key_rst_siparis', order], options);

/** The same of the whole house: what was moved stands on another order. */
export const fetchAllUnpaidLines = (app: AppServices, options?: CallOptions) =>
  fetchUnpaidLines(app, undefined, options);

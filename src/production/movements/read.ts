import { type CallOptions, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { Values } from '@/framework/form/types';

export const TABLE = 'ure_is_emri_operator_hareket';

export const equals = (name: string, value: unknown) => ({ field: name, operator: '=', value });

export const rows = (
  app: AppServices,
  method: string,
  filters: Values[],
  options?: CallOptions,
): Promise<Values[] | undefined> =>
  app.callServer(method, { filters, sorts: [], params: {}, limit: 500, offset: 0 }, options).then(resultOf);

/** What operators have recorded of a work order. */
export const movesOf = (
  app: AppServices,
  workOrder: unknown,
  options?: CallOptions,
): Promise<Values[] | undefined> =>
  rows(app, `${TABLE}_listele`, [equals('_key_ure_is_emri', workOrder)], options);

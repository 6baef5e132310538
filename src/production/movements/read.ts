/*
 * Reads filtered rows from the server's list methods, and on top of that the movements of one work
 * order.
 */
import type { Row } from '@/core/keys';
import type { OperatorMovementRow } from '@/core/records/production';
import { type CallOptions, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';

export const TABLE = 'ure_is_emri_operator_hareket';

export const equals = (name: string, value: unknown) => ({ field: name, operator: '=', value });

/**
 * Asks for one page of at most 500 rows, starting with the first. Callers must expect undefined as
 * well as an empty list.
 */
export const rows = <R extends Row>(
  app: AppServices,
  method: string,
  filters: Row[],
  options?: CallOptions,
): Promise<R[] | undefined> =>
  app
    .callServer<R[]>(method, { filters, sorts: [], params: {}, limit: 500, offset: 0 }, options)
    .then(resultOf);

/** What operators have recorded of a work order. */
export const movesOf = (
  app: AppServices,
  workOrder: unknown,
  options?: CallOptions,
): Promise<OperatorMovementRow[] | undefined> =>
  rows(app, `${TABLE}_listele`, [equals('_key_ure_is_emri', workOrder)], options);

import { equalsFilter } from '@/core/data';
import type { Row } from '@/core/keys';
import type { OperatorMovementRow } from '@/core/records/production';
import { type CallOptions, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';

export const MOVEMENT_TABLE = 'ure_is_emri_operator_hareket';

/** Fetches up to 500 rows that fulfil all filters. */
export const fetchFilteredRows = <R extends Row>(
  app: AppServices,
  method: string,
  filters: Row[],
  options?: CallOptions,
): Promise<R[] | undefined> =>
  app
    .callServer<R[]>(method, { filters, sorts: [], params: {}, limit: 500, offset: 0 }, options)
    .then(resultOf);

/**
 * Fetches what operators have recorded for a work order, up to 500 movements. Undefined without an answer, of which the
 * user was told unless `options` say otherwise.
 */
export const fetchMovementsOf = (
  app: AppServices,
  workOrderKey: unknown,
  options?: CallOptions,
): Promise<OperatorMovementRow[] | undefined> =>
  fetchFilteredRows(
    app,
    `${MOVEMENT_TABLE}_listele`,
    [equalsFilter('_key_ure_is_emri', workOrderKey)],
    options,
  );

import { withDistinctNames } from '@/core/data';
import type { Key } from '@/core/keys';
import { methods } from '@/core/methods';
import { failureReason, webservice } from '@/core/webservice';
import { ListNotLoaded } from '@/framework/list/types';

export type WarehouseChoice = [key: Key, name: string];

/** The warehouses that keep shelf places. Without an answer nobody may take that for "none". */
export async function fetchWarehousesWithShelves(): Promise<WarehouseChoice[]> {
  const answer = await webservice.call<WarehouseChoice[]>(
    methods.rafYeriTakipliDepolar,
    {},
    { callerShowsRefusal: true },
  );
  if (answer.state !== 'done') throw new ListNotLoaded(failureReason(answer));
  return withDistinctNames(answer.reply.result ?? []);
}

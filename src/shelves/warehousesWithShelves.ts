import { withDistinctNames } from '@/core/data';
import type { Key } from '@/core/keys';
import { methods } from '@/core/methods';
import { failureReason, webservice } from '@/core/webservice';
import { ListNotLoaded } from '@/framework/list/types';

export type WarehouseChoice = [key: Key, name: string];

/**
 * Fetches the warehouses that keep track of their shelves, each with its key and a name that differs from the others'.
 * [] if there are none. Without a usable answer throws `ListNotLoaded` with a text to show.
 */
export async function fetchWarehousesWithShelves(): Promise<WarehouseChoice[]> {
  const answer = await webservice.call<WarehouseChoice[]>(
    methods.rafYeriTakipliDepolar,
    {},
    { callerShowsRefusal: true },
  );
  if (answer.state !== 'done') throw new ListNotLoaded(failureReason(answer));
  return withDistinctNames(answer.reply.result ?? []);
}

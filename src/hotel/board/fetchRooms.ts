import { sameKey } from '@/core/keys';
import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { listArguments, rowsOf, webservice } from '@/core/webservice';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { filterFields, type RoomFilter } from './roomFilter';
import { findRoomState } from './roomStates';

const ALL_ROWS = { sorts: [], params: {}, limit: 500, offset: 0 };

/**
 * Fetches all rooms that match the filter, up to 500, with their guests and states. Undefined without an answer, of
 * which the user was told.
 */
export async function fetchRooms(filter: RoomFilter): Promise<HousekeepingRoomRow[] | undefined> {
  const filters = filter.map(([field, value]) => ({ field, operator: '=' as const, value }));
  return rowsOf(
    await webservice.call<HousekeepingRoomRow[]>(
      'ote_hk_oda_listele',
      listArguments({ ...ALL_ROWS, filters }),
    ),
  );
}

/**
 * Fetches one room as it is now, by its number and key, without messages. Undefined if there is no answer within five
 * seconds, or no such room.
 */
export async function fetchRoom({
  _key,
  odano,
}: Pick<HousekeepingRoomRow, '_key' | 'odano'>): Promise<HousekeepingRoomRow | undefined> {
  const filters = [{ field: 'odano', operator: '=' as const, value: odano }];
  const args = listArguments({ ...ALL_ROWS, filters });
  const answer = await webservice.call<HousekeepingRoomRow[]>('ote_hk_oda_listele', args, {
    silent: true,
    ms: 5000,
  });
  return rowsOf(answer)?.find(room => sameKey(room._key, _key));
}

/**
 * Asks the server for the state of a room into which a guest shall move now. Returns a warning for the question before
 * that if it isn't clean: "105 numaralı oda arızalı!". False or undefined if it is clean, if no room is given, or
 * without an answer in five seconds.
 */
export async function fetchRoomWarning({
  _key,
  odano,
}: Partial<Pick<HousekeepingRoomRow, '_key' | 'odano'>>): Promise<RuleAnswer> {
  const { odadurum } = (_key && odano && (await fetchRoom({ _key, odano }))) || {};
  if (odadurum === 'A') return warning(`${odano} ${translate._('numaralı oda arızalı!')}`);
  const word = odadurum !== 'T' && findRoomState(odadurum)?.text;
  return word && warning(translate._('%s numaralı oda: %s', { r: [odano, translate._(word)] }));
}

/**
 * Fetches what can be chosen in each field of the room filter: { odatipi: ['Standart', 'Aile'], kat: [] }. [] for a
 * field that isn't filled by the server, such as the floor, or couldn't be read. Shows no messages.
 */
export async function fetchFilterChoices(): Promise<Record<string, string[]>> {
  const lists = await Promise.all(
    filterFields.map(async ({ field, source }): Promise<[string, string[]]> => {
      if (!source) return [field, []];
      const answer = await webservice.call<Record<string, string>[]>(
        source[0],
        listArguments({ ...ALL_ROWS, filters: [] }),
        { silent: true },
      );
      const rows = rowsOf(answer) ?? [];
      return [field, rows.map(row => row[source[1]] ?? '').filter(Boolean)];
    }),
  );
  return Object.fromEntries(lists);
}

import { sameKey } from '@/core/keys';
import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { listArguments, rowsOf, webservice } from '@/core/webservice';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { filterFields, type RoomFilter } from './roomFilter';
import { findRoomState } from './roomStates';

const ALL_ROWS = { sorts: [], params: {}, limit: 500, offset: 0 };

export async function fetchRooms(filter: RoomFilter): Promise<HousekeepingRoomRow[] | undefined> {
  const filters = filter.map(([field, value]) => ({ field, operator: '=' as const, value }));
  return rowsOf(
    await webservice.call<HousekeepingRoomRow[]>(
      'ote_hk_oda_listele',
      listArguments({ ...ALL_ROWS, filters }),
    ),
  );
}

/** One room as it stands now, if that is known soon. */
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

/** What housekeeping says against a guest who moves in now. */
export async function fetchRoomWarning({
  _key,
  odano,
}: Partial<Pick<HousekeepingRoomRow, '_key' | 'odano'>>): Promise<RuleAnswer> {
  const { odadurum } = (_key && odano && (await fetchRoom({ _key, odano }))) || {};
  if (odadurum === 'A') return warning(`${odano} ${translate._('numaralı oda arızalı!')}`);
  const word = odadurum !== 'T' && findRoomState(odadurum)?.word;
  return word && warning(translate._('%s numaralı oda: %s', { r: [odano, translate._(word)] }));
}

/** What each picker offers, by its field. One that can't be read offers nothing. */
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

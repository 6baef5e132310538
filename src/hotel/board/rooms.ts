/*
 * Asks the webservice for the rooms of the housekeeping board, for one room as it stands now, and
 * for the names that the pickers offer. Both room readers call the same server method; they differ
 * in their filters and in how long and how quietly they wait. `roomDoubt` builds on `readRoom` and
 * turns the room's state into a warning. Nothing is kept between calls.
 */
import { sameKey } from '@/core/keys';
import type { HousekeepingRoomRow } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { listArguments, rowsOf, webservice } from '@/core/webservice';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { pickers, type Selection } from './selection';
import { stateOf } from './states';

/**
 * Shared base of the list arguments: at most 500 rows from the start, without a sort order.
 * Callers spread it and add their own `filters`.
 */
const whole = { sorts: [], params: {}, limit: 500, offset: 0 };

export async function readRooms(selection: Selection): Promise<HousekeepingRoomRow[] | undefined> {
  const filters = selection.map(([field, value]) => ({ field, operator: '=' as const, value }));
  return rowsOf(
    await webservice.call<HousekeepingRoomRow[]>('ote_hk_oda_listele', listArguments({ ...whole, filters })),
  );
}

/** One room as it stands now, if that is known soon. */
export async function readRoom({
  _key,
  odano,
}: Pick<HousekeepingRoomRow, '_key' | 'odano'>): Promise<HousekeepingRoomRow | undefined> {
  const filters = [{ field: 'odano', operator: '=' as const, value: odano }];
  const args = listArguments({ ...whole, filters });
  const answer = await webservice.call<HousekeepingRoomRow[]>('ote_hk_oda_listele', args, {
    silent: true,
    ms: 5000,
  });
  // The server is asked by room number, but a row counts here only if its key matches too.
  // Otherwise the result is undefined, as it is without rows.
  return rowsOf(answer)?.find(room => sameKey(room._key, _key));
}

/** What housekeeping says against a guest who moves in now. */
export async function roomDoubt({
  _key,
  odano,
}: Partial<Pick<HousekeepingRoomRow, '_key' | 'odano'>>): Promise<RuleAnswer> {
  // A missing key, number or room leaves `odadurum` undefined, so the room isn't reported as
  // "arızalı".
  const { odadurum } = (_key && odano && (await readRoom({ _key, odano }))) || {};
  if (odadurum === 'A') return warning(`${odano} ${translate._('numaralı oda arızalı!')}`);
  const word = odadurum !== 'T' && stateOf(odadurum)?.word;
  return word && warning(translate._('%s numaralı oda: %s', { r: [odano, translate._(word)] }));
}

/** What each picker offers, by its field. One that can't be read offers nothing. */
export async function readChoices(): Promise<Record<string, string[]>> {
  const lists = await Promise.all(
    pickers.map(async ({ field, from }): Promise<[string, string[]]> => {
      // Pickers with fixed choices, such as `kat`, need no call and get an empty list here.
      if (!from) return [field, []];
      const answer = await webservice.call<Record<string, string>[]>(
        from[0],
        listArguments({ ...whole, filters: [] }),
        { silent: true },
      );
      const rows = rowsOf(answer) ?? [];
      return [field, rows.map(row => row[from[1]] ?? '').filter(Boolean)];
    }),
  );
  return Object.fromEntries(lists);
}

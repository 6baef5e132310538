import { navigation } from '@/core/navigation';
import {
  type CollectedCode,
  serialOrLotQuery,
  type TrackedLine,
  withPickedNumbers,
} from '@/documents/scan/codeCollection';
import type { Row } from '@/framework/session/editingSession';

/**
 * Opens the list of a line's serials or lots, and returns those that the user has selected together with `earlierRows`.
 * Only `earlierRows` if he selects none. Sends nothing.
 */
export async function selectSerialsOrLots(
  mode: 'Seri' | 'Lot',
  line: TrackedLine,
  earlierRows: CollectedCode[] = [],
): Promise<CollectedCode[]> {
  const screen = mode === 'Lot' ? 'Scf2440' : 'Scf2400';
  const { filters, params } = serialOrLotQuery(mode, line);
  const rows = await navigation.openScreen<Row[]>(screen, {
    screenName: screen,
    isMultiLookup: true,
    widgetData: [],
    listFilter: filters,
    params,
    isRowChange: true,
    ...(mode === 'Lot' && { lots: line.lots, depot: line.warehouseKey }),
  });
  return rows?.length ? withPickedNumbers(earlierRows, mode, rows) : earlierRows;
}

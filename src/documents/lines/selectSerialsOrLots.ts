import { navigation } from '@/core/navigation';
import { serialOrLotQuery, type TrackedLine, withPickedNumbers } from '@/documents/scan/codeCollection';
import type { CollectedCode } from '@/framework/barcode/collectedCode';
import type { Row } from '@/framework/session/editingSession';

/**
 * Opens the list of serials or lots that a line can have, and waits. Returns `earlierRows` and those that the user has
 * selected; only `earlierRows` if he selects none or leaves. Adds nothing to the document: the caller does.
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
    listFilter: filters,
    params,
    isRowChange: true,
    ...(mode === 'Lot' && { lots: line.lots, depot: line.warehouseKey }),
  });
  return rows?.length ? withPickedNumbers(earlierRows, mode, rows) : earlierRows;
}

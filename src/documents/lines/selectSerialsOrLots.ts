import { navigation } from '@/core/navigation';
import type { Row } from '@/framework/session/editingSession';
import { type BulkRow, numbersFor, type TrackedLine, withChosen } from '../scan/bulk';

/** Serials or lots chosen in their list, as the session takes them in. `before`: those collected earlier. */
export async function selectSerialsOrLots(
  mode: 'Seri' | 'Lot',
  line: TrackedLine,
  earlierRows: BulkRow[] = [],
): Promise<BulkRow[]> {
  const screen = mode === 'Lot' ? 'Scf2440' : 'Scf2400';
  const { filters, params } = numbersFor(mode, line);
  const rows = await navigation.openScreen<Row[]>(screen, {
    screenName: screen,
    isMultiLookup: true,
    widgetData: [],
    listFilter: filters,
    params,
    isRowChange: true,
    ...(mode === 'Lot' && { lots: line.lots, depot: line.depot }),
  });
  return rows?.length ? withChosen(earlierRows, mode, rows) : earlierRows;
}

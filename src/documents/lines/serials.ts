import { navigation } from '@/core/navigation';
import type { Row } from '@/framework/session/editingSession';
import { type BulkRow, serialLotQuery, withChosen } from '../scan/bulk';

/** Serials or lots chosen in their list, as the session takes them in. */
export async function pickSerials(parameters: Row, before: BulkRow[] = []): Promise<BulkRow[]> {
  const mode = parameters.type === 'Lot' ? 'Lot' : 'Seri';
  const screen = mode === 'Lot' ? 'Scf2440' : 'Scf2400';
  const { filters, params } = serialLotQuery(mode, parameters);
  const rows = await navigation.open<Row[]>(screen, {
    screenName: screen,
    isMultiLookup: true,
    widgetData: [],
    listFilter: filters,
    params,
    isRowChange: true,
    ...(mode === 'Lot' && { isLotList: true }),
  });
  return rows?.length ? withChosen(before, mode, rows) : before;
}

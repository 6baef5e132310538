import { navigation } from '@/core/navigation';
import { sumField, toBigOrZero } from '@/core/numbers';
import type { LotSelection } from '@/framework/list/rowSelection';
import type { Row } from '@/framework/session/editingSession';
import { type BulkRow, numbersFor, type TrackedLine, withChosen } from '../scan/bulk';

/** What is left when those that were collected before are in. */
export const leftOf = (
  { lots = { lacks: '0', unit: '' } }: TrackedLine,
  rows: readonly BulkRow[],
): LotSelection => ({
  ...lots,
  lacks: toBigOrZero(lots.lacks).minus(sumField(rows, 'miktar')).toFixed(),
});

/** Serials or lots chosen in their list, as the session takes them in. */
export async function pickSerials(
  mode: 'Seri' | 'Lot',
  line: TrackedLine,
  before: BulkRow[] = [],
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
    ...(mode === 'Lot' && { lots: leftOf(line, before), depot: line.depot }),
  });
  return rows?.length ? withChosen(before, mode, rows) : before;
}

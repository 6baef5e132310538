import type { Day } from '@/core/days';
import type { CalendarEntryRow } from '@/core/records/system';
import { type CallOutcome, listArguments, type ServerCall } from '@/core/webservice';
import { calendarChoice } from '@/shell/calendar';

/**
 * Fetches the entries between two days, both included, in the calendars that the user has chosen; his own are always
 * among them. Sorted by day and beginning.
 */
export async function fetchEntries(
  call: ServerCall,
  from: Day,
  to: Day,
): Promise<CallOutcome<CalendarEntryRow[]>> {
  return call(
    'sis_tumtakvim_girdi_listele',
    listArguments({
      filters: [
        { field: '_key_sis_takvim', operator: 'IN', value: await calendarChoice.get() },
        { field: 'tarih', operator: '>=', value: from },
        { field: 'tarih', operator: '<=', value: to },
      ],
      sorts: [
        { field: 'tarih', sorttype: 'ASC' },
        { field: 'baslangic', sorttype: 'ASC' },
      ],
      params: {},
      offset: 0,
    }),
  );
}

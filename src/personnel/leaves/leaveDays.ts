import { firstOfNextMonth } from '@/core/days';
import type { Leave } from '@/core/records/personnel';
import { isApprovedUnpaidLeave } from '@/framework/records/unpaidLeave';
import type { EntryOfMonth } from '@/personnel/timesheetWarnings';

const DAY = 86_400_000;

/** "2026-05-01" or "2026-05-01 13:00:00.00", read without a time zone. */
const millisecondsOf = (text: unknown): number => {
  const [, day, time = '00:00:00'] =
    /^(\d{4}-\d\d-\d\d)(?:[ T](\d\d:\d\d:\d\d))?/.exec(String(text ?? '')) ?? [];
  return Date.parse(`${day}T${time}Z`);
};

/** From one day to the other, whichever comes first: whoever is back on the fifth was away for four days. */
export function countDaysAway(from: unknown, to: unknown): number | undefined {
  const days = Math.ceil(Math.abs(millisecondsOf(to) - millisecondsOf(from)) / DAY);
  return Number.isNaN(days) ? undefined : days;
}

/** An unpaid leave once for each month whose timesheet has fewer days by it: it ends on the day on which somebody is back. */
export function monthsOfUnpaidLeave(leave: { [F in keyof Leave]?: Leave[F] | null }): EntryOfMonth[] {
  if (!isApprovedUnpaidLeave(leave)) return [];
  const [from, back] = [leave.baslangictarihi, leave.bitistarihi].map(day => String(day).slice(0, 10));
  const months = [from!];
  while (firstOfNextMonth(months.at(-1)!) < back!) months.push(firstOfNextMonth(months.at(-1)!));
  return months.map(tarih => ({ ...leave, tarih }));
}

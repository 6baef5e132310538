import { firstOfNextMonth } from '@/core/days';
import type { Leave } from '@/core/records/personnel';
import { isApprovedUnpaidLeave } from '@/framework/records/unpaidLeave';
import type { EntryOfMonth } from '@/personnel/timesheetWarnings';

const DAY = 86_400_000;

/** Returns a day, with or without a time, as a number to compute with; NaN if it isn't one. Ignores time zones. */
const millisecondsOf = (text: unknown): number => {
  const [, day, time = '00:00:00'] =
    /^(\d{4}-\d\d-\d\d)(?:[ T](\d\d:\d\d:\d\d))?/.exec(String(text ?? '')) ?? [];
  return Date.parse(`${day}T${time}Z`);
};

/**
 * Returns the days between two days: 4 for the first and the fifth, because the second one is the day back at work.
 * Weekends count. Their order doesn't matter. Undefined if one is missing.
 */
export function countDaysAway(from: unknown, to: unknown): number | undefined {
  const days = Math.ceil(Math.abs(millisecondsOf(to) - millisecondsOf(from)) / DAY);
  return Number.isNaN(days) ? undefined : days;
}

/**
 * Returns an approved unpaid leave once for each month in which the employee is away, with a day of that month as
 * `tarih`. The day back at work doesn't count. [] for leaves that are paid or not approved.
 */
export function monthsOfUnpaidLeave(leave: { [F in keyof Leave]?: Leave[F] | null }): EntryOfMonth[] {
  if (!isApprovedUnpaidLeave(leave)) return [];
  const [from, back] = [leave.baslangictarihi, leave.bitistarihi].map(day => String(day).slice(0, 10));
  const months = [from!];
  while (firstOfNextMonth(months.at(-1)!) < back!) months.push(firstOfNextMonth(months.at(-1)!));
  return months.map(tarih => ({ ...leave, tarih }));
}

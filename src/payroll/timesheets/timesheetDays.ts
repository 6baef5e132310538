import { Big, toBigOrZero } from '@/core/numbers';

const DAY = 86_400_000;
/** Returns a day as a number to compute with, NaN if there is none. */
const millisecondsOf = (day: unknown): number => Date.parse(String(day ?? '').slice(0, 10));

/**
 * Returns for how many days of a month somebody is insured: from his first to his last day of work, so 21 if he was
 * hired on 11 March. For a full month `daysOfFullMonth`, or 30 if that is missing, and never more. `month`: any day of
 * it. `left` counts only if it is after `hired`.
 */
export function countInsuredDays(
  month: string,
  hired: unknown,
  left: unknown,
  daysOfFullMonth: unknown,
): number {
  const [year = 0, number = 0] = month.split('-').map(Number);
  const [first, last] = [Date.UTC(year, number - 1, 1), Date.UTC(year, number, 0)];
  const [came, went] = [millisecondsOf(hired), millisecondsOf(left)];
  const from = Math.max(first, came || first);
  // Somebody who was hired again still has his old last day of work on his card.
  const to = went < came ? last : Math.min(last, went || last);
  const all = Number(toBigOrZero(daysOfFullMonth)) || 30;
  return from === first && to === last ? all : Math.min(all, Math.max(0, (to - from) / DAY + 1));
}

const LAST_DAYS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** Returns the day by which timesheets of this day's month are stored: its last one, for February always the 28th. */
export const timesheetDay = (day: string): string =>
  `${day.slice(0, 7)}-${LAST_DAYS[Number(day.slice(5, 7)) - 1]}`;

/** Returns the days rounded to whole and half ones: 2.2 gives 2, 2.3 and 2.5 give 2.5, 2.6 gives 3. */
export function roundToHalfDays(days: Big): Big {
  const whole = days.round(0, Big.roundDown);
  const part = days.minus(whole);
  if (part.lt('0.3')) return whole;
  return part.gt('0.5') ? whole.plus(1) : whole.plus('0.5');
}

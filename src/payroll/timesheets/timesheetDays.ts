import { Big, toBigOrZero } from '@/core/numbers';

const DAY = 86_400_000;
const millisecondsOf = (day: unknown): number => Date.parse(String(day ?? '').slice(0, 10));

/**
 * The days of a month for which somebody is insured: all that the company counts in a month, or those between coming
 * and going. `month` is any day of it.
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
  // Whoever came back has the day on which he left before on his card.
  const to = went < came ? last : Math.min(last, went || last);
  const all = Number(toBigOrZero(daysOfFullMonth)) || 30;
  return from === first && to === last ? all : Math.min(all, Math.max(0, (to - from) / DAY + 1));
}

const LAST_DAYS = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

/** Timesheets are dated the last day of their month; February's is always the 28th. */
export const timesheetDay = (day: string): string =>
  `${day.slice(0, 7)}-${LAST_DAYS[Number(day.slice(5, 7)) - 1]}`;

/** Whole and half days: what is less than a third of a day over isn't counted, more than a half is a day. */
export function roundToHalfDays(days: Big): Big {
  const whole = days.round(0, Big.roundDown);
  const part = days.minus(whole);
  if (part.lt('0.3')) return whole;
  return part.gt('0.5') ? whole.plus(1) : whole.plus('0.5');
}

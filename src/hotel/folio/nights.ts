import { addDays, type Day, dateOf } from '@/core/days';

const DAY = 86_400_000;

/** Days between two dates, in whichever order; nothing while one of them is missing. */
export function nightsBetween(from: Day | undefined, to: Day | undefined): number | undefined {
  const [start, end] = [from, to].map(day => day && dateOf(day));
  return start && end ? Math.abs(Math.round((end.getTime() - start.getTime()) / DAY)) : undefined;
}

export const departure = (from: Day | undefined, nights: unknown): Day | undefined =>
  from && dateOf(from) && Number(nights) >= 0 ? addDays(from, Math.trunc(Number(nights))) : undefined;

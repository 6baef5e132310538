import { type Day, dayOf, timeOf } from '@/core/days';

export interface Moment {
  tarih: Day;
  saat: string;
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/** In minutes, with breaks and overtime. */
export const LONGEST = 12 * 60;
/** It takes so long to give a code and note something down: who has done nothing else comes when his work is over. */
export const SHORTEST = 3;
/** A night's is shorter, but for the way to the machine. */
const NIGHT_SHIFT = 8.25 * HOUR;
const NIGHT_ENDS = 6 * HOUR;

const at = ({ tarih, saat }: Moment): number =>
  new Date(`${String(tarih).slice(0, 10)}T${String(saat).slice(0, 5)}`).getTime();
export const momentOf = (date: Date): Moment => ({ tarih: dayOf(date), saat: timeOf(date) });
export const byTime = (a: Moment, b: Moment): number => at(a) - at(b);
const workday = (one: Moment): Day => dayOf(new Date(at(one) - NIGHT_ENDS));

/** So long nobody is at work without recording anything: he has been home. */
const hasRested = (from: Moment, to: Moment): boolean =>
  at(to) - at(from) > (workday(from) === workday(to) ? LONGEST * MINUTE : NIGHT_SHIFT);

/** Of work that began and ended then. */
export const minutesBetween = (from: Moment, to: Moment): number => (at(to) - at(from)) / MINUTE;

/**
 * When work that ends then has begun: when its operator's last one of this shift ended, else when he came to it.
 * @param own when he has recorded something
 * @param here when he was at this device: he gave his code, or opened the form
 * @param step when the one was recorded that he says it follows: he can't have begun before
 */
export function beginningOf(
  end: Moment,
  own: readonly Moment[],
  here: readonly Moment[],
  step?: Moment,
): Moment {
  const signs = [...own, ...here].filter(one => at(one) <= at(end)).sort(byTime);
  const home = signs.findLastIndex((one, i) => hasRested(one, signs[i + 1] ?? end));
  const shift = signs.slice(home + 1);
  const begun = shift.findLast(one => own.includes(one)) ?? shift[0] ?? end;
  const isLater = step && at(step) > at(begun) && at(step) <= at(end);
  return momentOf(new Date(at(isLater ? step : begun)));
}

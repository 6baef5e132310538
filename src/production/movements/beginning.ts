import { type Day, dayOf, formatTime } from '@/core/days';

export interface Moment {
  tarih: Day;
  saat: string;
}

const MINUTE = 60_000;
/** In minutes, with breaks and overtime: nobody is at work longer. */
export const LONGEST = 12 * 60;
/** Nobody is home and back sooner. */
const HOME = 7.5 * 60;

const at = ({ tarih, saat }: Moment): number =>
  new Date(`${String(tarih).slice(0, 10)}T${String(saat).slice(0, 5)}`).getTime();
export const momentOf = (date: Date): Moment => ({ tarih: dayOf(date), saat: formatTime(date) });
const plain = (one: Moment): Moment => momentOf(new Date(at(one)));
export const byTime = (a: Moment, b: Moment): number => at(a) - at(b);

/** Of work that began and ended then. */
export const minutesBetween = (from: Moment, to: Moment): number => (at(to) - at(from)) / MINUTE;

/** When somebody comes back who was away for more than so many minutes. */
const isBack = (minutes: number) => (one: Moment, i: number, signs: Moment[]) =>
  minutesBetween(signs[i - 1] ?? one, one) > minutes;

interface Beginning {
  from: Moment;
  /** Or then, when he was last seen, if he hasn't been home since. Only he knows. */
  or?: Moment;
}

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
): Beginning {
  const signs = [...own, ...here, end].filter(one => at(one) <= at(end)).sort(byTime);
  const shift = signs.slice(Math.max(0, signs.findLastIndex(isBack(LONGEST))));
  const noted = shift.findLast(one => own.includes(one));
  const since = noted ? shift.slice(shift.indexOf(noted)) : shift;
  // Who has noted nothing yet hasn't gone home: a night can give one lot.
  const back = noted ? since.findIndex(isBack(HOME)) : -1;
  const [from, seen] = [since[Math.max(0, back)]!, since[back - 1]];
  if (step && at(step) > at(from) && at(step) <= at(end)) return { from: plain(step) };
  return { from: plain(from), ...(seen && minutesBetween(seen, end) <= LONGEST && { or: plain(seen) }) };
}

import { type Day, dayOf, formatTime } from '@/core/days';

export interface Moment {
  tarih: Day;
  saat: string;
}

const MINUTE = 60_000;
/** In minutes, with breaks and overtime: nobody is at work longer. */
export const LONGEST_SHIFT = 12 * 60;
/** Nobody is home and back sooner. */
const SHORTEST_NIGHT = 7.5 * 60;

const millisecondsOf = ({ tarih, saat }: Moment): number =>
  new Date(`${String(tarih).slice(0, 10)}T${String(saat).slice(0, 5)}`).getTime();
export const momentOf = (date: Date): Moment => ({ tarih: dayOf(date), saat: formatTime(date) });
const withoutSeconds = (one: Moment): Moment => momentOf(new Date(millisecondsOf(one)));
export const compareMoments = (a: Moment, b: Moment): number => millisecondsOf(a) - millisecondsOf(b);

/** Of work that began and ended then. */
export const minutesBetween = (from: Moment, to: Moment): number =>
  (millisecondsOf(to) - millisecondsOf(from)) / MINUTE;

/** When somebody comes back who was away for more than so many minutes. */
const followsPauseOver = (minutes: number) => (one: Moment, i: number, signs: Moment[]) =>
  minutesBetween(signs[i - 1] ?? one, one) > minutes;

interface Beginning {
  start: Moment;
  /** Or then, when he was last seen, if he hasn't been home since. Only he knows. */
  alternative?: Moment;
}

/**
 * When work that ends then has begun: when its operator's last one of this shift ended, else when he came to it.
 * @param recorded when he has recorded something
 * @param atDevice when he was at this device: he gave his code, or opened the form
 * @param previousMovement when the one was recorded that he says it follows: he can't have begun before
 */
export function estimateBeginning(
  end: Moment,
  recorded: readonly Moment[],
  atDevice: readonly Moment[],
  previousMovement?: Moment,
): Beginning {
  const signs = [...recorded, ...atDevice, end]
    .filter(one => millisecondsOf(one) <= millisecondsOf(end))
    .sort(compareMoments);
  const shift = signs.slice(Math.max(0, signs.findLastIndex(followsPauseOver(LONGEST_SHIFT))));
  const noted = shift.findLast(one => recorded.includes(one));
  const since = noted ? shift.slice(shift.indexOf(noted)) : shift;
  // Who has noted nothing yet hasn't gone home: a night can give one lot.
  const back = noted ? since.findIndex(followsPauseOver(SHORTEST_NIGHT)) : -1;
  const [from, seen] = [since[Math.max(0, back)]!, since[back - 1]];
  if (
    previousMovement &&
    millisecondsOf(previousMovement) > millisecondsOf(from) &&
    millisecondsOf(previousMovement) <= millisecondsOf(end)
  )
    return { start: withoutSeconds(previousMovement) };
  return {
    start: withoutSeconds(from),
    ...(seen && minutesBetween(seen, end) <= LONGEST_SHIFT && { alternative: withoutSeconds(seen) }),
  };
}

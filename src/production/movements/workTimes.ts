import { type Day, dayOf, formatTime } from '@/core/days';

/** A day and a time: { tarih: '2026-03-01', saat: '08:30' }. */
export interface Moment {
  tarih: Day;
  saat: string;
}

const MINUTE = 60_000;
/** In minutes, with breaks and overtime. Nobody is at work longer. */
export const LONGEST_SHIFT = 12 * 60;
/** In minutes. Whoever was away for less hasn't been at home. */
const SHORTEST_NIGHT = 7.5 * 60;

/** Returns a moment as a number, NaN if it has no day or time. Ignores seconds. */
const millisecondsOf = ({ tarih, saat }: Moment): number =>
  new Date(`${String(tarih).slice(0, 10)}T${String(saat).slice(0, 5)}`).getTime();
/** Returns day and time of a date, without seconds. */
export const momentOf = (date: Date): Moment => ({ tarih: dayOf(date), saat: formatTime(date) });
const withoutSeconds = (one: Moment): Moment => momentOf(new Date(millisecondsOf(one)));
/** For sorting: negative if the first moment is the earlier one. */
export const compareMoments = (a: Moment, b: Moment): number => millisecondsOf(a) - millisecondsOf(b);

/** Returns how many minutes lie between two moments; negative if the second is the earlier one. */
export const minutesBetween = (from: Moment, to: Moment): number =>
  (millisecondsOf(to) - millisecondsOf(from)) / MINUTE;

/**
 * Returns a function for `findIndex` that finds a moment which comes more than so many minutes after the one before it.
 */
const followsPauseOver = (minutes: number) => (one: Moment, i: number, signs: Moment[]) =>
  minutesBetween(signs[i - 1] ?? one, one) > minutes;

export interface Beginning {
  /** When the work has probably begun. */
  start: Moment;
  /**
   * Another possible time: when the operator was last seen before a long pause. Only he knows whether he was at home in
   * between.
   */
  alternative?: Moment;
}

/**
 * Returns when work that ended at `end` has probably begun: when its operator recorded something last in this shift or,
 * after a pause of 7.5 hours, came back; else when he came. `recorded`: when he has recorded something. `atDevice`:
 * when he gave his code or opened the form. `previousMovement`: the one whose goods he uses, as he can't have begun
 * before it was recorded.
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
  // If he has recorded nothing yet in this shift, he hasn't been at home: one lot can take a whole night.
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

import { type Day, dayOf } from '@/core/days';

export interface Moment {
  tarih: Day;
  saat: string;
}

const HOUR = 3_600_000;
/** People rest for so long between two shifts: what ended earlier was another one's. */
const REST = 11 * HOUR;
/** Until then it is still the day on which the night shift began. */
const NIGHT_ENDS = 6 * HOUR;

const timeOf = ({ tarih, saat }: Moment): number =>
  new Date(`${String(tarih).slice(0, 10)}T${String(saat).slice(0, 5)}`).getTime();
const workday = (moment: Moment): Day => dayOf(new Date(timeOf(moment) - NIGHT_ENDS));

/**
 * When work that ends then has begun: when the step before was recorded, if that was today and the operator has recorded nothing since;
 * else when his own last work ended. Whoever has just come to his shift begins when he opens the form, which can be long before he
 * saves it.
 */
export function beginningOf(
  end: Moment,
  opened: Moment,
  before: readonly Moment[] = [],
  own: readonly Moment[] = [],
): Moment {
  const isOfShift = (one: Moment) => timeOf(one) <= timeOf(end) && timeOf(end) - timeOf(one) < REST;
  const isOfDay = (one: Moment) => isOfShift(one) && workday(one) === workday(end);
  const [last] = [...before.filter(isOfDay), ...own.filter(isOfShift)].sort((a, b) => timeOf(b) - timeOf(a));
  if (last) return { tarih: last.tarih.slice(0, 10), saat: last.saat.slice(0, 5) };
  return isOfDay(opened) ? opened : end;
}

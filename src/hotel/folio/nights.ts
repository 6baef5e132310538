import { addDays, type Day, dateOf, daysBetween } from '@/core/days';
import type { Tie } from '@/framework/form/types';

export const departure = (from: Day | undefined, nights: unknown): Day | undefined =>
  from && dateOf(from) && Number(nights) >= 0 ? addDays(from, Math.trunc(Number(nights))) : undefined;

export const nightsBetween = (from: Day | undefined, to: Day | undefined): string | null => {
  const count = daysBetween(from, to);
  return count === undefined ? null : String(count);
};

/** How long a guest stays, and until when: whichever was given last stays, also when the first day comes late or moves. */
export const nights = (from: string, to: string): Tie => ({
  of: [to, 'geceleme'],
  by: [from],
  stands: ['geceleme'],
  follow({ v }, [last]) {
    if (last !== 'geceleme') return { geceleme: nightsBetween(v[from], v[to]) };
    const day = departure(v[from], v.geceleme);
    return day ? { [to]: day } : undefined;
  },
});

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
  follow(f, [last]) {
    const { v } = f;
    if (last === 'geceleme') {
      const day = departure(v[from], v.geceleme);
      return day ? { [to]: day } : undefined;
    }
    // Nobody has typed the departure that the form began with: it isn't that of a guest who comes later.
    if (v[to] < v[from] && !f.typed(to)) return { [to]: null, geceleme: null };
    const geceleme = nightsBetween(v[from], v[to]);
    // The server writes them as "2.0000000000".
    return v.geceleme && Number(v.geceleme) === Number(geceleme) ? undefined : { geceleme };
  },
});

import { addDays, type Day, dateOf, daysBetween } from '@/core/days';
import type { LinkedFields } from '@/framework/form/types';

export const departure = (from: Day | undefined, nights: unknown): Day | undefined =>
  from && dateOf(from) && Number(nights) >= 0 ? addDays(from, Math.trunc(Number(nights))) : undefined;

export const nightsBetween = (from: Day | undefined, to: Day | undefined): string | null => {
  const count = daysBetween(from, to);
  return count === undefined ? null : String(count);
};

/** How long a guest stays, and until when: whichever was given last stays, also when the first day comes late or moves. */
export const nights = (from: string, to: string): LinkedFields => ({
  fields: [to, 'geceleme'],
  dependsOn: [from],
  compute(form, [last]) {
    const { values } = form;
    if (last === 'geceleme') {
      const day = departure(values[from], values.geceleme);
      return day ? { [to]: day } : undefined;
    }
    // Nobody has typed the departure that the form began with: it isn't that of a guest who comes later.
    if (values[to] < values[from] && !form.lastSetByUser(to)) return { [to]: null, geceleme: null };
    const geceleme = nightsBetween(values[from], values[to]);
    // The server writes them as "2.0000000000".
    return values.geceleme && Number(values.geceleme) === Number(geceleme) ? undefined : { geceleme };
  },
});

import { addDays, type Day, dateOf, daysBetween } from '@/core/days';
import type { LinkedFields } from '@/framework/form/types';

export const departureAfter = (from: Day | undefined, nights: unknown): Day | undefined =>
  from && dateOf(from) && Number(nights) >= 0 ? addDays(from, Math.trunc(Number(nights))) : undefined;

export const nightsBetween = (from: Day | undefined, to: Day | undefined): string | null => {
  const count = daysBetween(from, to);
  return count === undefined ? null : String(count);
};

/** How long a guest stays, and until when: whichever was given last stays, also when the first day comes late or moves. */
export const linkDaysAndNights = (firstDayField: string, lastDayField: string): LinkedFields => ({
  fields: [lastDayField, 'geceleme'],
  dependsOn: [firstDayField],
  compute(form, [last]) {
    const { values } = form;
    if (last === 'geceleme') {
      const day = departureAfter(values[firstDayField], values.geceleme);
      return day ? { [lastDayField]: day } : undefined;
    }
    // Nobody has typed the departure that the form began with: it isn't that of a guest who comes later.
    if (values[lastDayField] < values[firstDayField] && !form.lastSetByUser(lastDayField))
      return { [lastDayField]: null, geceleme: null };
    const geceleme = nightsBetween(values[firstDayField], values[lastDayField]);
    // The server writes them as "2.0000000000".
    return values.geceleme && Number(values.geceleme) === Number(geceleme) ? undefined : { geceleme };
  },
});

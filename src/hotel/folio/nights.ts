import { addDays, type Day, dateOf, daysBetween } from '@/core/days';
import type { LinkedFields } from '@/framework/form/types';

/** Returns the day this many nights later. Undefined without a first day, or if the number isn't 0 or more. */
export const departureAfter = (from: Day | undefined, nights: unknown): Day | undefined =>
  from && dateOf(from) && Number(nights) >= 0 ? addDays(from, Math.trunc(Number(nights))) : undefined;

/** Returns the number of nights between two days as text: "3". Null if a day is missing. */
export const nightsBetween = (from: Day | undefined, to: Day | undefined): string | null => {
  const count = daysBetween(from, to);
  return count === undefined ? null : String(count);
};

/**
 * Returns linked fields for a form's definition: last day and number of nights (`geceleme`) follow from each other. If
 * the first day changes, whichever of the two was set last stays. A last day that nobody has typed is emptied if the
 * first one moves behind it.
 */
export const linkDaysAndNights = (firstDayField: string, lastDayField: string): LinkedFields => ({
  fields: [lastDayField, 'geceleme'],
  dependsOn: [firstDayField],
  compute(form, [last]) {
    const { values } = form;
    if (last === 'geceleme') {
      const day = departureAfter(values[firstDayField], values.geceleme);
      return day ? { [lastDayField]: day } : undefined;
    }
    if (values[lastDayField] < values[firstDayField] && !form.lastSetByUser(lastDayField))
      return { [lastDayField]: null, geceleme: null };
    const geceleme = nightsBetween(values[firstDayField], values[lastDayField]);
    // The server writes them as "2.0000000000".
    return values.geceleme && Number(values.geceleme) === Number(geceleme) ? undefined : { geceleme };
  },
});

import { type Day, today } from '@/core/days';
import { fetchHotelDay } from '@/core/hotelDay';
import type { AppServices } from '@/framework/appServices';
import type { FieldRule, Form } from './types';

/**
 * As a save check of a form with `startOnHotelDay`: fetches the hotel's day again if it isn't today or was still
 * unknown.
 */
export const CHECK_HOTEL_DAY = 'press:gun';
/** The hotel's day by form, with the date on which it was fetched. */
const knownDays = new WeakMap<Form, { askedOn: Day; answer: Promise<string | undefined> }>();

/**
 * Fetches the hotel's working day, "2026-03-01", which ends with the night audit and not at midnight. Asks the server
 * once a day for each form and its lines, and again if it had no answer. "" if the company has none; undefined if the
 * server didn't answer, which the user has been told.
 */
export function fetchHotelDayOnce(form: Form, app: AppServices): Promise<string | undefined> {
  const owner = form.parentForm ?? form;
  const known = knownDays.get(owner);
  if (known?.askedOn === today()) return known.answer;
  const answer = fetchHotelDay(app.callServer);
  knownDays.set(owner, { askedOn: today(), answer });
  void answer.then(day => day || knownDays.delete(owner));
  return answer;
}

/**
 * Creates a rule that sets these date fields of a new record or copy to the hotel's working day when it opens, and
 * again when a new day begins. Sets none of them if the user has changed one, or if the server doesn't tell the day.
 * Asks the user nothing.
 */
export const startOnHotelDay = (...dateFields: string[]): FieldRule => ({
  on: ['open', 'day', CHECK_HOTEL_DAY],
  async run(form, app, { field }) {
    // A form that was left open since before the night audit has to ask again.
    if (field === CHECK_HOTEL_DAY && dateFields.some(name => form.values[name] !== today()))
      knownDays.delete(form);
    const day = (form.mode === 'New' || form.isCopy) && (await fetchHotelDayOnce(form, app));
    return day && !form.lastSetByUser(...dateFields)
      ? { set: Object.fromEntries(dateFields.map(name => [name, day])), allOrNothing: true }
      : undefined;
  },
});

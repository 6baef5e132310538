import { type Day, today } from '@/core/days';
import { fetchHotelDay } from '@/core/hotelDay';
import type { AppServices } from '@/framework/appServices';
import type { FieldRule, Form } from './types';

export const CHECK_HOTEL_DAY = 'press:gun';
const knownDays = new WeakMap<Form, { askedOn: Day; answer: Promise<string | undefined> }>();

/** The server is asked once for each form that gets an answer, and again when that stays open overnight. */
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
 * A new record begins on the hotel's day, and so does a copy. Days that belong together come together or not at all. One that
 * was still unknown can be asked for once more, as a check.
 */
export const startOnHotelDay = (...dateFields: string[]): FieldRule => ({
  on: ['open', 'day', CHECK_HOTEL_DAY],
  async run(form, app, { field }) {
    // Midnight comes before the night's audit: a slip that was left ready since then is looked at again.
    if (field === CHECK_HOTEL_DAY && dateFields.some(name => form.values[name] !== today()))
      knownDays.delete(form);
    const day = (form.mode === 'New' || form.isCopy) && (await fetchHotelDayOnce(form, app));
    return day && !form.lastSetByUser(...dateFields)
      ? { set: Object.fromEntries(dateFields.map(name => [name, day])), allOrNothing: true }
      : undefined;
  },
});

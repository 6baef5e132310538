import { type Day, today } from '@/core/days';
import { fetchHotelDay } from '@/core/hotelDay';
import type { AppServices } from '@/framework/appServices';
import type { FieldRule, Form } from './types';

export const ON_DAY = 'press:gun';
const days = new WeakMap<Form, { asked: Day; answer: Promise<string | undefined> }>();

/** The server is asked once for each form that gets an answer, and again when that stays open overnight. */
export function workingDay(form: Form, app: AppServices): Promise<string | undefined> {
  const f = form.parentForm ?? form;
  const known = days.get(f);
  if (known?.asked === today()) return known.answer;
  const answer = fetchHotelDay(app.callServer);
  days.set(f, { asked: today(), answer });
  void answer.then(day => day || days.delete(f));
  return answer;
}

/**
 * A new record begins on the hotel's day, and so does a copy. Days that belong together come together or not at all. One that
 * was still unknown can be asked for once more, as a check.
 */
export const beginsOnDay = (...names: string[]): FieldRule => ({
  on: ['open', 'day', ON_DAY],
  async run(form, app, { field }) {
    // Midnight comes before the night's audit: a slip that was left ready since then is looked at again.
    if (field === ON_DAY && names.some(name => form.values[name] !== today())) days.delete(form);
    const day = (form.mode === 'New' || form.isCopy) && (await workingDay(form, app));
    return day && !form.lastSetByUser(...names)
      ? { set: Object.fromEntries(names.map(name => [name, day])), allOrNothing: true }
      : undefined;
  },
});

import { type Day, today } from '@/core/days';
import { hotelDay } from '@/core/hotelDay';
import type { Io } from '../io';
import type { Form, Rule } from './types';

export const ON_DAY = 'press:gun';
const days = new WeakMap<Form, { asked: Day; answer: Promise<string | undefined> }>();

/** The server is asked once for each form that gets an answer, and again when that stays open overnight. */
export function workingDay(form: Form, io: Io): Promise<string | undefined> {
  const f = form.up ?? form;
  const known = days.get(f);
  if (known?.asked === today()) return known.answer;
  const answer = hotelDay(io.call);
  days.set(f, { asked: today(), answer });
  void answer.then(day => day || days.delete(f));
  return answer;
}

/**
 * A new record begins on the hotel's day, and so does a copy. Days that belong together come together or not at all. One that
 * was still unknown can be asked for once more, as a check.
 */
export const beginsOnDay = (...names: string[]): Rule => ({
  on: ['open', 'day', ON_DAY],
  async run(f, io, { field }) {
    // Midnight comes before the night's audit: a slip that was left ready since then is looked at again.
    if (field === ON_DAY && names.some(name => f.v[name] !== today())) days.delete(f);
    const day = (f.mode === 'New' || f.copy) && (await workingDay(f, io));
    return day && !f.typed(...names)
      ? { set: Object.fromEntries(names.map(name => [name, day])), whole: true }
      : undefined;
  },
});

import { clock, timeOf } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { Form, Rule, Values } from '@/framework/form/types';

/** Whoever stands in a room opens a form for it: `odaKey` and `odaNo`. */
export const openedRoom = ({ opener }: Form): Values =>
  hasKey(opener.odaKey) ? { _key_ote_oda: { _key: opener.odaKey, odano: opener.odaNo } } : {};

/** Whoever reports something does it now, unless the server's form says otherwise. */
export const reportedNow = ({ v, my }: Form, day: string, time: string): Values => ({
  [day]: v[day] || my.today,
  [time]: v[time] || timeOf(clock()),
});

/** A copy is another report, made now: its source may have been dealt with long ago. */
export const reportedAnew = (day: string, time: string, more: (f: Form) => Values): Rule => ({
  on: 'open',
  run: f => (f.copy ? { set: { [day]: f.my.today, [time]: timeOf(clock()), ...more(f) } } : undefined),
});

import { clock, timeOf } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { Form, Values } from '@/framework/form/types';

/** Whoever stands in a room opens a form for it: `odaKey` and `odaNo`. */
export const openedRoom = ({ opener }: Form): Values =>
  hasKey(opener.odaKey) ? { _key_ote_oda: { _key: opener.odaKey, odano: opener.odaNo } } : {};

/** Whoever reports something does it now, unless the server's form says otherwise. */
export const reportedNow = ({ v, my }: Form, day: string, time: string): Values => ({
  [day]: v[day] || my.today,
  [time]: v[time] || timeOf(clock()),
});

import { currentTime, formatTime } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { Room } from '@/core/records/hotel';
import type { Linked } from '@/core/records/values';
import type { FieldRule, Form, Values } from '@/framework/form/types';

/** Whoever stands in a room opens a form for it: `odaKey` and `odaNo`. */
export const openedRoom = ({ screenParams }: Form): { _key_ote_oda?: Linked<Room> } =>
  hasKey(screenParams.odaKey)
    ? { _key_ote_oda: { _key: screenParams.odaKey, odano: screenParams.odaNo } }
    : {};

/** Whoever reports something does it now, unless the server's form says otherwise. */
export const reportedNow = ({ values, defaults }: Form, day: string, time: string): Values => ({
  [day]: values[day] || defaults.today,
  [time]: values[time] || formatTime(currentTime()),
});

/** A copy is another report, made now: its source may have been dealt with long ago. */
export const reportedAnew = (day: string, time: string, more: (form: Form) => Values): FieldRule => ({
  on: 'open',
  run: form =>
    form.isCopy
      ? { set: { [day]: form.defaults.today, [time]: formatTime(currentTime()), ...more(form) } }
      : undefined,
});

import { currentTime, formatTime } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { Room } from '@/core/records/hotel';
import type { Linked } from '@/core/records/values';
import type { FieldRule, Form, NewValues } from '@/framework/form/types';

/** Whoever stands in a room opens a form for it: `odaKey` and `odaNo`. */
export const openedRoom = ({ screenParams }: Form): { _key_ote_oda?: Linked<Room> } =>
  hasKey(screenParams.odaKey)
    ? { _key_ote_oda: { _key: screenParams.odaKey, odano: screenParams.odaNo } }
    : {};

type ReportDay = 'tarih' | 'bildirimtarihi';
type ReportTime = 'saat' | 'bildirimsaati';

/** Whoever reports something does it now, unless the server's form says otherwise. */
export const reportedNow = (
  { values, defaults }: Form,
  day: ReportDay,
  time: ReportTime,
): Partial<Record<ReportDay | ReportTime, string>> => ({
  [day]: values[day] || defaults.today,
  [time]: values[time] || formatTime(currentTime()),
});

/** A copy is another report, made now: its source may have been dealt with long ago. */
export const reportedAnew = <R>(
  day: ReportDay,
  time: ReportTime,
  more: (form: Form<R>) => NewValues<R>,
): FieldRule<R> => ({
  on: 'open',
  run: form =>
    form.isCopy
      ? { set: { [day]: form.defaults.today, [time]: formatTime(currentTime()), ...more(form) } }
      : undefined,
});

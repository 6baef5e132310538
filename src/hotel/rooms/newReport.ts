import { currentTime, formatTime } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { Room } from '@/core/records/hotel';
import type { Linked } from '@/core/records/values';
import type { FieldRule, Form, NewValues } from '@/framework/form/types';

/** Whoever stands in a room opens a form for it: `odaKey` and `odaNo`. */
export const roomOfOpeningScreen = ({ screenParams }: Form): { _key_ote_oda?: Linked<Room> } =>
  hasKey(screenParams.odaKey)
    ? { _key_ote_oda: { _key: screenParams.odaKey, odano: screenParams.odaNo } }
    : {};

type ReportDayField = 'tarih' | 'bildirimtarihi';
type ReportTimeField = 'saat' | 'bildirimsaati';

/** Whoever reports something does it now, unless the server's form says otherwise. */
export const initialReportTime = (
  { values, defaults }: Form,
  dayField: ReportDayField,
  timeField: ReportTimeField,
): Partial<Record<ReportDayField | ReportTimeField, string>> => ({
  [dayField]: values[dayField] || defaults.today,
  [timeField]: values[timeField] || formatTime(currentTime()),
});

/** A copy is another report, made now: its source may have been dealt with long ago. */
export const reportCopyNowRule = <R>(
  dayField: ReportDayField,
  timeField: ReportTimeField,
  otherValues: (form: Form<R>) => NewValues<R>,
): FieldRule<R> => ({
  on: 'open',
  run: form =>
    form.isCopy
      ? {
          set: {
            [dayField]: form.defaults.today,
            [timeField]: formatTime(currentTime()),
            ...otherValues(form),
          },
        }
      : undefined,
});

import { currentTime, formatTime } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { Room } from '@/core/records/hotel';
import type { Linked } from '@/core/records/values';
import type { FieldRule, Form, NewValues } from '@/framework/form/types';

/** Returns the value for the field "room" if the form was opened for one, else {}. */
export const roomOfOpeningScreen = ({ screenParams }: Form): { _key_ote_oda?: Linked<Room> } =>
  hasKey(screenParams.odaKey)
    ? { _key_ote_oda: { _key: screenParams.odaKey, odano: screenParams.odaNo } }
    : {};

type ReportDayField = 'tarih' | 'bildirimtarihi';
type ReportTimeField = 'saat' | 'bildirimsaati';

/** Returns day and time at which something is reported: those that the template gives, or else now. */
export const initialReportTime = (
  { values, defaults }: Form,
  dayField: ReportDayField,
  timeField: ReportTimeField,
): Partial<Record<ReportDayField | ReportTimeField, string>> => ({
  [dayField]: values[dayField] || defaults.today,
  [timeField]: values[timeField] || formatTime(currentTime()),
});

/**
 * Returns a rule for a form's definition: when a copy of a report opens, its day and time become the present ones, and
 * `otherValues` are set. It does nothing in other forms.
 */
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

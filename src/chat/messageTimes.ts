import { addDays, type Day, dateOf, formatDay } from '@/core/days';

const WEEKDAYS = ['Pazar', 'Pazartesi', 'Salı', 'Çarşamba', 'Perşembe', 'Cuma', 'Cumartesi'];

/** The time today, the weekday within a week, else the date. */
export function formatMessageTime(time: string, today: Day): string {
  const day = time.slice(0, 10);
  if (day === today) return time.slice(11, 16);
  return day > today || day < addDays(today, -7) ? formatDay(day) : WEEKDAYS[dateOf(day)!.getDay()]!;
}

/** Above the first message of each day. */
export const formatMessageDay = (time: string, today: Day): string =>
  time.slice(0, 10) === today ? 'Bugün' : formatMessageTime(time, today);

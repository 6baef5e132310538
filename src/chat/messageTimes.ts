import { addDays, type Day, dateOf, formatDay } from '@/core/days';

const WEEKDAYS = ['Pazar', 'Pazartesi', 'Salı', 'Çarşamba', 'Perşembe', 'Cuma', 'Cumartesi'];

/**
 * Returns when a message was sent: the time if that was today ("09:05"), the weekday within the last seven days
 * ("Salı"), else the date. The caller translates it.
 */
export function formatMessageTime(time: string, today: Day): string {
  const day = time.slice(0, 10);
  if (day === today) return time.slice(11, 16);
  return day > today || day < addDays(today, -7) ? formatDay(day) : WEEKDAYS[dateOf(day)!.getDay()]!;
}

/**
 * Returns the heading above the first message of a day: "Bugün" (today), the weekday or the date. The caller translates
 * it.
 */
export const formatMessageDay = (time: string, today: Day): string =>
  time.slice(0, 10) === today ? 'Bugün' : formatMessageTime(time, today);

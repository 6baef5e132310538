/** A calendar day as text, "2026-03-01". It has no time zone and is never converted to UTC. */
export type Day = string;

export const MONTHS = 'Ocak Şubat Mart Nisan Mayıs Haziran Temmuz Ağustos Eylül Ekim Kasım Aralık'.split(' ');

/** Returns a number as text with at least two digits: 7 becomes "07". */
export const twoDigits = (n: number | string): string => String(n).padStart(2, '0');

/** Returns the calendar day of a date in the device's time zone. */
export const dayOf = (date: Date): Day =>
  `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;

/** Milliseconds to add to the device's clock. */
let clockCorrection = 0;
const HALF_A_DAY = 12 * 3_600_000;

/** Returns the present time. Uses the server's clock if the device's is off by more than half a day. */
export const currentTime = (): Date => new Date(Date.now() + clockCorrection);
/** Returns the present day, by the same clock as `currentTime`. */
export const today = (): Day => dayOf(currentTime());

/**
 * Compares the device's clock with the server's time ("2026-03-01 09:05:00") and corrects `currentTime` and `today` if
 * they differ by more than half a day. A smaller difference can be a time zone and is ignored.
 */
export function correctClock(serverTime: unknown): void {
  const difference = new Date(String(serverTime).slice(0, 19).replace(' ', 'T')).getTime() - Date.now();
  clockCorrection = Math.abs(difference) > HALF_A_DAY ? difference : 0;
}

/**
 * Returns a day, or the day of a timestamp, as a Date at noon, so that adding days is safe when clocks change.
 * Undefined if there is no such day.
 */
export function dateOf(day: Day): Date | undefined {
  const [y, m, d] = (day ?? '').slice(0, 10).split('-').map(Number);
  if (!y || !m || !d) return undefined;
  const date = new Date(y, m - 1, d, 12);
  return date.getMonth() === m - 1 ? date : undefined;
}

/** Returns the day so many days later, or earlier if `count` is negative. An invalid day is returned unchanged. */
export function addDays(day: Day, count: number): Day {
  const date = dateOf(day);
  if (!date) return day;
  date.setDate(date.getDate() + count);
  return dayOf(date);
}

/** Returns the first day of the month after this day's. */
export const firstOfNextMonth = (day: Day): Day => `${addDays(`${day.slice(0, 8)}28`, 4).slice(0, 8)}01`;

/** Returns the number of days between two days, never negative. Undefined if one of them is missing or invalid. */
export function daysBetween(from: Day | undefined, to: Day | undefined): number | undefined {
  const [start, end] = [from, to].map(day => day && dateOf(day));
  return start && end ? Math.abs(Math.round((end.getTime() - start.getTime()) / 86_400_000)) : undefined;
}

/** Formats a day, or the day of a timestamp, as "01.03.2026". "" if there is none. */
export function formatDay(day: Day | null | undefined): string {
  const parts = /^(?!0000)(\d{4})-(\d{1,2})-(\d{1,2})/.exec(day ?? '');
  return parts ? `${twoDigits(Number(parts[3]))}.${twoDigits(Number(parts[2]))}.${parts[1]}` : '';
}

/** Formats "2026-03-01 09:05:00" as "01.03.2026 09:05". "" if there is none. */
export const formatDayAndTime = (time: string | null | undefined): string =>
  `${formatDay(time)} ${time?.slice(11, 16) ?? ''}`.trim();

/** Returns the year nearest to today that ends with these two digits. */
function toFourDigitYear(year: string): string {
  const current = currentTime().getFullYear();
  const near = current - (current % 100) + Number(year);
  return String(near - current > 50 ? near - 100 : current - near > 50 ? near + 100 : near);
}

/**
 * Parses a day as people type it: 1.3.2026, 01/03/26, 01032026 or 2026-03-01. Undefined if it is none. A year of two
 * digits is the one nearest to today; with `onlyPast`, as for dates of birth, it never gives a day after today.
 */
export function parseDay(text: string, { onlyPast = false } = {}): Day | undefined {
  const t = text.trim();
  const iso = /^(\d{4})-(\d{1,2})-(\d{1,2})$/.exec(t);
  const local =
    /^(\d{1,2})[./\- ](\d{1,2})[./\- ](\d{2}|\d{4})$/.exec(t) ?? /^(\d{2})(\d{2})(\d{4})$/.exec(t);
  const parts = iso ? [iso[1], iso[2], iso[3]] : local ? [local[3], local[2], local[1]] : undefined;
  if (!parts) return undefined;
  const isShort = parts[0]!.length === 2;
  const year = isShort ? toFourDigitYear(parts[0]!) : parts[0]!;
  const inYear = `-${twoDigits(Number(parts[1]))}-${twoDigits(Number(parts[2]))}`;
  const isInFuture = onlyPast && isShort && year + inYear > today();
  const day = (isInFuture ? Number(year) - 100 : year) + inYear;
  return dateOf(day) ? day : undefined;
}

/** Formats minutes since midnight as a time: 545 as "9:05". A time after midnight goes on counting: 1500 is "25:00". */
export const formatMinutes = (minutes: number): string =>
  `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}`;

/** Returns the present day and time as "22.12.2026 17:50". */
export const formatCurrentTime = (now = currentTime()): string =>
  `${formatDay(dayOf(now))} ${formatTime(now)}`;

/** Formats a date's time as "17:50". */
export const formatTime = (date: Date): string =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;

/** Formats a date's time as "17:50:09". */
export const formatTimeWithSeconds = (date: Date): string =>
  `${formatTime(date)}:${twoDigits(date.getSeconds())}`;

/** Returns the minutes since midnight. */
export const minuteOfDay = (date: Date): number => date.getHours() * 60 + date.getMinutes();

/** A calendar day has no time zone: it is kept as text and never passes through UTC. */
export type Day = string;

export const MONTHS = 'Ocak Şubat Mart Nisan Mayıs Haziran Temmuz Ağustos Eylül Ekim Kasım Aralık'.split(' ');

/** Two digits, as in dates and times. */
export const twoDigits = (n: number | string): string => String(n).padStart(2, '0');

export const dayOf = (date: Date): Day =>
  `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;

/** How far the device's clock is behind, where it is plainly wrong: records are booked on the server's day. */
let clockCorrection = 0;
const HALF_A_DAY = 12 * 3_600_000;

/** The time now, for whatever is stored. */
export const currentTime = (): Date => new Date(Date.now() + clockCorrection);
export const today = (): Day => dayOf(currentTime());

/** "2026-03-01 09:05:00" on the server's clock. Another time zone is no wrong clock. */
export function correctClock(serverTime: unknown): void {
  const difference = new Date(String(serverTime).slice(0, 19).replace(' ', 'T')).getTime() - Date.now();
  clockCorrection = Math.abs(difference) > HALF_A_DAY ? difference : 0;
}

/** Local noon, so that adding days never slips over a change of clocks. */
export function dateOf(day: Day): Date | undefined {
  const [y, m, d] = (day ?? '').slice(0, 10).split('-').map(Number);
  if (!y || !m || !d) return undefined;
  const date = new Date(y, m - 1, d, 12);
  return date.getMonth() === m - 1 ? date : undefined;
}

export function addDays(day: Day, count: number): Day {
  const date = dateOf(day);
  if (!date) return day;
  date.setDate(date.getDate() + count);
  return dayOf(date);
}

/** Its first day. */
export const firstOfNextMonth = (day: Day): Day => `${addDays(`${day.slice(0, 8)}28`, 4).slice(0, 8)}01`;

/** Days between two dates, in whichever order; nothing while one of them is missing. */
export function daysBetween(from: Day | undefined, to: Day | undefined): number | undefined {
  const [start, end] = [from, to].map(day => day && dateOf(day));
  return start && end ? Math.abs(Math.round((end.getTime() - start.getTime()) / 86_400_000)) : undefined;
}

/** "2026-03-01" (with or without a time behind) as "01.03.2026"; "" for none, which can also come as "0000-00-00". */
export function formatDay(day: Day | null | undefined): string {
  const parts = /^(?!0000)(\d{4})-(\d{1,2})-(\d{1,2})/.exec(day ?? '');
  return parts ? `${twoDigits(Number(parts[3]))}.${twoDigits(Number(parts[2]))}.${parts[1]}` : '';
}

/** "2026-03-01 09:05:00" as "01.03.2026 09:05". */
export const formatDayAndTime = (time: string | null | undefined): string =>
  `${formatDay(time)} ${time?.slice(11, 16) ?? ''}`.trim();

/** A year of two digits: the nearest such year. */
function toFourDigitYear(year: string): string {
  const current = currentTime().getFullYear();
  const near = current - (current % 100) + Number(year);
  return String(near - current > 50 ? near - 100 : current - near > 50 ? near + 100 : near);
}

/**
 * What a user types for a day: 1.3.2026, 01/03/26, 01032026, 2026-03-01.
 * @param past the day can't lie ahead, as with births
 */
export function parseDay(text: string, past = false): Day | undefined {
  const t = text.trim();
  const iso = /^(\d{4})-(\d{1,2})-(\d{1,2})$/.exec(t);
  const local =
    /^(\d{1,2})[./\- ](\d{1,2})[./\- ](\d{2}|\d{4})$/.exec(t) ?? /^(\d{2})(\d{2})(\d{4})$/.exec(t);
  const parts = iso ? [iso[1], iso[2], iso[3]] : local ? [local[3], local[2], local[1]] : undefined;
  if (!parts) return undefined;
  const isShort = parts[0]!.length === 2;
  const year = isShort ? toFourDigitYear(parts[0]!) : parts[0]!;
  const inYear = `-${twoDigits(Number(parts[1]))}-${twoDigits(Number(parts[2]))}`;
  const isInFuture = past && isShort && year + inYear > today();
  const day = (isInFuture ? Number(year) - 100 : year) + inYear;
  return dateOf(day) ? day : undefined;
}

/** Minutes of the day as "9:05"; a day can run over (1500 is "25:00"). */
export const formatMinutes = (minutes: number): string =>
  `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}`;

/** "22.12.2026 17:50" now. */
export const formatCurrentTime = (now = currentTime()): string =>
  `${formatDay(dayOf(now))} ${formatTime(now)}`;

export const formatTime = (date: Date): string =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;

/** To the second, as messages and slips have it. */
export const formatTimeWithSeconds = (date: Date): string =>
  `${formatTime(date)}:${twoDigits(date.getSeconds())}`;

export const minuteOfDay = (date: Date): number => date.getHours() * 60 + date.getMinutes();

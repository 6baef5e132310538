import { currentTime, type Day, daysBetween, parseDay, today, twoDigits } from '@/core/days';

/** In January the 31st of December was last year, and in July it is this one's. */
const MOST_DAYS_OFF = 270;

/**
 * What a user types for a day, also without dots (311226) and without a year (3112, 31.12): then it is the one that fits to `near`.
 * @param past the day can't lie ahead, as with births
 */
export function typedDay(text: string, near: Day, past = false): Day | undefined {
  const t = text.trim().replace(/^(\d\d)(\d\d)(\d\d)?$/, '$1.$2.$3');
  const [, inYear] = /^(\d{1,2}[./\- ]\d{1,2})[./\- ]?$/.exec(t) ?? [];
  if (!inYear) return parseDay(t, past);
  const year = Number(near.slice(0, 4));
  return [year, year - 1, year + 1]
    .map(one => parseDay(`${inYear}.${one}`.replace(/[/\- ]/g, '.')))
    .find(day => day && daysBetween(day, near)! <= MOST_DAYS_OFF && !(past && day > today()));
}

/** What a user types for a time: 9, 9:05, 9.05, 905, 0905. */
export function readTime(text: string): string | undefined {
  const t = text.trim();
  const parts = /^(\d{1,2})(?:[:., ](\d{1,2}))?$/.exec(t) ?? /^(\d{1,2})(\d{2})$/.exec(t);
  if (!parts) return undefined;
  const [, hour = '', minute = '0'] = parts;
  return Number(hour) < 24 && Number(minute) < 60 ? `${twoDigits(hour)}:${twoDigits(minute)}` : undefined;
}

/** A picked time in place of an old one: seconds that came from the server stay. */
export function replaceTime(old: string | null | undefined, picked: string): string {
  const seconds = (old ?? '').split(':')[2];
  return seconds ? `${picked}:${seconds}` : picked;
}

/** Midnight to midnight on some day of this device, for pickers that want a date. */
export function dateOfTime(time: string | null | undefined): Date {
  const [hour, minute] = (time ?? '').split(':').map(Number);
  const date = currentTime();
  if (time && Number.isInteger(hour) && Number.isInteger(minute)) date.setHours(hour!, minute, 0, 0);
  return date;
}

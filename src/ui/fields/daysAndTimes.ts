import { currentTime, type Day, daysBetween, parseDay, today, twoDigits } from '@/core/days';

/** How far a day without a year can be from `near`: in January 31.12 was last year, in July it is in this one. */
const MAX_DAYS_AWAY = 270;

/**
 * Parses a day as users type it, also without dots (311226) and without a year (3112, 31.12): then in the year in which
 * it is close to `near`. Undefined if there is no such day, or with `onlyPast` if it is in the future.
 */
export function parseTypedDay(text: string, near: Day, onlyPast = false): Day | undefined {
  const t = text.trim().replace(/^(\d\d)(\d\d)(\d\d)?$/, '$1.$2.$3');
  const [, dayAndMonth] = /^(\d{1,2}[./\- ]\d{1,2})[./\- ]?$/.exec(t) ?? [];
  if (!dayAndMonth) return parseDay(t, { onlyPast });
  const year = Number(near.slice(0, 4));
  return [year, year - 1, year + 1]
    .map(one => parseDay(`${dayAndMonth}.${one}`.replace(/[/\- ]/g, '.')))
    .find(day => day && daysBetween(day, near)! <= MAX_DAYS_AWAY && !(onlyPast && day > today()));
}

/**
 * Parses a time as users type it: 9, 9:05, 9.05, 905 or 0905. Returns it as HH:MM; undefined if there is no such time.
 */
export function parseTime(text: string): string | undefined {
  const t = text.trim();
  const parts = /^(\d{1,2})(?:[:., ](\d{1,2}))?$/.exec(t) ?? /^(\d{1,2})(\d{2})$/.exec(t);
  if (!parts) return undefined;
  const [, hour = '', minute = '0'] = parts;
  return Number(hour) < 24 && Number(minute) < 60 ? `${twoDigits(hour)}:${twoDigits(minute)}` : undefined;
}

/** Returns the picked time with the seconds of the old one, if that has some. */
export function withSecondsOf(old: string | null | undefined, picked: string): string {
  const seconds = (old ?? '').split(':')[2];
  return seconds ? `${picked}:${seconds}` : picked;
}

/** Returns today at this time, for pickers that need a Date; now if the time is missing or invalid. */
export function dateAtTime(time: string | null | undefined): Date {
  const [hour, minute] = (time ?? '').split(':').map(Number);
  const date = currentTime();
  if (time && Number.isInteger(hour) && Number.isInteger(minute)) date.setHours(hour!, minute, 0, 0);
  return date;
}

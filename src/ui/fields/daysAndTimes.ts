import { currentTime, type Day, daysBetween, parseDay, today, twoDigits } from '@/core/days';

/** In January the 31st of December was last year, and in July it is this one's. */
const MAX_DAYS_AWAY = 270;

/**
 * What a user types for a day, also without dots (311226) and without a year (3112, 31.12): then it is the one that fits to `near`.
 * @param onlyPast the day can't lie ahead, as with births
 */
export function parseTypedDay(text: string, near: Day, onlyPast = false): Day | undefined {
  const t = text.trim().replace(/^(\d\d)(\d\d)(\d\d)?$/, '$1.$2.$3');
  const [, dayAndMonth] = /^(\d{1,2}[./\- ]\d{1,2})[./\- ]?$/.exec(t) ?? [];
  if (!dayAndMonth) return parseDay(t, onlyPast);
  const year = Number(near.slice(0, 4));
  return [year, year - 1, year + 1]
    .map(one => parseDay(`${dayAndMonth}.${one}`.replace(/[/\- ]/g, '.')))
    .find(day => day && daysBetween(day, near)! <= MAX_DAYS_AWAY && !(onlyPast && day > today()));
}

/** What a user types for a time: 9, 9:05, 9.05, 905, 0905. */
export function parseTime(text: string): string | undefined {
  const t = text.trim();
  const parts = /^(\d{1,2})(?:[:., ](\d{1,2}))?$/.exec(t) ?? /^(\d{1,2})(\d{2})$/.exec(t);
  if (!parts) return undefined;
  const [, hour = '', minute = '0'] = parts;
  return Number(hour) < 24 && Number(minute) < 60 ? `${twoDigits(hour)}:${twoDigits(minute)}` : undefined;
}

/** A picked time in place of an old one: seconds that came from the server stay. */
export function withSecondsOf(old: string | null | undefined, picked: string): string {
  const seconds = (old ?? '').split(':')[2];
  return seconds ? `${picked}:${seconds}` : picked;
}

/** Midnight to midnight on some day of this device, for pickers that want a date. */
export function dateAtTime(time: string | null | undefined): Date {
  const [hour, minute] = (time ?? '').split(':').map(Number);
  const date = currentTime();
  if (time && Number.isInteger(hour) && Number.isInteger(minute)) date.setHours(hour!, minute, 0, 0);
  return date;
}

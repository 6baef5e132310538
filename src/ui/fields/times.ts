import { clock, two } from '@/core/days';

/** What a user types for a time: 9, 9:05, 9.05, 905, 0905. */
export function readTime(text: string): string | undefined {
  const t = text.trim();
  const parts = /^(\d{1,2})(?:[:., ](\d{1,2}))?$/.exec(t) ?? /^(\d{1,2})(\d{2})$/.exec(t);
  if (!parts) return undefined;
  const [, hour = '', minute = '0'] = parts;
  return Number(hour) < 24 && Number(minute) < 60 ? `${two(hour)}:${two(minute)}` : undefined;
}

/** A picked time in place of an old one: seconds that came from the server stay. */
export function replaceTime(old: string | null | undefined, picked: string): string {
  const seconds = (old ?? '').split(':')[2];
  return seconds ? `${picked}:${seconds}` : picked;
}

/** Midnight to midnight on some day of this device, for pickers that want a date. */
export function dateOfTime(time: string | null | undefined): Date {
  const [hour, minute] = (time ?? '').split(':').map(Number);
  const date = clock();
  if (time && Number.isInteger(hour) && Number.isInteger(minute)) date.setHours(hour!, minute, 0, 0);
  return date;
}

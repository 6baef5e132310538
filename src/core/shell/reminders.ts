import { clockText, type Day, dayOf, minuteOfDay, showDay } from '@/core/days';
import type { Key } from '@/core/keys';
import { sameKey } from '@/core/keys';

/** A calendar entry as the reminder list gives it; times are minutes of the day. */
export interface CalendarEntry {
  _key: Key;
  tarih: Day;
  baslangic: number | string;
  sure: number | string;
  metin: string;
  _key_sis_kullanicilar: Key[];
  hatirlatmatipi1: number | string;
  hatirlatmatarihsaat1: Day;
  hatirlatmazamani1: number | string;
  /** 0: so many minutes before the start; else at the start. */
  hatirlatmazamanicinsi1: number | string;
}

const MINUTE = 60_000;
/** Longer ago than this nobody wants to be reminded: the device has slept. */
const LATEST = 60 * MINUTE;

/** The entries whose reminder fell due after the last pass and up to now, so that no late pass skips one. */
export function dueReminders(
  entries: CalendarEntry[],
  user: unknown,
  last: Date,
  now: Date,
): CalendarEntry[] {
  const end = Math.floor(now.getTime() / MINUTE) * MINUTE;
  const start = Math.max(Math.floor(last.getTime() / MINUTE) * MINUTE, end - LATEST);
  const minutes = new Set<string>();
  for (let time = start + MINUTE; time <= end; time += MINUTE) {
    const date = new Date(time);
    minutes.add(`${dayOf(date)} ${minuteOfDay(date)}`);
  }
  return entries.filter(entry => {
    const before = Number(entry.hatirlatmazamanicinsi1) === 0 ? Number(entry.hatirlatmazamani1) : 0;
    return (
      Number(entry.hatirlatmatipi1) === 1 &&
      entry._key_sis_kullanicilar?.some(key => sameKey(key, user)) &&
      minutes.has(`${entry.hatirlatmatarihsaat1.slice(0, 10)} ${Number(entry.baslangic) - before}`)
    );
  });
}

export function reminderText({ tarih, baslangic, sure, metin }: CalendarEntry): string {
  const start = Number(baslangic);
  const gap = '\u00a0'.repeat(4);
  return `${showDay(tarih)}${gap}${clockText(start)}-${clockText(start + Number(sure))}\n\n${metin}`;
}

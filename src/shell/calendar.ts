import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { currentTime, type Day, dayOf, formatDay, formatMinutes, minuteOfDay, today } from '@/core/days';
import { alerts } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { startPolling } from '@/core/polling';
import { listArguments, resultOf, rowsOf, webservice } from '@/core/webservice';
import { storage } from '@/platform/storage';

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
  /** Minutes, hours, days, weeks, months before the start. */
  hatirlatmazamanicinsi1: number | string;
}

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const MINUTES_OF = [1, 60];

const timeOn = (day: Day, minute: number): number => {
  const [year, month, date] = day.slice(0, 10).split('-').map(Number);
  return new Date(year!, month! - 1, date, 0, minute).getTime();
};

/** Minutes and hours count back from the start, also across midnight; the day of longer ones is the server's matter. */
function dueTime(entry: CalendarEntry): number {
  const start = Number(entry.baslangic);
  const unit = MINUTES_OF[Number(entry.hatirlatmazamanicinsi1)];
  return unit
    ? timeOn(entry.tarih, start - unit * Number(entry.hatirlatmazamani1))
    : timeOn(entry.hatirlatmatarihsaat1, start);
}

/**
 * The entries whose reminder fell due after the last pass and up to now, however long the app was closed. What was over
 * and due more than a day ago is nobody's news.
 */
export function dueReminders(
  entries: CalendarEntry[],
  user: unknown,
  last: Date,
  now: Date,
): CalendarEntry[] {
  return entries
    .filter(entry => {
      const due = dueTime(entry);
      const end = timeOn(entry.tarih, Number(entry.baslangic) + (Number(entry.sure) || 24 * 60));
      return (
        Number(entry.hatirlatmatipi1) === 1 &&
        entry._key_sis_kullanicilar?.some(key => sameKey(key, user)) &&
        due > last.getTime() &&
        due <= now.getTime() &&
        (end > now.getTime() || due > now.getTime() - DAY)
      );
    })
    .sort((a, b) => dueTime(a) - dueTime(b));
}

export function reminderText({ tarih, baslangic, sure, metin }: CalendarEntry): string {
  const start = Number(baslangic);
  const gap = '\u00a0'.repeat(4);
  return `${formatDay(tarih)}${gap}${formatMinutes(start)}-${formatMinutes(start + Number(sure))}\n\n${metin}`;
}

const PASS = 5000;
const passKey = (user: unknown) => `@erp:reminded${keyText(user)}`;

/** The last pass on this device, so that the next start shows what fell due meanwhile. */
async function lastPass(user: unknown): Promise<Date> {
  const time = Number(await storage.get(passKey(user)));
  return time ? new Date(time) : currentTime();
}

/** Looks in every new minute for reminders that have fallen due. */
export function startReminders(): void {
  let last: Date | undefined;
  let of = '';
  let asked = 0;
  startPolling(async () => {
    const user = keyText(data.kullaniciKey);
    const { autoLogin, connectionLostFlag } = connection.get();
    if (!data.session_id || !data.loginInfo || !user || autoLogin || connectionLostFlag) return;
    const now = currentTime();
    const minute = Math.floor(now.getTime() / MINUTE);
    if (minute === asked && user === of) return;
    if (user !== of || !last) last = await lastPass(user);
    of = user;
    asked = minute;
    const outcome = await webservice.call<CalendarEntry[]>(
      'sis_takvim_girdi_hatirla',
      listArguments({
        filters: [],
        params: { __mobilhatirlatma: 'True' },
      }),
      { silent: true },
    );
    // What fell due while there was no answer is shown by a later pass. Another user may have come meanwhile.
    if (outcome.state !== 'done' || keyText(data.kullaniciKey) !== user) return;
    for (const entry of dueReminders(outcome.reply.result ?? [], user, last, now))
      alerts.set([
        ...alerts.get(),
        { alertType: 'Info', title: 'Takvim Hatırlatma Mesajı', subject: reminderText(entry) },
      ]);
    last = now;
    await storage.set(passKey(user), String(now.getTime())).catch(() => {});
  }, PASS);
}

/** Entries of the day that aren't over; one without time and length counts all day. */
export const countOpen = (
  entries: Pick<CalendarEntry, 'tarih' | 'baslangic' | 'sure'>[],
  now: Date,
): number =>
  entries.filter(({ tarih, baslangic, sure }) => {
    const end = Number(baslangic) + Number(sure);
    return tarih?.slice(0, 10) === dayOf(now) && (end === 0 || end > minuteOfDay(now));
  }).length;

const FILTER = 'takvimgrupfilter';

let groups: { login: number; keys: string } | undefined;

/** What a group has put into its calendar is for everybody in it. The server lists the calendars that the user may see. */
async function groupCalendars(): Promise<string> {
  const login = data.loginNumber;
  if (groups?.login === login) return groups.keys;
  const outcome = await webservice.call<{ _key: Key; turu?: string }[]>(
    'sis_takvim_listele',
    listArguments({ filters: [], params: {}, limit: 500, offset: 0 }),
    { silent: true },
  );
  const found = (rowsOf(outcome) ?? []).filter(({ turu }) => turu === 'G');
  const keys = ['0', ...found.map(({ _key }) => keyText(_key))].join(',');
  if (outcome.state === 'done') groups = { login, keys };
  return keys;
}

/** What the device keeps of another user goes. */
async function chosenCalendars(): Promise<string> {
  const user = keyText(data.kullaniciKey);
  if (user && (await storage.get('kullaniciKey')) !== user) {
    await Promise.all([storage.remove(FILTER), storage.set('kullaniciKey', user)]).catch(() => {});
    return groupCalendars();
  }
  return (await storage.get(FILTER)) || groupCalendars();
}

/** The calendars that the user sees, as keys joined by commas; 0 stands for his own entries. */
export const calendarChoice = {
  get: chosenCalendars,
  set: (keys: readonly string[]): Promise<void> =>
    storage.set(FILTER, [...new Set(['0', ...keys])].join(',')).catch(() => {}),
  async add(key: string): Promise<void> {
    // The calendar may be a new one, so the list of calendars is read again.
    groups = undefined;
    const seen = (await chosenCalendars()).split(',');
    if (!seen.includes(key)) await calendarChoice.set([...seen, key]);
  },
};

/** How many of today's entries are still to come. */
export async function todaysEntries(): Promise<number> {
  const outcome = await webservice.call<CalendarEntry[]>(
    'sis_tumtakvim_girdi_listele',
    listArguments({
      filters: [
        { field: '_key_sis_takvim', operator: 'IN', value: await chosenCalendars() },
        { field: 'tarih', operator: 'IN', value: today() },
      ],
      limit: 500,
      offset: 0,
    }),
    { silent: true },
  );
  const entries = resultOf(outcome);
  return Array.isArray(entries) ? countOpen(entries, currentTime()) : 0;
}

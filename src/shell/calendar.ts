import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { currentTime, type Day, dayOf, formatDay, formatMinutes, minuteOfDay, today } from '@/core/days';
import { alerts } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { startPolling } from '@/core/polling';
import type { CalendarEntryRow } from '@/core/records/system';
import { listArguments, resultOf, rowsOf, webservice } from '@/core/webservice';
import { storage } from '@/platform/storage';

/** A calendar entry that the user is reminded of, as `sis_takvim_girdi_hatirla` sends it. Times are minutes since midnight. */
export interface Reminder {
  _key: Key;
  tarih: Day;
  baslangic: number | string;
  sure: number | string;
  metin: string;
  _key_sis_kullanicilar: Key[];
  hatirlatmatipi1: number | string;
  hatirlatmatarihsaat1: Day;
  hatirlatmazamani1: number | string;
  /** Unit of the time before the start: 0 minutes, 1 hours, 2 days, 3 weeks, 4 months. */
  hatirlatmazamanicinsi1: number | string;
}

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const MINUTES_OF = [1, 60];

/** Returns a day and a minute since midnight as a timestamp in milliseconds. */
const toTimestamp = (day: Day, minute: number): number => {
  const [year, month, date] = day.slice(0, 10).split('-').map(Number);
  return new Date(year!, month! - 1, date, 0, minute).getTime();
};

/**
 * Returns when to remind the user, as a timestamp in milliseconds. Minutes and hours are counted back from the start;
 * for longer times the server gives the day.
 */
function reminderTime(entry: Reminder): number {
  const start = Number(entry.baslangic);
  const unit = MINUTES_OF[Number(entry.hatirlatmazamanicinsi1)];
  return unit
    ? toTimestamp(entry.tarih, start - unit * Number(entry.hatirlatmazamani1))
    : toTimestamp(entry.hatirlatmatarihsaat1, start);
}

/**
 * Returns the user's entries with a reminder that fell due between the last check and now, the earliest first; [] if
 * there are none. Leaves out those that are over and fell due more than a day ago. Shows nothing.
 */
export function findDueReminders(entries: Reminder[], user: unknown, lastCheck: Date, now: Date): Reminder[] {
  return entries
    .filter(entry => {
      const due = reminderTime(entry);
      const end = toTimestamp(entry.tarih, Number(entry.baslangic) + (Number(entry.sure) || 24 * 60));
      return (
        Number(entry.hatirlatmatipi1) === 1 &&
        entry._key_sis_kullanicilar?.some(key => sameKey(key, user)) &&
        due > lastCheck.getTime() &&
        due <= now.getTime() &&
        (end > now.getTime() || due > now.getTime() - DAY)
      );
    })
    .sort((a, b) => reminderTime(a) - reminderTime(b));
}

/** Returns the text of a reminder: day, times and what it is about. */
export function formatReminder({ tarih, baslangic, sure, metin }: Reminder): string {
  const start = Number(baslangic);
  const gap = '\u00a0'.repeat(4);
  return `${formatDay(tarih)}${gap}${formatMinutes(start)}-${formatMinutes(start + Number(sure))}\n\n${metin}`;
}

const CHECK_MS = 5000;
/** Returns the name under which the device stores when reminders were last checked for a user. */
const lastCheckStorageName = (user: unknown) => `@erp:reminded${keyText(user)}`;

/** Returns when reminders were last checked on this device; the present time if never. */
async function readLastCheck(user: unknown): Promise<Date> {
  const time = Number(await storage.get(lastCheckStorageName(user)));
  return time ? new Date(time) : currentTime();
}

/**
 * Starts to ask the server every minute for the user's reminders, while he has a company open. Shows those that
 * `findDueReminders` returns in dialogs, also for the time when the app was closed. Call it once.
 */
export function startReminders(): void {
  let lastCheck: Date | undefined;
  let checkedUser = '';
  let checkedMinute = 0;
  startPolling(async () => {
    const user = keyText(data.kullaniciKey);
    const { autoLogin, connectionLostFlag } = connection.get();
    if (!data.session_id || !data.loginInfo || !user || autoLogin || connectionLostFlag) return;
    const now = currentTime();
    const minute = Math.floor(now.getTime() / MINUTE);
    if (minute === checkedMinute && user === checkedUser) return;
    if (user !== checkedUser || !lastCheck) lastCheck = await readLastCheck(user);
    checkedUser = user;
    checkedMinute = minute;
    const outcome = await webservice.call<Reminder[]>(
      'sis_takvim_girdi_hatirla',
      listArguments({
        filters: [],
        params: { __mobilhatirlatma: 'True' },
      }),
      { silent: true },
    );
    // Without an answer the next check shows what has fallen due. Another user may have logged in meanwhile.
    if (outcome.state !== 'done' || keyText(data.kullaniciKey) !== user) return;
    for (const entry of findDueReminders(outcome.reply.result ?? [], user, lastCheck, now))
      alerts.set([
        ...alerts.get(),
        { alertType: 'Info', title: 'Takvim Hatırlatma Mesajı', subject: formatReminder(entry) },
      ]);
    lastCheck = now;
    await storage.set(lastCheckStorageName(user), String(now.getTime())).catch(() => {});
  }, CHECK_MS);
}

/** Returns how many of these entries are today and not over yet. One without time and length counts all day. */
export const countUnfinished = (
  entries: Pick<Reminder, 'tarih' | 'baslangic' | 'sure'>[],
  now: Date,
): number =>
  entries.filter(({ tarih, baslangic, sure }) => {
    const end = Number(baslangic) + Number(sure);
    return tarih?.slice(0, 10) === dayOf(now) && (end === 0 || end > minuteOfDay(now));
  }).length;

const CHOICE_STORAGE_NAME = 'takvimgrupfilter';

let groups: { login: number; keys: string } | undefined;

/**
 * Fetches the calendars of the user's groups, once for each login. Returns their keys joined by commas, after "0" for
 * his own: "0,12,15". Only "0" if the server doesn't answer, which he isn't told.
 */
async function fetchGroupCalendars(): Promise<string> {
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

/**
 * Returns the keys of the calendars that the user has chosen on this device, joined by commas: "0,12", where 0 is his
 * own. If he has chosen none, fetches those of his groups. If another user was here before, deletes that one's choice.
 */
async function readChosenCalendars(): Promise<string> {
  const user = keyText(data.kullaniciKey);
  if (user && (await storage.get('kullaniciKey')) !== user) {
    await Promise.all([storage.remove(CHOICE_STORAGE_NAME), storage.set('kullaniciKey', user)]).catch(
      () => {},
    );
    return fetchGroupCalendars();
  }
  return (await storage.get(CHOICE_STORAGE_NAME)) || fetchGroupCalendars();
}

/**
 * The calendars that the user wants to see, stored on the device as keys joined by commas. "0" stands for his own
 * entries.
 */
export const calendarChoice = {
  get: readChosenCalendars,
  /** Stores the chosen keys. "0" is always added. */
  set: (keys: readonly string[]): Promise<void> =>
    storage.set(CHOICE_STORAGE_NAME, [...new Set(['0', ...keys])].join(',')).catch(() => {}),
  /** Adds a calendar to those that are shown. */
  async add(key: string): Promise<void> {
    // The calendar may be a new one, so the list of calendars is read again.
    groups = undefined;
    const seen = (await readChosenCalendars()).split(',');
    if (!seen.includes(key)) await calendarChoice.set([...seen, key]);
  },
};

/**
 * Fetches today's calendar entries in the calendars that the user has chosen, and returns how many aren't over yet. 0
 * if the server doesn't answer, which he isn't told.
 */
export async function countTodaysEntries(): Promise<number> {
  const outcome = await webservice.call<CalendarEntryRow[]>(
    'sis_tumtakvim_girdi_listele',
    listArguments({
      filters: [
        { field: '_key_sis_takvim', operator: 'IN', value: await readChosenCalendars() },
        { field: 'tarih', operator: 'IN', value: today() },
      ],
      limit: 500,
      offset: 0,
    }),
    { silent: true },
  );
  const entries = resultOf(outcome);
  return Array.isArray(entries) ? countUnfinished(entries, currentTime()) : 0;
}

import { WebServiceBody } from '@/core/bodies';
import { data } from '@/core/data';
import { clockText, type Day, dayOf, minuteOfDay, showDay, today } from '@/core/days';
import { type Key, keyText, sameKey } from '@/core/keys';
import { alertActions, store } from '@/core/store';
import { isCode, webservice } from '@/core/webservice';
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

/** Looks every minute for reminders that have fallen due. */
export function startReminders(): () => void {
  let last = new Date();
  let asking = false;
  const pass = async () => {
    if (!data.session_id || !data.loginInfo) last = new Date();
    const { autoLogin, connectionLostFlag } = store.getState().connectionReducer;
    if (asking || !data.loginInfo || autoLogin || connectionLostFlag) return;
    asking = true;
    const now = new Date();
    const body = WebServiceBody.getDataList('sis_takvim_girdi_hatirla', {
      filters: [],
      params: { __mobilhatirlatma: 'True' },
    });
    const reply = await webservice._getir<CalendarEntry[]>(body, 'sis', true);
    asking = false;
    // What fell due while there was no answer is shown by a later pass.
    if (!isCode(reply, 200)) return;
    for (const entry of dueReminders(reply!.result ?? [], data.kullaniciKey, last, now))
      store.dispatch(
        alertActions.showNuvAlert({
          alertType: 'Info',
          title: 'Takvim Hatırlatma Mesajı',
          subject: reminderText(entry),
        }),
      );
    last = now;
  };
  const loop = setInterval(() => void pass(), MINUTE);
  return () => clearInterval(loop);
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

/** The calendars that the user has chosen to see; what the device keeps of another user goes. */
async function chosenCalendars(): Promise<string> {
  const user = keyText(data.kullaniciKey);
  if (user && (await storage.get('kullaniciKey')) !== user) {
    await Promise.all([storage.remove(FILTER), storage.set('kullaniciKey', user)]).catch(() => {});
    return '0';
  }
  return (await storage.get(FILTER)) || '0';
}

/** How many of today's entries are still to come. */
export async function todaysEntries(): Promise<number> {
  const body = WebServiceBody.getDataList('sis_tumtakvim_girdi_listele', {
    filters: [
      { field: '_key_sis_takvim', operator: 'IN', value: await chosenCalendars() },
      { field: 'tarih', operator: 'IN', value: today() },
    ],
    limit: 500,
    offset: 0,
  });
  const reply = await webservice._getir<CalendarEntry[]>(body, 'sis', true);
  return isCode(reply, 200) && Array.isArray(reply!.result) ? countOpen(reply!.result, new Date()) : 0;
}

import { useEffect, useEffectEvent } from 'react';
import { AppState } from 'react-native';
import { data } from './data';
import { correctClock, currentTime, type Day, today } from './days';
import { Observable } from './observable';
import { SHORT_TIMEOUT_MS, webservice } from './webservice';

/** The day that is shown. A component that draws "today" reads it with `useCell`. */
export const shownDay = new Observable<Day>(today());

/** For whoever holds what belongs to a day: reads it anew when the next one has begun. */
export function useOnNewDay(read: () => void): void {
  const onDay = useEffectEvent(read);
  useEffect(() => shownDay.watch(() => onDay()), []);
}

/** Where the device's clock is plainly wrong, the server's counts: slips would be booked into another year. */
async function syncClock(): Promise<boolean> {
  const options = { silent: true, ms: SHORT_TIMEOUT_MS };
  const outcome = await webservice.call<string>('sis_sistem_zamani_getir', { params: {} }, options);
  if (outcome.state === 'done') correctClock(outcome.reply.result);
  return outcome.state !== 'unknown';
}

/** A phone that wakes up has no network at first. */
const AGAIN_MS = 3000;
let again: ReturnType<typeof setTimeout> | undefined;

/** Whether another day seems to have begun than the one that is shown. */
export const hasDayChanged = (): boolean => today() !== shownDay.get();

/**
 * A new day has begun, or so it seems: the device's clock may just have been put right. So the server's is measured first.
 * @param isSure also where neither the day nor a wrong clock is a reason to
 */
export async function checkForNewDay(isSure = false): Promise<void> {
  clearTimeout(again);
  const isWrong = Math.abs(currentTime().getTime() - Date.now()) > 1000;
  if (!data.session_id || !(isSure || isWrong || hasDayChanged())) return;
  if (await syncClock()) shownDay.set(today());
  else if (hasDayChanged()) again = setTimeout(() => void checkForNewDay(), AGAIN_MS);
}

/** The minute's ping stands still while the device sleeps. */
export const checkDayOnResume = (): unknown =>
  AppState.addEventListener('change', state => state === 'active' && void checkForNewDay());

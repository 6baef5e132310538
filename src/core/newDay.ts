import { useEffect, useEffectEvent } from 'react';
import { AppState } from 'react-native';
import { data } from './data';
import { correctClock, currentTime, type Day, today } from './days';
import { Observable } from './observable';
import { loginEvents, SHORT_TIMEOUT_MS, webservice } from './webservice';

/** The day that is shown as today. Components read it with `useObservable`. */
export const shownDay = new Observable<Day>(today());

/** Calls `onNewDay` when another day has begun. */
export function useOnNewDay(onNewDay: () => void): void {
  const onDay = useEffectEvent(onNewDay);
  useEffect(() => shownDay.watch(() => onDay()), []);
}

/**
 * Fetches the server's time and corrects `currentTime` if the device's clock is off by more than half a day. Returns
 * whether the server has answered. Shows nothing.
 */
async function syncClock(): Promise<boolean> {
  const options = { silent: true, ms: SHORT_TIMEOUT_MS };
  const outcome = await webservice.call<string>('sis_sistem_zamani_getir', { params: {} }, options);
  if (outcome.state === 'done') correctClock(outcome.reply.result);
  return outcome.state !== 'unknown';
}

/** When to try again. A phone has no network at first when it wakes up. */
const RETRY_MS = 3000;
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** Returns whether today is another day than the one shown. */
export const hasDayChanged = (): boolean => today() !== shownDay.get();

/**
 * Fetches the server's time, corrects the clock and updates `shownDay` if another day has begun; without an answer
 * tries that again every 3 seconds. Asks the server only during a login, and only if the day has changed or the clock
 * was wrong, or `always`.
 */
export async function checkForNewDay({ always = false } = {}): Promise<void> {
  clearTimeout(retryTimer);
  const isWrong = Math.abs(currentTime().getTime() - Date.now()) > 1000;
  if (!data.session_id || !(always || isWrong || hasDayChanged())) return;
  if (await syncClock()) shownDay.set(today());
  else if (hasDayChanged()) retryTimer = setTimeout(() => void checkForNewDay(), RETRY_MS);
}

/** Checks for a new day whenever the user comes back to the app. */
export const checkDayOnResume = (): unknown =>
  AppState.addEventListener('change', state => state === 'active' && void checkForNewDay());

loginEvents.onServerAnswered = () => void checkForNewDay();

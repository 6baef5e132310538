import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';

let lastNumber = 0;

/** Keeps the screen on until the returned function is called. Several callers don't disturb each other. */
export function keepScreenOn(): () => void {
  const tag = `awake${++lastNumber}`;
  const on = activateKeepAwakeAsync(tag).catch(() => {});
  return () => void on.then(() => deactivateKeepAwake(tag)).catch(() => {});
}

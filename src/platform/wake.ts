import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';

let last = 0;

/** Keeps the screen on until the returned function is called; several holders don't disturb each other. */
export function keepAwake(): () => void {
  const tag = `awake${++last}`;
  const on = activateKeepAwakeAsync(tag).catch(() => {});
  return () => void on.then(() => deactivateKeepAwake(tag)).catch(() => {});
}

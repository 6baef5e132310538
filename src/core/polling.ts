import { useContext, useEffect, useEffectEvent } from 'react';
import { AppState } from 'react-native';
import { ScreenIdContext, useFrontScreenId } from './navigation';

/**
 * Does something again and again, `ms` after the last time has ended: never twice at once, and not while the device
 * sleeps. Returns what ends it.
 */
export function startPolling(work: () => unknown, ms: number): () => void {
  let timer: ReturnType<typeof setTimeout>;
  let ended = false;
  const wait = () => {
    timer = setTimeout(async () => {
      try {
        if (AppState.currentState !== 'background') await work();
      } finally {
        if (!ended) wait();
      }
    }, ms);
  };
  wait();
  return () => {
    ended = true;
    clearTimeout(timer);
  };
}

/** The same while the component's screen is in front, not under another one. */
export function usePolling(work: () => unknown, ms: number, active = true): void {
  const screen = useContext(ScreenIdContext);
  const front = useFrontScreenId();
  const onTurn = useEffectEvent(work);
  const running = active && (screen === undefined || screen === front);
  useEffect(() => (running ? startPolling(() => onTurn(), ms) : undefined), [running, ms]);
}

/** Runs when the user comes back to the app. */
export function useOnAppResume(run: () => void): void {
  const onReturn = useEffectEvent(run);
  useEffect(() => {
    const listener = AppState.addEventListener('change', state => state === 'active' && onReturn());
    return () => listener.remove();
  }, []);
}

import { useContext, useEffect, useEffectEvent } from 'react';
import { AppState } from 'react-native';
import { ScreenIdContext, useFrontScreenId } from './navigation';

/**
 * Calls `work` again and again: first after `ms`, then each time `ms` after the last call has ended. Pauses while the
 * app is in the background. Returns a function that stops it.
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

/** Polls like `startPolling`, while the component's screen is in front and `active` is true. */
export function usePolling(work: () => unknown, ms: number, active = true): void {
  const screen = useContext(ScreenIdContext);
  const front = useFrontScreenId();
  const onTurn = useEffectEvent(work);
  const running = active && (screen === undefined || screen === front);
  useEffect(() => (running ? startPolling(() => onTurn(), ms) : undefined), [running, ms]);
}

/** Calls `run` whenever the user comes back to the app from another one. */
export function useOnAppResume(run: () => void): void {
  const onReturn = useEffectEvent(run);
  useEffect(() => {
    const listener = AppState.addEventListener('change', state => state === 'active' && onReturn());
    return () => listener.remove();
  }, []);
}

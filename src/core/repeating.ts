import { useContext, useEffect, useEffectEvent } from 'react';
import { AppState } from 'react-native';
import { ScreenId, useFrontScreen } from './navigation';

/**
 * Does something again and again while its screen is in front, `ms` after the last time has ended: never twice at
 * once, not under another screen, and not while the device sleeps.
 */
export function useRepeating(work: () => unknown, ms: number, active = true): void {
  const screen = useContext(ScreenId);
  const front = useFrontScreen();
  const onTurn = useEffectEvent(work);
  const running = active && (screen === undefined || screen === front);
  useEffect(() => {
    if (!running) return;
    let timer: ReturnType<typeof setTimeout>;
    let ended = false;
    const wait = () => {
      timer = setTimeout(async () => {
        try {
          if (AppState.currentState !== 'background') await onTurn();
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
  }, [running, ms]);
}

import { type ReactNode, useContext, useEffect, useSyncExternalStore } from 'react';
import { ScreenId, useFrontScreen } from '@/core/navigation';

const contents = new Map<string | undefined, ReactNode>();
const listeners = new Set<() => void>();
const tell = () => {
  for (const listener of listeners) listener();
};
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => listeners.delete(listener);
};

/** A screen's main button in the bar below all screens: always at hand there, and it hides no row. */
export function InBar({ children }: { children: ReactNode }) {
  const id = useContext(ScreenId);
  useEffect(() => {
    contents.set(id, children);
    tell();
  }, [id, children]);
  useEffect(
    () => () => {
      contents.delete(id);
      tell();
    },
    [id],
  );
  return null;
}

/** For the bar: what the screen in front has put there. */
export function useBarContent(): ReactNode {
  const front = useFrontScreen();
  return useSyncExternalStore(
    subscribe,
    () => contents.get(front),
    () => undefined,
  );
}

import { useSyncExternalStore } from 'react';

export interface Notification {
  title?: string;
  /** May hold markup; shown as plain text. */
  text?: string;
  /** The message carries a file. */
  file?: boolean;
  onPress?: () => void;
}
type Shown = Notification & { id: number };

let shown: readonly Shown[] = [];
let lastId = 0;
const listeners = new Set<() => void>();

function set(next: readonly Shown[]) {
  shown = next;
  for (const listener of listeners) listener();
}

export const notifications = {
  show(notification: Notification): void {
    set([...shown, { ...notification, id: ++lastId }]);
  },
  hide(id: number): void {
    set(shown.filter(other => other.id !== id));
  },
};

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

export const useNotifications = (): readonly Shown[] =>
  useSyncExternalStore(
    subscribe,
    () => shown,
    () => shown,
  );

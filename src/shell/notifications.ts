import { Observable, useObservable } from '@/core/observable';

export interface Notification {
  title?: string;
  /** Can contain HTML; shown as plain text. */
  text?: string;
  /** The message carries a file. */
  file?: boolean;
  onPress?: () => void;
}
type Shown = Notification & { id: number };

const shown = new Observable<readonly Shown[]>([]);
let lastId = 0;

export const notifications = {
  /** Shows a notification at the top of the screen for a few seconds. */
  show(notification: Notification): void {
    shown.set([...shown.get(), { ...notification, id: ++lastId }]);
  },
  /** Removes a notification. */
  hide(id: number): void {
    shown.set(shown.get().filter(other => other.id !== id));
  },
};

/** Returns the notifications that are shown now. */
export const useNotifications = (): readonly Shown[] => useObservable(shown);

import { startPolling } from '@/core/polling';
import { startReminders } from '../calendar';
import { refreshUnreadCount, startChatNotifications } from '../chat';

let started = false;

/** What goes on beside all screens from the first login on. Without anybody logged in it rests. */
export function workBeside(): void {
  if (started) return;
  started = true;
  startChatNotifications();
  startReminders();
  startPolling(refreshUnreadCount, 60_000);
}

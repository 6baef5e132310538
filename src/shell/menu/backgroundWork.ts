import { startPolling } from '@/core/polling';
import { startReminders } from '@/shell/calendar';
import { refreshUnreadCount, startChatNotifications } from '@/shell/chat';

let hasStarted = false;

/** What goes on beside all screens from the first login on. Without anybody logged in it rests. */
export function startBackgroundWork(): void {
  if (hasStarted) return;
  hasStarted = true;
  startChatNotifications();
  startReminders();
  startPolling(refreshUnreadCount, 60_000);
}

import { startPolling } from '@/core/polling';
import { startReminders } from '@/shell/calendar';
import { refreshUnreadCount, startChatNotifications } from '@/shell/chat';

let hasStarted = false;

/**
 * Starts what runs besides all screens: chat, reminders and the count of unread messages. Only the first call does
 * something; without a login the work pauses by itself.
 */
export function startBackgroundWork(): void {
  if (hasStarted) return;
  hasStarted = true;
  startChatNotifications();
  startReminders();
  startPolling(refreshUnreadCount, 60_000);
}

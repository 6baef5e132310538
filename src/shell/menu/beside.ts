import { startPolling } from '@/core/polling';
import { startReminders } from '../calendar';
import { countUnread, listenToChat } from '../chat';

let started = false;

/** What goes on beside all screens from the first login on. Without anybody logged in it rests. */
export function workBeside(): void {
  if (started) return;
  started = true;
  listenToChat();
  startReminders();
  startPolling(countUnread, 60_000);
}

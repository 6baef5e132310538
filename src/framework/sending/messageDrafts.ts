import { PendingRequests } from './pendingRequests';
import type { PendingRequest } from './sendOnce';

/** What somebody writes to a customer: it outlives the app until it has gone out or was dropped. */
interface MessageDraft extends PendingRequest {
  text: string;
  /** Whom it may have reached already, as nobody has answered. */
  reached: string;
}

const store = new PendingRequests<MessageDraft>('letter', 'E-posta');

export const messageDrafts = {
  get: store.read,
  /** If both texts are empty, nothing is kept. */
  save: (name: string, text: string, reached = '') =>
    store.set(name, text || reached ? { at: Date.now(), text, reached } : undefined),
};

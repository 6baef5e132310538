import { PendingRequests } from './pendingRequests';
import type { PendingRequest } from './sendOnce';

/** A text to a customer that hasn't been sent. Devices have stored its field names. */
interface MessageDraft extends PendingRequest {
  text: string;
  /** Recipients who may have got it already, as there was no answer. */
  reached: string;
}

const store = new PendingRequests<MessageDraft>('letter', 'E-posta');

/** Unsent mails and text messages. The device stores them until they are sent or given up. */
export const messageDrafts = {
  get: store.read,
  /** Stores a message under this name. Deletes it if `text` and `reached` are empty. */
  save: (name: string, text: string, reached = '') =>
    store.set(name, text || reached ? { at: Date.now(), text, reached } : undefined),
};

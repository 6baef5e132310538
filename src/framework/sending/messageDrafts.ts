import { Marks } from './pendingRequests';
import type { PendingRequest } from './sendOnce';

/** What somebody writes to a customer: it outlives the app until it has gone out or was dropped. */
interface Letter extends PendingRequest {
  text: string;
  /** Whom it may have reached already, as nobody has answered. */
  reached: string;
}

const all = new Marks<Letter>('letter', 'E-posta');

export const letters = {
  get: all.get,
  /** If both texts are empty, nothing is kept. */
  keep: (name: string, text: string, reached = '') =>
    all.set(name, text || reached ? { at: Date.now(), text, reached } : undefined),
};

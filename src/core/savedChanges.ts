import { Observable } from './observable';

/**
 * Counts what was stored on the server. A list that comes back into view compares the count with the one of its
 * last load: it reloads once after any save above it, whoever saved and however many screens stood between.
 */
const count = new Observable(0);
let last: unknown;

export const savedChanges = {
  /** @param createdKey key of a record that wasn't there before */
  reloadLists(createdKey?: unknown): void {
    last = createdKey;
    count.set(count.get() + 1);
  },
  count: count.get,
  /** For what stays in view while something is stored. */
  watch: count.watch,
  /** The record that the last one has made, if it has made one. */
  lastCreatedKey: (): unknown => last,
};

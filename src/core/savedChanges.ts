import { Observable } from './observable';

const count = new Observable(0);
let last: unknown;

/** Tells lists that something was stored on the server, so that they load their rows again. */
export const savedChanges = {
  /**
   * Makes every list reload when it is next in view. Call it after something was stored. `createdKey` is the key of a
   * new record.
   */
  reloadLists(createdKey?: unknown): void {
    last = createdKey;
    count.set(count.get() + 1);
  },
  /** Returns how often something was stored. A list compares this with the count of its last load. */
  count: count.get,
  /** Calls the listener whenever something was stored. Returns a function that ends this. */
  watch: count.watch,
  /** Returns the key of the record that was stored last if it was a new one, else undefined. */
  lastCreatedKey: (): unknown => last,
};

import { runInDatabase } from './browserDatabase';

const KEY_PREFIX = 'text.';

/** Stores texts that are too large for `storage`: a browser's holds 5 MB in all. */
export const largeTexts = {
  get: (name: string) => runInDatabase<string | undefined>(store => store.get(KEY_PREFIX + name)),
  set: async (name: string, text: string) =>
    void (await runInDatabase(store => store.put(text, KEY_PREFIX + name))),
  /** Deletes a stored text. Does nothing if there is none. */
  remove: (name: string) => runInDatabase(store => store.delete(KEY_PREFIX + name)),
  async listNames(): Promise<string[]> {
    const all = await runInDatabase(store =>
      store.getAllKeys(IDBKeyRange.bound(KEY_PREFIX, `${KEY_PREFIX}\uffff`)),
    );
    return all.map(name => String(name).slice(KEY_PREFIX.length));
  },
};

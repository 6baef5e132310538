import { inDatabase } from './database';

const PLACE = 'text.';

/** Texts too large for the key-value storage: a browser's holds 5 MB in all. */
export const largeTexts = {
  get: (name: string) => inDatabase<string | undefined>(store => store.get(PLACE + name)),
  set: async (name: string, text: string) => void (await inDatabase(store => store.put(text, PLACE + name))),
  remove: (name: string) => inDatabase(store => store.delete(PLACE + name)),
  async names(): Promise<string[]> {
    const all = await inDatabase(store => store.getAllKeys(IDBKeyRange.bound(PLACE, `${PLACE}\uffff`)));
    return all.map(name => String(name).slice(PLACE.length));
  },
};

import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import { seal, unseal } from '@/framework/session/sealed';
import { storage } from '@/platform/storage';

const placeOf = (name: string) =>
  ['visit', data.uye_kodu, data.firma_kodu, data.user_name, name].map(one => String(one).trim()).join('.');

/** What the server hasn't heard of yet. It outlives the app, and nobody but the same user can read it. */
export const kept = {
  async read<T>(name: string): Promise<T | undefined> {
    const text = await storage.get(placeOf(name));
    return text ? readStored<T>(await unseal(text)) : undefined;
  },
  /** A device without room keeps nothing; what is on the screen stays there. */
  write: async (name: string, value: unknown): Promise<void> =>
    storage.set(placeOf(name), await seal(toJson(value))).catch(() => {}),
  remove: (name: string): Promise<void> => storage.remove(placeOf(name)).catch(() => {}),
};

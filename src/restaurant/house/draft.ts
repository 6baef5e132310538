import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import { seal, unseal } from '@/framework/session/sealed';
import { storage } from '@/platform/storage';

const HOURS = 12;

const place = (name: string) =>
  `order.${[data.uye_kodu, data.firma_kodu, data.user_name, name].map(one => encodeURIComponent(String(one).trim())).join('.')}`;

/** An order that was typed and not sent stays on the device, whatever happens to the app. Tonight's only. */
/** One after the other: the newest state is the one that stays. */
let writing = Promise.resolve();

export const kept = {
  async read<T>(name: string): Promise<T | undefined> {
    const text = await storage.get(place(name));
    const found = text && readStored<{ at: number; typed: T }>(await unseal(text));
    return found && Date.now() - found.at < HOURS * 3_600_000 ? found.typed : undefined;
  },
  write(name: string, typed: unknown): Promise<void> {
    const at = Date.now();
    const write = async () => {
      if (typed) await storage.set(place(name), await seal(toJson({ at, typed })));
      else await storage.remove(place(name));
    };
    // Without room on the device it is still on the screen.
    writing = writing.then(write).catch(() => {});
    return writing;
  },
};

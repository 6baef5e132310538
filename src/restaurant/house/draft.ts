import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import { type Key, keyText } from '@/core/keys';
import { seal, unseal } from '@/framework/session/sealed';
import { storage } from '@/platform/storage';

type Kind = 'table' | 'counter' | 'unpayable';

const place = (kind: Kind, table?: Key) => {
  const owner = [data.uye_kodu, data.firma_kodu, data.user_name];
  return `order.${owner.map(one => encodeURIComponent(String(one).trim())).join('.')}.${kind}.${keyText(table)}`;
};

/** One after the other: the newest state is the one that stays. */
let writing = Promise.resolve();

/** Orders that were typed and not sent stay on the device, whatever happens to the app. */
export const kept = {
  async read<T>(kind: Kind, table?: Key): Promise<T | undefined> {
    const text = await storage.get(place(kind, table));
    return text ? readStored<T>(await unseal(text)) : undefined;
  },
  write(typed: unknown, kind: Kind, table?: Key): Promise<void> {
    const name = place(kind, table);
    const write = async () => {
      if (typed) await storage.set(name, await seal(toJson(typed)));
      else await storage.remove(name);
    };
    // Without room on the device it is still on the screen.
    writing = writing.then(write).catch(() => {});
    return writing;
  },
  /** Keys of the tables whose orders wait to be sent. */
  async tables(): Promise<string[]> {
    await writing;
    const start = place('table');
    return (await storage.keys())
      .filter(name => name.startsWith(start))
      .map(name => name.slice(start.length));
  },
};

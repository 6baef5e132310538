import { type Key, keyText } from '@/core/keys';
import { Folder } from '@/framework/kept/folder';

type Kind = 'table' | 'counter' | 'unpayable';

const orders = () => new Folder('order');
const TABLE = 'table.';
const nameOf = (kind: Kind, table?: Key) => `${kind}.${keyText(table)}`;

/** Orders that were typed and not sent stay on the device, whatever happens to the app. */
export const kept = {
  read: <T>(kind: Kind, table?: Key): Promise<T | undefined> => orders().read(nameOf(kind, table)),
  async write(typed: unknown, kind: Kind, table?: Key): Promise<void> {
    const name = nameOf(kind, table);
    await (typed ? orders().write(name, typed) : orders().remove(name));
  },
  /** Keys of the tables whose orders wait to be sent. */
  async tables(): Promise<string[]> {
    const names = await orders().names();
    return names.filter(name => name.startsWith(TABLE)).map(name => name.slice(TABLE.length));
  },
};

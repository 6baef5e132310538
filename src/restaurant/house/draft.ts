import { type Key, keyText } from '@/core/keys';
import { keptIn } from '@/framework/session/kept';

type Kind = 'table' | 'counter' | 'unpayable';

const orders = keptIn('order');
const nameOf = (kind: Kind, table?: Key) => `${kind}.${keyText(table)}`;

/** Orders that were typed and not sent stay on the device, whatever happens to the app. */
export const kept = {
  read: <T>(kind: Kind, table?: Key): Promise<T | undefined> => orders.read(nameOf(kind, table)),
  write: (typed: unknown, kind: Kind, table?: Key): Promise<void> =>
    typed ? orders.write(nameOf(kind, table), typed) : orders.remove(nameOf(kind, table)),
  /** Keys of the tables whose orders wait to be sent. */
  tables: (): Promise<string[]> => orders.names(nameOf('table')),
};

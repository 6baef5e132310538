import { Cell } from '@/core/cell';
import { type Key, keyText, sameKey } from '@/core/keys';
import type { Io } from '@/framework/io';
import { Folder } from '@/framework/kept/folder';
import { type Asked, Collection, type CollectionOpening, type SentPayment } from './collection';

/** Money that went out: on its way, or nobody knows whether it is booked. */
export type Paying = 'sending' | 'unknown';

const OLD_MS = 2 * 24 * 60 * 60 * 1000;

/** A delivery among the tables. */
export const deliveryId = (order: { _key: Key }): string => `order.${keyText(order._key)}`;

const idOf = ({ opening: { table, order } }: Collection): string =>
  table ? keyText(table._key) : deliveryId(order!);

type Bill = Pick<CollectionOpening, 'order' | 'person' | 'advance'>;
const nameOf = ({ order, person, advance }: Bill): string =>
  [keyText(order!._key), person, advance ? 'advance' : 'bill'].join('.');

/** The tills of one login whose money is out. They outlive their screens, so that no bill is paid twice. */
class Tills {
  /** By the tables' keys; deliveries have an id of their own. */
  readonly paying = new Cell<Readonly<Record<string, Paying>>>({});
  private readonly all = new Map<string, Collection>();

  constructor(readonly folder: Folder) {
    void this.clean();
  }

  /** Nobody asks any more for what went out days ago. */
  private async clean(): Promise<void> {
    for (const name of await this.folder.names()) {
      const sent = await this.folder.read<SentPayment>(name);
      if (sent && Date.now() - sent.at > OLD_MS) await this.folder.remove(name);
    }
  }

  at(opening: CollectionOpening, io: Io, asked: Asked): Collection {
    const { order, advance } = opening;
    // A sale over the counter is kept with its order.
    if (!order) return new Collection(opening, io, asked);
    const name = nameOf(opening);
    const there = this.all.get(name);
    if (there?.resume(opening)) return there;
    const { folder } = this;
    // A bill that is closed can't be paid again; money in advance can be taken twice, also by the next run of the app.
    const memory = advance && {
      left: () => folder.read<SentPayment>(name),
      keep: async (sent?: SentPayment) =>
        void (await (sent ? folder.write(name, sent) : folder.remove(name))),
    };
    const till = new Collection(opening, io, asked, memory);
    this.all.set(name, till);
    const tell = () => this.tell(idOf(till));
    till.out.watch(tell);
    till.isSaving.watch(tell);
    return till;
  }

  /** What others at this table are paying just now changes what is left to pay: it is waited for. */
  async othersPaid(wanted: Bill): Promise<void> {
    for (const [name, till] of this.all)
      if (name !== nameOf(wanted) && sameKey(till.opening.order!._key, wanted.order!._key))
        await till.isSaving.until(isSaving => !isSaving);
  }

  /** Several can pay at one table, each their own bill. */
  private tell(id: string): void {
    const { [id]: before, ...others } = this.paying.get();
    const own = [...this.all.values()].filter(till => idOf(till) === id);
    const isOut = own.some(till => till.out.get());
    const now = own.some(till => till.isSaving.get()) ? 'sending' : isOut ? 'unknown' : undefined;
    if (now !== before) this.paying.set(now ? { ...others, [id]: now } : others);
  }

  /** What became of the money that nobody has answered for. */
  async look(): Promise<void> {
    for (const till of this.all.values()) await till.look();
  }
}

let current: Tills | undefined;

/** Of the user who is logged in now. */
export function tills(): Tills {
  const folder = new Folder('payment');
  if (current?.folder.place !== folder.place) current = new Tills(folder);
  return current;
}

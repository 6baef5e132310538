import { type Key, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { type Asked, Collection, type CollectionOpening, type SentPayment } from './billPayment';

/** Money that went out: on its way, or nobody knows whether it is booked. */
export type Paying = 'sending' | 'unknown';

const OLD_MS = 2 * 24 * 60 * 60 * 1000;

/** The name of a delivery among those of the tables. */
export const deliveryId = (order: { _key: Key }): string => `order.${keyText(order._key)}`;

const idOf = ({ opening: { table, order } }: Collection): string =>
  table ? keyText(table._key) : deliveryId(order!);

type Bill = Pick<CollectionOpening, 'order' | 'person' | 'advance'>;
const tillOf = ({ order, person, advance }: Bill): string =>
  [keyText(order!._key), person, advance ? 'advance' : 'bill'].join('.');

/** The tills of one login whose money is out. They outlive their screens, so that no bill is paid twice. */
class Tills {
  /** Payments that are under way, by their tables' keys; deliveries have an id of their own. */
  readonly paying = new Observable<Readonly<Record<string, Paying>>>({});
  private readonly all = new Map<string, Collection>();

  constructor(readonly folder: EncryptedFolder) {
    void this.clean();
  }

  /** Removes payments that were sent more than two days ago: nobody asks for them any more. */
  private async clean(): Promise<void> {
    for (const name of await this.folder.names()) {
      const sent = await this.folder.read<SentPayment>(name);
      if (sent && Date.now() - sent.at > OLD_MS) await this.folder.remove(name);
    }
  }

  at(opening: CollectionOpening, app: AppServices, asked: Asked): Collection {
    const { order, advance } = opening;
    // A sale over the counter is kept with its order.
    if (!order) return new Collection(opening, app, asked);
    const name = tillOf(opening);
    const there = this.all.get(name);
    if (there?.resume(opening)) return there;
    const { folder } = this;
    // Only money in advance is kept on the device: it could be taken twice, while a closed bill can't be paid again.
    const memory = advance && {
      left: () => folder.read<SentPayment>(name),
      keep: async (sent?: SentPayment) =>
        void (await (sent ? folder.write(name, sent) : folder.remove(name))),
    };
    const till = new Collection(opening, app, asked, memory);
    this.all.set(name, till);
    const tell = () => this.tell(idOf(till));
    till.out.watch(tell);
    till.isSaving.watch(tell);
    return till;
  }

  /** Waits for payments of other guests at this table that are being stored: they change what is left to pay. */
  async othersPaid(wanted: Bill): Promise<void> {
    for (const [name, till] of this.all)
      if (name !== tillOf(wanted) && sameKey(till.opening.order!._key, wanted.order!._key))
        await till.isSaving.until(isSaving => !isSaving);
  }

  /** Notes how the payments of a table stand. Several guests can pay there at once, each his own bill. */
  private tell(id: string): void {
    const { [id]: before, ...others } = this.paying.get();
    const own = [...this.all.values()].filter(till => idOf(till) === id);
    const isOut = own.some(till => till.out.get());
    const now = own.some(till => till.isSaving.get()) ? 'sending' : isOut ? 'unknown' : undefined;
    if (now !== before) this.paying.set(now ? { ...others, [id]: now } : others);
  }

  /** Looks what became of payments without an answer. */
  async look(): Promise<void> {
    for (const till of this.all.values()) await till.look();
  }
}

let current: Tills | undefined;

/** The tills of the user who is logged in now. */
export function tills(): Tills {
  const folder = new EncryptedFolder('payment', 'Avans');
  if (current?.folder.namePrefix !== folder.namePrefix) current = new Tills(folder);
  return current;
}

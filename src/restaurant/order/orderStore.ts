import { keyText } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { nameLocks } from '@/platform/nameLocks';
import type { OrderOpening } from './orderEntry';
import { Order, type Questions, type Typed } from './pendingOrder';

/** An order that the kitchen may not have: never sent, on its way, or sent without an answer. */
export type Waiting = 'unsent' | 'sending' | 'unknown';

type OrderQuestions = Omit<Questions, 'keep' | 'left' | 'others'>;

const TABLE = 'table.';
const draftOf = ({ kind, table }: Pick<OrderOpening, 'kind' | 'table'>) => `${kind}.${keyText(table?._key)}`;

function waitingOf(order: Order): Waiting | undefined {
  if (!order.lines.get().length) return undefined;
  const state = order.state.get();
  return state === 'typing' ? 'unsent' : state;
}

const isFree = (order: Order) => order.state.get() === 'typing' && !order.lines.get().length;
/** Its guest stands at the counter. One that has come back from the till is an earlier guest's: nobody else pays for it. */
export const isServed = (order: Order): boolean => waitingOf(order) === 'unsent' && !order.problem.get();

/** An order's copy on the device. Another tab can have one of its own for the same place: neither sends the other's. */
class Copy {
  private readonly name: Promise<string>;

  constructor(
    private readonly folder: EncryptedFolder,
    place: string,
  ) {
    this.name = this.take(place);
  }

  private async take(place: string): Promise<string> {
    const left = (await this.folder.names()).filter(name => name === place || name.startsWith(`${place}.`));
    for (const name of [...left, place])
      if (await nameLocks.tryLock(this.folder.namePrefix + name)) return name;
    for (let no = 2; ; no++) {
      const name = `${place}.${no}`;
      if (await nameLocks.tryLock(this.folder.namePrefix + name)) return name;
    }
  }

  left = async (): Promise<Typed | undefined> => this.folder.read<Typed>(await this.name);

  keep = async (typed?: Typed): Promise<void> => {
    const name = await this.name;
    await (typed ? this.folder.write(name, typed) : this.folder.remove(name));
  };

  release = async (): Promise<void> => nameLocks.unlock(this.folder.namePrefix + (await this.name));
}

/** The orders of one login, one for each place. They outlive their screens, and what is typed outlives the app. */
class Orders {
  /** Orders that wait, by their tables' keys. */
  readonly waiting = new Observable<Readonly<Record<string, Waiting>>>({});
  private readonly all = new Map<string, Order>();
  /**
   * Over the counter each guest has an order of his own until his money is booked: the next one is served meanwhile.
   * One that was paid is used again.
   */
  readonly guests = new Observable<readonly Order[]>([]);
  private readonly copies: Copy[] = [];

  constructor(readonly folder: EncryptedFolder) {}

  /** The order that can be typed at a place now. */
  private there(opening: Pick<OrderOpening, 'kind' | 'table'>): Order | undefined {
    if (opening.kind !== 'counter') return this.all.get(draftOf(opening));
    return this.guests.get().find(isServed) ?? this.guests.get().find(isFree);
  }

  /** An empty order for the next guest at the counter. */
  next(opening: OrderOpening, app: AppServices, questions: OrderQuestions): Order {
    const free = this.guests.get().find(isFree);
    free?.reopen(opening);
    return free ?? this.add(opening, app, questions);
  }

  at(opening: OrderOpening, app: AppServices, questions: OrderQuestions): Order {
    const there = this.there(opening);
    there?.reopen(opening);
    return there ?? this.add(opening, app, questions);
  }

  private add(opening: OrderOpening, app: AppServices, questions: OrderQuestions): Order {
    const name = draftOf(opening);
    const copy = new Copy(this.folder, name);
    this.copies.push(copy);
    const others = () => (opening.kind === 'counter' ? this.guests.get().filter(one => one !== order) : []);
    const order: Order = new Order(opening, app, { ...questions, others, left: copy.left, keep: copy.keep });
    if (opening.kind === 'counter') this.guests.set([...this.guests.get(), order]);
    else this.all.set(name, order);
    if (opening.kind === 'table') {
      const tell = () => this.tell(name.slice(TABLE.length), waitingOf(order));
      order.lines.watch(tell);
      order.state.watch(tell);
    }
    return order;
  }

  /**
   * Whether dishes are waiting for this place: then the order opens at once, without first asking for anything else.
   */
  has = (opening: Pick<OrderOpening, 'kind' | 'table'>): boolean => !!this.there(opening)?.lines.get().length;

  /** Tables whose order the kitchen has got from here, until a board shows it. */
  readonly served = new Set<string>();

  private tell(table: string, now: Waiting | undefined): void {
    const { [table]: before, ...others } = this.waiting.get();
    if (before === 'sending' && !now) this.served.add(table);
    if (now !== before) this.waiting.set(now ? { ...others, [table]: now } : others);
  }

  /** Brings back what an earlier run of the app has left at these places, where nobody has opened it yet. */
  async bringBack(
    places: readonly OrderOpening[],
    app: AppServices,
    questions: OrderQuestions,
  ): Promise<void> {
    const names = (await this.folder.names()).map(name => name.split('.', 2).join('.'));
    const isServing = this.guests.get().length > 0;
    for (const name of names) {
      const place = places.find(one => draftOf(one) === name);
      if (place && (place.kind === 'counter' ? !isServing : !this.there(place)))
        await this.add(place, app, questions).back;
    }
  }

  /**
   * To be called when somebody else has logged in: lets go of the copies, so that another tab of their user can go on
   * with them.
   */
  release(): void {
    for (const copy of this.copies) void copy.release();
  }

  /** Looks what has become of orders that got no answer. */
  async look(): Promise<void> {
    await Promise.all([...this.all.values(), ...this.guests.get()].map(order => order.look()));
  }
}

let current: Orders | undefined;

/** The orders of the user who is logged in now. */
export function orders(): Orders {
  const folder = new EncryptedFolder('order', 'Sipariş');
  if (current?.folder.namePrefix === folder.namePrefix) return current;
  current?.release();
  current = new Orders(folder);
  return current;
}

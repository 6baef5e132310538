import { Cell } from '@/core/cell';
import { keyText } from '@/core/keys';
import type { Io } from '@/framework/io';
import { Folder } from '@/framework/kept/folder';
import { claim } from '@/platform/claim';
import type { OrderOpening } from './dishes';
import { Order, type Questions, type Typed } from './order';

/** An order that the kitchen may not have: never sent, on its way, or sent without an answer. */
export type Waiting = 'unsent' | 'sending' | 'unknown';

const TABLE = 'table.';
const nameOf = ({ kind, table }: Pick<OrderOpening, 'kind' | 'table'>) => `${kind}.${keyText(table?._key)}`;

function waitingOf(order: Order): Waiting | undefined {
  if (!order.lines.get().length) return undefined;
  const state = order.state.get();
  return state === 'typing' ? 'unsent' : state;
}

/** An order's copy on the device. Another tab can have one of its own for the same place: neither sends the other's. */
class Copy {
  private readonly name: Promise<string>;

  constructor(
    private readonly folder: Folder,
    place: string,
  ) {
    this.name = this.take(place);
  }

  private async take(place: string): Promise<string> {
    const left = (await this.folder.names()).filter(name => name === place || name.startsWith(`${place}.`));
    for (const name of [...left, place]) if (await claim.take(this.folder.place + name)) return name;
    for (let no = 2; ; no++) {
      const name = `${place}.${no}`;
      if (await claim.take(this.folder.place + name)) return name;
    }
  }

  left = async (): Promise<Typed | undefined> => this.folder.read<Typed>(await this.name);

  keep = async (typed?: Typed): Promise<void> => {
    const name = await this.name;
    await (typed ? this.folder.write(name, typed) : this.folder.remove(name));
  };

  release = async (): Promise<void> => claim.release(this.folder.place + (await this.name));
}

/** The orders of one login, one for each place. They outlive their screens, and what is typed outlives the app. */
class Orders {
  /** By the tables' keys. */
  readonly waiting = new Cell<Readonly<Record<string, Waiting>>>({});
  private readonly all = new Map<string, Order>();
  private readonly copies: Copy[] = [];

  constructor(readonly folder: Folder) {}

  at(opening: OrderOpening, io: Io, questions: Omit<Questions, 'keep' | 'left'>): Order {
    const name = nameOf(opening);
    const there = this.all.get(name);
    if (there) {
      there.reopen(opening);
      return there;
    }
    const copy = new Copy(this.folder, name);
    this.copies.push(copy);
    const order = new Order(opening, io, { ...questions, left: copy.left, keep: copy.keep });
    this.all.set(name, order);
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
  has = (opening: Pick<OrderOpening, 'kind' | 'table'>): boolean =>
    !!this.all.get(nameOf(opening))?.lines.get().length;

  private tell(table: string, now: Waiting | undefined): void {
    const { [table]: before, ...others } = this.waiting.get();
    if (now !== before) this.waiting.set(now ? { ...others, [table]: now } : others);
  }

  /** Tables whose orders an earlier run of the app has left, and nobody has opened yet. */
  async left(): Promise<string[]> {
    const names = await this.folder.names();
    const tables = names.filter(name => name.startsWith(TABLE)).map(name => name.split('.')[1]!);
    return tables.filter(table => !this.all.has(TABLE + table));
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
    await Promise.all([...this.all.values()].map(order => order.look()));
  }
}

let current: Orders | undefined;

/** The orders of the user who is logged in now. */
export function orders(): Orders {
  const folder = new Folder('order');
  if (current?.folder.place === folder.place) return current;
  current?.release();
  current = new Orders(folder);
  return current;
}

import { Cell } from '@/core/cell';
import { keyText } from '@/core/keys';
import type { Io } from '@/framework/io';
import { Folder } from '@/framework/kept/folder';
import { Order, type OrderOpening, type Questions, type Typed } from './order';

/** An order that the kitchen may not have: never sent, on its way, or sent without an answer. */
export type Waiting = 'unsent' | 'sending' | 'unknown';

const TABLE = 'table.';
const nameOf = ({ kind, table }: Pick<OrderOpening, 'kind' | 'table'>) => `${kind}.${keyText(table?._key)}`;

function waitingOf(order: Order): Waiting | undefined {
  if (!order.lines.get().length) return undefined;
  const state = order.state.get();
  return state === 'typing' ? 'unsent' : state;
}

/** The orders of one login, one for each place. They outlive their screens, and what is typed outlives the app. */
class Orders {
  /** By the tables' keys. */
  readonly waiting = new Cell<Readonly<Record<string, Waiting>>>({});
  private readonly all = new Map<string, Order>();

  constructor(readonly folder: Folder) {}

  at(opening: OrderOpening, io: Io, questions: Omit<Questions, 'keep' | 'left'>): Order {
    const name = nameOf(opening);
    const there = this.all.get(name);
    if (there) {
      there.reopen(opening);
      return there;
    }
    const { folder } = this;
    const order = new Order(opening, io, {
      ...questions,
      left: () => folder.read<Typed>(name),
      keep: async typed => void (await (typed ? folder.write(name, typed) : folder.remove(name))),
    });
    this.all.set(name, order);
    if (opening.kind === 'table') {
      const tell = () => this.tell(name.slice(TABLE.length), waitingOf(order));
      order.lines.watch(tell);
      order.state.watch(tell);
    }
    return order;
  }

  /** Whether something was typed there: then nothing else is asked first. */
  has = (opening: Pick<OrderOpening, 'kind' | 'table'>): boolean =>
    !!this.all.get(nameOf(opening))?.lines.get().length;

  private tell(table: string, now: Waiting | undefined): void {
    const { [table]: before, ...others } = this.waiting.get();
    if (now !== before) this.waiting.set(now ? { ...others, [table]: now } : others);
  }

  /** Tables whose orders an earlier run of the app has left, and nobody has opened yet. */
  async left(): Promise<string[]> {
    const names = await this.folder.names();
    return names
      .filter(name => name.startsWith(TABLE) && !this.all.has(name))
      .map(name => name.slice(TABLE.length));
  }

  /** What became of those that nobody has answered. */
  async look(): Promise<void> {
    const unknown = [...this.all.values()].filter(({ opening }) => opening.kind === 'table');
    await Promise.all(unknown.map(order => order.look()));
  }
}

let current: Orders | undefined;

/** Of the user who is logged in now. */
export function orders(): Orders {
  const folder = new Folder('order');
  if (current?.folder.place !== folder.place) current = new Orders(folder);
  return current;
}

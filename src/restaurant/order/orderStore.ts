import { keyText } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { nameLocks } from '@/platform/nameLocks';
import type { OrderPlace } from './orderEntry';
import { type OrderDependencies, type OrderDraft, PendingOrder } from './pendingOrder';

/** An order that the kitchen may not have: never sent, on its way, or sent without an answer. */
export type PendingState = 'unsent' | 'sending' | 'unknown';

type WaiterQuestions = Omit<OrderDependencies, 'saveDraft' | 'loadDraft' | 'otherSales'>;

const TABLE = 'table.';
const draftNameOf = ({ kind, table }: Pick<OrderPlace, 'kind' | 'table'>) =>
  `${kind}.${keyText(table?._key)}`;

function pendingStateOf(order: PendingOrder): PendingState | undefined {
  if (!order.lines.get().length) return undefined;
  const state = order.state.get();
  return state === 'typing' ? 'unsent' : state;
}

const isUnused = (order: PendingOrder) => order.state.get() === 'typing' && !order.lines.get().length;
/** Its guest stands at the counter. One that has come back from the till is an earlier guest's: nobody else pays for it. */
export const isBeingEntered = (order: PendingOrder): boolean =>
  pendingStateOf(order) === 'unsent' && !order.problem.get();

/** An order's copy on the device. Another tab can have one of its own for the same place: neither sends the other's. */
class DraftFile {
  private readonly name: Promise<string>;

  constructor(
    private readonly folder: EncryptedFolder,
    place: string,
  ) {
    this.name = this.lockFreeName(place);
  }

  private async lockFreeName(place: string): Promise<string> {
    const left = (await this.folder.names()).filter(name => name === place || name.startsWith(`${place}.`));
    for (const name of [...left, place])
      if (await nameLocks.tryLock(this.folder.namePrefix + name)) return name;
    for (let no = 2; ; no++) {
      const name = `${place}.${no}`;
      if (await nameLocks.tryLock(this.folder.namePrefix + name)) return name;
    }
  }

  load = async (): Promise<OrderDraft | undefined> => this.folder.read<OrderDraft>(await this.name);

  save = async (typed?: OrderDraft): Promise<void> => {
    const name = await this.name;
    await (typed ? this.folder.write(name, typed) : this.folder.remove(name));
  };

  release = async (): Promise<void> => nameLocks.unlock(this.folder.namePrefix + (await this.name));
}

/** The orders of one login, one for each place. They outlive their screens, and what is typed outlives the app. */
class OrderStore {
  /** Orders that wait, by their tables' keys. */
  readonly pendingTables = new Observable<Readonly<Record<string, PendingState>>>({});
  private readonly ordersByPlace = new Map<string, PendingOrder>();
  /**
   * Over the counter each guest has an order of his own until his money is booked: the next one is served meanwhile.
   * One that was paid is used again.
   */
  readonly counterSales = new Observable<readonly PendingOrder[]>([]);
  private readonly draftFiles: DraftFile[] = [];

  constructor(readonly folder: EncryptedFolder) {}

  /** The order that can be typed at a place now. */
  private findOrder(place: Pick<OrderPlace, 'kind' | 'table'>): PendingOrder | undefined {
    if (place.kind !== 'counter') return this.ordersByPlace.get(draftNameOf(place));
    return this.counterSales.get().find(isBeingEntered) ?? this.counterSales.get().find(isUnused);
  }

  /** An empty order for the next guest at the counter. */
  startNextSale(place: OrderPlace, app: AppServices, questions: WaiterQuestions): PendingOrder {
    const free = this.counterSales.get().find(isUnused);
    free?.reopen(place);
    return free ?? this.createOrder(place, app, questions);
  }

  openOrder(place: OrderPlace, app: AppServices, questions: WaiterQuestions): PendingOrder {
    const there = this.findOrder(place);
    there?.reopen(place);
    return there ?? this.createOrder(place, app, questions);
  }

  private createOrder(place: OrderPlace, app: AppServices, questions: WaiterQuestions): PendingOrder {
    const name = draftNameOf(place);
    const copy = new DraftFile(this.folder, name);
    this.draftFiles.push(copy);
    const otherSales = () =>
      place.kind === 'counter' ? this.counterSales.get().filter(one => one !== order) : [];
    const order: PendingOrder = new PendingOrder(place, app, {
      ...questions,
      otherSales,
      loadDraft: copy.load,
      saveDraft: copy.save,
    });
    if (place.kind === 'counter') this.counterSales.set([...this.counterSales.get(), order]);
    else this.ordersByPlace.set(name, order);
    if (place.kind === 'table') {
      const tell = () => this.notePendingState(name.slice(TABLE.length), pendingStateOf(order));
      order.lines.watch(tell);
      order.state.watch(tell);
    }
    return order;
  }

  /**
   * Whether dishes are waiting for this place: then the order opens at once, without first asking for anything else.
   */
  hasDishes = (place: Pick<OrderPlace, 'kind' | 'table'>): boolean =>
    !!this.findOrder(place)?.lines.get().length;

  /** Tables whose order the kitchen has got from here, until a board shows it. */
  readonly justServedTables = new Set<string>();

  private notePendingState(table: string, now: PendingState | undefined): void {
    const { [table]: before, ...others } = this.pendingTables.get();
    if (before === 'sending' && !now) this.justServedTables.add(table);
    if (now !== before) this.pendingTables.set(now ? { ...others, [table]: now } : others);
  }

  /** Brings back what an earlier run of the app has left at these places, where nobody has opened it yet. */
  async restoreDrafts(
    places: readonly OrderPlace[],
    app: AppServices,
    questions: WaiterQuestions,
  ): Promise<void> {
    const names = (await this.folder.names()).map(name => name.split('.', 2).join('.'));
    const isServing = this.counterSales.get().length > 0;
    for (const name of names) {
      const place = places.find(one => draftNameOf(one) === name);
      if (place && (place.kind === 'counter' ? !isServing : !this.findOrder(place)))
        await this.createOrder(place, app, questions).restored;
    }
  }

  /**
   * To be called when somebody else has logged in: lets go of the copies, so that another tab of their user can go on
   * with them.
   */
  release(): void {
    for (const copy of this.draftFiles) void copy.release();
  }

  /** Looks what has become of orders that got no answer. */
  async checkSentOrders(): Promise<void> {
    await Promise.all(
      [...this.ordersByPlace.values(), ...this.counterSales.get()].map(order => order.checkSentOrder()),
    );
  }
}

let current: OrderStore | undefined;

/** The orders of the user who is logged in now. */
export function userOrders(): OrderStore {
  const folder = new EncryptedFolder('order', 'Sipariş');
  if (current?.folder.namePrefix === folder.namePrefix) return current;
  current?.release();
  current = new OrderStore(folder);
  return current;
}

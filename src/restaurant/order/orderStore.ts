import { keyText } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import { nameLocks } from '@/platform/nameLocks';
import { type CounterPlace, CounterSale, createOrder } from './counterSale';
import type { OrderPlace } from './orderEntry';
import type { OrderDependencies, OrderDraft, PendingOrder } from './pendingOrder';

/** State of an order that the kitchen may not have: never sent, being sent, or sent without an answer. */
export type PendingState = 'unsent' | 'sending' | 'unknown';

type WaiterQuestions = Omit<OrderDependencies, 'saveDraft' | 'loadDraft' | 'otherSales'>;

const TABLE = 'table.';
/** Returns the name under which a place's draft is stored: "table.123". It must not change. */
const draftNameOf = ({ kind, table }: Pick<OrderPlace, 'kind' | 'table'>) =>
  `${kind}.${keyText(table?._key)}`;

/** Returns the state of an order with lines, undefined without lines. */
function pendingStateOf(order: PendingOrder): PendingState | undefined {
  if (!order.lines.get().length) return undefined;
  const state = order.state.get();
  return state === 'typing' ? 'unsent' : state;
}

/** Returns whether an order is empty, so that another guest can have it. */
const isUnused = (order: PendingOrder) => order.state.get() === 'typing' && !order.lines.get().length;
/**
 * Returns whether an order's guest still stands at the counter: it has lines, was never sent, and has come back from no
 * failed payment.
 */
export const isBeingEntered = (order: PendingOrder): boolean =>
  pendingStateOf(order) === 'unsent' && !order.problem.get();

/**
 * An order's draft on the device. Another browser tab has a draft of its own for the same place, so that neither sends
 * the other's order.
 */
class DraftFile {
  private readonly name: Promise<string>;

  constructor(
    private readonly folder: EncryptedFolder,
    place: string,
  ) {
    this.name = this.lockFreeName(place);
  }

  /**
   * Returns the name under which this order's draft is stored, and locks it, so that no other order or browser tab uses
   * it: "table.123", or "table.123.2" if that is taken. Prefers a draft that an earlier run of the app has left.
   */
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

  /** Unlocks the draft, so that another tab can go on with it. */
  release = async (): Promise<void> => nameLocks.unlock(this.folder.namePrefix + (await this.name));
}

/**
 * The orders of one login, one for each place. They stay when their screens are closed, and on the device when the app
 * is.
 */
class OrderStore {
  /** State of each order that the kitchen may not have, by its table's key. */
  readonly pendingTables = new Observable<Readonly<Record<string, PendingState>>>({});
  private readonly ordersByPlace = new Map<string, PendingOrder>();
  /** The sales over the counter: each guest has one until his payment is stored. An empty one is used again. */
  readonly counterSales = new Observable<readonly CounterSale[]>([]);
  private readonly draftFiles: DraftFile[] = [];

  constructor(readonly folder: EncryptedFolder) {}

  /** Returns the order that can be changed at a place now, undefined if there is none. */
  private findOrder(place: Pick<OrderPlace, 'kind' | 'table'>): PendingOrder | undefined {
    if (place.kind !== 'counter') return this.ordersByPlace.get(draftNameOf(place));
    return this.counterSales.get().find(isBeingEntered) ?? this.counterSales.get().find(isUnused);
  }

  /** Returns an empty order for the next guest at the counter. */
  startNextSale(place: CounterPlace, app: AppServices, questions: WaiterQuestions): CounterSale {
    const free = this.counterSales.get().find(isUnused);
    free?.reopen(place);
    return free ?? this.createOrder(place, app, questions);
  }

  /** Returns the order of a place, with the dishes that wait there, or a new one. */
  openOrder(place: CounterPlace, app: AppServices, questions: WaiterQuestions): CounterSale;
  openOrder(place: OrderPlace, app: AppServices, questions: WaiterQuestions): PendingOrder;
  openOrder(place: OrderPlace, app: AppServices, questions: WaiterQuestions): PendingOrder {
    const there = this.findOrder(place);
    there?.reopen(place);
    return there ?? this.createOrder(place, app, questions);
  }

  /**
   * Creates a new order for a place, even if it has one, and adds it to the store. The order then restores its draft by
   * itself.
   */
  private createOrder(place: CounterPlace, app: AppServices, questions: WaiterQuestions): CounterSale;
  private createOrder(place: OrderPlace, app: AppServices, questions: WaiterQuestions): PendingOrder;
  private createOrder(place: OrderPlace, app: AppServices, questions: WaiterQuestions): PendingOrder {
    const name = draftNameOf(place);
    const copy = new DraftFile(this.folder, name);
    this.draftFiles.push(copy);
    const otherSales = () => this.counterSales.get().filter(one => one !== order);
    const order: PendingOrder = createOrder(place, app, {
      ...questions,
      otherSales,
      loadDraft: copy.load,
      saveDraft: copy.save,
    });
    if (order instanceof CounterSale) this.counterSales.set([...this.counterSales.get(), order]);
    else this.ordersByPlace.set(name, order);
    if (place.kind === 'table') {
      const tell = () => this.notePendingState(name.slice(TABLE.length), pendingStateOf(order));
      order.lines.watch(tell);
      order.state.watch(tell);
    }
    return order;
  }

  /** Returns whether dishes are waiting at a place. */
  hasDishes = (place: Pick<OrderPlace, 'kind' | 'table'>): boolean =>
    !!this.findOrder(place)?.lines.get().length;

  /** Keys of tables whose order the kitchen has got from here, until a board shows it. */
  readonly justServedTables = new Set<string>();

  private notePendingState(table: string, now: PendingState | undefined): void {
    const { [table]: before, ...others } = this.pendingTables.get();
    if (before === 'sending' && !now) this.justServedTables.add(table);
    if (now !== before) this.pendingTables.set(now ? { ...others, [table]: now } : others);
  }

  /**
   * Restores the drafts that an earlier run of the app has left on the device for these places, and waits for that.
   * Places that have an order already are left alone.
   */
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

  /** Unlocks all drafts, to be called when another user has logged in. */
  release(): void {
    for (const copy of this.draftFiles) void copy.release();
  }

  /** Looks what has become of orders without an answer, without asking the waiter. */
  async checkSentOrders(): Promise<void> {
    await Promise.all(
      [...this.ordersByPlace.values(), ...this.counterSales.get()].map(order => order.checkSentOrder()),
    );
  }
}

let current: OrderStore | undefined;

/**
 * Returns the orders that the present user has entered on this device, and that the kitchen may not have. It is the
 * same object until another user or company is logged in; those orders stay on the device.
 */
export function userOrders(): OrderStore {
  const folder = new EncryptedFolder('order', 'Sipariş');
  if (current?.folder.namePrefix === folder.namePrefix) return current;
  current?.release();
  current = new OrderStore(folder);
  return current;
}

import { showWhileSending, showWhileWaiting } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { mayBeCarriedOut } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { userOrders } from '@/restaurant/order/orderStore';
import { waiterQuestions } from '@/restaurant/order/waiterQuestions';
import { userPayments } from '@/restaurant/payment/paymentStore';
import { CHANGE_OPTIONS, NO_ANSWER_TEXT, restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import {
  defaultHall,
  ensurePart,
  fetchRestaurantData,
  preloadParts,
  printArguments,
  type RestaurantData,
  refreshRestaurantData,
} from '@/restaurant/shared/restaurantData';
import type { Hall, Table } from '@/restaurant/shared/types';
import { automaticCover, createBoardHalls, isSameBill, withOrders } from './boardTables';
import type { TableSearch } from './tableSearch';

const CHANGED = 'Masadaki sipariş bu arada değişti, işlem yapılmadı.';
const UNREAD = 'Masalar okunamadı, işlem yapılmadı. Tekrar deneyin.';

/** The halls with their tables and open orders, as the server had them last. */
export class Board {
  /** "empty": the company has no halls. */
  readonly stage = new Observable<'loading' | 'failed' | 'empty' | 'open'>('loading');
  readonly halls = new Observable<readonly Hall[]>([]);
  /** Index of the hall that is shown. */
  readonly hallIndex = new Observable(0);
  /** The last try to read the orders has failed: what is shown may be old. */
  readonly isOutdated = new Observable(false);
  /** Whether the page for a waiter's code is shown in place of the tables. */
  readonly asksForWaiterCode = new Observable(false);
  /** The table whose order the waiter is moving; the next tap chooses where to. */
  readonly tableToMove = new Observable<Table | undefined>(undefined);
  readonly isBusy = new Observable(false);
  /** The last move from or to each table, by the table's key. It ends when the server has answered. */
  readonly runningMoves = new Map<string, Promise<void>>();
  /** What the waiter has searched for; undefined for nothing. */
  readonly search = new Observable<TableSearch | undefined>(undefined);
  /** Orders that were entered on this device and that the kitchen may not have. */
  readonly orders = userOrders();
  /** Payments that this device has sent and that may not be stored. */
  readonly payments = userPayments();
  restaurantData!: RestaurantData;
  /** Answers can overtake each other: each hall shows the one that was asked for last. */
  private requestCount = 0;
  private readonly shownRequests = new Map<Key, number>();

  constructor(readonly app: AppServices) {}

  /** The hall that is shown. */
  get shownHall(): Hall {
    return this.halls.get()[this.hallIndex.get()]!;
  }

  /**
   * Fetches menu and halls, restores orders that an earlier run has left, and fetches the open orders of the hall that
   * is shown first. `stage` becomes "failed" without a menu, "empty" without halls, else "open", even if the orders
   * couldn't be read. If it is called again meanwhile, the first answer counts.
   */
  async load(): Promise<void> {
    this.stage.set('loading');
    const restaurantData = await fetchRestaurantData(this.app);
    // After "Tekrar Dene" two answers are awaited: the first one counts.
    if (this.restaurantData) return;
    if (!restaurantData) return this.stage.set('failed');
    this.restaurantData = restaurantData;
    const halls = createBoardHalls(restaurantData.halls);
    this.halls.set(halls);
    if (!halls.length) return this.stage.set('empty');
    this.hallIndex.set(halls.indexOf(defaultHall(halls)!));
    this.asksForWaiterCode.set(restaurantData.parameters.asksForWaiterCode);
    await this.restoreOrders();
    await this.refresh();
    this.stage.set('open');
    void preloadParts(restaurantData);
  }

  /**
   * Fetches the open orders of the hall that is shown, and shows them. False if the server doesn't answer or refuses:
   * the waiter was told unless `silent`, and the old orders stay. `emptied`: key of a table that was just cancelled or
   * moved; it is shown as free even if the answer still has its order.
   */
  refresh(how: { silent?: boolean; emptied?: Key } = {}): Promise<boolean> {
    return this.fetchHall(this.shownHall._key, how);
  }

  /**
   * Restores the orders that an earlier run of the app has left on this device, at their tables and at the counter.
   * Those for accounts that nobody pays for come back when their screen opens.
   */
  private async restoreOrders(): Promise<void> {
    const { restaurantData } = this;
    const halls = this.halls.get();
    const tables = halls.flatMap(hall =>
      hall.__masalar.map(table => ({
        restaurantData,
        hall,
        table,
        kind: 'table' as const,
        cover: automaticCover(hall),
      })),
    );
    const counter = { restaurantData, hall: defaultHall(halls)!, kind: 'counter' as const };
    await this.orders.restoreDrafts([...tables, counter], this.app, waiterQuestions);
  }

  /** Fetches the open orders of all halls. */
  async refreshAll(): Promise<void> {
    await Promise.all(this.halls.get().map(hall => this.fetchHall(hall._key, {})));
  }

  /** Returns a table as it was read last. */
  findTable({ _key }: Table): Table {
    const tables = this.halls.get().flatMap(hall => hall.__masalar);
    return tables.find(table => sameKey(table._key, _key))!;
  }

  /** Fetches the orders of a table's hall, and returns the table as it is now. */
  async fetchTable(table: Table): Promise<Table | undefined> {
    return (await this.fetchHall(table._key_rst_salon, {})) ? this.findTable(table) : undefined;
  }

  /**
   * Fetches the open orders of any hall and shows them, as `refresh` does. If a later call was answered first, drops
   * the answer and returns true. Also checks in the background what became of unanswered orders and payments.
   */
  private async fetchHall(
    _key: Key,
    { silent = false, emptied }: { silent?: boolean; emptied?: Key },
  ): Promise<boolean> {
    const mine = ++this.requestCount;
    const outcome = await restaurantCalls(this.app).fetchHallOrders(_key, silent);
    if (mine < (this.shownRequests.get(_key) ?? 0)) return true;
    this.isOutdated.set(outcome.state !== 'done');
    if (outcome.state !== 'done') return false;
    this.shownRequests.set(_key, mine);
    const orders = outcome.reply.result?.__siparisler ?? [];
    for (const { _key_rst_masa } of orders) this.orders.justServedTables.delete(keyText(_key_rst_masa));
    const halls = this.halls.get().map(hall => {
      return sameKey(hall._key, _key) ? withOrders(hall, orders, emptied) : hall;
    });
    if (halls.some((hall, at) => hall !== this.halls.get()[at])) this.halls.set(halls);
    // The server answers, so this is the time to look what became of calls that got no answer.
    void this.orders.checkSentOrders();
    void this.payments.checkPendingPayments();
    void refreshRestaurantData(this.app, this.restaurantData);
    return true;
  }

  /** Shows another hall at once, and fetches its orders. */
  showHall(place: number): void {
    this.hallIndex.set(place);
    void this.refresh();
  }

  /**
   * Makes the waiter with this code the one who works with the device, and shows the tables. Returns undefined then.
   * Returns "", which empties the code field, if no waiter has this code (then none is set any more), or if the waiters
   * can't be loaded. Shows a message in all cases.
   */
  async enterWaiterCode(code: string): Promise<string | undefined> {
    if (!(await ensurePart(this.restaurantData, 'waiters'))) return '';
    const waiter = this.restaurantData.waiters.find(one => String(one.kodu) === code);
    this.restaurantData.waiter.set(waiter?._key ?? '');
    if (!waiter) {
      this.app.showMessage('Garson kodu sistemde tanımlı değil!', 'Warning');
      return '';
    }
    this.asksForWaiterCode.set(false);
    // The code is a password: neither the bar nor its log shows it.
    this.app.showMessage(`••••${translate._(' kodlu garson giriş yaptı.')}`, 'Success');
    return undefined;
  }

  /**
   * Waits while an order is being sent from this device to a table; returns at once if there is none. If the order
   * arrived after the table was moved or cancelled, it would open a new bill there.
   */
  private waitForSentOrder(table: Table): Promise<void> {
    return this.orders.pendingTables.until(waiting => waiting[keyText(table._key)] !== 'sending');
  }

  /**
   * Fetches these tables and returns them as they are now, in the same order. [] after telling the waiter, if one can't
   * be read or no longer has the open order that it had in `seen`. New dishes on the same order are no such change.
   * Needed because the server moves and cancels whatever order a table has by then.
   */
  async fetchUnchangedTables(...seen: Table[]): Promise<Table[]> {
    const reads = Promise.all(seen.map(table => this.fetchTable(table)));
    const now = await showWhileWaiting(reads);
    const tables = now.filter(table => table !== undefined);
    const isRead = tables.length === seen.length;
    if (isRead && tables.every(({ order }, at) => sameKey(order?._key, seen[at]!.order?._key))) return tables;
    this.app.showMessage(isRead ? CHANGED : UNREAD, 'Warning');
    return [];
  }

  /**
   * Moves the order of `tableToMove` to this table, without asking; if it has one, the two bills become one. If one of
   * the tables can't be read or has another order than on the board, tells the waiter and moves nothing. Resolves, also
   * after a failure, when he was told the outcome.
   */
  moveTableTo(to: Table): Promise<void> {
    const from = this.tableToMove.get()!;
    // So that another tap, while the answer is awaited, isn't a second move.
    this.tableToMove.set(undefined);
    const moved = this.sendMove(from, to);
    for (const { _key } of [from, to]) this.runningMoves.set(keyText(_key), moved);
    return moved;
  }

  /**
   * Moves the order of table `from` to table `to`, after an order that is still being sent to `from`, tells the waiter
   * the outcome and reads the board again.
   */
  private async sendMove(from: Table, to: Table): Promise<void> {
    await this.waitForSentOrder(from);
    if (!(await this.fetchUnchangedTables(from, to)).length) return;
    const outcome = await showWhileSending(restaurantCalls(this.app).moveTable(from._key, to._key));
    const moved = outcome.state === 'done';
    if (moved) this.app.showMessage('Masa taşıma işlemi tamamlandı!', 'Success');
    const read = this.refresh({ emptied: moved ? from._key : undefined });
    // With an answer the waiter needn't wait for the board: he can move the next table meanwhile.
    if (!mayBeCarriedOut(outcome)) return;
    await read;
    this.app.showMessage(NO_ANSWER_TEXT, 'Warning');
  }

  /**
   * Cancels a table's order without asking, tells the waiter the outcome and reads the board again. Returns false only
   * if the amounts have changed since he saw them: then nothing is cancelled, he isn't told, and the caller asks again.
   * True in all other cases, also after a failure. `iptalnedeni`: the reason, "" for none.
   */
  async cancelTable(table: Table, iptalnedeni: string): Promise<boolean> {
    await this.waitForSentOrder(table);
    const [now] = await this.fetchUnchangedTables(table);
    if (!now) return true;
    if (!isSameBill(now.order, table.order)) return false;
    const params = {
      _key_rst_masa: table._key,
      iptalnedeni,
      siparisturu: 'M',
      ...printArguments(this.restaurantData),
      _key_rst_salon: table._key_rst_salon,
    };
    const outcome = await showWhileSending(this.app.callServer('rst_masa_iptal', { params }, CHANGE_OPTIONS));
    const cancelled = outcome.state === 'done';
    if (cancelled) this.app.showMessage(outcome.reply.msg ?? 'Masa iptal edildi.', 'Success');
    await this.refresh({ emptied: cancelled ? table._key : undefined });
    if (mayBeCarriedOut(outcome)) this.app.showMessage(NO_ANSWER_TEXT, 'Warning');
    return true;
  }
}

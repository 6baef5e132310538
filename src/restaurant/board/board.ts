import { showWhileSending, showWhileWaiting } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { mayBeCarriedOut } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { orders } from '@/restaurant/order/orderStore';
import { questions } from '@/restaurant/order/waiterQuestions';
import { tills } from '@/restaurant/payment/paymentStore';
import { commands, PATIENCE, UNANSWERED } from '@/restaurant/shared/restaurantCalls';
import {
  type House,
  needs,
  ownHall,
  prints,
  readHouse,
  readRest,
  renewHouse,
} from '@/restaurant/shared/restaurantData';
import type { Hall, Table } from '@/restaurant/shared/types';
import { coverOf, isSameBill, openHalls, withOrders } from './boardTables';
import type { Wanted } from './tableSearch';

const CHANGED = 'Masadaki sipariş bu arada değişti, işlem yapılmadı.';
const UNREAD = 'Masalar okunamadı, işlem yapılmadı. Tekrar deneyin.';

/** The halls with their tables, as they are now. */
export class Board {
  readonly stage = new Observable<'loading' | 'failed' | 'empty' | 'open'>('loading');
  readonly halls = new Observable<readonly Hall[]>([]);
  /** The hall that is shown. */
  readonly place = new Observable(0);
  /** Orders couldn't be read for a while: what is shown may be old. */
  readonly isOld = new Observable(false);
  readonly isGateShown = new Observable(false);
  /** The table that is being moved. */
  readonly moving = new Observable<Table | undefined>(undefined);
  readonly isBusy = new Observable(false);
  /** The last move from or to each table: who opens one reads what has come of it. */
  readonly moved = new Map<string, Promise<void>>();
  /** The table or account that was searched for. */
  readonly wanted = new Observable<Wanted | undefined>(undefined);
  /** Orders that were typed on this device and that the kitchen may not have. */
  readonly orders = orders();
  /** Payments that this device has sent and that may not be booked. */
  readonly tills = tills();
  house!: House;
  /** Answers can overtake each other: each hall shows the one that was asked for last. */
  private asked = 0;
  private readonly shown = new Map<Key, number>();

  constructor(readonly app: AppServices) {}

  get hall(): Hall {
    return this.halls.get()[this.place.get()]!;
  }

  async load(): Promise<void> {
    this.stage.set('loading');
    const house = await readHouse(this.app);
    // After "Tekrar Dene" two answers are awaited: the first one counts.
    if (this.house) return;
    if (!house) return this.stage.set('failed');
    this.house = house;
    const halls = openHalls(house.halls);
    this.halls.set(halls);
    if (!halls.length) return this.stage.set('empty');
    this.place.set(halls.indexOf(ownHall(halls)!));
    this.isGateShown.set(house.par.waiterGate);
    await this.findLeft();
    await this.refresh();
    this.stage.set('open');
    void readRest(house);
  }

  refresh(how: { silent?: boolean; emptied?: Key } = {}): Promise<boolean> {
    return this.read(this.hall._key, how);
  }

  /** Orders that an earlier run of the app has left wait where they were. */
  private async findLeft(): Promise<void> {
    const { house } = this;
    const halls = this.halls.get();
    const tables = halls.flatMap(hall =>
      hall.__masalar.map(table => ({ house, hall, table, kind: 'table' as const, cover: coverOf(hall) })),
    );
    const counter = { house, hall: ownHall(halls)!, kind: 'counter' as const };
    await this.orders.bringBack([...tables, counter], this.app, questions);
  }

  async refreshAll(): Promise<void> {
    await Promise.all(this.halls.get().map(hall => this.read(hall._key, {})));
  }

  /** A table as it was last read. */
  at({ _key }: Table): Table {
    const tables = this.halls.get().flatMap(hall => hall.__masalar);
    return tables.find(table => sameKey(table._key, _key))!;
  }

  /** A table as it is by now; undefined when nobody answers. */
  async now(table: Table): Promise<Table | undefined> {
    return (await this.read(table._key_rst_salon, {})) ? this.at(table) : undefined;
  }

  /** False when nobody has answered. */
  private async read(
    _key: Key,
    { silent = false, emptied }: { silent?: boolean; emptied?: Key },
  ): Promise<boolean> {
    const mine = ++this.asked;
    const outcome = await commands(this.app).hall(_key, silent);
    if (mine < (this.shown.get(_key) ?? 0)) return true;
    this.isOld.set(outcome.state !== 'done');
    if (outcome.state !== 'done') return false;
    this.shown.set(_key, mine);
    const orders = outcome.reply.result?.__siparisler ?? [];
    for (const { _key_rst_masa } of orders) this.orders.served.delete(keyText(_key_rst_masa));
    const halls = this.halls.get().map(hall => {
      return sameKey(hall._key, _key) ? withOrders(hall, orders, emptied) : hall;
    });
    if (halls.some((hall, at) => hall !== this.halls.get()[at])) this.halls.set(halls);
    // The server answers, so this is the time to look what became of calls that got no answer.
    void this.orders.look();
    void this.tills.look();
    void renewHouse(this.app, this.house);
    return true;
  }

  go(place: number): void {
    this.place.set(place);
    void this.refresh();
  }

  /** Lets a waiter in by the code; a wrong one leaves nobody logged in. */
  async enter(code: string): Promise<string | undefined> {
    if (!(await needs(this.house, 'waiters'))) return '';
    const waiter = this.house.waiters.find(one => String(one.kodu) === code);
    this.house.waiter.set(waiter?._key ?? '');
    if (!waiter) {
      this.app.showMessage('Garson kodu sistemde tanımlı değil!', 'Warning');
      return '';
    }
    this.isGateShown.set(false);
    // The code is a password: neither the bar nor its log shows it.
    this.app.showMessage(`••••${translate._(' kodlu garson giriş yaptı.')}`, 'Success');
    return undefined;
  }

  /**
   * Waits for an order that is being sent to the table. Arriving after the table was moved or cancelled, it would
   * open a new bill there.
   */
  private arrived(table: Table): Promise<void> {
    return this.orders.waiting.until(waiting => waiting[keyText(table._key)] !== 'sending');
  }

  /**
   * These tables as they are by now, if the same guests still sit there; else the waiter is told. The server knows
   * tables only: it moves and cancels whatever order stands there by then.
   */
  async still(...seen: Table[]): Promise<Table[]> {
    const reads = Promise.all(seen.map(table => this.now(table)));
    const now = await showWhileWaiting(reads);
    const tables = now.filter(table => table !== undefined);
    const isRead = tables.length === seen.length;
    if (isRead && tables.every(({ order }, at) => sameKey(order?._key, seen[at]!.order?._key))) return tables;
    this.app.showMessage(isRead ? CHANGED : UNREAD, 'Warning');
    return [];
  }

  move(to: Table): Promise<void> {
    const from = this.moving.get()!;
    // So that another tap, while the answer is awaited, isn't a second move.
    this.moving.set(undefined);
    const moved = this.join(from, to);
    for (const { _key } of [from, to]) this.moved.set(keyText(_key), moved);
    return moved;
  }

  private async join(from: Table, to: Table): Promise<void> {
    await this.arrived(from);
    if (!(await this.still(from, to)).length) return;
    const outcome = await showWhileSending(commands(this.app).moveTable(from._key, to._key));
    const moved = outcome.state === 'done';
    if (moved) this.app.showMessage('Masa taşıma işlemi tamamlandı!', 'Success');
    const read = this.refresh({ emptied: moved ? from._key : undefined });
    // With an answer the waiter needn't wait for the board: he can move the next table meanwhile.
    if (!mayBeCarriedOut(outcome)) return;
    await read;
    this.app.showMessage(UNANSWERED, 'Warning');
  }

  /** False: its guests have another bill by now than the waiter has read. */
  async cancel(table: Table, iptalnedeni: string): Promise<boolean> {
    await this.arrived(table);
    const [now] = await this.still(table);
    if (!now) return true;
    if (!isSameBill(now.order, table.order)) return false;
    const params = {
      _key_rst_masa: table._key,
      iptalnedeni,
      siparisturu: 'M',
      ...prints(this.house),
      _key_rst_salon: table._key_rst_salon,
    };
    const outcome = await showWhileSending(this.app.callServer('rst_masa_iptal', { params }, PATIENCE));
    const cancelled = outcome.state === 'done';
    if (cancelled) this.app.showMessage(outcome.reply.msg ?? 'Masa iptal edildi.', 'Success');
    await this.refresh({ emptied: cancelled ? table._key : undefined });
    if (mayBeCarriedOut(outcome)) this.app.showMessage(UNANSWERED, 'Warning');
    return true;
  }
}

import { showWhileSending, showWhileWaiting } from '@/core/infoPanel';
import { keyNumber, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { OpenOrder, TableOrderLine } from '@/core/records/restaurant';
import { type CallOutcome, mayBeCarriedOut } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { linesOfPerson, withOrder } from '@/restaurant/board/boardTables';
import { KitchenNotes } from '@/restaurant/order/kitchenNotes';
import { CHANGE_OPTIONS, NO_ANSWER_TEXT, restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';
import { runUnlessBusy } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Table } from '@/restaurant/shared/types';
import { fetchTableLines } from './unpaidLines';

export interface OpenTableParams {
  restaurantData: RestaurantData;
  hall: Hall;
  table: Table;
  title: string;
  halls: readonly Hall[];
  /** Ends when an order that is being moved from or to this table has arrived. */
  moved?: Promise<void>;
}

/** A table with its open order. Changes are sent to the server at once, and the table is read again after each. */
export class OpenTable {
  readonly stage = new Observable<'loading' | 'failed' | 'ready'>('loading');
  /** All unpaid lines of the table. */
  readonly allLines = new Observable<readonly TableOrderLine[]>([]);
  /** Lines of the bill that is shown. */
  readonly shownLines = new Observable<readonly TableOrderLine[]>([]);
  readonly table: Observable<Table>;
  /** Number of the person whose bill is shown, 0 for all. */
  readonly person = new Observable(0);
  readonly isBusy = new Observable(false);
  /** Lines that were picked to be moved; undefined while none are being moved. */
  readonly pickedLines = new Observable<readonly TableOrderLine[] | undefined>(undefined);
  /** What the kitchen was told about each line. */
  readonly notes = new KitchenNotes();
  private reloadCount = 0;
  /** The last reading after something was done to the table, and whether it came to something. */
  private lastReload = Promise.resolve(false);

  constructor(
    readonly screenParams: OpenTableParams,
    readonly app: AppServices,
    /** The order is paid, moved or cancelled: nothing is left to show. */
    private readonly onOrderGone: () => void,
  ) {
    this.table = new Observable(screenParams.table);
  }

  get restaurantData(): RestaurantData {
    return this.screenParams.restaurantData;
  }
  get order(): OpenOrder {
    return this.table.get().order!;
  }

  /** Reads the table, once an order that is being moved from or to it has arrived. */
  async loadAfterMove(): Promise<void> {
    await this.screenParams.moved;
    await this.reload();
  }

  /** Reads the table after a change; see `refresh`. */
  reload(): Promise<boolean> {
    this.reloadCount++;
    this.lastReload = this.refresh();
    return this.lastReload;
  }

  /**
   * Waits until the table was read after the last change, and reads it once more if that failed. False without an
   * answer, or if its order has gone.
   */
  ensureReloaded(): Promise<boolean> {
    return showWhileWaiting(this.lastReload.then(isRead => isRead || this.reload()));
  }

  /**
   * Fetches the table's order and unpaid lines, and shows them. False if the server doesn't answer or refuses; what was
   * there stays on the screen. False also if the table has no order any more: then calls `onOrderGone`, which closes
   * the screen.
   */
  async refresh(silent = false): Promise<boolean> {
    const mine = this.reloadCount;
    const { hall } = this.screenParams;
    const { _key } = this.table.get();
    const [now, lines] = await Promise.all([
      restaurantCalls(this.app).fetchHallOrders(hall._key, silent),
      fetchTableLines(this.app, _key, { silent, ms: 20_000 }),
    ]);
    if (mine !== this.reloadCount) return this.lastReload;
    if (now.state !== 'done' || !lines) {
      // The failure is only shown where there is nothing else.
      if (this.stage.get() === 'loading') this.stage.set('failed');
      return false;
    }
    const order = now.reply.result?.__siparisler?.find(one => sameKey(one._key_rst_masa, _key));
    if (!order) {
      this.onOrderGone();
      return false;
    }
    this.table.set(withOrder(this.table.get(), order));
    this.allLines.set(lines);
    // A colleague may have taken some of them back meanwhile.
    const isPicked = (line: TableOrderLine) =>
      this.pickedLines.get()!.some(one => sameKey(one._key, line._key));
    if (this.pickedLines.get()) this.pickedLines.set(lines.filter(isPicked));
    void this.notes.fetchNames(this.app, lines);
    // The person whose bill was shown may have paid: then all lines are shown.
    const person = this.person.get();
    this.selectPerson(lines.some(line => Number(line.kisino) === person) ? person : 0);
    this.stage.set('ready');
    return true;
  }

  /** Shows the lines of a person's bill, of all if it is 0. */
  private selectPerson(person: number): void {
    this.person.set(person);
    this.shownLines.set(linesOfPerson(this.allLines.get(), person));
  }

  /** Shows a person's bill at once, then reads the table again. */
  showPerson(person: number): void {
    this.selectPerson(person);
    void this.reload();
  }

  /**
   * Sends a change without asking, reads the table again and tells the waiter the outcome. Returns whether the server
   * has confirmed it. While another change is running, sends nothing and returns false. `said`: told after a success in
   * place of the server's message.
   */
  async sendChange(send: () => Promise<CallOutcome>, said?: string): Promise<boolean> {
    const outcome = await runUnlessBusy(this.isBusy, async () => {
      const answer = await showWhileSending(send());
      if (answer.state === 'done')
        this.app.showMessage(said ?? (answer.reply.msg || 'Kaydedildi.'), 'Success');
      await this.reload();
      if (mayBeCarriedOut(answer)) this.app.showMessage(NO_ANSWER_TEXT, 'Warning');
      return answer;
    });
    return outcome?.state === 'done';
  }

  /**
   * Gives a discount in percent on the whole bill of the person to whom the first of these lines belongs, in place of
   * an earlier one. Tells the waiter the outcome, and returns whether the server has confirmed it.
   */
  sendDiscount([line]: readonly TableOrderLine[], indirimorani: string | number): Promise<boolean> {
    const params = {
      indirimorani,
      _key_rst_masa: this.table.get()._key,
      kisino: Number(line!.kisino),
      _key_rst_garson: keyNumber(this.restaurantData.waiter.get()),
      fromMobile: true,
    };
    return this.sendChange(() => this.app.callServer('rst_indirim_uygula', { params }, CHANGE_OPTIONS));
  }

  /** Picks a line to be moved, or takes it out of the picked ones. */
  togglePicked(line: TableOrderLine): void {
    const picked = this.pickedLines.get() ?? [];
    const others = picked.filter(one => !sameKey(one._key, line._key));
    this.pickedLines.set(others.length < picked.length ? others : [...picked, line]);
  }
}

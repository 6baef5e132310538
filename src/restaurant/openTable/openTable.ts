import { showWhileSending, showWhileWaiting } from '@/core/infoPanel';
import { keyNumber, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { OpenOrder, TableOrderLine } from '@/core/records/restaurant';
import { type CallOutcome, mayBeCarriedOut } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { withOrder } from '@/restaurant/board/boardTables';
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
  /** Ends when another table's order has come here, or this one has gone. */
  moved?: Promise<void>;
}

/** A table with its open order. Every change goes to the server first and is read back from there. */
export class OpenTable {
  readonly stage = new Observable<'loading' | 'failed' | 'ready'>('loading');
  /** All lines of the table, and those of the bill that is shown. */
  readonly allLines = new Observable<readonly TableOrderLine[]>([]);
  readonly shownLines = new Observable<readonly TableOrderLine[]>([]);
  readonly table: Observable<Table>;
  /** Whose bill is shown; 0 for everybody's. */
  readonly person = new Observable(0);
  readonly isBusy = new Observable(false);
  /** Lines that were picked to be moved; undefined while nobody moves any. */
  readonly pickedLines = new Observable<readonly TableOrderLine[] | undefined>(undefined);
  /** What the kitchen was told about a line, in words. */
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

  /** The first reading waits for a move that is on its way; "Tekrar Dene" does not. */
  async loadAfterMove(): Promise<void> {
    await this.screenParams.moved;
    await this.reload();
  }

  /** Reads the table after something was done to it. */
  reload(): Promise<boolean> {
    this.reloadCount++;
    this.lastReload = this.refresh();
    return this.lastReload;
  }

  /**
   * Waits until the table was read after all that was done to it: the account that was chosen a moment ago has its own
   * discount. False: nobody answers.
   */
  ensureReloaded(): Promise<boolean> {
    return showWhileWaiting(this.lastReload.then(isRead => isRead || this.reload()));
  }

  /** `silent`: called every few seconds, and not each failure is worth a message. */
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
      // What was read before stays on the screen. The failure is only shown where there is nothing else.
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

  private selectPerson(person: number): void {
    const all = this.allLines.get();
    this.person.set(person);
    this.shownLines.set(person ? all.filter(line => Number(line.kisino) === person) : all);
  }

  /** Shows a person's bill at once, then reads the table again. */
  showPerson(person: number): void {
    this.selectPerson(person);
    void this.reload();
  }

  /** Sends a change, and reads the table again whatever the answer was. True: it was done. */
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

  /** On the bill of these lines, also when the table has others by now. */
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

  togglePicked(line: TableOrderLine): void {
    const picked = this.pickedLines.get() ?? [];
    const others = picked.filter(one => !sameKey(one._key, line._key));
    this.pickedLines.set(others.length < picked.length ? others : [...picked, line]);
  }
}

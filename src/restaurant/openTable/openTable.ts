import { showWhileSending, showWhileWaiting } from '@/core/infoPanel';
import { keyNumber, sameKey } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { OpenOrder, TableOrderLine } from '@/core/records/restaurant';
import { type CallOutcome, mayBeCarriedOut } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { occupied } from '@/restaurant/board/boardTables';
import { NoteNames } from '@/restaurant/order/kitchenNotes';
import { commands, PATIENCE, UNANSWERED } from '@/restaurant/shared/restaurantCalls';
import type { House } from '@/restaurant/shared/restaurantData';
import { alone } from '@/restaurant/shared/runUnlessBusy';
import type { Hall, Table } from '@/restaurant/shared/types';
import { readTable } from './unpaidLines';

export interface TableOpening {
  house: House;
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
  readonly all = new Observable<readonly TableOrderLine[]>([]);
  readonly lines = new Observable<readonly TableOrderLine[]>([]);
  readonly table: Observable<Table>;
  /** Whose bill is shown; 0 for everybody's. */
  readonly person = new Observable(0);
  readonly isBusy = new Observable(false);
  /** Lines that were picked to be moved; undefined while nobody moves any. */
  readonly picked = new Observable<readonly TableOrderLine[] | undefined>(undefined);
  /** What the kitchen was told about a line, in words. */
  readonly notes = new NoteNames();
  private newest = 0;
  /** The last reading after something was done to the table, and whether it came to something. */
  private reading = Promise.resolve(false);

  constructor(
    readonly opening: TableOpening,
    readonly app: AppServices,
    /** The order is paid, moved or cancelled: nothing is left to show. */
    private readonly onFree: () => void,
  ) {
    this.table = new Observable(opening.table);
  }

  get house(): House {
    return this.opening.house;
  }
  get order(): OpenOrder {
    return this.table.get().order!;
  }

  /** The first reading waits for a move that is on its way; "Tekrar Dene" does not. */
  async begin(): Promise<void> {
    await this.opening.moved;
    await this.load();
  }

  /** Reads the table after something was done to it. */
  load(): Promise<boolean> {
    this.newest++;
    this.reading = this.read();
    return this.reading;
  }

  /**
   * Waits until the table was read after all that was done to it: the account that was chosen a moment ago has its own
   * discount. False: nobody answers.
   */
  isRead(): Promise<boolean> {
    return showWhileWaiting(this.reading.then(isRead => isRead || this.load()));
  }

  /** `silent`: called every few seconds, and not each failure is worth a message. */
  async read(silent = false): Promise<boolean> {
    const mine = this.newest;
    const { hall } = this.opening;
    const { _key } = this.table.get();
    const [now, lines] = await Promise.all([
      commands(this.app).hall(hall._key, silent),
      readTable(this.app, _key, { silent, ms: 20_000 }),
    ]);
    if (mine !== this.newest) return this.reading;
    if (now.state !== 'done' || !lines) {
      // What was read before stays on the screen. The failure is only shown where there is nothing else.
      if (this.stage.get() === 'loading') this.stage.set('failed');
      return false;
    }
    const order = now.reply.result?.__siparisler?.find(one => sameKey(one._key_rst_masa, _key));
    if (!order) {
      this.onFree();
      return false;
    }
    this.table.set(occupied(this.table.get(), order));
    this.all.set(lines);
    // A colleague may have taken some of them back meanwhile.
    const isPicked = (line: TableOrderLine) => this.picked.get()!.some(one => sameKey(one._key, line._key));
    if (this.picked.get()) this.picked.set(lines.filter(isPicked));
    void this.notes.read(this.app, lines);
    // The person whose bill was shown may have paid: then all lines are shown.
    const person = this.person.get();
    this.choose(lines.some(line => Number(line.kisino) === person) ? person : 0);
    this.stage.set('ready');
    return true;
  }

  private choose(person: number): void {
    const all = this.all.get();
    this.person.set(person);
    this.lines.set(person ? all.filter(line => Number(line.kisino) === person) : all);
  }

  /** Shows a person's bill at once, then reads the table again. */
  show(person: number): void {
    this.choose(person);
    void this.load();
  }

  /** Sends a change, and reads the table again whatever the answer was. True: it was done. */
  async change(send: () => Promise<CallOutcome>, said?: string): Promise<boolean> {
    const outcome = await alone(this.isBusy, async () => {
      const answer = await showWhileSending(send());
      if (answer.state === 'done')
        this.app.showMessage(said ?? (answer.reply.msg || 'Kaydedildi.'), 'Success');
      await this.load();
      if (mayBeCarriedOut(answer)) this.app.showMessage(UNANSWERED, 'Warning');
      return answer;
    });
    return outcome?.state === 'done';
  }

  /** On the bill of these lines, also when the table has others by now. */
  discount([line]: readonly TableOrderLine[], indirimorani: string | number): Promise<boolean> {
    const params = {
      indirimorani,
      _key_rst_masa: this.table.get()._key,
      kisino: Number(line!.kisino),
      _key_rst_garson: keyNumber(this.house.waiter.get()),
      fromMobile: true,
    };
    return this.change(() => this.app.callServer('rst_indirim_uygula', { params }, PATIENCE));
  }

  pick(line: TableOrderLine): void {
    const picked = this.picked.get() ?? [];
    const others = picked.filter(one => !sameKey(one._key, line._key));
    this.picked.set(others.length < picked.length ? others : [...picked, line]);
  }
}

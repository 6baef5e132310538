import { isYes } from '@/core/flags';
import { hasKey, type Key, sameKey } from '@/core/keys';
import type { Observable } from '@/core/observable';
import type { OpenOrder } from '@/core/records/restaurant';
import type { AppServices } from '@/framework/appServices';
import { withOrder, withoutOrder } from '@/restaurant/board/boardTables';
import { restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { OrderPlace } from './orderEntry';
import { linesToSend, type OrderLine } from './orderLine';

export const UNSENT = 'Bağlantı yok, sipariş gönderilmedi.';
const UNREAD = 'Masa okunamadı, sipariş gönderilmedi. Tekrar deneyin.';

/**
 * Returns the persons whose bill was printed although these lines are for them: ["1", "3"]. Those bills have to be
 * cancelled before the lines can be sent.
 */
export const printedBillsOf = (order: OpenOrder | undefined, lines: readonly OrderLine[]): string[] =>
  [...new Set(linesToSend(lines).map(line => line.kisino))]
    .filter(person => isYes(order?.[`hesapalindi${person}`]))
    .sort();

/**
 * The table that dishes are typed for. Colleagues may move it meanwhile, have it paid, or print its bills. Without a
 * table, as over the counter, nothing is fetched.
 */
export class OrderTable {
  /** Key of the open order that the table had when the first dish was entered, "" for none. */
  initialOrder: Key = '';

  /** `onOtherOrder`: called when the table has another open order than before. */
  constructor(
    private readonly place: Observable<OrderPlace>,
    private readonly app: AppServices,
    private readonly onOtherOrder: () => void,
  ) {}

  /**
   * Fetches the table's open order and takes it over. Returns "", or if the server doesn't answer or refuses, a text
   * for the waiter, which isn't shown yet.
   */
  async refresh(): Promise<string> {
    const place = this.place.get();
    const { hall, table, kind } = place;
    if (kind !== 'table') return '';
    const answer = await restaurantCalls(this.app).fetchHallOrders(hall._key, true);
    if (answer.state !== 'done') return answer.state === 'unknown' && answer.unsent ? UNSENT : UNREAD;
    const now = answer.reply.result;
    // Something was done here while the table was being read: that is newer than the answer.
    if (!now || this.place.get() !== place) return '';
    const order = now.__siparisler?.find(one => sameKey(one._key_rst_masa, table!._key));
    if (!sameKey(order?._key, table!.order?._key)) {
      // A colleague has opened the new table first: it has the same guests, so this order belongs there too.
      if (order && !table!.order && !this.hasOtherOrder) this.initialOrder = order._key;
      this.onOtherOrder();
    }
    this.place.set({ ...place, table: order ? withOrder(table!, order) : withoutOrder(table!) });
    return '';
  }

  /** Whether the table has another open order than when the first dish was entered: the guests may have changed. */
  get hasOtherOrder(): boolean {
    const { table, kind } = this.place.get();
    return kind === 'table' && !sameKey(this.initialOrder, table?.order?._key);
  }

  /** Changes fields of the table's open order in memory, after the server has changed them. */
  private noteOrder(change: Partial<OpenOrder>): void {
    const place = this.place.get();
    const { table } = place;
    if (table)
      this.place.set({ ...place, table: { ...table, order: { ...table.order, ...change } as OpenOrder } });
  }

  /** Notes the open order to which the server has added the dishes. */
  noteStoredOrder(order: Key): void {
    if (!hasKey(order)) return;
    this.initialOrder = order;
    this.noteOrder({ _key: order });
  }

  printedBills = (lines: readonly OrderLine[]): string[] =>
    printedBillsOf(this.place.get().table?.order, lines);

  /**
   * Cancels, without asking, the printed bills of the persons who have ordered again; their dishes stay. True if there
   * are none. False if one couldn't be cancelled, which the waiter was told; those before it stay cancelled.
   */
  async cancelPrintedBills(lines: readonly OrderLine[]): Promise<boolean> {
    const order = this.place.get().table?.order;
    for (const person of this.printedBills(lines)) {
      const outcome = await restaurantCalls(this.app).cancelPrintedBill(order!._key, Number(person));
      if (outcome.state !== 'done') return false;
      this.noteOrder({ [`hesapalindi${person}`]: 'H' });
    }
    return true;
  }
}

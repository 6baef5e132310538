import type { SearchResult } from '@/framework/sending/sendOnce';
import { systemMayResend } from '@/platform/network';
import type { SentOrder } from './orderRequests';

/**
 * Orders that the network may have sent twice. Each is looked up until the server can tell, also by later runs of the
 * app, and the waiter is warned once.
 */
export class PossibleDuplicates {
  /** Those that are still to be checked. The caller stores them on the device. */
  orders: readonly SentOrder[] = [];

  /**
   * `search`: looks for a request on the server; undefined if that can't be found out now. `onDuplicate`: called when
   * the server has one twice.
   */
  constructor(
    private readonly search: (sent: SentOrder, isStored: boolean) => Promise<SearchResult | undefined>,
    private readonly onChanged: () => void,
    private readonly onDuplicate: () => void,
  ) {}

  /**
   * Notes that a request is about to be sent, in place of an earlier try. The server can get it twice if the browser
   * repeats the call, or if we send it again after a lost answer.
   */
  noteSending(sent: SentOrder | undefined, earlierTry: SentOrder | undefined): void {
    const others = this.orders.filter(({ at }) => at !== sent?.at && at !== earlierTry?.at);
    this.orders = sent && (systemMayResend || earlierTry?.at === sent.at) ? [...others, sent] : others;
  }

  /**
   * Looks for a request on the server. `matches` is empty if it isn't there; undefined if that can't be found out now.
   * `isStored`: it is there, and the question is whether it is there twice; once that was answered, `matches` is always
   * empty.
   */
  async find(sent: SentOrder, isStored = false): Promise<SearchResult | undefined> {
    const before = this.orders;
    const others = () => this.orders.filter(({ at }) => at !== sent.at);
    if (isStored && others().length === before.length) return { matches: [] };
    if (isStored) this.orders = others();
    const found = await this.search(sent, isStored);
    if (isStored && !found) this.orders = [...this.orders, sent];
    if (!isStored && found?.matches.length) this.orders = others();
    if (this.orders !== before) this.onChanged();
    return found;
  }

  /**
   * Looks on the server whether any of the `orders` is there twice, and calls `onDuplicate` for each that is. Leaves
   * out the one whose answer is still awaited. Those that can't be checked now stay for the next time.
   */
  async check(isAwaited: (sent: SentOrder) => boolean): Promise<void> {
    for (const order of this.orders) {
      const found = !isAwaited(order) && (await this.find(order, true));
      if (found && found.matches.length > 1) this.onDuplicate();
    }
  }
}

import type { Key } from '@/core/keys';
import { Observable } from '@/core/observable';
import type { AppServices } from '@/framework/appServices';
import type { PendingRequest, SearchResult, StoredResult } from '@/framework/sending/sendOnce';
import { deleteTerminalPayment, terminalBillId } from '@/restaurant/payment/chargedCards';
import type { OrderPlace } from './orderEntry';
import { type OrderLine, totalText } from './orderLine';
import type { SentOrder } from './orderRequests';
import { type OrderDependencies, PendingOrder } from './pendingOrder';

/**
 * Lines of a sale over the counter, which are stored together with their payment. The payment screen calls these
 * functions.
 */
export interface SaleToPay {
  /** When its first dish was entered: stays the same however often the payment screen is opened for it. */
  begunAt: number;
  lines: readonly OrderLine[];
  /** Locks the lines while the payment is sent: until `finishPaying` they can't be sold again. */
  startPaying(): void;
  /** Stores on the device what is being sent, before it is sent. Without an argument: nothing is pending any more. */
  notePending(sent?: PendingRequest): Promise<void>;
  /**
   * Looks for the sale on the server. `isStored`: it is there, and the question is whether it is there twice. Undefined
   * if nobody can tell.
   */
  findStored(isStored?: boolean): Promise<SearchResult | undefined>;
  /** Called when the server has stored the sale under this key. */
  noteStored(key?: Key): void;
  /**
   * Called when the payment has ended. `isPaid`: sale and payment are stored. Else `problem` says why not, or that
   * nobody knows.
   */
  finishPaying(isPaid: boolean, problem: string): void;
}

/** What a sale needs, besides what each order does. */
export interface SaleDependencies extends OrderDependencies {
  /** Returns the other sales at this counter. */
  otherSales?(): readonly CounterSale[];
}

/**
 * A sale over the counter: what one guest buys, and pays at once. The server stores it together with its payment.
 */
export class CounterSale extends PendingOrder {
  /** Counts the sales that were stored from here. When it grows, the next guest's sale begins. */
  readonly storedSales = new Observable(0);
  /** Key of the last sale that was stored from here, so that the next one of the same amount isn't taken for it. */
  private lastSaleKey: Key = '';
  /** Whether the payment screen is open, or is being opened. */
  readonly isBeingPaid = new Observable(false);
  protected override readonly texts = {
    duplicates: 'Ağ tahsilatı iki kez iletti, iki kez kaydedilmiş görünüyor. Fazlasını iptal edin.',
    missing: 'Satış kaydedilmemiş, tahsilatı yeniden girin.',
  };

  constructor(
    place: OrderPlace,
    app: AppServices,
    private readonly dependencies: SaleDependencies,
  ) {
    super(place, app, dependencies);
  }

  /** Returns the other sales at this counter. */
  private get otherSales(): readonly CounterSale[] {
    return this.dependencies.otherSales?.() ?? [];
  }

  protected override requestsLike({ lines }: Pick<SentOrder, 'lines'>): readonly CounterSale[] {
    const isEqual = ({ sentOrder }: CounterSale) =>
      sentOrder && totalText(sentOrder.lines) === totalText(lines);
    return this.otherSales.filter(isEqual);
  }

  /**
   * Notes the key under which the server has stored this sale, here and in the drafts of other guests' sales of the
   * same amount, so that none of those takes this record for its own.
   */
  private noteSaleStored = (key: Key = ''): void => {
    this.lastSaleKey = key;
    for (const other of this.sentOrder ? this.requestsLike(this.sentOrder) : []) {
      other.sentOrder = { ...other.sentOrder!, known: [...other.sentOrder!.known, key] };
      void other.saveDraft();
    }
  };

  /**
   * Returns a sale over the counter, ready to be paid. Before that finds out what has become of an earlier payment
   * without an answer, and may ask the waiter. Undefined if that isn't known or nothing can be sold, after telling him;
   * also, without a word, while the sale is being paid.
   */
  async prepareSale(): Promise<SaleToPay | undefined> {
    await this.restored;
    // Only wait for the look at the last sale if we don't know whether it is stored: else the next guest would wait
    // for nothing.
    if (this.state.get() === 'unknown') await this.runningCheck;
    if (this.state.get() === 'sending') return undefined;
    if (this.sentOrder) {
      const { sentOrder } = this;
      const sendResult = await this.sendOrFind(async () => undefined);
      if (this.sentOrder !== sentOrder) return this.prepareSale();
      if (sendResult.state === 'unknown')
        return this.reportProblem('Önceki tahsilatın kaydedilip kaydedilmediği bilinmiyor.');
      this.state.set('typing');
      if (sendResult.state === 'stored') {
        await this.finishFound(sendResult);
        // If the company asks for the guest's account first, the lines that were added since belong to the next guest:
        // don't charge them to the last one's account.
        if (!this.lines.get().length || this.place.restaurantData.parameters.asksForInfoFirst)
          return undefined;
      } else await this.notePending();
    }
    const lines = await this.ensureSendable();
    let out: SentOrder | undefined;
    /** It learns meanwhile which records are other guests' sales. */
    const now = () => (out && this.sentOrder?.at === out.at ? this.sentOrder : out);
    const notePending = async (sent?: PendingRequest) => {
      this.state.set(sent ? 'sending' : 'typing');
      const guests = [this, ...this.otherSales];
      const known = now()?.known ?? guests.map(guest => guest.lastSaleKey);
      out = sent && { at: sent.at, until: sent.until, lines: lines!, known, order: '' };
      await this.notePending(out);
    };
    const startPaying = () => this.state.set('sending');
    const findStored = async (isStored?: boolean) => {
      const sent = now();
      return sent && this.possibleDuplicates.find(sent, isStored);
    };
    return (
      lines && {
        begunAt: this.begunAt,
        lines,
        startPaying,
        notePending,
        findStored,
        noteStored: this.noteSaleStored,
        finishPaying: this.finishSale,
      }
    );
  }

  /** Removes what was sold, tells the waiter, and `storedSales` grows. */
  protected override async finishFound({ reply }: StoredResult): Promise<void> {
    this.noteSaleStored(reply.key);
    // The next sale can go on under the same name.
    await deleteTerminalPayment(terminalBillId(String(this.begunAt), 0));
    this.showMessage('Önceki satış kaydedilmiş.', 'Success');
    this.finishSale(true);
  }

  /**
   * If `isPaid`, removes what was sold, and `storedSales` grows, so that the next guest's sale begins. Else the lines
   * stay, with `problem` shown above them.
   */
  private finishSale = (isPaid: boolean, problem = ''): void => {
    if (isPaid) this.removeStoredLines();
    else this.problem.set(problem);
    if (this.state.get() === 'sending') this.state.set(this.sentOrder ? 'unknown' : 'typing');
    if (isPaid) this.storedSales.set(this.storedSales.get() + 1);
  };
}

/** The counter, in place of a table. */
export type CounterPlace = OrderPlace & { kind: 'counter' };

/** Creates the order of a place, which begins to restore its draft. */
export function createOrder(
  place: CounterPlace,
  app: AppServices,
  dependencies: SaleDependencies,
): CounterSale;
export function createOrder(
  place: OrderPlace,
  app: AppServices,
  dependencies: SaleDependencies,
): PendingOrder;
export function createOrder(
  place: OrderPlace,
  app: AppServices,
  dependencies: SaleDependencies,
): PendingOrder {
  const Order = place.kind === 'counter' ? CounterSale : PendingOrder;
  return new Order(place, app, dependencies);
}

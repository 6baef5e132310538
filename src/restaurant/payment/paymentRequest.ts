import { isYes } from '@/core/flags';
import { showWhileSending } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import {
  fetchRequestState,
  type OnceRequest,
  type PendingRequest,
  type SearchResult,
  type SendResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { fetchUnpaidOf } from '@/restaurant/openTable/unpaidLines';
import { ORDER_METHODS } from '@/restaurant/order/findSentSale';
import { restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { Row } from '@/restaurant/shared/types';
import { billPrefix, type PaymentParams } from './billToPay';

/** A payment that was sent, as the device stores it. Its field names stay. */
export interface SentPayment extends PendingRequest {
  paid: string;
  due: string;
  /** Keys of the lines that it pays for, and of what had been paid in advance by then. */
  lines: readonly Key[];
  advances: readonly Key[];
}

/** Where a payment without an answer is stored on the device. */
export interface PaymentStorage {
  load(): Promise<SentPayment | undefined>;
  /** Stores it; deletes it if it is undefined. */
  save(sent?: SentPayment): Promise<void>;
}
const NO_STORAGE: PaymentStorage = { load: async () => undefined, save: async () => {} };

const SENT_TWICE = 'Ağ tahsilatı iki kez iletti, iki kez kaydedilmiş görünüyor. Fazlasını iptal edin.';

/** Sends the payment of one bill, and finds it on the server if the answer was lost. */
export class PaymentRequest {
  /** A payment that was sent and not answered. Before the next one is sent, this one is looked for. */
  readonly pending = new Observable<SentPayment | undefined>(undefined);

  /**
   * `leavesBillOpen`: whether the payment closes nothing, because it is an advance. `storage`: without it a payment
   * without an answer is known only in memory.
   */
  constructor(
    private readonly screenParams: PaymentParams,
    private readonly app: AppServices,
    private readonly askWhichRecord: (
      like: readonly Row[],
      of: string,
    ) => Promise<Row | 'missing' | undefined>,
    private readonly leavesBillOpen: () => boolean,
    private readonly storage = NO_STORAGE,
  ) {}

  /** Takes over a payment without an answer that an earlier run of the app has left. */
  async restore(): Promise<void> {
    if (!this.pending.get()) this.pending.set(await this.storage.load());
  }

  /** Notes that no payment waits for its answer any more. */
  async forget(): Promise<void> {
    this.pending.set(undefined);
    await this.storage.save();
  }

  /** How a payment without an answer is looked for, and what the waiter is told if it was stored twice. */
  private get searchOptions(): Pick<OnceRequest<SentPayment>, 'find' | 'onDuplicates'> {
    const { sale } = this.screenParams;
    return {
      find: (sent, isStored) => sale?.findStored(isStored) ?? this.findSent(sent),
      onDuplicates: () => {
        const text = billPrefix(this.screenParams) + translate._(SENT_TWICE);
        void this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
      },
    };
  }

  /**
   * Sends the payment, after `prepare` and after noting it on the device. If an earlier one without an answer is found
   * on the server, sends nothing and returns that one; asks the waiter if the search can't tell. The caller tells him
   * the outcome.
   */
  sendOrFind({
    prepare,
    send,
  }: {
    prepare(): Promise<Omit<SentPayment, 'at'> | undefined>;
    send(): Promise<CallOutcome>;
  }): Promise<SendResult> {
    const { sale, order } = this.screenParams;
    const name = billPrefix(this.screenParams);
    return sendOnce<SentPayment>({
      ...this.searchOptions,
      earlierTry: this.pending.get(),
      prepare,
      notePending: async sent => {
        this.pending.set(sent);
        await Promise.all([this.storage.save(sent), sale?.notePending(sent)]);
      },
      send: () => showWhileSending(send(), `${name}${translate._('Tahsilat gönderiliyor ...')}`),
      listMethod: sale && ORDER_METHODS.listMethod,
      askWhichRecord: like => this.askWhichRecord(like, name),
      // A closed bill can't be paid again, so sending its payment twice does no harm.
      isStoredTwice: () => !order || this.leavesBillOpen(),
    });
  }

  /**
   * Looks at the server whether the payment without an answer is stored, and returns it if that is known now; then it
   * isn't pending any more. Doesn't ask or tell the waiter.
   */
  async settle(): Promise<{ sent: SentPayment; isStored: boolean } | undefined> {
    const sent = this.pending.get();
    const found = sent && (await fetchRequestState(sent, this.searchOptions));
    if (!found || found.state === 'unknown') return undefined;
    await this.forget();
    return { sent, isStored: found.state === 'stored' };
  }

  /**
   * Looks on the server for a payment of a stored order. It counts as stored if the lines that it paid for are no
   * longer open, whoever has taken the money; money in advance if that amount has been added since. Undefined without
   * an answer.
   */
  private async findSent(sent: SentPayment): Promise<SearchResult | undefined> {
    const { table } = this.screenParams;
    const order = this.screenParams.order!;
    const own = (isThere: boolean): SearchResult => ({ matches: isThere ? [order] : [] });
    if (this.leavesBillOpen()) {
      const now = await restaurantCalls(this.app).fetchBill(order._key);
      if (now.state !== 'done') return undefined;
      const fresh = (now.reply.result?.__onodemekalemler ?? []).filter(
        line =>
          !sent.advances.some(key => sameKey(key, line._key)) &&
          toBigOrZero(line.tutari).abs().eq(toBigOrZero(sent.paid)),
      );
      return { matches: fresh };
    }
    if (!table) {
      const outcome = await this.app.callServer('rst_siparis_getir', { key: keyText(order._key) });
      return outcome.state === 'done'
        ? own(isYes(outcome.reply.result?.paketsiparisodemesialindi))
        : undefined;
    }
    const unpaid = await fetchUnpaidOf(this.app, sent.lines);
    return unpaid && own(!unpaid.length);
  }
}

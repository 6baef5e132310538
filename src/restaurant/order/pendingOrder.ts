import { showWhileSending } from '@/core/infoPanel';
import { hasKey, type Key, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { translate } from '@/core/translate';
import { checkConnection } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import {
  fetchRequestState,
  type SearchResult,
  type SendResult,
  type StoredResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import type { CoverCharge, Row, Table, TableInfo } from '@/restaurant/shared/types';
import { pickOwnSales } from './findSentSale';
import {
  type Choices,
  type DishQuestions,
  initialChoices,
  NO_EXCHANGE_RATE,
  OrderEntry,
  type OrderPlace,
} from './orderEntry';
import { linesToSend, type OrderLine, withAmounts } from './orderLine';
import { OrderRequests, type SentOrder } from './orderRequests';
import { OrderTable, UNSENT } from './orderTable';
import { PossibleDuplicates } from './possibleDuplicates';

/**
 * "typing": it can be changed. "unknown": it was sent, and nobody knows whether the kitchen has it; the lines that were
 * sent can't be changed until that is known.
 */
export type OrderState = 'typing' | 'sending' | 'unknown';

const UNKNOWN = 'Sipariş ulaştı mı bilinmiyor, kendiliğinden bakılıyor.';

/** What the device stores of an order. Its field names stay: older releases have written them. */
export interface OrderDraft {
  lines: readonly OrderLine[];
  choices: Choices;
  info?: TableInfo;
  cover?: CoverCharge;
  /** Key of the open order that the table had when this one was begun. */
  order: Key;
  sent?: SentOrder;
  doubts?: readonly SentOrder[];
  begunAt?: number;
  isUnknown: boolean;
}

/** What an order asks the waiter. */
export interface OrderDependencies extends DishQuestions {
  /** Stores the draft on the device; deletes it if it is undefined. */
  saveDraft(typed: OrderDraft | undefined): Promise<void>;
  loadDraft(): Promise<OrderDraft | undefined>;
  /** See `askWhichRecord` of `waiterQuestions`. */
  askWhichRecord(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
}

/** Returns why nothing can be ordered for a person whose bill was printed. */
const billPrintedText = (person: string): string =>
  `Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${person})`;

/**
 * An order of one table, one sale over the counter, or one for an account that nobody pays for. Its lines stay here,
 * and on the device, until the server has stored them.
 */
export class PendingOrder extends OrderEntry {
  readonly state = new Observable<OrderState>('typing');
  /** Why it wasn't sent, "" for nothing. */
  readonly problem = new Observable('');
  /**
   * The request that was sent and not answered. It stays even if it wasn't found on the server, since it can still
   * arrive.
   */
  protected sentOrder?: SentOrder;
  protected readonly possibleDuplicates = new PossibleDuplicates(
    (sent, isStored) => this.findUnambiguous(sent, isStored),
    () => void this.saveDraft(),
    () => this.warnOfDuplicates(),
  );
  /** Whether it was sent at an earlier visit and isn't in the kitchen. Other guests may sit at the table by now. */
  private isFromEarlierVisit = false;
  /** When its first dish was entered, in milliseconds. */
  protected begunAt = Date.now();
  /** How many lines of it the kitchen has. */
  private storedLineCount = 0;
  private readonly requests: OrderRequests;
  private readonly table: OrderTable;
  readonly restored: Promise<void>;
  /** Resolves when the lines of the table were read, which begins with the first dish. False if that failed. */
  private isTableRead?: Promise<boolean>;
  protected runningCheck?: Promise<void>;

  /**
   * Begins to restore the draft of an earlier visit. Stores each change of lines and choices on the device from now on.
   */
  constructor(
    place: OrderPlace,
    app: AppServices,
    private readonly questions: OrderDependencies,
  ) {
    super(place, app, questions);
    this.requests = new OrderRequests(() => this.place, app);
    // What stands there must be read again before sending.
    this.table = new OrderTable(this.currentPlace, app, () => this.requests.forgetKnownLines());
    this.restored = questions.loadDraft().then(typed => {
      this.possibleDuplicates.orders = typed?.doubts ?? [];
      if (typed?.lines.length) this.restore(typed);
    });
    const keep = () => void this.saveDraft();
    this.lines.watch(keep);
    this.choices.watch(keep);
  }

  /**
   * Called when the same place is opened again: takes over its table as it was read now. Dishes that wait there stay,
   * with the payer and cover that were entered. If they were sent before and aren't in the kitchen, the waiter is asked
   * before the next try. Does nothing while the order is being sent.
   */
  reopen(place: OrderPlace): void {
    // The order stays with the table that it was meant for: the board may show an older state.
    if (this.state.get() === 'sending') return;
    const { info, cover } = this.place;
    const waits = this.lines.get().length > 0;
    this.place = waits ? { ...place, info: place.info ?? info, cover: place.cover ?? cover } : place;
    if (waits) this.isFromEarlierVisit = !!this.sentOrder;
    else this.storedLineCount = 0;
    this.requests.forgetKnownLines();
  }

  /**
   * Called when the screen opens. If no dishes are waiting, resets quantity, waiter, price, person and guests to the
   * defaults. If they are, all stays, but a waiter who has typed his code is used for the next dishes.
   */
  startIfEmpty = (): void => {
    const first = initialChoices(this.place);
    // Whoever has typed his code may add to what a colleague has left here.
    if (this.place.restaurantData.parameters.asksForWaiterCode) this.choices.change({ waiter: first.waiter });
    if (this.lines.get().length) return;
    this.problem.set('');
    this.count.set('1');
    this.choices.set(first);
  };

  /** Takes over the table as it was just read. Does nothing while the order is being sent. */
  setTable(table: Table): void {
    if (this.state.get() !== 'sending') this.place = { ...this.place, table };
  }

  /** Reads the table again, to be called now and then while the waiter types. Shows no failures. */
  async followTable(): Promise<void> {
    if (this.state.get() === 'typing') await this.table.refresh();
  }

  /** What the waiter calls the place: "Masa 5", "Self Servis". */
  private get placeName(): string {
    const { kind, table } = this.place;
    if (kind === 'table') return `${translate._('Masa')} ${table!.masano}`;
    return translate._(kind === 'counter' ? 'Self Servis' : 'Ödenmez Fişi');
  }

  /** Shows a message that begins with the place. */
  protected showMessage(text: string, type: 'Success' | 'Warning' | 'Error'): void {
    this.app.showMessage(`${this.placeName}: ${translate._(text)}`, type);
  }

  /** Shows a warning that stays until somebody confirms it. Doesn't wait. */
  private showWarning(text: string): void {
    void this.app.askUser('Uyarı!', `${this.placeName}: ${translate._(text)}`, ['Tamam'], 'Warning');
  }

  isLocked = (line: Pick<OrderLine, 'kalemid'>): boolean =>
    this.state.get() !== 'typing' && !!this.sentOrder?.lines.some(one => one.kalemid === line.kalemid);

  /** Returns whether this is the request that was sent last and not answered. */
  private isAwaited = ({ at }: SentOrder): boolean => at === this.sentOrder?.at;

  protected onFirstDish(): void {
    this.begunAt = Date.now();
    this.table.initialOrder = this.place.table?.order?._key ?? '';
    if (this.place.kind === 'table') this.isTableRead = this.requests.ensureKnownLines();
  }

  get mayCancelBills(): boolean {
    return this.app.userSettings().hasRight('rst.rst1000.06');
  }

  /**
   * Returns why these lines can't be sent, as a text to show: there are none, no account is chosen for an order that
   * nobody pays for, a bill was printed that the user may not cancel, or a currency has no exchange rate. Undefined if
   * they can.
   */
  private refusal(lines: readonly OrderLine[]): string | undefined {
    if (!lines.length) return 'rst00023';
    if (this.place.kind === 'unpayable' && !hasKey(this.choices.get().unpayable)) return 'Ödenmez Seçilmeli!';
    const [billed] = this.table.printedBills(lines);
    if (billed && !this.mayCancelBills) return billPrintedText(billed);
    // A dish for a person whose bill was printed is entered without a rate, too: the guest would get it for 0.
    return lines.every(line => toBigOrZero(line.dovizkuru).gt(0)) ? undefined : NO_EXCHANGE_RATE;
  }

  /**
   * Waits for all prices, and returns the lines that can be sent or paid: those with a quantity above 0. May ask for
   * the number of guests. Undefined if the waiter leaves that question, or after telling him what is missing.
   */
  protected async ensureSendable(): Promise<OrderLine[] | undefined> {
    if (!(await this.waitForPrices())) return undefined;
    const lines = linesToSend(this.lines.get());
    const refusal = this.refusal(lines);
    if (refusal) this.app.showMessage(refusal, 'Warning');
    return refusal || !(await this.ensureGuestCount()) ? undefined : lines;
  }

  /**
   * Asks the waiter before an order is sent to a table where other guests may sit by now: it was sent before without
   * success, or the table has another open order than when its first dish was entered. True without asking in all other
   * cases.
   */
  private async confirmOldOrder(): Promise<boolean> {
    if (!this.isFromEarlierVisit && !this.table.hasOtherOrder) return true;
    const why =
      this.isFromEarlierVisit || !hasKey(this.table.initialOrder)
        ? 'Bu sipariş mutfağa ulaşmamış. Masa bu arada değişmiş olabilir. Şimdi gönderilsin mi?'
        : 'Masa bu arada değişmiş: ödenmiş ya da taşınmış olabilir. Sipariş yine de bu masaya gönderilsin mi?';
    const text = `${this.placeName}: ${translate._(why)}`;
    const answer = await this.app.askUser('Uyarı!', text, ['Gönder', 'Vazgeç'], 'Warning');
    if (answer === 'Gönder') this.isFromEarlierVisit = false;
    return answer === 'Gönder';
  }

  /**
   * Checks everything that could prevent sending, and returns what the device stores of the request. Reads the table,
   * asks if other guests may sit there by now, and cancels printed bills of those who order again. Undefined after
   * telling the waiter why the order can't be sent, or after his no.
   */
  private async prepareRequest(): Promise<Omit<SentOrder, 'at'> | undefined> {
    if (!(await this.ensureSendable())) return undefined;
    const { table, possibleDuplicates } = this;
    const seen = table.printedBills(this.lines.get());
    // The table is read first, which doesn't look by itself whether there is a connection again.
    await this.showWhileSending(checkConnection());
    // The guests may have paid a moment ago, and others may sit there now.
    const unread = await this.showWhileSending(table.refresh());
    if (unread) return this.reportProblem(unread);
    const [news] = table.printedBills(this.lines.get()).filter(person => !seen.includes(person));
    if (news) return this.reportProblem(billPrintedText(news));
    if (!(await this.confirmOldOrder())) return undefined;
    await possibleDuplicates.check(this.isAwaited);
    if (!(await this.showWhileSending(this.requests.ensureKnownLines()))) return this.reportProblem(UNSENT);
    if (!(await table.cancelPrintedBills(this.lines.get())))
      return this.reportProblem('Hesap geri alınamadı, sipariş gönderilmedi.');
    const lines = await this.ensureSendable();
    return lines && this.requests.describeRequest(lines);
  }

  /**
   * Sends the request that `prepare` returns, once, after noting it on the device. If an earlier one without an answer
   * has arrived, sends nothing and returns that one; asks the waiter if the search can't tell. The caller tells him the
   * outcome and removes the lines.
   */
  protected sendOrFind(prepare: () => Promise<Omit<SentOrder, 'at'> | undefined>): Promise<SendResult> {
    const earlierTry = this.sentOrder;
    let isRefused = false;
    return sendOnce<SentOrder>({
      earlierTry,
      prepare,
      notePending: sent => this.notePending(sent),
      send: async () => {
        const outcome = await this.showWhileSending(
          this.requests.sendOrder(this.sentOrder!.lines, this.choices.get()),
        );
        isRefused = outcome.state === 'refused';
        return outcome;
      },
      // The kitchen never refuses an order for being there already. So a refused one isn't there, even if a similar
      // one is.
      find: async (sent, isStored) =>
        isRefused && !earlierTry ? { matches: [] } : this.possibleDuplicates.find(sent, isStored),
      askWhichRecord: like => this.questions.askWhichRecord(like, `${this.placeName}: `),
      onDuplicates: this.warnOfDuplicates,
    });
  }

  /** What the waiter is told if the request has arrived twice, or not at all. */
  protected readonly texts = {
    duplicates:
      'Sipariş mutfakta iki kez görünüyor: ağ iki kez iletmiş olabilir. Masaya bakın, fazlaysa iade edin.',
    missing: 'Sipariş mutfağa ulaşmadı, tekrar gönderin.',
  };

  private warnOfDuplicates = (): void => this.showWarning(this.texts.duplicates);

  /** Returns other requests without an answer that the server's record of this one could also belong to. */
  protected requestsLike(_sent: SentOrder): readonly PendingOrder[] {
    return [];
  }

  /** Called when a request without an answer was found on the server: removes its lines and tells the waiter. */
  protected finishFound(result: StoredResult): Promise<void> {
    return this.finishSending(result, 'Sipariş mutfağa ulaşmış.');
  }

  /**
   * Looks for a request on the server. Undefined without an answer, or as long as a record could also belong to another
   * sale of the same amount that waits for its answer. `isStored`: it is known to be there, and only a second copy is
   * looked for.
   */
  private async findUnambiguous(sent: SentOrder, isStored: boolean): Promise<SearchResult | undefined> {
    const awaited = () => this.requestsLike(sent).filter(other => other.state.get() !== 'typing');
    // What was sent from here since then, and nobody has answered, would be taken for a double.
    const isFollowed = () => isStored && this.state.get() !== 'typing' && !this.isAwaited(sent);
    const isVague = () =>
      isFollowed() || awaited().some(other => isStored || other.state.get() === 'sending');
    if (isVague()) return undefined;
    const share = (records: Row[]) => {
      const others = awaited().map(other => other.sentOrder!);
      return isVague() ? [] : pickOwnSales(records, sent, others);
    };
    const traces = await this.requests.findSentOrder(sent, isStored, share);
    return isVague() ? undefined : traces;
  }

  /** Shows "Masa 5: Gönderiliyor ..." until the promise ends, and returns its result. */
  private showWhileSending = <T>(answer: Promise<T>): Promise<T> =>
    showWhileSending(answer, `${this.placeName}: ${translate._('Gönderiliyor ...')}`);

  /**
   * Stores on the device which request is being sent; call it before sending. Its lines can't be changed then. Without
   * an argument: no request is pending any more.
   */
  protected async notePending(sent?: SentOrder): Promise<void> {
    this.possibleDuplicates.noteSending(sent, this.sentOrder);
    this.sentOrder = sent;
    // Draws the lines again: those that were sent can't be changed now.
    this.lines.set([...this.lines.get()]);
    await this.saveDraft();
  }

  /**
   * Sends the order to the kitchen, once, and tells the waiter the outcome. True if the kitchen has all of its lines;
   * false also while it is being sent already. Cancels printed bills of guests who order again. May ask how many guests
   * there are, whether they are still the same, or whether an earlier try has arrived.
   */
  async send(): Promise<boolean> {
    if (this.state.get() === 'sending') return false;
    const before = this.state.get();
    this.state.set('sending');
    this.problem.set('');
    let end: OrderState = 'typing';
    try {
      await this.restored;
      if (this.isTableRead) await this.showWhileSending(this.isTableRead);
      if (this.runningCheck) {
        await this.runningCheck;
        if (!this.lines.get().length) return true;
      }
      let sendResult = await this.sendOrFind(() => this.prepareRequest());
      if (sendResult.state === 'stored' && sendResult.isEarlierTry) {
        await this.finishSending(sendResult, 'Önceki gönderim mutfağa ulaşmış.');
        // An earlier try has arrived. Now send what was added since.
        if (!this.lines.get().length) return true;
        sendResult = await this.sendOrFind(() => this.prepareRequest());
      }
      if (sendResult.state === 'stored') {
        await this.finishSending(sendResult, sendResult.reply.msg || 'Sipariş mutfağa iletildi.');
        return !this.lines.get().length;
      }
      if (sendResult.state === 'unknown') end = 'unknown';
      if (sendResult.state === 'refused') {
        this.reportProblem(sendResult.reasons.join('\n'));
        // It may have been refused because the guest's bill was taken meanwhile. After reading the table, the next
        // try can take the bill back.
        await this.table.refresh();
      }
      if (sendResult.state === 'unsent') this.reportProblem(UNSENT);
      if (sendResult.state === 'unknown') this.reportProblem(UNKNOWN);
      return false;
    } catch (error) {
      if (before === 'unknown') end = 'unknown';
      throw error;
    } finally {
      this.state.set(end);
      await this.saveDraft();
    }
  }

  /**
   * Looks at the server whether an order without an answer has arrived. If so, removes its lines here; if not, the
   * waiter can send them again. Tells him either way, and nothing while that can't be found out. Never asks him or
   * sends the order. A running check is joined.
   */
  checkSentOrder(): Promise<void> {
    this.runningCheck ??= this.checkSentOrderOnce().finally(() => {
      this.runningCheck = undefined;
    });
    return this.runningCheck;
  }

  /** Does the work of `checkSentOrder`, which alone may call it. */
  private async checkSentOrderOnce(): Promise<void> {
    await this.restored;
    await this.possibleDuplicates.check(this.isAwaited);
    if (this.state.get() !== 'unknown') return;
    const { sentOrder } = this;
    const by = {
      find: (one: SentOrder) => this.possibleDuplicates.find(one),
      onDuplicates: this.warnOfDuplicates,
    };
    const sendResult = sentOrder && (await fetchRequestState(sentOrder, by));
    // `sale` has found out in the meantime, and may be selling the next lines.
    if (!sendResult || sendResult.state === 'unknown' || this.sentOrder !== sentOrder) return;
    // If the waiter has tapped to send it meanwhile, `send` is waiting for this and sets the state itself.
    if (this.state.get() === 'unknown') this.state.set('typing');
    if (sendResult.state === 'stored') await this.finishFound(sendResult);
    else {
      this.isFromEarlierVisit = true;
      this.reportProblem(this.texts.missing);
      await this.saveDraft();
    }
  }

  /**
   * Forgets the request that was stored, with its problem and the account that nobody pays for. Lines stay, and so do
   * the choices for the next dishes.
   */
  private endRequest(): void {
    this.sentOrder = undefined;
    this.isFromEarlierVisit = false;
    this.problem.set('');
    if (hasKey(this.choices.get().unpayable)) this.choices.change({ unpayable: '' });
  }

  /**
   * Removes the lines that the server has stored from this order; those that were added since stay. If the quantity of
   * a line was raised since it was sent, the difference stays as a new line.
   */
  protected removeStoredLines(): void {
    const there = this.sentOrder?.lines ?? [];
    this.storedLineCount += there.length;
    this.endRequest();
    this.lines.set(
      this.lines.get().flatMap(line => {
        const own = there.find(one => one.kalemid === line.kalemid);
        const count = toBigOrZero(line.miktar).minus(own ? toBigOrZero(own.miktar) : 0);
        if (count.lte(0)) return [];
        return [own ? withAmounts({ ...line, kalemid: ++this.lastLineId, miktar: count.toFixed() }) : line];
      }),
    );
    if (!this.lines.get().length) this.scans.log.set([]);
  }

  /**
   * Removes the lines that were stored, and tells the waiter `said`. For a new table also stores whom it is charged to
   * and charges its cover; tells him if that fails. Warns him if the dishes went to another bill than meant, because
   * the table's was closed or moved meanwhile.
   */
  private async finishSending({ reply }: StoredResult, said: string): Promise<void> {
    const before = this.sentOrder?.order;
    const isNew = !hasKey(before);
    this.removeStoredLines();
    const order: Key = reply.key ?? reply.result?._key ?? '';
    const failed =
      isNew &&
      (await this.showWhileSending(
        this.requests.saveInfoAndCover(order, this.storedLineCount, this.choices.get()),
      ));
    this.table.noteStoredOrder(order);
    this.requests.forgetKnownLines();
    if (!isNew && hasKey(order) && !sameKey(order, before))
      this.showWarning(
        'Hesap bu arada kapatılmış ya da taşınmış. Sipariş yeni bir hesaba yazıldı, ödemesi alınmadı.',
      );
    if (failed) this.showMessage(`Sipariş mutfakta, ${failed} kaydedilemedi.`, 'Warning');
    else this.showMessage(said, 'Success');
  }

  /** Deletes the lines that weren't sent. Those that the kitchen may have stay, and are still looked for. */
  deleteUnsentLines(): void {
    this.lines.set(this.lines.get().filter(this.isLocked));
    if (this.state.get() === 'typing') this.sentOrder = undefined;
  }

  /** Shows why the order wasn't sent: as a message, and on its screen until the next try. Returns undefined. */
  protected reportProblem(problem: string): undefined {
    this.problem.set(problem);
    this.showMessage(problem, 'Warning');
    return undefined;
  }

  /** Stores the order on the device. Deletes the draft if there are no lines and nothing is left to check. */
  protected saveDraft(): Promise<void> {
    const lines = this.lines.get();
    const { info, cover } = this.place;
    const doubts = this.possibleDuplicates.orders;
    return this.questions.saveDraft(
      lines.length || doubts.length
        ? {
            lines,
            choices: this.choices.get(),
            info,
            cover,
            order: this.table.initialOrder,
            sent: this.sentOrder,
            doubts,
            begunAt: this.begunAt,
            // If the app is closed before the answer comes, the next visit has to look for it.
            isUnknown: !!this.sentOrder && this.state.get() !== 'typing',
          }
        : undefined,
    );
  }

  /** Takes over the draft of an earlier visit, and says so above its lines. Sends nothing. */
  private restore({ lines, choices, info, cover, order, sent, begunAt, isUnknown }: OrderDraft): void {
    this.begunAt = begunAt ?? this.begunAt;
    this.lastLineId = Math.max(...lines.map(line => line.kalemid));
    this.sentOrder = sent;
    this.isFromEarlierVisit = !!sent;
    this.table.initialOrder = order;
    this.place = { ...this.place, info: this.place.info ?? info, cover: this.place.cover ?? cover };
    this.state.set(isUnknown ? 'unknown' : 'typing');
    this.choices.set(choices);
    this.lines.set(lines);
    this.problem.set(isUnknown ? UNKNOWN : 'Gönderilmemiş sipariş geri getirildi.');
  }
}

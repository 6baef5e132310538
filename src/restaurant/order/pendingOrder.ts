import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { showWhileSending } from '@/core/infoPanel';
import { hasKey, type Key, keyText, sameKey } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { OpenOrder } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { checkConnection, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import {
  fetchRequestState,
  type PendingRequest,
  type SearchResult,
  type SendResult,
  type StoredResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { systemMayResend } from '@/platform/network';
import { withOrder, withoutOrder } from '@/restaurant/board/boardTables';
import { restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { RestaurantData } from '@/restaurant/shared/restaurantData';
import type { CoverCharge, Row, Table, TableInfo } from '@/restaurant/shared/types';
import { pickOwnSales } from './findSentSale';
import { type Choices, type DishQuestions, initialChoices, OrderEntry, type OrderPlace } from './orderEntry';
import { linesToSend, type OrderLine, totalText, withAmounts } from './orderLine';
import { OrderRequests, type SentOrder } from './orderRequests';

/** `unknown`: it was sent, and we don't know whether the kitchen has it. Its lines can't be changed until we do. */
export type OrderState = 'typing' | 'sending' | 'unknown';

const UNKNOWN = 'Sipariş ulaştı mı bilinmiyor, kendiliğinden bakılıyor.';
const UNSENT = 'Bağlantı yok, sipariş gönderilmedi.';
const UNREAD = 'Masa okunamadı, sipariş gönderilmedi. Tekrar deneyin.';
const MISSING = 'Sipariş mutfağa ulaşmadı, tekrar gönderin.';

/** What the device keeps of an order: all that was chosen for it. */
export interface OrderDraft {
  lines: readonly OrderLine[];
  choices: Choices;
  info?: TableInfo;
  cover?: CoverCharge;
  /** Key of the open order that the table had when this one was begun. */
  order: Key;
  sent?: SentOrder;
  doubts?: readonly SentOrder[];
  isUnknown: boolean;
}

/** Lines that are stored together with their money. */
export interface SaleToPay {
  lines: readonly OrderLine[];
  /** The till begins to take the money: until `end` these lines can't be sold a second time. */
  startPaying(): void;
  /** Notes what is being sent, before it goes; without `sent`: nothing went out. */
  notePending(sent?: PendingRequest): Promise<void>;
  /** Looks for the sale on the server. `isStored`: we know that it is there, and look whether it is there twice. */
  findStored(isStored?: boolean): Promise<SearchResult | undefined>;
  /** The server has stored it under this key. */
  noteStored(key?: Key): void;
  /**
   * The till is done. `isPaid`: the sale is stored with its money; else `problem` says why not, or that we don't
   * know.
   */
  finishPaying(isPaid: boolean, problem: string): void;
}

/** What an order asks the waiter. */
export interface OrderDependencies extends DishQuestions {
  /** Has the device keep what was typed; nothing when all of it is stored. */
  saveDraft(typed: OrderDraft | undefined): Promise<void>;
  /** What it has kept from an earlier visit. */
  loadDraft(): Promise<OrderDraft | undefined>;
  /** The orders of the other guests at the counter. */
  otherSales?(): readonly PendingOrder[];
  /** Asks the waiter whether one of these is the order that was sent. Without any, he has to look himself. */
  askWhichRecord(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
}

/** Guests who have their bill already, although these lines are for them: the bills have to be taken back. */
export const printedBillsOf = (order: OpenOrder | undefined, lines: readonly OrderLine[]): string[] =>
  [...new Set(linesToSend(lines).map(line => line.kisino))]
    .filter(person => isYes(order?.[`hesapalindi${person}`]))
    .sort();

const billPrintedText = (person: string): string =>
  `Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${person})`;

/** The order of one place, on its whole way. Its lines live here until the server has said that it has them. */
export class PendingOrder extends OrderEntry {
  readonly state = new Observable<OrderState>('typing');
  /** Why it wasn't sent. */
  readonly problem = new Observable('');
  /** Counts the sales that were stored here: when it grows, the next guest's order begins. */
  readonly storedSales = new Observable(0);
  /** Key of the last sale that was stored here: the next one of the same sum isn't that one. */
  private lastSaleKey: Key = '';
  /** It is being paid: a second tap doesn't open the till again. */
  readonly isBeingPaid = new Observable(false);
  /**
   * The order that was sent and not answered. It stays even if it wasn't found on the server, since it can still
   * arrive.
   */
  private sentOrder?: SentOrder;
  /** Orders that the network may have sent twice: we still have to look whether the kitchen has two of them. */
  private possibleDuplicates: readonly SentOrder[] = [];
  /** The order was sent at an earlier visit and isn't in the kitchen. Other guests may sit at the table by now. */
  private isFromEarlierVisit = false;
  /** Key of the open order that the table had when this one was begun. */
  private initialTableOrder: Key = '';
  /** How many lines the kitchen has. */
  private storedLineCount = 0;
  private readonly requests: OrderRequests;
  /** What an earlier visit has left is back. */
  readonly restored: Promise<void>;
  /** What stands on the table is read while the first dishes are typed. */
  private isTableRead?: Promise<boolean>;
  private runningCheck?: Promise<void>;

  constructor(
    place: OrderPlace,
    app: AppServices,
    private readonly questions: OrderDependencies,
  ) {
    super(place, app, questions);
    this.requests = new OrderRequests(() => this.place, app);
    this.restored = questions.loadDraft().then(typed => {
      this.possibleDuplicates = typed?.doubts ?? [];
      if (typed?.lines.length) this.restore(typed);
    });
    const keep = () => void this.saveDraft();
    this.lines.watch(keep);
    this.choices.watch(keep);
  }

  /** The same place is visited again: what waits there goes on as it was. */
  reopen(place: OrderPlace): void {
    // While it is being sent, the order stays with the table that it was meant for: the board may show an older
    // state.
    if (this.state.get() === 'sending') return;
    const { info, cover } = this.place;
    const waits = this.lines.get().length > 0;
    this.place = waits ? { ...place, info: place.info ?? info, cover: place.cover ?? cover } : place;
    if (waits) this.isFromEarlierVisit = !!this.sentOrder;
    else this.storedLineCount = 0;
    this.requests.forgetKnownLines();
  }

  /** Its screen is there. Where nothing waits, an order begins anew. */
  startIfEmpty = (): void => {
    const first = initialChoices(this.place);
    // Whoever has typed his code may add to what a colleague has left here.
    if (this.place.restaurantData.parameters.asksForWaiterCode) this.choices.change({ waiter: first.waiter });
    if (this.lines.get().length) return;
    this.problem.set('');
    this.count.set('1');
    this.choices.set(first);
  };

  /** The table was read again. */
  setTable(table: Table): void {
    if (this.state.get() !== 'sending') this.place = { ...this.place, table };
  }

  /** Reads what is open on the table now. Answers why that failed, or "". */
  private async refreshTable(): Promise<string> {
    const { place } = this;
    const { hall, table, kind } = place;
    if (kind !== 'table') return '';
    const answer = await restaurantCalls(this.app).fetchHallOrders(hall._key, true);
    if (answer.state === 'unknown') return answer.unsent ? UNSENT : UNREAD;
    const now = resultOf(answer);
    // Something was done here while the table was being read: that is newer than the answer.
    if (!now || this.place !== place) return '';
    const order = now.__siparisler?.find(one => sameKey(one._key_rst_masa, table!._key));
    if (!sameKey(order?._key, table!.order?._key)) {
      // A colleague has opened the new table first: it has the same guests, so this order belongs there too.
      if (order && !table!.order && !this.hasTableOtherOrder) this.initialTableOrder = order._key;
      // The table has another order now: what stands there must be read again before sending.
      this.requests.forgetKnownLines();
    }
    this.place = { ...place, table: order ? withOrder(table!, order) : withoutOrder(table!) };
    return '';
  }

  /** To be called now and then while the waiter types: colleagues may take the table's money, or move it. */
  async followTable(): Promise<void> {
    if (this.state.get() === 'typing') await this.refreshTable();
  }

  /** The table has another open order than when this one was begun: the guests may have changed. */
  private get hasTableOtherOrder(): boolean {
    const { table, kind } = this.place;
    return kind === 'table' && !sameKey(this.initialTableOrder, table?.order?._key);
  }

  /** Notes what this order has changed about the table, without reading it again. */
  private noteTableOrder(change: Partial<OpenOrder>): void {
    const { table } = this.place;
    if (table)
      this.place = {
        ...this.place,
        table: { ...table, order: { ...table.order, ...change } as OpenOrder },
      };
  }

  /** How the waiter calls it. */
  private get placeName(): string {
    const { kind, table } = this.place;
    if (kind === 'table') return `${translate._('Masa')} ${table!.masano}`;
    return translate._(kind === 'counter' ? 'Self Servis' : 'Ödenmez Fişi');
  }

  private showMessage(text: string, type: 'Success' | 'Warning' | 'Error'): void {
    this.app.showMessage(`${this.placeName}: ${translate._(text)}`, type);
  }

  /** Stays until somebody has read it. */
  private showWarning(text: string): void {
    void this.app.askUser('Uyarı!', `${this.placeName}: ${translate._(text)}`, ['Tamam'], 'Warning');
  }

  isLocked = (line: Pick<OrderLine, 'kalemid'>): boolean =>
    this.state.get() !== 'typing' && !!this.sentOrder?.lines.some(one => one.kalemid === line.kalemid);

  protected onFirstDish(): void {
    this.initialTableOrder = this.place.table?.order?._key ?? '';
    if (this.place.kind === 'table') this.isTableRead = this.requests.ensureKnownLines();
  }

  private get printedBills(): string[] {
    return printedBillsOf(this.place.table?.order, this.lines.get());
  }

  get mayCancelBills(): boolean {
    return this.app.userSettings().hasRight('rst.rst1000.06');
  }

  /** Why this order can't be sent as it is. */
  private refusal(lines: readonly OrderLine[]): string | undefined {
    if (!lines.length) return 'rst00023';
    if (this.place.kind === 'unpayable' && !hasKey(this.choices.get().unpayable)) return 'Ödenmez Seçilmeli!';
    const [billed] = this.printedBills;
    return billed && !this.mayCancelBills ? billPrintedText(billed) : undefined;
  }

  /** Lines that can be sent or paid, with their final prices; undefined when something is in the way. */
  private async ensureSendable(): Promise<OrderLine[] | undefined> {
    await this.waitForPrices();
    const lines = linesToSend(this.lines.get());
    const refusal = this.refusal(lines);
    if (refusal) this.app.showMessage(refusal, 'Warning');
    return refusal || !(await this.ensureGuestCount()) ? undefined : lines;
  }

  /** Asks the waiter before an old order is sent: its guests may have left. */
  private async confirmOldOrder(): Promise<boolean> {
    if (!this.isFromEarlierVisit && !this.hasTableOtherOrder) return true;
    const why =
      this.isFromEarlierVisit || !hasKey(this.initialTableOrder)
        ? 'Bu sipariş mutfağa ulaşmamış. Masa bu arada değişmiş olabilir. Şimdi gönderilsin mi?'
        : 'Masa bu arada değişmiş: ödenmiş ya da taşınmış olabilir. Sipariş yine de bu masaya gönderilsin mi?';
    const text = `${this.placeName}: ${translate._(why)}`;
    const answer = await this.app.askUser('Uyarı!', text, ['Gönder', 'Vazgeç'], 'Warning');
    if (answer === 'Gönder') this.isFromEarlierVisit = false;
    return answer === 'Gönder';
  }

  /** Bills that were taken are taken back: the guest has ordered once more. */
  private async cancelPrintedBills(): Promise<boolean> {
    const order = this.place.table?.order;
    for (const person of this.printedBills) {
      const outcome = await restaurantCalls(this.app).cancelPrintedBill(order!._key, Number(person));
      if (outcome.state !== 'done') return false;
      this.noteTableOrder({ [`hesapalindi${person}`]: 'H' });
    }
    return true;
  }

  private async prepareRequest(): Promise<Omit<SentOrder, 'at'> | undefined> {
    if (!(await this.ensureSendable())) return undefined;
    const seen = this.printedBills;
    // The table is read first, which doesn't look by itself whether there is a connection again.
    await this.showWhileSending(checkConnection());
    // The guests may have paid a moment ago, and others may sit there now.
    const unread = await this.showWhileSending(this.refreshTable());
    if (unread) return this.reportProblem(unread);
    const [news] = this.printedBills.filter(person => !seen.includes(person));
    if (news) return this.reportProblem(billPrintedText(news));
    if (!(await this.confirmOldOrder())) return undefined;
    await this.checkForDuplicates();
    if (!(await this.showWhileSending(this.requests.ensureKnownLines()))) return this.reportProblem(UNSENT);
    if (!(await this.cancelPrintedBills()))
      return this.reportProblem('Hesap geri alınamadı, sipariş gönderilmedi.');
    const lines = await this.ensureSendable();
    return lines && this.requests.describeRequest(lines);
  }

  private sendOrFind(
    prepare: () => Promise<Omit<SentOrder, 'at'> | undefined>,
    mayAskUser: boolean,
  ): Promise<SendResult> {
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
        isRefused && !earlierTry ? { matches: [] } : this.findSent(sent, isStored),
      askWhichRecord: async like =>
        mayAskUser ? this.questions.askWhichRecord(like, `${this.placeName}: `) : undefined,
      onDuplicates: this.warnOfDuplicates,
    });
  }

  private warnOfDuplicates = (): void =>
    this.showWarning(
      this.place.kind === 'counter'
        ? 'Ağ tahsilatı iki kez iletti, iki kez kaydedilmiş görünüyor. Fazlasını iptal edin.'
        : 'Sipariş mutfakta iki kez görünüyor: ağ iki kez iletmiş olabilir. Masaya bakın, fazlaysa iade edin.',
    );

  /**
   * Looks for an order on the server. Undefined also while another one waits for its answer that what is found could
   * belong to, such as that of a guest who has paid as much.
   */
  private async findUnambiguous(sent: SentOrder, isStored: boolean): Promise<SearchResult | undefined> {
    const awaited = () => this.salesOfSameAmount(sent).filter(other => other.state.get() !== 'typing');
    // What was sent from here since then, and nobody has answered, would be taken for a double.
    const isFollowed = () => isStored && this.state.get() !== 'typing' && this.sentOrder?.at !== sent.at;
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

  /** The same. Only one look answers whether it is there twice, so that the waiter is told once. */
  private async findSent(sent: SentOrder, isStored = false): Promise<SearchResult | undefined> {
    const before = this.possibleDuplicates;
    const others = () => this.possibleDuplicates.filter(({ at }) => at !== sent.at);
    if (isStored && others().length === before.length) return { matches: [] };
    if (isStored) this.possibleDuplicates = others();
    const traces = await this.findUnambiguous(sent, isStored);
    if (isStored && !traces) this.possibleDuplicates = [...this.possibleDuplicates, sent];
    if (!isStored && traces?.matches.length) this.possibleDuplicates = others();
    if (this.possibleDuplicates !== before) void this.saveDraft();
    return traces;
  }

  /** Other guests' sales of the same sum that were sent, and for which there was no answer yet. */
  private salesOfSameAmount({ lines }: Pick<SentOrder, 'lines'>): readonly PendingOrder[] {
    const isEqual = ({ sentOrder }: PendingOrder) =>
      sentOrder && totalText(sentOrder.lines) === totalText(lines);
    return this.questions.otherSales?.().filter(isEqual) ?? [];
  }

  /** This guest's sale is stored under that key: it can't be another one's, even if he has paid as much. */
  private noteSaleStored = (key: Key = ''): void => {
    this.lastSaleKey = key;
    for (const other of this.sentOrder ? this.salesOfSameAmount(this.sentOrder) : []) {
      other.sentOrder = { ...other.sentOrder!, known: [...other.sentOrder!.known, key] };
      void other.saveDraft();
    }
  };

  /**
   * Looks for orders that the kitchen has twice. Repeated later, as the first look can fail or the app can be closed.
   */
  private async checkForDuplicates(): Promise<void> {
    for (const doubt of this.possibleDuplicates) {
      const traces = doubt.at !== this.sentOrder?.at && (await this.findSent(doubt, true));
      if (traces && traces.matches.length > 1) this.warnOfDuplicates();
    }
  }

  private showWhileSending = <T>(answer: Promise<T>): Promise<T> =>
    showWhileSending(answer, `${this.placeName}: ${translate._('Gönderiliyor ...')}`);

  private async notePending(sent?: SentOrder): Promise<void> {
    const ats = [sent?.at, this.sentOrder?.at];
    const others = this.possibleDuplicates.filter(({ at }) => !ats.includes(at));
    // The server can get it twice if the browser repeats the call, or if we send it again after a lost answer.
    this.possibleDuplicates =
      sent && (systemMayResend || this.sentOrder?.at === sent.at) ? [...others, sent] : others;
    this.sentOrder = sent;
    // Draws the lines again: those that were sent can't be changed now.
    this.lines.set([...this.lines.get()]);
    await this.saveDraft();
  }

  /** Sends the order to the kitchen, once. True when all of it is there. */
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
      let fate = await this.sendOrFind(() => this.prepareRequest(), true);
      if (fate.state === 'stored' && fate.isEarlierTry) {
        await this.finishSending(fate, 'Önceki gönderim mutfağa ulaşmış.');
        // An earlier try has arrived. Now send what was added since.
        if (!this.lines.get().length) return true;
        fate = await this.sendOrFind(() => this.prepareRequest(), true);
      }
      if (fate.state === 'stored') {
        await this.finishSending(fate, fate.reply.msg || 'Sipariş mutfağa iletildi.');
        return !this.lines.get().length;
      }
      if (fate.state === 'unknown') end = 'unknown';
      if (fate.state === 'refused') {
        this.reportProblem(fate.reasons.join('\n'));
        // It may have been refused because the guest's bill was taken meanwhile. After reading the table, the next
        // try can take the bill back.
        await this.refreshTable();
      }
      if (fate.state === 'unsent') this.reportProblem(UNSENT);
      if (fate.state === 'unknown') this.reportProblem(UNKNOWN);
      return false;
    } catch (error) {
      if (before === 'unknown') end = 'unknown';
      throw error;
    } finally {
      this.state.set(end);
      await this.saveDraft();
    }
  }

  /** Looks whether an order without an answer has arrived, without asking the waiter. */
  checkSentOrder(): Promise<void> {
    this.runningCheck ??= this.checkSentOrderOnce().finally(() => {
      this.runningCheck = undefined;
    });
    return this.runningCheck;
  }

  private async checkSentOrderOnce(): Promise<void> {
    await this.restored;
    await this.checkForDuplicates();
    if (this.state.get() !== 'unknown') return;
    const { sentOrder } = this;
    const by = { find: (one: SentOrder) => this.findSent(one), onDuplicates: this.warnOfDuplicates };
    const fate = sentOrder && (await fetchRequestState(sentOrder, by));
    // `sale` has found out in the meantime, and may be selling the next lines.
    if (!fate || fate.state === 'unknown' || this.sentOrder !== sentOrder) return;
    // If the waiter has tapped to send it meanwhile, `send` is waiting for this and sets the state itself.
    if (this.state.get() === 'unknown') this.state.set('typing');
    const isSale = this.place.kind === 'counter';
    if (fate.state === 'stored') {
      if (isSale) this.finishFoundSale(fate);
      else await this.finishSending(fate, 'Sipariş mutfağa ulaşmış.');
    } else {
      this.isFromEarlierVisit = true;
      this.reportProblem(isSale ? 'Satış kaydedilmemiş, tahsilatı yeniden girin.' : MISSING);
      await this.saveDraft();
    }
  }

  /** What was sent is stored: only what has been added since is left. */
  private removeStoredLines(): void {
    const there = this.sentOrder?.lines ?? [];
    this.storedLineCount += there.length;
    this.sentOrder = undefined;
    this.isFromEarlierVisit = false;
    this.problem.set('');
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

  private async finishSending({ reply }: StoredResult, said: string): Promise<void> {
    const before = this.sentOrder?.order;
    const isNew = !hasKey(before);
    this.removeStoredLines();
    // The next slip that nobody pays for can be somebody else's.
    this.choices.change({ unpayable: '' });
    const order: Key = reply.key ?? reply.result?._key ?? '';
    const failed =
      isNew &&
      (await this.showWhileSending(
        this.requests.saveInfoAndCover(order, this.storedLineCount, this.choices.get()),
      ));
    if (hasKey(order)) {
      this.initialTableOrder = order;
      this.noteTableOrder({ _key: order });
    }
    this.requests.forgetKnownLines();
    if (!isNew && hasKey(order) && !sameKey(order, before))
      this.showWarning(
        'Hesap bu arada kapatılmış ya da taşınmış. Sipariş yeni bir hesaba yazıldı, ödemesi alınmadı.',
      );
    if (failed) this.showMessage(`Sipariş mutfakta, ${failed} kaydedilemedi.`, 'Warning');
    else this.showMessage(said, 'Success');
  }

  /** A sale over the counter, for the till; first comes what an earlier one without an answer has become. */
  async prepareSale(): Promise<SaleToPay | undefined> {
    await this.restored;
    // Only wait for the look at the last sale if we don't know whether it is stored: else the next guest would wait
    // for nothing.
    if (this.state.get() === 'unknown') await this.runningCheck;
    if (this.state.get() === 'sending') return undefined;
    if (this.sentOrder) {
      const { sentOrder } = this;
      const fate = await this.sendOrFind(async () => undefined, true);
      if (this.sentOrder !== sentOrder) return this.prepareSale();
      if (fate.state === 'unknown')
        return this.reportProblem('Önceki tahsilatın kaydedilip kaydedilmediği bilinmiyor.');
      this.state.set('typing');
      if (fate.state === 'stored') {
        this.finishFoundSale(fate);
        // If the house asks for the guest's account first, the lines that were added since belong to the next guest:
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
      const guests = [this, ...(this.questions.otherSales?.() ?? [])];
      const known = now()?.known ?? guests.map(guest => guest.lastSaleKey);
      out = sent && { at: sent.at, until: sent.until, lines: lines!, known, order: '' };
      await this.notePending(out);
    };
    const startPaying = () => this.state.set('sending');
    const findStored = async (isStored?: boolean) => {
      const sent = now();
      return sent && this.findSent(sent, isStored);
    };
    return (
      lines && {
        lines,
        startPaying,
        notePending,
        findStored,
        noteStored: this.noteSaleStored,
        finishPaying: this.finishSale,
      }
    );
  }

  private finishFoundSale({ reply }: StoredResult): void {
    this.noteSaleStored(reply.key);
    this.showMessage('Önceki satış kaydedilmiş.', 'Success');
    this.finishSale(true);
  }

  private finishSale = (isPaid: boolean, problem = ''): void => {
    if (isPaid) this.removeStoredLines();
    else this.problem.set(problem);
    if (this.state.get() === 'sending') this.state.set(this.sentOrder ? 'unknown' : 'typing');
    if (isPaid) this.storedSales.set(this.storedSales.get() + 1);
  };

  /** Drops the lines that weren't sent. Those that may be in the kitchen stay, and are still looked for. */
  deleteUnsentLines(): void {
    this.lines.set(this.lines.get().filter(this.isLocked));
    if (this.state.get() === 'typing') this.sentOrder = undefined;
  }

  private reportProblem(problem: string): undefined {
    this.problem.set(problem);
    this.showMessage(problem, 'Warning');
    return undefined;
  }

  private saveDraft(): Promise<void> {
    const lines = this.lines.get();
    const { info, cover } = this.place;
    return this.questions.saveDraft(
      lines.length || this.possibleDuplicates.length
        ? {
            lines,
            choices: this.choices.get(),
            info,
            cover,
            order: this.initialTableOrder,
            sent: this.sentOrder,
            doubts: this.possibleDuplicates,
            // If the app is closed before the answer comes, the next visit has to look for it.
            isUnknown: !!this.sentOrder && this.state.get() !== 'typing',
          }
        : undefined,
    );
  }

  private restore({ lines, choices, info, cover, order, sent, isUnknown }: OrderDraft): void {
    this.lastLineId = Math.max(...lines.map(line => line.kalemid));
    this.sentOrder = sent;
    this.isFromEarlierVisit = !!sent;
    this.initialTableOrder = order;
    this.place = { ...this.place, info: this.place.info ?? info, cover: this.place.cover ?? cover };
    this.state.set(isUnknown ? 'unknown' : 'typing');
    this.choices.set(choices);
    this.lines.set(lines);
    this.problem.set(isUnknown ? UNKNOWN : 'Gönderilmemiş sipariş geri getirildi.');
  }
}

export const currencyName = (restaurantData: RestaurantData, key: Key): string =>
  restaurantData.currencies.find(one => keyText(one._key) === keyText(key))?.adi ?? data.anadovizadi;

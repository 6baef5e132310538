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
import { free, occupied } from '@/restaurant/board/boardTables';
import { commands } from '@/restaurant/shared/restaurantCalls';
import type { House } from '@/restaurant/shared/restaurantData';
import type { CoverCharge, Row, Table, TableInfo } from '@/restaurant/shared/types';
import { shareOf } from './findSentSale';
import { type Choices, Dishes, type DishQuestions, firstChoices, type OrderOpening } from './orderEntry';
import { type OrderLine, priced, toSend, totalOf } from './orderLine';
import { Kitchen, type SentOrder } from './orderRequests';

/** `unknown`: it was sent, and we don't know whether the kitchen has it. Its lines can't be changed until we do. */
export type State = 'typing' | 'sending' | 'unknown';

const UNKNOWN = 'Sipariş ulaştı mı bilinmiyor, kendiliğinden bakılıyor.';
const UNSENT = 'Bağlantı yok, sipariş gönderilmedi.';
const UNREAD = 'Masa okunamadı, sipariş gönderilmedi. Tekrar deneyin.';
const MISSING = 'Sipariş mutfağa ulaşmadı, tekrar gönderin.';

/** What the device keeps of an order: all that was chosen for it. */
export interface Typed {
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
export interface Sale {
  lines: readonly OrderLine[];
  /** The till begins to take the money: until `end` these lines can't be sold a second time. */
  begin(): void;
  /** Notes what is being sent, before it goes; without `sent`: nothing went out. */
  mark(sent?: PendingRequest): Promise<void>;
  /** Looks for the sale on the server. `isStored`: we know that it is there, and look whether it is there twice. */
  find(isStored?: boolean): Promise<SearchResult | undefined>;
  /** The server has stored it under this key. */
  booked(key?: Key): void;
  /**
   * The till is done. `isPaid`: the sale is stored with its money; else `problem` says why not, or that we don't
   * know.
   */
  end(isPaid: boolean, problem: string): void;
}

/** What an order asks the waiter. */
export interface Questions extends DishQuestions {
  /** Has the device keep what was typed; nothing when all of it is stored. */
  keep(typed: Typed | undefined): Promise<void>;
  /** What it has kept from an earlier visit. */
  left(): Promise<Typed | undefined>;
  /** The orders of the other guests at the counter. */
  others?(): readonly Order[];
  /** Asks the waiter whether one of these is the order that was sent. Without any, he has to look himself. */
  isThere(like: readonly Row[], of: string): Promise<Row | 'missing' | undefined>;
}

/** Guests who have their bill already, although these lines are for them: the bills have to be taken back. */
export const billedOf = (order: OpenOrder | undefined, lines: readonly OrderLine[]): string[] =>
  [...new Set(toSend(lines).map(line => line.kisino))]
    .filter(person => isYes(order?.[`hesapalindi${person}`]))
    .sort();

const billedText = (person: string): string =>
  `Hesap alınmış kişilere sipariş giremezsiniz! (Kişi: ${person})`;

/** The order of one place, on its whole way. Its lines live here until the server has said that it has them. */
export class Order extends Dishes {
  readonly state = new Observable<State>('typing');
  /** Why it wasn't sent. */
  readonly problem = new Observable('');
  /** Counts the sales that were stored here: when it grows, the next guest's order begins. */
  readonly sold = new Observable(0);
  /** Key of the last sale that was stored here: the next one of the same sum isn't that one. */
  private last: Key = '';
  /** It is being paid: a second tap doesn't open the till again. */
  readonly isAtTill = new Observable(false);
  /**
   * The order that was sent and not answered. It stays even if it wasn't found on the server, since it can still
   * arrive.
   */
  private sent?: SentOrder;
  /** Orders that the network may have sent twice: we still have to look whether the kitchen has two of them. */
  private doubts: readonly SentOrder[] = [];
  /** The order was sent at an earlier visit and isn't in the kitchen. Other guests may sit at the table by now. */
  private isLate = false;
  /** Key of the open order that the table had when this one was begun. */
  private begunAt: Key = '';
  /** How many lines the kitchen has. */
  private stored = 0;
  private readonly kitchen: Kitchen;
  /** What an earlier visit has left is back. */
  readonly back: Promise<void>;
  /** What stands on the table is read while the first dishes are typed. */
  private opened?: Promise<boolean>;
  private looking?: Promise<void>;

  constructor(
    opening: OrderOpening,
    app: AppServices,
    private readonly questions: Questions,
  ) {
    super(opening, app, questions);
    this.kitchen = new Kitchen(() => this.opening, app);
    this.back = questions.left().then(typed => {
      this.doubts = typed?.doubts ?? [];
      if (typed?.lines.length) this.restore(typed);
    });
    const keep = () => void this.keep();
    this.lines.watch(keep);
    this.choices.watch(keep);
  }

  /** The same place is visited again: what waits there goes on as it was. */
  reopen(opening: OrderOpening): void {
    // While it is being sent, the order stays with the table that it was meant for: the board may show an older
    // state.
    if (this.state.get() === 'sending') return;
    const { info, cover } = this.opening;
    const waits = this.lines.get().length > 0;
    this.opening = waits
      ? { ...opening, info: opening.info ?? info, cover: opening.cover ?? cover }
      : opening;
    if (waits) this.isLate = !!this.sent;
    else this.stored = 0;
    this.kitchen.reopen();
  }

  /** Its screen is there. Where nothing waits, an order begins anew. */
  begin = (): void => {
    const first = firstChoices(this.opening);
    // Whoever has typed his code may add to what a colleague has left here.
    if (this.opening.house.par.waiterGate) this.choices.change({ waiter: first.waiter });
    if (this.lines.get().length) return;
    this.problem.set('');
    this.count.set('1');
    this.choices.set(first);
  };

  /** The table was read again. */
  refresh(table: Table): void {
    if (this.state.get() !== 'sending') this.opening = { ...this.opening, table };
  }

  /** Reads what is open on the table now. Answers why that failed, or "". */
  private async readTable(): Promise<string> {
    const { opening } = this;
    const { hall, table, kind } = opening;
    if (kind !== 'table') return '';
    const answer = await commands(this.app).hall(hall._key, true);
    if (answer.state === 'unknown') return answer.unsent ? UNSENT : UNREAD;
    const now = resultOf(answer);
    // Something was done here while the table was being read: that is newer than the answer.
    if (!now || this.opening !== opening) return '';
    const order = now.__siparisler?.find(one => sameKey(one._key_rst_masa, table!._key));
    if (!sameKey(order?._key, table!.order?._key)) {
      // A colleague has opened the new table first: it has the same guests, so this order belongs there too.
      if (order && !table!.order && !this.isOther) this.begunAt = order._key;
      // The table has another order now: what stands there must be read again before sending.
      this.kitchen.reopen();
    }
    this.opening = { ...opening, table: order ? occupied(table!, order) : free(table!) };
    return '';
  }

  /** To be called now and then while the waiter types: colleagues may take the table's money, or move it. */
  async watchTable(): Promise<void> {
    if (this.state.get() === 'typing') await this.readTable();
  }

  /** The table has another open order than when this one was begun: the guests may have changed. */
  private get isOther(): boolean {
    const { table, kind } = this.opening;
    return kind === 'table' && !sameKey(this.begunAt, table?.order?._key);
  }

  /** Notes what this order has changed about the table, without reading it again. */
  private learn(change: Partial<OpenOrder>): void {
    const { table } = this.opening;
    if (table)
      this.opening = {
        ...this.opening,
        table: { ...table, order: { ...table.order, ...change } as OpenOrder },
      };
  }

  /** How the waiter calls it. */
  private get place(): string {
    const { kind, table } = this.opening;
    if (kind === 'table') return `${translate._('Masa')} ${table!.masano}`;
    return translate._(kind === 'counter' ? 'Self Servis' : 'Ödenmez Fişi');
  }

  private say(text: string, type: 'Success' | 'Warning' | 'Error'): void {
    this.app.showMessage(`${this.place}: ${translate._(text)}`, type);
  }

  /** Stays until somebody has read it. */
  private warn(text: string): void {
    void this.app.askUser('Uyarı!', `${this.place}: ${translate._(text)}`, ['Tamam'], 'Warning');
  }

  isLocked = (line: Pick<OrderLine, 'kalemid'>): boolean =>
    this.state.get() !== 'typing' && !!this.sent?.lines.some(one => one.kalemid === line.kalemid);

  protected begins(): void {
    this.begunAt = this.opening.table?.order?._key ?? '';
    if (this.opening.kind === 'table') this.opened = this.kitchen.isReady();
  }

  private get billed(): string[] {
    return billedOf(this.opening.table?.order, this.lines.get());
  }

  get mayTakeBack(): boolean {
    return this.app.userSettings().hasRight('rst.rst1000.06');
  }

  /** Why this order can't be sent as it is. */
  private refusal(lines: readonly OrderLine[]): string | undefined {
    if (!lines.length) return 'rst00023';
    if (this.opening.kind === 'unpayable' && !hasKey(this.choices.get().unpayable))
      return 'Ödenmez Seçilmeli!';
    const [billed] = this.billed;
    return billed && !this.mayTakeBack ? billedText(billed) : undefined;
  }

  /** Lines that can be sent or paid, with their final prices; undefined when something is in the way. */
  private async ready(): Promise<OrderLine[] | undefined> {
    await this.complete();
    const lines = toSend(this.lines.get());
    const refusal = this.refusal(lines);
    if (refusal) this.app.showMessage(refusal, 'Warning');
    return refusal || !(await this.knowsGuests()) ? undefined : lines;
  }

  /** Asks the waiter before an old order is sent: its guests may have left. */
  private async isStillWanted(): Promise<boolean> {
    if (!this.isLate && !this.isOther) return true;
    const why =
      this.isLate || !hasKey(this.begunAt)
        ? 'Bu sipariş mutfağa ulaşmamış. Masa bu arada değişmiş olabilir. Şimdi gönderilsin mi?'
        : 'Masa bu arada değişmiş: ödenmiş ya da taşınmış olabilir. Sipariş yine de bu masaya gönderilsin mi?';
    const text = `${this.place}: ${translate._(why)}`;
    const answer = await this.app.askUser('Uyarı!', text, ['Gönder', 'Vazgeç'], 'Warning');
    if (answer === 'Gönder') this.isLate = false;
    return answer === 'Gönder';
  }

  /** Bills that were taken are taken back: the guest has ordered once more. */
  private async takeBack(): Promise<boolean> {
    const order = this.opening.table?.order;
    for (const person of this.billed) {
      const outcome = await commands(this.app).cancelBill(order!._key, Number(person));
      if (outcome.state !== 'done') return false;
      this.learn({ [`hesapalindi${person}`]: 'H' });
    }
    return true;
  }

  private async goes(): Promise<Omit<SentOrder, 'at'> | undefined> {
    if (!(await this.ready())) return undefined;
    const seen = this.billed;
    // The table is read first, which doesn't look by itself whether there is a connection again.
    await this.slowly(checkConnection());
    // The guests may have paid a moment ago, and others may sit there now.
    const unread = await this.slowly(this.readTable());
    if (unread) return this.stop(unread);
    const [news] = this.billed.filter(person => !seen.includes(person));
    if (news) return this.stop(billedText(news));
    if (!(await this.isStillWanted())) return undefined;
    await this.findTwins();
    if (!(await this.slowly(this.kitchen.isReady()))) return this.stop(UNSENT);
    if (!(await this.takeBack())) return this.stop('Hesap geri alınamadı, sipariş gönderilmedi.');
    const lines = await this.ready();
    return lines && this.kitchen.outgoing(lines);
  }

  private deliver(
    prepare: () => Promise<Omit<SentOrder, 'at'> | undefined>,
    asks: boolean,
  ): Promise<SendResult> {
    const earlierTry = this.sent;
    let isRefused = false;
    return sendOnce<SentOrder>({
      earlierTry,
      prepare,
      notePending: sent => this.mark(sent),
      send: async () => {
        const outcome = await this.slowly(this.kitchen.store(this.sent!.lines, this.choices.get()));
        isRefused = outcome.state === 'refused';
        return outcome;
      },
      // The kitchen never refuses an order for being there already. So a refused one isn't there, even if a similar
      // one is.
      find: async (sent, isStored) =>
        isRefused && !earlierTry ? { matches: [] } : this.find(sent, isStored),
      askWhichRecord: async like => (asks ? this.questions.isThere(like, `${this.place}: `) : undefined),
      onDuplicates: this.tellTwins,
    });
  }

  private tellTwins = (): void =>
    this.warn(
      this.opening.kind === 'counter'
        ? 'Ağ tahsilatı iki kez iletti, iki kez kaydedilmiş görünüyor. Fazlasını iptal edin.'
        : 'Sipariş mutfakta iki kez görünüyor: ağ iki kez iletmiş olabilir. Masaya bakın, fazlaysa iade edin.',
    );

  /**
   * Looks for an order on the server. Undefined also while another one waits for its answer that what is found could
   * belong to, such as that of a guest who has paid as much.
   */
  private async trace(sent: SentOrder, isStored: boolean): Promise<SearchResult | undefined> {
    const awaited = () => this.equal(sent).filter(other => other.state.get() !== 'typing');
    // What was sent from here since then, and nobody has answered, would be taken for a double.
    const isFollowed = () => isStored && this.state.get() !== 'typing' && this.sent?.at !== sent.at;
    const isVague = () =>
      isFollowed() || awaited().some(other => isStored || other.state.get() === 'sending');
    if (isVague()) return undefined;
    const share = (records: Row[]) => {
      const others = awaited().map(other => other.sent!);
      return isVague() ? [] : shareOf(records, sent, others);
    };
    const traces = await this.kitchen.find(sent, isStored, share);
    return isVague() ? undefined : traces;
  }

  /** The same. Only one look answers whether it is there twice, so that the waiter is told once. */
  private async find(sent: SentOrder, isStored = false): Promise<SearchResult | undefined> {
    const before = this.doubts;
    const others = () => this.doubts.filter(({ at }) => at !== sent.at);
    if (isStored && others().length === before.length) return { matches: [] };
    if (isStored) this.doubts = others();
    const traces = await this.trace(sent, isStored);
    if (isStored && !traces) this.doubts = [...this.doubts, sent];
    if (!isStored && traces?.matches.length) this.doubts = others();
    if (this.doubts !== before) void this.keep();
    return traces;
  }

  /** Other guests' sales of the same sum that were sent, and for which there was no answer yet. */
  private equal({ lines }: Pick<SentOrder, 'lines'>): readonly Order[] {
    const isEqual = ({ sent }: Order) => sent && totalOf(sent.lines) === totalOf(lines);
    return this.questions.others?.().filter(isEqual) ?? [];
  }

  /** This guest's sale is stored under that key: it can't be another one's, even if he has paid as much. */
  private booked = (key: Key = ''): void => {
    this.last = key;
    for (const other of this.sent ? this.equal(this.sent) : []) {
      other.sent = { ...other.sent!, known: [...other.sent!.known, key] };
      void other.keep();
    }
  };

  /**
   * Looks for orders that the kitchen has twice. Repeated later, as the first look can fail or the app can be closed.
   */
  private async findTwins(): Promise<void> {
    for (const doubt of this.doubts) {
      const traces = doubt.at !== this.sent?.at && (await this.find(doubt, true));
      if (traces && traces.matches.length > 1) this.tellTwins();
    }
  }

  private slowly = <T>(answer: Promise<T>): Promise<T> =>
    showWhileSending(answer, `${this.place}: ${translate._('Gönderiliyor ...')}`);

  private async mark(sent?: SentOrder): Promise<void> {
    const ats = [sent?.at, this.sent?.at];
    const others = this.doubts.filter(({ at }) => !ats.includes(at));
    // The server can get it twice if the browser repeats the call, or if we send it again after a lost answer.
    this.doubts = sent && (systemMayResend || this.sent?.at === sent.at) ? [...others, sent] : others;
    this.sent = sent;
    // Draws the lines again: those that were sent can't be changed now.
    this.lines.set([...this.lines.get()]);
    await this.keep();
  }

  /** Sends the order to the kitchen, once. True when all of it is there. */
  async send(): Promise<boolean> {
    if (this.state.get() === 'sending') return false;
    const before = this.state.get();
    this.state.set('sending');
    this.problem.set('');
    let end: State = 'typing';
    try {
      await this.back;
      if (this.opened) await this.slowly(this.opened);
      if (this.looking) {
        await this.looking;
        if (!this.lines.get().length) return true;
      }
      let fate = await this.deliver(() => this.goes(), true);
      if (fate.state === 'stored' && fate.isEarlierTry) {
        await this.reachedKitchen(fate, 'Önceki gönderim mutfağa ulaşmış.');
        // An earlier try has arrived. Now send what was added since.
        if (!this.lines.get().length) return true;
        fate = await this.deliver(() => this.goes(), true);
      }
      if (fate.state === 'stored') {
        await this.reachedKitchen(fate, fate.reply.msg || 'Sipariş mutfağa iletildi.');
        return !this.lines.get().length;
      }
      if (fate.state === 'unknown') end = 'unknown';
      if (fate.state === 'refused') {
        this.stop(fate.reasons.join('\n'));
        // It may have been refused because the guest's bill was taken meanwhile. After reading the table, the next
        // try can take the bill back.
        await this.readTable();
      }
      if (fate.state === 'unsent') this.stop(UNSENT);
      if (fate.state === 'unknown') this.stop(UNKNOWN);
      return false;
    } catch (error) {
      if (before === 'unknown') end = 'unknown';
      throw error;
    } finally {
      this.state.set(end);
      await this.keep();
    }
  }

  /** Looks whether an order without an answer has arrived, without asking the waiter. */
  look(): Promise<void> {
    this.looking ??= this.lookOnce().finally(() => {
      this.looking = undefined;
    });
    return this.looking;
  }

  private async lookOnce(): Promise<void> {
    await this.back;
    await this.findTwins();
    if (this.state.get() !== 'unknown') return;
    const { sent } = this;
    const by = { find: (one: SentOrder) => this.find(one), onDuplicates: this.tellTwins };
    const fate = sent && (await fetchRequestState(sent, by));
    // `sale` has found out in the meantime, and may be selling the next lines.
    if (!fate || fate.state === 'unknown' || this.sent !== sent) return;
    // If the waiter has tapped to send it meanwhile, `send` is waiting for this and sets the state itself.
    if (this.state.get() === 'unknown') this.state.set('typing');
    const isSale = this.opening.kind === 'counter';
    if (fate.state === 'stored') {
      if (isSale) this.foundSale(fate);
      else await this.reachedKitchen(fate, 'Sipariş mutfağa ulaşmış.');
    } else {
      this.isLate = true;
      this.stop(isSale ? 'Satış kaydedilmemiş, tahsilatı yeniden girin.' : MISSING);
      await this.keep();
    }
  }

  /** What was sent is stored: only what has been added since is left. */
  private strike(): void {
    const there = this.sent?.lines ?? [];
    this.stored += there.length;
    this.sent = undefined;
    this.isLate = false;
    this.problem.set('');
    this.lines.set(
      this.lines.get().flatMap(line => {
        const own = there.find(one => one.kalemid === line.kalemid);
        const count = toBigOrZero(line.miktar).minus(own ? toBigOrZero(own.miktar) : 0);
        if (count.lte(0)) return [];
        return [own ? priced({ ...line, kalemid: ++this.lastId, miktar: count.toFixed() }) : line];
      }),
    );
    if (!this.lines.get().length) this.scans.log.set([]);
  }

  private async reachedKitchen({ reply }: StoredResult, said: string): Promise<void> {
    const before = this.sent?.order;
    const isNew = !hasKey(before);
    this.strike();
    // The next slip that nobody pays for can be somebody else's.
    this.choices.change({ unpayable: '' });
    const order: Key = reply.key ?? reply.result?._key ?? '';
    const failed =
      isNew && (await this.slowly(this.kitchen.complete(order, this.stored, this.choices.get())));
    if (hasKey(order)) {
      this.begunAt = order;
      this.learn({ _key: order });
    }
    this.kitchen.reopen();
    if (!isNew && hasKey(order) && !sameKey(order, before))
      this.warn(
        'Hesap bu arada kapatılmış ya da taşınmış. Sipariş yeni bir hesaba yazıldı, ödemesi alınmadı.',
      );
    if (failed) this.say(`Sipariş mutfakta, ${failed} kaydedilemedi.`, 'Warning');
    else this.say(said, 'Success');
  }

  /** A sale over the counter, for the till; first comes what an earlier one without an answer has become. */
  async sale(): Promise<Sale | undefined> {
    await this.back;
    // Only wait for the look at the last sale if we don't know whether it is stored: else the next guest would wait
    // for nothing.
    if (this.state.get() === 'unknown') await this.looking;
    if (this.state.get() === 'sending') return undefined;
    if (this.sent) {
      const { sent } = this;
      const fate = await this.deliver(async () => undefined, true);
      if (this.sent !== sent) return this.sale();
      if (fate.state === 'unknown')
        return this.stop('Önceki tahsilatın kaydedilip kaydedilmediği bilinmiyor.');
      this.state.set('typing');
      if (fate.state === 'stored') {
        this.foundSale(fate);
        // If the house asks for the guest's account first, the lines that were added since belong to the next guest:
        // don't charge them to the last one's account.
        if (!this.lines.get().length || this.opening.house.par.infoFirst) return undefined;
      } else await this.mark();
    }
    const lines = await this.ready();
    let out: SentOrder | undefined;
    /** It learns meanwhile which records are other guests' sales. */
    const now = () => (out && this.sent?.at === out.at ? this.sent : out);
    const mark = async (sent?: PendingRequest) => {
      this.state.set(sent ? 'sending' : 'typing');
      const guests = [this, ...(this.questions.others?.() ?? [])];
      const known = now()?.known ?? guests.map(guest => guest.last);
      out = sent && { at: sent.at, until: sent.until, lines: lines!, known, order: '' };
      await this.mark(out);
    };
    const begin = () => this.state.set('sending');
    const find = async (isStored?: boolean) => {
      const sent = now();
      return sent && this.find(sent, isStored);
    };
    return lines && { lines, begin, mark, find, booked: this.booked, end: this.endSale };
  }

  private foundSale({ reply }: StoredResult): void {
    this.booked(reply.key);
    this.say('Önceki satış kaydedilmiş.', 'Success');
    this.endSale(true);
  }

  private endSale = (isPaid: boolean, problem = ''): void => {
    if (isPaid) this.strike();
    else this.problem.set(problem);
    if (this.state.get() === 'sending') this.state.set(this.sent ? 'unknown' : 'typing');
    if (isPaid) this.sold.set(this.sold.get() + 1);
  };

  /** Drops the lines that weren't sent. Those that may be in the kitchen stay, and are still looked for. */
  drop(): void {
    this.lines.set(this.lines.get().filter(this.isLocked));
    if (this.state.get() === 'typing') this.sent = undefined;
  }

  private stop(problem: string): undefined {
    this.problem.set(problem);
    this.say(problem, 'Warning');
    return undefined;
  }

  private keep(): Promise<void> {
    const lines = this.lines.get();
    const { info, cover } = this.opening;
    return this.questions.keep(
      lines.length || this.doubts.length
        ? {
            lines,
            choices: this.choices.get(),
            info,
            cover,
            order: this.begunAt,
            sent: this.sent,
            doubts: this.doubts,
            // If the app is closed before the answer comes, the next visit has to look for it.
            isUnknown: !!this.sent && this.state.get() !== 'typing',
          }
        : undefined,
    );
  }

  private restore({ lines, choices, info, cover, order, sent, isUnknown }: Typed): void {
    this.lastId = Math.max(...lines.map(line => line.kalemid));
    this.sent = sent;
    this.isLate = !!sent;
    this.begunAt = order;
    this.opening = { ...this.opening, info: this.opening.info ?? info, cover: this.opening.cover ?? cover };
    this.state.set(isUnknown ? 'unknown' : 'typing');
    this.choices.set(choices);
    this.lines.set(lines);
    this.problem.set(isUnknown ? UNKNOWN : 'Gönderilmemiş sipariş geri getirildi.');
  }
}

export const currencyName = (house: House, key: Key): string =>
  house.currencies.find(one => keyText(one._key) === keyText(key))?.adi ?? data.anadovizadi;

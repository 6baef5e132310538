import { findRowByKey, hasKey, type Key, keyOf, keyText, type Row } from '@/core/keys';
import { Big, formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { isDoneWithin } from '@/core/timeout';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { createQueuedQuantity, QUANTITY_KIND } from '@/framework/barcode/queuedQuantity';
import { ScanCalls, type ScanTransport, scanTransport } from '@/framework/barcode/scanCalls';
import { BARCODE_MODE } from '@/framework/barcode/scanModes';
import { type QueuedCode, type ScanEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { Draft } from '@/framework/drafts/draft';
import { maySeeStockLevels } from '@/framework/records/amountRights';
import { AdditionSender } from '@/framework/sending/additionSender';
import {
  additionOf,
  applyAnswer,
  type CountingJob,
  type CountingRequest,
  createJob,
  createRequestForPicked,
  createRetry,
  describeUncountedCode,
  NUMBER_NOT_FOUND,
  type ProductToConfirm,
  productUnitId,
  requestsToCount,
  type Tracking,
} from './countingJob';
import { StocktakeContents, sumKind } from './stocktakeContents';

/** What hasn't got into the count yet. */
interface StocktakeDraft {
  scans: (Omit<QueuedCode, 'id'> & { job?: CountingJob })[];
  shown: readonly ProductToConfirm[];
  collected?: readonly CollectedCode[];
  isShared?: boolean;
  /** Its `barcode` is a place among the scans here: they are named anew. */
  numbered?: ExpectedNumber;
}

/** A code that is collected with others, before all of them go in at once. */
interface CollectedCode {
  no: string;
  miktar: string;
}

/** Goods that are counted by their numbers: when their barcode was read, and how much of them that is. */
interface ExpectedNumber {
  by: Tracking;
  barcode: number;
  amount?: string;
}

const LINE_REDUCED = 'Kalem bu arada silinmiş ya da azaltılmış. Kalemler sekmesine bakın.';

const MAX_LEAVE_WAIT_MS = 3000;

const draftKindOf = (count: unknown) => `count ${keyText(count)}`;

/** Whether this device has codes for a count that haven't got in. */
export const hasStocktakeDraft = (count: unknown): Promise<boolean> => Draft.exists(draftKindOf(count));

/** One open count: the codes on their way into it, and what has got there during this visit. */
export class OpenStocktake {
  readonly record = new Observable<Row | undefined>(undefined);
  readonly problem = new Observable('');
  /** Stocks that were read and wait for their quantity, the newest first. */
  readonly productsToConfirm = new Observable<readonly ProductToConfirm[]>([]);
  readonly collectedCodes = new Observable<readonly CollectedCode[]>([]);
  /** Rows that are being picked in the stock list, with their quantities. */
  readonly pickedProducts = new Observable<Row[]>([]);
  /** The next code is a number of the goods whose barcode was read last: so much of a lot, or one serial after the other. */
  readonly expectedNumber = new Observable<ExpectedNumber | undefined>(undefined);
  /** The same for codes that were read before that was known, on a slow line or without one. */
  private numbered?: ExpectedNumber;
  readonly scans = new ScanQueue((kind, [entry], at) => this.take(kind, entry!, at), true);
  private readonly jobs = new WeakMap<ScanEntry, CountingJob>();
  /** Codes that were on their way when the app was closed. They must not go out again by themselves. */
  private readonly interrupted = new WeakSet<ScanEntry>();
  private readonly early = new WeakMap<ScanEntry, Promise<CallOutcome>>();
  private readonly calls: ScanCalls;
  readonly contents: StocktakeContents;
  /** Names of what was counted, by its line. */
  private readonly titles = new Map<string, string>();
  private readonly additionSender = new AdditionSender(
    names => this.contents.fetchSums(names),
    (name, sent, more) => this.tellMore(name, sent, more),
  );
  /** Kind of the sum that the last amount was added to. */
  private lastKind?: string;
  private draft?: Draft<StocktakeDraft>;
  private isScreenClosed = false;
  private lastShown = 0;

  constructor(
    private readonly listed: Row,
    private readonly io: ScanTransport = scanTransport,
  ) {
    this.calls = new ScanCalls(io);
    this.contents = new StocktakeContents(this.key, this.calls);
    this.scans.codes.watch(this.saveDraft);
    this.scans.codes.watch(() => {
      if (this.scans.failedCodes.length === this.scans.codes.get().length)
        void this.additionSender.checkForDoubled();
    });
    this.productsToConfirm.watch(this.saveDraft);
    this.collectedCodes.watch(this.saveDraft);
    this.pickedProducts.watch(this.saveDraft);
  }

  /** There is no connection: codes wait for it. */
  get isOffline(): Observable<boolean> {
    return this.calls.isOffline;
  }

  get key(): Key {
    return this.listed._key;
  }

  /** So much of a lot is counted: all that was read of its goods, as often as was typed for them since. */
  get expectedLotQuantity(): string | undefined {
    return this.amountOf(this.expectedNumber.get());
  }
  private amountOf({ barcode, amount: wanted }: Partial<ExpectedNumber> = {}): string | undefined {
    const { entry, meant } = this.scans.codes.get().find(({ id }) => id === barcode) ?? {};
    if (!wanted || !meant) return wanted;
    return toBigOrZero(wanted)
      .times(toBigOrZero(meant))
      .div(toBigOrZero(entry!.miktar || 1))
      .toFixed();
  }

  async load(): Promise<void> {
    this.problem.set('');
    // Codes wait for it.
    this.scans.pause();
    const answer = await this.io.send('scf_sayimfisi_getir', { key: this.key });
    // Whoever has waited for long has asked twice.
    if (this.record.get()) return;
    if (answer.state === 'done' && answer.reply.result) {
      this.record.set({ ...this.listed, ...answer.reply.result });
      if (!this.isScreenClosed) this.scans.resume();
      return;
    }
    this.problem.set(failureReason(answer, answer.state === 'unknown' ? undefined : 'Kayıt okunamadı.'));
  }

  /** Goes on with what an earlier visit, or an app that was killed, has left; answers how many codes go on. */
  async restoreDraft(): Promise<number> {
    const {
      draft,
      head,
      list: picked = [],
    } = await Draft.resumeNewest<StocktakeDraft>(draftKindOf(this.key), 'Sayım Fişi');
    if (this.isScreenClosed) {
      draft.release();
      return 0;
    }
    this.draft = draft;
    const { scans = [], shown = [], collected = [], isShared = false, numbered } = head ?? {};
    this.numbered = numbered;
    this.additionSender.othersAddToo ||= isShared;
    if (collected.length) this.collectedCodes.set(collected);
    if (picked.length) this.pickedProducts.set(picked);
    this.productsToConfirm.set([
      ...this.productsToConfirm.get(),
      ...shown.map(one => ({ ...one, id: ++this.lastShown })),
    ]);
    this.scans.restore(
      scans.map(({ job, ...scan }) => {
        if (job) this.jobs.set(scan.entry, job);
        if (scan.state === 'sending' && job?.todo[0] && !job.todo[0].reads) this.interrupted.add(scan.entry);
        return scan;
      }),
    );
    if (numbered) numbered.barcode = this.scans.codes.get()[numbered.barcode]?.id ?? 0;
    if (scans.every(({ state }) => state === 'failed')) this.expectedNumber.set(numbered);
    this.saveDraft();
    return scans.filter(({ state }) => state !== 'failed').length + shown.length;
  }

  private saveDraft = (): void =>
    this.draft?.save(() => {
      const scans = this.scans.codes.get().map(({ id, ...scan }) => ({
        ...scan,
        // Until it has been looked for, also a further visit has to do that.
        state: this.interrupted.has(scan.entry) ? ('sending' as const) : scan.state,
        job: this.jobs.get(scan.entry),
      }));
      const [collected, picked] = [this.collectedCodes.get(), this.pickedProducts.get()];
      if (!this.hasPendingCodes && !collected.length && !picked.length) return undefined;
      const awaited = this.expectedNumber.get() ?? this.numbered;
      const barcode = this.scans.codes.get().findIndex(({ id }) => id === awaited?.barcode);
      const numbered = awaited && { ...awaited, barcode };
      const head = {
        scans,
        shown: this.productsToConfirm.get(),
        collected,
        isShared: this.additionSender.othersAddToo,
        numbered,
      };
      return { head, list: picked };
    });

  /** What hasn't got in is on the device, and goes on the next time. */
  get isDraftStored(): boolean {
    return !!this.draft?.isStored;
  }

  /** The screen is gone: nobody waits for a connection any more, and what wasn't sent stays for the next visit. */
  close(): void {
    this.calls.close();
    this.scans.pause();
    this.isScreenClosed = true;
    this.draft?.release(this.scans.waitUntilSent());
  }

  /** Whoever leaves waits for what is on its way, but never for long. */
  async waitUntilSent(): Promise<void> {
    await isDoneWithin(this.scans.waitUntilSent(), MAX_LEAVE_WAIT_MS);
  }

  /** Codes, or stocks with a quantity, that would be lost with the screen. */
  get hasPendingCodes(): boolean {
    return this.pendingCount > 0;
  }

  get pendingCount(): number {
    return this.scans.codes.get().length + this.productsToConfirm.get().length;
  }

  private ask = (
    { method, args, reads: onlyReads }: CountingRequest,
    startedCall?: Promise<CallOutcome>,
  ): Promise<CallOutcome> => this.calls.callWithRetry(method, args, { onlyReads, startedCall });

  private start(kind: string, entry: ScanEntry): CountingJob {
    const { quick, kareBarkod } = entry;
    return createJob(this.key, kind, entry, { quick: quick !== false, definition: String(kareBarkod || '') });
  }

  private async take(
    kind: string,
    entry: ScanEntry,
    at: number,
  ): Promise<true | Pick<QueuedCode, 'reason' | 'unsure' | 'text'>> {
    if (kind === QUANTITY_KIND) {
      const taken = this.newestProductQuantity.applyQueuedQuantity(entry);
      return taken === true || { reason: taken };
    }
    const isNext = !!entry.barcode && entry.turu === 'S';
    if (!isNext) this.expectedNumber.set(undefined);
    const { numbered } = this;
    let awaited: ExpectedNumber | undefined;
    let { barcode, turu } = entry;
    const before = this.jobs.get(entry);
    let job = before ? createRetry(before, this.interrupted.has(entry)) : this.start(kind, entry);
    if (before) this.jobs.set(entry, job);
    job = await this.carry(entry, job);
    if (entry.barcode && job.reason === NUMBER_NOT_FOUND) {
      // Whoever has no number at hand goes on to other goods.
      const goods = await this.carry(entry, this.start(BARCODE_MODE.codeKind, { ...entry, turu: undefined }));
      if (goods.stock) job = goods;
    }
    if (numbered && job.code && job.reason && !job.stock) {
      // A number that was read before anybody knew that one was wanted.
      const { by } = numbered;
      const miktar = this.amountOf(numbered);
      const number = await this.carry(entry, this.start(kind, { ...entry, turu: by, miktar }));
      if (number.reason !== NUMBER_NOT_FOUND) {
        job = number;
        ({ barcode, by: turu } = numbered);
        if (by === 'S') awaited = numbered;
      }
    }
    this.jobs.set(entry, { ...job, log: [] });
    for (const read of job.log.toReversed()) {
      const id = this.scans.writeLog(job.corrects ? read : { ...read, code: entry.no }, job.corrects);
      if (turu && !job.stock && !job.corrects) void this.tellStock(id, String(entry.no), turu);
    }
    if (job.by) awaited = { by: job.by, barcode: at, amount: job.wanted };
    this.numbered = awaited;
    const isLast = this.scans.codes.get().at(-1)?.id === at;
    if (awaited && isLast) this.expectedNumber.set(awaited);
    else if (isNext && job.stock) this.expectedNumber.set(undefined);
    if (barcode && !job.stock && !job.reason) this.scans.remove(Number(barcode));
    if (job.shown)
      this.productsToConfirm.set([{ ...job.shown, id: ++this.lastShown }, ...this.productsToConfirm.get()]);
    return job.reason ? { reason: job.reason, unsure: job.unsure, text: describeUncountedCode(job) } : true;
  }

  private async carry(entry: ScanEntry, job: CountingJob): Promise<CountingJob> {
    while (job.todo.length && !job.reason) {
      const [step] = job.todo as [CountingRequest, ...CountingRequest[]];
      if (!step.reads) {
        job = await this.add(entry, job);
        continue;
      }
      const answer = this.ask(step, this.early.get(entry));
      this.early.delete(entry);
      job = applyAnswer(job, await answer);
    }
    return job;
  }

  /** A serial or a lot is only a number: says which stock it belongs to. */
  private async tellStock(id: number, number: string, turu: unknown): Promise<void> {
    const found = await this.contents.fetchSerialOrLot(number, turu === 'L');
    if (found?.stokaciklama) this.scans.writeLog({ name: found.stokaciklama, detail: number }, id);
  }

  /** Whether something is in that was sent without an answer; undefined: nobody can tell. */
  private async isIn(step: CountingRequest): Promise<boolean | undefined> {
    const sum = step.was === undefined ? undefined : await this.contents.fetchAdditionOf(step);
    return sum && this.additionSender.fetchWasAdded(sum.name, new Big(step.was!), sum.quantity);
  }

  /** The first thing that a code adds. */
  private async add(entry: ScanEntry, job: CountingJob): Promise<CountingJob> {
    const [step, ...left] = job.todo as [CountingRequest, ...CountingRequest[]];
    const sum = await this.contents.fetchAdditionOf(step);
    if (this.interrupted.delete(entry)) return applyAnswer(job, { state: 'unknown' }, await this.isIn(step));
    if (job.corrects && sum?.quantity.lt(0)) {
      const there = (await this.contents.fetchSums([sum.name]))?.get(sum.name);
      if (there?.plus(sum.quantity).lt(0)) return { ...job, reason: LINE_REDUCED };
    }
    let { todo } = job;
    const notePending = async (was?: Big) => {
      todo = [{ ...step, was: was?.toFixed() }, ...left];
      // Should the app be killed now, nobody knows whether it got in. It must not go out again by itself.
      this.jobs.set(entry, { ...job, todo });
      this.saveDraft();
      await this.draft?.waitUntilWritten();
    };
    const send = () => {
      const answer = this.ask(step);
      this.readAhead(entry);
      return answer;
    };
    const kind = sum && sumKind(sum);
    if (!sum || kind !== this.lastKind) void this.additionSender.checkForDoubled();
    this.lastKind = kind;
    if (!sum) {
      await notePending();
      return applyAnswer(job, await send());
    }
    this.titles.set(sum.name, String(job.stock?.aciklama ?? sum.productName ?? job.name));
    const { outcome, isAdded } = await this.additionSender.send({ ...sum, notePending, send });
    return applyAnswer({ ...job, todo }, outcome, isAdded);
  }

  /** While one code is being added, the next ones are already looked up: that halves the wait. */
  private readAhead(current: ScanEntry): void {
    const waiting = this.scans.codes.get().filter(scan => scan.state === 'waiting' && scan.entry !== current);
    for (const { kind, entry } of waiting.slice(0, 2)) {
      if (this.early.has(entry) || this.jobs.has(entry)) continue;
      const job = this.start(kind, entry);
      const [step] = job.todo;
      if (!step) continue;
      if (!step.reads) {
        void this.contents.fetchAdditionOf(step);
        continue;
      }
      const answer = this.calls.startReading(step.method, step.args);
      this.early.set(entry, answer);
      void answer.then(read => {
        const [add] = applyAnswer(job, read).todo;
        const sum = add && additionOf(add);
        if (sum) void this.additionSender.fetchExpectedSum(sum.name);
      });
    }
  }

  /** The network may have sent a code twice. Somebody else may have counted there, too: only the user can say. */
  private tellMore(name: string, sent: Big, more: Big): void {
    this.scans.addRemark(
      this.titles.get(name) ?? '',
      `${formatNumber(sent)} ${translate._('okuttunuz')}, ` +
        `${formatNumber(sent.plus(more))} ${translate._('eklendi. Başkası saymadıysa kaleme bakın.')}`,
    );
  }

  /** To be called when the count's lines were changed in another way than by codes. */
  forgetSums(): void {
    this.additionSender.forgetSums();
  }

  /** Nothing is left of what was read into a line: corrected, it would take away what isn't there. */
  handleDeletedLine(line: Row): void {
    this.forgetSums();
    const isOf = ({ args: { kart } }: CountingRequest) =>
      hasKey(kart._key_scf_stokkart) ? productUnitId(kart) === productUnitId(line) : line.takip === 'L';
    const reads = this.scans.log.get();
    this.scans.log.set(reads.filter(({ of }) => !(of as CountingRequest[] | undefined)?.some(isOf)));
  }

  /** Counts a shown stock as it was confirmed. Once, however often it is pressed. */
  countConfirmedProduct({ id }: ProductToConfirm): void {
    const shown = this.productsToConfirm.get().find(one => one.id === id);
    if (!shown) return;
    this.dismissProductToConfirm(shown);
    const steps = requestsToCount(this.key, shown);
    this.scans.add(BARCODE_MODE.codeKind, {
      no: shown.code,
      miktar: shown.amount,
      steps,
      stock: shown.reading.stokkart,
    });
  }

  changeProductToConfirm(
    shown: ProductToConfirm,
    part: Partial<Pick<ProductToConfirm, 'amount' | 'unit'>>,
  ): void {
    this.productsToConfirm.set(
      this.productsToConfirm.get().map(one => (one.id === shown.id ? { ...one, ...part } : one)),
    );
  }

  /** The newest stock that waits for its quantity. */
  readonly newestProductQuantity = createQueuedQuantity(
    this.scans,
    () => this.productsToConfirm.get().length > 0,
    amount => {
      this.changeProductToConfirm(this.productsToConfirm.get()[0]!, { amount: amount || '1' });
      return true;
    },
    undefined,
    () => this.productsToConfirm.get()[0]?.amount,
  );

  dismissProductToConfirm(shown: ProductToConfirm): void {
    this.productsToConfirm.set(this.productsToConfirm.get().filter(one => one.id !== shown.id));
  }

  /** Rows of the stock list with their quantities; says whether some of them are passive. */
  countPickedProducts(rows: readonly Row[]): boolean {
    for (const row of rows) {
      const step = row.durum === 'A' ? createRequestForPicked(this.key, row) : undefined;
      if (!step) continue;
      const miktar = String(step.args.kart.sayimmiktari);
      this.scans.add(BARCODE_MODE.codeKind, { no: row.stokkartkodu, miktar, steps: [step], stock: row });
    }
    return rows.some(row => row.durum === 'P');
  }

  /** Who may not know what the books say counts without it. */
  get hidesStockLevels(): boolean {
    return !maySeeStockLevels(zxcommon.getAuth, keyOf(this.record.get()?._key_sis_depo));
  }

  /** What the books say of a stock in this warehouse on the day of the count, in its main unit. */
  async fetchStockLevel(stock: unknown): Promise<{ amount?: Big; unit?: string }> {
    const answer = await this.io.send('scf_stokkart_listele', {
      filters: [{ field: '_key', operator: '=', value: stock }],
      sorts: [],
      params: this.productListParams,
      limit: 50,
      offset: 0,
    });
    const row = findRowByKey(resultOf(answer), stock);
    const isActual = this.record.get()?.farkmiktarturuack === 'Fiili';
    return { amount: toBig(isActual ? row?.fiili_stok : row?.gercek_stok), unit: row?.anabirimadi };
  }

  /** Goes on with a code without an answer where the count says what became of it; false: only the user can. */
  async resolveUnansweredCode(scan: QueuedCode): Promise<boolean> {
    const step = this.jobs.get(scan.entry)?.todo[0];
    const isIn = step && (await this.isIn(step));
    if (isIn) this.markAsCounted(scan);
    else if (isIn === false) this.scans.retry(scan.id);
    return isIn !== undefined;
  }

  /** The user has seen that it is in. */
  markAsCounted({ id, entry }: QueuedCode): void {
    this.jobs.set(entry, applyAnswer(this.jobs.get(entry)!, { state: 'unknown' }, true));
    this.scans.retry(id);
  }

  /** What the count has of a code without an answer, and had before it was sent. */
  async fetchCountedText({ entry }: QueuedCode): Promise<string | undefined> {
    const job = this.jobs.get(entry);
    const [step] = job?.todo ?? [];
    const { islemturu, serino1 } = step?.args.kart ?? {};
    // Of serials there is one each: whether it is there says all.
    const sum = step && !islemturu?.startsWith('SERI') && (await this.contents.fetchAdditionOf(step));
    if (sum) {
      const there = (await this.contents.fetchSums([sum.name]))?.get(sum.name);
      const before = step.was === undefined ? '' : `bu koddan önce ${formatNumber(step.was)}, `;
      const name = this.titles.get(sum.name) ?? job!.stock?.aciklama ?? job!.name;
      return there && `${name}: bu fişte ${before}şu an ${formatNumber(there)} sayılmış.`;
    }
    const number = String(serino1 ?? entry.no ?? entry.start);
    const there = await this.contents.fetchSerialOrLotQuantity(number);
    return there && `${number}: bu fişte ${there.eq(0) ? 'sayılmamış' : `${formatNumber(there)} sayılmış`}.`;
  }

  get upperOperation(): unknown {
    return keyOf(this.record.get()?._key_sis_ust_islem_turu);
  }

  /** Where and when it is counted: with it, stocks come with the quantities that the books have there. */
  get productListParams(): Row {
    const { _key_sis_depo, tarih } = this.record.get()!;
    return {
      _key_sis_depo: keyOf(_key_sis_depo),
      tarih,
      ustIslemTuruKeys: [keyText(this.upperOperation) || 0],
    };
  }
}

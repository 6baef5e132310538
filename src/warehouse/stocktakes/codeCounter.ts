import type { Key } from '@/core/keys';
import { Big, formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { CallOutcome } from '@/core/webservice';
import type { ScanCalls } from '@/framework/barcode/scanCalls';
import type { QueuedCode, ScanEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { canBeLabel } from '@/framework/barcode/weightBarcodes';
import { AdditionSender } from '@/framework/sending/additionSender';
import { applyAnswer, type CountingJob, createJob, createRetry, type LabelOfLot } from './countingJob';
import { additionOf, type CountingRequest } from './countingRequests';
import { type StocktakeContents, type SumAddition, sumKind } from './stocktakeContents';

const LINE_REDUCED = 'Kalem bu arada silinmiş ya da azaltılmış. Kalemler sekmesine bakın.';

/** So many codes are looked up ahead of their turn. */
const MAX_EARLY_LOOKUPS = 2;

/**
 * Sends scanned codes to the server, so that each is counted once. Keeps a job for each code of the scan queue, to go
 * on where a try has failed. Shows no messages: the returned job says why a code wasn't counted.
 */
export class CodeCounter {
  private readonly jobs = new WeakMap<ScanEntry, CountingJob>();
  /** Codes that were being sent when the app was closed. Whether they are counted is looked up before they are sent. */
  private readonly interruptedCodes = new WeakSet<ScanEntry>();
  private readonly earlyLookups = new WeakMap<ScanEntry, Promise<CallOutcome>>();
  /** Names of the counted products, by the name of the sum that they were added to. */
  private readonly productNames = new Map<string, string>();
  /** The `sumKind` of the last addition. */
  private lastSumKind?: string;
  private readonly additionSender = new AdditionSender(
    sumNames => this.contents.fetchSums(sumNames),
    (sumName, sent, surplus) => this.addDoubledRemark(sumName, sent, surplus),
  );

  /** `storeDraft` stores the jobs on the device, and waits until they are there. */
  constructor(
    private readonly stocktakeKey: Key,
    private readonly scans: ScanQueue,
    private readonly calls: ScanCalls,
    private readonly contents: StocktakeContents,
    private readonly storeDraft: () => Promise<void> | undefined,
  ) {
    scans.codes.watch(() => {
      const areAllDone = scans.failedCodes.length === scans.codes.get().length;
      if (areAllDone) void this.additionSender.checkForDoubled();
    });
  }

  /** Whether colleagues are known to count the same products, so that a lost answer can't always be explained. */
  get othersCountToo(): boolean {
    return this.additionSender.othersAddToo;
  }
  set othersCountToo(othersCountToo: boolean) {
    this.additionSender.othersAddToo = othersCountToo;
  }

  forgetSums(): void {
    this.additionSender.forgetSums();
  }

  /**
   * Returns what is known of a code: what is still to be sent, and why that has failed. Undefined if no try has been
   * made yet.
   */
  findJob(entry: ScanEntry): CountingJob | undefined {
    return this.jobs.get(entry);
  }

  /** Keeps what is known of a code in memory, for its next try and for the draft. */
  keepJob(entry: ScanEntry, job: CountingJob): void {
    this.jobs.set(entry, job);
  }

  /**
   * Returns whether a code was being sent when the app was closed, so that it may be counted, and nobody has looked
   * since whether it is.
   */
  isInterrupted(entry: ScanEntry): boolean {
    return this.interruptedCodes.has(entry);
  }

  /**
   * Takes over the job of a code from a draft. `wasSending`: the code was being sent when the app was closed. Then
   * `count` first looks whether it is counted.
   */
  restoreJob(entry: ScanEntry, job: CountingJob, { wasSending }: { wasSending: boolean }): void {
    this.jobs.set(entry, job);
    const [request] = job.todo;
    if (wasSending && request && !request.reads) this.interruptedCodes.add(entry);
  }

  private createJob(codeKind: string, entry: ScanEntry): CountingJob {
    const { quick, kareBarkod, barcode } = entry;
    return createJob(this.stocktakeKey, codeKind, entry, {
      needsConfirmation: quick === false,
      definition: String(kareBarkod || ''),
      label: this.findLabel(Number(barcode)),
    });
  }

  /** Finds the barcode that waits in the queue for its lot, by its id. Undefined if there is none. */
  private findLabel(codeId: number): LabelOfLot | undefined {
    const { entry, meant } = this.scans.codes.get().find(({ id }) => id === codeId) ?? {};
    const { perScan, unit } = (entry && this.jobs.get(entry)) ?? {};
    if (!entry || !perScan) return undefined;
    const typed = meant ?? (entry.listed ? undefined : entry.miktar);
    return {
      unit,
      perLabel: perScan === '1' ? undefined : perScan,
      // Behind the barcode of a box a number always counts boxes.
      typedForLabel: canBeLabel(entry.no ?? '') ? typed : undefined,
    };
  }

  /**
   * Counts a code on the server, or what is left of it after a failed try, and returns its job. `reason` is set if it
   * isn't counted, a text that the caller shows: the server doesn't know the code, its serial or lot has to be scanned
   * (`by`), or there was no answer. `shown` is set if the user has to confirm the quantity first. If the app was closed
   * while it was being sent, first looks whether it is counted. The code stays in the scan queue. `readAs`: see `countAs`; it
   * only matters for the first try.
   */
  count(codeKind: string, entry: ScanEntry, readAs = entry): Promise<CountingJob> {
    const failedJob = this.jobs.get(entry);
    if (!failedJob) return this.sendRequests(entry, this.createJob(codeKind, readAs));
    const job = createRetry(failedJob, { wasInterrupted: this.interruptedCodes.has(entry) });
    this.jobs.set(entry, job);
    return this.sendRequests(entry, job);
  }

  /**
   * Counts a code on the server as something else than it was scanned as, such as a lot in place of a barcode.
   * `readAs`: the changed entry; `entry`: the one in the queue. Returns the job as `count` does, with a `reason` if it
   * isn't that either.
   */
  countAs(codeKind: string, readAs: ScanEntry, entry: ScanEntry): Promise<CountingJob> {
    return this.sendRequests(entry, this.createJob(codeKind, readAs));
  }

  /**
   * Sends the requests of a job one after the other, until all are done or one has failed. Returns the changed job:
   * without `todo` if all is counted, else with the `reason`, and the failed request first in `todo`.
   */
  private async sendRequests(entry: ScanEntry, job: CountingJob): Promise<CountingJob> {
    while (job.todo.length && !job.reason) {
      const request = job.todo[0]!;
      if (!request.reads) {
        job = await this.sendAddition(entry, job);
        continue;
      }
      const answer = this.callServer(request, this.earlyLookups.get(entry));
      this.earlyLookups.delete(entry);
      job = applyAnswer(job, await answer);
    }
    return job;
  }

  /** Sends a request without messages, as `callWithRetry` does. */
  private callServer = (
    { method, args, reads: onlyReads }: CountingRequest,
    startedCall?: Promise<CallOutcome>,
  ): Promise<CallOutcome> => this.calls.callWithRetry(method, args, { onlyReads, startedCall });

  /**
   * Sends the first request of a job, which adds to the stocktake, and returns the changed job. Notes on the device
   * before that it is on its way. Without an answer looks whether it was counted, and if not sends it once more. If the
   * app was closed while it was being sent, only looks. Doesn't send a correction that would take away more than is
   * there: the job's `reason` then tells the user to look at the lines.
   */
  private async sendAddition(entry: ScanEntry, job: CountingJob): Promise<CountingJob> {
    const [request, ...laterRequests] = job.todo as [CountingRequest, ...CountingRequest[]];
    const addition = await this.contents.fetchAdditionOf(request);
    if (this.interruptedCodes.delete(entry))
      return applyAnswer(job, { state: 'unknown' }, { isCounted: await this.fetchWasCounted(request) });
    if (job.corrects && addition?.quantity.lt(0) && (await this.exceedsCounted(addition)))
      return { ...job, reason: LINE_REDUCED };

    let { todo } = job;
    const notePending = async (sumBefore?: Big) => {
      todo = [{ ...request, was: sumBefore?.toFixed() }, ...laterRequests];
      // If the app is closed now, the next visit has to find out whether the request was counted.
      this.jobs.set(entry, { ...job, todo });
      await this.storeDraft();
    };
    const send = () => {
      const answer = this.callServer(request);
      this.startEarlyLookups(entry);
      return answer;
    };
    const kind = addition && sumKind(addition);
    // Sums of different kinds overlap: an addition to one would look like a doubled one in the other.
    if (!addition || kind !== this.lastSumKind) void this.additionSender.checkForDoubled();
    this.lastSumKind = kind;
    if (!addition) {
      await notePending();
      return applyAnswer(job, await send());
    }
    this.productNames.set(addition.name, String(job.stock?.aciklama ?? addition.productName ?? job.name));
    const { outcome, isAdded } = await this.additionSender.send({ ...addition, notePending, send });
    return applyAnswer({ ...job, todo }, outcome, { isCounted: isAdded });
  }

  /**
   * Returns whether a correction would take away more than the stocktake holds, because a colleague has reduced the
   * line meanwhile. False if that can't be read.
   */
  private async exceedsCounted({ name, quantity }: SumAddition): Promise<boolean> {
    const counted = (await this.contents.fetchSums([name]))?.get(name);
    return !!counted?.plus(quantity).lt(0);
  }

  /**
   * Looks on the server whether a request without an answer was counted. Undefined if that can't be told: it can't be
   * read, colleagues count the same, or nobody knows what was counted before.
   */
  private async fetchWasCounted(request: CountingRequest): Promise<boolean | undefined> {
    const addition = request.was === undefined ? undefined : await this.contents.fetchAdditionOf(request);
    return (
      addition && this.additionSender.fetchWasAdded(addition.name, new Big(request.was!), addition.quantity)
    );
  }

  /**
   * Begins to look up the next two codes of the queue while this one is being counted, which halves the wait. Counts
   * nothing. Returns at once: `sendRequests` takes the answers when it is the codes' turn.
   */
  private startEarlyLookups(currentEntry: ScanEntry): void {
    const nextCodes = this.scans.codes
      .get()
      .filter(({ state, entry }) => state === 'waiting' && entry !== currentEntry)
      .slice(0, MAX_EARLY_LOOKUPS);
    for (const { kind, entry } of nextCodes) {
      if (this.earlyLookups.has(entry) || this.jobs.has(entry)) continue;
      const job = this.createJob(kind, entry);
      const [request] = job.todo;
      if (!request) continue;
      if (!request.reads) {
        void this.contents.fetchAdditionOf(request);
        continue;
      }
      const answer = this.calls.startReading(request.method, request.args);
      this.earlyLookups.set(entry, answer);
      void answer.then(outcome => {
        const [nextRequest] = applyAnswer(job, outcome).todo;
        const addition = nextRequest && additionOf(nextRequest);
        if (addition) void this.additionSender.fetchExpectedSum(addition.name);
      });
    }
  }

  /**
   * Adds a warning to the scan log that more was counted than scanned: "Çay: 3 okuttunuz, 6 eklendi …". The network may
   * have sent a code twice, or a colleague has counted the same: only the user can tell, and correct it. `surplus`: how
   * much more than `sent`.
   */
  private addDoubledRemark(sumName: string, sent: Big, surplus: Big): void {
    this.scans.addRemark(
      this.productNames.get(sumName) ?? '',
      `${formatNumber(sent)} ${translate._('okuttunuz')}, ` +
        `${formatNumber(sent.plus(surplus))} ${translate._('eklendi. Başkası saymadıysa kaleme bakın.')}`,
    );
  }

  /**
   * Looks on the server whether a code without an answer was counted. If so, takes it out of the queue; if not, has it
   * sent again in the background. Returns true in both cases. Returns false, and changes nothing, if that can't be
   * told: then the caller has to ask the user.
   */
  async resolveUnansweredCode(scan: QueuedCode): Promise<boolean> {
    const request = this.jobs.get(scan.entry)?.todo[0];
    const isCounted = request && (await this.fetchWasCounted(request));
    if (isCounted) this.markAsCounted(scan);
    else if (isCounted === false) this.scans.retry(scan.id);
    return isCounted !== undefined;
  }

  /**
   * Call it when the user says that a code without an answer was counted. The code leaves the queue; if it needs
   * further requests, such as for other variants, these are sent first, in the background.
   */
  markAsCounted({ id, entry }: QueuedCode): void {
    this.jobs.set(entry, applyAnswer(this.jobs.get(entry)!, { state: 'unknown' }, { isCounted: true }));
    this.scans.retry(id);
  }

  /**
   * Fetches how much the stocktake holds of a code without an answer, and returns it as a text for the user: "Çay: bu
   * fişte bu koddan önce 2, şu an 5 sayılmış." Undefined if it can't be read; the caller tells the user.
   */
  async fetchCountedText({ entry }: QueuedCode): Promise<string | undefined> {
    const job = this.jobs.get(entry);
    const [request] = job?.todo ?? [];
    const { islemturu, serino1 } = request?.args.kart ?? {};
    // A serial exists once, so it is enough whether the stocktake has it.
    const isSerial = islemturu?.startsWith('SERI');
    const addition = request && !isSerial && (await this.contents.fetchAdditionOf(request));
    if (addition) {
      const counted = (await this.contents.fetchSums([addition.name]))?.get(addition.name);
      const before = request.was === undefined ? '' : `bu koddan önce ${formatNumber(request.was)}, `;
      const name = this.productNames.get(addition.name) ?? job!.stock?.aciklama ?? job!.name;
      return counted && `${name}: bu fişte ${before}şu an ${formatNumber(counted)} sayılmış.`;
    }
    const number = String(serino1 ?? entry.no ?? entry.start);
    const counted = await this.contents.fetchSerialOrLotQuantity(number);
    return (
      counted && `${number}: bu fişte ${counted.eq(0) ? 'sayılmamış' : `${formatNumber(counted)} sayılmış`}.`
    );
  }
}

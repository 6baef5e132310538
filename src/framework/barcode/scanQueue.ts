import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { formatNumber, isRetailBarcode } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, webservice } from '@/core/webservice';
import { playBeep, playErrorSound } from '@/platform/sound';
import { isUnusuallyLarge, rememberAsConfirmed } from './largeQuantities';
import { scanTransport } from './scanCalls';
import { BARCODE_MODE, parseQuantityAndCode } from './scanModes';

export interface ScanEntry {
  no?: string;
  miktar?: string;
  /** This entry corrects the quantity of a code that was read before. */
  corrects?: ScanLogEntry;
  /** Of a quantity: the code that it was typed behind. */
  behind?: number;
  [more: string]: unknown;
}

export interface QueuedCode<Kind extends string = string> {
  /** When it was read: also names it. A correction that an earlier visit has left names its line by this. */
  readonly id: number;
  /** What kind of code it is, as its mode calls it. */
  readonly kind: Kind;
  readonly entry: ScanEntry;
  /** `typed`: a quantity that isn't sent yet, as the next digit may come. */
  readonly state: 'typed' | 'waiting' | 'sending' | 'failed';
  /** Why it failed, where that is known. */
  readonly reason?: string;
  /** It was sent and got no answer: it may be in. The user looks before it is sent again. */
  readonly unsure?: boolean;
  /** At its last try only a connection was missing: it goes by itself once there is one. */
  readonly unsent?: boolean;
  /** The user goes on without it: only he sends it. */
  readonly leftOut?: boolean;
  /** Its quantity is far beyond the usual: it isn't sent before the user says that it is right. */
  readonly asks?: boolean;
  /** What was to be added, where the code alone doesn't say it. */
  readonly text?: string;
  /** The server has taken a part of it, so it can't be sent again: the reason names the rest. */
  readonly partly?: boolean;
  /** The quantity that was typed for it before it was in. */
  readonly meant?: string;
}

/** Why a code isn't in, and whether it may be in all the same. `dropped`: only the login was gone. */
export type ScanFailure = Pick<QueuedCode, 'reason' | 'unsure' | 'unsent' | 'text'> & { dropped?: boolean };

/** Of a code that was only looked up: without an answer it is asked again as soon as there is a connection. */
export const lookupFailure = (outcome: CallOutcome): ScanFailure =>
  outcome.state === 'refused'
    ? { reason: failureReason(outcome), dropped: outcome.isLoginLost }
    : { unsent: outcome.state === 'unknown' };

/** True when the code is in; false or the reason when it isn't. */
type SendScan<Kind extends string = string> = (
  kind: Kind,
  entries: ScanEntry[],
  /** When it was read. */
  scannedAt: number,
) => Promise<boolean | string | ScanFailure>;

/** What a code has brought, to be read from an arm's length. */
export interface ScanLogText {
  name: string;
  amount?: string;
  unit?: string;
  /** Which of them it is: a code, a lot, a shelf. */
  detail?: string;
  /** As it was read. The next time its name is known before it is in. */
  code?: string;
  /** What its owner needs to correct the quantity. */
  of?: unknown;
}
export interface ScanLogEntry extends ScanLogText {
  readonly id: number;
  /** The code that brought it. */
  readonly scan?: number;
  /** Nothing that was read, but something to look at. */
  readonly isRemark?: true;
  /** It isn't in yet, or its quantity isn't. */
  readonly isComing?: boolean;
}

/** A quantity that is being typed. It stays open until the user goes on. */
interface TypedQuantity {
  text: string;
  /** What it is meant for: a code that isn't in yet, or what was read. */
  scanId: number;
  /** What counts if all digits are deleted again; none: as many as the code brings. */
  previousQuantity?: string;
}

/** A typed quantity is stored when no further key has come for so long. */
const TYPING_PAUSE_MS = 2000;

const isOnline = (): boolean => !connection.get().connectionLostFlag;

/** More pieces than these are hardly read one by one. */
const MAX_LOG_ENTRIES = 500;

export const codeTextOf = ({ entry }: QueuedCode): string =>
  String(entry.no ?? `${entry.start} – ${entry.end}`);

/** With how much of it was meant. */
export const describeCode = (scan: QueuedCode): string =>
  (!scan.meant && scan.text) || `${codeTextOf(scan)} × ${formatNumber(scan.meant ?? scan.entry.miktar ?? 1)}`;

/**
 * A barcode or a lot can stand for many, also a barcode that is read where a serial is awaited. Of what is looked at first, the
 * quantity is entered there.
 */
const canHaveQuantity = ({ kind, entry }: QueuedCode): boolean =>
  (kind === BARCODE_MODE.codeKind || entry.turu === 'L' || isRetailBarcode(entry.no ?? '')) &&
  entry.quick !== false;

/** The same code, read as something else: a serial as a barcode, a lot with its quantity as a serial. */
const isSameCodeOfOtherKind = (a: QueuedCode, b: QueuedCode): boolean =>
  parseQuantityAndCode(codeTextOf(a)).no === parseQuantityAndCode(codeTextOf(b)).no &&
  (a.kind !== b.kind || a.entry.turu !== b.entry.turu);

const isCorrectionOf = (logEntry: ScanLogEntry, { entry }: QueuedCode): boolean =>
  entry.corrects?.id === logEntry.id;

/**
 * All codes of a document, a count or a slip, from scanner, camera and keyboard. They are sent one after the other in
 * the order in which they came. A code that failed is heard and stays, with its quantity, until the user sends it again
 * or takes it away; the others go on. The owner of the record keeps the queue, so that it outlives the bar that shows it.
 */
export class ScanQueue<Kind extends string = string> {
  readonly codes = new Observable<readonly QueuedCode<Kind>[]>([]);
  /** What came in by codes, the newest first. */
  readonly log = new Observable<readonly ScanLogEntry[]>([]);
  /** On the keys beside them, for what was scanned last. */
  readonly typedQuantity = new Observable<TypedQuantity | undefined>(undefined);
  private typingTimer?: ReturnType<typeof setTimeout>;
  /** The code that was read last. */
  lastScanId = 0;
  private sendingId?: number;
  private sending?: Promise<void>;
  private waitingForConnection?: Promise<void>;
  private isPaused = false;

  /** `sounds`: a code that is in is heard, too, for those who look at the shelf and not at the screen. */
  constructor(
    private readonly send: SendScan<Kind>,
    private readonly playsSound = false,
  ) {}

  add(kind: Kind, entry: ScanEntry): void {
    this.finishTyping();
    this.lastScanId = nextTimestamp();
    this.codes.set([
      ...this.codes.get(),
      this.withSendState({ id: this.lastScanId, kind, entry, state: 'waiting' }),
    ]);
    this.startSending();
  }

  /** Codes that an earlier visit has left, as they were. */
  restore(codes: readonly Omit<QueuedCode<Kind>, 'id'>[]): void {
    const scans = codes.map(one => {
      const scan = { ...one, id: nextTimestamp() };
      return scan.state === 'failed' ? scan : this.withSendState(scan);
    });
    this.codes.set([...scans, ...this.codes.get()]);
    this.startSending();
  }

  /** No further code is sent; those that wait stay as they are. */
  pause(): void {
    this.isPaused = true;
  }

  /** Goes on after `stop`. */
  resume(): void {
    this.isPaused = false;
    this.startSending();
  }

  retry(id: number): void {
    const scan = this.findCode(id);
    if (scan?.state !== 'failed') return;
    if (scan.asks) rememberAsConfirmed(scan.entry.miktar);
    this.updateCode(id, {
      state: 'waiting',
      reason: undefined,
      unsure: undefined,
      leftOut: undefined,
      asks: undefined,
      text: undefined,
    });
    this.startSending();
  }

  /** The user goes on without these. */
  leaveOut(codes: readonly QueuedCode<Kind>[]): void {
    for (const { id } of codes) this.updateCode(id, { state: 'failed', leftOut: true });
  }

  /** Failed codes that can be sent again without the user looking at each one. */
  get retryableCodes(): readonly QueuedCode<Kind>[] {
    return this.failedCodes.filter(scan => !scan.unsure && !scan.asks && !scan.partly);
  }

  retryAll(): void {
    for (const { id } of this.retryableCodes) this.retry(id);
  }

  /** It means this by now. False: too late for that. */
  replaceCode(id: number, newCode: string): boolean {
    const scan = this.findCode(id);
    if (!scan || scan.state === 'failed') return false;
    // Whoever has it already reads it when its turn has come.
    scan.entry.no = newCode;
    this.updateCode(id, {});
    return true;
  }

  remove(id: number): void {
    this.codes.set(this.codes.get().filter(scan => scan.id !== id || scan.state === 'sending'));
    if (this.typedQuantity.get()?.scanId === id) this.typedQuantity.set(undefined);
    this.startSending();
  }

  get failedCodes(): readonly QueuedCode<Kind>[] {
    return this.codes.get().filter(scan => scan.state === 'failed');
  }

  /**
   * What was scanned last, whether it waits, is on its way, has failed or is in. Whoever types a quantity means this one;
   * if it was taken away, the newest that came in.
   */
  get lastScan(): ScanLogEntry | undefined {
    const id = this.typedQuantity.get()?.scanId ?? this.lastScanId;
    const scan = this.findCode(id);
    if (scan) {
      const no = codeTextOf(scan);
      const { name, detail, unit } = this.log.get().find(one => one.code === no) ?? { name: no };
      // A lot that takes what is left has none yet, but one can be typed for it.
      const amount = canHaveQuantity(scan) ? (scan.meant ?? scan.entry.miktar ?? '') : undefined;
      return { id, scan: id, name, detail, unit, amount, of: scan, isComing: true };
    }
    const read = this.findLogEntry(id) ?? this.log.get().find(one => !one.isRemark);
    const next = read && this.codes.get().findLast(one => isCorrectionOf(read, one));
    const isRefused = next?.state === 'failed';
    return read && { ...read, isComing: !!next, ...(next && !isRefused && { amount: next.entry.miktar }) };
  }

  /** What was read isn't in: by default what was read last. */
  hasFailed = (id = this.lastScanId): boolean => this.findCode(id)?.state === 'failed';

  /** A quantity can be typed for what was scanned last; not if its user has done without it. */
  get acceptsQuantity(): boolean {
    const { lastScan, lastScanId } = this;
    const isGone = lastScanId > 0 && !this.findCode(lastScanId) && !this.findLogEntry(lastScanId);
    return !isGone && lastScan?.amount !== undefined && lastScan.of !== undefined;
  }

  get quantity(): string | undefined {
    return this.typedQuantity.get()?.text;
  }

  /** A key beside it was pressed: this is what stands there now. Answers may come between two digits. */
  typeQuantity(text: string): void {
    const { lastScan } = this;
    if (!lastScan) return;
    const scan = this.findCode(lastScan.id);
    const { previousQuantity } = this.typedQuantity.get() ?? {
      previousQuantity: scan ? scan.meant : lastScan.amount,
    };
    this.typedQuantity.set(text ? { text, scanId: lastScan.id, previousQuantity } : undefined);
    clearTimeout(this.typingTimer);
    this.typingTimer = setTimeout(() => this.sendTypedQuantity(), TYPING_PAUSE_MS);
    this.setQuantityOf(lastScan, text || previousQuantity);
  }

  /** The user goes on: what was typed counts as it stands. */
  finishTyping(): void {
    this.sendTypedQuantity();
    this.typedQuantity.set(undefined);
  }

  /** So much was meant of a code, in or not. */
  correctQuantity(logEntry: ScanLogEntry, quantity: string): void {
    this.finishTyping();
    this.setQuantityOf(logEntry, quantity);
  }

  private sendTypedQuantity(): void {
    clearTimeout(this.typingTimer);
    this.typingTimer = undefined;
    const scans = this.codes.get();
    if (scans.some(({ state }) => state === 'typed'))
      this.codes.set(scans.map(scan => (scan.state === 'typed' ? this.withSendState(scan) : scan)));
    this.startSending();
  }

  /**
   * Sends the quantity along with a code that hasn't been sent yet. Else it is sent as a correction, after the codes
   * before it. `isNext`: before all others, as a lot among them would settle how much there is.
   */
  private setQuantityOf(
    { id, name }: Pick<ScanLogEntry, 'id' | 'name'>,
    quantity: string | undefined,
    sendsFirst = false,
  ): void {
    if (this.findCode(id)) {
      this.updateCode(id, { meant: quantity });
      return;
    }
    const read = this.findLogEntry(id);
    const isChanging = read && this.codes.get().some(scan => isCorrectionOf(read, scan));
    if (quantity === undefined || (quantity === read?.amount && !isChanging)) return;
    if (read?.of === undefined) {
      infoPanel.updatePanel(`${name}: ${translate._('Miktarı değiştirilemez.')}`, 'Warning');
      void playErrorSound();
      return;
    }
    const entry = { no: read.name, miktar: quantity, corrects: read };
    const scan: QueuedCode<Kind> = {
      id: nextTimestamp(),
      kind: BARCODE_MODE.codeKind as Kind,
      entry,
      state: 'typed',
    };
    const isTyped = this.typingTimer !== undefined && this.typedQuantity.get()?.scanId === read.id;
    const others = this.codesWithoutCorrectionsOf(read);
    this.codes.set(
      others.toSpliced(sendsFirst ? 0 : others.length, 0, isTyped ? scan : this.withSendState(scan)),
    );
    this.startSending();
  }

  /** The code is sent when those before it are done, unless its quantity is far beyond the usual. */
  private withSendState(scan: QueuedCode<Kind>): QueuedCode<Kind> {
    if (!isUnusuallyLarge(scan.entry.miktar)) return { ...scan, state: 'waiting' };
    void playErrorSound();
    return { ...scan, state: 'failed', asks: true };
  }

  private findCode(id: number): QueuedCode<Kind> | undefined {
    return this.codes.get().find(scan => scan.id === id);
  }

  private findLogEntry(id: number): ScanLogEntry | undefined {
    const reads = this.log.get();
    return reads.find(one => one.id === id) ?? reads.find(one => one.scan === id);
  }

  /** A newer correction takes the place of those before it. One that may be in stays: the user looks first. */
  private codesWithoutCorrectionsOf(logEntry: ScanLogEntry): readonly QueuedCode<Kind>[] {
    return this.codes
      .get()
      .filter(scan => !isCorrectionOf(logEntry, scan) || scan.state === 'sending' || scan.unsure);
  }

  /** Says what has come in; `id`: more is known now of what was said before. */
  writeLog(text: Partial<ScanLogText>, id = nextTimestamp()): number {
    const reads = this.log.get();
    const before = reads.find(one => one.id === id);
    const now = { name: '', scan: this.sendingId, ...before, ...text, id };
    this.log.set(
      before ? reads.map(one => (one === before ? now : one)) : [now, ...reads].slice(0, MAX_LOG_ENTRIES),
    );
    // Corrections that wait begin from here, also after the app was killed.
    for (const { entry } of this.codes.get()) if (entry.corrects?.id === id) entry.corrects = now;
    return id;
  }

  /** Something to look at, once for each of the goods. What was read last stays on top. */
  addRemark(name: string, detail: string): void {
    const reads = this.log.get().filter(one => !one.isRemark || one.name !== name);
    this.log.set(reads.toSpliced(1, 0, { id: nextTimestamp(), name, detail, isRemark: true }));
  }

  /** Until every code has been sent or has failed: what a save must wait for. What never got there is tried once more. */
  async waitUntilSent(): Promise<void> {
    this.finishTyping();
    if (this.unsentCodes.length) await webservice.pingWs();
    if (isOnline()) for (const { id } of this.unsentCodes) this.retry(id);
    while (this.sending) await this.sending;
  }

  private updateCode(id: number, changes: Partial<QueuedCode<Kind>>): void {
    this.codes.set(this.codes.get().map(scan => (scan.id === id ? { ...scan, ...changes } : scan)));
  }

  private startSending(): void {
    this.sending ??= this.sendAll().finally(() => {
      this.sending = undefined;
      // A code can come in the very moment in which the last one is done.
      if (this.nextToSend) this.startSending();
    });
  }

  private canSend = ({ state, entry: { corrects } }: QueuedCode): boolean => {
    // How much is missing is only known once an earlier correction is either in or not.
    const isUnclear = corrects && this.codes.get().some(one => one.unsure && isCorrectionOf(corrects, one));
    return !this.isPaused && state === 'waiting' && !isUnclear;
  };

  private get nextToSend(): QueuedCode<Kind> | undefined {
    return this.codes.get().find(this.canSend);
  }

  /**
   * Until the code that is sent, or is to be sent next, was read after that moment, or none is left; undefined if that is so
   * already. Such a code waits in its turn for whoever asks here.
   */
  waitForCodesBefore(time: number): Promise<void> | undefined {
    const areOlderCodesDone = () => {
      // A newer correction waits for no change, and older codes can follow it.
      const scans = this.codes.get().filter(({ id, entry }) => id <= time || !entry.corrects);
      const first = scans.find(({ state }) => state === 'sending') ?? scans.find(this.canSend);
      return !first || first.id > time;
    };
    return areOlderCodesDone() ? undefined : this.codes.until(areOlderCodesDone);
  }

  private async sendAll(): Promise<void> {
    for (;;) {
      const { nextToSend } = this;
      if (!nextToSend) return;
      this.updateCode(nextToSend.id, { state: 'sending' });
      const { reloginNumber } = data;
      this.sendingId = nextToSend.id;
      const result = await this.send(nextToSend.kind, [nextToSend.entry], nextToSend.id).catch(() => false);
      if (result === true) {
        if (this.playsSound) void playBeep();
        this.completeCode(this.findCode(nextToSend.id)!);
      } else {
        void playErrorSound();
        const { dropped, ...failure } = typeof result === 'object' ? result : { reason: result || undefined };
        const { corrects } = nextToSend.entry;
        // An older correction that is sent later would replace the newer one.
        const isReplaced =
          corrects &&
          this.codes.get().some(scan => scan.id > nextToSend.id && isCorrectionOf(corrects, scan));
        this.updateCode(nextToSend.id, { state: 'failed', unsent: undefined, ...failure });
        if (isReplaced && !failure.unsure) {
          this.remove(nextToSend.id);
          continue;
        }
        if (dropped) this.retryAfterLogin(nextToSend.id, reloginNumber);
        if (failure.unsent) this.waitingForConnection ??= this.retryWhenOnline();
      }
    }
  }

  /** A code is in. What was typed for it goes on with what it has brought. */
  private completeCode(scan: QueuedCode<Kind>): void {
    // Each that was refused as another kind of code is made good by one that is in.
    const refused = this.retryableCodes.find(one => !one.unsent && isSameCodeOfOtherKind(one, scan));
    this.codes.set(this.codes.get().filter(one => one !== scan && one !== refused));
    const read = this.findLogEntry(scan.id);
    const typed = this.typedQuantity.get();
    if (typed?.scanId === scan.id) {
      const { of = undefined, id = 0, amount } = read ?? {};
      this.typedQuantity.set(
        of === undefined
          ? undefined
          : { ...typed, scanId: id, previousQuantity: typed.previousQuantity ?? amount },
      );
    }
    this.setQuantityOf(read ?? { id: scan.id, name: codeTextOf(scan) }, scan.meant, true);
  }

  private get unsentCodes(): readonly QueuedCode<Kind>[] {
    return this.failedCodes.filter(scan => scan.unsent && !scan.leftOut);
  }

  /** Sends the codes again that failed only for want of a connection, as soon as there is one. */
  private async retryWhenOnline(): Promise<void> {
    do await scanTransport.waitBeforeRetry();
    while (!isOnline() && this.unsentCodes.length && !this.isPaused);
    this.waitingForConnection = undefined;
    for (const { id } of this.unsentCodes) this.retry(id);
  }

  /** Sends a code again that failed only because the login was dropped, as soon as there is a new one. */
  private retryAfterLogin(id: number, failedLoginSerial: number): void {
    const retryIfLoggedIn = () => {
      if (data.reloginNumber === failedLoginSerial && !this.isPaused) return;
      stop();
      if (!this.findCode(id)?.leftOut) this.retry(id);
    };
    const stop = connection.watch(retryIfLoggedIn);
    retryIfLoggedIn();
  }
}

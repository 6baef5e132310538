import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { formatNumber, isRetailBarcode } from '@/core/numbers';
import { Observable } from '@/core/observable';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, webservice } from '@/core/webservice';
import { playBeep, playErrorSound } from '@/platform/sound';
import { BARCODE, readCode } from './modes';
import { wire } from './scanCalls';
import { confirmQuantity, isUnusual } from './usual';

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
  at: number,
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
interface Typed {
  text: string;
  /** What it is meant for: a code that isn't in yet, or what was read. */
  of: number;
  /** What counts if all digits are deleted again; none: as many as the code brings. */
  before?: string;
}

/** A typed quantity is stored when no further key has come for so long. */
const REST_MS = 2000;

const isOnline = (): boolean => !connection.get().connectionLostFlag;

/** More pieces than these are hardly read one by one. */
const LOGGED = 500;

export const codeOf = ({ entry }: QueuedCode): string => String(entry.no ?? `${entry.start} – ${entry.end}`);

/** With how much of it was meant. */
export const textOf = (scan: QueuedCode): string =>
  (!scan.meant && scan.text) || `${codeOf(scan)} × ${formatNumber(scan.meant ?? scan.entry.miktar ?? 1)}`;

/**
 * A barcode or a lot can stand for many, also a barcode that is read where a serial is awaited. Of what is looked at first, the
 * quantity is entered there.
 */
const isMany = ({ kind, entry }: QueuedCode): boolean =>
  (kind === BARCODE.kind || entry.turu === 'L' || isRetailBarcode(entry.no ?? '')) && entry.quick !== false;

/** The same code, read as something else: a serial as a barcode, a lot with its quantity as a serial. */
const isOtherwise = (a: QueuedCode, b: QueuedCode): boolean =>
  readCode(codeOf(a)).no === readCode(codeOf(b)).no && (a.kind !== b.kind || a.entry.turu !== b.entry.turu);

const isOf = (read: ScanLogEntry, { entry }: QueuedCode): boolean => entry.corrects?.id === read.id;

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
  readonly typed = new Observable<Typed | undefined>(undefined);
  private resting?: ReturnType<typeof setTimeout>;
  /** The code that was read last. */
  newest = 0;
  private current?: number;
  private running?: Promise<void>;
  private waiting?: Promise<void>;
  private isStopped = false;

  /** `sounds`: a code that is in is heard, too, for those who look at the shelf and not at the screen. */
  constructor(
    private readonly send: SendScan<Kind>,
    private readonly sounds = false,
  ) {}

  add(kind: Kind, entry: ScanEntry): void {
    this.finish();
    this.newest = nextTimestamp();
    this.codes.set([...this.codes.get(), this.ready({ id: this.newest, kind, entry, state: 'waiting' })]);
    this.run();
  }

  /** Codes that an earlier visit has left, as they were. */
  restore(left: readonly Omit<QueuedCode<Kind>, 'id'>[]): void {
    const scans = left.map(one => {
      const scan = { ...one, id: nextTimestamp() };
      return scan.state === 'failed' ? scan : this.ready(scan);
    });
    this.codes.set([...scans, ...this.codes.get()]);
    this.run();
  }

  /** No further code is sent; those that wait stay as they are. */
  pause(): void {
    this.isStopped = true;
  }

  /** Goes on after `stop`. */
  resume(): void {
    this.isStopped = false;
    this.run();
  }

  retry(id: number): void {
    const scan = this.scanOf(id);
    if (scan?.state !== 'failed') return;
    if (scan.asks) confirmQuantity(scan.entry.miktar);
    this.change(id, {
      state: 'waiting',
      reason: undefined,
      unsure: undefined,
      leftOut: undefined,
      asks: undefined,
      text: undefined,
    });
    this.run();
  }

  /** The user goes on without these. */
  leaveOut(scans: readonly QueuedCode<Kind>[]): void {
    for (const { id } of scans) this.change(id, { state: 'failed', leftOut: true });
  }

  /** Failed codes that can be sent again without the user looking at each one. */
  get repeatable(): readonly QueuedCode<Kind>[] {
    return this.failed.filter(scan => !scan.unsure && !scan.asks && !scan.partly);
  }

  retryAll(): void {
    for (const { id } of this.repeatable) this.retry(id);
  }

  /** It means this by now. False: too late for that. */
  retype(id: number, no: string): boolean {
    const scan = this.scanOf(id);
    if (!scan || scan.state === 'failed') return false;
    // Whoever has it already reads it when its turn has come.
    scan.entry.no = no;
    this.change(id, {});
    return true;
  }

  remove(id: number): void {
    this.codes.set(this.codes.get().filter(scan => scan.id !== id || scan.state === 'sending'));
    if (this.typed.get()?.of === id) this.typed.set(undefined);
    this.run();
  }

  get failed(): readonly QueuedCode<Kind>[] {
    return this.codes.get().filter(scan => scan.state === 'failed');
  }

  /**
   * What was scanned last, whether it waits, is on its way, has failed or is in. Whoever types a quantity means this one;
   * if it was taken away, the newest that came in.
   */
  get last(): ScanLogEntry | undefined {
    const id = this.typed.get()?.of ?? this.newest;
    const scan = this.scanOf(id);
    if (scan) {
      const no = codeOf(scan);
      const { name, detail, unit } = this.log.get().find(one => one.code === no) ?? { name: no };
      // A lot that takes what is left has none yet, but one can be typed for it.
      const amount = isMany(scan) ? (scan.meant ?? scan.entry.miktar ?? '') : undefined;
      return { id, scan: id, name, detail, unit, amount, of: scan, isComing: true };
    }
    const read = this.readOf(id) ?? this.log.get().find(one => !one.isRemark);
    const next = read && this.codes.get().findLast(one => isOf(read, one));
    const isRefused = next?.state === 'failed';
    return read && { ...read, isComing: !!next, ...(next && !isRefused && { amount: next.entry.miktar }) };
  }

  /** What was read isn't in: by default what was read last. */
  isLost = (id = this.newest): boolean => this.scanOf(id)?.state === 'failed';

  /** A quantity can be typed for what was scanned last; not if its user has done without it. */
  get isCounted(): boolean {
    const { last, newest } = this;
    const isGone = newest > 0 && !this.scanOf(newest) && !this.readOf(newest);
    return !isGone && last?.amount !== undefined && last.of !== undefined;
  }

  get quantity(): string | undefined {
    return this.typed.get()?.text;
  }

  /** A key beside it was pressed: this is what stands there now. Answers may come between two digits. */
  type(text: string): void {
    const { last } = this;
    if (!last) return;
    const scan = this.scanOf(last.id);
    const { before } = this.typed.get() ?? { before: scan ? scan.meant : last.amount };
    this.typed.set(text ? { text, of: last.id, before } : undefined);
    clearTimeout(this.resting);
    this.resting = setTimeout(() => this.store(), REST_MS);
    this.mean(last, text || before);
  }

  /** The user goes on: what was typed counts as it stands. */
  finish(): void {
    this.store();
    this.typed.set(undefined);
  }

  /** So much was meant of a code, in or not. */
  correct(read: ScanLogEntry, amount: string): void {
    this.finish();
    this.mean(read, amount);
  }

  private store(): void {
    clearTimeout(this.resting);
    this.resting = undefined;
    const scans = this.codes.get();
    if (scans.some(({ state }) => state === 'typed'))
      this.codes.set(scans.map(scan => (scan.state === 'typed' ? this.ready(scan) : scan)));
    this.run();
  }

  /**
   * Sends the quantity along with a code that hasn't been sent yet. Else it is sent as a correction, after the codes
   * before it. `isNext`: before all others, as a lot among them would settle how much there is.
   */
  private mean(
    { id, name }: Pick<ScanLogEntry, 'id' | 'name'>,
    miktar: string | undefined,
    isNext = false,
  ): void {
    if (this.scanOf(id)) {
      this.change(id, { meant: miktar });
      return;
    }
    const read = this.readOf(id);
    const isChanging = read && this.codes.get().some(scan => isOf(read, scan));
    if (miktar === undefined || (miktar === read?.amount && !isChanging)) return;
    if (read?.of === undefined) {
      infoPanel.updatePanel(`${name}: ${translate._('Miktarı değiştirilemez.')}`, 'Warning');
      void playErrorSound();
      return;
    }
    const entry = { no: read.name, miktar, corrects: read };
    const scan: QueuedCode<Kind> = { id: nextTimestamp(), kind: BARCODE.kind as Kind, entry, state: 'typed' };
    const isTyped = this.resting !== undefined && this.typed.get()?.of === read.id;
    const others = this.without(read);
    this.codes.set(others.toSpliced(isNext ? 0 : others.length, 0, isTyped ? scan : this.ready(scan)));
    this.run();
  }

  /** The code is sent when those before it are done, unless its quantity is far beyond the usual. */
  private ready(scan: QueuedCode<Kind>): QueuedCode<Kind> {
    if (!isUnusual(scan.entry.miktar)) return { ...scan, state: 'waiting' };
    void playErrorSound();
    return { ...scan, state: 'failed', asks: true };
  }

  private scanOf(id: number): QueuedCode<Kind> | undefined {
    return this.codes.get().find(scan => scan.id === id);
  }

  private readOf(id: number): ScanLogEntry | undefined {
    const reads = this.log.get();
    return reads.find(one => one.id === id) ?? reads.find(one => one.scan === id);
  }

  /** A newer correction takes the place of those before it. One that may be in stays: the user looks first. */
  private without(read: ScanLogEntry): readonly QueuedCode<Kind>[] {
    return this.codes.get().filter(scan => !isOf(read, scan) || scan.state === 'sending' || scan.unsure);
  }

  /** Says what has come in; `id`: more is known now of what was said before. */
  writeLog(read: Partial<ScanLogText>, id = nextTimestamp()): number {
    const reads = this.log.get();
    const before = reads.find(one => one.id === id);
    const now = { name: '', scan: this.current, ...before, ...read, id };
    this.log.set(before ? reads.map(one => (one === before ? now : one)) : [now, ...reads].slice(0, LOGGED));
    // Corrections that wait begin from here, also after the app was killed.
    for (const { entry } of this.codes.get()) if (entry.corrects?.id === id) entry.corrects = now;
    return id;
  }

  /** Something to look at, once for each of the goods. What was read last stays on top. */
  remark(name: string, detail: string): void {
    const reads = this.log.get().filter(one => !one.isRemark || one.name !== name);
    this.log.set(reads.toSpliced(1, 0, { id: nextTimestamp(), name, detail, isRemark: true }));
  }

  /** Until every code has been sent or has failed: what a save must wait for. What never got there is tried once more. */
  async waitUntilSent(): Promise<void> {
    this.finish();
    if (this.unsent.length) await webservice.pingWs();
    if (isOnline()) for (const { id } of this.unsent) this.retry(id);
    while (this.running) await this.running;
  }

  private change(id: number, part: Partial<QueuedCode<Kind>>): void {
    this.codes.set(this.codes.get().map(scan => (scan.id === id ? { ...scan, ...part } : scan)));
  }

  private run(): void {
    this.running ??= this.sendAll().finally(() => {
      this.running = undefined;
      // A code can come in the very moment in which the last one is done.
      if (this.next) this.run();
    });
  }

  private isReady = ({ state, entry: { corrects } }: QueuedCode): boolean => {
    // How much is missing is only known once an earlier correction is either in or not.
    const isUnclear = corrects && this.codes.get().some(one => one.unsure && isOf(corrects, one));
    return !this.isStopped && state === 'waiting' && !isUnclear;
  };

  private get next(): QueuedCode<Kind> | undefined {
    return this.codes.get().find(this.isReady);
  }

  /**
   * Until the code that is sent, or is to be sent next, was read after that moment, or none is left; undefined if that is so
   * already. Such a code waits in its turn for whoever asks here.
   */
  waitForCodesBefore(at: number): Promise<void> | undefined {
    const isThrough = () => {
      // A newer correction waits for no change, and older codes can follow it.
      const scans = this.codes.get().filter(({ id, entry }) => id <= at || !entry.corrects);
      const first = scans.find(({ state }) => state === 'sending') ?? scans.find(this.isReady);
      return !first || first.id > at;
    };
    return isThrough() ? undefined : this.codes.until(isThrough);
  }

  private async sendAll(): Promise<void> {
    for (;;) {
      const { next } = this;
      if (!next) return;
      this.change(next.id, { state: 'sending' });
      const { reloginNumber } = data;
      this.current = next.id;
      const taken = await this.send(next.kind, [next.entry], next.id).catch(() => false);
      if (taken === true) {
        if (this.sounds) void playBeep();
        this.cameIn(this.scanOf(next.id)!);
      } else {
        void playErrorSound();
        const { dropped, ...why } = typeof taken === 'object' ? taken : { reason: taken || undefined };
        const { corrects } = next.entry;
        // An older correction that is sent later would replace the newer one.
        const isOver = corrects && this.codes.get().some(scan => scan.id > next.id && isOf(corrects, scan));
        this.change(next.id, { state: 'failed', unsent: undefined, ...why });
        if (isOver && !why.unsure) {
          this.remove(next.id);
          continue;
        }
        if (dropped) this.retryWithLogin(next.id, reloginNumber);
        if (why.unsent) this.waiting ??= this.sendLater();
      }
    }
  }

  /** A code is in. What was typed for it goes on with what it has brought. */
  private cameIn(scan: QueuedCode<Kind>): void {
    // Each that was refused as another kind of code is made good by one that is in.
    const refused = this.repeatable.find(one => !one.unsent && isOtherwise(one, scan));
    this.codes.set(this.codes.get().filter(one => one !== scan && one !== refused));
    const read = this.readOf(scan.id);
    const typed = this.typed.get();
    if (typed?.of === scan.id) {
      const { of = undefined, id = 0, amount } = read ?? {};
      this.typed.set(of === undefined ? undefined : { ...typed, of: id, before: typed.before ?? amount });
    }
    this.mean(read ?? { id: scan.id, name: codeOf(scan) }, scan.meant, true);
  }

  private get unsent(): readonly QueuedCode<Kind>[] {
    return this.failed.filter(scan => scan.unsent && !scan.leftOut);
  }

  /** Sends the codes again that failed only for want of a connection, as soon as there is one. */
  private async sendLater(): Promise<void> {
    do await wire.pause();
    while (!isOnline() && this.unsent.length && !this.isStopped);
    this.waiting = undefined;
    for (const { id } of this.unsent) this.retry(id);
  }

  /** Sends a code again that failed only because the login was dropped, as soon as there is a new one. */
  private retryWithLogin(id: number, serial: number): void {
    const look = () => {
      if (data.reloginNumber === serial && !this.isStopped) return;
      stop();
      if (!this.scanOf(id)?.leftOut) this.retry(id);
    };
    const stop = connection.watch(look);
    look();
  }
}

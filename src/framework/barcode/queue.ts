import { Cell } from '@/core/cell';
import { connection } from '@/core/connection';
import { data } from '@/core/data';
import { type Outcome, reasonOf, webservice } from '@/core/webservice';
import { beep, missSound } from '@/platform/sound';
import { wire } from './scanCalls';
import { confirmQuantity, isUnusual } from './usual';

export interface ScanEntry {
  no?: string;
  miktar?: string;
  /** This entry corrects the quantity of a code that was read before. */
  corrects?: LoggedRead;
  [more: string]: unknown;
}

export interface Scan<Kind extends string = string> {
  readonly id: number;
  /** What kind of code it is, as its mode calls it. */
  readonly kind: Kind;
  readonly entry: ScanEntry;
  readonly state: 'waiting' | 'sending' | 'failed';
  /** Why it failed, where that is known. */
  readonly reason?: string;
  /** It was sent and got no answer: it may be in. The user looks before it is sent again. */
  readonly unsure?: boolean;
  /** Only a connection was missing: it goes by itself once there is one. */
  readonly unsent?: boolean;
  /** Its quantity is far beyond the usual: it isn't sent before the user says that it is right. */
  readonly asks?: boolean;
  /** What was to be added, where the code alone doesn't say it. */
  readonly text?: string;
  /** Some of it is in, so it can't be sent again: the reason names the rest. */
  readonly partly?: boolean;
  /** So much was typed for it before it was in. */
  readonly meant?: string;
}

/** Why a code isn't in, and whether it may be in all the same. `dropped`: only the login was gone. */
export type NotTaken = Pick<Scan, 'reason' | 'unsure' | 'unsent' | 'text'> & { dropped?: boolean };

/** Of a code that was only looked up: without an answer it is asked again as soon as there is a connection. */
export const unread = (outcome: Outcome): NotTaken =>
  outcome.state === 'refused'
    ? { reason: reasonOf(outcome), dropped: outcome.dropped }
    : { unsent: outcome.state === 'unknown' };

/** True when the code is in; false or the reason when it isn't. */
type SendScan<Kind extends string = string> = (
  kind: Kind,
  entries: ScanEntry[],
) => Promise<boolean | string | NotTaken>;

/** What a code has brought, to be read from an arm's length. */
export interface Read {
  name: string;
  amount?: string;
  unit?: string;
  /** Which of them it is: a code, a lot, a shelf. */
  detail?: string;
  /** What its owner needs to correct the quantity. */
  of?: unknown;
}
export interface LoggedRead extends Read {
  readonly id: number;
  /** The code that brought it. */
  readonly scan?: number;
  /** Nothing that was read, but something to look at. */
  readonly isRemark?: true;
}

/** A quantity that is being typed, and the code that it is meant for: not in yet, or the newest that was read. */
interface Typed {
  text: string;
  of: number;
}

const isOnline = (): boolean => !connection.get().connectionLostFlag;

/** More pieces than these are hardly read one by one. */
const LOGGED = 500;

/**
 * All codes of a document, a count or a slip, from scanner, camera and keyboard. They are sent one after the other in
 * the order in which they came. A code that failed is heard and stays, with its quantity, until the user sends it again
 * or takes it away; the others go on. The owner of the record keeps the queue, so that it outlives the bar that shows it.
 */
export class ScanQueue<Kind extends string = string> {
  readonly scans = new Cell<readonly Scan<Kind>[]>([]);
  /** What came in by codes, the newest first. */
  readonly reads = new Cell<readonly LoggedRead[]>([]);
  /** Typed on the keys beside them, for the code that was read last. */
  readonly typed = new Cell<Typed | undefined>(undefined);
  /** Corrects the quantity of a code that is in already. Set by whoever owns the queue. */
  correct?: (read: LoggedRead, amount: string) => unknown;
  private current?: number;
  /**
   * Ids start at the present time, so they differ from those of earlier visits: a correction that was left there
   * names its line by id.
   */
  private lastId = Date.now();
  private running?: Promise<void>;
  private waiting?: Promise<void>;
  private isStopped = false;

  /** `heard`: a code that is in is heard, too, for those who look at the shelf and not at the screen. */
  constructor(
    private readonly send: SendScan<Kind>,
    private readonly heard = false,
  ) {}

  add(kind: Kind, entry: ScanEntry): void {
    this.applyTyped();
    const asks = isUnusual(entry.miktar);
    const scan: Scan<Kind> = { id: ++this.lastId, kind, entry, state: asks ? 'failed' : 'waiting' };
    this.scans.set([...this.scans.get(), asks ? { ...scan, asks } : scan]);
    if (asks) void missSound();
    this.run();
  }

  /** Codes that an earlier visit has left, as they were. */
  bring(left: readonly Omit<Scan<Kind>, 'id'>[]): void {
    this.scans.set([...left.map(scan => ({ ...scan, id: ++this.lastId })), ...this.scans.get()]);
    this.run();
  }

  /** No further code is sent; those that wait stay as they are. */
  stop(): void {
    this.isStopped = true;
  }

  /** Goes on after `stop`. */
  start(): void {
    this.isStopped = false;
    this.run();
  }

  retry(id: number): void {
    const scan = this.scans.get().find(one => one.id === id);
    if (scan?.state !== 'failed') return;
    if (scan.asks) confirmQuantity(scan.entry.miktar);
    this.change(id, {
      state: 'waiting',
      reason: undefined,
      unsure: undefined,
      unsent: undefined,
      asks: undefined,
      text: undefined,
    });
    this.run();
  }

  /** Failed codes that can be sent again without the user looking at each one. */
  get repeatable(): readonly Scan<Kind>[] {
    return this.failed.filter(scan => !scan.unsure && !scan.asks && !scan.partly);
  }

  retryAll(): void {
    for (const { id } of this.repeatable) this.retry(id);
  }

  drop(id: number): void {
    this.scans.set(this.scans.get().filter(scan => scan.id !== id || scan.state === 'sending'));
  }

  get failed(): readonly Scan<Kind>[] {
    return this.scans.get().filter(scan => scan.state === 'failed');
  }

  /**
   * The next code may arrive between two digits: both are for the one that was read before them, also when that isn't in
   * or has failed.
   */
  type(text: string): void {
    const last = this.scans.get().findLast(({ entry }) => !entry.corrects);
    const [read] = this.reads.get();
    const isIn = !last || (last.state === 'failed' && (read?.scan ?? 0) > last.id);
    const of = this.typed.get()?.of ?? (isIn ? read : last)?.id;
    this.typed.set(text && of !== undefined ? { text, of } : undefined);
  }

  /** What was typed counts: the user says so, or goes on to the next code. */
  applyTyped(): void {
    const { text, of } = this.typed.get() ?? {};
    this.typed.set(undefined);
    if (!text) return;
    const read = this.reads.get().find(one => one.id === of || one.scan === of);
    if (read) this.correct?.(read, text);
    else this.change(of!, { meant: text });
  }

  /** Says what has come in; `id`: more is known now of what was said before. */
  tell(read: Partial<Read>, id = ++this.lastId): number {
    const reads = this.reads.get();
    const isThere = reads.some(one => one.id === id);
    this.reads.set(
      isThere
        ? reads.map(one => (one.id === id ? { ...one, ...read } : one))
        : [{ name: '', ...read, id, scan: this.current }, ...reads].slice(0, LOGGED),
    );
    return id;
  }

  /** Something to look at, once for each of the goods. What was read last stays on top. */
  remark(name: string, detail: string): void {
    const reads = this.reads.get().filter(one => !one.isRemark || one.name !== name);
    this.reads.set(reads.toSpliced(1, 0, { id: ++this.lastId, name, detail, isRemark: true }));
  }

  /** Until every code has been sent or has failed: what a save must wait for. What never got there is tried once more. */
  async settled(): Promise<void> {
    if (this.unsent.length) await webservice.pingWs();
    if (isOnline()) for (const { id } of this.unsent) this.retry(id);
    while (this.running) await this.running;
  }

  private change(id: number, part: Partial<Scan<Kind>>): void {
    this.scans.set(this.scans.get().map(scan => (scan.id === id ? { ...scan, ...part } : scan)));
  }

  private run(): void {
    this.running ??= this.sendAll().finally(() => {
      this.running = undefined;
      // A code can come in the very moment in which the last one is done.
      if (this.next) this.run();
    });
  }

  private get next(): Scan<Kind> | undefined {
    return this.isStopped ? undefined : this.scans.get().find(scan => scan.state === 'waiting');
  }

  private async sendAll(): Promise<void> {
    for (;;) {
      const { next } = this;
      if (!next) return;
      this.change(next.id, { state: 'sending' });
      // Sent again later, a quantity that was refused would replace this one.
      const { corrects } = next.entry;
      for (const { id, entry, unsure } of this.failed)
        if (corrects && entry.corrects?.id === corrects.id && !unsure) this.drop(id);
      const { sessionSerial } = data;
      this.current = next.id;
      const taken = await this.send(next.kind, [next.entry]).catch(() => false);
      if (taken === true) {
        if (this.heard) void beep();
        const meant = this.scans.get().find(scan => scan.id === next.id)?.meant;
        const read = this.reads.get().find(one => one.scan === next.id);
        this.scans.set(this.scans.get().filter(scan => scan.id !== next.id));
        // Another quantity is being typed for it already: that one counts.
        if (meant !== undefined && read && this.typed.get()?.of !== next.id) this.correct?.(read, meant);
      } else {
        void missSound();
        const { dropped, ...why } = typeof taken === 'object' ? taken : { reason: taken || undefined };
        this.change(next.id, { state: 'failed', ...why });
        if (dropped) this.retryWithLogin(next.id, sessionSerial);
        if (why.unsent) this.waiting ??= this.sendLater();
      }
    }
  }

  private get unsent(): readonly Scan<Kind>[] {
    return this.failed.filter(scan => scan.unsent);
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
      if (data.sessionSerial === serial && !this.isStopped) return;
      stop();
      this.retry(id);
    };
    const stop = connection.watch(look);
    look();
  }
}

import { Cell } from '@/core/cell';
import { beep, missSound } from '@/platform/sound';

export interface ScanEntry {
  no?: string;
  miktar?: string;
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
  /** What was to be added, where the code alone doesn't say it. */
  readonly text?: string;
  /** Some of it is in, so it can't be sent again: the reason names the rest. */
  readonly partly?: boolean;
}

/** True when the code is in; false or the reason when it isn't, and whether it may be in all the same. */
type SendScan<Kind extends string = string> = (
  kind: Kind,
  entries: ScanEntry[],
) => Promise<boolean | string | Pick<Scan, 'reason' | 'unsure' | 'text'>>;

/**
 * All codes of a document, a count or a slip, from scanner, camera and keyboard. They are sent one after the other in
 * the order in which they came. A code that failed is heard and stays, with its quantity, until the user sends it again
 * or takes it away; the others go on. The owner of the record keeps the queue, so that it outlives the bar that shows it.
 */
export class ScanQueue<Kind extends string = string> {
  readonly scans = new Cell<readonly Scan<Kind>[]>([]);
  private lastId = 0;
  private running?: Promise<void>;
  private isStopped = false;

  /** `heard`: a code that is in is heard, too, for those who look at the shelf and not at the screen. */
  constructor(
    private readonly send: SendScan<Kind>,
    private readonly heard = false,
  ) {}

  add(kind: Kind, entry: ScanEntry): void {
    this.scans.set([...this.scans.get(), { id: ++this.lastId, kind, entry, state: 'waiting' }]);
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

  retry(id: number): void {
    this.change(id, { state: 'waiting', reason: undefined, unsure: undefined, text: undefined });
    this.run();
  }

  drop(id: number): void {
    this.scans.set(this.scans.get().filter(scan => scan.id !== id || scan.state === 'sending'));
  }

  get failed(): readonly Scan<Kind>[] {
    return this.scans.get().filter(scan => scan.state === 'failed');
  }

  /** Until every code has been sent or has failed: what a save must wait for. */
  async settled(): Promise<void> {
    while (this.running) await this.running;
  }

  private change(id: number, part: Partial<Scan<Kind>>): void {
    this.scans.set(this.scans.get().map(scan => (scan.id === id ? { ...scan, ...part } : scan)));
  }

  private run(): void {
    this.running ??= this.sendAll().finally(() => {
      this.running = undefined;
    });
  }

  private async sendAll(): Promise<void> {
    for (;;) {
      const next = this.scans.get().find(scan => scan.state === 'waiting');
      if (!next || this.isStopped) return;
      this.change(next.id, { state: 'sending' });
      const taken = await this.send(next.kind, [next.entry]).catch(() => false);
      if (taken === true) {
        if (this.heard) void beep();
        this.scans.set(this.scans.get().filter(scan => scan.id !== next.id));
      } else {
        void missSound();
        const why = typeof taken === 'object' ? taken : { reason: taken || undefined };
        this.change(next.id, { state: 'failed', ...why });
      }
    }
  }
}

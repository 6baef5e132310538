import { Cell } from '@/core/cell';
import { READS } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { stopSearching } from '@/ui/lookup/lookup';

/** What an open record reads, until its user has had enough of waiting: what hasn't answered by then counts as unanswered. */
export class Waits {
  /** How many answers are still to come. */
  readonly pending = new Cell(0);
  private isOver = false;
  private isLeft = false;
  private end = () => {};
  private over = new Promise<void>(() => {});

  constructor() {
    this.goOn();
  }

  /** From now on answers are waited for again. */
  goOn(): void {
    this.isOver = false;
    this.over = new Promise(resolve => {
      this.end = resolve;
    });
  }

  /** Until `goOn` nothing is sent any more either. */
  stop = (): void => {
    this.isOver = true;
    stopSearching();
    this.end();
  };

  /** The record was left: what its rules were about to do isn't done any more, and nothing is said or asked over another screen. */
  leave(): void {
    this.isLeft = true;
    this.isOver = true;
    this.end();
  }

  get isStopped(): boolean {
    return this.isOver;
  }

  async until<T>(work: Promise<T>, otherwise: T): Promise<T> {
    this.pending.set(this.pending.get() + 1);
    try {
      return await Promise.race([work, this.over.then(() => otherwise)]);
    } finally {
      this.pending.set(this.pending.get() - 1);
    }
  }

  /** The same outside, with an end to its waits. */
  on = (io: Io): Io => ({
    ...io,
    call: async (method, args, options) => {
      if (this.isOver) return { state: 'unknown', unsent: true };
      const answer = io.call(method, args, options);
      // Whoever went on without it would do it twice.
      return READS.test(method) ? this.until(answer, { state: 'unknown' }) : answer;
    },
    rate: (currency, date, parameter) => this.until(io.rate(currency, date, parameter), undefined),
    say: (...said) => void (this.isLeft || io.say(...said)),
    ask: async (...asked) => (this.isLeft ? undefined : io.ask(...asked)),
    fieldsDone: () => this.until(io.fieldsDone(), undefined),
  });
}

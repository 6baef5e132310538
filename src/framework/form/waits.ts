import { Observable } from '@/core/observable';
import { READ_METHODS } from '@/core/webservice';
import type { AppServices } from '@/framework/io';
import { stopSearching } from '@/ui/lookup/lookup';

/**
 * The calls that an open record waits for. The user can stop waiting: then calls that only read count as unanswered.
 */
export class Waits {
  /** How many answers are still to come. */
  readonly pending = new Observable(0);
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

  /** Ends all waits. Until `goOn` nothing more is sent. */
  stop = (): void => {
    this.isOver = true;
    stopSearching();
    this.end();
  };

  /** The record was left: its rules send, say and ask nothing any more, as another screen is shown by now. */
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

  /** The same `io`, but its calls end when the user stops waiting. */
  on = (app: AppServices): AppServices => ({
    ...app,
    callServer: async (method, args, options) => {
      if (this.isOver) return { state: 'unknown', unsent: true };
      const answer = app.callServer(method, args, options);
      // A call that changes something is always waited for: if the user went on without its answer, he would do it
      // twice.
      return READ_METHODS.test(method) ? this.until(answer, { state: 'unknown' }) : answer;
    },
    fetchRate: (currency, date, parameter) => this.until(app.fetchRate(currency, date, parameter), undefined),
    showMessage: (...said) => void (this.isLeft || app.showMessage(...said)),
    askUser: async (...asked) => (this.isLeft ? undefined : app.askUser(...asked)),
    waitForLookups: () => this.until(app.waitForLookups(), undefined),
  });
}

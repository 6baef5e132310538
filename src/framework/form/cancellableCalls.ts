import { Observable } from '@/core/observable';
import { READ_METHODS } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { stopWaitingForLookups } from '@/ui/lookup/lookup';

/**
 * The calls that an open record waits for. The user can stop waiting: then calls that only read count as unanswered.
 */
export class CancellableCalls {
  /** How many answers are still to come. */
  readonly pendingCount = new Observable(0);
  private isCancelled = false;
  private isClosed = false;
  private endWaits = () => {};
  private cancelled = new Promise<void>(() => {});

  constructor() {
    this.resume();
  }

  /** From now on answers are waited for again. */
  resume(): void {
    this.isCancelled = false;
    this.cancelled = new Promise(resolve => {
      this.endWaits = resolve;
    });
  }

  /** Ends all waits. Until `goOn` nothing more is sent. */
  cancelAll = (): void => {
    this.isCancelled = true;
    stopWaitingForLookups();
    this.endWaits();
  };

  /** The record was left: its rules send, say and ask nothing any more, as another screen is shown by now. */
  close(): void {
    this.isClosed = true;
    this.isCancelled = true;
    this.endWaits();
  }

  get areCancelled(): boolean {
    return this.isCancelled;
  }

  async waitOrCancel<T>(work: Promise<T>, resultIfCancelled: T): Promise<T> {
    this.pendingCount.set(this.pendingCount.get() + 1);
    try {
      return await Promise.race([work, this.cancelled.then(() => resultIfCancelled)]);
    } finally {
      this.pendingCount.set(this.pendingCount.get() - 1);
    }
  }

  /** The same `io`, but its calls end when the user stops waiting. */
  wrapServices = (app: AppServices): AppServices => ({
    ...app,
    callServer: async (method, args, options) => {
      if (this.isCancelled) return { state: 'unknown', unsent: true };
      const answer = app.callServer(method, args, options);
      // A call that changes something is always waited for: if the user went on without its answer, he would do it
      // twice.
      return READ_METHODS.test(method) ? this.waitOrCancel(answer, { state: 'unknown' }) : answer;
    },
    fetchRate: (currency, date, parameter) =>
      this.waitOrCancel(app.fetchRate(currency, date, parameter), undefined),
    showMessage: (...said) => void (this.isClosed || app.showMessage(...said)),
    askUser: async (...asked) => (this.isClosed ? undefined : app.askUser(...asked)),
    waitForLookups: () => this.waitOrCancel(app.waitForLookups(), undefined),
  });
}

import { Observable } from '@/core/observable';
import { READ_METHODS } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { stopWaitingForLookups } from '@/ui/lookup/lookup';

/**
 * The calls that an open record waits for. The user can stop waiting; calls that only read then count as unanswered.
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

  /**
   * Lets calls go out again after `cancelAll`. Those that were cancelled aren't repeated: whoever needs their answer
   * calls again.
   */
  resume(): void {
    this.isCancelled = false;
    this.cancelled = new Promise(resolve => {
      this.endWaits = resolve;
    });
  }

  /**
   * Ends all waits at once, also those for typed codes. What was sent goes on, but its answer is ignored. Rules can't
   * call the server any more until `resume`.
   */
  cancelAll = (): void => {
    this.isCancelled = true;
    stopWaitingForLookups();
    this.endWaits();
  };

  /**
   * Ends all waits for good, because the user has left the record. Its rules can't call the server, show messages or
   * ask questions any more.
   */
  close(): void {
    this.isClosed = true;
    this.isCancelled = true;
    this.endWaits();
  }

  /** True after `cancelAll` or `close`. */
  get areCancelled(): boolean {
    return this.isCancelled;
  }

  /**
   * Waits for a promise and returns its result, or throws its error. If the user stops waiting, returns
   * `resultIfCancelled` at once; the work itself goes on, and may still change something on the server.
   */
  async waitOrCancel<T>(work: Promise<T>, resultIfCancelled: T): Promise<T> {
    this.pendingCount.set(this.pendingCount.get() + 1);
    try {
      return await Promise.race([work, this.cancelled.then(() => resultIfCancelled)]);
    } finally {
      this.pendingCount.set(this.pendingCount.get() - 1);
    }
  }

  /**
   * Returns the same services, except that calls which only read end as "unknown" if the user stops waiting. After
   * `close` questions give undefined.
   */
  wrapServices = (app: AppServices): AppServices => ({
    ...app,
    callServer: async (method, args, options) => {
      if (this.isCancelled) return { state: 'unknown', unsent: true };
      const answer = app.callServer(method, args, options);
      // Changes are always waited for. Without their answer the user would make them again.
      return READ_METHODS.test(method) ? this.waitOrCancel(answer, { state: 'unknown' }) : answer;
    },
    fetchRate: (currency, date, parameter) =>
      this.waitOrCancel(app.fetchRate(currency, date, parameter), undefined),
    showMessage: (...said) => void (this.isClosed || app.showMessage(...said)),
    askUser: async (...asked) => (this.isClosed ? undefined : app.askUser(...asked)),
    waitForLookups: () => this.waitOrCancel(app.waitForLookups(), false),
  });
}

import type { ScanQueue } from '@/framework/barcode/scanQueue';
import { lookupsBefore } from '@/ui/lookup/lookup';

/**
 * Applies the user's changes to a record in the order in which he made them, however late their answers come. A change
 * can take several calls and questions: the next one starts when it has finished.
 */
export class ChangeQueue {
  /** Unfinished changes. */
  private readonly changes = new Set<{ at: number; done: Promise<unknown> }>();

  constructor(private readonly scanQueue: ScanQueue<any>) {}

  /** Returns unfinished changes and code lookups that the user started before this time. */
  private workBefore = (at: number): Promise<unknown>[] => [
    ...lookupsBefore(at),
    ...[...this.changes].flatMap(change => (change.at < at ? change.done : [])),
  ];

  /** Waits until all changes made before this time have finished. */
  async waitForOlder(at: number): Promise<void> {
    for (let older = this.workBefore(at); older.length; older = this.workBefore(at))
      await Promise.allSettled(older);
  }

  /**
   * Runs `apply`, a change that the user made at `madeAt`, and returns its result. Waits until everything that he
   * changed before has finished, also if it failed; runs at once if there is nothing. `waitForCodes`: also waits for
   * codes scanned before, as for a header change that affects all lines.
   */
  readonly enqueue = <T>(madeAt: number, apply: () => Promise<T>, waitForCodes = false): Promise<T> => {
    const olderCodes = waitForCodes ? this.scanQueue.waitForCodesBefore(madeAt) : undefined;
    const isNext = !olderCodes && !this.workBefore(madeAt).length;
    const done = isNext
      ? apply()
      : Promise.resolve(olderCodes)
          .then(() => this.waitForOlder(madeAt))
          .then(apply);
    const change = { at: madeAt, done };
    this.changes.add(change);
    return done.finally(() => this.changes.delete(change));
  };
}

import type { ScanQueue } from '@/framework/barcode/scanQueue';
import { lookupsBefore } from '@/ui/lookup/lookup';

/**
 * What the user does to a record is applied in the order in which he did it, so that what he typed last stands, however late the
 * answers come. One change can take several calls, with questions in between: nothing newer is sent before it is through.
 */
export class ChangeQueue {
  /** Changes that aren't through yet, and when the user made them. */
  private readonly changes = new Set<{ at: number; done: Promise<unknown> }>();

  constructor(private readonly scanQueue: ScanQueue<any>) {}

  /** Also codes that are still looked up: changes follow from them. */
  private workBefore = (at: number): Promise<unknown>[] => [
    ...lookupsBefore(at),
    ...[...this.changes].flatMap(change => (change.at < at ? change.done : [])),
  ];

  /** Until all changes before that moment are through. */
  async waitForOlder(at: number): Promise<void> {
    for (let older = this.workBefore(at); older.length; older = this.workBefore(at))
      await Promise.allSettled(older);
  }

  /** `ofAll`: a change of the header counts for all goods, so the codes that were read before it come first. */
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

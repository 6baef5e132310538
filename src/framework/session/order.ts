import { searchesBefore } from '@/ui/lookup/lookup';
import type { ScanQueue } from '../barcode/queue';

/**
 * What the user does to a record is applied in the order in which he did it, so that what he typed last stands, however late the
 * answers come. One change can take several calls, with questions in between: nothing newer is sent before it is through.
 */
export class Order {
  /** Changes that aren't through yet, and when the user made them. */
  private readonly changes = new Set<{ at: number; done: Promise<unknown> }>();

  constructor(private readonly scans: ScanQueue<any>) {}

  /** Also codes that are still looked up: changes follow from them. */
  private olderThan = (at: number): Promise<unknown>[] => [
    ...searchesBefore(at),
    ...[...this.changes].flatMap(change => (change.at < at ? change.done : [])),
  ];

  /** Until all changes before that moment are through. */
  async before(at: number): Promise<void> {
    for (let older = this.olderThan(at); older.length; older = this.olderThan(at))
      await Promise.allSettled(older);
  }

  /** `ofAll`: a change of the header counts for all goods, so the codes that were read before it come first. */
  readonly change = <T>(at: number, work: () => Promise<T>, ofAll = false): Promise<T> => {
    const codes = ofAll ? this.scans.through(at) : undefined;
    const isNext = !codes && !this.olderThan(at).length;
    const done = isNext
      ? work()
      : Promise.resolve(codes)
          .then(() => this.before(at))
          .then(work);
    const change = { at, done };
    this.changes.add(change);
    return done.finally(() => this.changes.delete(change));
  };
}

import { searched } from '@/ui/lookup/lookup';
import type { FormModel } from '../form/model';
import type { Form, Rule, Values } from '../form/types';

const SHOWN = 'shown';
const CURRENCY = '_key_sis_doviz';
const RATE = 'dovizkuru';
const KIND = 'kalemturu';
const OTHER_BRANCH = '_key_sis_sube_dest';
const FREE = ['text', 'note', 'txe', 'keyedit'];

/**
 * Fields whose values the server holds. They show what the server has made of all that was entered. Only a field
 * whose own change is still on its way keeps what was typed, however long the answers take and in whatever order they
 * come.
 */
export class LiveFields {
  /** The last change of each field, on its way or done. */
  private readonly changes = new Map<string, Promise<unknown>>();
  /** Changes that aren't sent yet, by when the user made them. */
  private readonly held = new Map<number, Promise<unknown>>();
  /** The last of the changes that have to go one after the other. */
  private readonly lanes = new Map<string, Promise<unknown>>();

  constructor(
    private readonly form: () => FormModel | undefined,
    private readonly read: () => Values,
  ) {}

  readonly rules: Rule[] = [
    {
      on: SHOWN,
      run: () => ({
        set: Object.fromEntries(Object.entries(this.read()).filter(([name]) => !this.isOwn(name))),
      }),
    },
    // The old rate doesn't fit a new currency. It is removed at once, so that the user can type one without waiting
    // for the server's.
    { on: CURRENCY, run: ({ v }) => (RATE in v ? { set: { [RATE]: null } } : undefined) },
  ];

  /** Whether the user has changed the field and the server doesn't know it yet. */
  private isOwn = (name: string): boolean =>
    !!this.form()?.unheard.get().includes(name) || !!this.form()?.soughtIn(name);

  /** The record as the looks of its fields depend on it: what was just chosen counts before the server has answered. */
  looked = (record: Values, { v }: Form): Values => ({
    ...record,
    ...Object.fromEntries(
      [CURRENCY, KIND, OTHER_BRANCH].filter(name => name in v).map(name => [name, v[name]]),
    ),
  });

  show(): void {
    this.form()?.fire(SHOWN);
  }

  /**
   * When a record is chosen by its code, the server may set other fields from it, such as the currency from an
   * account. So changes that the user has made after typing a code wait until its record was sent; else they would be
   * replaced.
   */
  private codesBefore(field: string): Promise<unknown> | undefined {
    const since = this.form()?.timeOf(field) ?? 0;
    const codes = this.form()?.soughtBefore(since) ?? [];
    const older = [...this.held].flatMap(([time, sent]) => (time < since ? sent : []));
    if (!codes.length && !older.length) return undefined;
    const sent = Promise.all([...older, codes.length && searched()])
      .then(() => Promise.allSettled(codes.map(code => this.changes.get(code))))
      .finally(() => this.held.delete(since));
    this.held.set(since, sent);
    return sent;
  }

  /**
   * Changes are sent one after the other. If one were repeated for want of an answer after a newer one was sent, it
   * could replace that: a typed rate by that of its currency, an amount by that of its price. Only texts affect no
   * other field, and need not wait.
   */
  private inOrder<T>(field: string, work: () => Promise<T>): Promise<T> {
    const lane = FREE.includes(this.form()?.widget(field) ?? '') ? field : '';
    const before = this.lanes.get(lane);
    const run = before ? Promise.allSettled([before]).then(work) : work();
    this.lanes.set(lane, run);
    return run.finally(() => this.lanes.get(lane) === run && this.lanes.delete(lane));
  }

  /** Waits for all that the server wants to know about a change. */
  async send<T>(field: string, work: () => Promise<T>): Promise<T> {
    const { unheard } = this.form()!;
    unheard.set([...unheard.get(), field]);
    const codes = this.codesBefore(field);
    const start = () => this.inOrder(field, work);
    const change = codes ? codes.then(start) : start();
    this.changes.set(field, change);
    try {
      return await change;
    } finally {
      unheard.set(unheard.get().toSpliced(unheard.get().indexOf(field), 1));
      this.show();
    }
  }
}

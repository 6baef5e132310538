import { searched } from '@/ui/lookup/lookup';
import type { FormModel } from '../form/model';
import type { Form, Rule, Values } from '../form/types';

const SHOWN = 'shown';
const CURRENCY = '_key_sis_doviz';
const RATE = 'dovizkuru';
const FREE = ['text', 'note', 'txe', 'keyedit'];

/**
 * Fields whose values the server holds. They show what it has made of all that was entered, but for a field whose own change
 * is still on its way: that one keeps what was typed, however long the answers take and in whatever order they come.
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
    // Another currency has another rate. Whoever knows it needn't wait for the server's.
    { on: CURRENCY, run: ({ v }) => (RATE in v ? { set: { [RATE]: null } } : undefined) },
  ];

  /** The server hasn't heard yet what the user wants there. */
  private isOwn = (name: string): boolean =>
    !!this.form()?.unheard.get().includes(name) || !!this.form()?.soughtIn(name);

  /** The record as the looks of its fields depend on it. */
  looked = (record: Values, { v }: Form): Values =>
    CURRENCY in v ? { ...record, [CURRENCY]: v[CURRENCY] } : record;

  show(): void {
    this.form()?.fire(SHOWN);
  }

  /**
   * The server may make much of a record, such as an account with its currency. So what was changed after a code was typed
   * waits until its record has gone out, as it would have on a good network.
   */
  private turnOf(field: string): Promise<unknown> | undefined {
    const since = this.form()?.timeOf(field) ?? 0;
    const codes = this.form()?.soughtBefore(since) ?? [];
    const older = [...this.held].flatMap(([time, turn]) => (time < since ? turn : []));
    if (!codes.length && !older.length) return undefined;
    const turn = Promise.all([...older, codes.length && searched()])
      .then(() => Promise.allSettled(codes.map(code => this.changes.get(code))))
      .finally(() => this.held.delete(since));
    this.held.set(since, turn);
    return turn;
  }

  /**
   * What goes out again for want of an answer must not come after something newer, and replace it: a typed rate would give way
   * to that of its currency, an amount to its price. Only a text makes nothing of the others.
   */
  private inOrder(field: string, work: () => Promise<unknown>): Promise<unknown> {
    const lane = FREE.includes(this.form()?.widget(field) ?? '') ? field : '';
    const before = this.lanes.get(lane);
    const run = before ? Promise.allSettled([before]).then(work) : work();
    this.lanes.set(lane, run);
    return run.finally(() => this.lanes.get(lane) === run && this.lanes.delete(lane));
  }

  /** Waits for all that the server wants to know about a change. */
  async send(field: string, work: () => Promise<unknown>): Promise<void> {
    const { unheard } = this.form()!;
    unheard.set([...unheard.get(), field]);
    const turn = this.turnOf(field);
    const start = () => this.inOrder(field, work);
    const change = turn ? turn.then(start) : start();
    this.changes.set(field, change);
    try {
      await change;
    } finally {
      unheard.set(unheard.get().toSpliced(unheard.get().indexOf(field), 1));
      this.show();
    }
  }
}

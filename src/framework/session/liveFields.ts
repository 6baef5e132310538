import type { FormModel } from '../form/model';
import type { Form, Rule, Values } from '../form/types';

const SHOWN = 'shown';
const CURRENCY = '_key_sis_doviz';
const RATE = 'dovizkuru';

/**
 * Fields whose values the server holds. They show what it has made of all that was entered, but for a field whose own change
 * is still on its way: that one keeps what was typed, however long the answers take and in whatever order they come.
 */
export class LiveFields {
  private readonly waiting: string[] = [];

  constructor(
    private readonly form: () => FormModel | undefined,
    private readonly read: () => Values,
  ) {}

  readonly rules: Rule[] = [
    {
      on: SHOWN,
      run: () => ({
        set: Object.fromEntries(Object.entries(this.read()).filter(([name]) => !this.waiting.includes(name))),
      }),
    },
    // Another currency has another rate. Whoever knows it needn't wait for the server's.
    { on: CURRENCY, run: ({ v }) => (RATE in v ? { set: { [RATE]: null } } : undefined) },
  ];

  /** The record as the looks of its fields depend on it. */
  looked = (record: Values, { v }: Form): Values =>
    CURRENCY in v ? { ...record, [CURRENCY]: v[CURRENCY] } : record;

  show(): void {
    this.form()?.fire(SHOWN);
  }

  /** Waits for all that the server wants to know about a change. */
  async send(field: string, work: () => Promise<unknown>): Promise<void> {
    this.waiting.push(field);
    try {
      await work();
    } finally {
      this.waiting.splice(this.waiting.indexOf(field), 1);
      this.show();
    }
  }
}

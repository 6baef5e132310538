import type { FormModel } from '../form/model';
import type { Rule, Values } from '../form/types';

const SHOWN = 'shown';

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

  readonly rule: Rule = {
    on: SHOWN,
    run: () => ({
      set: Object.fromEntries(Object.entries(this.read()).filter(([name]) => !this.waiting.includes(name))),
    }),
  };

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

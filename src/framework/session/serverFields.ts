import type { FormModel } from '@/framework/form/formModel';
import type { FieldRule, Form, Values } from '@/framework/form/types';
import { waitForRunningLookups } from '@/ui/lookup/lookup';
import type { ChangeQueue } from './changeQueue';
import { CURRENCY, RATE } from './dependentFields';

const REFRESHED = 'shown';
/** Other fields' choices, or whether they are locked, depend on these. */
const FIELDS_WITH_EFFECTS = [CURRENCY, 'kalemturu', '_key_scf_carikart'];
/** Types of text fields. Changing them has no effect on the lines. */
const TEXTS = ['text', 'note', 'txe', 'keyedit'];

/**
 * Form fields whose values the server holds. They show the server's answer, except while the user's own change of a
 * field is still on its way.
 */
export class ServerFields {
  constructor(
    private readonly form: () => FormModel | undefined,
    private readonly serverValues: () => Values,
    private readonly enqueue: ChangeQueue['enqueue'],
  ) {}

  readonly rules: FieldRule[] = [
    {
      on: REFRESHED,
      run: () => ({
        set: Object.fromEntries(
          Object.entries(this.serverValues()).filter(([name]) => !this.isPending(name)),
        ),
      }),
    },
    // The old rate doesn't fit the new currency. It is cleared at once, so that the user can type one without waiting
    // for the server's.
    { on: CURRENCY, run: ({ values }) => (RATE in values ? { set: { [RATE]: null } } : undefined) },
  ];

  /** Returns whether the user has changed the field and the server hasn't confirmed it yet. */
  private isPending = (name: string): boolean =>
    !!this.form()?.pendingFields.get().includes(name) || !!this.form()?.pendingLookup(name);

  /**
   * Returns a copy of the record with the currency, kind of line and account that the user has just chosen in the form,
   * even if the server hasn't confirmed them yet. Other fields' choices and locks depend on these. Changes and sends
   * nothing.
   */
  withPendingChoices = (record: Values, { values }: Form): Values => ({
    ...record,
    ...Object.fromEntries(
      FIELDS_WITH_EFFECTS.filter(name => name in values).map(name => [name, values[name]]),
    ),
  });

  /** Shows the values of the local copy, except in fields with pending changes. Asks the server nothing. */
  refresh(): void {
    this.form()?.emit(REFRESHED);
  }

  /**
   * Runs `send` after all older changes, and returns its result. `send` sends the change of this field, and shows
   * failures itself. The field shows what the user has entered until that has ended, then the server's value, so the
   * old one after a refusal. `isOvertaken` tells whether he has changed the same field again meanwhile.
   */
  async sendChange<T>(
    field: string,
    send: (isOvertaken: () => Promise<boolean>) => Promise<T>,
    madeAt = this.form()!.timeOf(field),
  ): Promise<T> {
    const { pendingFields, widgetTypeOf } = this.form()!;
    const isOvertaken = async () => {
      await waitForRunningLookups();
      return pendingFields.get().indexOf(field) !== pendingFields.get().lastIndexOf(field);
    };
    pendingFields.set([...pendingFields.get(), field]);
    try {
      return await this.enqueue(madeAt, () => send(isOvertaken), !TEXTS.includes(widgetTypeOf(field) ?? ''));
    } finally {
      pendingFields.set(pendingFields.get().toSpliced(pendingFields.get().indexOf(field), 1));
      this.refresh();
    }
  }
}

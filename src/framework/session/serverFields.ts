import type { FormModel } from '@/framework/form/formModel';
import type { FieldRule, Form, Values } from '@/framework/form/types';
import { waitForRunningLookups } from '@/ui/lookup/lookup';
import type { ChangeQueue } from './changeQueue';
import { CURRENCY, RATE } from './dependentFields';

const REFRESHED = 'shown';
/** What other fields offer, or whether they can be changed, depends on these. */
const FIELDS_WITH_EFFECTS = [CURRENCY, 'kalemturu', '_key_scf_carikart'];
/** No line follows a change of these. */
const TEXTS = ['text', 'note', 'txe', 'keyedit'];

/**
 * Fields whose values the server holds. They show what the server has made of all that was entered. Only a field
 * whose own change is still on its way keeps what was typed, however long the answers take and in whatever order they
 * come.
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
    // The old rate doesn't fit a new currency. It is removed at once, so that the user can type one without waiting
    // for the server's.
    { on: CURRENCY, run: ({ values }) => (RATE in values ? { set: { [RATE]: null } } : undefined) },
  ];

  /** Whether the user has changed the field and the server doesn't know it yet. */
  private isPending = (name: string): boolean =>
    !!this.form()?.pendingFields.get().includes(name) || !!this.form()?.pendingLookup(name);

  /** The record as the looks of its fields depend on it: what was just chosen counts before the server has answered. */
  withPendingChoices = (record: Values, { values }: Form): Values => ({
    ...record,
    ...Object.fromEntries(
      FIELDS_WITH_EFFECTS.filter(name => name in values).map(name => [name, values[name]]),
    ),
  });

  refresh(): void {
    this.form()?.emit(REFRESHED);
  }

  /**
   * Waits for all that the server wants to know about a change, which may be overtaken by a newer one of the same field: also
   * by a code that is still looked up.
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

import { searched } from '@/ui/lookup/lookup';
import type { FormModel } from '../form/model';
import type { Form, Rule, Values } from '../form/types';
import { CURRENCY, RATE } from './meaning';
import type { Order } from './order';

const SHOWN = 'shown';
/** What other fields offer, or whether they can be changed, depends on these. */
const DECIDING = [CURRENCY, 'kalemturu', '_key_scf_carikart'];
/** No line follows a change of these. */
const TEXTS = ['text', 'note', 'txe', 'keyedit'];

/**
 * Fields whose values the server holds. They show what the server has made of all that was entered. Only a field
 * whose own change is still on its way keeps what was typed, however long the answers take and in whatever order they
 * come.
 */
export class LiveFields {
  constructor(
    private readonly form: () => FormModel | undefined,
    private readonly read: () => Values,
    private readonly inOrder: Order['change'],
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
    ...Object.fromEntries(DECIDING.filter(name => name in v).map(name => [name, v[name]])),
  });

  show(): void {
    this.form()?.fire(SHOWN);
  }

  /**
   * Waits for all that the server wants to know about a change, which may be overtaken by a newer one of the same field: also
   * by a code that is still looked up.
   */
  async send<T>(
    field: string,
    work: (isOvertaken: () => Promise<boolean>) => Promise<T>,
    at = this.form()!.timeOf(field),
  ): Promise<T> {
    const { unheard, widget } = this.form()!;
    const isOvertaken = async () => {
      await searched();
      return unheard.get().indexOf(field) !== unheard.get().lastIndexOf(field);
    };
    unheard.set([...unheard.get(), field]);
    try {
      return await this.inOrder(at, () => work(isOvertaken), !TEXTS.includes(widget(field) ?? ''));
    } finally {
      unheard.set(unheard.get().toSpliced(unheard.get().indexOf(field), 1));
      this.show();
    }
  }
}

import { keyOf } from '@/core/keys';
import { moment } from '@/core/moment';
import { navigation } from '@/core/navigation';
import type { FormModel } from '../form/model';
import type { Values } from '../form/types';
import type { LineId } from './editingSession';
import type { OpenRecord } from './road';

/** A line by its id, an item below the lines by where it stands. None: one that the server hasn't made yet. */
interface Place {
  line?: LineId;
  footer?: number;
}

export type KeptItem = Place & { values: Values };

/**
 * What the user is still typing into a line, or an item below the lines, that is open in a screen of its own. The server hears of
 * it only when the field is left, so the device keeps it with the record.
 */
export class HalfItem {
  private editor?: { place: () => Place; screen: string; form: FormModel };

  constructor(private readonly record: OpenRecord & { keep(): void }) {}

  follow(place: () => Place, screen: string, form: FormModel): void {
    this.editor = { place, screen, form };
    for (const cell of [form.edited, form.unheard]) cell.watch(this.record.keep);
  }

  private get open() {
    return this.editor && navigation.isOpen(this.editor.screen) ? this.editor : undefined;
  }

  /** What its fields can't take. */
  get unfit(): readonly string[] {
    return this.open?.form.unfit ?? [];
  }

  get kept(): KeptItem | undefined {
    const editor = this.open;
    if (!editor) return undefined;
    // An emptied number means nothing to the server.
    const typed = Object.entries(editor.form.halfTyped).filter(([, value]) => value !== null && value !== '');
    return typed.length ? { ...editor.place(), values: Object.fromEntries(typed) } : undefined;
  }

  /** Enters what an earlier visit has left. */
  bring({ line, footer, values }: KeptItem): void {
    const { session, order } = this.record;
    const edit =
      line === undefined
        ? session.editFooter(footer === undefined ? undefined : () => footer)
        : session.editLine(line);
    for (const [name, value] of Object.entries(values))
      void order.change(moment(), () => edit.change(name, keyOf(value)));
    void order.change(moment(), edit.keep);
  }
}

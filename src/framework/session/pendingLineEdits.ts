import { keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { nextTimestamp } from '@/core/timestamp';
import type { FormModel } from '@/framework/form/formModel';
import type { Values } from '@/framework/form/types';
import type { OpenRecord } from './editContext';
import type { LineId } from './editingSession';

/** A line by its id, an item below the lines by where it stands. None: one that the server hasn't made yet. */
interface ItemPosition {
  line?: LineId;
  footer?: number;
}

export type LineDraft = ItemPosition & { values: Values };

/**
 * What the user is still typing into a line, or an item below the lines, that is open in a screen of its own. The server hears of
 * it only when the field is left, so the device keeps it with the record.
 */
export class PendingLineEdits {
  private editor?: { findPosition: () => ItemPosition; componentId: string; form: FormModel };

  constructor(private readonly record: OpenRecord & { saveDraft(): void }) {}

  watchEditor(findPosition: () => ItemPosition, componentId: string, form: FormModel): void {
    this.editor = { findPosition: findPosition, componentId, form };
    for (const cell of [form.editCount, form.pendingFields]) cell.watch(this.record.saveDraft);
  }

  private get openEditor() {
    return this.editor && navigation.isOpen(this.editor.componentId) ? this.editor : undefined;
  }

  /** What its fields can't take. */
  get invalidInputs(): readonly string[] {
    return this.openEditor?.form.invalidInputs ?? [];
  }

  get draft(): LineDraft | undefined {
    const editor = this.openEditor;
    if (!editor) return undefined;
    // An emptied number means nothing to the server.
    const typed = Object.entries(editor.form.pendingValues).filter(
      ([, value]) => value !== null && value !== '',
    );
    return typed.length ? { ...editor.findPosition(), values: Object.fromEntries(typed) } : undefined;
  }

  /** Enters what an earlier visit has left. */
  restore({ line, footer, values }: LineDraft): void {
    const { session, changeQueue } = this.record;
    const edit =
      line === undefined
        ? session.editFooter(footer === undefined ? undefined : () => footer)
        : session.editLine(line);
    for (const [name, value] of Object.entries(values))
      void changeQueue.enqueue(nextTimestamp(), () => edit.change(name, keyOf(value)));
    void changeQueue.enqueue(nextTimestamp(), edit.commit);
  }
}

import { keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import type { FormModel } from '@/framework/form/formModel';
import type { Values } from '@/framework/form/types';
import { callWithRetry, refusalReasons } from './editContext';
import type { LineId } from './editingSession';
import { lineName } from './lineInfo';
import { refreshScanLog, type ScannableRecord } from './scanLog';

/** A line by its id, or a footer item by its position. Neither for one that the server hasn't created yet. */
interface ItemPosition {
  line?: LineId;
  footer?: number;
}

/**
 * Typed values of a line or footer item that the server hasn't got yet. None if it has them all, but the item wasn't
 * saved in its screen.
 */
export type LineDraft = ItemPosition & { values: Values };

/**
 * What the user is typing into a line or footer item in its own screen. The server gets a value only when the user
 * leaves its field, so it is stored with the record's draft until then.
 */
export class PendingLineEdits {
  private editor?: { findPosition: () => ItemPosition; componentId: string; form: FormModel };

  constructor(private readonly record: ScannableRecord & { draftWriter: { save(): void } }) {}

  /**
   * Stores the record's draft on each change in a line's screen. Call it when that opens. `findPosition` returns which
   * line or footer item it is about.
   */
  watchEditor(findPosition: () => ItemPosition, componentId: string, form: FormModel): void {
    this.editor = { findPosition, componentId, form };
    for (const cell of [form.editCount, form.pendingFields]) cell.watch(this.record.draftWriter.save);
  }

  /** The editor, if its screen is still open. */
  private get openEditor() {
    return this.editor && navigation.isOpen(this.editor.componentId) ? this.editor : undefined;
  }

  /** Descriptions of inputs that their fields can't accept. */
  get invalidInputs(): readonly string[] {
    return this.openEditor?.form.invalidInputs ?? [];
  }

  /**
   * Returns what the user has typed into the open line or footer item and the server hasn't confirmed yet, with the
   * line's id or the item's position. Emptied fields are left out. Undefined if he has changed nothing there, or no such
   * screen is open.
   */
  get draft(): LineDraft | undefined {
    const editor = this.openEditor;
    if (!editor) return undefined;
    // The server ignores emptied number fields.
    const typed = Object.entries(editor.form.pendingValues).filter(
      ([, value]) => value !== null && value !== '',
    );
    const isChanged = typed.length > 0 || editor.form.editCount.get() > 0;
    return isChanged ? { ...editor.findPosition(), values: Object.fromEntries(typed) } : undefined;
  }

  /**
   * Sends a draft's values in the background to the line or footer item that they were typed into, and keeps them in
   * the open record, which isn't saved by that. Then the scan log shows the line's quantity. Opens no screen. Tells the
   * user which item he has to change again if one of them can't be stored there.
   */
  restore({ line, footer, values }: LineDraft): void {
    const { session, changeQueue, context } = this.record;
    const edit =
      line === undefined
        ? session.editFooter(footer === undefined ? undefined : () => footer)
        : session.editLine(line);
    const send = async (field: string, value: unknown) => {
      const outcome = await callWithRetry(context, () => edit.change(field, keyOf(value)));
      if (outcome.state === 'done') return;
      const text = [
        lineName(edit.item ?? {}),
        ...(refusalReasons(outcome) ?? []),
        translate._('Yazılmadı, yeniden girin.'),
      ];
      context.app.showMessage(text.filter(Boolean), 'Warning');
    };
    for (const [name, value] of Object.entries(values))
      void changeQueue.enqueue(nextTimestamp(), () => send(name, value));
    void changeQueue.enqueue(nextTimestamp(), async () => {
      await edit.commit();
      if (line !== undefined) refreshScanLog(this.record, line);
    });
  }
}

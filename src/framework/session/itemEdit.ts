import type { Row } from '@/core/keys';
import type { CallOutcome } from '@/core/webservice';
import type { DetailChange } from './editLog';

export type EditAction = 'push_line' | 'pop_line' | 'pop_n_forget_line' | 'delete_line';

const ALREADY_UNDONE: CallOutcome<any> = { state: 'refused', reply: { code: -1 }, reasons: [] };

/**
 * The editing of one line or footer item on the server, which keeps the old state until `commit` or `undo`. Each method
 * waits its turn and shows nothing: its caller shows a refusal.
 */
export class ItemEdit {
  constructor(
    /** Whether the server holds the item's old state. */
    private readonly isOpenOnServer: () => boolean,
    private readonly inTurn: (step: () => Promise<CallOutcome<any>>) => Promise<CallOutcome<any>>,
    private readonly sendAction: (action: EditAction) => Promise<CallOutcome<any>>,
    private readonly sendValue: (field: string, value: unknown, pairs?: Row[]) => Promise<CallOutcome<any>>,
    private readonly currentItem: () => Row | undefined,
    private readonly undoAction: 'pop_line' | 'delete_line',
    private readonly sendDetail?: (detail: DetailChange) => Promise<CallOutcome<any>>,
  ) {}

  /** After `undo` nothing changes the item any more, not even what still waited to be sent. */
  private isUndone = false;

  /** The item with all changes so far. Undefined if a new one hasn't been created yet. */
  get item(): Row | undefined {
    return this.currentItem();
  }

  /**
   * Opens the item for editing on the server, which keeps its old state from then on; a new footer item is created by
   * that.
   */
  openOnServer = (): Promise<CallOutcome<any>> => this.inTurn(() => this.sendAction('push_line'));

  /**
   * Runs `send` once all earlier calls have ended, after opening the item for editing on the server if it isn't yet,
   * and returns its outcome. If the item can't be opened, returns that failure. After `undo` sends nothing and returns
   * a refusal without reasons.
   */
  private sendWhileOpen(send: () => Promise<CallOutcome<any>>): Promise<CallOutcome<any>> {
    return this.inTurn(async () => {
      if (this.isUndone) return ALREADY_UNDONE;
      if (!this.isOpenOnServer()) {
        const pushed = await this.sendAction('push_line');
        if (pushed.state !== 'done') return pushed;
      }
      return send();
    });
  }

  /** Changes a field of the item on the server. Opens the edit first if necessary. Refused after `undo`. */
  change = (field: string, value: unknown, pairs?: Row[]): Promise<CallOutcome<any>> =>
    this.sendWhileOpen(() => this.sendValue(field, value, pairs));

  /** Changes or deletes one of the line's serials, lots or variants on the server. Refused after `undo`. */
  changeDetail = (detail: DetailChange): Promise<CallOutcome<any>> =>
    this.sendWhileOpen(() => this.sendDetail!(detail));

  /** Ends the edit on the server. Returns "done" and sends nothing if it wasn't opened. */
  private close(action: EditAction): Promise<CallOutcome<any>> {
    return this.inTurn(async () =>
      this.isOpenOnServer() ? this.sendAction(action) : { state: 'done', reply: { code: 200 } },
    );
  }
  /**
   * Ends the edit and keeps its changes in the open record, which isn't saved by that. Returns "done" and sends nothing
   * if the edit wasn't opened.
   */
  commit = (): Promise<CallOutcome<any>> => this.close('pop_n_forget_line');
  /**
   * Ends the edit and takes all its changes back on the server, without asking; a new footer item is deleted. Changes
   * that still wait to be sent are dropped. Returns "done" without a call if nothing had been sent. After a failure the
   * item can be changed further.
   */
  undo = async (): Promise<CallOutcome<any>> => {
    this.isUndone = true;
    const outcome = await this.close(this.undoAction);
    this.isUndone = outcome.state === 'done';
    return outcome;
  };
}

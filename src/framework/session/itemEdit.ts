import type { Row } from '@/core/keys';
import type { CallOutcome } from '@/core/webservice';
import type { DetailChange } from './editLog';

export type EditAction = 'push_line' | 'pop_line' | 'pop_n_forget_line' | 'delete_line';

const ALREADY_UNDONE: CallOutcome<any> = { state: 'refused', reply: { code: -1 }, reasons: [] };

/**
 * One line or footer item while it is edited. The server keeps its old state from `push_line` on, so each edit has to
 * end with `keep` or `undo`.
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

  /** From then on nothing changes it any more: neither what still waits to be sent, nor a code that is found late. */
  private isUndone = false;

  get item(): Row | undefined {
    return this.currentItem();
  }

  openOnServer = () => this.inTurn(() => this.sendAction('push_line'));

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

  change = (field: string, value: unknown, pairs?: Row[]) =>
    this.sendWhileOpen(() => this.sendValue(field, value, pairs));

  changeDetail = (detail: DetailChange) => this.sendWhileOpen(() => this.sendDetail!(detail));

  private close(action: EditAction): Promise<CallOutcome<any>> {
    return this.inTurn(async () =>
      this.isOpenOnServer() ? this.sendAction(action) : { state: 'done', reply: { code: 200 } },
    );
  }
  commit = () => this.close('pop_n_forget_line');
  undo = async () => {
    this.isUndone = true;
    const outcome = await this.close(this.undoAction);
    this.isUndone = outcome.state === 'done';
    return outcome;
  };
}

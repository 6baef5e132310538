import type { Row } from '@/core/keys';
import { type Big, formatNumber, toBigOrZero } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import type { EditedItems } from './editedItems';
import {
  type AnswerContent,
  CODES_FIELD,
  type EditLog,
  type EditStep,
  editedItemId,
  type LineId,
} from './editLog';
import { EditReplay, type ReplayResult } from './editReplay';
import { type EditAction, ItemEdit } from './itemEdit';
import { reserveIds } from './lineIds';
import { lineName } from './lineInfo';
import { CARDS_FIELD, notSent, SyncedRecord } from './syncedRecord';

export type { LineId, Row };

/** How a header field is changed. */
export interface HeaderChangeOptions {
  /** The app does it by itself: it doesn't count as a change of the user, and a lost connection isn't shown. */
  isAutomatic?: boolean;
  /** All fields with their new values, if several change at once. */
  values?: { veri_key: string; deger: unknown }[];
}

/**
 * A record that is edited on the server, with all that can be changed in it. Nothing is stored before `save`.
 *
 * All changes wait until earlier calls have ended. No method asks the user, and the caller shows a refusal
 * (`showRefusal`), which is also the outcome if the line or footer item was deleted meanwhile. "unknown" means that
 * there was no answer or that the session has ended. `before` is refilled with the lines just before the call is sent,
 * so that earlier additions aren't taken for its own.
 */
export class EditingSession<R extends Row = Row, L extends Row = Row> extends SyncedRecord<R, L> {
  /** Changes a header field. After a refusal it keeps its old value. `params`: further arguments for the server. */
  changeHeader = (
    field: string,
    value: unknown,
    params: Row = {},
    { isAutomatic = false, values }: HeaderChangeOptions = {},
  ): Promise<CallOutcome<any>> =>
    this.inTurn(() =>
      this.sendInTurn({
        method: this.protocol.changeHeaderMethod,
        fields: { veri_key: field, deger: value, params, ...(values && { veriler: values }) },
        takes: 'document',
        quiet: isAutomatic,
      }),
    );

  /** Makes a call that can add lines. */
  private sendAddition = (before: Map<LineId, Row> | undefined, step: EditStep): Promise<CallOutcome<any>> =>
    this.inTurn(() => this.sendOnceInTurn(step, before));

  /**
   * Calls any other method that changes the record, such as applying a promotion. `answerContent`: the part of the
   * record in the answer.
   */
  callMethod = (
    method: string,
    fields: Row,
    answerContent: AnswerContent,
    before?: Map<LineId, Row>,
  ): Promise<CallOutcome<any>> => this.sendAddition(before, { method, fields, takes: answerContent });

  /**
   * Calls any other method that changes a line. `argumentsAt` makes its arguments from the line's position when the
   * call is sent.
   */
  callMethodOnLine = (
    id: LineId,
    method: string,
    argumentsAt: (index: number) => Row,
    answerContent: AnswerContent,
  ): Promise<CallOutcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ensureSynced())) return { state: 'unknown' };
      const index = this.indexOf(id);
      return index < 0
        ? notSent('Kalem silindi.')
        : this.sendOnceInTurn({ method, fields: argumentsAt(index), takes: answerContent });
    });

  /** Adds products or services as new lines. */
  addLines = (rows: Row[], before?: Map<LineId, Row>): Promise<CallOutcome<any>> =>
    this.sendAddition(before, {
      method: this.protocol.addLinesMethod,
      fields: { [CARDS_FIELD]: rows },
      takes: this.protocol.addLinesAnswersNothing ? 'unseen' : 'document',
    });

  /** Adds scanned codes to the record, or only to one `line`. If several are refused, some can have been added. */
  scanCodes = (
    codeType: string,
    codes: Row[],
    line?: LineId,
    params: Row = {},
    before?: Map<LineId, Row>,
  ): Promise<CallOutcome<any>> =>
    this.sendAddition(before, {
      method: this.protocol.scanMethod,
      fields: { islem_tipi: codeType, [CODES_FIELD]: codes, kalem_index: null, params },
      takes: 'lines',
      line,
    });

  /** Sends a new value for one field of a line. */
  private changeLineInTurn = (line: LineId, field: string, value: unknown): Promise<CallOutcome<any>> =>
    this.sendInTurn({
      method: this.protocol.changeLineMethod,
      fields: { veri_key: field, deger: value },
      takes: 'line',
      line,
    });

  /** Changes one field of a line. */
  changeLine = (id: LineId, field: string, value: unknown): Promise<CallOutcome<any>> =>
    this.inTurn(() => this.changeLineInTurn(id, field, value));

  /**
   * Adds to the quantity that a line has when the call is sent, in the line's unit, or subtracts if `difference` is
   * below 0. Deletes the line if nothing remains.
   */
  addQuantity = (id: LineId, difference: Big): Promise<CallOutcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ensureSynced())) return { state: 'unknown' };
      const quantity = toBigOrZero(this.findLine(id)?.miktar).plus(difference);
      return quantity.gt(0)
        ? this.changeLineInTurn(id, 'miktar', quantity.toFixed())
        : this.deleteLineInTurn(id);
    });

  deleteLine = (id: LineId): Promise<CallOutcome<any>> => this.inTurn(() => this.deleteLineInTurn(id));

  private async deleteLineInTurn(line: LineId): Promise<CallOutcome<any>> {
    const outcome = await this.sendOnceInTurn({
      method: this.protocol.lineActionMethod,
      fields: { islem_tipi: 'delete_line' },
      takes: 'deleted',
      line,
    });
    if (outcome.state === 'done') this.checkForLostLines();
    return outcome;
  }

  /**
   * Deletes a footer item (a discount or cost). `findIndex` returns its position when the call is sent; below 0 if it
   * was deleted.
   */
  deleteFooter = (findIndex: (footers: Row[]) => number): Promise<CallOutcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ensureSynced())) return { state: 'unknown' };
      const { footers } = this;
      const alt_index = findIndex(footers);
      if (alt_index < 0) return notSent('Kalem silindi.');
      const fields = { alt_index, islem_tipi: 'delete_line' };
      const outcome = await this.sendOnceInTurn({
        method: this.protocol.footerActionMethod!,
        fields,
        takes: 'footers',
      });
      // The network has sent the deletion twice, so the next item is gone as well.
      const next = this.footers.length < footers.length - 1 && footers[alt_index + 1];
      if (next) this.onLinesLost?.([lineName(next) || formatNumber(next.oran)]);
      return outcome;
    });

  /**
   * Returns an object that changes a line, and can then keep all changes in the open record or undo them together.
   * Sends nothing itself: that begins with its `openOnServer` or the first change.
   */
  editLine(line: LineId): ItemEdit {
    const { lineActionMethod, changeLineDetailMethod } = this.protocol;
    return new ItemEdit(
      () => this.logWriter.isBeingEdited(editedItemId(line, null)),
      step => this.inTurn(step),
      islem_tipi => {
        const takes = islem_tipi === 'pop_line' ? 'line' : 'nothing';
        return this.sendInTurn({ method: lineActionMethod, fields: { islem_tipi }, takes, line });
      },
      (field, value) => this.changeLineInTurn(line, field, value),
      () => this.findLine(line),
      'pop_line',
      detail => this.sendInTurn({ method: changeLineDetailMethod, fields: {}, takes: 'line', line, detail }),
    );
  }

  /**
   * The same for a footer item (a discount or cost). `findIndex` returns its position; without it, a new item is added.
   */
  editFooter(findIndex?: (footers: Row[]) => number): ItemEdit {
    let index = findIndex?.(this.footers) ?? null;
    let find = findIndex;
    const send = (method: string, fields: Row, takes: AnswerContent) =>
      this.sendInTurn({ method, fields: { alt_index: index, ...fields }, takes });
    /** Sends an action for the item. Finds its position before it is opened for editing. */
    const sendAction = async (islem_tipi: EditAction): Promise<CallOutcome<any>> => {
      if (find && islem_tipi === 'push_line') {
        if (!(await this.ensureSynced())) return { state: 'unknown' };
        index = find(this.footers);
        if (index < 0) return notSent('Kalem silindi.');
      }
      const outcome = await send(this.protocol.footerActionMethod!, { islem_tipi }, 'footers');
      if (outcome.state === 'done' && islem_tipi === 'push_line') {
        index = Number(outcome.reply.result?.alt_index ?? index);
        find = undefined;
      }
      return outcome;
    };
    return new ItemEdit(
      () => index !== null && this.logWriter.isBeingEdited(editedItemId(undefined, index)),
      step => this.inTurn(step),
      sendAction,
      (field, value, pairs) =>
        send(
          this.protocol.changeFooterMethod!,
          { veri_key: field, deger: value, ...(pairs && { veriler: pairs }) },
          'footer',
        ),
      () => (index === null ? undefined : this.footers[index]),
      findIndex ? 'pop_line' : 'delete_line',
    );
  }

  /**
   * Opens a new session and repeats all changes of the log in it, silently. Returns what was lost, and the values that
   * a colleague has changed, too: there the user's value is in the record now. "refused" if the record can't be opened;
   * undefined if the connection failed: the present copy stays, and it can be tried again. With a draft's log also
   * keeps edits that were still open.
   */
  rebuildInNewSession(
    log: EditLog = this.editLog,
    editedItems: EditedItems = this.editedItems,
  ): Promise<ReplayResult | 'refused' | undefined> {
    return this.inTurn(async () => {
      const fresh = new SyncedRecord(this.protocol, this.call);
      reserveIds([...log.initialLines, ...log.steps.flatMap(step => step.made ?? [])].map(([id]) => id));
      const opened = await fresh.open(log.openArguments);
      if (opened.state === 'refused') return 'refused';
      if (opened.state !== 'done') return undefined;
      const replay = new EditReplay(fresh);
      const result = await replay.repeatSteps(log, { commitsOpenEdits: log !== this.editLog });
      if (!result || !(await replay.repair(editedItems))) return undefined;
      await this.switchTo(fresh, editedItems);
      return result;
    });
  }
}

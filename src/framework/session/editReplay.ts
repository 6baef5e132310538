import type { Row } from '@/core/keys';
import { hasKey } from '@/core/keys';
import { type Big, toBigOrZero } from '@/core/numbers';
import type { CallOutcome } from '@/core/webservice';
import { isSameValue } from '@/framework/sending/compare';
import { unitAndCurrencyOf } from './dependentFields';
import { type EditedItems, findRepair, repairKey } from './editedItems';
import { CODES_FIELD, type EditLog, type EditStep, type LineId } from './editLog';
import { lineIdentityText } from './lineIds';
import type { SyncedRecord } from './syncedRecord';

/** A value that the user and a colleague have both changed. The user's was written over the colleague's. */
export interface ValueConflict {
  step: EditStep;
  mine: unknown;
  theirs: unknown;
}

/** What was lost or needs a decision after a record was rebuilt in a new session. */
export interface ReplayResult {
  /** Steps that the server refused this time. */
  refusedSteps: EditStep[];
  /** Lines that are no longer there, or couldn't be created again. */
  missingLineNames: string[];
  conflicts: ValueConflict[];
  /** "name: old → new" for each product of which there is more or less than before. Not known for a draft. */
  changedQuantities?: string[];
}

/** Ends the editing of a line or footer item and keeps its changes. */
const COMMIT = { islem_tipi: 'pop_n_forget_line' };

/**
 * Repeats in a new session what the user has changed in an earlier one, without asking or telling him. Its methods
 * return undefined or false if an answer is missing or the network has doubled a step: then the whole rebuilding is
 * tried again, in another session.
 */
export class EditReplay {
  private readonly refusedSteps: EditStep[] = [];
  private readonly conflicts: ValueConflict[] = [];
  /** Lines of the earlier session that are in the new one, or were for a time. */
  private readonly foundLines = new Set<LineId>();
  /**
   * Lines of the user that were merged into a colleague's line with the same product: that line, and how much of its
   * quantity is the user's.
   */
  private readonly mergedLines = new Map<LineId, { targetLine: LineId; quantity: Big }>();
  /** A footer item is missing, so the steps of the others would hit the wrong ones. */
  private haveFootersMoved = false;

  /** @param session the new session, just opened */
  constructor(private readonly session: SyncedRecord) {}

  /**
   * Sends all changes of the log again in the new session, in their order, without asking or telling the user. Returns
   * the refused steps, the lines that are missing and the values that a colleague has changed, too. Undefined if an
   * answer is missing or the network has doubled a step: the caller begins anew then. `commitsOpenEdits`: also keeps
   * edits that were still open.
   */
  async repeatSteps(
    { openArguments, initialLines, steps }: EditLog,
    { commitsOpenEdits }: { commitsOpenEdits: boolean },
  ): Promise<ReplayResult | undefined> {
    const { session, foundLines } = this;
    const isStored = hasKey(openArguments[session.protocol.openKeyField]) && !openArguments.copy_mode;
    session.takeOverLineIds(initialLines);
    this.noteFoundLines();
    for (const step of steps) if (!(await this.repeatStep(step, isStored))) return undefined;
    if (commitsOpenEdits && !(await this.commitOpenEdits())) return undefined;
    const deleted = new Set(steps.map(step => step.takes === 'deleted' && step.line));
    const knownLines = [...initialLines, ...steps.flatMap(step => step.made ?? [])];
    const missingLines = knownLines.filter(([id]) => !foundLines.has(id) && !deleted.has(id));
    // Steps of a line that was deleted later don't matter.
    const isGone = ({ line }: EditStep) => deleted.has(line) && session.indexOf(line!) < 0;
    return {
      refusedSteps: this.refusedSteps.filter(step => !isGone(step)),
      missingLineNames: missingLines.map(([, , name]) => name),
      conflicts: this.conflicts,
    };
  }

  private noteFoundLines(): void {
    for (const id of this.session.state.lineIds) this.foundLines.add(id);
  }

  /**
   * Sends one step again. Returns true also if the server refuses it or it has overwritten a colleague's value; both
   * are noted for the result. Codes that are refused together are sent again one by one, so that only the bad ones are
   * missing. False only if the answer is missing or the network has doubled the step. `isStored`: no new record, so a
   * colleague can have changed it.
   */
  private async repeatStep(step: EditStep, isStored: boolean): Promise<boolean> {
    const { session } = this;
    const { footerActionMethod, changeFooterMethod } = session.protocol;
    const isFooter = step.method === footerActionMethod || step.method === changeFooterMethod;
    const theirs = session.valueBeingChanged(step);
    const before = session.linesById();
    const isSkipped = isFooter && this.haveFootersMoved;
    let state = isSkipped ? 'refused' : (await session.repeatStep(this.adaptToMergedLine(step))).state;
    if (await this.fetchWasDoubled(step, before)) return false;
    const mine = session.valueBeingChanged(step);
    const isConflict =
      'was' in step && !step.quiet && !isSameValue(theirs, step.was) && !isSameValue(theirs, mine);
    if (isStored && isConflict && state === 'done')
      this.conflicts.push({ step, mine: mine?.[0], theirs: theirs?.[0] });
    if (state === 'refused' && session.logWriter.isBulkScan(step) && step.fields[CODES_FIELD].length > 1)
      state = await this.sendCodesOneByOne(step);
    else if (state === 'refused') {
      this.refusedSteps.push(step);
      if (step.line !== undefined) this.foundLines.delete(step.line);
      this.haveFootersMoved ||= isFooter && step.method === footerActionMethod;
    }
    if (state === 'unknown') return false;
    this.noteFoundLines();
    this.noteMergedLines(step, before);
    return true;
  }

  /**
   * Sends codes again that the server has refused together, each in a call of its own, as one bad code is enough for
   * that. Notes those that are refused again. Returns the last call's outcome; stops with "unknown" as soon as an
   * answer is missing.
   */
  private async sendCodesOneByOne(step: EditStep): Promise<CallOutcome['state']> {
    let state: CallOutcome['state'] = 'refused';
    for (const row of step.fields[CODES_FIELD]) {
      const single = { ...step, fields: { ...step.fields, [CODES_FIELD]: [row] } };
      ({ state } = await this.session.repeatStep(single));
      if (state === 'unknown') break;
      if (state === 'refused') this.refusedSteps.push(single);
    }
    return state;
  }

  /**
   * Notes which lines that the user had added are now part of a colleague's line with the same product, and how much of
   * its quantity is his, so that later steps change only his part. Does nothing if the step has added less than in the
   * earlier session.
   */
  private noteMergedLines({ brought, made = [] }: EditStep, before: Map<LineId, Row>): void {
    const { session } = this;
    if (!brought || session.quantityAddedSince(before).lt(brought)) return;
    const changes = session.linesChangedSince(before);
    for (const [id, identity] of made) {
      this.foundLines.add(id);
      const target = changes.find(
        ({ line }) => lineIdentityText(line, session.protocol.lineIdentityFields) === identity,
      );
      if (target && session.indexOf(id) < 0)
        this.mergedLines.set(id, { targetLine: target.id, quantity: target.addedQuantity });
    }
  }

  /**
   * Returns what to send for a step. If its line was merged into a colleague's line, changing its quantity or deleting
   * it only changes the user's part: with 3 pieces of the colleague and 2 of the user, changing his 2 to 5 makes the
   * line 8. Other steps come back as they are. Sends nothing.
   */
  private adaptToMergedLine(step: EditStep): EditStep {
    const { session } = this;
    const { fields, was = [], takes } = step;
    const merged = this.mergedLines.get(step.line!);
    const target = merged && session.findLine(merged.targetLine);
    if (!target) return step;
    const isTyped =
      fields.veri_key === 'miktar' && isSameValue(was.slice(1), unitAndCurrencyOf(target, 'miktar'));
    if (!isTyped && takes !== 'deleted') return step;
    const typedQuantity = toBigOrZero(isTyped ? fields.deger : 0);
    const deger = toBigOrZero(target.miktar).plus(typedQuantity).minus(merged.quantity).toFixed();
    merged.quantity = typedQuantity;
    return {
      method: session.protocol.changeLineMethod,
      fields: { veri_key: 'miktar', deger },
      takes: 'line',
      line: merged.targetLine,
    };
  }

  /**
   * Returns whether the server has carried out a repeated step twice: it has added twice the quantity, or deleted a
   * second line. Only after a deletion reads the record again for that, and returns true if it can't be read. Corrects
   * nothing.
   */
  private async fetchWasDoubled({ brought, takes }: EditStep, before: Map<LineId, Row>): Promise<boolean> {
    const { session } = this;
    if (takes === 'deleted')
      return !(await session.rereadRecord()) || session.state.lineIds.length < before.size - 1;
    const once = toBigOrZero(brought);
    return once.gt(0) && session.quantityAddedSince(before).eq(once.times(2));
  }

  /**
   * Keeps the changes of all lines and footer items that are still being edited in the new session; the record isn't
   * saved by that. Returns false if an answer is missing; a refusal counts as done.
   */
  private async commitOpenEdits(): Promise<boolean> {
    const { lineActionMethod } = this.session.protocol;
    for (const itemId of this.session.logWriter.itemsBeingEdited)
      if (itemId.startsWith('+')) {
        if (!(await this.commitFooter(itemId))) return false;
      } else {
        const line = Number(itemId);
        const step: EditStep = { method: lineActionMethod, fields: COMMIT, takes: 'nothing', line };
        if ((await this.session.repeatStep(step)).state === 'unknown') return false;
      }
    return true;
  }

  private async commitFooter(itemId: string): Promise<boolean> {
    const fields = { ...COMMIT, alt_index: Number(itemId) };
    const method = this.session.protocol.footerActionMethod!;
    return (await this.session.repeatStep({ method, fields, takes: 'footers' })).state !== 'unknown';
  }

  /**
   * Call it after `repeatSteps`. Sends further changes until the lines and footer items that the user had edited are
   * again as he saw them, without asking him. Leaves alone what a colleague has changed, and what the server refuses.
   * Returns false only if an answer is missing.
   */
  async repair(editedItems: EditedItems): Promise<boolean> {
    const { session } = this;
    const tried = new Set<string>();
    for (;;) {
      const step = findRepair(session, editedItems, tried);
      if (!step) break;
      tried.add(repairKey(session, step));
      if ((await session.repeatStep(step)).state === 'unknown') return false;
    }
    if (!editedItems.footers) return true;
    // Footer items that were created here stay.
    for (const itemId of session.logWriter.itemsBeingEdited.filter(one => one.startsWith('+')))
      if (!(await this.commitFooter(itemId))) return false;
    return true;
  }
}

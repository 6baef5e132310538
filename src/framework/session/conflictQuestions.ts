import { keyOf } from '@/core/keys';
import type { FormModel } from '@/framework/form/formModel';
import { selectedKey } from '@/framework/form/optionEntries';
import { askWhoseValue } from '@/framework/form/recordQuestions';
import { isSameValue } from '@/framework/sending/compare';
import { DEPENDENT_FIELDS, unitAndCurrencyOf } from './dependentFields';
import { callWithRetry, type OpenRecord, showRefusal } from './editContext';
import type { LineId, Row } from './editingSession';
import type { ValueConflict } from './editReplay';

/** Values that both the user and a colleague have changed, until the user has said whose value counts. */
export class ConflictQuestions {
  private unanswered: (ValueConflict & { shownBefore?: Row })[] = [];

  constructor(private readonly record: OpenRecord) {}

  /**
   * Notes conflicts, to be asked about later. `shownBefore` returns the record, or one of its lines, as the user last
   * saw it.
   */
  add(conflicts: readonly ValueConflict[], shownBefore: (line?: LineId) => Row | undefined): void {
    this.unanswered.push(...conflicts.map(one => ({ ...one, shownBefore: shownBefore(one.step.line) })));
  }

  /**
   * Asks the user about each value that he and a colleague have both changed, and sets the open record to what he
   * chooses; saves nothing. Returns true if no question is left, also after a refusal, which he is shown. False if he
   * leaves a question or the server doesn't answer: he is asked again at the next call. Without a form asks nothing and
   * returns true.
   */
  async askAndSend(form?: FormModel): Promise<boolean> {
    const { session } = this.record;
    const { app } = this.record.context;
    // Not the record's own context: its `ensureSession` waits until the conflicts are resolved, so this would never
    // end.
    const context = { session, app, ensureSession: async () => !session.state.ended };
    for (let first = this.unanswered[0]; form && first; first = this.unanswered[0]) {
      const { step, mine, theirs, shownBefore } = first;
      const { line } = step;
      const name: string = step.fields.veri_key;
      const now = (line === undefined ? session.document : session.findLine(line)) ?? {};
      const currentRow = line === undefined ? session.documentAtOpen : session.findLineAtOpen(line);
      const withDependentFields =
        !!shownBefore &&
        !!currentRow &&
        !isSameValue(unitAndCurrencyOf(shownBefore, name), unitAndCurrencyOf(currentRow, name));
      const names = withDependentFields ? DEPENDENT_FIELDS.filter(field => field in shownBefore) : [name];
      const conflict = {
        path: line === undefined ? '' : `${session.protocol.linesField}/`,
        names,
        mine: withDependentFields ? shownBefore : { ...now, [name]: mine },
        theirs: withDependentFields ? currentRow : { ...now, [name]: theirs },
      };
      const winner = await askWhoseValue(app, form, conflict, session.documentAtOpen?._date);
      if (!winner) return false;
      for (const field of withDependentFields || winner === 'theirs' ? names : []) {
        const value = keyOf(selectedKey(conflict[winner][field])) ?? '';
        const outcome = await callWithRetry(context, () =>
          line === undefined ? session.changeHeader(field, value) : session.changeLine(line, field, value),
        );
        showRefusal(app, outcome);
        // The question comes again the next time, as the value that he has chosen isn't in the record.
        if (outcome.state === 'unknown' || session.state.ended) return false;
      }
      this.unanswered = this.unanswered.filter(
        one => one !== first && (one.step.line !== line || !names.includes(one.step.fields.veri_key)),
      );
    }
    return true;
  }
}

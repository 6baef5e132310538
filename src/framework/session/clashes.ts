import { keyOf } from '@/core/keys';
import { same } from '../delivery/same';
import { whoseCounts } from '../form/doubts';
import type { FormModel } from '../form/model';
import { chosenOf } from '../form/offered';
import type { Clashed, LineId, Row } from './editingSession';
import { meaningOf, WHOLE } from './meaning';
import { insist, type OpenRecord, sayRefusal } from './road';

/** Values that both the user and a colleague have changed, until the user has said whose count. */
export class Clashes {
  private undecided: (Clashed & { before?: Row })[] = [];

  constructor(private readonly record: OpenRecord) {}

  /** `before`: the record, or a line of it, as its user knows it. */
  add(clashes: readonly Clashed[], before: (line?: LineId) => Row | undefined): void {
    this.undecided.push(...clashes.map(one => ({ ...one, before: before(one.step.line) })));
  }

  /** False: the user doesn't say it now. */
  async areDecided(form?: FormModel): Promise<boolean> {
    const { session } = this.record;
    const { io } = this.record.road;
    // Whoever waited here until the record is built up would wait for himself.
    const road = { session, io, renewed: async () => !session.state.ended };
    for (let first = this.undecided[0]; form && first; first = this.undecided[0]) {
      const { step, mine, theirs, before } = first;
      const { line } = step;
      const name: string = step.fields.veri_key;
      const now = (line === undefined ? session.document : session.lineOf(line)) ?? {};
      const other = line === undefined ? session.opened : session.openedLine(line);
      const isWhole = !!before && !!other && !same(meaningOf(before, name), meaningOf(other, name));
      const names = isWhole ? WHOLE.filter(field => field in before) : [name];
      const clash = {
        path: line === undefined ? '' : `${session.names.lines}/`,
        names,
        mine: isWhole ? before : { ...now, [name]: mine },
        theirs: isWhole ? other : { ...now, [name]: theirs },
      };
      const whose = await whoseCounts(io, form, clash, session.opened?._date);
      if (!whose) return false;
      for (const field of isWhole || whose === 'theirs' ? names : []) {
        const value = keyOf(chosenOf(clash[whose][field])) ?? '';
        const outcome = await insist(road, () =>
          line === undefined ? session.change(field, value) : session.changeLine(line, field, value),
        );
        sayRefusal(io, outcome);
        // He is asked again, or the value that he has let go would be stored, or a price for another unit.
        if (outcome.state === 'unknown' || session.state.ended) return false;
      }
      this.undecided = this.undecided.filter(
        one => one !== first && (one.step.line !== line || !names.includes(one.step.fields.veri_key)),
      );
    }
    return true;
  }
}

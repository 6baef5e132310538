import { toJson } from '@/core/json';
import { type Key, keyOf, type Row } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { FooterItem } from '@/core/records/documents';
import { unitAndCurrencyOf } from './dependentFields';
import type { AnswerContent, EditStep, LineId, LineIdentity } from './editLog';
import { lineIdentityText, matchLineIds } from './lineIds';
import { lineName } from './lineInfo';
import type { SessionProtocol } from './sessionProtocol';

/**
 * The record as the server holds it while it is edited. `_key` is the key of the editing session, not of the stored
 * record.
 */
export type SessionDocument<R = Row> = R & { _key: Key };

/** A line that is new or has another quantity than before. */
export interface LineChange<L extends Row = Row> {
  id: LineId;
  line: L;
  /** The line before the change. Undefined if it is new. */
  previous?: L;
  addedQuantity: Big;
}

export interface SessionState {
  document?: SessionDocument;
  /** Ids of the lines, in their order. A line keeps its id when its position changes. */
  lineIds: LineId[];
  /** The server no longer holds the record: there was a new login, or the session has ended, as after a save. */
  ended?: true;
  saved: boolean;
  /** Number of calls that haven't been answered. */
  pendingCalls: number;
  /** Lines that are hidden because the user is entering something else in their place. */
  linesBeingReplaced?: readonly LineId[];
}

/**
 * The local copy of a record that the server holds while it is edited. Lines have ids here, since the server only knows
 * their positions. Calls nobody: `SyncedRecord` puts the server's answers into it.
 *
 * `R` is the type of the record, `L` that of its lines, as in `src/core/records`. Without them any field can be read.
 */
export class LocalRecord<R extends Row = Row, L extends Row = Row> {
  /** The local copy and the session's state. Screens watch this. */
  readonly observableState = new Observable<SessionState>({ lineIds: [], saved: false, pendingCalls: 0 });

  /** The record as it was when the session was opened. */
  documentAtOpen?: SessionDocument<R>;
  /** Whether the header's totals belong to the lines in the local copy. Many answers bring only the lines. */
  hasTotals = false;

  constructor(readonly protocol: SessionProtocol) {}

  get state(): SessionState {
    return this.observableState.get();
  }

  /** Changes the local copy or the session's state, and tells the screens. */
  protected setState(change: Partial<SessionState>): void {
    this.observableState.change(change);
  }

  /** The local copy of the record. Undefined before it was opened. */
  get document(): SessionDocument<R> | undefined {
    return this.state.document as SessionDocument<R> | undefined;
  }

  /** All lines of the local copy. */
  get lines(): L[] {
    return this.state.document?.[this.protocol.linesField] || [];
  }

  /** Returns the lines without the `linesBeingReplaced`. [] before the record is open. */
  get shownLines(): L[] {
    const { lineIds, linesBeingReplaced } = this.state;
    return linesBeingReplaced?.length
      ? this.lines.filter((_, at) => !linesBeingReplaced.includes(lineIds[at]!))
      : this.lines;
  }

  /** The items below the lines, such as discounts and costs. */
  get footers(): FooterItem[] {
    return (this.protocol.footersField && this.state.document?.[this.protocol.footersField]) || [];
  }

  /** Returns a line's present position. -1 if it was deleted. */
  indexOf = (id: LineId): number => this.state.lineIds.indexOf(id);
  /** Returns a line of the local copy. Undefined if it was deleted. */
  findLine = (id: LineId): L | undefined => this.lines[this.indexOf(id)];
  /** Returns the present lines. Pass them to `linesChangedSince` later. */
  linesById = (): Map<LineId, L> => new Map(this.state.lineIds.map((id, at) => [id, this.lines[at]!]));

  /**
   * Returns the lines that are new or have another quantity than in `before`, each with the difference, which is below
   * 0 if it has become less. Leaves out deleted lines, and lines in which only something else has changed, such as the
   * price.
   */
  linesChangedSince(before: Map<LineId, L>): LineChange<L>[] {
    return this.state.lineIds.flatMap((id, at) => {
      const line = this.lines[at]!;
      const previous = before.get(id);
      // Skips computing for the many lines that haven't changed.
      if (previous && previous.miktar === line.miktar) return [];
      const addedQuantity = toBigOrZero(line.miktar).minus(toBigOrZero(previous?.miktar));
      return previous && addedQuantity.eq(0) ? [] : [{ id, line, previous, addedQuantity }];
    });
  }

  /** Returns by how much the lines' quantities have grown together since `before`. */
  quantityAddedSince = (before: Map<LineId, any>): Big =>
    this.linesChangedSince(before).reduce<Big>(
      (sum, { addedQuantity }) => sum.plus(addedQuantity),
      new Big(0),
    );

  /**
   * Puts a call's answer into the local copy, which screens show at once. `content`: which part of the record it
   * replaces; all others stay. "deleted" takes out the line at `index`; otherwise an empty answer changes nothing.
   * `index`: position of the line or footer item that the call was about.
   */
  protected applyAnswer(result: any, content: AnswerContent, index: number): void {
    const { linesField, footersField } = this.protocol;
    const before = this.state.document;
    if (content !== 'nothing') this.hasTotals = content === 'document' && linesField in (result ?? {});
    if (content === 'deleted') {
      this.setState({
        document: { ...before!, [linesField]: this.lines.toSpliced(index, 1) },
        lineIds: this.state.lineIds.toSpliced(index, 1),
      });
      return;
    }
    if (content === 'nothing' || !result) return;
    let next: SessionDocument | undefined;
    if (content === 'document') next = { ...before, ...result };
    else if (!before) return;
    else if (content === 'lines')
      next = { ...before, [linesField]: Array.isArray(result) ? result : result[linesField] };
    else if (content === 'lists') next = { ...before, ...pick(result, [linesField, footersField]) };
    else if (content === 'footers') next = { ...before, ...pick(result, [footersField]) };
    else if (content === 'line') next = { ...before, [linesField]: this.lines.with(index, result) };
    else next = { ...before, [footersField!]: this.footers.with(index, result) };
    if (!next) return;
    const lineIds =
      content === 'line' || next[linesField] === before?.[linesField]
        ? this.state.lineIds
        : matchLineIds(
            this.lines,
            this.state.lineIds,
            next[linesField] ?? [],
            this.protocol.lineIdentityFields,
          );
    this.setState({ document: next, lineIds });
  }

  /** Returns what a line is recognised by when it is created again in a new session. */
  protected describeIdentity = (id: LineId): LineIdentity => {
    const line = this.findLine(id)!;
    return [id, lineIdentityText(line, this.protocol.lineIdentityFields), lineName(line)];
  };

  /**
   * Gives lines of the local copy that were created again the ids that they had in the earlier session: each takes the
   * id of the first unused `known` line with the same `lineIdentityText`, so of the same product or service. Lines in
   * `before`, and those that match none, keep their id.
   */
  protected restoreLineIds(known: LineIdentity[], before: ReadonlyMap<LineId, Row>): void {
    const unassigned = [...known];
    const lineIds = this.state.lineIds.map((id, at) => {
      if (before.has(id) || !unassigned.length) return id;
      const identity = lineIdentityText(this.lines[at]!, this.protocol.lineIdentityFields);
      const match = unassigned.findIndex(one => one[1] === identity);
      return match < 0 ? id : unassigned.splice(match, 1)[0]![0];
    });
    this.setState({ lineIds });
  }

  /**
   * Returns the lines of `before` that are no longer in the local copy, without `deletedLine`, which was to go. If that
   * one seems to be there and an equal line is gone instead, the two were mixed up: the line that is left gets its own
   * id back.
   */
  protected findLostLines(before: ReadonlyMap<LineId, Row>, deletedLine?: LineId): [LineId, Row][] {
    const lost = [...before].filter(([id]) => this.indexOf(id) < 0 && id !== deletedLine);
    const at = deletedLine === undefined ? -1 : this.indexOf(deletedLine);
    const identityOf = (line: Row) => lineIdentityText(line, this.protocol.lineIdentityFields);
    const twin = at < 0 ? -1 : lost.findIndex(([, line]) => identityOf(line) === identityOf(this.lines[at]!));
    if (twin < 0) return lost;
    const [[idOfLeftLine]] = lost.splice(twin, 1) as [[LineId, Row]];
    this.setState({ lineIds: this.state.lineIds.with(at, idOfLeftLine) });
    return lost;
  }

  /**
   * Returns the value that the field changed by this step has now in the local copy, and after it the keys of the unit
   * and currency that it depends on: `['12.5', unit, currency]` for a price. Undefined if the step doesn't change one
   * field of the header or of a line.
   */
  valueBeingChanged({ method, fields: { veri_key: name }, line }: EditStep): unknown[] | undefined {
    const { protocol } = this;
    const row =
      method === protocol.changeHeaderMethod
        ? this.document
        : method === protocol.changeLineMethod && this.findLine(line!);
    return row && row[name] !== undefined ? [keyOf(row[name]), ...unitAndCurrencyOf(row, name)] : undefined;
  }

  /**
   * Returns whether the local copy, just read again, shows that an unanswered step was carried out: the header or
   * footer field that it changes differs from `before`, or for other steps any line or the number of footer items.
   */
  protected showsEffectOf({ method, fields }: EditStep, before: Row = {}): boolean {
    const { changeHeaderMethod, linesField, footersField = '', changeFooterMethod } = this.protocol;
    const name: string = fields.veri_key;
    // Only the number of footer items counts: their amounts also follow from earlier changes of lines.
    const affectedPart = (doc: Row = {}) =>
      method === changeHeaderMethod
        ? doc[name]
        : method === changeFooterMethod
          ? doc[footersField]?.[fields.alt_index]?.[name]
          : [doc[linesField], doc[footersField]?.length];
    return toJson(affectedPart(before)) !== toJson(affectedPart(this.document));
  }

  /**
   * Hides a line on the screen while `replace` runs, so that nothing is typed into a line that is about to be deleted.
   * Deletes nothing itself: a line that is still there afterwards, also because `replace` failed, is shown again.
   */
  async hideWhileReplacing(id: LineId, replace: () => Promise<void>): Promise<void> {
    const { linesBeingReplaced = [] } = this.state;
    this.setState({ linesBeingReplaced: [...linesBeingReplaced, id] });
    await replace().finally(() =>
      this.setState({ linesBeingReplaced: this.state.linesBeingReplaced!.filter(one => one !== id) }),
    );
  }
}

/** Returns only these fields, without missing ones. */
const pick = (from: Row, names: (string | undefined)[]): Row =>
  Object.fromEntries(names.filter(name => name && from[name] !== undefined).map(name => [name, from[name!]]));

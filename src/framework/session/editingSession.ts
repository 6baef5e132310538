import { data } from '@/core/data';
import { toJson } from '@/core/json';
import { type Key, keyOf, keyText, type Row } from '@/core/keys';
import { Big, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { FooterItem } from '@/core/records/documents';
import {
  type CallOutcome,
  checkConnection,
  type ServerCall,
  type WsReply,
  withoutCompany,
} from '@/core/webservice';
import { systemMayResend } from '@/platform/network';
import { unitAndCurrencyOf } from './dependentFields';
import { type EditedItems, pickEdited, pickFooterFields } from './editedItems';
import {
  type AnswerContent,
  CODES_FIELD,
  detailArguments,
  type EditLog,
  EditLogWriter,
  type EditStep,
  editedItemId,
  type LineId,
  type LineIdentity,
} from './editLog';
import { EditReplay, type ReplayResult } from './editReplay';
import { type EditAction, ItemEdit } from './itemEdit';
import { lineIdentityText, matchLineIds, reserveIds } from './lineIds';
import { lineName } from './lineInfo';
import type { SessionProtocol } from './sessionProtocol';

export type { LineId, Row };

/**
 * The record as the server holds it while it is edited. `_key` is the key of the editing session, not of the stored
 * record.
 */
type SessionDocument<R = Row> = R & { _key: Key };
/** How a header field is changed. */
export interface HeaderChangeOptions {
  /** The app does it by itself: it doesn't count as a change of the user, and a lost connection isn't shown. */
  isAutomatic?: boolean;
  /** All fields with their new values, if several change at once. */
  values?: { veri_key: string; deger: unknown }[];
}

/** A line that is new or has another quantity than before. */
export interface LineChange<L extends Row = Row> {
  id: LineId;
  line: L;
  /** The line before the change. Undefined if it is new. */
  previous?: L;
  addedQuantity: Big;
}

/** Products that the server added twice although they were sent once. */
export interface DoubledAddition {
  sentRows: Row[];
  sentQuantity: Big;
  addedQuantity: Big;
  changedLines: LineChange[];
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

/** Code of a refusal that leaves the session as it was. After any other failure the record has to be read again. */
const REFUSED_BY_RULE = 202;
const MAX_TRIES = 3;

const CARDS_FIELD = 'mlzm_hizmet_list';
/** Time limits of small changes: the shortest, what each line adds, and the longest. */
const [SHORTEST_MS, LINE_MS, LONGEST_MS] = [30_000, 100, 90_000];
/** Returns a refusal by the app itself, with this text as its reason. */
const notSent = (text: string): CallOutcome<any> => ({
  state: 'refused',
  reply: { code: 0, msg: text } as WsReply<any>,
  reasons: [text],
});

/** Result of a call that wasn't carried out because the login was lost. */
const LOGIN_LOST: CallOutcome<any> = {
  state: 'refused',
  reply: { code: 401 },
  reasons: [],
  isLoginLost: true,
};

/** Returns the quantity of a row that is sent. For products in sizes or colours it is the sum of their variants. */
const quantityOf = ({ miktar, m_varyantlar: variants = [] }: Row): Big =>
  variants.length ? sumField(variants as Row[], 'miktar') : toBigOrZero(miktar);

/** Returns the sum of all added quantities. */
const totalAdded = (changes: readonly LineChange[]): Big =>
  changes.reduce<Big>((sum, { addedQuantity }) => sum.plus(addedQuantity), new Big(0));

/**
 * A record that the server holds while it is edited, and its local copy. Calls are sent one at a time, since the server
 * addresses lines by position. After a call without an answer the record is read again before anything else is sent. No
 * method asks the user or shows a refusal: use `showRefusal`.
 *
 * `R` is the type of the record, `L` that of its lines, as in `src/core/records`. Without them any field can be read.
 */
export class EditingSession<R extends Row = Row, L extends Row = Row> {
  /** The local copy and the session's state. Screens watch this. */
  readonly observableState = new Observable<SessionState>({ lineIds: [], saved: false, pendingCalls: 0 });
  private lastCall: Promise<unknown> = Promise.resolve();
  private loginNumber = data.reloginNumber;
  /**
   * Set if the local copy may differ from the server's: the record is read again before the next call. Holds the last
   * call if its effect is unknown.
   */
  private rereadReason?: { step?: EditStep; document?: SessionDocument; outcome?: CallOutcome };
  /**
   * Results of unanswered calls, and single codes, that turned out to have been carried out when the record was read
   * again.
   */
  private readonly carriedOut = new WeakSet<object>();
  /**
   * A call that mustn't be lost or made twice and has no answer yet. Codes aren't noted here: `ScanQueue` keeps them.
   */
  private stepUnderWay?: EditStep;
  /** Counts the sessions that this record was opened in. See `hasEndedSince`. */
  sessionNumber = 0;
  /** Keeps the edit log, and knows which items are being edited. Another one after the record was rebuilt. */
  logWriter: EditLogWriter;
  /** The record as it was when the session was opened. */
  documentAtOpen?: SessionDocument<R>;
  private loggedSteps = 0;
  /** The fields that the user has changed in single lines, the latest last. Also for lines that he has deleted. */
  private readonly editedFields = new Map<LineId, Set<string>>();
  private hasEditedFooters = false;
  /** Changes whenever the record was changed or rebuilt. */
  get version(): string {
    return `${this.sessionNumber}.${this.loggedSteps}`;
  }
  /** Whether the header's totals belong to the lines in the local copy. Many answers bring only the lines. */
  hasTotals = false;
  /** Whether the totals also include changes whose answer was lost. */
  get areTotalsCurrent(): boolean {
    return this.hasTotals && !this.rereadReason;
  }
  /** Called when the server has added something twice that was sent once. */
  onDoubledAddition?: (addition: DoubledAddition) => void;
  /**
   * Called with the names of lines that the server deleted by mistake, because the network had sent a deletion twice.
   */
  onLinesLost?: (names: string[]) => void;

  constructor(
    readonly protocol: SessionProtocol,
    private readonly call: ServerCall,
  ) {
    this.logWriter = new EditLogWriter(protocol);
  }

  get state(): SessionState {
    return this.observableState.get();
  }
  /** Changes the local copy or the session's state, and tells the screens. */
  private setState(change: Partial<SessionState>): void {
    this.observableState.change(change);
  }

  /** All calls that have changed the record since it was opened. */
  get editLog(): EditLog {
    return this.logWriter.log;
  }
  /** The edit log with the call that has no answer yet, for the draft on the device. */
  get editLogWithUnanswered(): EditLog {
    const { editLog, stepUnderWay } = this;
    return stepUnderWay ? { ...editLog, steps: [...editLog.steps, stepUnderWay] } : editLog;
  }
  /**
   * Returns the lines and footer items (discounts and costs) that the user has edited one by one, with the values that
   * he sees now (`shown`, undefined for a deleted line) and those when the record was opened. `footers` is undefined if
   * he has edited none.
   */
  get editedItems(): EditedItems {
    const { editedFields, footers, protocol, documentAtOpen } = this;
    const pick = (line: Row | undefined, fields: Set<string>) => line && pickEdited(line, fields);
    const pickFooters = (items: Row[] = []) => items.map(item => pickFooterFields(item, protocol));
    return {
      lines: [...editedFields].map(([id, fields]) => ({
        id,
        shown: pick(this.findLine(id), fields),
        atOpen: pick(this.findLineAtOpen(id), fields),
      })),
      footers: this.hasEditedFooters
        ? { shown: pickFooters(footers), atOpen: pickFooters(documentAtOpen?.[protocol.footersField!]) }
        : undefined,
    };
  }
  /**
   * Notes in memory, for `editedItems`, which field of which line the user edits with this step, or that he edits
   * footer items. Ignores changes of lines that the app makes by itself.
   */
  private noteEdited({ method, fields, line, quiet }: EditStep): void {
    const { changeLineMethod, footerActionMethod, changeFooterMethod } = this.protocol;
    this.hasEditedFooters ||= method === footerActionMethod || method === changeFooterMethod;
    if (line === undefined || quiet) return;
    // Its quantity can also change by codes that are scanned meanwhile.
    const edited = this.editedFields.get(line) ?? new Set(['miktar']);
    this.editedFields.set(line, edited);
    if (method !== changeLineMethod) return;
    edited.delete(fields.veri_key);
    edited.add(fields.veri_key);
  }
  /** The local copy of the record. Undefined before it was opened. */
  get document(): SessionDocument<R> | undefined {
    return this.state.document as SessionDocument<R> | undefined;
  }
  /** All lines of the local copy. */
  get lines(): L[] {
    return this.state.document?.[this.protocol.linesField] || [];
  }
  /**
   * Returns the record's lines from the local copy, without those that are hidden because the user is entering
   * something else in their place. [] before the record is open.
   */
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
  /** Returns a line as it was when the session was opened. Undefined for new lines. */
  findLineAtOpen = (id: LineId): L | undefined =>
    this.documentAtOpen?.[this.protocol.linesField]?.[
      this.editLog.initialLines.findIndex(([one]) => one === id)
    ];

  /** Returns the present lines. Pass them to `linesChangedSince` later. */
  linesById = (): Map<LineId, L> => new Map(this.state.lineIds.map((id, at) => [id, this.lines[at]!]));

  /**
   * Waits its turn and makes a call that adds lines. Refills `before` with the lines just before the call is sent, so
   * that earlier additions aren't taken for its own.
   */
  private sendAddition = (before: Map<LineId, Row> | undefined, step: EditStep): Promise<CallOutcome<any>> =>
    this.inTurn(() => this.sendOnceInTurn(step, before));

  /**
   * Sends a step that must not be carried out twice, and doesn't repeat it; call it only inside `inTurn`. Returns
   * "unknown" if there is no answer or the session has ended, "done" also if the server refuses it only because the
   * browser had already sent it. Refills `before` with the lines just before the step. The caller shows a refusal.
   */
  private async sendOnceInTurn(step: EditStep, before?: Map<LineId, Row>): Promise<CallOutcome<any>> {
    const pendingStep = step.method === this.protocol.scanMethod ? undefined : step;
    this.stepUnderWay = pendingStep;
    if (!(await this.ensureSynced())) return { state: 'unknown' };
    // `ensureSynced` may have cleared it.
    this.stepUnderWay = pendingStep;
    before?.clear();
    for (const [id, line] of before ? this.linesById() : []) before!.set(id, line);
    const outcome = await this.sendInTurn(step);
    if (outcome.state !== 'unknown') this.stepUnderWay = undefined;
    if (outcome.state !== 'refused' || !systemMayResend || this.logWriter.isBulkScan(step)) return outcome;
    // Browsers can repeat a call by themselves. Then the second one is refused because the first has done the work.
    // Scanning the same barcode isn't refused: it counts twice.
    this.rereadReason ??= { step, document: this.document, outcome };
    await this.ensureSynced();
    return this.wasCarriedOut(outcome) ? { state: 'done', reply: { code: 200 } } : outcome;
  }

  /**
   * Returns whether an unanswered call (by its result) or a single code was carried out after all. Known only after the
   * record was read again.
   */
  wasCarriedOut = (outcomeOrCode: object): boolean => this.carriedOut.has(outcomeOrCode);

  /**
   * Returns the lines that are new or have another quantity than in `before`, each with the difference, which is below
   * 0 if it has become less. Leaves out deleted lines, and lines in which only something else has changed, such as the
   * price. Compares the local copy: asks the server nothing.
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
  quantityAddedSince = (before: Map<LineId, any>): Big => totalAdded(this.linesChangedSince(before));

  /**
   * Runs `step` once all earlier calls have ended, also if they failed, and returns its result. If `step` fails, the
   * caller gets the error, and later steps run all the same. A `step` that waits for another `inTurn` would wait for
   * ever.
   */
  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    this.setState({ pendingCalls: this.state.pendingCalls + 1 });
    const done = this.lastCall
      .then(step)
      .finally(() => this.setState({ pendingCalls: this.state.pendingCalls - 1 }));
    this.lastCall = done.catch(() => undefined);
    return done;
  }

  /**
   * Puts a call's answer into the local copy, which screens show at once. `content`: which part of the record it
   * replaces; all others stay. "deleted" takes out the line at `index`; otherwise an empty answer changes nothing.
   * `index`: position of the line or footer item that the call was about.
   */
  private applyAnswer(result: any, content: AnswerContent, index: number): void {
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
  private describeIdentity = (id: LineId): LineIdentity => {
    const line = this.findLine(id)!;
    return [id, lineIdentityText(line, this.protocol.lineIdentityFields), lineName(line)];
  };

  /**
   * Gives lines of the local copy that were created again the ids that they had in the earlier session: each takes the
   * id of the first unused `known` line with the same `lineIdentityText`, so of the same product or service. Lines in
   * `before`, and those that match none, keep their id.
   */
  private restoreLineIds(known: LineIdentity[], before: ReadonlyMap<LineId, Row>): void {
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
   * Adds a step that was carried out to the edit log, with the lines that it has created since `before` and the
   * quantity that it has added. Sends nothing. If twice as much was added as was sent, calls `onDoubledAddition`, which
   * asks the user.
   */
  private logStep(step: EditStep, before: Map<LineId, any>): void {
    this.loggedSteps++;
    if (step.made) this.restoreLineIds(step.made, before);
    const made = this.state.lineIds.filter(id => !before.has(id)).map(this.describeIdentity);
    const addsProducts = [this.protocol.scanMethod, this.protocol.addLinesMethod].includes(step.method);
    const brought = addsProducts ? this.quantityAddedSince(before).toFixed() : undefined;
    this.logWriter.addStep({ ...step, made: made.length ? made : undefined, brought }, this.indexOf);
    if (addsProducts) this.reportIfDoubled(step, before);
  }

  /**
   * Calls `onDoubledAddition` if the lines have grown by exactly twice the quantity that the step had sent: browsers
   * repeat a call by themselves when the connection breaks. Corrects nothing itself. Ignores codes that were scanned
   * into one line.
   */
  private reportIfDoubled({ fields, line }: EditStep, before: Map<LineId, L>): void {
    if (line !== undefined || Object.keys(fields.params ?? {}).length) return;
    const sentRows: Row[] = fields[CODES_FIELD] ?? fields[CARDS_FIELD];
    const sentQuantity = sentRows.reduce<Big>((sum, row) => sum.plus(quantityOf(row)), new Big(0));
    const changedLines = this.linesChangedSince(before).filter(({ addedQuantity }) => !addedQuantity.eq(0));
    const addedQuantity = totalAdded(changedLines);
    if (sentQuantity.gt(0) && addedQuantity.eq(sentQuantity.times(2)))
      this.onDoubledAddition?.({ sentRows, sentQuantity, addedQuantity, changedLines });
  }

  /**
   * Sends one step, puts the answer into the local copy and adds the step to the edit log; call it only inside
   * `inTurn`. Sends nothing if the session has ended or the record can't be read after a lost answer ("unknown"), or if
   * the step's line was deleted ("refused"). The caller shows refusals. `silent`: a lost connection isn't shown either.
   */
  private async sendInTurn(step: EditStep, silent = step.quiet): Promise<CallOutcome<any>> {
    if (!(await this.ensureSynced())) return { state: 'unknown' };
    const { protocol } = this;
    const { method, line, takes } = step;
    const index = line === undefined ? Number(step.fields.alt_index ?? -1) : this.indexOf(line);
    if (line !== undefined && index < 0) return notSent('Kalem silindi.');
    const key = this.state.document?._key;
    const fields: Row = {
      [protocol.sessionKeyField]: protocol.methodsWithTextKey?.includes(method) ? keyText(key) : key,
      ...step.fields,
    };
    if (line !== undefined) fields.kalem_index = index;
    if (step.detail) Object.assign(fields, detailArguments(this.lines[index]!, step.detail));
    if (method === protocol.scanMethod)
      Object.assign(fields, protocol.extraScanFields?.(), {
        [CODES_FIELD]: protocol.formatCodes?.(fields[CODES_FIELD]) ?? fields[CODES_FIELD],
      });
    this.noteEdited(step);
    const { document } = this.state;
    const before = this.linesById();
    const was = this.valueBeingChanged(step);
    const outcome = await this.callWithLoginCheck(method, fields, silent, this.timeoutFor(step));
    const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
    const isRefused = Number(reply.code) === REFUSED_BY_RULE;
    // Of several codes some can have been added although others were refused.
    const isPartly = isRefused && takes === 'lines' && Array.isArray(reply.result);
    if (outcome.state === 'done' && takes === 'unseen') {
      this.rereadReason = { step, document, outcome };
      await this.ensureSynced();
    } else if (outcome.state === 'done' || isPartly) {
      this.applyAnswer(reply.result, takes, index);
      const logged = was === undefined ? step : { ...step, was };
      this.logStep(logged, before);
      this.logWriter.trimItemSteps(logged, reply.result);
    } else if (!isRefused) this.rereadReason = { step, document, outcome };
    return outcome;
  }

  /**
   * Returns how long to wait for a step's answer, in milliseconds: 30 to 90 seconds for a change of one value or line
   * and for codes, longer with more lines, since all later calls wait for it. Undefined, for the usual time, for other
   * steps, such as adding products from a list.
   */
  private timeoutFor({ method, fields }: EditStep): number | undefined {
    const {
      changeHeaderMethod,
      lineActionMethod,
      changeLineMethod,
      changeLineDetailMethod,
      scanMethod,
      footerActionMethod,
      changeFooterMethod,
    } = this.protocol;
    const smallChanges = [
      changeHeaderMethod,
      lineActionMethod,
      changeLineMethod,
      changeLineDetailMethod,
      scanMethod,
      footerActionMethod,
      changeFooterMethod,
    ];
    return smallChanges.includes(method) ? this.readTimeout(fields[CODES_FIELD]?.length) : undefined;
  }
  /** Returns the time limit for an answer with all lines: the more lines, the longer. */
  private readTimeout = (codes = 0): number =>
    Math.min(LONGEST_MS, SHORTEST_MS + LINE_MS * (this.lines.length + codes));

  /**
   * Calls the server, with company and fiscal period only where the method needs them. Never shows a refusal, and with
   * `silent` no lost connection either. If the login has ended, returns a refusal and doesn't repeat the call after the
   * new login, as the session is gone. `ms`: time limit.
   */
  private callServer(method: string, fields: Row, silent = false, ms?: number): Promise<CallOutcome<any>> {
    const args = this.protocol.methodsWithCompany.includes(method)
      ? fields
      : { ...withoutCompany, ...fields };
    return this.call(method, args, { silent, onlyInThisLogin: true, callerShowsRefusal: true, ms });
  }

  /**
   * Calls the server and doesn't show a refusal; with `silent` no lost connection either. If there has been a new login
   * since the session was opened, marks the session as ended and returns "unknown", whatever the answer was. Doesn't
   * repeat the call. `ms`: time limit.
   */
  private async callWithLoginCheck(
    method: string,
    fields: Row,
    silent = false,
    ms?: number,
  ): Promise<CallOutcome<any>> {
    const outcome = await this.callServer(method, fields, silent, ms);
    if (this.loginNumber === data.reloginNumber) return outcome;
    this.markEnded();
    return { state: 'unknown' };
  }

  /** Marks the session as ended, unless the record is saved. */
  private markEnded(): void {
    // A saved record needs no session.
    if (!this.state.saved) this.setState({ ended: true });
  }

  /**
   * Returns whether the local copy is what the server holds, after reading the record again if necessary. False without
   * an answer, or when the session has ended.
   */
  private async ensureSynced(): Promise<boolean> {
    if (this.state.document && this.loginNumber !== data.reloginNumber) this.markEnded();
    return !this.state.ended && (!this.rereadReason || (await this.rereadInTurn()));
  }

  /**
   * Returns the lines of `before` that are no longer in the local copy, without `deletedLine`, which was to go. If that
   * one seems to be there and an equal line is gone instead, the two were mixed up: the line that is left gets its own
   * id back. Tells nobody.
   */
  private findLostLines(before: ReadonlyMap<LineId, Row>, deletedLine?: LineId): [LineId, Row][] {
    const lost = [...before].filter(([id]) => this.indexOf(id) < 0 && id !== deletedLine);
    const at = deletedLine === undefined ? -1 : this.indexOf(deletedLine);
    const identityOf = (line: Row) => lineIdentityText(line, this.protocol.lineIdentityFields);
    const twin = at < 0 ? -1 : lost.findIndex(([, line]) => identityOf(line) === identityOf(this.lines[at]!));
    if (twin < 0) return lost;
    const [[idOfLeftLine]] = lost.splice(twin, 1) as [[LineId, Row]];
    this.setState({ lineIds: this.state.lineIds.with(at, idOfLeftLine) });
    return lost;
  }

  /** Returns the arguments that open this record as it is stored, also where the present one was opened as a copy. */
  private argumentsToRead = (key: unknown): Row => ({
    ...this.editLog.openArguments,
    copy_mode: undefined,
    [this.protocol.openKeyField]: key,
  });

  /**
   * Reads the record from the server into the local copy, and finds out whether the last unanswered call was carried
   * out (see `wasCarriedOut`); call it only inside `inTurn`. Returns false without an answer, or if the server refuses:
   * then the session counts as ended. Shows neither, but tells the user of lines that the network has deleted.
   */
  private async rereadInTurn(): Promise<boolean> {
    const outcome = await this.callWithLoginCheck(
      this.protocol.openMethod,
      this.argumentsToRead(this.state.document?._key),
      true,
      this.readTimeout(),
    );
    // A refusal means that the session has ended.
    if (outcome.state === 'refused') this.markEnded();
    if (outcome.state !== 'done') return false;
    const { rereadReason } = this;
    const before = this.linesById();
    this.rereadReason = undefined;
    this.stepUnderWay = undefined;
    this.applyAnswer(outcome.reply.result, 'document', -1);
    if (rereadReason && (!rereadReason.step || rereadReason.step.takes === 'deleted')) {
      const lost = this.findLostLines(before, rereadReason.step?.line);
      // The user is told, and may enter them again: they mustn't come back by themselves when the record is rebuilt.
      for (const [line] of lost) {
        const fields = { islem_tipi: 'delete_line' };
        this.logWriter.addStep(
          { method: this.protocol.lineActionMethod, fields, takes: 'deleted', line },
          this.indexOf,
        );
      }
      if (lost.length) this.onLinesLost?.(lost.map(([, line]) => lineName(line)));
    }
    if (rereadReason?.step && this.showsEffectOf(rereadReason.step, rereadReason.document)) {
      this.logStep(rereadReason.step, before);
      const codes: Row[] = rereadReason.step.fields[CODES_FIELD] ?? [];
      // With several codes it isn't known which of them were added.
      for (const sent of [rereadReason.outcome, ...(codes.length === 1 ? codes : [])])
        if (sent) this.carriedOut.add(sent);
    }
    return true;
  }

  /**
   * Returns whether the local copy, just read again, shows that an unanswered step was carried out: the header or
   * footer field that it changes differs from `before`, or for other steps any line or the number of footer items. Asks
   * the server nothing.
   */
  private showsEffectOf({ method, fields }: EditStep, before: Row = {}): boolean {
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
   * Opens an editing session on the server, and makes its record the local copy, with an empty edit log. `fields`:
   * arguments of `openMethod`, with the record's key, or "0" for a new one. After a failure the earlier copy stays; the
   * caller shows a refusal. An earlier session isn't ended on the server.
   */
  open(fields: Row): Promise<CallOutcome<any>> {
    return this.inTurn(async () => {
      this.loginNumber = data.reloginNumber;
      const outcome = await this.callWithLoginCheck(this.protocol.openMethod, fields);
      // The login was renewed during this call, before there was a session to lose: just call again.
      const hasNewLogin = this.loginNumber !== data.reloginNumber;
      this.loginNumber = data.reloginNumber;
      if (hasNewLogin)
        return this.takeOpenedDocument(
          await this.callWithLoginCheck(this.protocol.openMethod, fields),
          fields,
        );
      return this.takeOpenedDocument(outcome, fields);
    });
  }
  /**
   * Makes the record in the answer to `openMethod` the local copy, with an empty edit log. Changes nothing if the call
   * failed or the answer has no record. Returns `outcome` unchanged, for the caller to show a refusal.
   */
  private takeOpenedDocument(outcome: CallOutcome<any>, fields: Row): CallOutcome<any> {
    if (outcome.state !== 'done' || !outcome.reply.result) return outcome;
    this.sessionNumber++;
    this.rereadReason = undefined;
    const document: SessionDocument = { ...outcome.reply.result };
    this.hasTotals = true;
    const lineIds = matchLineIds(
      [],
      [],
      document[this.protocol.linesField] ?? [],
      this.protocol.lineIdentityFields,
    );
    this.setState({ document, lineIds, ended: undefined, saved: false });
    this.documentAtOpen = document as SessionDocument<R>;
    this.logWriter.start(fields, this.state.lineIds.map(this.describeIdentity));
    return outcome;
  }

  /**
   * Opens a new session and repeats all changes of the log in it, without asking or telling the user. Returns what was
   * lost, and the values that a colleague has changed, too: there the user's value is in the record now. "refused" if
   * the record can't be opened; undefined if the connection failed: the present copy stays, and it can be tried again.
   * With a draft's log also keeps edits that were still open.
   */
  rebuildInNewSession(
    log: EditLog = this.editLog,
    editedItems: EditedItems = this.editedItems,
  ): Promise<ReplayResult | 'refused' | undefined> {
    return this.inTurn(async () => {
      const fresh = new EditingSession(this.protocol, this.call);
      reserveIds([...log.initialLines, ...log.steps.flatMap(step => step.made ?? [])].map(([id]) => id));
      const opened = await fresh.open(log.openArguments);
      if (opened.state === 'refused') return 'refused';
      if (opened.state !== 'done') return undefined;
      const replay = new EditReplay(fresh);
      const result = await replay.repeatSteps(log, { commitsOpenEdits: log !== this.editLog });
      if (!result || !(await replay.repair(editedItems))) return undefined;
      for (const { id, shown = {} } of editedItems.lines)
        if (!this.editedFields.has(id)) this.editedFields.set(id, new Set(Object.keys(shown)));
      this.hasEditedFooters ||= !!editedItems.footers;
      await this.switchTo(fresh);
      return result;
    });
  }

  /** Gives the lines of this session, which was just opened, the ids that they had in an earlier one. */
  takeOverLineIds(earlierLines: LineIdentity[]): void {
    this.restoreLineIds(earlierLines, new Map());
    this.editLog.initialLines = this.state.lineIds.map(this.describeIdentity);
  }

  /**
   * Repeats a step of an earlier session in this one, without messages. After a lost answer reads the record, and sends
   * the step again if the record shows no effect of it. Returns "unknown" after three tries without an answer, or if
   * the record can't be read; a refusal isn't repeated.
   */
  repeatStep = (step: EditStep): Promise<CallOutcome<any>> =>
    this.inTurn(async () => {
      let outcome: CallOutcome<any> = { state: 'unknown' };
      for (let tries = 0; tries < MAX_TRIES && outcome.state === 'unknown'; tries++) {
        const { loggedSteps } = this;
        outcome = await this.sendInTurn(step, true);
        if (outcome.state !== 'unknown') break;
        if (!(await this.ensureSynced())) break;
        if (this.loggedSteps > loggedSteps) return { state: 'done', reply: { code: 200 } };
      }
      return outcome;
    });

  /**
   * Replaces this session's record and edit log by those of `fresh`, which screens show at once. Ends the old session
   * on the server, without saving, if it is still open there, and waits for that. Shows no message.
   */
  private async switchTo(fresh: EditingSession): Promise<void> {
    const { document, ended } = this.state;
    const { loginNumber, rereadReason, logWriter, documentAtOpen } = fresh;
    Object.assign(this, { loginNumber, rereadReason, logWriter, documentAtOpen, stepUnderWay: undefined });
    this.sessionNumber++;
    this.hasTotals = fresh.hasTotals;
    this.setState({
      document: fresh.state.document,
      lineIds: fresh.state.lineIds,
      ended: undefined,
      saved: false,
    });
    if (document && !ended) await this.sendDiscard(document._key);
  }

  /**
   * Reads a record from the server as it is stored, without the user's unsaved changes. His editing session goes on,
   * and the local copy stays as it is. `key`: if not given, the record that is being edited. `fiscalPeriod`: the
   * record's, if it isn't the present one. The caller shows a refusal.
   */
  async fetchStoredRecord(key?: unknown, fiscalPeriod?: number): Promise<CallOutcome<SessionDocument>> {
    const other = new EditingSession(this.protocol, this.call);
    const fields = key ? this.argumentsToRead(key) : this.editLog.openArguments;
    const outcome = await other.open(fiscalPeriod ? { ...fields, donem_kodu: fiscalPeriod } : fields);
    void other.endWithoutSaving();
    return outcome;
  }

  /** Returns whether the session that had this `sessionNumber` has ended, also if there is a new one. */
  hasEndedSince = (sessionNumber: number): boolean =>
    !!this.state.ended || sessionNumber !== this.sessionNumber;

  /** Waits until all calls that were made so far have been answered. */
  waitForCalls = (): Promise<void> => this.inTurn(async () => {});

  /**
   * Reads the record again when all earlier calls have been answered. Returns false without an answer or when the
   * session has ended; the caller tells the user.
   */
  rereadRecord = (): Promise<boolean> =>
    this.inTurn(() => (this.state.ended ? Promise.resolve(false) : this.rereadInTurn()));

  /**
   * Waits for all calls, and reads the record again only if an answer was lost, so that the local copy is what the
   * server holds. Returns false without an answer or when the session has ended; the caller tells the user.
   */
  async syncWithServer(): Promise<boolean> {
    await this.waitForCalls();
    // Calls are refused while the connection counts as lost, so check it first.
    if (this.rereadReason) await checkConnection();
    return this.inTurn(() => this.ensureSynced());
  }

  /**
   * Calls a method that changes nothing in the record, at once, without waiting for other calls. The caller shows a
   * refusal; a lost connection is only shown if `silent` is false.
   */
  fetchInSession = (method: string, fields: Row = {}, silent = true): Promise<CallOutcome<any>> =>
    this.callWithLoginCheck(
      method,
      { [this.protocol.sessionKeyField]: this.document?._key, ...fields },
      silent,
    );

  /**
   * Reads the record's totals from the server if they aren't current, as after a changed line. The old ones stay if
   * there is no answer, the session has ended, or the record has changed meanwhile. Shows no message.
   */
  async refreshTotals(): Promise<void> {
    const { document, ended } = this.state;
    if (this.areTotalsCurrent || !document || ended) return;
    if (this.rereadReason) return void (await this.rereadRecord());
    const fields = this.argumentsToRead(document._key);
    const outcome = await this.callWithLoginCheck(this.protocol.openMethod, fields, true);
    const isNewest = this.state.document === document && !this.state.pendingCalls && !this.rereadReason;
    if (outcome.state === 'done' && isNewest) this.applyAnswer(outcome.reply.result, 'document', -1);
  }

  /**
   * Changes a header field of the open record on the server, once earlier calls have ended, and puts the answer into
   * the local copy. The record isn't saved by that. Asks nothing; the caller shows a refusal, after which the field
   * keeps its old value. Doesn't repeat the call without an answer ("unknown"). `params`: further arguments for the
   * server.
   */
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

  /**
   * Calls any other method that changes the record, such as applying a promotion, and takes over the part of the record
   * that the answer contains. The caller shows a refusal. `before` is refilled with the lines just before the call.
   */
  callMethod = (
    method: string,
    fields: Row,
    answerContent: AnswerContent,
    before?: Map<LineId, Row>,
  ): Promise<CallOutcome<any>> => this.sendAddition(before, { method, fields, takes: answerContent });

  /**
   * Calls any other method that changes a line, once earlier calls have ended; doesn't repeat it without an answer
   * ("unknown"). `argumentsAt` makes its arguments from the line's position at that time. `answerContent`: the part of
   * the record in the answer. Sends nothing if the line was deleted ("refused"). The caller shows refusals.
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

  /**
   * Adds products or services as new lines on the server. The caller shows a refusal. `before` is refilled with the
   * lines just before the call.
   */
  addLines = (rows: Row[], before?: Map<LineId, Row>): Promise<CallOutcome<any>> =>
    this.sendAddition(before, {
      method: this.protocol.addLinesMethod,
      fields: { [CARDS_FIELD]: rows },
      takes: this.protocol.addLinesAnswersNothing ? 'unseen' : 'document',
    });

  /**
   * Sends scanned codes to the open record, or only to one `line`. Doesn't repeat them without an answer ("unknown").
   * The caller shows a refusal; of several codes some can have been added all the same. `before` is refilled with the
   * lines just before the call.
   */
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

  /** Waits its turn and makes a call about one line. Refused if the line was deleted. */
  private sendLineChange = (line: LineId, method: string, fields: Row, answerContent: AnswerContent) =>
    this.inTurn(() => this.sendInTurn({ method, fields, takes: answerContent, line }));

  /** Changes one field of a line on the server. Refused if the line was deleted. The caller shows a refusal. */
  changeLine = (id: LineId, field: string, value: unknown): Promise<CallOutcome<any>> =>
    this.sendLineChange(id, this.protocol.changeLineMethod, { veri_key: field, deger: value }, 'line');

  /**
   * Adds to the quantity that a line has when the call is sent, in the line's unit, or subtracts if `difference` is
   * below 0. Deletes the line, without asking, if nothing remains. Refused if the line was deleted before. The caller
   * shows a refusal.
   */
  addQuantity = (id: LineId, difference: Big): Promise<CallOutcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ensureSynced())) return { state: 'unknown' };
      const deger = toBigOrZero(this.findLine(id)?.miktar).plus(difference);
      if (deger.lte(0)) return this.deleteLineInTurn(id);
      const fields = { veri_key: 'miktar', deger: deger.toFixed() };
      return this.sendInTurn({ method: this.protocol.changeLineMethod, fields, takes: 'line', line: id });
    });

  /** Deletes a line on the server, without asking. Refused if it was deleted already. The caller shows a refusal. */
  deleteLine = (id: LineId): Promise<CallOutcome<any>> => this.inTurn(() => this.deleteLineInTurn(id));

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

  /**
   * Deletes a line on the server, without asking; call it only inside `inTurn`. The caller shows a refusal. Then reads
   * the record again in the background: the network can have sent the deletion twice, which deletes the next line as
   * well; `onLinesLost` tells the user.
   */
  private async deleteLineInTurn(line: LineId): Promise<CallOutcome<any>> {
    const fields = { islem_tipi: 'delete_line' };
    const outcome = await this.sendOnceInTurn({
      method: this.protocol.lineActionMethod,
      fields,
      takes: 'deleted',
      line,
    });
    // The answer doesn't say which line was deleted. If the network has sent the call twice, the next line is gone
    // too, so the record is read again.
    if (outcome.state === 'done')
      void this.inTurn(() => {
        this.rereadReason ??= {};
        return this.ensureSynced();
      });
    return outcome;
  }

  /**
   * Deletes a footer item (a discount or cost) on the server, without asking. `findIndex` returns its position when the
   * call is sent; below 0 nothing is sent and a refusal comes back. The caller shows refusals. If the network has sent
   * the deletion twice and the next item is gone as well, `onLinesLost` tells the user.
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
   * Returns an object that changes a line on the server, and can then keep all changes in the open record or undo them
   * together. Sends nothing itself: that begins with its `openOnServer` or the first change.
   */
  editLine(line: LineId): ItemEdit {
    const { protocol } = this;
    const send = (method: string, fields: Row, takes: AnswerContent) =>
      this.sendInTurn({ method, fields, takes, line });
    return new ItemEdit(
      () => this.logWriter.isBeingEdited(editedItemId(line, null)),
      step => this.inTurn(step),
      islem_tipi =>
        send(protocol.lineActionMethod, { islem_tipi }, islem_tipi === 'pop_line' ? 'line' : 'nothing'),
      (field, value) => send(protocol.changeLineMethod, { veri_key: field, deger: value }, 'line'),
      () => this.findLine(line),
      'pop_line',
      detail =>
        this.sendInTurn({ method: protocol.changeLineDetailMethod, fields: {}, takes: 'line', line, detail }),
    );
  }

  /**
   * Returns an object that changes a footer item (a discount or cost) on the server, and can then keep or undo all
   * changes together. `findIndex` returns the item's position; without it, a new item is added. Sends nothing itself:
   * that begins with its `openOnServer` or the first change.
   */
  editFooter(findIndex?: (footers: Row[]) => number): ItemEdit {
    let index = findIndex?.(this.footers) ?? null;
    let find = findIndex;
    const send = (method: string, fields: Row, takes: AnswerContent) =>
      this.sendInTurn({ method, fields: { alt_index: index, ...fields }, takes });
    /**
     * Sends an action for the item. Finds its position before it is opened for editing, and returns a refusal if it was
     * deleted.
     */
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
   * Saves the record on the server, without asking, which ends the session. The caller shows a refusal and closes the
   * screen. After "unknown" the record may be stored or not, unless `unsent` is set: the caller has to find out.
   * Refused with `isLoginLost` if the session has ended, which an earlier save can have done.
   */
  save(params: unknown = ''): Promise<CallOutcome<any>> {
    return this.inTurn(async () => {
      if (!(await this.ensureSynced()))
        return this.state.ended ? LOGIN_LOST : { state: 'unknown', unsent: true };
      const { endMethod, saveAction, sessionKeyField } = this.protocol;
      const outcome = await this.callServer(endMethod, {
        [sessionKeyField]: this.document?._key,
        islem_tipi: saveAction,
        params,
      });
      if (outcome.state === 'done') this.setState({ saved: true });
      else if (outcome.state === 'unknown' || Number(outcome.reply.code) !== REFUSED_BY_RULE)
        this.rereadReason = {};
      if (outcome.state !== 'refused' || (await this.ensureSynced())) return outcome;
      // The network may have sent the save twice: the first one ended the session, so the second was refused.
      return this.state.ended ? LOGIN_LOST : { state: 'unknown' };
    });
  }

  /**
   * Ends the session on the server without saving, so that all changes are lost there; asks and shows nothing. Returns
   * undefined and sends nothing if the record was saved, or its session has ended or was never opened.
   */
  async endWithoutSaving(): Promise<CallOutcome<any> | undefined> {
    const key = this.state.document?._key;
    if (this.state.saved || this.state.ended || !keyText(key)) return undefined;
    return this.inTurn(async () => {
      const outcome = await this.sendDiscard(key);
      this.setState({ ended: true });
      return outcome;
    });
  }
  /**
   * Ends the session with this key on the server without saving. Shows no message, neither of a refusal nor of a lost
   * connection: the server drops unused sessions by itself.
   */
  private sendDiscard = (key: unknown): Promise<CallOutcome<any>> =>
    this.callWithLoginCheck(
      this.protocol.endMethod,
      { [this.protocol.sessionKeyField]: key, islem_tipi: this.protocol.discardAction, params: '' },
      // Silent: nobody waits for the answer, and the server drops unused sessions by itself.
      true,
    );
}

/** Returns only these fields, without missing ones. */
const pick = (from: Row, names: (string | undefined)[]): Row =>
  Object.fromEntries(names.filter(name => name && from[name] !== undefined).map(name => [name, from[name!]]));

import { data } from '@/core/data';
import { toJson } from '@/core/json';
import { hasKey, type Key, keyOf, keyText, type Row } from '@/core/keys';
import { Big, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import {
  type CallOutcome,
  checkConnection,
  type ServerCall,
  type WsReply,
  withoutCompany,
} from '@/core/webservice';
import { isSameValue } from '@/framework/sending/compare';
import { systemMayResend } from '@/platform/network';
import { unitAndCurrencyOf } from './dependentFields';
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
import { type EditAction, ItemEdit } from './itemEdit';
import { lineIdentityText, matchLineIds, reserveIds } from './lineIds';
import { lineName } from './lineInfo';
import type { SessionProtocol } from './sessionProtocol';

export type { LineId, Row };

/** What the server holds while somebody edits; `_key` names the editing session, not the stored record. */
type SessionDocument = Row & { _key: Key };
/** One value that somebody else has changed as well. */
export interface ValueConflict {
  step: EditStep;
  mine: unknown;
  theirs: unknown;
}

/** What a repetition could not bring back. */
export interface ReplayResult {
  refusedSteps: EditStep[];
  missingLineNames: string[];
  /** These it did bring back, over what somebody else had put there meanwhile. */
  conflicts: ValueConflict[];
}

/** A line that is new, or has another quantity than before. */
export interface LineChange {
  id: LineId;
  line: Row;
  /** As it was, if it was there. */
  previous?: Row;
  addedQuantity: Big;
}

/** More came into the record than was sent. */
export interface DoubledAddition {
  sentRows: Row[];
  sentQuantity: Big;
  addedQuantity: Big;
  changedLines: LineChange[];
}

export interface SessionState {
  document?: SessionDocument;
  /** One per line, for as long as the line lives: positions change, these don't. */
  lineIds: LineId[];
  /** The server holds the record no more: its login was renewed, or the session itself is gone, as after a save. */
  ended?: true;
  saved: boolean;
  /** Calls that still wait for their answer. */
  pendingCalls: number;
  /** Lines that give way to what is being entered in their place. */
  linesBeingReplaced?: readonly LineId[];
}

/** Goods that have no line of their own any more, as somebody else has put them in as well: whose line has them, and how many. */
type MergedLines = Map<LineId, { targetLine: LineId; quantity: Big }>;

/** Code of a business refusal; any other failure says nothing about what the session holds now. */
const REFUSED_BY_RULE = 202;
const MAX_TRIES = 3;

const CARDS_FIELD = 'mlzm_hizmet_list';
/** How long a small change is waited for; with many lines longer, as far as any other call. */
const [SHORTEST_MS, LINE_MS, LONGEST_MS] = [30_000, 100, 90_000];
const notSent = (text: string): CallOutcome<any> => ({
  state: 'refused',
  reply: { code: 0, msg: text } as WsReply<any>,
  reasons: [text],
});

/** Nothing was carried out, as with any call that meets a dropped login. */
const LOGIN_LOST: CallOutcome<any> = {
  state: 'refused',
  reply: { code: 401 },
  reasons: [],
  isLoginLost: true,
};

/** How much a call brings of its goods: of those in sizes or colours there is a quantity for each. */
const quantityOf = ({ miktar, m_varyantlar: variants = [] }: Row): Big =>
  variants.length ? sumField(variants as Row[], 'miktar') : toBigOrZero(miktar);

const totalAdded = (changes: readonly LineChange[]): Big =>
  changes.reduce<Big>((sum, { addedQuantity }) => sum.plus(addedQuantity), new Big(0));

/**
 * A record that the server holds while it is edited. All calls wait in one queue, since the server addresses
 * lines by position: an answer must be in the local copy before the next position is counted. A call without
 * an answer may still have been carried out, so the record is read again before anything else is sent.
 */
export class EditingSession {
  /** Whoever shows the record follows this. */
  readonly observableState = new Observable<SessionState>({ lineIds: [], saved: false, pendingCalls: 0 });
  private lastCall: Promise<unknown> = Promise.resolve();
  private loginNumber = data.reloginNumber;
  /**
   * Set when the local copy may differ from the server's: the last call got no answer, or one that doesn't show what
   * it did. The record is read again before the next call.
   */
  private rereadReason?: { step?: EditStep; document?: SessionDocument; outcome?: CallOutcome };
  /** Calls that got no answer, and single codes, that the server has carried out, as the record shows. */
  private readonly carriedOut = new WeakSet<object>();
  /** What is on its way into the record, as long as nobody knows whether it is in. Codes have a queue of their own. */
  private stepUnderWay?: EditStep;
  /** Counts the openings: what was sent to an earlier one is gone with it. */
  sessionNumber = 0;
  private logWriter: EditLogWriter;
  /** The record before anything was done to it. */
  documentAtOpen?: SessionDocument;
  private loggedSteps = 0;
  /** Differs as soon as something was done to the record, also if nobody had heard of it, or it was built up again. */
  get version(): string {
    return `${this.sessionNumber}.${this.loggedSteps}`;
  }
  /** Whether the header's totals are those of the lines as we know them: many answers bring only the lines. */
  hasTotals = false;
  /** The same of the lines as the server has them: some answers don't come. */
  get areTotalsCurrent(): boolean {
    return this.hasTotals && !this.rereadReason;
  }
  /** Hears when the server took in twice what was sent. */
  onDoubledAddition?: (addition: DoubledAddition) => void;
  /**
   * Hears the names of lines that the server has deleted by mistake, because the network has sent a deletion twice.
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
  private setState(change: Partial<SessionState>) {
    this.observableState.change(change);
  }

  get editLog(): EditLog {
    return this.logWriter.log;
  }
  /** For the device: whoever builds the record up again in a new session needs what was on its way as well. */
  get editLogWithUnanswered(): EditLog {
    const { editLog, stepUnderWay } = this;
    return stepUnderWay ? { ...editLog, steps: [...editLog.steps, stepUnderWay] } : editLog;
  }
  get document(): SessionDocument | undefined {
    return this.state.document;
  }
  get lines(): Row[] {
    return this.state.document?.[this.protocol.linesField] || [];
  }
  /** Without those that give way to what is being entered in their place. */
  get linesToKeep(): Row[] {
    const { lineIds, linesBeingReplaced } = this.state;
    return linesBeingReplaced?.length
      ? this.lines.filter((_, at) => !linesBeingReplaced.includes(lineIds[at]!))
      : this.lines;
  }
  get footers(): Row[] {
    return (this.protocol.footersField && this.state.document?.[this.protocol.footersField]) || [];
  }
  indexOf = (id: LineId): number => this.state.lineIds.indexOf(id);
  findLine = (id: LineId): Row | undefined => this.lines[this.indexOf(id)];
  /** A line before anything was done to it. */
  findLineAtOpen = (id: LineId): Row | undefined =>
    this.documentAtOpen?.[this.protocol.linesField]?.[
      this.editLog.initialLines.findIndex(([one]) => one === id)
    ];

  /** The lines as they stand, to tell later what has come in. */
  linesById = (): Map<LineId, Row> => new Map(this.state.lineIds.map((id, at) => [id, this.lines[at]!]));

  /**
   * For calls that bring lines in. `before` is set to the record as it stands just before the call is sent. So
   * neither lines that came in while it waited for its turn, nor those of an earlier call whose answer got lost, are
   * taken for its own.
   */
  private sendAddition = (before: Map<LineId, Row> | undefined, step: EditStep): Promise<CallOutcome<any>> =>
    this.inTurn(() => this.sendOnceInTurn(step, before));

  /** For calls that must not be carried out twice, and that nobody would think of making again. Waits for the earlier ones. */
  private async sendOnceInTurn(step: EditStep, before?: Map<LineId, Row>): Promise<CallOutcome<any>> {
    const pendingStep = step.method === this.protocol.scanMethod ? undefined : step;
    this.stepUnderWay = pendingStep;
    if (!(await this.ensureSynced())) return { state: 'unknown' };
    // Reading the record again strikes out whatever was on its way.
    this.stepUnderWay = pendingStep;
    before?.clear();
    for (const [id, line] of before ? this.linesById() : []) before!.set(id, line);
    const outcome = await this.sendInTurn(step);
    if (outcome.state !== 'unknown') this.stepUnderWay = undefined;
    if (outcome.state !== 'refused' || !systemMayResend || this.logWriter.isBulkScan(step)) return outcome;
    // Browsers can send a call twice: then the second is refused because the first has done it. The same barcode only
    // counts twice.
    this.rereadReason ??= { step, document: this.document, outcome };
    await this.ensureSynced();
    return this.wasCarriedOut(outcome) ? { state: 'done', reply: { code: 200 } } : outcome;
  }

  /** Whether a call that got no answer, or a code in it, was carried out. To be asked after the record was read again. */
  wasCarriedOut = (outcomeOrCode: object): boolean => this.carriedOut.has(outcomeOrCode);

  linesChangedSince(before: Map<LineId, Row>): LineChange[] {
    return this.state.lineIds.flatMap((id, at) => {
      const line = this.lines[at]!;
      const previous = before.get(id);
      // Saves computing with each of 500 lines when one has changed.
      if (previous && previous.miktar === line.miktar) return [];
      const addedQuantity = toBigOrZero(line.miktar).minus(toBigOrZero(previous?.miktar));
      return previous && addedQuantity.eq(0) ? [] : [{ id, line, previous, addedQuantity }];
    });
  }

  private quantityAddedSince = (before: Map<LineId, Row>): Big => totalAdded(this.linesChangedSince(before));

  /** Runs a step when all earlier ones have their answers. A step must not call `inTurn` itself. */
  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    this.setState({ pendingCalls: this.state.pendingCalls + 1 });
    const done = this.lastCall
      .then(step)
      .finally(() => this.setState({ pendingCalls: this.state.pendingCalls - 1 }));
    this.lastCall = done.catch(() => undefined);
    return done;
  }

  private applyAnswer(result: any, content: AnswerContent, index: number) {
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

  private describeIdentity = (id: LineId): LineIdentity => {
    const line = this.findLine(id)!;
    return [id, lineIdentityText(line, this.protocol.lineIdentityFields), lineName(line)];
  };

  /** When a step is repeated, its lines get the ids that they had the first time. */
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

  /** Where a step changes one value: what stands there now, and in which unit and currency. */
  private valueBeingChanged({ method, fields: { veri_key: name }, line }: EditStep): unknown[] | undefined {
    const { protocol } = this;
    const row =
      method === protocol.changeHeaderMethod
        ? this.document
        : method === protocol.changeLineMethod && this.findLine(line!);
    return row && row[name] !== undefined ? [keyOf(row[name]), ...unitAndCurrencyOf(row, name)] : undefined;
  }

  /** Puts a step that was carried out into the journal. */
  private logStep(step: EditStep, before: Map<LineId, Row>): void {
    this.loggedSteps++;
    if (step.made) this.restoreLineIds(step.made, before);
    const made = this.state.lineIds.filter(id => !before.has(id)).map(this.describeIdentity);
    const addsGoods = [this.protocol.scanMethod, this.protocol.addLinesMethod].includes(step.method);
    const brought = addsGoods ? this.quantityAddedSince(before).toFixed() : undefined;
    this.logWriter.addStep({ ...step, made: made.length ? made : undefined, brought }, this.indexOf);
    if (addsGoods) this.reportIfDoubled(step, before);
  }

  /**
   * Finds out whether the server has done the work twice. If a connection ends before the first byte of an answer,
   * browsers send the call once more by themselves, and only the record shows it.
   */
  private reportIfDoubled({ fields, line }: EditStep, before: Map<LineId, Row>): void {
    if (line !== undefined || Object.keys(fields.params ?? {}).length) return;
    const sentRows: Row[] = fields[CODES_FIELD] ?? fields[CARDS_FIELD];
    const sentQuantity = sentRows.reduce<Big>((sum, row) => sum.plus(quantityOf(row)), new Big(0));
    const changedLines = this.linesChangedSince(before).filter(({ addedQuantity }) => !addedQuantity.eq(0));
    const addedQuantity = totalAdded(changedLines);
    if (sentQuantity.gt(0) && addedQuantity.eq(sentQuantity.times(2)))
      this.onDoubledAddition?.({ sentRows, sentQuantity, addedQuantity, changedLines });
  }

  /** Sends one call now; only for steps that already have their turn. */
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
    const { document } = this.state;
    const before = this.linesById();
    const was = this.valueBeingChanged(step);
    const outcome = await this.callWithLoginCheck(method, fields, silent, this.timeoutFor(step));
    const reply: Row = outcome.state === 'unknown' ? {} : outcome.reply;
    const isRefused = Number(reply.code) === REFUSED_BY_RULE;
    // Of several codes some can be in although the others were refused.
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
   * How long a call is waited for. On a dead connection no answer ever comes, and all that was entered since waits
   * behind this call. So a small change is given up early, as the record tells whether it is in; calls that make the
   * server compute get the full time.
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
    const small = [
      changeHeaderMethod,
      lineActionMethod,
      changeLineMethod,
      changeLineDetailMethod,
      scanMethod,
      footerActionMethod,
      changeFooterMethod,
    ];
    return small.includes(method) ? this.readTimeout(fields[CODES_FIELD]?.length) : undefined;
  }
  /** The more lines, the longer: every answer brings all of them. */
  private readTimeout = (codes = 0): number =>
    Math.min(LONGEST_MS, SHORTEST_MS + LINE_MS * (this.lines.length + codes));

  private callServer(method: string, fields: Row, silent = false, ms?: number): Promise<CallOutcome<any>> {
    const args = this.protocol.methodsWithCompany.includes(method)
      ? fields
      : { ...withoutCompany, ...fields };
    return this.call(method, args, { silent, onlyInThisLogin: true, callerShowsRefusal: true, ms });
  }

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

  private markEnded() {
    // A saved record needs no session any more.
    if (!this.state.saved) this.setState({ ended: true });
  }

  /** Whether the local copy can be trusted to show what the server holds. */
  private async ensureSynced(): Promise<boolean> {
    if (this.state.document && this.loginNumber !== data.reloginNumber) this.markEnded();
    return !this.state.ended && (!this.rereadReason || (await this.rereadInTurn()));
  }

  private async rereadInTurn(): Promise<boolean> {
    const outcome = await this.callWithLoginCheck(
      this.protocol.openMethod,
      {
        ...this.editLog.openArguments,
        copy_mode: undefined,
        [this.protocol.openKeyField]: this.state.document?._key,
      },
      true,
      this.readTimeout(),
    );
    // A session that can't be read any more has ended, whatever ended it.
    if (outcome.state === 'refused') this.markEnded();
    if (outcome.state !== 'done') return false;
    const { rereadReason } = this;
    const before = this.linesById();
    this.rereadReason = undefined;
    this.stepUnderWay = undefined;
    this.applyAnswer(outcome.reply.result, 'document', -1);
    if (rereadReason && (!rereadReason.step || rereadReason.step.takes === 'deleted')) {
      const lost = [...before].filter(([id]) => this.indexOf(id) < 0 && id !== rereadReason.step?.line);
      if (lost.length) this.onLinesLost?.(lost.map(([, line]) => lineName(line)));
    }
    if (rereadReason?.step && this.showsEffectOf(rereadReason.step, rereadReason.document)) {
      this.logStep(rereadReason.step, before);
      const codes: Row[] = rereadReason.step.fields[CODES_FIELD] ?? [];
      // Of several some can have been refused.
      for (const sent of [rereadReason.outcome, ...(codes.length === 1 ? codes : [])])
        if (sent) this.carriedOut.add(sent);
    }
    return true;
  }

  /** Whether a call without an answer was carried out all the same. */
  private showsEffectOf({ method, fields }: EditStep, before: Row = {}): boolean {
    const { changeHeaderMethod, linesField, footersField = '', changeFooterMethod } = this.protocol;
    const name: string = fields.veri_key;
    // What the items of the footer come to follows from the lines, also from earlier ones, and says nothing.
    const affectedPart = (doc: Row = {}) =>
      method === changeHeaderMethod
        ? doc[name]
        : method === changeFooterMethod
          ? doc[footersField]?.[fields.alt_index]?.[name]
          : [doc[linesField], doc[footersField]?.length];
    return toJson(affectedPart(before)) !== toJson(affectedPart(this.document));
  }

  /** Starts a session: with the key "0" on a new record, else on the stored one. */
  open(fields: Row): Promise<CallOutcome<any>> {
    return this.inTurn(async () => {
      this.loginNumber = data.reloginNumber;
      const outcome = await this.callWithLoginCheck(this.protocol.openMethod, fields);
      // A new login during this very call took nothing from us: it only has to be made again.
      const renewed = this.loginNumber !== data.reloginNumber;
      this.loginNumber = data.reloginNumber;
      if (renewed)
        return this.takeOpenedDocument(
          await this.callWithLoginCheck(this.protocol.openMethod, fields),
          fields,
        );
      return this.takeOpenedDocument(outcome, fields);
    });
  }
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
    this.documentAtOpen = document;
    this.logWriter.start(fields, this.state.lineIds.map(this.describeIdentity));
    return outcome;
  }

  /**
   * Builds the record up again in a new session by repeating, call by call, what was done to it. What stands on the
   * screen stays until all of it is there. Undefined: it didn't get through, and can be tried again. A journal from the
   * device has no open editor any more: what was being changed is kept.
   */
  rebuildInNewSession(log: EditLog = this.editLog): Promise<ReplayResult | 'refused' | undefined> {
    return this.inTurn(async () => {
      const fresh = new EditingSession(this.protocol, this.call);
      reserveIds([...log.initialLines, ...log.steps.flatMap(step => step.made ?? [])].map(([id]) => id));
      const opened = await fresh.open(log.openArguments);
      if (opened.state === 'refused') return 'refused';
      if (opened.state !== 'done') return undefined;
      const result = await fresh.replay(log, log !== this.editLog);
      if (result) await this.switchTo(fresh);
      return result;
    });
  }

  private async replay(
    { openArguments, initialLines, steps }: EditLog,
    commitsOpenEdits: boolean,
  ): Promise<ReplayResult | undefined> {
    const { protocol } = this;
    const isStored = hasKey(openArguments[protocol.openKeyField]) && !openArguments.copy_mode;
    const knownLines = [...initialLines, ...steps.flatMap(step => step.made ?? [])];
    this.restoreLineIds(initialLines, new Map());
    this.editLog.initialLines = this.state.lineIds.map(this.describeIdentity);
    const refusedSteps: EditStep[] = [];
    const conflicts: ValueConflict[] = [];
    const foundLines = new Set(this.state.lineIds);
    const mergedLines: MergedLines = new Map();
    let footersMoved = false;
    for (const step of steps) {
      const isFooter =
        step.method === protocol.footerActionMethod || step.method === protocol.changeFooterMethod;
      let outcome: CallOutcome<any> = notSent('');
      const theirs = this.valueBeingChanged(step);
      const before = this.linesById();
      if (!isFooter || !footersMoved)
        outcome = await this.sendReplayedStep(this.adaptToMergedLine(step, mergedLines));
      if (await this.wasDoubled(step, before)) return undefined;
      const mine = this.valueBeingChanged(step);
      const isConflict =
        'was' in step && !step.quiet && !isSameValue(theirs, step.was) && !isSameValue(theirs, mine);
      if (isStored && isConflict && outcome.state === 'done')
        conflicts.push({ step, mine: mine?.[0], theirs: theirs?.[0] });
      if (
        outcome.state === 'refused' &&
        this.logWriter.isBulkScan(step) &&
        step.fields[CODES_FIELD].length > 1
      )
        // One code can keep all others out.
        for (const row of step.fields[CODES_FIELD]) {
          const single = { ...step, fields: { ...step.fields, [CODES_FIELD]: [row] } };
          outcome = await this.sendReplayedStep(single);
          if (outcome.state === 'unknown') break;
          if (outcome.state === 'refused') refusedSteps.push(single);
        }
      else if (outcome.state === 'refused') {
        refusedSteps.push(step);
        if (step.line !== undefined) foundLines.delete(step.line);
        // Without one item the others stand elsewhere.
        footersMoved ||= isFooter && step.method === protocol.footerActionMethod;
      }
      if (outcome.state === 'unknown') return undefined;
      for (const id of this.state.lineIds) foundLines.add(id);
      if (!step.brought) continue;
      const changes = this.linesChangedSince(before);
      if (totalAdded(changes).lt(step.brought)) continue;
      for (const [id, identity] of step.made ?? []) {
        foundLines.add(id);
        const target = changes.find(
          ({ line }) => lineIdentityText(line, protocol.lineIdentityFields) === identity,
        );
        if (target && this.indexOf(id) < 0)
          mergedLines.set(id, { targetLine: target.id, quantity: target.addedQuantity });
      }
    }
    if (commitsOpenEdits)
      for (const itemId of this.logWriter.itemsBeingEdited) {
        const commit = { islem_tipi: 'pop_n_forget_line' };
        const done = itemId.startsWith('+')
          ? this.sendReplayedStep({
              method: protocol.footerActionMethod!,
              fields: { ...commit, alt_index: Number(itemId) },
              takes: 'footers',
            })
          : this.sendReplayedStep({
              method: protocol.lineActionMethod,
              fields: commit,
              takes: 'nothing',
              line: Number(itemId),
            });
        if ((await done).state === 'unknown') return undefined;
      }
    const deleted = new Set(steps.map(step => step.takes === 'deleted' && step.line));
    const missingLines = knownLines.filter(([id]) => !foundLines.has(id) && !deleted.has(id));
    // What was done to a line that was taken out again isn't missed: the network had doubled it, or a colleague took it out.
    const isGone = ({ line }: EditStep) => deleted.has(line) && !this.state.lineIds.includes(line!);
    return {
      refusedSteps: refusedSteps.filter(step => !isGone(step)),
      missingLineNames: missingLines.map(([, , name]) => name),
      conflicts,
    };
  }

  /** What was typed for goods that are in somebody else's line by now comes on top of his, and only that is taken out again. */
  private adaptToMergedLine(step: EditStep, mergedLines: MergedLines): EditStep {
    const { fields, was = [], takes } = step;
    const merged = mergedLines.get(step.line!);
    const target = merged && this.findLine(merged.targetLine);
    if (!target) return step;
    const isTyped =
      fields.veri_key === 'miktar' && isSameValue(was.slice(1), unitAndCurrencyOf(target, 'miktar'));
    if (!isTyped && takes !== 'deleted') return step;
    const typedQuantity = toBigOrZero(isTyped ? fields.deger : 0);
    const deger = toBigOrZero(target.miktar).plus(typedQuantity).minus(merged.quantity).toFixed();
    merged.quantity = typedQuantity;
    return {
      method: this.protocol.changeLineMethod,
      fields: { veri_key: 'miktar', deger },
      takes: 'line',
      line: merged.targetLine,
    };
  }

  /**
   * Whether the network has doubled a step of a repetition. Then the repetition is begun anew: the user couldn't make
   * sense of a message about it.
   */
  private async wasDoubled({ brought, takes }: EditStep, before: Map<LineId, Row>): Promise<boolean> {
    if (takes === 'deleted') {
      const { lineIds } = this.state;
      return !(await this.rereadInTurn()) || this.state.lineIds.length < lineIds.length;
    }
    const once = toBigOrZero(brought);
    return once.gt(0) && this.quantityAddedSince(before).eq(once.times(2));
  }

  /** A step of a repetition; one without an answer is only sent again when the record shows nothing of it. */
  private async sendReplayedStep(step: EditStep): Promise<CallOutcome<any>> {
    let outcome: CallOutcome<any> = { state: 'unknown' };
    for (let tries = 0; tries < MAX_TRIES && outcome.state === 'unknown'; tries++) {
      const { loggedSteps } = this;
      outcome = await this.sendInTurn(step, true);
      if (outcome.state !== 'unknown') break;
      if (!(await this.ensureSynced())) break;
      if (this.loggedSteps > loggedSteps) return { state: 'done', reply: { code: 200 } };
    }
    return outcome;
  }

  /** Goes on with another session's record. */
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
   * A stored record of this kind as a new session would open it; if not given, what has become of this one.
   * @param fiscalPeriod the books that it stands in, where they aren't this one's
   */
  async fetchStoredRecord(key?: unknown, fiscalPeriod?: number): Promise<CallOutcome<SessionDocument>> {
    const other = new EditingSession(this.protocol, this.call);
    const { openArguments } = this.editLog;
    const fields = key
      ? { ...openArguments, copy_mode: undefined, [this.protocol.openKeyField]: key }
      : openArguments;
    const outcome = await other.open(fiscalPeriod ? { ...fields, donem_kodu: fiscalPeriod } : fields);
    void other.endWithoutSaving();
    return outcome;
  }

  /** Whether the session that was open then has ended, also when another one has taken its place. */
  hasEndedSince = (sessionNumber: number): boolean =>
    !!this.state.ended || sessionNumber !== this.sessionNumber;

  /** Until all that was sent so far has its answer. */
  waitForCalls = (): Promise<void> => this.inTurn(async () => {});

  rereadRecord = (): Promise<boolean> =>
    this.inTurn(() => (this.state.ended ? Promise.resolve(false) : this.rereadInTurn()));

  /**
   * Until the record is known with all that was sent into it: a change whose answer got lost can be in. False without a
   * connection, or when the session has ended.
   */
  async syncWithServer(): Promise<boolean> {
    await this.waitForCalls();
    // Reading it again doesn't look by itself whether there is a connection again.
    if (this.rereadReason) await checkConnection();
    return this.inTurn(() => this.ensureSynced());
  }

  /** Asks about the record beside all that waits its turn: it changes nothing. */
  fetchInSession = (method: string, fields: Row = {}, silent = true): Promise<CallOutcome<any>> =>
    this.callWithLoginCheck(
      method,
      { [this.protocol.sessionKeyField]: this.document?._key, ...fields },
      silent,
    );

  /** Reads the totals. An answer that something newer has overtaken is dropped. */
  async refreshTotals(): Promise<void> {
    const { document, ended } = this.state;
    if (this.areTotalsCurrent || !document || ended) return;
    if (this.rereadReason) return void (await this.rereadRecord());
    const fields = {
      ...this.editLog.openArguments,
      copy_mode: undefined,
      [this.protocol.openKeyField]: document._key,
    };
    const outcome = await this.callWithLoginCheck(this.protocol.openMethod, fields, true);
    const isNewest = this.state.document === document && !this.state.pendingCalls && !this.rereadReason;
    if (outcome.state === 'done' && isNewest) this.applyAnswer(outcome.reply.result, 'document', -1);
  }

  /** One header field; `pairs` sends several at once. */
  changeHeader = (
    field: string,
    value: unknown,
    params: Row = {},
    values?: { veri_key: string; deger: unknown }[],
    silent = false,
  ) =>
    this.inTurn(() =>
      this.sendInTurn({
        method: this.protocol.changeHeaderMethod,
        fields: { veri_key: field, deger: value, params, ...(values && { veriler: values }) },
        takes: 'document',
        quiet: silent,
      }),
    );

  /**
   * Any other call on the session, such as a transfer or a promotion. `before`, here and below: the record as it stood, brought
   * up to date when the call has its turn.
   */
  callMethod = (
    method: string,
    fields: Row,
    answerContent: AnswerContent,
    before?: Map<LineId, Row>,
  ): Promise<CallOutcome<any>> => this.sendAddition(before, { method, fields, takes: answerContent });

  /** The same for a call that names a line by its place: a line before it can be gone when it has its turn. */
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

  addLines = (rows: Row[], before?: Map<LineId, Row>) =>
    this.sendAddition(before, {
      method: this.protocol.addLinesMethod,
      fields: { [CARDS_FIELD]: rows },
      takes: this.protocol.addLinesAnswersNothing ? 'unseen' : 'document',
    });

  /** Codes of any kind. */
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

  private sendLineChange = (line: LineId, method: string, fields: Row, answerContent: AnswerContent) =>
    this.inTurn(() => this.sendInTurn({ method, fields, takes: answerContent, line }));

  changeLine = (id: LineId, field: string, value: unknown) =>
    this.sendLineChange(id, this.protocol.changeLineMethod, { veri_key: field, deger: value }, 'line');

  /** So much more of a line, or less. What comes into it before this has its turn stays. */
  addQuantity = (id: LineId, difference: Big): Promise<CallOutcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ensureSynced())) return { state: 'unknown' };
      const deger = toBigOrZero(this.findLine(id)?.miktar).plus(difference);
      if (deger.lte(0)) return this.deleteLineInTurn(id);
      const fields = { veri_key: 'miktar', deger: deger.toFixed() };
      return this.sendInTurn({ method: this.protocol.changeLineMethod, fields, takes: 'line', line: id });
    });

  deleteLine = (id: LineId): Promise<CallOutcome<any>> => this.inTurn(() => this.deleteLineInTurn(id));

  /** Until that is done the line isn't shown: whatever somebody typed into it would go with it. */
  async hideWhileReplacing(id: LineId, replace: () => Promise<void>): Promise<void> {
    const { linesBeingReplaced = [] } = this.state;
    this.setState({ linesBeingReplaced: [...linesBeingReplaced, id] });
    await replace().finally(() =>
      this.setState({ linesBeingReplaced: this.state.linesBeingReplaced!.filter(one => one !== id) }),
    );
  }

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

  /** `placeOf`: where the item stands, asked when it is its turn: one before it can be gone by then. */
  deleteFooter = (findIndex: (footers: Row[]) => number): Promise<CallOutcome<any>> =>
    this.inTurn(async () => {
      if (!(await this.ensureSynced())) return { state: 'unknown' };
      const { footers } = this;
      const alt_index = findIndex(footers);
      const fields = { alt_index, islem_tipi: 'delete_line' };
      const outcome = await this.sendOnceInTurn({
        method: this.protocol.footerActionMethod!,
        fields,
        takes: 'footers',
      });
      // The network has sent it twice.
      const next = this.footers.length < footers.length - 1 && footers[alt_index + 1];
      if (next) this.onLinesLost?.([lineName(next) || formatNumber(next.oran)]);
      return outcome;
    });

  /** Opens a line for change. Every change can be kept or taken back as a whole. */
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

  /** Opens a footer item for change, or a new one. `placeOf`: as for its deletion. */
  editFooter(findIndex?: (footers: Row[]) => number): ItemEdit {
    let index = findIndex?.(this.footers) ?? null;
    let find = findIndex;
    const send = (method: string, fields: Row, takes: AnswerContent) =>
      this.sendInTurn({ method, fields: { alt_index: index, ...fields }, takes });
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
   * Saves the record, which ends the session. If the answer is lost, the caller has to find out whether it is stored.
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
      // It may have been refused only because the session is gone, with an earlier arrival of the same save.
      return this.state.ended ? LOGIN_LOST : { state: 'unknown' };
    });
  }

  /** Ends the session without saving. Nothing is owed to a session that is saved or gone. */
  async endWithoutSaving(): Promise<CallOutcome<any> | undefined> {
    const key = this.state.document?._key;
    if (this.state.saved || this.state.ended || !keyText(key)) return undefined;
    return this.inTurn(async () => {
      const outcome = await this.sendDiscard(key);
      this.setState({ ended: true });
      return outcome;
    });
  }
  private sendDiscard = (key: unknown) =>
    this.callWithLoginCheck(
      this.protocol.endMethod,
      { [this.protocol.sessionKeyField]: key, islem_tipi: this.protocol.discardAction, params: '' },
      // Nobody waits for it, and the server forgets it by itself.
      true,
    );
}

const pick = (from: Row, names: (string | undefined)[]): Row =>
  Object.fromEntries(names.filter(name => name && from[name] !== undefined).map(name => [name, from[name!]]));

import { data } from '@/core/data';
import { keyText, type Row } from '@/core/keys';
import { Big, sumField, toBigOrZero } from '@/core/numbers';
import {
  type CallOutcome,
  checkConnection,
  collectTexts,
  type ServerCall,
  type WsReply,
  withoutCompany,
} from '@/core/webservice';
import { systemMayResend } from '@/platform/network';
import { EditedItemNotes, type EditedItems } from './editedItems';
import {
  CODES_FIELD,
  detailArguments,
  type EditLog,
  EditLogWriter,
  type EditStep,
  type LineId,
  type LineIdentity,
} from './editLog';
import { matchLineIds } from './lineIds';
import { lineName } from './lineInfo';
import { type LineChange, LocalRecord, type SessionDocument } from './localRecord';
import type { SessionProtocol } from './sessionProtocol';

/** Products that the server added twice although they were sent once. */
export interface DoubledAddition {
  sentRows: Row[];
  sentQuantity: Big;
  addedQuantity: Big;
  changedLines: LineChange[];
}

/** Code of a refusal that leaves the session as it was. After any other failure the record has to be read again. */
const REFUSED_BY_RULE = 202;
const MAX_TRIES = 3;

export const CARDS_FIELD = 'mlzm_hizmet_list';
/** Time limits of small changes: the shortest, what each line adds, and the longest. */
const [SHORTEST_MS, LINE_MS, LONGEST_MS] = [30_000, 100, 90_000];
/** Returns a refusal by the app itself, with this text as its reason. */
export const notSent = (text: string): CallOutcome<any> => ({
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

/** Returns a scanned code as it is sent: without a quantity of its own it counts one. Ranges of serials have none. */
const withQuantity = (code: Row): Row =>
  code.no === undefined || code.miktar !== undefined ? code : { ...code, miktar: '1' };

/**
 * Keeps a record on the server and its local copy the same while it is edited. Calls are sent one at a time, since the
 * server addresses lines by position. After a call without an answer, which isn't repeated, the record is read again
 * before anything else is sent. Then it is also known whether that call was carried out.
 */
export class SyncedRecord<R extends Row = Row, L extends Row = Row> extends LocalRecord<R, L> {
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
  private loggedSteps = 0;
  readonly editedItemNotes = new EditedItemNotes();

  /** Changes whenever the record was changed or rebuilt. */
  get version(): string {
    return `${this.sessionNumber}.${this.loggedSteps}`;
  }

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
    protocol: SessionProtocol,
    protected readonly call: ServerCall,
  ) {
    super(protocol);
    this.logWriter = new EditLogWriter(protocol);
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

  /** The lines and footer items that the user has edited one by one. */
  get editedItems(): EditedItems {
    return this.editedItemNotes.itemsIn(this);
  }

  /** Returns a line as it was when the session was opened. Undefined for new lines. */
  findLineAtOpen = (id: LineId): L | undefined =>
    this.documentAtOpen?.[this.protocol.linesField]?.[
      this.editLog.initialLines.findIndex(([one]) => one === id)
    ];

  /** Returns whether the session that had this `sessionNumber` has ended, also if there is a new one. */
  hasEndedSince = (sessionNumber: number): boolean =>
    !!this.state.ended || sessionNumber !== this.sessionNumber;

  /**
   * Returns whether an unanswered call (by its result) or a single code was carried out after all. Known only after the
   * record was read again.
   */
  wasCarriedOut = (outcomeOrCode: object): boolean => this.carriedOut.has(outcomeOrCode);

  /**
   * Runs `step` once all earlier calls have ended, also if they failed, and returns its result. If `step` fails, the
   * caller gets the error, and later steps run all the same. A `step` that waits for another `inTurn` would wait for
   * ever: inside it call the methods that are named `…InTurn`, which are for nowhere else.
   */
  protected inTurn<T>(step: () => Promise<T>): Promise<T> {
    this.setState({ pendingCalls: this.state.pendingCalls + 1 });
    const done = this.lastCall
      .then(step)
      .finally(() => this.setState({ pendingCalls: this.state.pendingCalls - 1 }));
    this.lastCall = done.catch(() => undefined);
    return done;
  }

  /** Waits until all calls that were made so far have been answered. */
  waitForCalls = (): Promise<void> => this.inTurn(async () => {});

  /**
   * Opens an editing session on the server, and makes its record the local copy, with an empty edit log. `fields`:
   * arguments of `openMethod`, with the record's key, or "0" for a new one. After a failure the earlier copy stays. An
   * earlier session isn't ended on the server.
   */
  open(fields: Row): Promise<CallOutcome<any>> {
    return this.inTurn(async () => {
      this.loginNumber = data.reloginNumber;
      let outcome = await this.callWithLoginCheck(this.protocol.openMethod, fields);
      // The login was renewed during this call, before there was a session to lose: just call again.
      const hasNewLogin = this.loginNumber !== data.reloginNumber;
      this.loginNumber = data.reloginNumber;
      if (hasNewLogin) outcome = await this.callWithLoginCheck(this.protocol.openMethod, fields);
      if (outcome.state === 'done' && outcome.reply.result) this.takeOpened(outcome.reply.result, fields);
      return outcome;
    });
  }

  /** Makes a record that was just opened the local copy, with an empty edit log. */
  private takeOpened(opened: Row, openArguments: Row): void {
    this.sessionNumber++;
    this.rereadReason = undefined;
    const document = { ...opened } as SessionDocument<R>;
    this.hasTotals = true;
    const lineIds = matchLineIds(
      [],
      [],
      document[this.protocol.linesField] ?? [],
      this.protocol.lineIdentityFields,
    );
    this.setState({ document, lineIds, ended: undefined, saved: false });
    this.documentAtOpen = document;
    this.logWriter.start(openArguments, lineIds.map(this.describeIdentity));
  }

  /** Gives the lines of this session, which was just opened, the ids that they had in an earlier one. */
  takeOverLineIds(earlierLines: LineIdentity[]): void {
    this.restoreLineIds(earlierLines, new Map());
    this.editLog.initialLines = this.state.lineIds.map(this.describeIdentity);
  }

  /**
   * Replaces this session's record and edit log by those of `fresh`, which screens show at once. `editedItems`: what
   * the user had edited one by one in that record. Ends the old session on the server, without saving, if it is still
   * open there, and waits for that.
   */
  protected async switchTo(fresh: SyncedRecord, editedItems: EditedItems): Promise<void> {
    this.editedItemNotes.addAll(editedItems);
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
   * Calls the server, with company and fiscal period only where the method needs them. If the login has ended, returns
   * a refusal and doesn't repeat the call after the new login, as the session is gone. `ms`: time limit.
   */
  private callServer(method: string, fields: Row, silent = false, ms?: number): Promise<CallOutcome<any>> {
    const args = this.protocol.methodsWithCompany.includes(method)
      ? fields
      : { ...withoutCompany, ...fields };
    return this.call(method, args, { silent, onlyInThisLogin: true, callerShowsRefusal: true, ms });
  }

  /**
   * Calls the server. If there has been a new login since the session was opened, marks the session as ended and
   * returns "unknown", whatever the answer was.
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

  /** Marks the session as ended, unless the record is saved: then it needs none. */
  private markEnded(): void {
    if (!this.state.saved) this.setState({ ended: true });
  }

  /**
   * Returns how long to wait for a step's answer, in milliseconds: 30 to 90 seconds for a change of one value or line
   * and for codes, longer with more lines, since all later calls wait for it. Undefined, for the usual time, for other
   * steps, such as adding products from a list.
   */
  private timeoutFor({ method, fields }: EditStep): number | undefined {
    const { protocol } = this;
    const smallChanges = [
      protocol.changeHeaderMethod,
      protocol.lineActionMethod,
      protocol.changeLineMethod,
      protocol.changeLineDetailMethod,
      protocol.scanMethod,
      protocol.footerActionMethod,
      protocol.changeFooterMethod,
    ];
    return smallChanges.includes(method) ? this.readTimeout(fields[CODES_FIELD]?.length) : undefined;
  }

  /** Returns the time limit for an answer with all lines: the more lines, the longer. */
  private readTimeout = (codes = 0): number =>
    Math.min(LONGEST_MS, SHORTEST_MS + LINE_MS * (this.lines.length + codes));

  /**
   * Sends one step, puts the answer into the local copy and adds the step to the edit log. Sends nothing if the session
   * has ended or the record can't be read after a lost answer ("unknown"), or if the step's line was deleted
   * ("refused").
   */
  protected async sendInTurn(step: EditStep, silent = step.quiet): Promise<CallOutcome<any>> {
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
    if (method === protocol.scanMethod) {
      const codes = fields[CODES_FIELD].map(withQuantity);
      Object.assign(fields, protocol.extraScanFields?.(), {
        [CODES_FIELD]: protocol.formatCodes?.(codes) ?? codes,
      });
    }
    this.editedItemNotes.add(step, protocol);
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
      // Codes that are all refused change nothing, though the server can call that done.
      const isRefusedScan = collectTexts(reply.errors).length > 0 && takes === 'lines';
      if (!isRefusedScan || this.showsEffectOf(step, document)) {
        const logged = was === undefined ? step : { ...step, was };
        this.logStep(logged, before);
        this.logWriter.trimItemSteps(logged, reply.result);
      }
    } else if (!isRefused) this.rereadReason = { step, document, outcome };
    return outcome;
  }

  /**
   * Adds a step that was carried out to the edit log, with the lines that it has created since `before` and the
   * quantity that it has added.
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
   * repeat a call by themselves when the connection breaks. Ignores codes that were scanned into one line.
   */
  private reportIfDoubled({ fields, line }: EditStep, before: Map<LineId, L>): void {
    if (line !== undefined || Object.keys(fields.params ?? {}).length) return;
    const sentRows: Row[] = fields[CODES_FIELD]?.map(withQuantity) ?? fields[CARDS_FIELD];
    const sentQuantity = sentRows.reduce<Big>((sum, row) => sum.plus(quantityOf(row)), new Big(0));
    const changedLines = this.linesChangedSince(before).filter(({ addedQuantity }) => !addedQuantity.eq(0));
    const addedQuantity = this.quantityAddedSince(before);
    if (sentQuantity.gt(0) && addedQuantity.eq(sentQuantity.times(2)))
      this.onDoubledAddition?.({ sentRows, sentQuantity, addedQuantity, changedLines });
  }

  /**
   * Sends a step that must not be carried out twice. Returns "done" also if the server refuses it only because the
   * browser had already sent it. Refills `before` with the lines just before the step.
   */
  protected async sendOnceInTurn(step: EditStep, before?: Map<LineId, Row>): Promise<CallOutcome<any>> {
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
   * Repeats a step of an earlier session in this one, silently. After a lost answer reads the record, and sends the
   * step again if the record shows no effect of it. Returns "unknown" after three tries without an answer, or if the
   * record can't be read.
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
   * Returns whether the local copy is what the server holds, after reading the record again if necessary. False without
   * an answer, or when the session has ended.
   */
  protected async ensureSynced(): Promise<boolean> {
    if (this.state.document && this.loginNumber !== data.reloginNumber) this.markEnded();
    return !this.state.ended && (!this.rereadReason || (await this.rereadInTurn()));
  }

  /** Returns the arguments that open this record as it is stored, also where the present one was opened as a copy. */
  private argumentsToRead = (key: unknown): Row => ({
    ...this.editLog.openArguments,
    copy_mode: undefined,
    [this.protocol.openKeyField]: key,
  });

  /**
   * Reads the record from the server into the local copy, and finds out whether the last unanswered call was carried
   * out (see `wasCarriedOut`) and whether lines are missing (see `onLinesLost`). Returns false without an answer, or if
   * the server refuses: then the session counts as ended.
   */
  private async rereadInTurn(): Promise<boolean> {
    const outcome = await this.callWithLoginCheck(
      this.protocol.openMethod,
      this.argumentsToRead(this.state.document?._key),
      true,
      this.readTimeout(),
    );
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
   * Reads the record again when all earlier calls have been answered. Returns false without an answer or when the
   * session has ended; the caller tells the user.
   */
  rereadRecord = (): Promise<boolean> =>
    this.inTurn(() => (this.state.ended ? Promise.resolve(false) : this.rereadInTurn()));

  /**
   * Reads the record again in the background after a deletion: if the network has sent it twice, the next line is gone
   * as well, which the answer doesn't show. Then calls `onLinesLost`.
   */
  protected checkForLostLines(): void {
    void this.inTurn(() => {
      this.rereadReason ??= {};
      return this.ensureSynced();
    });
  }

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
   * Reads the record's totals from the server if they aren't current, as after a changed line. The old ones stay if
   * there is no answer, the session has ended, or the record has changed meanwhile. Silent.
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

  /** Calls a method that changes nothing in the record, at once, without waiting for other calls. */
  fetchInSession = (method: string, fields: Row = {}, silent = true): Promise<CallOutcome<any>> =>
    this.callWithLoginCheck(
      method,
      { [this.protocol.sessionKeyField]: this.document?._key, ...fields },
      silent,
    );

  /**
   * Reads a record from the server as it is stored, without the user's unsaved changes. His editing session goes on,
   * and the local copy stays as it is. `key`: if not given, the record that is being edited. `fiscalPeriod`: the
   * record's, if it isn't the present one.
   */
  async fetchStoredRecord(key?: unknown, fiscalPeriod?: number): Promise<CallOutcome<SessionDocument>> {
    const other = new SyncedRecord(this.protocol, this.call);
    const fields = key ? this.argumentsToRead(key) : this.editLog.openArguments;
    const outcome = await other.open(fiscalPeriod ? { ...fields, donem_kodu: fiscalPeriod } : fields);
    void other.endWithoutSaving();
    return outcome;
  }

  /**
   * Saves the record on the server, which ends the session; the caller closes the screen. After "unknown" the record
   * may be stored or not, unless `unsent` is set: the caller has to find out. Refused with `isLoginLost` if the session
   * has ended, which an earlier save can have done.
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
   * Ends the session on the server without saving, so that all changes are lost there. Silent. Returns undefined and
   * sends nothing if the record was saved, or its session has ended or was never opened.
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

  /** Ends the session with this key on the server without saving. */
  private sendDiscard = (key: unknown): Promise<CallOutcome<any>> =>
    this.callWithLoginCheck(
      this.protocol.endMethod,
      { [this.protocol.sessionKeyField]: key, islem_tipi: this.protocol.discardAction, params: '' },
      // Silent: nobody waits for the answer, and the server drops unused sessions by itself.
      true,
    );
}

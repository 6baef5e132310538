import { data } from '@/core/data';
import { showWhileSending } from '@/core/infoPanel';
import type { Key } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { checkForNewDay, hasDayChanged } from '@/core/newDay';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import type { CallOutcome, ServerCall, WsReply } from '@/core/webservice';
import { type AppServices, servicesForPeriod } from '@/framework/appServices';
import { BARCODE_MODE, createScanEntry } from '@/framework/barcode/scanModes';
import {
  type QueuedCode,
  type ScanEntry,
  type ScanFailure,
  type ScanLogEntry,
  ScanQueue,
} from '@/framework/barcode/scanQueue';
import { Draft, type StoredDraft } from '@/framework/drafts/draft';
import {
  offerDrafts,
  settleDraftOnClose,
  showMayBeSaved,
  showStorageState,
} from '@/framework/drafts/offerDrafts';
import type { FormModel } from '@/framework/form/formModel';
import { findInvalidField, runSave, showSaveBlocker } from '@/framework/form/formSteps';
import { type FormStage, showWhenLoaded } from '@/framework/form/loadedForm';
import type { Page } from '@/framework/form/template';
import type { ConfirmationLine } from '@/framework/question/confirmationRules';
import { BulkEntry } from './bulkEntry';
import { ChangeQueue } from './changeQueue';
import { DoubledCallGuard } from './doubledCalls';
import { confirm, type EditContext, type OpenRecord, showRefusal } from './editContext';
import { EditingSession, type LineId, type Row } from './editingSession';
import type { ReplayResult } from './editReplay';
import type { LineChange } from './localRecord';
import { confirmMissingCodes } from './missingCodes';
import { PendingLineEdits } from './pendingLineEdits';
import { DraftWriter, editLogWithoutOpenQuestions, type RecordDraft } from './recordDraft';
import { RecordRebuilder } from './recordRebuilder';
import { SaveChecks } from './saveChecks';
import { correctScannedQuantity, describeAddition } from './scanLog';
import { sendAndFinish } from './sendRecord';
import { fetchSentRecord, type SentRecord } from './sentRecord';
import type { SessionProtocol } from './sessionProtocol';

/** Undefined if the record was opened. Else the reasons why not, or "left" if its screen is to be closed. */
export type OpenFailure = readonly string[] | 'left' | undefined;

export interface RecordProps {
  componentId: string;
  donem_kodu?: number;
  parameters?: Row;
  /**
   * Called with the key of a record whose save got no answer at an earlier visit and turned out to be stored, so that
   * the opener can do what follows a save. The present record stays open.
   */
  onRecoveredRecord?: (key: unknown) => void;
}

/**
 * An open record that the server holds while it is edited: opens it or restores its draft, saves and closes it. Its
 * other matters have files of their own: drafts (`draftWriter`), rebuilding it when its session has ended (`rebuilder`),
 * what is checked and asked before a save (`saveChecks`), and sending it (`sendRecord.ts`).
 *
 * Documents and service forms are subclasses. What they have to provide stands first; what they may do otherwise
 * follows, with its default.
 */
export abstract class SessionRecord<
  P extends RecordProps,
  H extends RecordDraft,
  Kind extends string = string,
  R extends Row = Row,
  L extends Row = Row,
> implements OpenRecord
{
  // ---- what each kind of record provides ----------------------------------------------------------

  abstract readonly context: EditContext;
  abstract readonly isReadOnly: boolean;
  /** Key of the stored record. Undefined for a new one. */
  abstract readonly storedKey: Key | undefined;
  /** Returns a text that differs as soon as anybody has changed the stored record. */
  abstract versionStampOf(document: Row): string;

  // Opening
  /** Reads what the record needs and opens its editing session. */
  protected abstract openRecord(): Promise<OpenFailure>;
  /**
   * Sets a new record's values beyond the server's defaults. Returns false if the record that it is created from no
   * longer exists.
   */
  protected abstract setInitialValues(): Promise<boolean>;
  /** Creates the form, with the draft's values if there is one, and shows it. */
  protected abstract createForm(draft?: H): Promise<void> | void;

  // Entering lines
  /** Sends codes to the record, or to one of its lines. Returns true if they are in, else false or the reason. */
  abstract enterCodes(
    codeType: Kind,
    codes: Row[],
    line?: LineId,
  ): Promise<boolean | string | Pick<QueuedCode, 'reason'>>;
  /**
   * Adds rows that the user has selected in a list, and returns the changed lines. The last one gets the quantity that he
   * types next. `listProps`: what the list was opened with.
   */
  protected abstract addRows(rows: Row[], listProps?: Row): Promise<LineChange[]>;
  /** Message that these codes aren't in the record. */
  abstract readonly missingCodesText: string;

  // Drafts and rebuilding
  /** Name under which the device stores drafts of this kind. */
  protected abstract readonly draftKind: string;
  /** Returns what the draft contains in addition for this kind of record. */
  abstract describeForDraft(): Omit<H, Exclude<keyof RecordDraft, 'about'>>;
  /**
   * Shows the user what was lost when the record was rebuilt, or what a colleague has changed. Returns false if he
   * wants to look at the record before going on. `before`: its draft before that.
   */
  abstract confirmRebuilt(result: ReplayResult, before: H, changedByColleague: boolean): Promise<boolean>;
  /** Message when the record can't be opened again. */
  abstract readonly cannotOpenText: string;

  // Saving
  /** Returns what the user reads in the question before a save. */
  abstract confirmationLines(): Promise<readonly ConfirmationLine[]>;
  /**
   * Checks the record, lets the user confirm it (`saveChecks`, `confirmLatestState` last), and returns what is sent
   * with the save. Returns undefined if it can't be saved now; the user has been told why.
   */
  abstract prepareSave(form: FormModel): Promise<Row | undefined>;
  /** Saves the record on the server. `prepared`: what `prepareSave` has returned. */
  abstract sendSave(prepared: Row): Promise<CallOutcome<any>>;
  /** Does what follows a save, such as printing, before the screen closes. */
  abstract afterSave(form: FormModel, reply: WsReply<any>, key: unknown): Promise<void>;

  // Finding a record whose save got no answer
  /** Method that lists records of this kind, in which a sent one is searched. */
  abstract readonly listMethod: string;
  /** The list that shows this kind of record, and the field of the amount by which the user recognises them. */
  abstract readonly listScreen: [screen: string, amount: string] | undefined;
  /** Returns the header values by which a new record is recognised in that list. */
  abstract searchValues(): Row;
  /** Returns the header values that a save of a stored record sends. */
  abstract changedValues(prepared: Row): Row;
  /** Returns a record that was found on the server in words, for the user to recognise it. */
  abstract describeFound(found: Row): string;
  /** Message when a save got no answer but the record was found on the server. */
  protected abstract readonly recoveredText: string;

  // ---- what a kind of record may do otherwise -----------------------------------------------------

  /**
   * Names the record that this one is created from; undefined if there is none. A draft is offered only to a record
   * with the same source.
   */
  get sourceId(): string | undefined {
    return undefined;
  }
  /**
   * Returns whether a draft belongs to what this screen was opened for: by default, whether both were created from the
   * same record.
   */
  protected isDraftForThisScreen({ source }: H): boolean {
    return source === this.sourceId;
  }
  /** Called when the user doesn't want to restore a draft. */
  protected async onDraftDeclined(_draft: H): Promise<void> {}
  /** Called when a new day has begun while the record was open. */
  onNewDay = async (): Promise<void> => {};
  /** Changes the quantity that a scanned code has added. Returns true, or why it failed. */
  protected correctQuantity(logEntry: ScanLogEntry, quantity: string): Promise<true | ScanFailure> {
    return correctScannedQuantity(this, logEntry, quantity);
  }
  /** Shows the header values that the server has changed. Does nothing for kinds without such values. */
  refreshHeader(): void {}
  /**
   * Asks the user about values that he has changed in the form and a colleague in the stored record, for kinds that
   * hold more in the form than in the session. Returns false if he leaves a question.
   */
  async resolveFormConflicts(): Promise<boolean> {
    return true;
  }

  /** Warning before codes are added at the last moment. Empty if there is nothing to say. */
  get lateCodesText(): string {
    return '';
  }
  /** Returns why the stored record can no longer be changed. Undefined if it can. */
  lockReason(_now: Row): string | undefined {
    return undefined;
  }
  /** Returns false if somebody has used the source of this record meanwhile and the user doesn't want to go on. */
  async confirmSourceUnchanged(): Promise<boolean> {
    return true;
  }
  /** Shows why the server refused the save. */
  async onSaveRefused(_reply: Row, reasons: readonly string[]): Promise<void> {
    if (reasons.length) this.app.showMessage([...reasons], 'Error');
  }
  /** Returns the form's values as they are sent, for kinds that hold more in the form than in the session. */
  formSnapshot(_form: FormModel): SentRecord['form'] {
    return undefined;
  }
  /**
   * Called when an earlier try turned out to be stored. If the user has changed something since, stores that as a
   * change of the record and returns true.
   */
  async saveLaterChanges(_form: FormModel, _record: Row): Promise<boolean> {
    return false;
  }
  /** Tells the user that a record was saved although there was no answer, and waits until he has read it. */
  async showRecoveredRecord(found: Row, _sent: SentRecord): Promise<void> {
    const text = `${translate._(this.recoveredText)} ${this.describeFound(found)}`;
    await this.app.askUser('Kaydet', text, ['Tamam'], 'Success');
  }
  /** Does what follows a save, for a record whose save got no answer at an earlier visit. */
  protected async afterRecoveredSave(_found: Row): Promise<void> {}

  /** Returns a warning that the user has to confirm before leaving. Undefined if there is none. */
  findLeaveWarning = async (): Promise<string | undefined> => undefined;
  /** Called when the user has left without saving. */
  protected async onDiscarded(): Promise<void> {}
  /** Whether the draft stays when the screen is closed: the record may be stored, or was still being restored. */
  protected get keepsDraftOnLeave(): boolean {
    return !!this.unconfirmedSave.get() || !this.form;
  }

  // ---- the open record ----------------------------------------------------------------------------

  /** What the screen shows: that the record is loading, its form, or why it can't be opened. */
  readonly stage = new Observable<FormStage>({ at: 'loading' });
  readonly saving = new Observable(false);
  /** Why the last save failed. Stays in view until the next one. */
  readonly problem = new Observable('');
  /** A save that got no answer, until it is known whether the record is stored. Until then its draft isn't deleted. */
  readonly unconfirmedSave = new Observable<SentRecord | undefined>(undefined);
  /** The page to show: the user's choice, or the one where something is missing. */
  readonly page = new Observable<string | undefined>(undefined);
  /** The line that was last scanned or chosen. */
  readonly highlightedLine = new Observable<LineId | undefined>(undefined);
  /** The app's dialogs, calls and screens, for the record's fiscal period. */
  readonly app: AppServices;
  readonly session: EditingSession<R, L>;
  /** Scanned codes that aren't in the record yet. */
  readonly scanQueue: ScanQueue<Kind> = new ScanQueue<Kind>(async (kind, rows, at) => {
    const [{ corrects, miktar }] = rows as [ScanEntry];
    if (corrects) return this.correctQuantity(corrects, miktar!);
    await this.changeQueue.waitForOlder(at);
    return this.enterCodes(kind, rows);
  });
  readonly changeQueue = new ChangeQueue(this.scanQueue);
  pages: Page[] = [];
  /** It was saved or left. Its screen only stays until what follows a save is done. */
  isClosed = false;
  readonly draftWriter: DraftWriter<H> = new DraftWriter<H>(this);
  readonly rebuilder: RecordRebuilder<H> = new RecordRebuilder<H>(this);
  readonly saveChecks: SaveChecks = new SaveChecks(this);
  readonly bulkEntry = new BulkEntry(this);
  readonly pendingLineEdits = new PendingLineEdits(this);
  readonly doubledCalls: DoubledCallGuard;

  /**
   * Prepares an empty record. Nothing is sent, shown or asked before `load`. `callServer` makes the calls of the
   * editing session, `app` all others; both work in the fiscal period `props.donem_kodu` if that is given.
   */
  constructor(
    protocol: SessionProtocol,
    public props: P,
    app: AppServices,
    callServer: ServerCall,
  ) {
    this.app = servicesForPeriod(app, props.donem_kodu);
    this.session = new EditingSession(
      protocol,
      servicesForPeriod({ ...app, callServer }, props.donem_kodu).callServer,
    );
    this.session.observableState.watch(() => this.onSessionChange());
    this.doubledCalls = new DoubledCallGuard(this);
    for (const cell of [this.scanQueue.codes, this.scanQueue.serialRange, this.scanQueue.nextQuantity.value])
      cell.watch(this.draftWriter.save);
  }

  /** The fiscal period that the record belongs to. */
  get fiscalPeriod(): number {
    return this.props.donem_kodu ?? Number(data.donem_kodu);
  }

  /** The form's page that shows the lines. Undefined if it has none. */
  get linesPage(): Page | undefined {
    return this.pages.find(({ tagname }) => tagname === this.session.protocol.linesField);
  }

  /** The form. Undefined while the record is being opened, or if it can't be. */
  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }

  /**
   * Puts one piece of the product with this barcode into `scanQueue`, also while another page than the lines is shown.
   * Ignores what isn't a code.
   */
  readonly addBarcode = (code: string): void => {
    const entry = createScanEntry(BARCODE_MODE, code, '');
    if (entry) this.scanQueue.add(BARCODE_MODE.codeKind as Kind, entry);
  };

  /**
   * Adds rows that the user has selected in a list after all that he has entered before, and highlights the last line.
   * They count as a scanned code. `listProps`: what the list was opened with.
   */
  async addSelectedRows(rows: Row[], listProps?: Row): Promise<void> {
    const { aciklama, kartaciklama, selectedMiktar } = rows.at(-1)!;
    const add = async () => {
      const changes = await this.addRows(rows, listProps);
      for (const change of changes) this.scanQueue.writeLog(describeAddition(change));
      if (changes.length) this.highlightedLine.set(changes.at(-1)!.id);
    };
    const adding = this.addWithoutScan(
      BARCODE_MODE.codeKind as Kind,
      { no: aciklama ?? kartaciklama ?? '', miktar: selectedMiktar },
      add,
    );
    await showWhileSending(adding, 'Satırlar ekleniyor ...');
  }

  /** Runs `add` as `ScanQueue.addWithoutScan` does, and after all changes that the user has made before. */
  readonly addWithoutScan = <T>(kind: Kind, entry: ScanEntry, add: () => Promise<T>): Promise<T> =>
    this.scanQueue.addWithoutScan(kind, entry, chosenAt => this.changeQueue.enqueue(chosenAt, add));

  private stepsBefore = 0;
  private hadEnded = false;
  /**
   * Call it when the session may have changed. Stores the draft on the device. If the server has just ended the
   * session, also rebuilds the record in a new one in the background, which may ask the user; not after a save without
   * an answer, nor if the record is read-only or closed.
   */
  onSessionChange(): void {
    const { session, form, draftWriter } = this;
    const { ended } = session.state;
    draftWriter.save();
    const { userSteps } = draftWriter;
    // The form doesn't know of changes to lines.
    if (userSteps !== this.stepsBefore) form?.editCount.set(form.editCount.get() + 1);
    this.stepsBefore = userSteps;
    const hasJustEnded = ended && !this.hadEnded && !this.unconfirmedSave.get();
    this.hadEnded = !!ended;
    if (hasJustEnded && draftWriter.isActive && !this.isClosed) void this.rebuilder.rebuild();
  }

  // ---- opening ------------------------------------------------------------------------------------

  /**
   * Opens the record, or restores its draft if the user wants, and shows it or why it can't be opened.
   * `draftOfLaterChanges` returns changes to be made in the opened record at once: then no draft is offered.
   */
  load(draftOfLaterChanges?: (record: Row) => H): Promise<void> {
    return showWhenLoaded(this.stage, this.loadRecord(draftOfLaterChanges), () =>
      this.draftWriter.draft?.release(),
    );
  }

  /**
   * Opens the editing session. If the server refuses, reloads lists, as somebody may have deleted the record; the
   * caller shows why.
   */
  protected async openSession(fields: Row): Promise<CallOutcome<any>> {
    const opened = await this.session.open(fields);
    if (opened.state === 'refused') savedChanges.reloadLists();
    return opened;
  }

  /**
   * Opens the record on the server and shows its form, or why it can't be opened. Before that asks whether to restore a
   * stored draft, except for a read-only record or with `draftOfLaterChanges`, whose values are entered at once. Closes
   * the screen if the user leaves the question, the draft can't be restored, or the record to create it from is gone.
   */
  private async loadRecord(draftOfLaterChanges?: (record: Row) => H): Promise<void> {
    const { draftWriter } = this;
    this.stage.set({ at: 'loading' });
    // Opening it again ends the old session, which isn't to be rebuilt.
    draftWriter.isActive = false;
    const failure = await this.openRecord();
    // The user has left meanwhile: don't offer him drafts.
    if (failure === 'left' || this.isClosed) return this.leaveWithoutAsking();
    if (failure) return this.stage.set({ at: 'failed', reasons: failure });
    const restored = draftOfLaterChanges || this.isReadOnly ? undefined : await this.offerDrafts();
    if (restored === 'left') return this.leaveWithoutAsking();
    const selectedGoods: Row[] = restored?.list.splice(0, restored.head.picked?.many ?? 0) ?? [];
    if (restored) {
      const log = editLogWithoutOpenQuestions(restored, this.session.protocol);
      if (!(await this.rebuilder.repeatChanges(restored.head, log)) || this.isClosed) {
        // The draft stays on the device and is offered the next time.
        restored.draft.release();
        return this.leaveWithoutAsking();
      }
    } else if (!(await this.setInitialValues())) {
      savedChanges.reloadLists();
      return this.leaveWithoutAsking();
    }
    if (this.isClosed) return;
    const draft = this.isReadOnly ? undefined : (restored?.draft ?? Draft.start<H>(this.draftKind));
    if (draft) draft.onStorageChange = isKept => showStorageState(this.app, isKept);
    draftWriter.use(draft, restored?.head.begun);
    this.unconfirmedSave.set(restored?.head.sent);
    const reopenEntryScreens = this.bulkEntry.restore(restored?.head ?? {}, selectedGoods);
    await this.createForm(draftOfLaterChanges?.(this.session.document!) ?? restored?.head);
    if (this.isClosed) return;
    this.form?.editCount.watch(draftWriter.save);
    this.form?.pendingFields.watch(draftWriter.save);
    draftWriter.start({ isRestored: !!restored || !!draftOfLaterChanges });
    if (restored) this.restorePendingInput(restored.head);
    draftWriter.save();
    await this.rebuilder.resolveConflicts();
    reopenEntryScreens();
  }

  /**
   * Asks the user about each stored draft that belongs here until he takes one, and returns that; undefined if there is
   * none or he declines all, which deletes them; 'left' if he closes a question. If an earlier save without an answer
   * turns out to be stored, tells him so and does what follows a save instead of asking.
   */
  private offerDrafts(): Promise<StoredDraft<H> | 'left' | undefined> {
    return offerDrafts<H>(this.app, this.draftKind, {
      fiscalPeriod: this.fiscalPeriod,
      belongsHere: head => this.isDraftForThisScreen(head),
      findSent: sent => fetchSentRecord(this, sent),
      onStored: async (found, head) => {
        await this.showRecoveredRecord(found, head.sent!);
        await this.afterRecoveredSave(found);
        if (this.isDraftForThisScreen(head)) this.props.onRecoveredRecord?.(found._key);
      },
      onDeclined: head => this.onDraftDeclined(head),
    });
  }

  /**
   * Enters again what a draft contains beside the changes that were sent: values that the server hadn't confirmed, and
   * scanned codes that weren't in the record, which are sent in the background. Tells the user which values he has to
   * type again, as their fields couldn't accept them.
   */
  private restorePendingInput({ halfTyped = {}, halfItem, unfit = [], ...draft }: H): void {
    for (const [name, value] of Object.entries(halfTyped)) this.form?.setAsUser(name, value);
    if (unfit.length) this.app.showMessage([...unfit, translate._('Yazılmadı, yeniden girin.')], 'Warning');
    this.restoreScans(draft);
    if (halfItem) this.pendingLineEdits.restore(halfItem);
  }

  /** Sends a draft's codes. The code that was read last is so again, as the user may type its quantity now. */
  private restoreScans({
    waiting = [],
    lastScan,
    nextQuantity,
    isTypedFirst = false,
    chosenMode,
    serialRange,
  }: Partial<RecordDraft>): void {
    const { scanQueue, session } = this;
    if (lastScan && session.findLine(lastScan.of as LineId)) scanQueue.log.set([lastScan]);
    scanQueue.restore(waiting);
    scanQueue.lastScanId = scanQueue.codes.get().findLast(({ entry }) => !entry.corrects)?.id ?? 0;
    scanQueue.nextQuantity.setIfEmpty(nextQuantity);
    scanQueue.nextQuantity.isTypedFirst = isTypedFirst;
    scanQueue.chosenMode.set(chosenMode);
    if (!serialRange) return;
    scanQueue.restoreRange(serialRange);
    // Only fields that are shown are finished when the user saves.
    this.page.set(this.linesPage?.pagename);
  }

  // ---- saving -------------------------------------------------------------------------------------

  /**
   * Waits for changes and codes that are still being sent, checks the record, asks the user to confirm it, and saves it
   * on the server. Closes the screen once it is stored; else the screen stays open and shows why, without a message if
   * he didn't agree. Does nothing if the record is read-only, closed or already being saved.
   */
  async save(): Promise<void> {
    const { form, app } = this;
    if (!form || this.isReadOnly || this.isClosed || this.saving.get()) return;
    await runSave(app, this, async () => {
      const invalid = findInvalidField(form);
      if (invalid) return showSaveBlocker(app, this, invalid);
      if (hasDayChanged()) await checkForNewDay();
      await this.onNewDay();
      if (await confirmMissingCodes(this)) await sendAndFinish(this, form);
    });
    this.saveChecks.saveConfirmation.confirmed = undefined;
    if (!this.isClosed) this.scanQueue.resume();
  }

  /**
   * Waits until all changes and codes that the user has entered so far have been sent and answered, so that the total
   * is right. Also waits for his answer if the server has added something twice and he is being asked about it. Codes
   * that failed stay in `scanQueue`; nobody is told here.
   */
  async waitForEntries(): Promise<void> {
    await this.changeQueue.waitForOlder(nextTimestamp());
    await this.session.waitForCalls();
    await this.scanQueue.waitUntilSent();
    await this.doubledCalls.corrections;
  }

  /** Opens the list of this kind of record, newest first, so that the user can look whether his is stored. */
  openList(): void {
    const [screenName, amount] = this.listScreen!;
    void this.app.openScreen(screenName, { screenName, newest: ['_cdate', amount] });
  }

  // ---- leaving ------------------------------------------------------------------------------------

  /**
   * Whether leaving now would lose something: the user has changed a value or line, or scanned codes aren't in the
   * record yet. Always true for a restored draft.
   */
  get hasUnsavedChanges(): boolean {
    const { codes, unfinishedRange } = this.scanQueue;
    const hasWaitingCodes = codes.get().length > 0 || !!unfinishedRange;
    return this.draftWriter.hasUserSteps || !!this.form?.hasUnsavedChanges || hasWaitingCodes;
  }

  /**
   * Closes the record without saving and deletes its draft. If there are changes, asks first, and stays open unless the
   * user agrees. After a save without an answer doesn't ask: tells the user that the record may be saved, and keeps the
   * draft, so that the next visit finds out. Does nothing during a save.
   */
  async leave(): Promise<void> {
    if (this.saving.get()) return;
    const { draft } = this.draftWriter;
    if (this.unconfirmedSave.get() && draft) {
      showMayBeSaved(this.app);
      draft.release();
      return this.leaveWithoutAsking();
    }
    const neverAsks = this.isReadOnly || !this.form;
    const warning = await this.findLeaveWarning();
    const text = warning ?? (!neverAsks && this.hasUnsavedChanges && 'sis00250');
    if (text && !(await confirm(this.app, 'Değişiklik Kaydedilmedi', text, warning ? 'Warning' : 'Info')))
      return;
    // Without a question he hasn't given up his changes, so the draft stays.
    const isGivenUp = !neverAsks || !this.hasUnsavedChanges;
    this.leaveWithoutAsking();
    if (!isGivenUp) return this.draftWriter.draft?.release();
    await this.onDiscarded();
    await this.draftWriter.draft?.delete();
  }

  /**
   * Closes the screen at once and ends the editing session without saving, in the background; a refusal is shown to the
   * user. Drops scanned codes that haven't been sent. Neither stores nor deletes the draft.
   */
  private leaveWithoutAsking(): void {
    for (const { id } of this.scanQueue.codes.get()) this.scanQueue.remove(id);
    // A session that the server no longer knows, as after a save without an answer, needn't be ended.
    void this.session.endWithoutSaving().then(outcome => outcome && showRefusal(this.app, outcome));
    this.closeScreen();
  }

  /**
   * Cleans up when the screen's component is removed; asks nothing. Does nothing after `save` or `leave`, or if the
   * screen is only drawn anew. If it was closed in another way, ends the session without saving and deletes the draft,
   * but keeps the draft if the record may be stored or the login was lost.
   */
  onScreenRemoved(): void {
    if (this.isClosed) return;
    const { componentId } = this.props;
    const isKept = this.keepsDraftOnLeave;
    const { draft } = this.draftWriter;
    if (draft) settleDraftOnClose(draft, componentId, isKept);
    if (!data.session_id || navigation.isOpen(componentId)) return;
    this.isClosed = true;
    void this.session.endWithoutSaving();
    if (!isKept && !this.isReadOnly) void this.onDiscarded();
  }

  /** Closes the screen. From then on no draft is stored. */
  closeScreen(): void {
    this.isClosed = true;
    navigation.pop(this.props.componentId);
  }
}

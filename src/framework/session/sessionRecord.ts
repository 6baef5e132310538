import { data } from '@/core/data';
import { type Day, today } from '@/core/days';
import { hasKey, type Key, keyOf, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { checkForNewDay, hasDayChanged } from '@/core/newDay';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { nextTimestamp } from '@/core/timestamp';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf, type ServerCall, type WsReply } from '@/core/webservice';
import { type AppServices, servicesForPeriod } from '@/framework/appServices';
import { BARCODE_MODE, createScanEntry } from '@/framework/barcode/scanModes';
import {
  type QueuedCode,
  type ScanEntry,
  type ScanFailure,
  type ScanLogEntry,
  ScanQueue,
} from '@/framework/barcode/scanQueue';
import { Draft } from '@/framework/drafts/draft';
import {
  type DraftInfo,
  offerDrafts,
  settleDraftOnClose,
  showMayBeSaved,
  showStorageState,
} from '@/framework/drafts/offerDrafts';
import type { FormModel } from '@/framework/form/formModel';
import {
  AFTER_SAVE_FAILED,
  CURRENT_STATE_UNREADABLE,
  type FormStage,
  showWhenLoaded,
} from '@/framework/form/openForm';
import { askWhichRecord } from '@/framework/form/recordQuestions';
import { isUnchangedSinceSent, type SentForm } from '@/framework/form/sentForm';
import type { ConfirmationLine } from '@/framework/question/confirmationRules';
import { type Confirmable, SAVE_QUESTION, SaveConfirmation } from '@/framework/question/saveConfirmation';
import { isSameValue } from '@/framework/sending/compare';
import { findSentRecord } from '@/framework/sending/findSentRecord';
import {
  failureText,
  type PendingRequest,
  type SearchResult,
  type SendResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import {
  clearMessageWhenFilled,
  findInvalidField,
  findSaveBlocker,
  runSave,
  servicesForForm,
  showSaveBlocker,
} from '../form/formSteps';
import type { Page } from '../form/template';
import type { Values } from '../form/types';
import { BulkEntry, type BulkEntryDraft } from './bulkEntry';
import { ChangeQueue } from './changeQueue';
import { ConflictQuestions } from './conflictQuestions';
import { describeChangesSince, describeQuantityChanges } from './describeChanges';
import { DoubledCallGuard } from './doubledCalls';
import { confirm, type EditContext, type OpenRecord, showRefusal } from './editContext';
import type { EditedItems } from './editedItems';
import { EditingSession, type LineId, type ReplayResult, type Row } from './editingSession';
import { type EditLog, type EditStep, fromDraftEntries, toDraftEntries } from './editLog';
import { confirmMissingCodes, showMissingCodes } from './missingCodes';
import { type LineDraft, PendingLineEdits } from './pendingLineEdits';
import {
  changesSince,
  findChangesIn,
  productAndQuantity,
  productQuantityAndPrices,
  type RecordChanges,
} from './recordChanges';
import { correctScannedQuantity } from './scanLog';
import type { SessionProtocol } from './sessionProtocol';

/** Undefined if the record was opened. Else the reasons why not, or "left" if its screen is to be closed. */
export type OpenFailure = readonly string[] | 'left' | undefined;

interface SaveQuestion {
  title: string;
  subject: string;
  shouldPopUp?: boolean;
}

/** The record as the user has confirmed it. */
interface ConfirmedRecord extends Confirmable {
  document: Row;
  version: string;
}

export interface RecordProps {
  componentId: string;
  donem_kodu?: number;
  parameters?: Row;
  /**
   * Called with the key of a record whose save got no answer at an earlier visit and turned out to be stored, so that
   * the opener can do what follows a save. The present record stays open.
   */
  onRecoveredRecord?: (key: unknown) => void;
  alertParams?: { alertApproveParams?: Partial<SaveQuestion>; alertCancelParams?: Partial<SaveQuestion> };
}

/**
 * What the device notes of a record before it is sent, to find out later whether it was stored. Devices have stored its
 * field names.
 */
export interface SentRecord extends PendingRequest {
  /** The fiscal period that it was sent to. */
  period: number;
  /** Key of its editing session. */
  session: string;
  /** For a new record: the values by which it is searched on the server. */
  body?: Row;
  /** For a stored record: its `versionStampOf` before, and what was changed. */
  stamp?: string;
  changed?: RecordChanges;
  /** The form's own values, for kinds of records that hold more in the form than in the session. */
  form?: Omit<SentForm, 'at'>;
}

/** What the device stores of an open record, beside the edit log. Devices have stored its field names. */
export interface RecordDraft extends DraftInfo, BulkEntryDraft {
  /** The record that it was created from, see `sourceId`. */
  source?: string;
  /** Typed values that the server hasn't confirmed yet. */
  halfTyped?: Values;
  /** The same for the line or footer item that was open in its editor. */
  halfItem?: LineDraft;
  /** Descriptions of inputs that their fields couldn't accept. The user has to enter them again. */
  unfit?: readonly string[];
  /** Scanned codes that weren't in the record yet. */
  waiting: Omit<QueuedCode<any>, 'id'>[];
  sent?: SentRecord;
  /** What the user saw of the lines and footer items that he had edited. Missing in drafts of earlier releases. */
  edited?: EditedItems;
}

const LEAVE_QUESTION: SaveQuestion = { title: 'Değişiklik Kaydedilmedi', subject: 'sis00250' };
const SAVE_FIRST = 'Son kaydınıza yanıt gelmemişti. Devam etmeden "Kaydet"e basın: önce sunucuda aranır.';
const TRIES_PER_QUESTION = 3;

/**
 * An open record that the server holds while it is edited: opens it or restores its draft, rebuilds it when the session
 * has ended, stores drafts, saves and closes it. Subclasses (documents, service forms) add what is special to their
 * kind.
 */
export abstract class SessionRecord<
  P extends RecordProps,
  H extends RecordDraft,
  Kind extends string = string,
> implements OpenRecord
{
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
  readonly session: EditingSession;
  abstract readonly context: EditContext;
  /** Scanned codes that aren't in the record yet. */
  readonly scanQueue: ScanQueue<Kind> = new ScanQueue<Kind>(async (kind, rows, at) => {
    const [{ corrects, miktar }] = rows as [ScanEntry];
    if (corrects) return this.correctQuantity(corrects, miktar!);
    await this.changeQueue.waitForOlder(at);
    return this.enterCodes(kind, rows);
  });
  readonly changeQueue = new ChangeQueue(this.scanQueue);
  /**
   * Puts one piece of the product with this barcode into `scanQueue`, also while another page than the lines is shown.
   * Ignores what isn't a code.
   */
  readonly addBarcode = (code: string): void => {
    const entry = createScanEntry(BARCODE_MODE, code, '1');
    if (entry) this.scanQueue.add(BARCODE_MODE.codeKind as Kind, entry);
  };
  pages: Page[] = [];
  protected draft?: Draft<H>;
  isClosed = false;
  /** Whether changes are stored on the device: from the moment the record can be edited until it is saved or closed. */
  private savesDrafts = false;
  /**
   * Set while the record is being rebuilt in a new session. Gives false if the user wants to look at the result first.
   */
  rebuilding?: Promise<boolean>;
  private hadEnded = false;
  /** Number of steps in the edit log that aren't the user's work. -1 for a restored draft, where all of them are. */
  private initialSteps = -1;
  /** The day on which the user first changed the record. */
  private firstEditDay?: Day;
  private readonly conflictQuestions = new ConflictQuestions(this);
  readonly saveConfirmation = new SaveConfirmation<ConfirmedRecord>(
    () => this.context.app,
    async () => {
      const lines = await this.confirmationLines();
      const { version, document = {} } = this.session;
      return { lines, version, document };
    },
    ({ document }) => describeChangesSince(document, this.session, this.form!),
  );
  readonly bulkEntry = new BulkEntry(this);
  readonly pendingLineEdits = new PendingLineEdits(this);
  private readonly doubledCalls: DoubledCallGuard;

  /**
   * Prepares an empty record and begins to watch its session. Nothing is sent before `load`. `callServer` makes the
   * calls of the editing session, `app` all others.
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
    this.scanQueue.codes.watch(() => this.saveDraft());
  }

  /** Changes the quantity that a scanned code has added. Returns true, or why it failed. */
  protected correctQuantity(logEntry: ScanLogEntry, quantity: string): Promise<true | ScanFailure> {
    return correctScannedQuantity(this, logEntry, quantity);
  }

  /** Name under which the device stores drafts of this kind. */
  protected abstract readonly draftKind: string;
  abstract readonly isReadOnly: boolean;
  /** Key of the stored record. Undefined for a new one. */
  protected abstract readonly storedKey: Key | undefined;
  /** Returns a text that differs as soon as anybody has changed the stored record. */
  protected abstract versionStampOf(document: Row): string;
  /** Reads what the record needs and opens its editing session. */
  protected abstract openRecord(): Promise<OpenFailure>;
  /**
   * Sets a new record's values beyond the server's defaults. Returns false if the record that it is created from no
   * longer exists.
   */
  protected abstract setInitialValues(): Promise<boolean>;
  /** Creates the form, with the draft's values if there is one, and shows it. */
  protected abstract createForm(draft?: H): Promise<void> | void;
  /** Returns what the draft contains in addition for this kind of record. */
  protected abstract describeForDraft(): Omit<H, Exclude<keyof RecordDraft, 'about'>>;
  /**
   * Shows the user what was lost when the record was rebuilt, or what a colleague has changed. Returns false if he
   * wants to look at the record before going on. `before`: its draft before that.
   */
  protected abstract confirmRebuilt(
    result: ReplayResult,
    before: H,
    changedByColleague: boolean,
  ): Promise<boolean>;
  /** Message when the record can't be opened again. */
  protected abstract readonly cannotOpenText: string;
  /** Message that these codes aren't in the record. */
  abstract readonly missingCodesText: string;
  /** Warning before codes are added at the last moment. Empty if there is nothing to say. */
  get lateCodesText(): string {
    return '';
  }
  /** Sends codes to the record, or to one of its lines. Returns true if they are in, else false or the reason. */
  abstract enterCodes(
    codeType: Kind,
    codes: Row[],
    line?: LineId,
  ): Promise<boolean | string | Pick<QueuedCode, 'reason'>>;

  /** Adds rows that the user has selected in a list. `listProps`: what the list was opened with. */
  abstract addSelectedRows(rows: Row[], listProps?: Row): Promise<void>;

  /**
   * Checks the record, lets the user confirm it (`confirmLatestState`), and returns what is sent with the save. Returns
   * undefined if it can't be saved now; the user has been told why.
   */
  protected abstract prepareSave(form: FormModel): Promise<Row | undefined>;
  /** Saves the record on the server. `prepared`: what `prepareSave` has returned. */
  protected abstract sendSave(prepared: Row): Promise<CallOutcome<any>>;
  /** Method that lists records of this kind, in which a sent one is searched. */
  protected abstract readonly listMethod: string;
  /** Returns the header values by which a new record is recognised in that list. */
  protected abstract searchValues(): Row;
  /** Returns the header values that a save of a stored record sends. */
  protected abstract changedValues(prepared: Row): Row;
  /** Returns the form's values as they are sent, for kinds that hold more in the form than in the session. */
  protected formSnapshot(_form: FormModel): SentRecord['form'] {
    return undefined;
  }
  /**
   * Called when an earlier try turned out to be stored. If the user has changed something since, stores that as a
   * change of the record and returns true.
   */
  protected async saveLaterChanges(_form: FormModel, _record: Row): Promise<boolean> {
    return false;
  }
  /** The list that shows such records, and the field of the amount by which the user recognises them. */
  abstract readonly listScreen: [screen: string, amount: string] | undefined;
  /** Returns a record that was found on the server in words, for the user to recognise it. */
  protected abstract describeFound(found: Row): string;
  /** Message when a save got no answer but the record was found on the server. */
  protected abstract readonly recoveredText: string;
  /** Does what follows a save, such as printing, before the screen closes. */
  protected abstract afterSave(form: FormModel, reply: WsReply<any>, key: unknown): Promise<void>;

  /** Names the record that this one is created from. A draft is offered only to a record with the same source. */
  protected get sourceId(): string | undefined {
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
  /** Called when the user has left without saving. */
  protected async onDiscarded(): Promise<void> {}
  /** Shows why the server refused the save. */
  protected async onSaveRefused(_reply: Row, reasons: readonly string[]): Promise<void> {
    if (reasons.length) this.app.showMessage([...reasons], 'Error');
  }
  /** Shows the header values that the server has changed. Does nothing for kinds without such values. */
  refreshHeader(): void {}
  /** Returns a warning that the user has to confirm before leaving. Undefined if there is none. */
  findLeaveWarning = async (): Promise<string | undefined> => undefined;

  /** The fiscal period that the record belongs to. */
  protected get fiscalPeriod(): number {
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

  // ---- opening ------------------------------------------------------------------------------------

  /**
   * Opens the record, or restores its draft if the user wants, and shows it or why it can't be opened.
   * `draftOfLaterChanges` returns changes to be made in the opened record at once: then no draft is offered.
   */
  load(draftOfLaterChanges?: (record: Row) => H): Promise<void> {
    return showWhenLoaded(this.stage, this.loadRecord(draftOfLaterChanges), () => this.draft?.release());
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
   * Opens the record and shows its form, or why it can't be opened. Asks about a stored draft before, unless there are
   * later changes to make, and looks on the server for a save that got no answer. Closes the screen if the user leaves
   * the question, or the draft can't be restored.
   */
  private async loadRecord(draftOfLaterChanges?: (record: Row) => H): Promise<void> {
    this.stage.set({ at: 'loading' });
    // Opening it again ends the old session, which isn't to be rebuilt.
    this.savesDrafts = false;
    const failure = await this.openRecord();
    // The user has left meanwhile: don't offer him drafts.
    if (failure === 'left' || this.isClosed) return this.leaveWithoutAsking();
    if (failure) return this.stage.set({ at: 'failed', reasons: failure });
    const draft =
      draftOfLaterChanges || this.isReadOnly
        ? undefined
        : await offerDrafts<H>(this.app, this.draftKind, {
            fiscalPeriod: this.fiscalPeriod,
            belongsHere: head => this.isDraftForThisScreen(head),
            findSent: this.findSentRecord,
            onStored: async (found, head) => {
              await this.showRecoveredRecord(found, head.sent!);
              await this.afterRecoveredSave(found);
              if (this.isDraftForThisScreen(head)) this.props.onRecoveredRecord?.(found._key);
            },
            onDeclined: head => this.onDraftDeclined(head),
          });
    if (draft === 'left') return this.leaveWithoutAsking();
    const selectedGoods: Row[] = draft?.list.splice(0, draft.head.picked?.many ?? 0) ?? [];
    if (
      draft &&
      (!(await this.replayEdits(draft.head, this.editLogWithoutOpenQuestions(draft))) || this.isClosed)
    ) {
      // The draft stays on the device and is offered the next time.
      draft.draft.release();
      return this.leaveWithoutAsking();
    }
    if (!draft && !(await this.setInitialValues())) {
      savedChanges.reloadLists();
      return this.leaveWithoutAsking();
    }
    if (this.isClosed) return;
    if (!this.isReadOnly) this.draft = draft?.draft ?? Draft.start(this.draftKind);
    if (this.draft) this.draft.onStorageChange = isKept => showStorageState(this.app, isKept);
    this.unconfirmedSave.set(draft?.head.sent);
    this.firstEditDay = draft?.head.begun;
    const reopenEntryScreens = this.bulkEntry.restore(draft?.head ?? {}, selectedGoods);
    await this.createForm(draftOfLaterChanges?.(this.session.document!) ?? draft?.head);
    if (this.isClosed) return;
    this.form?.editCount.watch(this.saveDraft);
    this.form?.pendingFields.watch(this.saveDraft);
    this.savesDrafts = !this.isReadOnly;
    this.initialSteps = draft || draftOfLaterChanges ? -1 : this.userSteps;
    for (const [name, value] of Object.entries(draft?.head.halfTyped ?? {}))
      this.form?.setAsUser(name, value);
    const { unfit = [] } = draft?.head ?? {};
    if (unfit.length) this.app.showMessage([...unfit, translate._('Yazılmadı, yeniden girin.')], 'Warning');
    this.scanQueue.restore(draft?.head.waiting ?? []);
    if (draft?.head.halfItem) this.pendingLineEdits.restore(draft.head.halfItem);
    if (draft) this.saveDraft();
    await this.resolveConflicts();
    reopenEntryScreens();
  }

  /**
   * Returns the draft's edit log without header changes about which the user was still being asked. They are made again
   * from `halfTyped`, and he is asked again.
   */
  private editLogWithoutOpenQuestions({ head: { halfTyped = {} }, list }: { head: H; list: any[] }): EditLog {
    const { steps, ...journal } = fromDraftEntries(list);
    const isUnanswered = ({ method, quiet, fields: { veri_key: name, deger } }: EditStep) =>
      method === this.session.protocol.changeHeaderMethod &&
      !quiet &&
      name in halfTyped &&
      isSameValue(deger, halfTyped[name]);
    return { ...journal, steps: steps.filter(step => !isUnanswered(step)) };
  }

  /** Does what follows a save, for a record whose save got no answer at an earlier visit. */
  protected async afterRecoveredSave(_found: Row): Promise<void> {}

  /** Tells the user that a record was saved although there was no answer, and waits until he has read it. */
  protected async showRecoveredRecord(found: Row, _sent: SentRecord): Promise<void> {
    const text = `${translate._(this.recoveredText)} ${this.describeFound(found)}`;
    await this.app.askUser('Kaydet', text, ['Tamam'], 'Success');
  }

  // ---- while it is open ---------------------------------------------------------------------------

  private stepsBefore = 0;
  /**
   * Stores the draft after each change. If the session has just ended, also rebuilds the record in a new one, except
   * after a save without an answer or while the record can't be edited.
   */
  private onSessionChange(): void {
    const { ended } = this.session.state;
    this.saveDraft();
    const { userSteps, form } = this;
    // The form doesn't know of changes to lines.
    if (userSteps !== this.stepsBefore) form?.editCount.set(form.editCount.get() + 1);
    this.stepsBefore = userSteps;
    const hasJustEnded = ended && !this.hadEnded && !this.unconfirmedSave.get();
    this.hadEnded = !!ended;
    if (hasJustEnded && this.savesDrafts) void this.rebuild();
  }

  /**
   * Stores on the device what the user has entered, in the background. Deletes the stored draft if there is nothing to
   * restore. Does nothing while the record is loading, read-only, saved or closed.
   */
  readonly saveDraft = (): void => {
    const { session, scanQueue, stateBeforeRebuild } = this;
    const { document, saved } = session.state;
    if (!this.savesDrafts || saved || !document) return;
    if (this.hasUnsavedChanges) this.firstEditDay ??= today();
    this.draft?.save(() => {
      const log = stateBeforeRebuild?.editLog ?? session.editLogWithUnanswered;
      // Without anything to restore no draft is kept.
      const { form } = this;
      const { picks, ...bulkDraft } = this.bulkEntry.draft;
      const sent = this.unconfirmedSave.get();
      const halfTyped = form?.pendingValues ?? {};
      const hasHalfTyped = Object.keys(halfTyped).length > 0;
      const halfItem = this.pendingLineEdits.draft;
      const unfit = [...(form?.invalidInputs ?? []), ...this.pendingLineEdits.invalidInputs];
      const hasPendingInput =
        unfit.length ||
        sent ||
        bulkDraft.collected ||
        bulkDraft.picked ||
        hasHalfTyped ||
        halfItem ||
        scanQueue.codes.get().length;
      if (
        !hasPendingInput &&
        !(stateBeforeRebuild ? stateBeforeRebuild.hadUnsavedChanges : this.hasUnsavedChanges)
      )
        return undefined;
      const sentCodes = new Set(log.steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
      const waiting = scanQueue.codes.get().filter(scan => !sentCodes.has(scan.entry) && !scan.partly);
      const codes = waiting.map(({ kind, entry, meant, leftOut, unsent }) => {
        const state = leftOut ? 'failed' : 'waiting';
        return { kind, entry, meant, leftOut, unsent: leftOut && unsent, state };
      });
      const pendingInput = { ...(hasHalfTyped && { halfTyped }), halfItem, unfit };
      const isAhead = !!form && !!sent?.form && !isUnchangedSinceSent(form, sent.form);
      const periodAndDay = {
        period: this.fiscalPeriod,
        ...(!this.storedKey && { begun: this.firstEditDay }),
      };
      const otherFields = {
        source: this.sourceId,
        sent,
        isAhead,
        ...bulkDraft,
        ...pendingInput,
        waiting: codes,
        edited: stateBeforeRebuild?.editedItems ?? session.editedItems,
        ...periodAndDay,
      };
      return {
        head: {
          ...(stateBeforeRebuild?.draftHead ?? this.describeForDraft()),
          ...otherFields,
        } as unknown as H,
        list: [...picks, ...toDraftEntries(log)],
      };
    });
  };

  /**
   * Makes sure that there is an open session: if it has ended, rebuilds the record in a new one, which may ask the
   * user. Returns false if that failed or he wants to look at the result first; he knows why.
   */
  private async ensureSession(): Promise<boolean> {
    if (this.isClosed) return false;
    const goesOn = await (this.session.state.ended ? this.rebuild() : this.rebuilding);
    return goesOn !== false && !this.session.state.ended;
  }
  /**
   * Does the same before a change of the user. If a save got no answer and its session has ended, returns false after
   * telling him to save first.
   */
  protected ensureSessionForEdit = async (): Promise<boolean> => {
    if (!this.session.state.ended || !this.unconfirmedSave.get()) return this.ensureSession();
    this.app.showMessage(SAVE_FIRST, 'Warning');
    return false;
  };

  /** The record before it is rebuilt. Drafts contain this until the user has seen what was lost. */
  private stateBeforeRebuild?: {
    draftHead: H;
    editLog: EditLog;
    editedItems: EditedItems;
    hadUnsavedChanges: boolean;
  };

  /**
   * Rebuilds the record in a new session, or waits if that is already under way, and shows the user what was lost.
   * Returns false if he wants to look at the result first, or if it failed, which he knows. `changedByColleague`: it is
   * done to take over a colleague's changes.
   */
  private rebuild(changedByColleague = false): Promise<boolean> {
    if (this.rebuilding) return this.rebuilding;
    const draftHead = this.describeForDraft() as H;
    this.stateBeforeRebuild = {
      draftHead,
      editLog: this.session.editLogWithUnanswered,
      editedItems: this.session.editedItems,
      hadUnsavedChanges: this.hasUnsavedChanges,
    };
    this.rebuilding = this.replayEdits(draftHead, undefined, changedByColleague).then(result => {
      this.rebuilding = undefined;
      this.stateBeforeRebuild = undefined;
      this.refreshHeader();
      this.onSessionChange();
      return result === 'go on';
    });
    return this.rebuilding;
  }

  /**
   * Repeats the user's changes in a new session, shows him what was lost and asks about conflicts. `log`: a draft's
   * changes; if not given, the present ones. Returns "look" if he wants to look at the record first or leaves a
   * question, undefined if the record can't be opened or he gives up on a bad connection.
   */
  private async replayEdits(
    before: H,
    log?: EditLog,
    changedByColleague = false,
  ): Promise<'go on' | 'look' | undefined> {
    const { session, app } = this;
    // A draft's lines have other ids.
    const linesBefore = log ? new Map<LineId, Row>() : session.linesById();
    const { document } = session;
    const { linesField } = session.protocol;
    for (let tries = 1; ; tries++) {
      const result = await session.rebuildInNewSession(log, log && (before.edited ?? { lines: [] }));
      if (result === 'refused') {
        // Without a login the user sees the login screen, where the message makes no sense.
        if (data.session_id) await app.askUser('Uyarı!', this.cannotOpenText, ['Tamam'], 'Warning');
        return undefined;
      }
      if (result) {
        if (!log) result.changedQuantities = describeQuantityChanges(document?.[linesField], session.lines);
        this.conflictQuestions.add(result.conflicts, line =>
          line === undefined ? document : linesBefore.get(line),
        );
        const goesOn = await this.confirmRebuilt(result, before, changedByColleague);
        return goesOn && (await this.resolveConflicts()) ? 'go on' : 'look';
      }
      const question = 'Kaydedilmemiş verilerin bir kısmı getirilemedi. Yeniden denensin mi?';
      if (tries % TRIES_PER_QUESTION === 0 && !(await confirm(app, 'Uyarı!', question))) return undefined;
    }
  }

  /**
   * Asks the user about each value that he and a colleague have both changed, and sends what he chooses. Returns true
   * without asking if there is none; false if he leaves a question or there is no answer: then he is asked again the
   * next time.
   */
  protected async resolveConflicts(): Promise<boolean> {
    if (!(await this.conflictQuestions.askAndSend(this.form))) return false;
    this.refreshHeader();
    // The user has just decided about these values, so they needn't be confirmed again.
    const { confirmed } = this.saveConfirmation;
    const { document, protocol } = this.session;
    if (confirmed)
      confirmed.document = { ...document, [protocol.linesField]: confirmed.document[protocol.linesField] };
    return true;
  }

  // ---- save ---------------------------------------------------------------------------------------

  /**
   * Checks the record, asks the user to confirm it, and saves it. Closes the screen once it is stored; else it stays
   * open and shows why. Does nothing if the record is read-only, closed or already being saved.
   */
  async save(): Promise<void> {
    const { form, app } = this;
    if (!form || this.isReadOnly || this.isClosed || this.saving.get()) return;
    await runSave(app, this, async () => {
      const invalid = findInvalidField(form);
      if (invalid) return showSaveBlocker(app, this, invalid);
      if (hasDayChanged()) await checkForNewDay();
      await this.onNewDay();
      if (await confirmMissingCodes(this)) await this.sendAndFinish(form);
    });
    this.saveConfirmation.confirmed = undefined;
    if (!this.isClosed) this.scanQueue.resume();
  }

  /**
   * Waits until all changes and codes that the user has entered so far have been sent and answered, so that the total
   * is right. Codes that failed stay in `scanQueue`.
   */
  async waitForEntries(): Promise<void> {
    await this.changeQueue.waitForOlder(nextTimestamp());
    await this.session.waitForCalls();
    await this.scanQueue.waitUntilSent();
    await this.doubledCalls.corrections;
  }

  /** Returns what the user reads in the question before a save. */
  abstract confirmationLines(): Promise<readonly ConfirmationLine[]>;

  /**
   * Asks the user whether to save. Returns true without asking if the record is still as he has confirmed it. If the
   * record's opener wants no question, only asks if something changes during the save.
   */
  readonly confirmSave = async (): Promise<boolean> => {
    const { saveConfirmation, props } = this;
    const { version, document = {} } = this.session;
    if (saveConfirmation.confirmed?.version === version) return true;
    const { shouldPopUp, title, subject }: SaveQuestion = {
      ...SAVE_QUESTION,
      ...props.alertParams?.alertApproveParams,
    };
    // Without a question, what the screen shows counts as confirmed.
    if (shouldPopUp === false)
      saveConfirmation.confirmed ??= { ...(await saveConfirmation.readContent()), version, document };
    return saveConfirmation.confirm([title, subject]);
  };

  /**
   * Runs the form's checks before a save, some of which ask the user or the server. Returns false after showing him the
   * first problem.
   */
  readonly checkFields = async (): Promise<boolean> => {
    const form = this.form!;
    const blocker = await findSaveBlocker(form, form.def, servicesForForm(this.app, form));
    if (blocker) showSaveBlocker(this.app, this, blocker);
    return !blocker;
  };

  /**
   * Lets the user confirm the record, and sends it. If it is stored, does what follows a save and closes the screen.
   * Else the record stays open and shows why, unless the user has stopped himself.
   */
  protected async sendAndFinish(form: FormModel): Promise<void> {
    const result = await this.sendRecordOnce(form);
    if (result.state === 'stopped') return;
    if (result.state === 'stored') {
      const goesOn = result.isEarlierTry && (await this.saveLaterChanges(form, result.reply.result));
      return goesOn ? undefined : this.finishSave(form, result.reply, result.recoveredRecord);
    }
    this.problem.set(failureText(result));
    // It may be stored, or was refused because of a colleague's change: lists have to be reloaded.
    if (result.state !== 'unsent') savedChanges.reloadLists();
    if (result.state !== 'refused') return;
    // The message disappears when its field is filled: only if it is about one thing.
    if (result.reasons.length === 1) clearMessageWhenFilled(form, this.problem);
    await this.onSaveRefused(result.reply, result.reasons);
  }

  /**
   * Checks the record, lets the user confirm it, and sends it so that it is stored once at most, also after a lost
   * answer or a new login. The caller shows the result.
   */
  private sendRecordOnce(form: FormModel): Promise<SendResult> {
    let prepared: Row | undefined;
    const prepare = async () => {
      prepared = await this.prepareSave(form);
      return prepared && { ...this.describeSent(prepared), form: this.formSnapshot(form) };
    };
    return sendOnce<SentRecord>({
      earlierTry: this.unconfirmedSave.get(),
      prepare: async () => ((await this.ensureSession()) ? prepare() : undefined),
      notePending: async sent => {
        this.unconfirmedSave.set(sent);
        this.saveDraft();
        await this.draft?.waitUntilWritten();
      },
      send: () => this.sendSave(prepared!),
      prepareAfterNewLogin: async () => {
        const { saveConfirmation } = this;
        const { confirmed } = saveConfirmation;
        if (!(await this.ensureSession()) || !(await this.confirmSave())) return undefined;
        // A payment or signature counts only for the record that was confirmed then.
        return saveConfirmation.confirmed === confirmed
          ? { ...this.describeSent(prepared!), form: this.formSnapshot(form) }
          : prepare();
      },
      find: this.findSentRecord,
      listMethod: this.listMethod,
      askWhichRecord: like => askWhichRecord(this.app, like, found => this.describeFound(found)),
    });
  }

  /**
   * Returns what the device notes of the record before it is sent, to find it on the server later: what a new record is
   * searched by, or what was changed in a stored one.
   */
  private describeSent(prepared: Row): Omit<SentRecord, 'at'> {
    const { document, documentAtOpen, lines, footers, protocol } = this.session;
    const session = keyText(document?._key);
    const { fiscalPeriod } = this;
    if (!this.storedKey)
      return {
        period: fiscalPeriod,
        session,
        body: { ...this.searchValues(), [protocol.linesField]: lines.map(productAndQuantity) },
      };
    const sentValues = {
      ...this.changedValues(prepared),
      [protocol.linesField]: lines.map(productQuantityAndPrices),
      ...(protocol.footersField && { [protocol.footersField]: footers.map(productQuantityAndPrices) }),
    };
    return {
      period: fiscalPeriod,
      session,
      stamp: this.versionStampOf(documentAtOpen!),
      changed: changesSince(documentAtOpen!, sentValues),
    };
  }

  /** Returns why the stored record can no longer be changed. Undefined if it can. */
  protected lockReason(_now: Row): string | undefined {
    return undefined;
  }

  /**
   * Call it last before a payment or save. Waits for lost answers, takes over a colleague's changes, and asks the user
   * to confirm again if anything has changed since he did. Returns false if he says no, or after telling him why
   * nothing can be sent now.
   */
  readonly confirmLatestState = async (): Promise<boolean> => {
    const { session, scanQueue } = this;
    for (;;) {
      if (!(await session.syncWithServer()) && !session.state.ended) {
        this.problem.set(failureText({ state: 'unsent' }));
        return false;
      }
      await this.doubledCalls.corrections;
      // Codes that were added after all are shown as lines, where the user can delete them.
      for (const { id, entry } of scanQueue.codes.get())
        if (session.wasCarriedOut(entry)) scanQueue.remove(id);
      if (!(await this.ensureSession()) || !(await this.confirmSave())) return false;
      if (!this.storedKey) return this.confirmSourceUnchanged();
      const stored = await session.fetchStoredRecord();
      const current = resultOf(stored);
      const problem = current ? this.lockReason(current) : failureReason(stored, CURRENT_STATE_UNREADABLE);
      if (!current || problem) {
        if (stored.state !== 'unknown') savedChanges.reloadLists();
        this.problem.set(translate._(problem!));
        return false;
      }
      if (this.versionStampOf(current) === this.versionStampOf(session.documentAtOpen!))
        return (await this.resolveConflicts()) && this.confirmSourceUnchanged();
      // A colleague can change it again while the user reads the question, so check again.
      if (!(await this.rebuild(true))) return false;
    }
  };
  /** Returns false if somebody has used the source of this record meanwhile and the user doesn't want to go on. */
  protected async confirmSourceUnchanged(): Promise<boolean> {
    return true;
  }

  /**
   * Searches the server for a save that got no answer. Returns the stored record in `matches`, or in `candidates` if
   * only the user can tell; neither if it isn't stored. Undefined if that can't be found out now. Shows nothing.
   */
  private findSentRecord = async (sent: SentRecord): Promise<SearchResult | undefined> => {
    const { session } = this;
    // A save ends the session. If the session is still open, nothing was stored.
    if (sent.session === keyText(session.document?._key) && !session.state.ended) {
      if (await session.rereadRecord()) return { matches: [] };
      if (!session.state.ended) return undefined;
    }
    const { stamp, changed, body = {}, period } = sent;
    const read = async ({ _key }: Row) => resultOf(await session.fetchStoredRecord(_key, period));
    const table = { listMethod: this.listMethod, read };
    if (!changed)
      return findSentRecord(servicesForPeriod(this.app, period).callServer, table, { ...sent, body });
    const current = resultOf(await session.fetchStoredRecord());
    if (!current || this.versionStampOf(current) === stamp) return current && { matches: [] };
    // A change that a colleague has overwritten counts as missing: it is sent again, and the user decides whose value
    // counts. The session's key is replaced by the record's own.
    return findChangesIn({ ...current, _key: this.storedKey }, changed);
  };

  /** Opens the list of such records, newest first, so that the user can look whether his is stored. */
  openList(): void {
    const [screenName, amount] = this.listScreen!;
    void this.app.openScreen(screenName, { screenName, newest: ['_cdate', amount] });
  }

  /**
   * Does what follows a successful save, such as printing, deletes the draft and closes the screen. `recoveredRecord`:
   * the record as it was found on the server, if the save got no answer; then tells the user so first.
   */
  private async finishSave(form: FormModel, reply: WsReply<any>, recoveredRecord?: Row): Promise<void> {
    const key = reply.key ?? keyOf(reply.result) ?? this.storedKey;
    savedChanges.reloadLists();
    if (hasKey(key) && this.props.parameters?.isCallbackActive)
      navigation.closeWithAnswer(this.props.componentId, { key }, { staysOpen: true });
    // No draft from here on: it would be offered again, and stored a second time.
    this.savesDrafts = false;
    this.isClosed = true;
    try {
      // The draft is deleted after the message. If the app is closed before, the next visit finds the record and does
      // what follows a save.
      if (recoveredRecord) await this.showRecoveredRecord(recoveredRecord, this.unconfirmedSave.get()!);
      // Codes scanned during the save: the user hasn't decided to leave these out.
      const missingCodes = this.scanQueue.codes.get().filter(scan => !scan.leftOut);
      if (missingCodes.length) await showMissingCodes(this, missingCodes);
      await this.draft?.delete();
      await this.afterSave(form, reply, key);
    } catch (error) {
      console.error(error);
      this.app.showMessage(`${translate._(AFTER_SAVE_FAILED)} ${(error as Error).message}`, 'Error');
    }
    this.closeScreen();
  }

  // ---- leave --------------------------------------------------------------------------------------

  /** Number of steps that the user has made. */
  private get userSteps(): number {
    return this.session.editLogWithUnanswered.steps.filter(step => !step.quiet).length;
  }

  /** Called when a new day has begun while the record was open. */
  onNewDay = async (): Promise<void> => {};

  /** Whether the user has changed nothing in the record before today. */
  protected get isBegunToday(): boolean {
    return !this.hasUnsavedChanges || this.firstEditDay === today();
  }

  /**
   * Whether leaving now would lose something: the user has changed a value or line, or scanned codes aren't in the
   * record yet. Always true for a restored draft.
   */
  get hasUnsavedChanges(): boolean {
    return (
      this.userSteps > this.initialSteps ||
      !!this.form?.hasUnsavedChanges ||
      this.scanQueue.codes.get().length > 0
    );
  }

  /**
   * Closes the record without saving and deletes its draft. If there are changes, asks first, and stays open after a
   * no. After a save without an answer doesn't ask: tells the user that it may be saved, and keeps the draft, so that
   * the next visit finds out. Does nothing during a save.
   */
  async leave(): Promise<void> {
    if (this.saving.get()) return;
    if (this.unconfirmedSave.get() && this.draft) {
      showMayBeSaved(this.app);
      this.draft.release();
      return this.leaveWithoutAsking();
    }
    const question = { ...LEAVE_QUESTION, ...this.props.alertParams?.alertCancelParams };
    const neverAsks = this.isReadOnly || !this.form || question.shouldPopUp === false;
    const warning = await this.findLeaveWarning();
    const text = warning ?? (!neverAsks && this.hasUnsavedChanges && question.subject);
    if (text && !(await confirm(this.app, question.title, text, warning ? 'Warning' : 'Info'))) return;
    // Without a question he hasn't given up his changes, so the draft stays.
    const isGivenUp = !neverAsks || !this.hasUnsavedChanges;
    this.leaveWithoutAsking();
    if (!isGivenUp) return this.draft?.release();
    await this.onDiscarded();
    await this.draft?.delete();
  }

  /**
   * Closes the screen and ends the editing session without saving. Drops codes that haven't been sent; doesn't touch
   * the draft.
   */
  private leaveWithoutAsking(): void {
    for (const { id } of this.scanQueue.codes.get()) this.scanQueue.remove(id);
    // A session that the server no longer knows, as after a save without an answer, needn't be ended.
    void this.session.endWithoutSaving().then(outcome => outcome && showRefusal(this.app, outcome));
    this.closeScreen();
  }

  /** Whether the draft stays when the screen is closed: the record may be stored, or was still being restored. */
  protected get keepsDraftOnLeave(): boolean {
    return !!this.unconfirmedSave.get() || !this.form;
  }

  /**
   * Call it when the screen's component is removed. If the screen was closed otherwise than by `save` or `leave`, ends
   * the session without saving, and deletes the draft unless the record may be stored or the login was lost. If the
   * screen is only drawn anew, the session stays.
   */
  onScreenRemoved(): void {
    if (this.isClosed) return;
    const { componentId } = this.props;
    const isKept = this.keepsDraftOnLeave;
    if (this.draft) settleDraftOnClose(this.draft, componentId, isKept);
    if (!data.session_id || navigation.isOpen(componentId)) return;
    this.isClosed = true;
    this.savesDrafts = false;
    void this.session.endWithoutSaving();
    if (!isKept && !this.isReadOnly) void this.onDiscarded();
  }

  /** Closes the screen. From then on no draft is stored. */
  private closeScreen(): void {
    this.isClosed = true;
    this.savesDrafts = false;
    navigation.pop(this.props.componentId);
  }
}

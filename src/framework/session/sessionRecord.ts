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
import { describeChangesSince } from './describeChanges';
import { DoubledCallGuard } from './doubledCalls';
import { confirm, type EditContext, type OpenRecord, showRefusal } from './editContext';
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

/** Opened by its session: undefined. Else why not, or that its screen closes again. */
export type OpenFailure = readonly string[] | 'left' | undefined;

interface SaveQuestion {
  title: string;
  subject: string;
  shouldPopUp?: boolean;
}

/** A record as its user has read it. */
interface ConfirmedRecord extends Confirmable {
  document: Row;
  version: string;
}

export interface RecordProps {
  componentId: string;
  donem_kodu?: number;
  parameters?: Row;
  /**
   * Called with the key of a record that an earlier visit has stored without getting the answer: its opener may have
   * something left to do for it. The present record stays open.
   */
  onRecoveredRecord?: (key: unknown) => void;
  alertParams?: { alertApproveParams?: Partial<SaveQuestion>; alertCancelParams?: Partial<SaveQuestion> };
}

/** A record as it went out. */
export interface SentRecord extends PendingRequest {
  /** The books that it went to. */
  period: number;
  /** The session that it stood in. */
  session: string;
  /** Of a new record: by what it is recognised. */
  body?: Row;
  /** Of a stored one: what it looked like before, and what was changed. */
  stamp?: string;
  changed?: RecordChanges;
  /** The form's own values, for kinds of records that keep more in the form than in the session. */
  form?: Omit<SentForm, 'at'>;
}

/** What the device keeps beside the session's journal. */
export interface RecordDraft extends DraftInfo, BulkEntryDraft {
  /** What it was begun from, where that is another record. */
  source?: string;
  /** Values of fields that the user was still typing in: the server hears of them only when the field is left. */
  halfTyped?: Values;
  /** The same of the line, or the item below the lines, that was open in its editor. */
  halfItem?: LineDraft;
  /** What fields couldn't take, in words: it is typed anew. */
  unfit?: readonly string[];
  /** Codes that were still on their way. */
  waiting: Omit<QueuedCode<any>, 'id'>[];
  sent?: SentRecord;
}

const LEAVE_QUESTION: SaveQuestion = { title: 'Değişiklik Kaydedilmedi', subject: 'sis00250' };
const SAVE_FIRST = 'Son kaydınıza yanıt gelmemişti. Devam etmeden "Kaydet"e basın: önce sunucuda aranır.';
const TRIES_PER_QUESTION = 3;

/**
 * A record that the server holds while it is edited, on its whole way: opened, offered again after the app was closed,
 * built up again when the server has dropped it, kept on the device, saved and left. What kinds of records have of
 * their own is abstract here.
 */
export abstract class SessionRecord<
  P extends RecordProps,
  H extends RecordDraft,
  Kind extends string = string,
> implements OpenRecord
{
  readonly stage = new Observable<FormStage>({ at: 'loading' });
  readonly saving = new Observable(false);
  readonly problem = new Observable('');
  /** What was sent to be saved, as long as we don't know whether it is stored. Until then its copy stays. */
  readonly unconfirmedSave = new Observable<SentRecord | undefined>(undefined);
  readonly page = new Observable<string | undefined>(undefined);
  /** The line that a scan or a choice touched last. */
  readonly highlightedLine = new Observable<LineId | undefined>(undefined);
  /** The outside, in the record's own period. */
  readonly app: AppServices;
  readonly session: EditingSession;
  abstract readonly context: EditContext;
  /** Codes on their way into the record. */
  readonly scanQueue: ScanQueue<Kind> = new ScanQueue<Kind>(async (kind, rows, at) => {
    const [{ corrects, miktar }] = rows as [ScanEntry];
    if (corrects) return this.correctQuantity(corrects, miktar!);
    await this.changeQueue.waitForOlder(at);
    return this.enterCodes(kind, rows);
  });
  readonly changeQueue = new ChangeQueue(this.scanQueue);
  /** Goods that are read while another page still stands before the lines. */
  readonly addBarcode = (code: string): void => {
    const entry = createScanEntry(BARCODE_MODE, code, '1');
    if (entry) this.scanQueue.add(BARCODE_MODE.codeKind as Kind, entry);
  };
  pages: Page[] = [];
  protected draft?: Draft<H>;
  isClosed = false;
  /** The record is open for changes, and the device keeps a copy of them. */
  private savesDrafts = false;
  /** Until it is built up again. */
  rebuilding?: Promise<boolean>;
  private hadEnded = false;
  /**
   * How many steps the record began with: only later ones are the user's work. -1 if it was brought back from the
   * device, where all of it is.
   */
  private initialSteps = -1;
  /** The day on which something was first entered in a new one. */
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

  /** So much was meant of a code that was read before. */
  protected correctQuantity(logEntry: ScanLogEntry, quantity: string): Promise<true | ScanFailure> {
    return correctScannedQuantity(this, logEntry, quantity);
  }

  /** Name under which the device keeps copies of such a record. */
  protected abstract readonly draftKind: string;
  abstract readonly isReadOnly: boolean;
  /** Key of the stored record that is changed; none for a new one. */
  protected abstract readonly storedKey: Key | undefined;
  /** Differs as soon as a stored record was changed, whoever did it. */
  protected abstract versionStampOf(document: Row): string;
  /** Reads what belongs to it and opens its session. */
  protected abstract openRecord(): Promise<OpenFailure>;
  /**
   * Sets what a new record starts with, beside the server's own defaults. False: the record that it was to be made
   * from isn't there.
   */
  protected abstract setInitialValues(): Promise<boolean>;
  /** Makes the form, and puts back what an earlier visit has left of it. */
  protected abstract createForm(draft?: H): Promise<void> | void;
  protected abstract describeForDraft(): Omit<H, Exclude<keyof RecordDraft, 'about'>>;
  /**
   * Says what could not be built up again, or what others have changed; false: the user wants to look at it before going on.
   */
  protected abstract confirmRebuilt(
    result: ReplayResult,
    before: H,
    changedByColleague: boolean,
  ): Promise<boolean>;
  protected abstract readonly cannotOpenText: string;
  abstract readonly missingCodesText: string;
  /** What the user has to know before he adds codes late. */
  get lateCodesText(): string {
    return '';
  }
  /** Codes of any kind; false or the reason when they should stay where they were entered. */
  abstract enterCodes(
    codeType: Kind,
    codes: Row[],
    line?: LineId,
  ): Promise<boolean | string | Pick<QueuedCode, 'reason'>>;

  /** What was picked in a list, and how that was opened. */
  abstract addSelectedRows(rows: Row[], listProps?: Row): Promise<void>;

  /**
   * Checks the record, also by `isUpToDate`, and answers what is sent with the save. Undefined: something is in the way, and the user
   * has been told.
   */
  protected abstract prepareSave(form: FormModel): Promise<Row | undefined>;
  protected abstract sendSave(prepared: Row): Promise<CallOutcome<any>>;
  /** Name of the method that lists such records. `trace`: the values by which a new one is recognised there. */
  protected abstract readonly listMethod: string;
  protected abstract searchValues(): Row;
  /** Of a stored one that is changed: the values that go out. */
  protected abstract changedValues(prepared: Row): Row;
  protected formSnapshot(_form: FormModel): SentRecord['form'] {
    return undefined;
  }
  /**
   * When an earlier try turns out to be stored: true if the user has changed something since, and that is now being
   * stored as a change of the record.
   */
  protected async saveLaterChanges(_form: FormModel, _record: Row): Promise<boolean> {
    return false;
  }
  /** The list that shows it, and the amount that tells it from others there. */
  abstract readonly listScreen: [screen: string, amount: string] | undefined;
  protected abstract describeFound(found: Row): string;
  /** Said when the answer to a save was lost, but the record is found on the server. */
  protected abstract readonly recoveredText: string;
  /** It is stored, and its screen is about to close. */
  protected abstract afterSave(form: FormModel, reply: WsReply<any>, key: unknown): Promise<void>;

  /**
   * The other record that this one is made from, if any: a copy is only offered again to one that is made from the
   * same.
   */
  protected get sourceId(): string | undefined {
    return undefined;
  }
  /** Whether a copy was begun in this place. */
  protected isDraftForThisScreen({ source }: H): boolean {
    return source === this.sourceId;
  }
  /** The user doesn't want what an earlier visit has left. */
  protected async onDraftDeclined(_draft: H): Promise<void> {}
  /** The user has given it up. */
  protected async onDiscarded(): Promise<void> {}
  protected async onSaveRefused(_reply: Row, reasons: readonly string[]): Promise<void> {
    if (reasons.length) this.app.showMessage([...reasons], 'Error');
  }
  refreshHeader(): void {}
  /** What somebody has to know who leaves now. */
  findLeaveWarning = async (): Promise<string | undefined> => undefined;

  /** The books that it belongs to. */
  protected get fiscalPeriod(): number {
    return this.props.donem_kodu ?? Number(data.donem_kodu);
  }

  /** The page of its lines. */
  get linesPage(): Page | undefined {
    return this.pages.find(({ tagname }) => tagname === this.session.protocol.linesField);
  }

  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }

  // ---- opening ------------------------------------------------------------------------------------

  /** @param draftOfLaterChanges what is to be added to the record at once */
  load(draftOfLaterChanges?: (record: Row) => H): Promise<void> {
    return showWhenLoaded(this.stage, this.loadRecord(draftOfLaterChanges), () => this.draft?.release());
  }

  protected async openSession(fields: Row): Promise<CallOutcome<any>> {
    const opened = await this.session.open(fields);
    // Somebody may have deleted it: the list below reads its rows again.
    if (opened.state === 'refused') savedChanges.reloadLists();
    return opened;
  }

  private async loadRecord(draftOfLaterChanges?: (record: Row) => H): Promise<void> {
    this.stage.set({ at: 'loading' });
    // When the record is opened anew, the old session ends. Don't build that one up again.
    this.savesDrafts = false;
    const failure = await this.openRecord();
    // The user has left meanwhile: don't ask him about copies of it.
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
      // What can't be built up again now stays on the device, and is offered the next time.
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
   * What the device has kept, without changes whose questions were still open, such as whether a new day brings its rates:
   * these are made anew, and ask again.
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

  /** Does what comes after a save, for a record that an earlier visit has stored without getting the answer. */
  protected async afterRecoveredSave(_found: Row): Promise<void> {}

  protected async showRecoveredRecord(found: Row, _sent: SentRecord): Promise<void> {
    const text = `${translate._(this.recoveredText)} ${this.describeFound(found)}`;
    await this.app.askUser('Kaydet', text, ['Tamam'], 'Success');
  }

  // ---- while it is open ---------------------------------------------------------------------------

  private stepsBefore = 0;
  private onSessionChange(): void {
    const { ended } = this.session.state;
    this.saveDraft();
    const { userSteps, form } = this;
    // What is done to its lines changes the record as much as what is typed into its fields.
    if (userSteps !== this.stepsBefore) form?.editCount.set(form.editCount.get() + 1);
    this.stepsBefore = userSteps;
    const hasJustEnded = ended && !this.hadEnded && !this.unconfirmedSave.get();
    this.hadEnded = !!ended;
    if (hasJustEnded && this.savesDrafts) void this.rebuild();
  }

  /** Keeps the newest state on the device. */
  readonly saveDraft = (): void => {
    const { session, scanQueue, stateBeforeRebuild } = this;
    const { document, saved } = session.state;
    if (!this.savesDrafts || saved || !document) return;
    if (this.hasUnsavedChanges) this.firstEditDay ??= today();
    this.draft?.save(() => {
      const log = stateBeforeRebuild?.journal ?? session.editLogWithUnanswered;
      // If the user has taken back all that he did, no copy is kept.
      const { form } = this;
      const { picks, ...gathered } = this.bulkEntry.draft;
      const sent = this.unconfirmedSave.get();
      const halfTyped = form?.pendingValues ?? {};
      const isHalf = Object.keys(halfTyped).length > 0;
      const halfItem = this.pendingLineEdits.draft;
      const unfit = [...(form?.invalidInputs ?? []), ...this.pendingLineEdits.invalidInputs];
      const hasPendingInput =
        unfit.length ||
        sent ||
        gathered.collected ||
        gathered.picked ||
        isHalf ||
        halfItem ||
        scanQueue.codes.get().length;
      if (!hasPendingInput && !(stateBeforeRebuild ? stateBeforeRebuild.isTouched : this.hasUnsavedChanges))
        return undefined;
      const sentCodes = new Set(log.steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
      const waiting = scanQueue.codes.get().filter(scan => !sentCodes.has(scan.entry) && !scan.partly);
      const codes = waiting.map(({ kind, entry, meant, leftOut, unsent }) => {
        const state = leftOut ? 'failed' : 'waiting';
        return { kind, entry, meant, leftOut, unsent: leftOut && unsent, state };
      });
      const half = { ...(isHalf && { halfTyped }), halfItem, unfit };
      const isAhead = !!form && !!sent?.form && !isUnchangedSinceSent(form, sent.form);
      const place = { period: this.fiscalPeriod, ...(!this.storedKey && { begun: this.firstEditDay }) };
      const more = { source: this.sourceId, sent, isAhead, ...gathered, ...half, waiting: codes, ...place };
      return {
        head: { ...(stateBeforeRebuild?.about ?? this.describeForDraft()), ...more } as unknown as H,
        list: [...picks, ...toDraftEntries(log)],
      };
    });
  };

  /**
   * Whether there is a session to go on in. If the old one has ended, the record is built up in a new one first, and its user says whose
   * values count. False: he doesn't go on.
   */
  private async ensureSession(): Promise<boolean> {
    if (this.isClosed) return false;
    const goesOn = await (this.session.state.ended ? this.rebuild() : this.rebuilding);
    return goesOn !== false && !this.session.state.ended;
  }
  /** The same before a change is sent. While a save has no answer, we must know first whether it is stored. */
  protected ensureSessionForEdit = async (): Promise<boolean> => {
    if (!this.session.state.ended || !this.unconfirmedSave.get()) return this.ensureSession();
    this.app.showMessage(SAVE_FIRST, 'Warning');
    return false;
  };

  /**
   * While the record is being built up again: how it was before. The device keeps this until the user has read what
   * couldn't be brought back.
   */
  private stateBeforeRebuild?: { about: H; journal: EditLog; isTouched: boolean };

  /** The server has dropped the session: the record is built up again in a new one. */
  private rebuild(changedByColleague = false): Promise<boolean> {
    if (this.rebuilding) return this.rebuilding;
    const about = this.describeForDraft() as H;
    this.stateBeforeRebuild = {
      about,
      journal: this.session.editLogWithUnanswered,
      isTouched: this.hasUnsavedChanges,
    };
    this.rebuilding = this.replayEdits(about, undefined, changedByColleague).then(how => {
      this.rebuilding = undefined;
      this.stateBeforeRebuild = undefined;
      this.refreshHeader();
      this.onSessionChange();
      return how === 'go on';
    });
    return this.rebuilding;
  }

  /** Undefined: the record isn't there. "look": the user wants to see what has changed before going on. */
  private async replayEdits(
    before: H,
    log?: EditLog,
    changedByColleague = false,
  ): Promise<'go on' | 'look' | undefined> {
    const { session, app } = this;
    // What the device has kept knows its lines by other ids.
    const linesBefore = log ? new Map<LineId, Row>() : session.linesById();
    const { document } = session;
    for (let tries = 1; ; tries++) {
      const result = await session.rebuildInNewSession(log);
      if (result === 'refused') {
        // Without a login the user is at the login screen by now, where the message makes no sense.
        if (data.session_id) await app.askUser('Uyarı!', this.cannotOpenText, ['Tamam'], 'Warning');
        return undefined;
      }
      if (result) {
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

  /** False: the user doesn't say now whose change counts. */
  protected async resolveConflicts(): Promise<boolean> {
    if (!(await this.conflictQuestions.askUser(this.form))) return false;
    this.refreshHeader();
    // Whoever has said whose values count knows them: they are no news.
    const { confirmed } = this.saveConfirmation;
    const { document, protocol } = this.session;
    if (confirmed)
      confirmed.document = { ...document, [protocol.linesField]: confirmed.document[protocol.linesField] };
    return true;
  }

  // ---- save ---------------------------------------------------------------------------------------

  async save(): Promise<void> {
    const { form, app } = this;
    if (!form || this.isReadOnly || this.isClosed || this.saving.get()) return;
    await runSave(app, this, async () => {
      const refused = findInvalidField(form);
      if (refused) return showSaveBlocker(app, this, refused);
      if (hasDayChanged()) await checkForNewDay();
      await this.onNewDay();
      if (await confirmMissingCodes(this)) await this.sendAndFinish(form);
    });
    this.saveConfirmation.confirmed = undefined;
    if (!this.isClosed) this.scanQueue.resume();
  }

  /** Until all that was entered is in: codes, and what was chosen in a list, count for whoever looks at the total. */
  async waitForEntries(): Promise<void> {
    await this.changeQueue.waitForOlder(nextTimestamp());
    await this.session.waitForCalls();
    await this.scanQueue.waitUntilSent();
    await this.doubledCalls.corrections;
  }

  /** What the user reads before it goes out. */
  abstract confirmationLines(): Promise<readonly ConfirmationLine[]>;

  /** Asks whether to store it as it is now, unless its user has read that already. */
  readonly confirmSave = async (): Promise<boolean> => {
    const { saveConfirmation, props } = this;
    const { version, document = {} } = this.session;
    if (saveConfirmation.confirmed?.version === version) return true;
    const { shouldPopUp, title, subject }: SaveQuestion = {
      ...SAVE_QUESTION,
      ...props.alertParams?.alertApproveParams,
    };
    // Who isn't asked has read what stands on the screen.
    if (shouldPopUp === false)
      saveConfirmation.confirmed ??= { ...(await saveConfirmation.readContent()), version, document };
    return saveConfirmation.confirm([title, subject]);
  };

  readonly checkFields = async (): Promise<boolean> => {
    const form = this.form!;
    const stop = await findSaveBlocker(form, form.def, servicesForForm(this.app, form));
    if (stop) showSaveBlocker(this.app, this, stop);
    return !stop;
  };

  protected async sendAndFinish(form: FormModel): Promise<void> {
    const result = await this.sendRecordOnce(form);
    if (result.state === 'stopped') return;
    if (result.state === 'stored') {
      const goesOn = result.isEarlierTry && (await this.saveLaterChanges(form, result.reply.result));
      return goesOn ? undefined : this.finishSave(form, result.reply, result.recoveredRecord);
    }
    this.problem.set(failureText(result));
    // It may be stored, or was refused for what a colleague has done: lists read their rows again.
    if (result.state !== 'unsent') savedChanges.reloadLists();
    if (result.state !== 'refused') return;
    // Of several reasons the others would go with the first one that is mended.
    if (result.reasons.length === 1) clearMessageWhenFilled(form, this.problem);
    await this.onSaveRefused(result.reply, result.reasons);
  }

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
        // What was paid, or signed, holds for the record that he has read.
        return saveConfirmation.confirmed === confirmed
          ? { ...this.describeSent(prepared!), form: this.formSnapshot(form) }
          : prepare();
      },
      find: this.findSentRecord,
      listMethod: this.listMethod,
      askWhichRecord: like => askWhichRecord(this.app, like, found => this.describeFound(found)),
    });
  }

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
    const now = {
      ...this.changedValues(prepared),
      [protocol.linesField]: lines.map(productQuantityAndPrices),
      ...(protocol.footersField && { [protocol.footersField]: footers.map(productQuantityAndPrices) }),
    };
    return {
      period: fiscalPeriod,
      session,
      stamp: this.versionStampOf(documentAtOpen!),
      changed: changesSince(documentAtOpen!, now),
    };
  }

  /** Why a stored record can't be changed any more, as it is now. */
  protected lockReason(_now: Row): string | undefined {
    return undefined;
  }

  /**
   * The last check before a record is paid or saved. What had come in unheard is looked for, what a colleague has changed in a
   * stored one is taken over, and the user reads what he hasn't read yet. False: nothing can be sent now.
   */
  readonly confirmLatestState = async (): Promise<boolean> => {
    const { session, scanQueue } = this;
    for (;;) {
      if (!(await session.syncWithServer()) && !session.state.ended) {
        this.problem.set(failureText({ state: 'unsent' }));
        return false;
      }
      await this.doubledCalls.corrections;
      // Codes that turn out to be in stand in its lines: there he takes them out if he still wants to do without.
      for (const { id, entry } of scanQueue.codes.get())
        if (session.wasCarriedOut(entry)) scanQueue.remove(id);
      if (!(await this.ensureSession()) || !(await this.confirmSave())) return false;
      if (!this.storedKey) return this.confirmSourceUnchanged();
      const stored = await session.fetchStoredRecord();
      const now = resultOf(stored);
      const problem = now ? this.lockReason(now) : failureReason(stored, CURRENT_STATE_UNREADABLE);
      if (!now || problem) {
        // A colleague may have deleted, cancelled or booked it.
        if (stored.state !== 'unknown') savedChanges.reloadLists();
        this.problem.set(translate._(problem!));
        return false;
      }
      if (this.versionStampOf(now) === this.versionStampOf(session.documentAtOpen!))
        return (await this.resolveConflicts()) && this.confirmSourceUnchanged();
      // A colleague can change it again while the user reads that, so we look once more.
      if (!(await this.rebuild(true))) return false;
    }
  };
  /** The record, or what a new one was made from, may have been carried on by somebody else: the user decides then. */
  protected async confirmSourceUnchanged(): Promise<boolean> {
    return true;
  }

  /** Looks for a save that nobody has answered. Nothing in `own`: it isn't stored. Undefined: nobody can tell now. */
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
    const now = resultOf(await session.fetchStoredRecord());
    if (!now || this.versionStampOf(now) === stamp) return now && { matches: [] };
    // One that a colleague has overwritten counts as missing: it is made anew, and its user says whose value counts. A session gives the
    // record a key of its own.
    return findChangesIn({ ...now, _key: this.storedKey }, changed);
  };

  /** Opens the list of such records, the newest first, with the amount that tells them apart. */
  openList(): void {
    const [screenName, amount] = this.listScreen!;
    void this.app.openScreen(screenName, { screenName, newest: ['_cdate', amount] });
  }

  private async finishSave(form: FormModel, reply: WsReply<any>, recoveredRecord?: Row): Promise<void> {
    const key = reply.key ?? keyOf(reply.result) ?? this.storedKey;
    savedChanges.reloadLists();
    if (hasKey(key) && this.props.parameters?.isCallbackActive)
      navigation.closeWithAnswer(this.props.componentId, { key }, { staysOpen: true });
    // The record is stored: from here on no copy is written, as it would be offered again and stored a second time.
    this.savesDrafts = false;
    this.isClosed = true;
    try {
      // The copy is removed after the message: if the app is closed before, the next visit finds the record and does
      // what comes after a save.
      if (recoveredRecord) await this.showRecoveredRecord(recoveredRecord, this.unconfirmedSave.get()!);
      // Read while it was on its way: nobody has decided to leave these out.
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

  private get userSteps(): number {
    return this.session.editLogWithUnanswered.steps.filter(step => !step.quiet).length;
  }

  /** A new day has begun. */
  onNewDay = async (): Promise<void> => {};

  /** Nothing was entered in it before this day. */
  protected get isBegunToday(): boolean {
    return !this.hasUnsavedChanges || this.firstEditDay === today();
  }

  /** Leaving now would lose what the user has done. */
  get hasUnsavedChanges(): boolean {
    return (
      this.userSteps > this.initialSteps ||
      !!this.form?.hasUnsavedChanges ||
      this.scanQueue.codes.get().length > 0
    );
  }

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
    // If the user wasn't asked, he hasn't given up his changes: the copy stays.
    const isGivenUp = !neverAsks || !this.hasUnsavedChanges;
    this.leaveWithoutAsking();
    if (!isGivenUp) return this.draft?.release();
    await this.onDiscarded();
    await this.draft?.delete();
  }

  /** What was opened on the server is closed there too, however the record is left. */
  private leaveWithoutAsking(): void {
    for (const { id } of this.scanQueue.codes.get()) this.scanQueue.remove(id);
    // A session that the server no longer knows, as after a save without an answer, needs no closing.
    void this.session.endWithoutSaving().then(outcome => outcome && showRefusal(this.app, outcome));
    this.closeScreen();
  }

  /**
   * Whether the copy on the device stays when the record is left: it may be stored, or was still being brought back.
   */
  protected get keepsDraftOnLeave(): boolean {
    return !!this.unconfirmedSave.get() || !this.form;
  }

  /** Its screen is no longer drawn. */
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

  private closeScreen(): void {
    this.isClosed = true;
    this.savesDrafts = false;
    navigation.pop(this.props.componentId);
  }
}

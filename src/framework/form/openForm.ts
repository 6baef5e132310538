import { data } from '@/core/data';
import { today } from '@/core/days';
import type { StartOfWork } from '@/core/fiscalPeriod';
import { infoPanel } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { checkForNewDay, hasDayChanged } from '@/core/newDay';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { isRegistered } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import {
  type CallOutcome,
  collectTexts,
  failureReason,
  resultOf,
  UNREADABLE_REPLY,
  type WsReply,
} from '@/core/webservice';
import { type AppServices, servicesForPeriod } from '@/framework/appServices';
import { Draft, type DraftState } from '@/framework/drafts/draft';
import {
  offerDrafts,
  settleDraftOnClose,
  showMayBeSaved,
  showStorageState,
} from '@/framework/drafts/offerDrafts';
import {
  type ConfirmationLine,
  collectConfirmationLines,
  confirmationTexts,
} from '@/framework/question/confirmationRules';
import { SAVE_QUESTION, SaveConfirmation } from '@/framework/question/saveConfirmation';
import {
  failureText,
  type SearchResult,
  type SendResult,
  savedMessage,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { fetchNextNumber } from '@/ui/lookup/NuvKeyEdit';
import { CancellableCalls } from './cancellableCalls';
import { formConfirmationLines } from './formConfirmation';
import { createFormDraft, type FormDraft, finishRestoring, restoreFormDraft } from './formDraft';
import { FormModel } from './formModel';
import {
  confirmLeave,
  findInvalidField,
  findSaveBlocker,
  runSave,
  servicesForForm,
  showSaveBlocker,
} from './formSteps';
import { askToOpenDuplicates, askWhichRecord, recordName, resolveConflicts } from './recordQuestions';
import { createRequestBody } from './requestBody';
import {
  createDraftOfLaterChanges,
  createSentForm,
  findSent,
  isStoredTwiceIfResent,
  isUnchangedSinceSent,
  methodStem,
  type SentForm,
} from './sentForm';
import { numberSeriesOf, type Page, valueName } from './template';
import type { FormApi, FormDefinition, FormTarget, Maybe, Values, WriteCall } from './types';

/** What a list, the menu or another form opens a form with. */
export interface FormOpenProps {
  mod?: 'New' | 'Modify' | 'View' | 'Copy' | 'Unknown';
  /** The list row; its `_key` names the record to open. */
  data?: Values;
  parameters?: Values;
  title?: string;
  isDataCopy?: boolean;
  isAuthView?: boolean;
  isAuthListTabChange?: boolean;
  /**
   * Called with the key of a record that turns out to have been stored by an earlier visit, whose answer was lost. The
   * opening screen may have something left to do for it. This form stays open.
   */
  onRecoveredRecord?: (key: unknown) => void;
  [more: string]: any;
}

/** What the opening screen gets after a save. */
export interface SavedRecord {
  key: unknown;
  values: Values;
  /** What was sent. */
  body: Values;
  msg?: string;
}

/** What the form's screen shows: a progress indicator, why the form couldn't be loaded, or the form. */
export type FormStage =
  { at: 'loading' } | { at: 'failed'; reasons: readonly string[] } | { at: 'ready'; form: FormModel };

/**
 * Waits for `load`, which is running already. If it throws while the form is still loading, shows an error in the
 * form's place and calls `releaseDraft`, so that the draft is offered again at the next try; a later error is only
 * logged. Never throws.
 */
export async function showWhenLoaded(
  stage: Observable<FormStage>,
  load: Promise<void>,
  releaseDraft: () => void,
): Promise<void> {
  try {
    await load;
  } catch (error) {
    infoPanel.addToLog(`${UNREADABLE_REPLY} ${error}`);
    if (stage.get().at !== 'loading') return;
    releaseDraft();
    stage.set({ at: 'failed', reasons: [translate._(UNREADABLE_REPLY)] });
  }
}

/** Returns how the record is read and written. For an `api` such as 'scf_marka', its three usual methods. */
const apiMethodsOf = ({ api }: FormDefinition): FormApi =>
  typeof api === 'string' ? { read: `${api}_getir`, add: `${api}_ekle`, change: `${api}_guncelle` } : api;

const NO_SCREEN = 'Ekran açılamadı. Bağlantınızı kontrol edip tekrar deneyin.';
const NO_RECORD = 'Kayıt okunamadı. Boş bir form kaydedilemeyeceği için tekrar deneyin.';
export const CURRENT_STATE_UNREADABLE =
  'Kaydın son durumu okunamadı, hiçbir şey gönderilmedi. Girdikleriniz duruyor; tekrar kaydedin.';
const CHANGE_DROPPED = 'Değişikliğiniz kaydedilmedi, sunucudaki kaldı.';
export const AFTER_SAVE_FAILED = 'Kaydedildi, ancak sonrası tamamlanamadı:';
const FOUND_STORED = 'Yanıt gelmemişti, ama kayıt yapılmış:';
const STORED_BUT_LOCKED =
  'Önceki denemeniz kaydedilmiş, ama artık değiştirilemiyor: son değişiklikleriniz içinde değil.';
const KEPT_FOR_LATER =
  'Girdikleriniz cihazda duruyor. Kayıt yeniden değiştirilebilir olunca açıp sürdürebilirsiniz.';
export const ADDING_LATER_CHANGES =
  'Önceki denemeniz kaydedilmiş; son değişiklikleriniz şimdi ona ekleniyor.';

/**
 * Returns the outcome of a successful call without calling the server. For forms that need no server to read or save.
 */
export const createDoneOutcome = (result?: unknown): CallOutcome => ({
  state: 'done',
  reply: { code: 200, result },
});

/**
 * Saves without an answer yet although the user has stopped waiting, by `draftPurpose`. They may still be stored:
 * searching for the record proves nothing before they have ended, even if the form was closed and opened again.
 */
const unansweredSaves = new Map<string, Promise<unknown>>();

/**
 * An open form with all that it does with the server and the device: loads template and record, offers and stores
 * drafts, saves and closes.
 */
export class OpenForm {
  readonly stage = new Observable<FormStage>({ at: 'loading' });
  /** A save is under way. */
  readonly saving = new Observable(false);
  /** Why the last save didn't succeed; "" if there is nothing to show. */
  readonly problem = new Observable<string>('');
  /** Name of the page that is shown. */
  readonly page = new Observable<string | undefined>(undefined);
  /** What was sent to be saved, as long as nobody knows whether it is stored. Until then its draft stays. */
  readonly unconfirmedSave = new Observable<SentForm | undefined>(undefined);
  /** The record is shown in view mode, and the user may change it. */
  readonly canSwitchToEdit = new Observable(false);
  readonly cancellableCalls = new CancellableCalls();
  /** The services with calls that end when the user stops waiting. */
  private app: AppServices;
  /** Only the latest load may show its form. */
  private loadCount = 0;
  private isFetching = false;
  /** Returns the changes that are to be added to the record as soon as it is loaded. */
  private createDraftToAdd?: (stored: Values) => DraftState<FormDraft>;
  private isAsking = false;
  /** The record is stored and the form is about to close. Pressing "Kaydet" again must not store it again. */
  isClosed = false;
  private draft?: Draft<FormDraft>;
  /** The fiscal period of the record, and the day on which the user began a new one. */
  private periodAndDay: StartOfWork;
  /** The template's pages, as the server or the definition has given them. */
  private pages: Page[] = [];
  private mode: FormModel['mode'];
  private isCopy: boolean;
  private row: Values;

  /**
   * Notes what the form was opened for; asks the server nothing and shows nothing yet: call `load` next. Without
   * `props.mod` the form makes a new record.
   * @param close closes the form's screen. `answer`: the saved record; undefined if nothing was saved. With `staysOpen`
   * the opening screen gets the answer, but this screen stays open
   */
  constructor(
    readonly def: FormDefinition,
    readonly props: FormOpenProps,
    private appWithoutCancel: AppServices,
    private readonly close: (answer?: SavedRecord, staysOpen?: boolean) => void,
  ) {
    this.app = this.cancellableCalls.wrapServices(appWithoutCancel);
    this.periodAndDay = { period: props.donem_kodu ?? Number(data.donem_kodu) };
    const { isDataCopy = false } = props;
    const mod = def.viewOnly ? 'View' : (props.mod ?? 'New');
    this.isCopy = mod === 'Copy' || (isDataCopy && mod === 'Modify');
    this.mode = this.isCopy ? 'Modify' : mod === 'New' || mod === 'Modify' ? mod : 'View';
    this.row = props.data ?? {};
  }

  /** Title of the screen. */
  get title(): string {
    return this.props.title ?? this.def.title;
  }

  /**
   * Returns the name of the server's screen template: the one that the opening screen asks for as `templateType`, if
   * the definition has it among `otherTemplates`, else the definition's first. A form that makes its pages itself gives
   * its code.
   */
  private get templateName(): string {
    const { template, otherTemplates, code } = this.def;
    const { templateType } = this.props;
    if (otherTemplates?.includes(templateType)) return templateType;
    return isServerTemplate(template) ? template[0] : code;
  }

  /** Which record the form was opened for. */
  private get formTarget(): FormTarget {
    const screenParams = this.props.parameters ?? {};
    const key = this.def.recordKey ? this.def.recordKey(this.row, screenParams) : this.row._key;
    return { key: keyOf(key), row: this.row, screenParams, isCopy: this.isCopy };
  }

  /**
   * Returns the template's pages as the outcome of a call: asks the server, unless the definition makes the pages
   * itself. Doesn't change the form; what is shown after a failure is up to the caller.
   */
  private async fetchPages(): Promise<CallOutcome> {
    const { template } = this.def;
    if (isServerTemplate(template)) {
      const args = { screen_name: this.templateName, screen_type: template[1], params: {} };
      return this.app.callServer('sis_dinamik_ekran_getir', args);
    }
    if (typeof template !== 'function') return createDoneOutcome(template);
    const made = await template(this.formTarget, this.app);
    return made && 'state' in made ? made : createDoneOutcome(made);
  }

  /** The loaded form; undefined until then. */
  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }

  /**
   * Called when the user presses the button for a new try, after a failure or a long wait. Fetches template and record
   * again. If both are there and only the search for an earlier save takes long, gives up that search and goes on
   * without its result.
   */
  retry = (): void => {
    if (this.isFetching || this.stage.get().at === 'failed') return void this.load(this.createDraftToAdd);
    // The form is loaded and only the search for an earlier save takes long.
    this.cancellableCalls.cancelAll();
    this.cancellableCalls.resume();
  };

  /**
   * Fetches template and record, asks the user about a stored draft of it, and shows the form. Never rejects: a failure
   * is shown in the form's place, with a button to try again. Closes the screen if the user has no right to the record,
   * which he is told, or if he leaves the question about the draft.
   * @param createDraftToAdd returns changes to put into the loaded record; then no draft is offered
   */
  load(createDraftToAdd?: typeof this.createDraftToAdd): Promise<void> {
    return showWhenLoaded(this.stage, this.fetchAndShow(createDraftToAdd), () => {
      // The changes to add are kept for the next try.
      if (createDraftToAdd) return;
      this.draft?.release();
      this.draft = undefined;
    });
  }

  /**
   * Fetches template and record, asks the user about a stored draft, and shows the form. If the server refuses or
   * doesn't answer, shows the reason in the form's place. Throws if an answer can't be understood: `load` shows that.
   * If it is called again meanwhile, only the later call shows its form.
   */
  private async fetchAndShow(createDraftToAdd?: typeof this.createDraftToAdd): Promise<void> {
    const loadNumber = ++this.loadCount;
    this.createDraftToAdd = createDraftToAdd;
    this.stage.set({ at: 'loading' });
    if (!createDraftToAdd) void this.draft?.delete();
    const { app } = this;
    if (this.props.isAuthView === false && this.mode === 'Modify') {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${translate._(this.title)}`;
      await app.askUser('Yetki Hatası', text, ['Tamam'], 'Information');
      return this.close();
    }
    this.isFetching = true;
    const [template, record] = await Promise.all([
      this.fetchPages(),
      this.mode === 'New' ? undefined : this.fetchRecord(),
    ]);
    if (loadNumber !== this.loadCount) return;
    this.isFetching = false;
    const failed = [template, record].find(outcome => outcome && !hasResult(outcome));
    if (failed || template.state !== 'done') {
      const reason = failureReason(failed ?? template, failed === record ? NO_RECORD : NO_SCREEN);
      return this.stage.set({ at: 'failed', reasons: [reason] });
    }
    let duplicates: Values[] = [];
    const storedDraft = createDraftToAdd
      ? undefined
      : this.savesDrafts
        ? await offerDrafts<FormDraft>(app, this.draftKind, {
            fiscalPeriod: Number(this.periodAndDay.period),
            belongsHere: head => this.isForThisRecord(head),
            restoresSentWithoutAsking: this.def.isOnce,
            // A save for another record whose answer is still to come isn't waited for.
            findSent: async (sent, head) =>
              this.isForThisRecord(head) || !unansweredSaves.has(head.purpose!)
                ? this.findUnconfirmed(
                    sent,
                    this.formTarget,
                    false,
                    servicesForPeriod(app, head.period).callServer,
                  )
                : undefined,
            onStored: this.tellRecovered,
            onDuplicates: made => {
              duplicates = made;
            },
          })
        : undefined;
    if (storedDraft === 'left') return this.close();
    const { draft } = this;
    this.useDraft(storedDraft?.draft);
    this.unconfirmedSave.set(storedDraft?.head.sent);
    this.periodAndDay.begun = storedDraft?.head.begun;
    if (storedDraft?.head.sent) this.switchPeriod(storedDraft.head.period);
    this.pages = template.reply.result as Page[];
    const stored = resultOf(record) ?? {};
    await this.createAndShowForm(stored, createDraftToAdd?.(stored) ?? storedDraft);
    if (duplicates.length) void this.showDuplicates(this.form!, duplicates);
    if (!createDraftToAdd) return;
    // The old draft is deleted only when the new one is written.
    this.saveDraft();
    await this.draft?.waitUntilWritten();
    await draft?.delete();
  }

  /**
   * Makes all further calls of this form in another fiscal period, because an earlier save may have been stored there.
   * The period that the user works in elsewhere stays. Fetches nothing again.
   */
  private switchPeriod(period: number | undefined): void {
    if (period === this.periodAndDay.period) return;
    this.periodAndDay.period = period;
    this.appWithoutCancel = servicesForPeriod(this.appWithoutCancel, period);
    this.app = this.cancellableCalls.wrapServices(this.appWithoutCancel);
  }

  /**
   * Fetches the record and returns the call's outcome; puts nothing into the form. Without a method `get` the record is
   * the row from which the form was opened. After a refusal, as for a deleted record, open lists fetch their rows
   * again.
   */
  private async fetchRecord(get = apiMethodsOf(this.def).read): Promise<CallOutcome> {
    if (!get) return createDoneOutcome(this.row);
    const outcome = await (typeof get === 'string'
      ? this.app.callServer(get, { key: this.formTarget.key })
      : get(this.formTarget, this.app.callServer));
    // A colleague may have deleted the record, so lists read their rows again.
    if (outcome.state === 'refused') savedChanges.reloadLists();
    return outcome;
  }

  /**
   * Sends the record once, to be added, copied or changed, and returns the call's outcome. The form stays open: closing
   * it, or saying why it isn't saved, is left to the caller. "unknown" if the user stops waiting, though it may still
   * be stored; if he had stopped before, nothing is sent.
   */
  private sendRecord(form: FormModel, body: Values): Promise<CallOutcome> {
    const { add, change = add, copy = add } = apiMethodsOf(this.def);
    const writeCall: WriteCall = form.isCopy ? copy : form.isNew ? add : change;
    if (this.cancellableCalls.areCancelled) return Promise.resolve({ state: 'unknown', unsent: true });
    const { callServer } = this.appWithoutCancel;
    const answer =
      typeof writeCall === 'string'
        ? callServer(writeCall, { kart: body })
        : writeCall(body, form, callServer);
    const { draftPurpose } = this;
    const forgetSave = () =>
      unansweredSaves.get(draftPurpose) === answer && unansweredSaves.delete(draftPurpose);
    unansweredSaves.set(draftPurpose, answer);
    answer.then(forgetSave, forgetSave);
    return this.cancellableCalls.waitOrCancel(answer, { state: 'unknown' });
  }

  /**
   * Searches the server for an earlier save that got no answer, after waiting for the call that sent it to end.
   * Undefined if the server can't tell now.
   * @param isStored it is known to be stored, so only the record is looked for
   */
  private async findUnconfirmed(
    sent: SentForm,
    opening: FormTarget,
    isStored?: boolean,
    call = this.app.callServer,
  ): Promise<SearchResult | undefined> {
    const ended = Promise.allSettled([unansweredSaves.get(this.draftPurpose)]).then(() => {});
    await this.cancellableCalls.waitOrCancel(ended, undefined);
    return findSent(call, this.def.api, opening, sent, isStored);
  }

  // ---- drafts --------------------------------------------------------------------------------------

  /**
   * Whether the user's input is stored as a draft. Not in view mode, and not for forms with `leaveQuestion: 'never'`.
   */
  private get savesDrafts(): boolean {
    return this.mode !== 'View' && this.def.leaveQuestion !== 'never';
  }

  /**
   * Returns the name under which this form's drafts are stored on the device. A stored record has its own. New records
   * of a form share one, so that an unconfirmed save for one customer is also looked for when the form is opened for
   * the next (not if the definition has its own `findSent`).
   */
  private get draftKind(): string {
    const { findSent: find } = apiMethodsOf(this.def);
    return find || hasKey(this.formTarget.key)
      ? this.draftPurpose
      : toJson([this.def.code, this.templateName]);
  }

  /**
   * Returns a text that names what the form was opened for: the same text for the same record (a copy of it has
   * another), and for new records with the same screen parameters, such as the customer. Dates in them don't count, so
   * that a draft is found on the next day, too.
   */
  private get draftPurpose(): string {
    const { key, screenParams, isCopy } = this.formTarget;
    const purpose = Object.entries(screenParams).map(
      ([name, value]) => [name, keyText(keyOf(value))] as const,
    );
    // Without dates, so that the draft is found on the next day, too.
    const lasting = purpose.filter(([, text]) => text && !/^\d{4}-\d\d-\d\d/.test(text));
    const record = hasKey(key) ? [keyText(key), isCopy] : lasting.sort();
    return toJson([this.def.code, this.templateName, record]);
  }

  /** Whether the draft belongs to this record, or to a new one with the same purpose. */
  private isForThisRecord = ({ purpose }: FormDraft): boolean => purpose === this.draftPurpose;

  /**
   * Stores the input in this draft from now on. If not given, begins a new draft, or none if the form stores no drafts.
   */
  private useDraft(draft = this.savesDrafts ? Draft.start<FormDraft>(this.draftKind) : undefined): void {
    this.draft = draft;
    if (draft) draft.onStorageChange = isKept => showStorageState(this.app, isKept);
  }

  /**
   * Stores what the user has entered as a draft on the device, a moment later and without waiting. Deletes the draft if
   * nothing would be lost: no unsaved changes and no unconfirmed save. Does nothing for forms without drafts, or in
   * view mode.
   */
  private saveDraft = (): void => {
    const { form } = this;
    if (!form) return;
    if (form.isNew && form.hasUnsavedChanges) this.periodAndDay.begun ??= today();
    this.draft?.save(() => {
      const sent = this.unconfirmedSave.get();
      if (!sent && !form.hasUnsavedChanges) return undefined;
      const { head, list } = createFormDraft(form, sent);
      const { periodAndDay, draftPurpose } = this;
      return {
        head: {
          ...head,
          ...periodAndDay,
          purpose: draftPurpose,
          isAhead: !!sent && !isUnchangedSinceSent(form, sent),
        },
        list,
      };
    });
  };

  /** Whether the draft stays when the form is closed: a save is unconfirmed, or the draft was still being restored. */
  private get keepsDraftOnClose(): boolean {
    return !!this.unconfirmedSave.get() || !this.form;
  }

  /**
   * Tells the user in a dialog that an earlier save without an answer was stored after all, and waits until he closes
   * it. Then tells the opening screen by `onRecoveredRecord`, if that save was for the same record or purpose. This
   * form stays open.
   */
  private tellRecovered = async (found: Values, head: FormDraft): Promise<void> => {
    const text = [translate._(FOUND_STORED), head.about, this.def.describeUnfinished?.(head.typed.values)]
      .filter(Boolean)
      .join('\n');
    await this.app.askUser('Kaydet', text, ['Tamam'], 'Success');
    if (this.isForThisRecord(head)) this.props.onRecoveredRecord?.(found._key);
  };

  /**
   * Called when the form's screen is no longer drawn; asks the user nothing. Keeps the draft for the next visit if the
   * login was lost, a save is unconfirmed or the form was still loading. Else deletes it, unless the screen is still
   * open, as when Android has only thrown its components away.
   */
  onScreenClosed(componentId: string): void {
    // Answers that come later are ignored: there is no screen to ask the user.
    if (!navigation.isOpen(componentId)) {
      this.loadCount++;
      // Releases the draft that was being restored, so that it is offered at the next visit.
      if (!this.form) this.cancellableCalls.close();
    }
    if (this.draft) settleDraftOnClose(this.draft, componentId, this.keepsDraftOnClose);
  }

  /**
   * Creates the form of a record that was read ({} for a new one), puts the draft into it if there is one, shows it,
   * and waits for its opening rules. A record that one of the definition's `locks` applies to is shown read-only and
   * without the draft, and the user is told why; a draft that he wanted to restore stays on the device.
   */
  private async createAndShowForm(fetched: Values, draft?: DraftState<FormDraft>): Promise<void> {
    const { def, app, isCopy, mode, pages } = this;
    const fitted = def.convertRecord ? await def.convertRecord(fetched, app) : fetched;
    const emptied = isCopy
      ? Object.fromEntries((def.emptiedInCopy ?? []).map(name => [name, undefined]))
      : {};
    const form = new FormModel(
      def,
      {
        mode,
        isCopy,
        record: { ...fitted, ...emptied },
        row: this.row,
        screenParams: this.props.parameters ?? {},
        templateName: this.templateName,
        linesLocked: this.props.isAuthListTabChange === false,
        pages,
      },
      app.userSettings(),
      model => servicesForForm(app, model),
    );
    const lock = mode === 'Modify' && this.findLock(form);
    if (lock) form.makeReadOnly();
    form.closeOrLoadRequest.watch(() => void this.closeOrLoad(form));
    this.canSwitchToEdit.set(mode === 'View' && !def.viewOnly && this.props.isAuthChange === true);
    // The rules for a new record run first, then the user's own values replace what they have set.
    const restoresDraft = draft && !lock;
    const keepsDraft = lock && draft && !this.createDraftToAdd;
    if (restoresDraft) {
      await form.runOpeningRules();
      await restoreFormDraft(form, draft);
    }
    if (keepsDraft) {
      // Released before the locked form could overwrite it, and offered again when the record is opened next.
      this.draft?.release();
      this.draft = undefined;
      this.unconfirmedSave.set(undefined);
    }
    form.revision.watch(this.saveDraft);
    form.editCount.watch(this.saveDraft);
    if (def.leaveQuestion === 'always' && form.isNew) form.markAsChanged();
    this.stage.set({ at: 'ready', form });
    if (restoresDraft) void finishRestoring(app, form, draft, this.page);
    if (lock) {
      const text = keepsDraft ? `${translate._(lock[2])}\n${translate._(KEPT_FOR_LATER)}` : lock[2];
      void app.askUser(lock[1], text, ['Tamam'], 'Warning');
    }
    if (restoresDraft) return;
    form.runRulesForCopyDate();
    await form.runOpeningRules();
  }

  /**
   * Called when a new day has begun. In a new record, days and hours that nobody has typed become those of the new day,
   * without a question or message. Does nothing if the user had begun to fill it in on an earlier day, or for stored
   * records and copies.
   */
  followNewDay = async (): Promise<void> => {
    const { form, periodAndDay } = this;
    const keepsItsDay = () => !form?.isNew || (form.hasUnsavedChanges && periodAndDay.begun !== today());
    if (keepsItsDay()) return;
    const pages = resultOf(await this.fetchPages()) as Page[] | undefined;
    if (form !== this.form || keepsItsDay()) return;
    const templateDefaults = (pages ?? []).flatMap(({ alanlar }) =>
      alanlar.map(field => [valueName(field.fieldname), field.default]),
    );
    form!.moveToNewDay(Object.fromEntries(templateDefaults));
  };

  /**
   * Sets the initial values again in a new record with `followsClock`; what the user has set stays. Does nothing after
   * the record was sent, because it is searched for as it was.
   */
  refreshClockValues = (): void => {
    if (this.def.followsClock && this.form?.isNew && !this.unconfirmedSave.get())
      this.form.resetInitialValues();
  };

  /** Returns the first of the definition's `locks` that applies. Undefined if the record can be changed. */
  private findLock = (form: FormModel) =>
    this.def.locks?.find(([when, , , copies]) => (!this.isCopy || copies) && when(form));

  /** Loads the record again, to be changed. It stays read-only if it is locked. */
  switchToEdit(): Promise<void> {
    this.mode = 'Modify';
    return this.load();
  }

  /**
   * Does what a rule has asked for: closes the form without saving and without a question, or loads another record in
   * place of the present one, after a save that is under way. Before loading calls the rule's `askToStay`: if that
   * returns values, sets them and keeps the present record.
   */
  private async closeOrLoad(form: FormModel): Promise<void> {
    const { closeForm, recordToLoad, askToStay } = form.closeOrLoadRequest.get()!;
    if (closeForm) return this.close();
    await this.saving.until(isSaving => !isSaving);
    // After a successful save another form may have taken this one's place.
    const valuesToRestore = form === this.form && (await askToStay?.());
    if (valuesToRestore)
      for (const [name, value] of Object.entries(valuesToRestore)) form.setAsForm(name, value);
    else {
      this.row = recordToLoad!;
      if (this.mode === 'New') this.mode = 'Modify';
      await this.load();
    }
  }

  /**
   * Checks the form, asks the user to confirm, sends the record and closes the form. Stays open with all input if a
   * check fails, he says no, or the server refuses or doesn't answer, and shows the reason. After a save without an
   * answer, the next one first looks whether that was stored. Does nothing in view mode or during another save.
   * @param pressedButton key of the button that was pressed in place of "Kaydet"
   */
  async save(pressedButton?: string): Promise<void> {
    const { form, app, def } = this;
    if (!form || this.isClosed || this.saving.get() || this.isAsking || form.isReadOnly.get()) return;
    this.saveConfirmation.confirmed = undefined;
    await runSave(app, this, async () => {
      // The day may have changed without the app having noticed.
      if (hasDayChanged()) await checkForNewDay().then(this.followNewDay);
      this.refreshClockValues();
      // After a save without an answer we first look for the stored record. Checks come later: they would find that
      // record and refuse this one as a duplicate.
      const isChecked = !this.unconfirmedSave.get();
      const stop = isChecked
        ? await findSaveBlocker(form, def, servicesForForm(app, form))
        : findInvalidField(form);
      if (stop) showSaveBlocker(app, this, stop);
      else if (!isChecked || (await this.confirmSave(form)))
        await this.sendAndFinish(form, isChecked, pressedButton);
    });
  }

  /**
   * Sends the record, then tells the user that it is saved and closes the form, or shows why it isn't stored and keeps
   * it open. May ask him about colleagues' changes. If the server refuses a new record and its automatic number is
   * taken, sends it once more with a new number.
   * @param isChecked false: the checks haven't run yet, so they run before sending
   * @param newNumberText what to tell the user of that new number
   */
  private async sendAndFinish(
    form: FormModel,
    isChecked: boolean,
    pressedButton?: string,
    newNumberText?: string,
  ): Promise<void> {
    const result = await this.checkAndSend(form, isChecked);
    if (result.state === 'stored') {
      const { reply, recoveredRecord, isEarlierTry, refused } = result;
      const isChanged = isEarlierTry && !isUnchangedSinceSent(form, this.unconfirmedSave.get()!);
      // If stored records can't be changed, the later changes can't be added.
      const mayChange = !form.isNew || !!apiMethodsOf(this.def).change;
      if (isChanged && mayChange) return this.addChangesToStored(form, reply.result, pressedButton);
      const name = recoveredRecord && recordName(form, recoveredRecord);
      if (isChanged)
        await this.app.askUser('Uyarı!', `${translate._(STORED_BUT_LOCKED)}\n${name}`, ['Tamam'], 'Warning');
      const message = recoveredRecord && `${translate._(FOUND_STORED)} ${name}`;
      return this.finishSave(
        form,
        { ...reply, refused, msg: message ?? reply.msg },
        pressedButton,
        newNumberText,
      );
    }
    // Nothing was sent, and the user has been told why.
    if (result.state === 'stopped') return;
    // The record may be stored, or a colleague's change was the reason for the refusal: lists read their rows again.
    if (result.state !== 'unsent') savedChanges.reloadLists();
    const isRefused = result.state === 'refused' && form.storedKey === undefined;
    const number = (isRefused && (await this.replaceTakenNumbers(form))) || newNumberText;
    // Only once, because the refusal may have another reason, and some servers give a new number to every call. A copy
    // may still have the number of its source; then the user is told of the new one before it is sent.
    if (number && !newNumberText && form.isNew && !this.unconfirmedSave.get())
      return this.sendAndFinish(form, true, pressedButton, number);
    this.problem.set([failureText(result), number].filter(Boolean).join(' '));
  }

  /**
   * Fetches new document numbers and sets them in place of those that the form has drawn itself; numbers that the user
   * has typed stay. Sends no record. Returns a text that names the new numbers, for the caller to show; "" if none has
   * changed.
   */
  private async replaceTakenNumbers(form: FormModel): Promise<string> {
    const news: string[] = [];
    const drawn = form.shownFields.filter(
      ({ widgettype, fieldname }) =>
        widgettype === 'keyedit' &&
        form.values[valueName(fieldname)] &&
        !form.lastSetByUser(valueName(fieldname)),
    );
    for (const field of drawn) {
      const number = await fetchNextNumber(numberSeriesOf(field), field.oneki, this.app.callServer);
      if (!number || number === form.values[valueName(field.fieldname)]) continue;
      form.setAsForm(field.fieldname, number);
      news.push(`${translate._('Yeni numara')}: ${number}`);
    }
    return news.join(' ');
  }

  /** What was sent last. */
  private sentBody: Values = {};

  /**
   * Sends the record so that it is stored only once: if an earlier save without an answer turns out to be stored, sends
   * nothing. Takes over what colleagues have changed, and asks the user where he has changed the same. The caller shows
   * the result, except 'stopped': the user knows why.
   * @param isChecked false: the checks haven't run yet, so they run before sending
   */
  private checkAndSend(form: FormModel, isChecked: boolean): Promise<SendResult> {
    const { app, def } = this;
    const isNew = form.storedKey === undefined;
    return sendOnce<SentForm>({
      earlierTry: this.unconfirmedSave.get(),
      prepare: async () => {
        // Runs before the stored record is read, because colleagues can change that while this asks the user.
        if ((await def.confirmStillValid?.(form, servicesForForm(app, form))) === false) return undefined;
        for (let isDue = !isChecked; ; isDue = false) {
          const news = isNew ? 'none' : await this.mergeStoredRecord(form);
          if (!news) return undefined;
          if (!isDue && news === 'none') break;
          // A colleague's changes can alter prices and what may be stored, so the checks run again. While they ask the
          // user, more can change: hence the loop.
          const stop = await findSaveBlocker(form, def, servicesForForm(app, form));
          if (stop) {
            showSaveBlocker(app, this, stop);
            return undefined;
          }
          // The total may differ from the one that the user has confirmed.
          if (!(await this.confirmSave(form))) return undefined;
        }
        this.sentBody = createRequestBody(form);
        return createSentForm(form, this.sentBody);
      },
      notePending: async sent => {
        this.unconfirmedSave.set(sent);
        this.saveDraft();
        await this.draft?.waitUntilWritten();
      },
      send: () => this.sendRecord(form, this.sentBody),
      find: (sent, isStored) =>
        this.findUnconfirmed(sent, { ...this.formTarget, key: form.storedKey }, isStored),
      listMethod: `${methodStem(def.api)}_listele`,
      askWhichRecord: like => askWhichRecord(app, like, record => recordName(form, record)),
      isStoredTwice: isStoredTwiceIfResent,
      onDuplicates: made => void this.showDuplicates(form, made),
    });
  }

  /**
   * Fetches the stored record and puts colleagues' changes into the form; asks the user where he has changed the same.
   * 'some' if that has changed the form, else 'none'. Undefined if nothing may be sent now, for a reason that he knows:
   * no answer, the record is locked by now, or he has left the question. Closes the form if he gives up all his
   * changes.
   */
  private async mergeStoredRecord(form: FormModel): Promise<'some' | 'none' | undefined> {
    const { app, def } = this;
    const { read: get, readLatest = get === `${methodStem(def.api)}_getir` && get } = apiMethodsOf(def);
    // Without a method that reads the stored record there is nothing to compare.
    if (!readLatest) return 'none';
    const outcome = await this.fetchRecord(readLatest);
    const fetched = resultOf(outcome) as Values | undefined;
    const isUnsent = outcome.state === 'unknown' && outcome.unsent;
    if (!fetched)
      this.problem.set(
        isUnsent ? failureText({ state: 'unsent' }) : failureReason(outcome, CURRENT_STATE_UNREADABLE),
      );
    const storedRecord = fetched && def.convertRecord ? await def.convertRecord(fetched, app) : fetched;
    const theirs = storedRecord && (await resolveConflicts(app, form, storedRecord));
    if (!theirs) return undefined;
    const changed = form.rebaseOnto(storedRecord, theirs) ? 'some' : 'none';
    // The user has given up all his changes. If he were asked whether to save, he could take it for saving them.
    if (theirs.size && !form.hasChangesToSave) {
      app.showMessage(CHANGE_DROPPED, 'Warning');
      await this.draft?.delete();
      savedChanges.reloadLists();
      this.close();
      return undefined;
    }
    // A colleague may have done something that locks the record, such as posting it.
    const lock = this.findLock(form);
    if (lock) this.problem.set(translate._(lock[2]));
    return lock ? undefined : changed;
  }

  /**
   * Called when an earlier save turns out to be stored as `record` and the user has changed something since. Loads that
   * record, puts his later changes into it, asks him to confirm as before any save, and sends it. If the record is
   * locked by now, sends nothing and tells him.
   */
  private async addChangesToStored(form: FormModel, record: Values, pressedButton?: string): Promise<void> {
    const sent = this.unconfirmedSave.get()!;
    // A record that the user has recognised in a list comes without its lines. Then they are read, or they would be
    // added once more.
    const hasAllLines = form.linesFields.every(linesField => linesField in record);
    await this.draft?.waitUntilWritten();
    this.row = record;
    this.mode = 'Modify';
    this.isCopy = false;
    await this.load(stored => createDraftOfLaterChanges(form, hasAllLines ? record : stored, sent));
    if (this.form?.isReadOnly.get()) this.problem.set(translate._(STORED_BUT_LOCKED));
    else if (this.form) {
      this.app.showMessage(ADDING_LATER_CHANGES, 'Warning');
      await this.sendAndFinish(this.form, false, pressedButton);
    }
  }

  /**
   * Tells the user which records were stored twice, and opens their list if he wants to delete them. Deletes nothing
   * itself.
   */
  private async showDuplicates(form: FormModel, duplicates: readonly Values[]): Promise<void> {
    savedChanges.reloadLists();
    if (await askToOpenDuplicates(this.app, form, duplicates)) this.openNewestRecords(form);
  }

  /** Returns what the question before a save shows. */
  confirmationLines = (): Promise<ConfirmationLine[]> =>
    formConfirmationLines(this.form!, this.title, this.def.confirmationRules, this.periodAndDay.period);

  private readonly saveConfirmation = new SaveConfirmation(
    () => this.app,
    async () => ({ lines: await this.confirmationLines() }),
    // A line that a colleague has removed isn't announced as news.
    (read, now) => (now.lines.length < read.lines.length ? [] : undefined),
  );
  /**
   * Asks the user whether to save, showing him what would be saved; false if he says no or leaves. Returns true without
   * asking if `saveQuestion` wants no question for this record, or if he has agreed to the same since he pressed
   * "Kaydet". Saves nothing itself.
   */
  private async confirmSave(form: FormModel): Promise<boolean> {
    const { alertApproveParams: given } = this.props.alertParams ?? {};
    const { saveQuestion: own } = this.def;
    const question = typeof own === 'function' ? await own(form, this.app) : undefined;
    if (own === false || question === false || given?.shouldPopUp === false) return true;
    return this.saveConfirmation.confirm(
      question ?? [given?.title ?? SAVE_QUESTION.title, given?.subject ?? SAVE_QUESTION.subject],
      { onlyWithWarnings: own === 'onlyWithWarnings' },
    );
  }

  /**
   * Returns the name of the list in which the user can see whether the record is stored. Undefined if there is none.
   */
  listScreenFor(form: FormModel): string | undefined {
    const { listScreen = this.def.code.replace(/1$/, '0'), code } = this.def;
    const name = typeof listScreen === 'function' ? listScreen(form) : listScreen;
    return name !== code && isRegistered(name) ? name : undefined;
  }

  /**
   * Opens the list of such records in a screen on top of this form, the newest first, so that the user can see whether
   * his record is stored. The form stays open. Doesn't wait; does nothing if there is no such list.
   */
  openNewestRecords(form = this.form!): void {
    const screen = this.listScreenFor(form);
    const newest = ['_cdate', ...form.amountFields.slice(0, 1)];
    if (screen)
      void this.app.openScreen(screen, { screenName: screen, newest, ...this.def.listProps?.(form) });
  }

  /**
   * Called when the record is stored: deletes the draft, tells the user that it is saved, lets open lists fetch their
   * rows again, and waits for the definition's `afterSave`. Then closes the form and hands the saved record to the
   * opening screen, or goes on with another record if `afterSave` wants that.
   */
  private async finishSave(
    form: FormModel,
    reply: WsReply,
    pressedButton?: string,
    newNumberText?: string,
  ): Promise<void> {
    const { sentBody } = this;
    this.unconfirmedSave.set(undefined);
    await this.draft?.delete();
    const warnings = collectTexts(reply.warnings);
    if (warnings.length) this.app.showMessage(warnings, 'Warning');
    // The message names the record by what the user has just confirmed.
    const confirmationLines = (await collectConfirmationLines(this.def.confirmationRules ?? [], form)).filter(
      ({ kind }) => kind !== 'warning',
    );
    const hasLargeLines = confirmationLines.some(({ kind }) => kind === 'large');
    const name = hasLargeLines
      ? confirmationTexts(confirmationLines).slice(0, 2).join(' · ')
      : recordName(form, form.values);
    const news = reply.msg && savedMessage(reply.msg, name && `${translate._('Kaydedildi')}: ${name}`);
    if (news || newNumberText)
      this.app.showMessage([news, newNumberText].filter(Boolean).join('\n'), 'Success');
    const key = reply.key ?? keyOf(reply.result) ?? form.storedKey;
    const saved: SavedRecord = {
      key: hasKey(key) ? key : undefined,
      values: form.values,
      body: sentBody,
      msg: reply.msg,
    };
    savedChanges.reloadLists(form.storedKey === undefined ? saved.key : undefined);
    if (this.props.parameters?.isCallbackActive) this.close(saved, true);
    // The record is stored, so the form must not offer to store it again, even if what follows fails.
    this.isClosed = true;
    const next = await this.runAfterSave(form, reply, pressedButton);
    if (!next) return this.close(saved);
    this.isClosed = false;
    this.mode = 'New';
    this.isCopy = false;
    if (next === 'newRecord') await this.load();
    else await this.saveAnotherLike(form, next, pressedButton);
  }

  /**
   * Sends one more new record at once that differs from the last only in these values, without checks and without a
   * question. Then closes the form as after any save. If the record can't be saved, the form stays open with it and
   * shows the reason.
   */
  private async saveAnotherLike(
    form: FormModel,
    differingValues: Values,
    pressedButton?: string,
  ): Promise<void> {
    const draft = createFormDraft(form);
    Object.assign(draft.head.typed.values, differingValues);
    this.row = this.props.data ?? {};
    this.useDraft();
    await this.createAndShowForm({}, draft);
    await this.sendAndFinish(this.form!, true, pressedButton);
  }

  /**
   * Waits for the definition's `afterSave`, which may ask the user something, such as to print. Returns 'newRecord' or
   * the differing values if another record shall follow; undefined if the form is to be closed. An error counts as
   * that, too: the user is shown it, with the news that the record is saved.
   */
  private async runAfterSave(
    form: FormModel,
    reply: WsReply,
    pressedButton?: string,
  ): Promise<Maybe<'newRecord' | Values>> {
    try {
      return await this.def.afterSave?.(reply, form, servicesForForm(this.app, form), pressedButton);
    } catch (error) {
      console.error(this.def.code, error);
      this.app.showMessage(`${translate._(AFTER_SAVE_FAILED)} ${(error as Error).message}`, 'Error');
    }
  }

  /**
   * Asks the user whether unsaved changes may be lost; false if he says no or leaves the question. Returns true without
   * asking if there are none, or if the form never asks. Closes nothing and deletes no draft: `leave` does.
   */
  private async confirmLeave(): Promise<boolean> {
    const free =
      this.def.leaveQuestion === 'never' || this.props.alertParams?.alertCancelParams?.shouldPopUp === false;
    this.isAsking = true;
    const leaves = await confirmLeave(this.app, this.form, free);
    this.isAsking = false;
    return leaves;
  }

  /**
   * Closes the form, for the back key, the back button and the close button. If there are unsaved changes, asks first,
   * and stays if the user doesn't agree; then deletes the draft. After an unconfirmed save doesn't ask, but says that
   * it may be stored and keeps the draft. Does nothing during a save.
   */
  async leave(): Promise<void> {
    if (this.isAsking || this.saving.get()) return;
    const isUnsure = this.unconfirmedSave.get() && this.draft;
    if (!isUnsure && !(await this.confirmLeave())) return;
    if (isUnsure) showMayBeSaved(this.app);
    this.cancellableCalls.close();
    if (this.keepsDraftOnClose) this.draft?.release();
    else await this.draft?.delete();
    this.close();
  }
}

/** Whether the template comes from the server. */
const isServerTemplate = (template: FormDefinition['template']): template is [string, string] =>
  Array.isArray(template) && typeof template[0] === 'string';

/** Whether the call was successful and has returned an object. */
const hasResult = (outcome: CallOutcome): boolean =>
  outcome.state === 'done' && typeof outcome.reply.result === 'object' && outcome.reply.result !== null;

import { data } from '@/core/data';
import { today } from '@/core/days';
import type { StartOfWork } from '@/core/fiscalPeriod';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { isRegistered } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, resultOf, UNREADABLE_REPLY } from '@/core/webservice';
import { type AppServices, servicesForPeriod } from '@/framework/appServices';
import { Draft, type DraftState } from '@/framework/drafts/draft';
import { offerDrafts, settleDraftOnClose, showStorageState } from '@/framework/drafts/offerDrafts';
import { CancellableCalls } from './cancellableCalls';
import { createFormDraft, type FormDraft, finishRestoring, restoreFormDraft } from './formDraft';
import { FormModel } from './formModel';
import { findLock, servicesForForm } from './formSteps';
import { type FormOpenProps, isBeingSaved, OpenedRecord } from './openedRecord';
import { askToOpenDuplicates } from './recordQuestions';
import { isUnchangedSinceSent, type SentForm } from './sentForm';
import { type Page, valueName } from './template';
import type { FormDefinition, Values } from './types';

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

const NO_SCREEN = 'Ekran açılamadı. Bağlantınızı kontrol edip tekrar deneyin.';
const NO_RECORD = 'Kayıt okunamadı. Boş bir form kaydedilemeyeceği için tekrar deneyin.';
export const FOUND_STORED = 'Yanıt gelmemişti, ama kayıt yapılmış:';
const KEPT_FOR_LATER =
  'Girdikleriniz cihazda duruyor. Kayıt yeniden değiştirilebilir olunca açıp sürdürebilirsiniz.';

/**
 * Loads a form's template and record, shows it, and stores what the user enters as a draft on the device. `OpenForm`
 * saves it.
 */
export class LoadedForm {
  readonly stage = new Observable<FormStage>({ at: 'loading' });
  readonly saving = new Observable(false);
  /** Name of the page that is shown. */
  readonly page = new Observable<string | undefined>(undefined);
  /** What was sent to be saved, as long as nobody knows whether it is stored. Until then its draft stays. */
  readonly unconfirmedSave = new Observable<SentForm | undefined>(undefined);
  /** The record is shown in view mode, and the user may change it. */
  readonly canSwitchToEdit = new Observable(false);
  readonly cancellableCalls = new CancellableCalls();
  /** The services with calls that end when the user stops waiting. */
  protected app: AppServices;
  /** Only the latest load may show its form. */
  private loadCount = 0;
  private isFetching = false;
  /** Returns the changes that are to be added to the record as soon as it is loaded. */
  private createDraftToAdd?: (stored: Values) => DraftState<FormDraft>;
  protected draft?: Draft<FormDraft>;
  /** The fiscal period of the record, and the day on which the user began a new one. */
  protected periodAndDay: StartOfWork;
  /** The template's pages, as the server or the definition has given them. */
  private pages: Page[] = [];
  private mode: FormModel['mode'];
  /** The record that the form shows or loads. */
  protected record: OpenedRecord;

  /**
   * Notes what the form was opened for; asks the server nothing and shows nothing yet: call `load` next. Without
   * `props.mod` the form makes a new record.
   * @param close closes the form's screen. `answer`: the saved record; undefined if nothing was saved. With `staysOpen`
   * the opening screen gets the answer, but this screen stays open
   */
  constructor(
    readonly def: FormDefinition,
    readonly props: FormOpenProps,
    protected appWithoutCancel: AppServices,
    protected readonly close: (answer?: SavedRecord, staysOpen?: boolean) => void,
  ) {
    this.app = this.cancellableCalls.wrapServices(appWithoutCancel);
    this.periodAndDay = { period: props.donem_kodu ?? Number(data.donem_kodu) };
    const { isDataCopy = false } = props;
    const mod = def.viewOnly ? 'View' : (props.mod ?? 'New');
    const isCopy = mod === 'Copy' || (isDataCopy && mod === 'Modify');
    this.mode = isCopy ? 'Modify' : mod === 'New' || mod === 'Modify' ? mod : 'View';
    this.record = new OpenedRecord(def, props, props.data ?? {}, isCopy);
  }

  /** Title of the screen. */
  get title(): string {
    return this.props.title ?? this.def.title;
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

  /** Does what `load` says, but throws if an answer can't be understood. */
  private async fetchAndShow(createDraftToAdd?: typeof this.createDraftToAdd): Promise<void> {
    const loadNumber = ++this.loadCount;
    this.createDraftToAdd = createDraftToAdd;
    this.stage.set({ at: 'loading' });
    if (!createDraftToAdd) void this.draft?.delete();
    const { app, record: opened } = this;
    if (this.props.isAuthView === false && this.mode === 'Modify') {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${translate._(this.title)}`;
      await app.askUser('Yetki Hatası', text, ['Tamam'], 'Information');
      return this.close();
    }
    this.isFetching = true;
    const [template, record] = await Promise.all([
      opened.fetchPages(app),
      this.mode === 'New' ? undefined : opened.fetch(app),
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
        ? await offerDrafts<FormDraft>(app, opened.draftKind, {
            fiscalPeriod: Number(this.periodAndDay.period),
            belongsHere: opened.owns,
            restoresSentWithoutAsking: this.def.isOnce,
            // A save for another record whose answer is still to come isn't waited for.
            findSent: async (sent, head) =>
              opened.owns(head) || !isBeingSaved(head)
                ? opened.findUnconfirmed(
                    sent,
                    opened.target.key,
                    false,
                    servicesForPeriod(app, head.period).callServer,
                    this.cancellableCalls,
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
   * Creates the form of a record that was read ({} for a new one), puts the draft into it if there is one, shows it,
   * and waits for its opening rules. A record that one of the definition's `locks` applies to is shown read-only and
   * without the draft, and the user is told why; a draft that he wanted to restore stays on the device.
   */
  private async createAndShowForm(fetched: Values, draft?: DraftState<FormDraft>): Promise<void> {
    const { def, app, record, mode, pages } = this;
    const { isCopy } = record;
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
        row: record.row,
        screenParams: this.props.parameters ?? {},
        templateName: record.templateName,
        linesLocked: this.props.isAuthListTabChange === false,
        pages,
      },
      app.userSettings(),
      model => servicesForForm(app, model),
    );
    const lock = mode === 'Modify' && findLock(form, def);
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

  /** Loads the record again, to be changed. It stays read-only if it is locked. */
  switchToEdit(): Promise<void> {
    this.mode = 'Modify';
    return this.load();
  }

  /** Loads another record in place of the present one, to be changed. `createDraftToAdd`: see `load`. */
  protected loadStored(row: Values, createDraftToAdd: typeof this.createDraftToAdd): Promise<void> {
    this.mode = 'Modify';
    this.record = new OpenedRecord(this.def, this.props, row);
    return this.load(createDraftToAdd);
  }

  /** Loads an empty form for a new record in place of the present one. */
  protected loadNew(): Promise<void> {
    this.mode = 'New';
    this.record = new OpenedRecord(this.def, this.props, this.record.row);
    return this.load();
  }

  /** Shows a new record in place of the present one, with the same input except these values. Fetches nothing. */
  protected async showAnotherLike(form: FormModel, differingValues: Values): Promise<void> {
    const draft = createFormDraft(form);
    Object.assign(draft.head.typed.values, differingValues);
    this.mode = 'New';
    this.record = new OpenedRecord(this.def, this.props, this.props.data ?? {});
    this.useDraft();
    await this.createAndShowForm({}, draft);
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
      if (this.mode === 'New') this.mode = 'Modify';
      this.record = new OpenedRecord(this.def, this.props, recordToLoad!, this.record.isCopy);
      await this.load();
    }
  }

  /**
   * Called when a new day has begun. In a new record, dates and times that nobody has typed become those of the new
   * day, without a question. If the server doesn't answer, those that come from its template stay. Does nothing if the
   * user had begun to fill it in on an earlier day, or for stored records and copies.
   */
  followNewDay = async (): Promise<void> => {
    const { form, periodAndDay } = this;
    const keepsItsDay = () => !form?.isNew || (form.hasUnsavedChanges && periodAndDay.begun !== today());
    if (keepsItsDay()) return;
    const pages = resultOf(await this.record.fetchPages(this.app)) as Page[] | undefined;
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

  /** Tells the user which records were stored twice, and opens their list if he wants to delete them. */
  protected async showDuplicates(form: FormModel, duplicates: readonly Values[]): Promise<void> {
    savedChanges.reloadLists();
    if (await askToOpenDuplicates(this.app, form, duplicates)) this.openNewestRecords(form);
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
   * Opens the list of this kind of record in a screen on top of this form, the newest first, so that the user can see
   * whether his record is stored. The form stays open. Doesn't wait; does nothing if there is no such list.
   */
  openNewestRecords(form = this.form!): void {
    const screen = this.listScreenFor(form);
    const newest = ['_cdate', ...form.amountFields.slice(0, 1)];
    if (screen)
      void this.app.openScreen(screen, { screenName: screen, newest, ...this.def.listProps?.(form) });
  }

  // ---- drafts --------------------------------------------------------------------------------------

  /**
   * Whether the user's input is stored as a draft. Not in view mode, and not for forms with `leaveQuestion: 'never'`.
   */
  private get savesDrafts(): boolean {
    return this.mode !== 'View' && this.def.leaveQuestion !== 'never';
  }

  /**
   * Stores the input in this draft from now on. If not given, begins a new draft, or none if the form stores no drafts.
   */
  private useDraft(
    draft = this.savesDrafts ? Draft.start<FormDraft>(this.record.draftKind) : undefined,
  ): void {
    this.draft = draft;
    if (draft) draft.onStorageChange = isKept => showStorageState(this.app, isKept);
  }

  /**
   * Stores what the user has entered as a draft on the device, a moment later and without waiting. Deletes the draft if
   * nothing would be lost: no unsaved changes and no unconfirmed save. Does nothing for forms without drafts, or in
   * view mode.
   */
  protected saveDraft = (): void => {
    const { form } = this;
    if (!form) return;
    if (form.isNew && form.hasUnsavedChanges) this.periodAndDay.begun ??= today();
    this.draft?.save(() => {
      const sent = this.unconfirmedSave.get();
      if (!sent && !form.hasUnsavedChanges) return undefined;
      const { head, list } = createFormDraft(form, sent);
      return {
        head: {
          ...head,
          ...this.periodAndDay,
          purpose: this.record.draftPurpose,
          isAhead: !!sent && !isUnchangedSinceSent(form, sent),
        },
        list,
      };
    });
  };

  /** Whether the draft stays when the form is closed: a save is unconfirmed, or the draft was still being restored. */
  protected get keepsDraftOnClose(): boolean {
    return !!this.unconfirmedSave.get() || !this.form;
  }

  /**
   * Tells the user in a dialog that an earlier save without an answer was stored after all, and waits until he closes
   * it. Then tells the opening screen by `onRecoveredRecord`, if that save was for the same record or purpose.
   */
  private tellRecovered = async (found: Values, head: FormDraft): Promise<void> => {
    const text = [translate._(FOUND_STORED), head.about, this.def.describeUnfinished?.(head.typed.values)]
      .filter(Boolean)
      .join('\n');
    await this.app.askUser('Kaydet', text, ['Tamam'], 'Success');
    if (this.record.owns(head)) this.props.onRecoveredRecord?.(found._key);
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
}

/** Whether the call was successful and has returned an object. */
const hasResult = (outcome: CallOutcome): boolean =>
  outcome.state === 'done' && typeof outcome.reply.result === 'object' && outcome.reply.result !== null;

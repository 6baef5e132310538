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
import { SAVE_QUESTION, SaveConfirmation } from '@/framework/question/consent';
import {
  type ConfirmationLine,
  collectConfirmationLines,
  confirmationTexts,
} from '@/framework/question/rules';
import {
  failureText,
  type SearchResult,
  type SendResult,
  savedMessage,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { fetchNextNumber } from '@/ui/lookup/NuvKeyEdit';
import { CancellableCalls } from './cancellableCalls';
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
import { formConfirmationLines } from './said';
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

/** What a list, the menu or another form hands over. */
export interface FormOpenProps {
  mod?: 'New' | 'Modify' | 'View' | 'Copy' | 'Unknown';
  /** The row that was pressed; its `_key` names the record. */
  data?: Values;
  parameters?: Values;
  title?: string;
  isDataCopy?: boolean;
  isAuthView?: boolean;
  isAuthListTabChange?: boolean;
  /**
   * Called with the key of a record that an earlier visit has stored without getting the answer: its opener may have
   * something left to do for it. This form stays open.
   */
  onRecoveredRecord?: (key: unknown) => void;
  [more: string]: any;
}

/** What the opener gets after a success. */
export interface SavedRecord {
  key: unknown;
  values: Values;
  /** What was sent. */
  body: Values;
  msg?: string;
}

export type FormStage =
  { at: 'loading' } | { at: 'failed'; reasons: readonly string[] } | { at: 'ready'; form: FormModel };

/**
 * Shows a form, or what keeps one from it: nobody waits for an answer that can't be fitted into one. What was typed before
 * is `released`, to be offered at the next try.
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
export const ADDING_LATER_CHANGES =
  'Önceki denemeniz kaydedilmiş; son değişiklikleriniz şimdi ona ekleniyor.';

/** An answer that needed no server: for forms whose opener does the rest, or whose record is at hand. */
export const createDoneOutcome = (result?: unknown): CallOutcome => ({
  state: 'done',
  reply: { code: 200, result },
});

/**
 * Saves whose answer is still to come although the user has stopped waiting, by the kind of their draft. They may
 * still be stored: until they have ended, looking for the record on the server proves nothing, even if the form was
 * left and opened again.
 */
const unansweredSaves = new Map<string, Promise<unknown>>();

/** One opened form on its whole way: template and record, one save at a time, and out. */
export class OpenForm {
  readonly stage = new Observable<FormStage>({ at: 'loading' });
  readonly saving = new Observable(false);
  /** Why the last save didn't succeed; stays in view until the next try. */
  readonly problem = new Observable<string>('');
  /** The page to show: the user's choice, or the one that something is missing on. */
  readonly page = new Observable<string | undefined>(undefined);
  /** What was sent to be saved, as long as we don't know whether it is stored. Until then its copy stays. */
  readonly unconfirmedSave = new Observable<SentForm | undefined>(undefined);
  /** The record is only looked at, by somebody who may change it. */
  readonly canSwitchToEdit = new Observable(false);
  readonly cancellableCalls = new CancellableCalls();
  private app: AppServices;
  /** Counts the loads: only the latest one may show its form. */
  private loadCount = 0;
  private isFetching = false;
  /** What is to be added to the record as soon as it is there. */
  private createDraftToAdd?: (stored: Values) => DraftState<FormDraft>;
  private isAsking = false;
  /** The record is stored and the form is about to close: another tap on "Kaydet" must not store it again. */
  isClosed = false;
  private draft?: Draft<FormDraft>;
  /** The books that it belongs to, and the day on which something was first entered in a new one. */
  private periodAndDay: StartOfWork;
  /** As the server or the definition gave them. */
  private pages: Page[] = [];
  private mode: FormModel['mode'];
  private isCopy: boolean;
  private row: Values;

  constructor(
    readonly def: FormDefinition,
    readonly props: FormOpenProps,
    private appWithoutCancel: AppServices,
    /** `stays`: the opener is answered, and something is still to be asked here. */
    private readonly close: (answer?: SavedRecord, stays?: boolean) => void,
  ) {
    this.app = this.cancellableCalls.wrapServices(appWithoutCancel);
    this.periodAndDay = { period: props.donem_kodu ?? Number(data.donem_kodu) };
    const { isDataCopy = false } = props;
    const mod = def.viewOnly ? 'View' : (props.mod ?? 'New');
    this.isCopy = mod === 'Copy' || (isDataCopy && mod === 'Modify');
    this.mode = this.isCopy ? 'Modify' : mod === 'New' || mod === 'Modify' ? mod : 'View';
    this.row = props.data ?? {};
  }

  get title(): string {
    return this.props.title ?? this.def.title;
  }

  private get templateName(): string {
    const { template, otherTemplates, code } = this.def;
    const { templateType } = this.props;
    if (otherTemplates?.includes(templateType)) return templateType;
    return isServerTemplate(template) ? template[0] : code;
  }

  private get formTarget(): FormTarget {
    const screenParams = this.props.parameters ?? {};
    const key = this.def.recordKey ? this.def.recordKey(this.row, screenParams) : this.row._key;
    return { key: keyOf(key), row: this.row, screenParams, isCopy: this.isCopy };
  }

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

  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }

  /** After a failure, or when an answer is overdue. */
  retry = (): void => {
    if (this.isFetching || this.stage.get().at === 'failed') return void this.load(this.createDraftToAdd);
    // The form has come, and only what an earlier visit has left is still looked for.
    this.cancellableCalls.cancelAll();
    this.cancellableCalls.resume();
  };

  load(since?: typeof this.createDraftToAdd): Promise<void> {
    return showWhenLoaded(this.stage, this.fetchAndShow(since), () => {
      // What is to be added to the record is still in hand.
      if (since) return;
      this.draft?.release();
      this.draft = undefined;
    });
  }

  private async fetchAndShow(since?: typeof this.createDraftToAdd): Promise<void> {
    const loadNumber = ++this.loadCount;
    this.createDraftToAdd = since;
    this.stage.set({ at: 'loading' });
    if (!since) void this.draft?.delete();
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
    const left = since
      ? undefined
      : this.savesDrafts
        ? await offerDrafts<FormDraft>(app, this.draftKind, {
            fiscalPeriod: Number(this.periodAndDay.period),
            belongsHere: head => this.isForThisRecord(head),
            restoresSentWithoutAsking: this.def.isOnce,
            // Whoever is at the next customer doesn't wait for the answer that the one before is still owed.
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
    if (left === 'left') return this.close();
    const { draft } = this;
    this.useDraft(left?.draft);
    this.unconfirmedSave.set(left?.head.sent);
    this.periodAndDay.begun = left?.head.begun;
    if (left?.head.sent) this.switchPeriod(left.head.period);
    this.pages = template.reply.result as Page[];
    const stored = resultOf(record) ?? {};
    await this.createAndShowForm(stored, since?.(stored) ?? left);
    if (duplicates.length) void this.showDuplicates(this.form!, duplicates);
    if (!since) return;
    // Until the changes are kept with the record that they belong to, the copy stays with which they were begun.
    this.saveDraft();
    await this.draft?.waitUntilWritten();
    await draft?.delete();
  }

  /** What may be stored in other books is looked for there, and goes on there. */
  private switchPeriod(period: number | undefined): void {
    if (period === this.periodAndDay.period) return;
    this.periodAndDay.period = period;
    this.appWithoutCancel = servicesForPeriod(this.appWithoutCancel, period);
    this.app = this.cancellableCalls.wrapServices(this.appWithoutCancel);
  }

  private async fetchRecord(get = apiMethodsOf(this.def).read): Promise<CallOutcome> {
    if (!get) return createDoneOutcome(this.row);
    const outcome = await (typeof get === 'string'
      ? this.app.callServer(get, { key: this.formTarget.key })
      : get(this.formTarget, this.app.callServer));
    // Somebody may have deleted it: the list below reads its rows again.
    if (outcome.state === 'refused') savedChanges.reloadLists();
    return outcome;
  }

  private sendRecord(form: FormModel, body: Values): Promise<CallOutcome> {
    const { add, change = add, copy = add } = apiMethodsOf(this.def);
    const way: WriteCall = form.isCopy ? copy : form.isNew ? add : change;
    if (this.cancellableCalls.areCancelled) return Promise.resolve({ state: 'unknown', unsent: true });
    const { callServer } = this.appWithoutCancel;
    const answer = typeof way === 'string' ? callServer(way, { kart: body }) : way(body, form, callServer);
    const { draftPurpose } = this;
    const end = () => unansweredSaves.get(draftPurpose) === answer && unansweredSaves.delete(draftPurpose);
    unansweredSaves.set(draftPurpose, answer);
    answer.then(end, end);
    return this.cancellableCalls.waitOrCancel(answer, { state: 'unknown' });
  }

  /** Looks for what was sent, after the call that sent it has ended. */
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

  // ---- the copy on the device ----------------------------------------------------------------------

  /** Reports and the like are asked for anew. */
  private get savesDrafts(): boolean {
    return this.mode !== 'View' && this.def.leaveQuestion !== 'never';
  }

  /**
   * Copies of new records stand together: what was sent for one customer is looked for at the next one, too. What only its own
   * opener can look for stands alone.
   */
  private get draftKind(): string {
    const { findSent: find } = apiMethodsOf(this.def);
    return find || hasKey(this.formTarget.key)
      ? this.draftPurpose
      : toJson([this.def.code, this.templateName]);
  }

  /** The copy belongs to the same record, or to a new one for the same purpose. */
  private get draftPurpose(): string {
    const { key, screenParams, isCopy } = this.formTarget;
    const purpose = Object.entries(screenParams).map(
      ([name, value]) => [name, keyText(keyOf(value))] as const,
    );
    // Dates are left out: the copy shall be found again on the next day.
    const lasting = purpose.filter(([, text]) => text && !/^\d{4}-\d\d-\d\d/.test(text));
    const record = hasKey(key) ? [keyText(key), isCopy] : lasting.sort();
    return toJson([this.def.code, this.templateName, record]);
  }

  private isForThisRecord = ({ purpose }: FormDraft): boolean => purpose === this.draftPurpose;

  private useDraft(draft = this.savesDrafts ? Draft.start<FormDraft>(this.draftKind) : undefined): void {
    this.draft = draft;
    if (draft) draft.onStorageChange = isKept => showStorageState(this.app, isKept);
  }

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

  /**
   * Whether the copy on the device stays when the form is left: the record may be stored, or the copy was still being
   * brought back.
   */
  private get keepsDraftOnClose(): boolean {
    return !!this.unconfirmedSave.get() || !this.form;
  }

  private tellRecovered = async (found: Values, head: FormDraft): Promise<void> => {
    const text = [translate._(FOUND_STORED), head.about, this.def.describeUnfinished?.(head.typed.values)]
      .filter(Boolean)
      .join('\n');
    await this.app.askUser('Kaydet', text, ['Tamam'], 'Success');
    if (this.isForThisRecord(head)) this.props.onRecoveredRecord?.(found._key);
  };

  /** Called when the form's screen is gone: all screens were closed at once, or this one broke. */
  onScreenClosed(componentId: string): void {
    // Answers that come after the form was closed are ignored: there is no screen to ask the user.
    if (!navigation.isOpen(componentId)) {
      this.loadCount++;
      // What an earlier visit has left is free again for the next one, which else would find nothing.
      if (!this.form) this.cancellableCalls.close();
    }
    if (this.draft) settleDraftOnClose(this.draft, componentId, this.keepsDraftOnClose);
  }

  private async createAndShowForm(read: Values, draft?: DraftState<FormDraft>): Promise<void> {
    const { def, app, isCopy, mode, pages } = this;
    const fitted = def.convertRecord ? await def.convertRecord(read, app) : read;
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
    // First the form does what it does for every new record, then the user's own values are put back over that.
    const goesOn = draft && !lock;
    if (goesOn) {
      await form.runOpeningRules();
      await restoreFormDraft(form, draft);
    }
    form.revision.watch(this.saveDraft);
    form.editCount.watch(this.saveDraft);
    if (def.leaveQuestion === 'always' && form.isNew) form.markAsChanged();
    this.stage.set({ at: 'ready', form });
    if (goesOn) void finishRestoring(app, form, draft, this.page);
    if (lock) void app.askUser(lock[1], lock[2], ['Tamam'], 'Warning');
    if (goesOn) return;
    form.runRulesForCopyDate();
    await form.runOpeningRules();
  }

  /** A new day has begun. A new record is of that day if nothing was entered in it before. */
  followNewDay = async (): Promise<void> => {
    const { form, periodAndDay } = this;
    const isOlder = () => !form?.isNew || (form.hasUnsavedChanges && periodAndDay.begun !== today());
    if (isOlder()) return;
    const pages = resultOf(await this.fetchPages()) as Page[] | undefined;
    if (form !== this.form || isOlder()) return;
    const given = (pages ?? []).flatMap(({ alanlar }) =>
      alanlar.map(field => [valueName(field.fieldname), field.default]),
    );
    form!.moveToNewDay(Object.fromEntries(given));
  };

  /** What has gone out is looked for as it was, so its time stands still. */
  refreshClockValues = (): void => {
    if (this.def.followsClock && this.form?.isNew && !this.unconfirmedSave.get())
      this.form.resetInitialValues();
  };

  private findLock = (form: FormModel) =>
    this.def.locks?.find(([when, , , copies]) => (!this.isCopy || copies) && when(form));

  /** Reads the record again, to be changed: what keeps one from that counts here too. */
  switchToEdit(): Promise<void> {
    this.mode = 'Modify';
    return this.load();
  }

  private async closeOrLoad(form: FormModel): Promise<void> {
    const { closeForm, recordToLoad, askToStay } = form.closeOrLoadRequest.get()!;
    if (closeForm) return this.close();
    await this.saving.until(isSaving => !isSaving);
    // Once it is stored, the next one has taken its place.
    const back = form === this.form && (await askToStay?.());
    if (back) for (const [name, value] of Object.entries(back)) form.setAsForm(name, value);
    else {
      this.row = recordToLoad!;
      if (this.mode === 'New') this.mode = 'Modify';
      await this.load();
    }
  }

  /** One save at a time, until the server has answered. Only its yes closes the form and forgets the input. */
  async save(pressedButton?: string): Promise<void> {
    const { form, app, def } = this;
    if (!form || this.isClosed || this.saving.get() || this.isAsking || form.isReadOnly.get()) return;
    this.saveConfirmation.confirmed = undefined;
    await runSave(app, this, async () => {
      // Opened yesterday and filled in before anybody has told it of the new day.
      if (hasDayChanged()) await checkForNewDay().then(this.followNewDay);
      this.refreshClockValues();
      // After a save without an answer we first look whether the record is stored. The checks come later: they would
      // find the stored record and refuse this one as a duplicate.
      const isChecked = !this.unconfirmedSave.get();
      const stop = isChecked
        ? await findSaveBlocker(form, def, servicesForForm(app, form))
        : findInvalidField(form);
      if (stop) showSaveBlocker(app, this, stop);
      else if (!isChecked || (await this.confirmSave(form)))
        await this.sendAndFinish(form, isChecked, pressedButton);
    });
  }

  /** `drawn`: it goes for the second time, with this new number. */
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
      // Without a call that changes it, what has just been added would be added once more.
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
    // It may be stored, or was refused for what a colleague has done: lists read their rows again.
    if (result.state !== 'unsent') savedChanges.reloadLists();
    const isRefused = result.state === 'refused' && form.storedKey === undefined;
    const number = (isRefused && (await this.replaceTakenNumbers(form))) || newNumberText;
    // Only once: the refusal may have another reason, and some servers give a new number to every call. A copy may have had the
    // number of its source, which its user has to hear of first.
    if (number && !newNumberText && form.isNew && !this.unconfirmedSave.get())
      return this.sendAndFinish(form, true, pressedButton, number);
    this.problem.set([failureText(result), number].filter(Boolean).join(' '));
  }

  /**
   * The number that was drawn when the form opened may be what is refused, because a colleague has used it since. One that the
   * user has typed stays. Answers what there is to say of a new one.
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

  private sentBody: Values = {};

  private checkAndSend(form: FormModel, isChecked: boolean): Promise<SendResult> {
    const { app, def } = this;
    const isNew = form.storedKey === undefined;
    return sendOnce<SentForm>({
      earlierTry: this.unconfirmedSave.get(),
      prepare: async () => {
        // Before others' changes are looked for: more of them can come while this asks.
        if ((await def.confirmStillValid?.(form, servicesForForm(app, form))) === false) return undefined;
        for (let isDue = !isChecked; ; isDue = false) {
          const news = isNew ? 'none' : await this.mergeStoredRecord(form);
          if (!news) return undefined;
          if (!isDue && news === 'none') break;
          // A colleague's changes can alter prices and what may be stored, so the checks run again. While they ask
          // the user something, more can change: hence the loop.
          const stop = await findSaveBlocker(form, def, servicesForForm(app, form));
          if (stop) {
            showSaveBlocker(app, this, stop);
            return undefined;
          }
          // The total may differ from the one that the user has agreed to.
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
   * Reads the stored record again and takes over what colleagues have changed since the form was opened. Undefined:
   * nothing can be sent now.
   */
  private async mergeStoredRecord(form: FormModel): Promise<'some' | 'none' | undefined> {
    const { app, def } = this;
    const { read: get, readLatest = get === `${methodStem(def.api)}_getir` && get } = apiMethodsOf(def);
    // Without a call that reads the stored record as it is, there is nothing to compare.
    if (!readLatest) return 'none';
    const outcome = await this.fetchRecord(readLatest);
    const read = resultOf(outcome) as Values | undefined;
    const isUnsent = outcome.state === 'unknown' && outcome.unsent;
    if (!read)
      this.problem.set(
        isUnsent ? failureText({ state: 'unsent' }) : failureReason(outcome, CURRENT_STATE_UNREADABLE),
      );
    const now = read && def.convertRecord ? await def.convertRecord(read, app) : read;
    const theirs = now && (await resolveConflicts(app, form, now));
    if (!theirs) return undefined;
    const changed = form.rebaseOnto(now, theirs) ? 'some' : 'none';
    // Asked again whether to save, he would take it for a yes to what he has just let go, such as an approval.
    if (theirs.size && !form.hasChangesToSave) {
      app.showMessage(CHANGE_DROPPED, 'Warning');
      await this.draft?.delete();
      savedChanges.reloadLists();
      this.close();
      return undefined;
    }
    // Meanwhile the record may have become one that can't be changed, such as by being booked.
    const lock = this.findLock(form);
    if (lock) this.problem.set(translate._(lock[2]));
    return lock ? undefined : changed;
  }

  /**
   * An earlier try turns out to be stored, and the user has changed something since: stores that as a change of the
   * record.
   */
  private async addChangesToStored(form: FormModel, record: Values, pressedButton?: string): Promise<void> {
    const sent = this.unconfirmedSave.get()!;
    // One that its user has recognised by its row in the list came without its lines: they would be added once more.
    const isWhole = form.linesFields.every(linesField => linesField in record);
    await this.draft?.waitUntilWritten();
    this.row = record;
    this.mode = 'Modify';
    this.isCopy = false;
    await this.load(stored => createDraftOfLaterChanges(form, isWhole ? record : stored, sent));
    if (this.form?.isReadOnly.get()) this.problem.set(translate._(STORED_BUT_LOCKED));
    else if (this.form) {
      this.app.showMessage(ADDING_LATER_CHANGES, 'Warning');
      await this.sendAndFinish(this.form, false, pressedButton);
    }
  }

  private async showDuplicates(form: FormModel, made: readonly Values[]): Promise<void> {
    savedChanges.reloadLists();
    if (await askToOpenDuplicates(this.app, form, made)) this.openNewestRecords(form);
  }

  /** What the user reads before it goes out. */
  confirmationLines = (): Promise<ConfirmationLine[]> =>
    formConfirmationLines(this.form!, this.title, this.def.confirmationRules, this.periodAndDay.period);

  private readonly saveConfirmation = new SaveConfirmation(
    () => this.app,
    async () => ({ lines: await this.confirmationLines() }),
    // An amount that a colleague has taken out isn't named any more.
    (read, now) => (now.lines.length < read.lines.length ? [] : undefined),
  );
  private async confirmSave(form: FormModel): Promise<boolean> {
    const { alertApproveParams: given } = this.props.alertParams ?? {};
    const { saveQuestion: own } = this.def;
    const question = typeof own === 'function' ? await own(form, this.app) : undefined;
    if (own === false || question === false || given?.shouldPopUp === false) return true;
    return this.saveConfirmation.confirm(
      question ?? [given?.title ?? SAVE_QUESTION.title, given?.subject ?? SAVE_QUESTION.subject],
      own === 'onlyWithWarnings',
    );
  }

  /** Where the user can see whether it is stored. */
  listScreenFor(form: FormModel): string | undefined {
    const { listScreen = this.def.code.replace(/1$/, '0'), code } = this.def;
    const name = typeof listScreen === 'function' ? listScreen(form) : listScreen;
    return name !== code && isRegistered(name) ? name : undefined;
  }

  /**
   * Opens the list of such records above the form, the newest first, with the amount that tells them apart. The form
   * keeps what was typed.
   */
  openNewestRecords(form = this.form!): void {
    const screen = this.listScreenFor(form);
    const newest = ['_cdate', ...form.amountFields.slice(0, 1)];
    if (screen)
      void this.app.openScreen(screen, { screenName: screen, newest, ...this.def.listProps?.(form) });
  }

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
    // What he has just agreed to tells it best.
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
    // The record is stored: whatever happens from here on, the form must not offer to store it again.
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
   * Stores one more record like the last, with other values. It goes the same way as a single one, so it is as safe.
   */
  private async saveAnotherLike(form: FormModel, others: Values, pressedButton?: string): Promise<void> {
    const alike = createFormDraft(form);
    Object.assign(alike.head.typed.values, others);
    this.row = this.props.data ?? {};
    this.useDraft();
    await this.createAndShowForm({}, alike);
    await this.sendAndFinish(this.form!, true, pressedButton);
  }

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

  private async confirmLeave(): Promise<boolean> {
    const free =
      this.def.leaveQuestion === 'never' || this.props.alertParams?.alertCancelParams?.shouldPopUp === false;
    this.isAsking = true;
    const leaves = await confirmLeave(this.app, this.form, free);
    this.isAsking = false;
    return leaves;
  }

  /** Back key, back button and close button are one request. */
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

const isServerTemplate = (template: FormDefinition['template']): template is [string, string] =>
  Array.isArray(template) && typeof template[0] === 'string';

const hasResult = (outcome: CallOutcome): boolean =>
  outcome.state === 'done' && typeof outcome.reply.result === 'object' && outcome.reply.result !== null;

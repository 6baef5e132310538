import { hasKey, keyOf } from '@/core/keys';
import { checkForNewDay, hasDayChanged } from '@/core/newDay';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { collectTexts, failureReason, resultOf, type WsReply } from '@/core/webservice';
import { showMayBeSaved } from '@/framework/drafts/offerDrafts';
import {
  type ConfirmationLine,
  collectConfirmationLines,
  confirmationTexts,
} from '@/framework/question/confirmationRules';
import { SAVE_QUESTION, SaveConfirmation } from '@/framework/question/saveConfirmation';
import { failureText, type SendResult, savedMessage, sendOnce } from '@/framework/sending/sendOnce';
import { fetchNextNumber } from '@/ui/lookup/NuvKeyEdit';
import { formConfirmationLines } from './formConfirmation';
import type { FormModel } from './formModel';
import {
  confirmLeave,
  findInvalidField,
  findLock,
  findSaveBlocker,
  runSave,
  servicesForForm,
  showSaveBlocker,
} from './formSteps';
import { FOUND_STORED, LoadedForm, type SavedRecord } from './loadedForm';
import { apiMethodsOf } from './openedRecord';
import { askWhichRecord, recordName, resolveConflicts } from './recordQuestions';
import { createRequestBody } from './requestBody';
import {
  createDraftOfLaterChanges,
  createSentForm,
  isStoredTwiceIfResent,
  isUnchangedSinceSent,
  methodStem,
  type SentForm,
} from './sentForm';
import { numberSeriesOf, valueName } from './template';
import type { Maybe, Values } from './types';

export const CURRENT_STATE_UNREADABLE =
  'Kaydın son durumu okunamadı, hiçbir şey gönderilmedi. Girdikleriniz duruyor; tekrar kaydedin.';
const CHANGE_DROPPED = 'Değişikliğiniz kaydedilmedi, sunucudaki kaldı.';
export const AFTER_SAVE_FAILED = 'Kaydedildi, ancak sonrası tamamlanamadı:';
const STORED_BUT_LOCKED =
  'Önceki denemeniz kaydedilmiş, ama artık değiştirilemiyor: son değişiklikleriniz içinde değil.';
export const ADDING_LATER_CHANGES =
  'Önceki denemeniz kaydedilmiş; son değişiklikleriniz şimdi ona ekleniyor.';

/** An open form with all that it does with the server and the device. Here it is saved and left by the user. */
export class OpenForm extends LoadedForm {
  readonly problem = new Observable<string>('');
  /** The record is stored and the form is about to close. Pressing "Kaydet" again must not store it again. */
  isClosed = false;
  private isAsking = false;
  /** What was sent last. */
  private sentBody: Values = {};

  /**
   * Checks the form, asks the user to confirm, sends the record and closes the form. Stays open with all input if a
   * check fails, he doesn't agree, or the server refuses or doesn't answer, and shows the reason. After a save without
   * an answer, the next one first looks whether that was stored. Does nothing in view mode or during another save.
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
      send: () =>
        this.record.send(form, this.sentBody, this.appWithoutCancel.callServer, this.cancellableCalls),
      find: (sent, isStored) =>
        this.record.findUnconfirmed(sent, form.storedKey, isStored, app.callServer, this.cancellableCalls),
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
    const outcome = await this.record.fetch(app, readLatest);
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
    const lock = findLock(form, def);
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
    await this.loadStored(record, stored =>
      createDraftOfLaterChanges(form, hasAllLines ? record : stored, sent),
    );
    if (this.form?.isReadOnly.get()) this.problem.set(translate._(STORED_BUT_LOCKED));
    else if (this.form) {
      this.app.showMessage(ADDING_LATER_CHANGES, 'Warning');
      await this.sendAndFinish(this.form, false, pressedButton);
    }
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
   * Asks the user whether to save, showing him what would be saved. Returns true without asking if `saveQuestion` wants
   * no question for this record, or if he has agreed to the same since he pressed "Kaydet".
   */
  private async confirmSave(form: FormModel): Promise<boolean> {
    const { saveQuestion: own } = this.def;
    const question = typeof own === 'function' ? await own(form, this.app) : undefined;
    if (own === false || question === false) return true;
    return this.saveConfirmation.confirm(question ?? SAVE_QUESTION, {
      onlyWithWarnings: own === 'onlyWithWarnings',
    });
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
    if (next === 'newRecord') return this.loadNew();
    // Without checks and without a question. If it can't be saved, the form stays open with it and shows the reason.
    await this.showAnotherLike(form, next);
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
   * Asks the user whether unsaved changes may be lost. Returns true without asking if there are none, or if the form
   * never asks.
   */
  private async confirmLeave(): Promise<boolean> {
    this.isAsking = true;
    const leaves = await confirmLeave(this.app, this.form, this.def.leaveQuestion === 'never');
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

import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { failureReason, resultOf } from '@/core/webservice';
import { findSaveBlocker, servicesForForm, showSaveBlocker } from '@/framework/form/formSteps';
import { CURRENT_STATE_UNREADABLE } from '@/framework/form/openForm';
import { type Confirmable, SAVE_QUESTION, SaveConfirmation } from '@/framework/question/saveConfirmation';
import { failureText } from '@/framework/sending/sendOnce';
import { describeChangesSince } from './describeChanges';
import type { Row } from './editingSession';
import type { SessionRecord } from './sessionRecord';

/** The record as the user has confirmed it. */
interface ConfirmedRecord extends Confirmable {
  document: Row;
  version: string;
}

/**
 * What has to be right before a record is sent: its fields, that the user has confirmed it, and that he has seen what a
 * colleague has changed. Each kind of record calls them in its `prepareSave`.
 */
export class SaveChecks {
  readonly saveConfirmation: SaveConfirmation<ConfirmedRecord>;

  /**
   * Prepares the checks before a save of this record. Nothing is read, checked or asked before one of the methods is
   * called.
   */
  constructor(
    private readonly record: Pick<
      SessionRecord<any, any, any>,
      | 'app'
      | 'props'
      | 'session'
      | 'form'
      | 'page'
      | 'saving'
      | 'problem'
      | 'scanQueue'
      | 'doubledCalls'
      | 'rebuilder'
      | 'confirmationLines'
      | 'storedKey'
      | 'versionStampOf'
      | 'lockReason'
      | 'confirmSourceUnchanged'
    >,
  ) {
    this.saveConfirmation = new SaveConfirmation(
      () => record.app,
      async () => {
        const lines = await record.confirmationLines();
        const { version, document = {} } = record.session;
        return { lines, version, document };
      },
      ({ document }) => describeChangesSince(document, record.session, record.form!),
    );
  }

  /**
   * Runs the form's checks before a save, such as required fields; some ask the user or the server. Returns false after
   * showing the user the first problem. Saves nothing.
   */
  readonly checkFields = async (): Promise<boolean> => {
    const { record } = this;
    const form = record.form!;
    const blocker = await findSaveBlocker(form, form.def, servicesForForm(record.app, form));
    if (blocker) showSaveBlocker(record.app, record, blocker);
    return !blocker;
  };

  /**
   * Asks the user whether to save, and again, with what is new, if the record has changed since he agreed. Returns true
   * without asking if it is still as he has confirmed it, false if he doesn't agree. Saves nothing.
   */
  readonly confirmSave = async (): Promise<boolean> => {
    const { saveConfirmation } = this;
    const isStillConfirmed = saveConfirmation.confirmed?.version === this.record.session.version;
    return isStillConfirmed || saveConfirmation.confirm(SAVE_QUESTION);
  };

  /**
   * Call it last before a payment or save. Waits for lost answers, takes over what a colleague has changed in the
   * stored record, and asks the user to confirm again if anything is new since he did. Returns false if he doesn't
   * agree or leaves a question, or after telling him why nothing can be sent now, such as a record that was locked
   * meanwhile.
   */
  readonly confirmLatestState = async (): Promise<boolean> => {
    const { record } = this;
    const { session, scanQueue, problem, rebuilder } = record;
    for (;;) {
      if (!(await session.syncWithServer()) && !session.state.ended) {
        problem.set(failureText({ state: 'unsent' }));
        return false;
      }
      await record.doubledCalls.corrections;
      // Codes that were added after all are shown as lines, where the user can delete them.
      for (const { id, entry } of scanQueue.codes.get())
        if (session.wasCarriedOut(entry)) scanQueue.remove(id);
      if (!(await rebuilder.ensureSession()) || !(await this.confirmSave())) return false;
      if (!record.storedKey) return record.confirmSourceUnchanged();
      const stored = await session.fetchStoredRecord();
      const current = resultOf(stored);
      const reason = current ? record.lockReason(current) : failureReason(stored, CURRENT_STATE_UNREADABLE);
      if (!current || reason) {
        if (stored.state !== 'unknown') savedChanges.reloadLists();
        problem.set(translate._(reason!));
        return false;
      }
      if (record.versionStampOf(current) === record.versionStampOf(session.documentAtOpen!))
        return (await rebuilder.resolveConflicts()) && record.confirmSourceUnchanged();
      // A colleague can change it again while the user reads the question, so check again.
      if (!(await rebuilder.rebuild({ changedByColleague: true }))) return false;
    }
  };
}

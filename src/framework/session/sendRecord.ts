import { hasKey, keyOf } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import type { WsReply } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import { clearMessageWhenFilled } from '@/framework/form/formSteps';
import { AFTER_SAVE_FAILED } from '@/framework/form/openForm';
import { askWhichRecord } from '@/framework/form/recordQuestions';
import { failureText, type SendResult, sendOnce } from '@/framework/sending/sendOnce';
import type { Row } from './editingSession';
import { showMissingCodes } from './missingCodes';
import { describeSentRecord, fetchSentRecord, type SentRecord } from './sentRecord';
import type { SessionRecord } from './sessionRecord';

type AnyRecord = SessionRecord<any, any, any>;

/**
 * Lets the user confirm the record, and sends it. Once it is stored, does what follows a save, such as printing, and
 * closes the screen; else the screen stays open and shows why, without a message if the user has stopped. If an earlier
 * try turns out to be stored, sends only what was changed since, if this kind of record can, else nothing.
 */
export async function sendAndFinish(record: AnyRecord, form: FormModel): Promise<void> {
  const { problem } = record;
  const result = await sendRecordOnce(record, form);
  if (result.state === 'stopped') return;
  if (result.state === 'stored') {
    const goesOn = result.isEarlierTry && (await record.saveLaterChanges(form, result.reply.result));
    return goesOn ? undefined : finishSave(record, form, result.reply, result.recoveredRecord);
  }
  problem.set(failureText(result));
  // It may be stored, or was refused because of a colleague's change: lists have to be reloaded.
  if (result.state !== 'unsent') savedChanges.reloadLists();
  if (result.state !== 'refused') return;
  // The message disappears when its field is filled: only if it is about one thing.
  if (result.reasons.length === 1) clearMessageWhenFilled(form, problem);
  await record.onSaveRefused(result.reply, result.reasons);
}

/**
 * Checks the record, lets the user confirm it, and sends it so that it is stored once at most, also after a lost answer
 * or a new login. Returns whether it is stored, refused, not sent, unknown, or stopped by the user or a check. Closes
 * nothing; the caller shows a failure.
 */
function sendRecordOnce(record: AnyRecord, form: FormModel): Promise<SendResult> {
  const { app, draftWriter, rebuilder, unconfirmedSave } = record;
  const { saveConfirmation, confirmSave } = record.saveChecks;
  let prepared: Row | undefined;
  const describeSent = () => ({
    ...describeSentRecord(record, prepared!),
    form: record.formSnapshot(form),
  });
  const prepare = async () => {
    prepared = await record.prepareSave(form);
    return prepared && describeSent();
  };
  return sendOnce<SentRecord>({
    earlierTry: unconfirmedSave.get(),
    prepare: async () => ((await rebuilder.ensureSession()) ? prepare() : undefined),
    notePending: async sent => {
      unconfirmedSave.set(sent);
      draftWriter.save();
      await draftWriter.draft?.waitUntilWritten();
    },
    send: () => record.sendSave(prepared!),
    prepareAfterNewLogin: async () => {
      const { confirmed } = saveConfirmation;
      if (!(await rebuilder.ensureSession()) || !(await confirmSave())) return undefined;
      // A payment or signature counts only for the record that was confirmed then.
      return saveConfirmation.confirmed === confirmed ? describeSent() : prepare();
    },
    find: sent => fetchSentRecord(record, sent),
    listMethod: record.listMethod,
    askWhichRecord: like => askWhichRecord(app, like, found => record.describeFound(found)),
  });
}

/**
 * Does what follows a successful save: reloads lists, tells the user which scanned codes aren't in the record, deletes
 * the draft, does what this kind of record adds (such as printing), and closes the screen. If one of these fails, tells
 * him and closes all the same. `recoveredRecord`: the record as found on the server, if there was no answer; he is told
 * so first.
 */
async function finishSave(
  record: AnyRecord,
  form: FormModel,
  reply: WsReply<any>,
  recoveredRecord?: Row,
): Promise<void> {
  const { props } = record;
  const key = reply.key ?? keyOf(reply.result) ?? record.storedKey;
  savedChanges.reloadLists();
  if (hasKey(key) && props.parameters?.isCallbackActive)
    navigation.closeWithAnswer(props.componentId, { key }, { staysOpen: true });
  // No draft from here on: it would be offered again, and stored a second time.
  record.isClosed = true;
  try {
    // The draft is deleted after the message. If the app is closed before, the next visit finds the record and does
    // what follows a save.
    if (recoveredRecord) await record.showRecoveredRecord(recoveredRecord, record.unconfirmedSave.get()!);
    // Codes scanned during the save: the user hasn't decided to leave these out.
    const missingCodes = record.scanQueue.codes.get().filter(scan => !scan.leftOut);
    if (missingCodes.length) await showMissingCodes(record, missingCodes);
    await record.draftWriter.draft?.delete();
    await record.afterSave(form, reply, key);
  } catch (error) {
    console.error(error);
    record.app.showMessage(`${translate._(AFTER_SAVE_FAILED)} ${(error as Error).message}`, 'Error');
  }
  record.closeScreen();
}

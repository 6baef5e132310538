import { data } from '@/core/data';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { ServiceStep } from '@/core/records/service';
import type { Linked } from '@/core/records/values';
import { translate } from '@/core/translate';
import { type AppServices, confirmRemoval } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';
import { fetchRequestState } from '@/framework/sending/sendOnce';
import { STEP } from './fields';
import { fetchRow } from './serviceFormRow';
import {
  type AskForSignature,
  cleanUpSignature,
  createDraftUpdater,
  type PendingSignature,
  SHORT_CALL,
  SIGNATURE_DRAFT,
  SIGNATURE_TITLE,
  signAndSend,
  startSignatureDraft,
} from './signature';

const UNSIGNED = 'Servis formu kaydedildi, ancak imzası yok.';
const UNSENT = 'İmza sunucuya ulaşmadı. İmza duruyor: servis formu listesini yeniden açtığınızda gönderilir.';
const SIGNED_LATER = 'İmza bekliyor: formu açıp kaydettiğinizde alınır.';

/** Why a form has no signature: the customer hasn't signed, or his signature may not have reached the server. */
type SigningFailure = 'unsigned' | 'unsent';

/**
 * Lets the customer sign if he hasn't yet, and sends the signature once. Returns undefined if the form has its
 * signature now, or needs none any more: then the draft is deleted. Else returns why it has none, and the caller asks
 * the user what to do. If the server refuses the image, shows why and forgets it: the next call lets the customer sign
 * again.
 */
async function trySigning(
  app: AppServices,
  askForSignature: AskForSignature,
  signature: PendingSignature,
  draft: Draft<PendingSignature>,
): Promise<SigningFailure | undefined> {
  const updateDraft = createDraftUpdater(signature, draft);
  const result = await signAndSend(app, askForSignature, signature, updateDraft);
  if (result?.state === 'refused') {
    app.showMessage([...result.reasons], 'Error');
    await cleanUpSignature(app, { ...signature }, 0);
    await updateDraft({ png: undefined, sent: undefined });
  }
  if (result?.state === 'refused' || result?.state === 'stopped') return 'unsigned';
  if (result && result.state !== 'stored') return 'unsent';
  if (result?.reply.msg) app.showMessage(result.reply.msg, 'Success');
  void cleanUpSignature(app, signature, result ? 1 : 0, draft);
  return undefined;
}

/**
 * Lets the customer sign a form that was just saved, and sends that. As long as it fails, the user chooses: try again;
 * later (an image that was given stays on the device and is sent when the list of service forms is opened next); or
 * delete the form from the server, which he has to confirm. Shows all results. If the login ends, returns without a
 * question, and the list goes on after the next login. `toSign`: form, step and content.
 */
export async function signSavedForm(
  app: AppServices,
  askForSignature: AskForSignature,
  toSign: PendingSignature,
): Promise<void> {
  const signature: PendingSignature = { ...toSign, unseen: true };
  const draft = startSignatureDraft();
  const updateDraft = createDraftUpdater(signature, draft);
  await updateDraft();
  for (;;) {
    const failure = await trySigning(app, askForSignature, signature, draft);
    if (!failure) return;
    if (!data.session_id) return draft.release();
    const [retryButton, reason] = failure === 'unsent' ? ['İmzayı Gönder', UNSENT] : ['İmzala', UNSIGNED];
    const question = `${signature.about}\n${translate._(reason)}`;
    const answer = await app.askUser(
      SIGNATURE_TITLE,
      question,
      [retryButton, 'Sonra', 'Formu Sil'],
      'Warning',
    );
    if (answer === retryButton) continue;
    // Ask again, because the button is next to the one for signing, and deletes everything that was entered.
    const mayDelete = answer === 'Formu Sil' && (await confirmRemoval(app, signature.about));
    if (!mayDelete) return postponeSigning(app, failure, draft);
    const deletion = await app.callServer('shy_servisformu_sil', {
      key: keyText(signature.form),
      params: '',
    });
    // Without an answer the list tells whether the form was deleted.
    if (
      deletion.state === 'done' ||
      (!signature.unseen && (await fetchRow(app, signature.form, SHORT_CALL)) === null)
    ) {
      const explanation = translate._('İmza alınamadığı için servis formu silinmiştir!');
      app.showMessage(
        [deletion.state === 'done' && deletion.reply.msg, explanation].filter(Boolean).join(' '),
        'Warning',
      );
      return draft.delete();
    }
    app.showMessage('Servis formu silinemedi, imzasız duruyor.', 'Error');
  }
}

/**
 * Leaves a signature for later, in its draft. An image that hasn't reached the server is sent when the list of service
 * forms is opened next. If the customer hasn't signed, tells the user so: he is only asked again after the app was
 * closed, or when the form is saved again.
 */
function postponeSigning(app: AppServices, failure: SigningFailure, draft: Draft<PendingSignature>): void {
  if (failure === 'unsent' || !data.session_id) draft.release();
  else app.showMessage(SIGNED_LATER, 'Warning');
}

/**
 * Asks the user whether the customer can now sign a form that was saved some time ago, lets him sign, and sends that.
 * If `signature` has his image already, sends it without a question, unless he has to pay something else now. If the
 * user says no or the sending fails, the signature stays on the device for later, see `postponeSigning`.
 */
export async function signOlderForm(
  app: AppServices,
  askForSignature: AskForSignature,
  signature: PendingSignature,
): Promise<void> {
  const draft = startSignatureDraft();
  await createDraftUpdater(signature, draft)();
  await continueSigning(app, askForSignature, signature, draft);
}

/**
 * Does what `signOlderForm` says for a signature that is in this draft already. Deletes the draft when the form is
 * signed; else it stays for later.
 */
async function continueSigning(
  app: AppServices,
  askForSignature: AskForSignature,
  signature: PendingSignature,
  draft: Draft<PendingSignature>,
): Promise<void> {
  const askFirst: AskForSignature = async about => {
    const question = `${about}\n${translate._('Kaydedilen servis formu imza bekliyor.')}`;
    return (await app.askUser(SIGNATURE_TITLE, question, ['İmzala', 'Sonra'], 'Info')) === 'İmzala'
      ? askForSignature(about)
      : undefined;
  };
  const failure = await trySigning(app, signature.png ? askForSignature : askFirst, signature, draft);
  if (failure) postponeSigning(app, failure, draft);
}

/**
 * Goes on with all signatures that the device has stored, one after the other: sends them, deletes them from the server
 * if their form wasn't saved as it was signed, or asks the user whether the customer can sign now. Call it when the
 * list of service forms is opened.
 */
export async function finishPendingSignatures(
  app: AppServices,
  askForSignature: AskForSignature,
): Promise<void> {
  for (const { draft, head, state } of await Draft.findUnused<PendingSignature>(
    SIGNATURE_DRAFT,
    SIGNATURE_TITLE,
  )) {
    if (state === 'damaged') await draft.delete();
    else if (head.stays !== undefined) await cleanUpSignature(app, head, head.stays, draft);
    else if (hasKey(head.from)) await settleSignatureSentAhead(app, head, draft);
    else await continueSigning(app, askForSignature, head, draft);
  }
}

/**
 * Call it when a form was saved or has taken another step. `formBefore`: its key, and its step before that. Keeps or
 * deletes signatures that were sent at an earlier try to change the step, when nobody knew whether the form had taken
 * it. One for the step where the form was then stays on the server. One that was given to leave that step is deleted
 * there, because the form hadn't left it. Shows nothing.
 */
export async function cleanUpEarlierSignatures(
  app: AppServices,
  formBefore: { _key?: Key; [STEP]?: Key | Linked<ServiceStep> },
): Promise<void> {
  const stepBefore = keyOf(formBefore[STEP]);
  for (const { draft, head } of await Draft.findUnused<PendingSignature>(SIGNATURE_DRAFT, SIGNATURE_TITLE)) {
    const wasSentAhead = hasKey(head.from) && sameKey(head.form, formBefore._key);
    if (wasSentAhead && sameKey(head.from, stepBefore)) await cleanUpSignature(app, head, 0, draft);
    else if (wasSentAhead && sameKey(head.process, stepBefore)) await cleanUpSignature(app, head, 1, draft);
    else draft.release();
  }
}

/**
 * Finds out whether a form has taken the step for which its signature was sent in advance. If it has, or was deleted,
 * keeps the signature on the server; if not, deletes it there, tells the user, and waits until he has read that. As
 * long as the server can't tell, leaves the draft until the list is opened next.
 */
async function settleSignatureSentAhead(
  app: AppServices,
  signature: PendingSignature,
  draft: Draft<PendingSignature>,
): Promise<void> {
  const find = async () => {
    const row = await fetchRow(app, signature.form, { silent: true });
    return row === undefined ? undefined : { matches: row && sameKey(row[STEP], signature.from) ? [] : [{}] };
  };
  const { state } = await fetchRequestState(signature.sent ?? { at: 0 }, { find });
  if (state === 'unknown') return draft.release();
  await cleanUpSignature(app, signature, state === 'stored' ? 1 : 0, draft);
  const text = `${signature.about}\n${translate._('Süreç değişmedi, imzası geri alındı.')}`;
  if (state === 'missing') await app.askUser(SIGNATURE_TITLE, text, ['Tamam'], 'Warning');
}

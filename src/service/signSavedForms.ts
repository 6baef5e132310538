import { data } from '@/core/data';
import { hasKey, keyOf, keyText, type Row, sameKey } from '@/core/keys';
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

/** Why a form has no signature: the customer hasn't signed, or the signature hasn't reached the server. */
type SigningFailure = 'unsigned' | 'unsent';

/**
 * Lets the customer sign if he hasn't yet, and sends the signature. Returns undefined if the form has its signature
 * now, or needs none any more, else why it has none. If the server refuses the signature, shows why, and the customer
 * has to sign again. The caller shows other failures.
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
 * Lets the customer sign a form that was just saved. As long as that fails, the user chooses between trying again,
 * doing it later (see `postponeSigning`), and deleting the form from the server. Shows all failures. `toSign`: form,
 * step and content.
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
    // When the login has ended the login screen comes next: the list of service forms goes on after that.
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
 * Leaves a signature for later. One that wasn't sent is sent when the list of service forms is opened next. If the
 * customer hasn't signed, tells the user; he is only asked again after the app was closed, or when the form is saved
 * again.
 */
function postponeSigning(app: AppServices, failure: SigningFailure, draft: Draft<PendingSignature>): void {
  if (failure === 'unsent' || !data.session_id) draft.release();
  else app.showMessage(SIGNED_LATER, 'Warning');
}

/**
 * Lets the customer sign a form that was saved some time ago, after asking the user whether to do it now, and sends the
 * signature. If he has signed already, sends that without a question, unless the total has changed. What fails is left
 * for later, see `postponeSigning`.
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
 * Goes on with a signature that has a draft. Sends it if the customer has signed, else asks the user first whether to
 * let him sign now. If the total has changed since, he has to sign again. What fails is left for later, see
 * `postponeSigning`.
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
 * Goes on with all signatures that the device has stored, one after the other: sends them, deletes them from the
 * server, or lets the customer sign. Call it when the list of service forms is opened.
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
 * Call it when a form was saved or has taken another step. `rowBefore`: the form as it was before. Settles earlier
 * signatures that were sent before the form took their step, when nobody knew whether it would: keeps one for the step
 * where the form was, and deletes one that was given to leave that step, because the form was still there. Shows
 * nothing.
 */
export async function cleanUpEarlierSignatures(app: AppServices, rowBefore: Row): Promise<void> {
  const stepBefore = keyOf(rowBefore[STEP]);
  for (const { draft, head } of await Draft.findUnused<PendingSignature>(SIGNATURE_DRAFT, SIGNATURE_TITLE)) {
    const wasSentAhead = hasKey(head.from) && sameKey(head.form, rowBefore._key);
    if (wasSentAhead && sameKey(head.from, stepBefore)) await cleanUpSignature(app, head, 0, draft);
    else if (wasSentAhead && sameKey(head.process, stepBefore)) await cleanUpSignature(app, head, 1, draft);
    else draft.release();
  }
}

/**
 * Finds out whether a form has taken the step for which its signature was sent in advance. If not, deletes the
 * signature and tells the user. Without an answer leaves it until the list is opened next.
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

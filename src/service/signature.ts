import { showWhileSending } from '@/core/infoPanel';
import { hasKey, type Key, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { ServiceSignature } from '@/core/records/service';
import type { Decimal, TrueFalse } from '@/core/records/values';
import { translate } from '@/core/translate';
import { type CallOptions, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';
import { isSameValue } from '@/framework/sending/compare';
import {
  canNoLongerArrive,
  type PendingRequest,
  type SendResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { waitingForLoginDecision } from '@/framework/session/loginDecision';
import { STEP } from './fields';
import { amountOwed, fetchRow, formatTotal, type ServiceFormSummary, textToSign } from './serviceFormRow';

/**
 * A signature that the server doesn't have yet, or that may have to be deleted there. The device stores it until
 * neither is left to do. Devices have stored its field names.
 */
export interface PendingSignature {
  /** Key of the service form. */
  form: unknown;
  /** Key of the step that is signed. */
  process: Key;
  /** The text that the customer reads while he signs, as `textToSign` returns it. */
  about: string;
  /** What he has to pay, without VAT in the main currency: '0' under warranty. Undefined if that couldn't be read. */
  total?: Decimal;
  /** Name of the customer's address, in case the server's list doesn't say it. */
  adresadi?: string;
  /** Whether the repair is under warranty, in case the server's list doesn't say it. */
  garantikapsaminda?: TrueFalse;
  /** The image as Base64. Undefined until he has signed. */
  png?: string;
  /**
   * Key of the step before, if the signature is sent before the form takes the signed step. Undefined if the form is at
   * that step already.
   */
  from?: Key;
  /** Set as soon as the signature, or the form's step, may have reached the server. */
  sent?: PendingRequest;
  /** The form was stored, but hasn't been in the user's list since: it may belong to a colleague now. */
  unseen?: true;
  /**
   * How many copies are to stay on the server: 0 if the form wasn't stored as it was signed. Undefined until that is
   * known.
   */
  stays?: 0 | 1;
}

/** Shows this text and a field to sign in. Returns the image as Base64, undefined if the customer doesn't sign. */
export type AskForSignature = (about: string) => Promise<string | undefined>;

export const SIGNATURE_TITLE = 'Mobil İmza';
const SIGN_AGAIN = 'Yeniden İmzala';
/** Name under which the device stores drafts of signatures. */
export const SIGNATURE_DRAFT = 'service signature owed';
const DELETE_METHOD = 'shy_servisformu_imza_sil';
const MAX_TRIES = 3;
const MAX_SIGNATURES = 100;
/** Short, because the customer is waiting. A signature that arrives later is found by `sendOnce`. */
const MAX_WAIT_MS = 20_000;
/** For calls whose failure isn't shown, as the app tries again later. */
export const SHORT_CALL: CallOptions = { silent: true, ms: MAX_WAIT_MS / 2 };

/** Fetches the signatures of a form, for all of its steps. */
export async function fetchSignatures(
  app: AppServices,
  formKey: unknown,
  options?: CallOptions,
): Promise<ServiceSignature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: formKey }];
  const args = { filters, sorts: '', params: '', limit: MAX_SIGNATURES, offset: 0 };
  return rowsOf(await app.callServer<ServiceSignature[]>(methods.servisImzaListele, args, options));
}

/**
 * Fetches the copies of this very image that the server has for the same form and step: several if the network has sent
 * it twice.
 */
const fetchCopies = async (
  app: AppServices,
  { form, process, png }: PendingSignature,
  options?: CallOptions,
): Promise<ServiceSignature[] | undefined> =>
  (await fetchSignatures(app, form, options))?.filter(one => sameKey(one[STEP], process) && one.data === png);

/** What the customer signs. */
type ContentToSign = Pick<PendingSignature, 'about' | 'total' | 'adresadi' | 'garantikapsaminda'>;

export const contentToSign = (form: ServiceFormSummary): ContentToSign => ({
  about: textToSign(form),
  total: amountOwed(form),
  adresadi: form.adresadi,
  garantikapsaminda: form.garantikapsaminda,
});

/**
 * Decides what to do with a signature. `form`: as it is now or will be saved; null if it was deleted.
 * `storedSignatures`: those that the server has of the form, none if not given.
 * - "send": it is valid. The server may have it already.
 * - "sign": the customer has to sign, for the first time or because what he has to pay has changed.
 * - "discard": the form was deleted, has another signature for this step, or has left the step unsigned.
 */
export function decideOnSignature(
  { process, png, total, garantikapsaminda }: PendingSignature,
  form: ServiceFormSummary | null,
  storedSignatures: readonly ServiceSignature[] = [],
): 'send' | 'sign' | 'discard' {
  if (!form) return 'discard';
  const isAtStep = sameKey(form[STEP], process);
  const signaturesOfStep = storedSignatures.filter(one => sameKey(one[STEP], process));
  if (signaturesOfStep.length) return signaturesOfStep.some(one => one.data === png) ? 'send' : 'discard';
  if (!png) return isAtStep ? 'sign' : 'discard';
  const amount = amountOwed({ garantikapsaminda, ...form });
  const isSameAmount = amount === undefined || isSameValue(total, amount);
  // A form that has left the step since was signed for the total of that time.
  return isSameAmount || !isAtStep ? 'send' : 'sign';
}

/**
 * Lets the customer sign this content, and puts his image and the content into `signature`; the caller stores and sends
 * it. If he has signed before, first shows the user both totals and asks whether he may sign again, and afterwards
 * deletes the old image from the server. Returns false, with `signature` unchanged, if the user or the customer doesn't
 * want to.
 */
export async function obtainSignature(
  app: AppServices,
  askForSignature: AskForSignature,
  signature: PendingSignature,
  { about, total, garantikapsaminda }: ContentToSign,
): Promise<boolean> {
  const previous = { ...signature };
  const [formName] = about.split('\n');
  const signedTotal = `${translate._('İmzalanan toplam')}: ${formatTotal(previous.total)}`;
  const currentTotal = `${translate._('Formun toplamı şimdi')}: ${formatTotal(total)}`;
  const mayAskCustomer =
    !previous.png ||
    (await app.askUser(
      SIGNATURE_TITLE,
      [formName, signedTotal, currentTotal].join('\n'),
      [SIGN_AGAIN, 'Vazgeç'],
      'Warning',
    )) === SIGN_AGAIN;
  if (!mayAskCustomer) return false;
  const png = await askForSignature(about);
  if (!png) return false;
  Object.assign(signature, { about, total, garantikapsaminda, png, sent: undefined, stays: undefined });
  await cleanUpSignature(app, previous, 0);
  return true;
}

/**
 * Returns a function that changes fields of this signature object, stores all of it in the draft, and waits until the
 * device has written that. Called without a change, it only stores.
 */
export const createDraftUpdater =
  (signature: PendingSignature, draft: Draft<PendingSignature>) =>
  (change: Partial<PendingSignature> = {}): Promise<void> => {
    Object.assign(signature, change);
    draft.save(() => ({ head: { ...signature } }));
    return draft.waitUntilWritten();
  };
/**
 * Returns a new, empty draft for a signature; `createDraftUpdater` fills it. If the app is closed before the draft is
 * deleted, `finishPendingSignatures` goes on with it.
 */
export const startSignatureDraft = (): Draft<PendingSignature> =>
  Draft.start<PendingSignature>(SIGNATURE_DRAFT);

/**
 * Sends a signature that has its image, so that the server stores it once at most: if an earlier try turns out to be
 * stored, sends nothing and returns "stored". Asks nothing, and waits at most 20 seconds for the answer. Returns what
 * is known then, and the caller shows why it isn't stored. `updateDraft` notes on the device, before the image is sent,
 * that it is on its way.
 */
export async function sendSignature(
  app: AppServices,
  signature: PendingSignature,
  updateDraft: (change: Partial<PendingSignature>) => Promise<unknown>,
): Promise<SendResult> {
  const { form, process, png, sent: earlierTry } = signature;
  const kart = { [STEP]: process, _key_shy_servisformu: form, data: png };
  const callServer = waitingForLoginDecision((...args) => showWhileSending(app.callServer(...args)));
  const result = await sendOnce<PendingRequest>({
    earlierTry,
    prepare: () => ({}),
    notePending: sent => updateDraft({ sent }),
    send: () => callServer('shy_servisformu_imza_ekle', { kart }, { ms: MAX_WAIT_MS }),
    find: async () => {
      const matches = await fetchCopies(app, signature);
      return matches && { matches };
    },
    askWhichRecord: async () => undefined,
  });
  // If an earlier try wasn't found, it can still arrive, and `sent` has to say until when.
  const canNoMoreArrive = result.state === 'stored' && (result.isEarlierTry || !earlierTry);
  if (canNoMoreArrive) await updateDraft({ sent: { at: Date.now(), until: 0 } });
  else if (result.state === 'stored' || result.state === 'refused') await updateDraft({ sent: earlierTry });
  return result;
}

/**
 * Deletes the copies of a sent signature from the server, except as many as `signature.stays` says (none if undefined).
 * Doesn't change the draft. Returns false if more may be left there or can still arrive; the caller tries again later.
 * Shows and asks nothing.
 */
export async function deleteExtraCopies(app: AppServices, signature: PendingSignature): Promise<boolean> {
  // A refusal can mean that an earlier call has deleted it, so only the list tells what is left.
  for (let tries = 0; tries < MAX_TRIES; tries++) {
    const extraCopies = (await fetchCopies(app, signature, SHORT_CALL))?.slice(signature.stays ?? 0);
    if (!extraCopies?.length) return !!extraCopies && canNoLongerArrive(signature.sent!);
    for (const { _key } of extraCopies) await app.callServer(DELETE_METHOD, { key: _key }, SHORT_CALL);
  }
  return false;
}

/**
 * Deletes a signature from the server (`copiesToKeep`: 0), or keeps one copy there and deletes those that the network
 * has added (1), and then its draft. If `signature.stays` was set earlier, that counts instead. One that was never sent
 * costs no call. What can't be deleted now is deleted when the list of service forms is opened next. Shows nothing.
 * `draft`: where the device has the signature; a new draft if not given.
 */
export async function cleanUpSignature(
  app: AppServices,
  signature: PendingSignature,
  copiesToKeep: 0 | 1,
  draft = startSignatureDraft(),
): Promise<void> {
  if (!signature.sent) return draft.delete();
  await createDraftUpdater(signature, draft)({ stays: signature.stays ?? copiesToKeep });
  if (await deleteExtraCopies(app, signature)) await draft.delete();
  else draft.release();
}

const FORM_DELETED = 'Servis formu silinmiş, imzası gönderilmedi.';
const SIGNED_OTHERWISE = 'Servis formu bu süreçte başka bir imzayla imzalanmış, bekleyen imza gönderilmedi.';

/**
 * Reads the form, lets the customer sign if he hasn't yet or has to pay something else now, and sends the signature.
 * The caller shows a failure. Returns "stopped" if he doesn't sign, and "unsent" if he had signed but the form can't be
 * read now. Undefined if no signature is needed any more, because the form was deleted or signed otherwise; if he had
 * signed, the user has been told.
 */
export async function signAndSend(
  app: AppServices,
  askForSignature: AskForSignature,
  signature: PendingSignature,
  updateDraft: (change?: Partial<PendingSignature>) => Promise<unknown>,
): Promise<SendResult | undefined> {
  const { form, process, from } = signature;
  for (;;) {
    const [fetchedRow, storedSignatures] = await Promise.all([
      fetchRow(app, form, SHORT_CALL),
      // Signatures of earlier times don't count if the form is only about to take the step.
      hasKey(from) ? undefined : fetchSignatures(app, form, SHORT_CALL),
    ]);
    if (fetchedRow === undefined && signature.png) return { state: 'unsent' };
    if (fetchedRow) signature.unseen = undefined;
    // Without an answer, or if the form has left the user's list, the customer signs for what the device knows.
    const row: ServiceFormSummary | null | undefined =
      fetchedRow === null && signature.unseen ? undefined : fetchedRow;
    const willBeAtStep = row === undefined || (row && hasKey(from));
    const decision = decideOnSignature(
      signature,
      willBeAtStep ? { ...row, [STEP]: process } : row,
      storedSignatures,
    );
    if (decision === 'send') return sendSignature(app, signature, updateDraft);
    if (decision === 'discard') {
      const text = `${signature.about}\n${translate._(row ? SIGNED_OTHERWISE : FORM_DELETED)}`;
      if (signature.png) await app.askUser(SIGNATURE_TITLE, text, ['Tamam'], 'Warning');
      return undefined;
    }
    const { adresadi, garantikapsaminda } = signature;
    const content = row ? contentToSign({ adresadi, garantikapsaminda, ...row }) : signature;
    if (!(await obtainSignature(app, askForSignature, signature, content))) return { state: 'stopped' };
    await updateDraft();
  }
}

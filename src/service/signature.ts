import { showWhileSending } from '@/core/infoPanel';
import { hasKey, type Key, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import type { CallOptions } from '@/core/webservice';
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
import { amountOwed, fetchRow, formatTotal, type ServiceFormRow, textToSign } from './serviceFormRow';

/** A signature that the server has stored. */
export interface Signature {
  _key: Key;
  /** PNG as Base64, without prefix. */
  data: string;
  /** The step for which it was given. */
  _key_shy_servisformu_tipi_sureci: Key;
}

/**
 * A signature that the server doesn't have yet, or that may have to be deleted there. The device stores it until
 * neither is left to do. Devices have stored its field names.
 */
export interface PendingSignature {
  /** Key of the service form. */
  form: unknown;
  /** Key of the step that is signed. */
  process: unknown;
  /** The text that the customer reads while he signs. */
  about: string;
  /** What he has to pay. Undefined if the total couldn't be read. */
  total?: string;
  /** The form's address and whether it is under warranty, in case the server's list doesn't say. */
  adresadi?: string;
  garantikapsaminda?: string;
  /** The image as Base64. Undefined until he has signed. */
  png?: string;
  /**
   * Key of the step before, if the signature is sent before the form takes the signed step. Undefined if the form is at
   * that step already.
   */
  from?: unknown;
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

/** Lets the customer sign below this text. Returns the image as Base64, undefined if he doesn't sign. */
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

/** Returns the signatures that the server has of a service form, for all of its steps. */
export async function fetchSignatures(
  app: AppServices,
  formKey: unknown,
  options?: CallOptions,
): Promise<Signature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: formKey }];
  const args = { filters, sorts: '', params: '', limit: MAX_SIGNATURES, offset: 0 };
  const outcome = await app.callServer(methods.servisImzaListele, args, options);
  return outcome.state === 'done' ? ((outcome.reply.result as Signature[]) ?? []) : undefined;
}

/**
 * Returns the copies of this signature on the server, [] if there is none. Several if the network has sent it twice.
 * Undefined without an answer.
 */
const fetchCopies = async (
  app: AppServices,
  { form, process, png }: PendingSignature,
  options?: CallOptions,
): Promise<Signature[] | undefined> =>
  (await fetchSignatures(app, form, options))?.filter(one => sameKey(one[STEP], process) && one.data === png);

/** What the customer signs. */
type ContentToSign = Pick<PendingSignature, 'about' | 'total' | 'adresadi' | 'garantikapsaminda'>;

/** Returns what the customer signs for this form: the text that he reads, and what he has to pay. */
export const contentToSign = (row: Partial<ServiceFormRow>): ContentToSign => ({
  about: textToSign(row),
  total: amountOwed(row),
  adresadi: row.adresadi,
  garantikapsaminda: row.garantikapsaminda,
});

/**
 * Decides what to do with a signature. `row`: its form as it is now or will be saved; null if it was deleted.
 * `storedSignatures`: those that the server has of the form.
 * - "send": it is valid. The server may have it already.
 * - "sign": the customer has to sign, for the first time or because the total has changed.
 * - "discard": the form was deleted, has another signature for this step, or has left the step unsigned.
 */
export function decideOnSignature(
  { process, png, total, garantikapsaminda }: PendingSignature,
  row: Partial<ServiceFormRow> | null,
  storedSignatures: readonly Signature[] = [],
): 'send' | 'sign' | 'discard' {
  if (!row) return 'discard';
  const isAtStep = sameKey(row[STEP], process);
  const signaturesOfStep = storedSignatures.filter(one => sameKey(one[STEP], process));
  if (signaturesOfStep.length) return signaturesOfStep.some(one => one.data === png) ? 'send' : 'discard';
  if (!png) return isAtStep ? 'sign' : 'discard';
  const amount = amountOwed({ garantikapsaminda, ...row });
  const isSameAmount = amount === undefined || isSameValue(total, amount);
  // A form that has left the step since was signed for the total of that time.
  return isSameAmount || !isAtStep ? 'send' : 'sign';
}

/**
 * Lets the customer sign this content, and puts his signature into `signature`. If he had signed for another total,
 * first asks the user, who sees both totals, and deletes the old signature from the server afterwards. Returns false if
 * he doesn't sign: then `signature` is unchanged.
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

/** Returns a function that changes the signature, stores it in the draft, and waits until that is written. */
export const createDraftUpdater =
  (signature: PendingSignature, draft: Draft<PendingSignature>) =>
  (change: Partial<PendingSignature> = {}): Promise<void> => {
    Object.assign(signature, change);
    draft.save(() => ({ head: { ...signature } }));
    return draft.waitUntilWritten();
  };
/** Begins a draft for a signature. If the app is closed, `finishPendingSignatures` goes on with it. */
export const startSignatureDraft = (): Draft<PendingSignature> =>
  Draft.start<PendingSignature>(SIGNATURE_DRAFT);

/**
 * Sends the signature so that the server stores it once at most. Sends nothing if an earlier try turns out to be
 * stored. `updateDraft` stores on the device that it is on its way. Returns what is known then: the caller shows why it
 * isn't stored.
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
 * Deletes the copies of this signature from the server, except as many as `signature.stays` says (none if undefined).
 * Returns false if some may be left there or can still arrive. Shows nothing.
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
 * Deletes the signature from the server, or only its second copies if `copiesToKeep` is 1, and then its draft. What
 * can't be deleted now is deleted when the list of service forms is opened next. If it was decided earlier how many
 * copies to keep (`signature.stays`), that counts. Shows nothing.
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
 * Reads the form, lets the customer sign if he hasn't yet or the total has changed, and sends the signature. The caller
 * shows a failure. Returns "stopped" if the customer doesn't sign; undefined if the signature isn't needed any more,
 * after telling the user.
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
    const row = fetchedRow === null && signature.unseen ? undefined : fetchedRow;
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

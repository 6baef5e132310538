import { data } from '@/core/data';
import { showWhileSending } from '@/core/infoPanel';
import { hasKey, type Key, keyOf, keyText, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import type { CallOptions } from '@/core/webservice';
import { type AppServices, confirmRemoval } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';
import { isSameValue } from '@/framework/sending/compare';
import {
  canNoLongerArrive,
  fetchRequestState,
  type PendingRequest,
  type SendResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { waitingForLoginDecision } from '@/framework/session/loginDecision';
import { amountOwed, fetchRow, formatTotal, type ServiceFormRow, textToSign } from './serviceFormRow';

/** A signature as the server has it. */
export interface Signature {
  _key: Key;
  /** PNG as Base64, without prefix. */
  data: string;
  _key_shy_servisformu_tipi_sureci: Key;
}

/** What somebody signs. The device keeps it until it is clear what becomes of it. */
export interface PendingSignature {
  form: unknown;
  process: unknown;
  /** What stands over the glass, and what he has to pay, where it could be read. */
  about: string;
  total?: string;
  /** Its site and whether it is under warranty, should the server's list not tell it. */
  adresadi?: string;
  garantikapsaminda?: string;
  /** None yet: it waits for him. */
  png?: string;
  /** Where a form stood that is to take the step with it. */
  from?: unknown;
  /** It went out, or its step did, and until when that can arrive. */
  sent?: PendingRequest;
  /** Its form was stored, and hasn't been listed for its user since: it may be others' by now. */
  unseen?: true;
  /** How many of it belong on the server: none when its form isn't stored as it was signed. */
  stays?: 0 | 1;
}

/** Lets the customer sign what `about` says. Undefined: he doesn't. */
export type AskForSignature = (about: string) => Promise<string | undefined>;

const TITLE = 'Mobil İmza';
const SIGN_AGAIN = 'Yeniden İmzala';
const DRAFT_KIND = 'service signature owed';
const STEP = '_key_shy_servisformu_tipi_sureci';
const DELETE_METHOD = 'shy_servisformu_imza_sil';
const MAX_TRIES = 3;
const MAX_SIGNATURES = 100;
/** The customer stands there. What comes later than this is found. */
const MAX_WAIT_MS = 20_000;
const SHORT_CALL: CallOptions = { silent: true, ms: MAX_WAIT_MS / 2 };

/** The signatures of a service form; undefined when they couldn't be read. */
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

/** More than one where the network has sent it again. */
const fetchCopies = async (
  app: AppServices,
  { form, process, png }: PendingSignature,
  options?: CallOptions,
) =>
  (await fetchSignatures(app, form, options))?.filter(one => sameKey(one[STEP], process) && one.data === png);

type ContentToSign = Pick<PendingSignature, 'about' | 'total' | 'adresadi' | 'garantikapsaminda'>;

/** What the customer reads before he signs. */
export const contentToSign = (row: Partial<ServiceFormRow>): ContentToSign => ({
  about: textToSign(row),
  total: amountOwed(row),
  adresadi: row.adresadi,
  garantikapsaminda: row.garantikapsaminda,
});

/**
 * What becomes of a signature, as its form is now or will be. At its step another total has to be signed anew; a form that
 * has gone on since was signed as it stood then.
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
  // Nobody signs for a step that the form has left.
  if (!png) return isAtStep ? 'sign' : 'discard';
  const amount = amountOwed({ garantikapsaminda, ...row });
  const isSameAmount = amount === undefined || isSameValue(total, amount);
  return isSameAmount || !isAtStep ? 'send' : 'sign';
}

/**
 * Has it signed for what stands over the glass now. Who has signed for another total reads both; until he signs anew, the
 * old picture stays.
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
      TITLE,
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

// ---- on its way -----------------------------------------------------------------------------------

/** Writes it down on the device: the next visit goes on with it, should the app be closed. */
export const createDraftUpdater =
  (signature: PendingSignature, draft: Draft<PendingSignature>) =>
  (change: Partial<PendingSignature> = {}): Promise<void> => {
    Object.assign(signature, change);
    draft.save(() => ({ head: { ...signature } }));
    return draft.waitUntilWritten();
  };
export const startSignatureDraft = () => Draft.start<PendingSignature>(DRAFT_KIND);

/** Stores it for its step, once. */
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
  // An earlier one that wasn't there yet can still arrive.
  const canNoMoreArrive = result.state === 'stored' && (result.isEarlierTry || !earlierTry);
  if (canNoMoreArrive) await updateDraft({ sent: { at: Date.now(), until: 0 } });
  else if (result.state === 'stored' || result.state === 'refused') await updateDraft({ sent: earlierTry });
  return result;
}

/**
 * Takes back all of this signature that the server has, but for what `stays`, however often it was sent. False: some of it
 * may be there, or can still arrive.
 */
export async function deleteExtraCopies(app: AppServices, signature: PendingSignature): Promise<boolean> {
  // One that was removed twice is refused: only the list tells.
  for (let tries = 0; tries < MAX_TRIES; tries++) {
    const extraCopies = (await fetchCopies(app, signature, SHORT_CALL))?.slice(signature.stays ?? 0);
    if (!extraCopies?.length) return !!extraCopies && canNoLongerArrive(signature.sent!);
    for (const { _key } of extraCopies) await app.callServer(DELETE_METHOD, { key: _key }, SHORT_CALL);
  }
  return false;
}

/** No signature of it stays on the server, or one does. What can't be taken back now is left to the next visit. */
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

/** Looks at the form, has it signed where that is due, and sends the signature. Undefined: it isn't wanted any more. */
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
      // A step that is still to be taken may have been signed before.
      hasKey(from) ? undefined : fetchSignatures(app, form, SHORT_CALL),
    ]);
    if (fetchedRow === undefined && signature.png) return { state: 'unsent' };
    if (fetchedRow) signature.unseen = undefined;
    // Without a connection, or once it is others', he signs for what the device knows.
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
      if (signature.png) await app.askUser(TITLE, text, ['Tamam'], 'Warning');
      return undefined;
    }
    const { adresadi, garantikapsaminda } = signature;
    const content = row ? contentToSign({ adresadi, garantikapsaminda, ...row }) : signature;
    if (!(await obtainSignature(app, askForSignature, signature, content))) return { state: 'stopped' };
    await updateDraft();
  }
}

// ---- forms that are stored, and wait for their signature ------------------------------------------

const UNSIGNED = 'Servis formu kaydedildi, ancak imzası yok.';
const UNSENT = 'İmza sunucuya ulaşmadı. İmza duruyor: servis formu listesini yeniden açtığınızda gönderilir.';
const SIGNED_LATER = 'İmza bekliyor: formu açıp kaydettiğinizde alınır.';

/** Nobody has signed for the form as it is, or the signature hasn't reached the server. */
type SigningFailure = 'unsigned' | 'unsent';

/** Undefined: the form has its signature, or needs none any more. */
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
 * The customer signs for a form that has just been stored, as the server has it or the device knows it. One that nobody signs
 * goes again, but only when the user gives up. What can't go now waits.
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
    // Nobody is asked for anything on the way to the next login.
    if (!data.session_id) return draft.release();
    const [retryButton, reason] = failure === 'unsent' ? ['İmzayı Gönder', UNSENT] : ['İmzala', UNSIGNED];
    const question = `${signature.about}\n${translate._(reason)}`;
    const answer = await app.askUser(TITLE, question, [retryButton, 'Sonra', 'Formu Sil'], 'Warning');
    if (answer === retryButton) continue;
    // All that was typed into it would go, and the button stands below the one that has it signed.
    const mayDelete = answer === 'Formu Sil' && (await confirmRemoval(app, signature.about));
    if (!mayDelete) return postponeSigning(app, failure, draft);
    const deletion = await app.callServer('shy_servisformu_sil', {
      key: keyText(signature.form),
      params: '',
    });
    // Without an answer the list tells.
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

/** What can't go now does at the next visit. Who puts it off is asked again once the app was closed, not on every way. */
function postponeSigning(app: AppServices, failure: SigningFailure, draft: Draft<PendingSignature>): void {
  if (failure === 'unsent' || !data.session_id) draft.release();
  else app.showMessage(SIGNED_LATER, 'Warning');
}

/** The same for a form that was stored a while ago: others may have seen to it. */
export async function signOlderForm(
  app: AppServices,
  askForSignature: AskForSignature,
  signature: PendingSignature,
): Promise<void> {
  const draft = startSignatureDraft();
  await createDraftUpdater(signature, draft)();
  await continueSigning(app, askForSignature, signature, draft);
}

async function continueSigning(
  app: AppServices,
  askForSignature: AskForSignature,
  signature: PendingSignature,
  draft: Draft<PendingSignature>,
): Promise<void> {
  const askFirst: AskForSignature = async about => {
    const question = `${about}\n${translate._('Kaydedilen servis formu imza bekliyor.')}`;
    return (await app.askUser(TITLE, question, ['İmzala', 'Sonra'], 'Info')) === 'İmzala'
      ? askForSignature(about)
      : undefined;
  };
  const failure = await trySigning(app, signature.png ? askForSignature : askFirst, signature, draft);
  if (failure) postponeSigning(app, failure, draft);
}

/** Goes on with signatures that the closing of the app, or a dead spot, has interrupted. */
export async function finishPendingSignatures(
  app: AppServices,
  askForSignature: AskForSignature,
): Promise<void> {
  for (const { draft, head, state } of await Draft.findUnused<PendingSignature>(DRAFT_KIND, TITLE)) {
    if (state === 'damaged') await draft.delete();
    else if (head.stays !== undefined) await cleanUpSignature(app, head, head.stays, draft);
    else if (hasKey(head.from)) await settleSignatureSentAhead(app, head, draft);
    else await continueSigning(app, askForSignature, head, draft);
  }
}

/**
 * A form moves on from where `row` has it. An earlier signature that went ahead of it from there was for nothing; one for the
 * step where it stood has been followed, and stays.
 */
export async function cleanUpEarlierSignatures(app: AppServices, rowBefore: Row): Promise<void> {
  const stepBefore = keyOf(rowBefore[STEP]);
  for (const { draft, head } of await Draft.findUnused<PendingSignature>(DRAFT_KIND, TITLE)) {
    const wasSentAhead = hasKey(head.from) && sameKey(head.form, rowBefore._key);
    if (wasSentAhead && sameKey(head.from, stepBefore)) await cleanUpSignature(app, head, 0, draft);
    else if (wasSentAhead && sameKey(head.process, stepBefore)) await cleanUpSignature(app, head, 1, draft);
    else draft.release();
  }
}

/** A signature that went ahead of its form: whether that has followed. */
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
  if (state === 'missing') await app.askUser(TITLE, text, ['Tamam'], 'Warning');
}

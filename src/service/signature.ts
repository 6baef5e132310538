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
import { amountOwed, rowNow, type ServiceRow, signedFor, totalText } from './row';

/** A signature as the server has it. */
export interface Signature {
  _key: Key;
  /** PNG as Base64, without prefix. */
  data: string;
  _key_shy_servisformu_tipi_sureci: Key;
}

/** What somebody signs. The device keeps it until it is clear what becomes of it. */
export interface Signed {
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
export type Sign = (about: string) => Promise<string | undefined>;

const TITLE = 'Mobil İmza';
const ANEW = 'Yeniden İmzala';
const KIND = 'service signature owed';
const STEP = '_key_shy_servisformu_tipi_sureci';
const REMOVE = 'shy_servisformu_imza_sil';
const TRIES = 3;
const MOST = 100;
/** The customer stands there. What comes later than this is found. */
const PATIENCE_MS = 20_000;
const SOON: CallOptions = { silent: true, ms: PATIENCE_MS / 2 };

/** The signatures of a service form; undefined when they couldn't be read. */
export async function signaturesOf(
  app: AppServices,
  form: unknown,
  options?: CallOptions,
): Promise<Signature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: form }];
  const args = { filters, sorts: '', params: '', limit: MOST, offset: 0 };
  const outcome = await app.callServer(methods.servisImzaListele, args, options);
  return outcome.state === 'done' ? ((outcome.reply.result as Signature[]) ?? []) : undefined;
}

/** More than one where the network has sent it again. */
const itsOwn = async (app: AppServices, { form, process, png }: Signed, options?: CallOptions) =>
  (await signaturesOf(app, form, options))?.filter(one => sameKey(one[STEP], process) && one.data === png);

type OverGlass = Pick<Signed, 'about' | 'total' | 'adresadi' | 'garantikapsaminda'>;

/** What the customer reads before he signs. */
export const overGlass = (row: Partial<ServiceRow>): OverGlass => ({
  about: signedFor(row),
  total: amountOwed(row),
  adresadi: row.adresadi,
  garantikapsaminda: row.garantikapsaminda,
});

/**
 * What becomes of a signature, as its form is now or will be. At its step another total has to be signed anew; a form that
 * has gone on since was signed as it stood then.
 */
export function verdictOn(
  { process, png, total, garantikapsaminda }: Signed,
  now: Partial<ServiceRow> | null,
  stored: readonly Signature[] = [],
): 'goes' | 'again' | 'over' {
  if (!now) return 'over';
  const isHere = sameKey(now[STEP], process);
  const its = stored.filter(one => sameKey(one[STEP], process));
  if (its.length) return its.some(one => one.data === png) ? 'goes' : 'over';
  // Nobody signs for a step that the form has left.
  if (!png) return isHere ? 'again' : 'over';
  const owed = amountOwed({ garantikapsaminda, ...now });
  const isSame = owed === undefined || isSameValue(total, owed);
  return isSame || !isHere ? 'goes' : 'again';
}

/**
 * Has it signed for what stands over the glass now. Who has signed for another total reads both; until he signs anew, the
 * old picture stays.
 */
export async function draw(
  app: AppServices,
  sign: Sign,
  signed: Signed,
  { about, total, garantikapsaminda }: OverGlass,
): Promise<boolean> {
  const old = { ...signed };
  const [name] = about.split('\n');
  const then = `${translate._('İmzalanan toplam')}: ${totalText(old.total)}`;
  const now = `${translate._('Formun toplamı şimdi')}: ${totalText(total)}`;
  const isAgreed =
    !old.png ||
    (await app.askUser(TITLE, [name, then, now].join('\n'), [ANEW, 'Vazgeç'], 'Warning')) === ANEW;
  if (!isAgreed) return false;
  const png = await sign(about);
  if (!png) return false;
  Object.assign(signed, { about, total, garantikapsaminda, png, sent: undefined, stays: undefined });
  await leaveOnServer(app, old, 0);
  return true;
}

// ---- on its way -----------------------------------------------------------------------------------

/** Writes it down on the device: the next visit goes on with it, should the app be closed. */
export const keeper =
  (signed: Signed, draft: Draft<Signed>) =>
  (change: Partial<Signed> = {}): Promise<void> => {
    Object.assign(signed, change);
    draft.save(() => ({ head: { ...signed } }));
    return draft.waitUntilWritten();
  };
export const startDraft = () => Draft.start<Signed>(KIND);

/** Stores it for its step, once. */
export async function store(
  app: AppServices,
  signed: Signed,
  keep: (change: Partial<Signed>) => Promise<unknown>,
): Promise<SendResult> {
  const { form, process, png, sent: earlierTry } = signed;
  const kart = { [STEP]: process, _key_shy_servisformu: form, data: png };
  const call = waitingForLoginDecision((...args) => showWhileSending(app.callServer(...args)));
  const fate = await sendOnce<PendingRequest>({
    earlierTry,
    prepare: () => ({}),
    notePending: sent => keep({ sent }),
    send: () => call('shy_servisformu_imza_ekle', { kart }, { ms: PATIENCE_MS }),
    find: async () => {
      const matches = await itsOwn(app, signed);
      return matches && { matches };
    },
    askWhichRecord: async () => undefined,
  });
  // An earlier one that wasn't there yet can still arrive.
  const isAll = fate.state === 'stored' && (fate.isEarlierTry || !earlierTry);
  if (isAll) await keep({ sent: { at: Date.now(), until: 0 } });
  else if (fate.state === 'stored' || fate.state === 'refused') await keep({ sent: earlierTry });
  return fate;
}

/**
 * Takes back all of this signature that the server has, but for what `stays`, however often it was sent. False: some of it
 * may be there, or can still arrive.
 */
export async function takeBack(app: AppServices, signed: Signed): Promise<boolean> {
  // One that was removed twice is refused: only the list tells.
  for (let tries = 0; tries < TRIES; tries++) {
    const extra = (await itsOwn(app, signed, SOON))?.slice(signed.stays ?? 0);
    if (!extra?.length) return !!extra && canNoLongerArrive(signed.sent!);
    for (const { _key } of extra) await app.callServer(REMOVE, { key: _key }, SOON);
  }
  return false;
}

/** No signature of it stays on the server, or one does. What can't be taken back now is left to the next visit. */
export async function leaveOnServer(
  app: AppServices,
  signed: Signed,
  wanted: 0 | 1,
  draft = startDraft(),
): Promise<void> {
  if (!signed.sent) return draft.delete();
  await keeper(signed, draft)({ stays: signed.stays ?? wanted });
  if (await takeBack(app, signed)) await draft.delete();
  else draft.release();
}

const GONE = 'Servis formu silinmiş, imzası gönderilmedi.';
const SIGNED = 'Servis formu bu süreçte başka bir imzayla imzalanmış, bekleyen imza gönderilmedi.';

/** Looks at the form, has it signed where that is due, and sends the signature. Undefined: it isn't wanted any more. */
export async function bring(
  app: AppServices,
  sign: Sign,
  signed: Signed,
  keep: (change?: Partial<Signed>) => Promise<unknown>,
): Promise<SendResult | undefined> {
  const { form, process, from } = signed;
  for (;;) {
    const [listed, all] = await Promise.all([
      rowNow(app, form, SOON),
      // A step that is still to be taken may have been signed before.
      hasKey(from) ? undefined : signaturesOf(app, form, SOON),
    ]);
    if (listed === undefined && signed.png) return { state: 'unsent' };
    if (listed) signed.unseen = undefined;
    // Without a connection, or once it is others', he signs for what the device knows.
    const row = listed === null && signed.unseen ? undefined : listed;
    const isThere = row === undefined || (row && hasKey(from));
    const verdict = verdictOn(signed, isThere ? { ...row, [STEP]: process } : row, all);
    if (verdict === 'goes') return store(app, signed, keep);
    if (verdict === 'over') {
      const text = `${signed.about}\n${translate._(row ? SIGNED : GONE)}`;
      if (signed.png) await app.askUser(TITLE, text, ['Tamam'], 'Warning');
      return undefined;
    }
    const { adresadi, garantikapsaminda } = signed;
    const now = row ? overGlass({ adresadi, garantikapsaminda, ...row }) : signed;
    if (!(await draw(app, sign, signed, now))) return { state: 'stopped' };
    await keep();
  }
}

// ---- forms that are stored, and wait for their signature ------------------------------------------

const UNSIGNED = 'Servis formu kaydedildi, ancak imzası yok.';
const UNSENT = 'İmza sunucuya ulaşmadı. İmza duruyor: servis formu listesini yeniden açtığınızda gönderilir.';
const SIGNED_LATER = 'İmza bekliyor: formu açıp kaydettiğinizde alınır.';

/** Nobody has signed for the form as it is, or the signature hasn't reached the server. */
type Lack = 'unsigned' | 'unsent';

/** Undefined: the form has its signature, or needs none any more. */
async function lackOf(
  app: AppServices,
  sign: Sign,
  signed: Signed,
  draft: Draft<Signed>,
): Promise<Lack | undefined> {
  const keep = keeper(signed, draft);
  const fate = await bring(app, sign, signed, keep);
  if (fate?.state === 'refused') {
    app.showMessage([...fate.reasons], 'Error');
    await leaveOnServer(app, { ...signed }, 0);
    await keep({ png: undefined, sent: undefined });
  }
  if (fate?.state === 'refused' || fate?.state === 'stopped') return 'unsigned';
  if (fate && fate.state !== 'stored') return 'unsent';
  if (fate?.reply.msg) app.showMessage(fate.reply.msg, 'Success');
  void leaveOnServer(app, signed, fate ? 1 : 0, draft);
  return undefined;
}

/**
 * The customer signs for a form that has just been stored, as the server has it or the device knows it. One that nobody signs
 * goes again, but only when the user gives up. What can't go now waits.
 */
export async function signStored(app: AppServices, sign: Sign, owed: Signed): Promise<void> {
  const signed: Signed = { ...owed, unseen: true };
  const draft = startDraft();
  const keep = keeper(signed, draft);
  await keep();
  for (;;) {
    const lack = await lackOf(app, sign, signed, draft);
    if (!lack) return;
    // Nobody is asked for anything on the way to the next login.
    if (!data.session_id) return draft.release();
    const [again, why] = lack === 'unsent' ? ['İmzayı Gönder', UNSENT] : ['İmzala', UNSIGNED];
    const question = `${signed.about}\n${translate._(why)}`;
    const answer = await app.askUser(TITLE, question, [again, 'Sonra', 'Formu Sil'], 'Warning');
    if (answer === again) continue;
    // All that was typed into it would go, and the button stands below the one that has it signed.
    const goes = answer === 'Formu Sil' && (await confirmRemoval(app, signed.about));
    if (!goes) return later(app, lack, draft);
    const gone = await app.callServer('shy_servisformu_sil', { key: keyText(signed.form), params: '' });
    // Without an answer the list tells.
    if (gone.state === 'done' || (!signed.unseen && (await rowNow(app, signed.form, SOON)) === null)) {
      const why = translate._('İmza alınamadığı için servis formu silinmiştir!');
      app.showMessage([gone.state === 'done' && gone.reply.msg, why].filter(Boolean).join(' '), 'Warning');
      return draft.delete();
    }
    app.showMessage('Servis formu silinemedi, imzasız duruyor.', 'Error');
  }
}

/** What can't go now does at the next visit. Who puts it off is asked again once the app was closed, not on every way. */
function later(app: AppServices, lack: Lack, draft: Draft<Signed>): void {
  if (lack === 'unsent' || !data.session_id) draft.release();
  else app.showMessage(SIGNED_LATER, 'Warning');
}

/** The same for a form that was stored a while ago: others may have seen to it. */
export async function signLater(app: AppServices, sign: Sign, signed: Signed): Promise<void> {
  const draft = startDraft();
  await keeper(signed, draft)();
  await goOn(app, sign, signed, draft);
}

async function goOn(app: AppServices, sign: Sign, signed: Signed, draft: Draft<Signed>): Promise<void> {
  const askFirst: Sign = async about => {
    const question = `${about}\n${translate._('Kaydedilen servis formu imza bekliyor.')}`;
    return (await app.askUser(TITLE, question, ['İmzala', 'Sonra'], 'Info')) === 'İmzala'
      ? sign(about)
      : undefined;
  };
  const lack = await lackOf(app, signed.png ? sign : askFirst, signed, draft);
  if (lack) later(app, lack, draft);
}

/** Goes on with signatures that the closing of the app, or a dead spot, has interrupted. */
export async function finishSigning(app: AppServices, sign: Sign): Promise<void> {
  for (const { draft, head, state } of await Draft.findUnused<Signed>(KIND, TITLE)) {
    if (state === 'damaged') await draft.delete();
    else if (head.stays !== undefined) await leaveOnServer(app, head, head.stays, draft);
    else if (hasKey(head.from)) await endAhead(app, head, draft);
    else await goOn(app, sign, head, draft);
  }
}

/**
 * A form moves on from where `row` has it. An earlier signature that went ahead of it from there was for nothing; one for the
 * step where it stood has been followed, and stays.
 */
export async function dropEarlier(app: AppServices, row: Row): Promise<void> {
  const stood = keyOf(row[STEP]);
  for (const { draft, head } of await Draft.findUnused<Signed>(KIND, TITLE)) {
    const isAhead = hasKey(head.from) && sameKey(head.form, row._key);
    if (isAhead && sameKey(head.from, stood)) await leaveOnServer(app, head, 0, draft);
    else if (isAhead && sameKey(head.process, stood)) await leaveOnServer(app, head, 1, draft);
    else draft.release();
  }
}

/** A signature that went ahead of its form: whether that has followed. */
async function endAhead(app: AppServices, signed: Signed, draft: Draft<Signed>): Promise<void> {
  const find = async () => {
    const row = await rowNow(app, signed.form, { silent: true });
    return row === undefined ? undefined : { matches: row && sameKey(row[STEP], signed.from) ? [] : [{}] };
  };
  const { state } = await fetchRequestState(signed.sent ?? { at: 0 }, { find });
  if (state === 'unknown') return draft.release();
  await leaveOnServer(app, signed, state === 'stored' ? 1 : 0, draft);
  const text = `${signed.about}\n${translate._('Süreç değişmedi, imzası geri alındı.')}`;
  if (state === 'missing') await app.askUser(TITLE, text, ['Tamam'], 'Warning');
}

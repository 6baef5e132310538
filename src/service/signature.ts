import { data } from '@/core/data';
import { whileSending } from '@/core/info';
import { type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { translate } from '@/core/translate';
import type { Outcome } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { Draft } from '@/framework/kept/draft';
import { patient } from '@/framework/session/patientCall';
import { rowNow, signedFor } from './row';
import { surely, watchLogin } from './sure';

export interface Signature {
  _key: Key;
  /** PNG as Base64, without prefix. */
  data: string;
  _key_shy_servisformu_tipi_sureci: Key;
}

/** Lets the customer sign what `about` says. Undefined: he doesn't. */
export type Sign = (about: string) => Promise<string | undefined>;

const LOST = 'İmza sunucuya ulaşmadı. İmza duruyor, yeniden gönderilebilir.';
const MOST = 10;
/** The customer stands there. What comes later than this is found. */
const PATIENCE_MS = 20_000;

/** The signatures of a service form; undefined when they couldn't be read. */
export async function signaturesOf(io: Io, form: unknown): Promise<Signature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: form }];
  const args = { filters, sorts: '', params: '', limit: MOST };
  const outcome = await io.call(methods.servisImzaListele, args);
  return outcome.state === 'done' ? ((outcome.reply.result as Signature[]) ?? []) : undefined;
}

const isFor = (process: unknown, png?: string) => (one: Signature) =>
  sameKey(one._key_shy_servisformu_tipi_sureci, process) && (!png || one.data === png);

/**
 * Stores what somebody signed for a process. The reply's `key` is the signature's.
 * @param isAgain an earlier try got no answer
 */
export const storeSignature = (
  io: Io,
  form: unknown,
  process: unknown,
  png: string,
  isAgain = false,
): Promise<Outcome> =>
  surely(
    io,
    LOST,
    () =>
      patient((...call) => whileSending(io.call(...call)))(
        'shy_servisformu_imza_ekle',
        { kart: { _key_shy_servisformu_tipi_sureci: process, _key_shy_servisformu: form, data: png } },
        { ms: PATIENCE_MS },
      ),
    async () => (await signaturesOf(io, form))?.filter(isFor(process, png)),
    isAgain,
  );

/** A signature on its way: it is the form's own only when the form is stored as it was signed. */
interface Loose {
  form: unknown;
  process: unknown;
  png: string;
  /** As soon as the server has said it. */
  key?: unknown;
  /** Stands for a step that the form may have taken all the same; this is said when it hasn't. */
  unlessMoved?: string;
  /** When it was written down, on the device's clock. */
  at?: number;
}
const LOOSE = 'service signature loose';
/** So long can what a closed app has sent still arrive. */
const LATE_MS = 60_000;

/** Writes it down on the device: should the app be closed now, the next visit finds out what became of it. */
export async function remember(loose: Loose): Promise<Draft<Loose>> {
  const draft = Draft.start<Loose>(LOOSE);
  const at = Date.now();
  draft.keep(() => ({ head: { ...loose, at } }));
  await draft.settled();
  return draft;
}

async function takeBack(io: Io, { form, process, png, key }: Loose): Promise<boolean> {
  const stored = keyText(key) ? [{ _key: key }] : (await signaturesOf(io, form))?.filter(isFor(process, png));
  for (const { _key } of stored ?? [])
    if ((await io.call('shy_servisformu_imza_sil', { key: _key })).state === 'unknown') return false;
  return !!stored;
}

/** Nothing may stay signed that didn't happen. What can't be found out or taken back now is left to the next visit. */
export async function settle(
  io: Io,
  draft: Draft<Loose>,
  loose: Loose,
): Promise<'moved' | 'gone' | undefined> {
  const row = loose.unlessMoved ? await rowNow(io, loose.form) : null;
  const hasMoved = !!row && sameKey(row._key_shy_servisformu_tipi_sureci, loose.process);
  const isGone = !hasMoved && row !== undefined && (await takeBack(io, loose));
  if (!hasMoved && !isGone) {
    draft.release();
    return undefined;
  }
  await draft.forget();
  if (isGone && loose.unlessMoved) await io.ask('Mobil İmza', loose.unlessMoved, ['Tamam'], 'Warning');
  return isGone ? 'gone' : 'moved';
}

/** The form was certainly not stored as it was signed. */
export async function withdrawSignature(io: Io, loose: Loose): Promise<void> {
  await settle(io, await remember(loose), loose);
}

/** A new form is stored before it is signed: from then on it waits for its signature, also when the app is closed. */
interface Owed {
  form: unknown;
  process: unknown;
  /** What is signed, also for whoever comes back to it later. */
  about: string;
  png?: string;
}
const OWED = 'service signature owed';

const LATER = 'İmza bekliyor: servis formu listesini açtığınızda devam edilir.';

/**
 * Whether a stored form still stands at a step that nobody has signed; undefined when that can't be read now. It may be
 * gone, or others have gone on with it.
 */
export async function isOwed(
  io: Io,
  { form, process }: Pick<Owed, 'form' | 'process'>,
): Promise<boolean | undefined> {
  const row = await rowNow(io, form, { silent: true });
  if (!row) return row === null ? false : undefined;
  if (!sameKey(row._key_shy_servisformu_tipi_sureci, process)) return false;
  const stored = await signaturesOf(io, form);
  return stored && !stored.some(isFor(process));
}

/** A form that nobody signs goes again, but only when the user gives up. Without a connection both have to wait. */
export async function signStored(
  io: Io,
  sign: Sign,
  { form, process, png, ...owed }: Owed,
  draft = Draft.start<Owed>(OWED),
): Promise<void> {
  let { about } = owed;
  let drawn = png;
  let isSent = !!png;
  const isLoggedOut = watchLogin();
  const keep = () => {
    draft.keep(() => ({ head: { form, process, about, png: drawn } }));
    return draft.settled();
  };
  await keep();
  // The customer signs for the form as it is stored.
  const row = drawn ? undefined : await rowNow(io, form, { silent: true, ms: PATIENCE_MS / 2 });
  if (row) about = signedFor(row);
  for (;;) {
    await keep();
    if (!drawn) {
      drawn = await sign(about);
      if (drawn) await keep();
    }
    const stored = drawn ? await storeSignature(io, form, process, drawn, isSent) : undefined;
    if (stored?.state === 'done') {
      if (stored.reply.msg) io.say(stored.reply.msg, 'Success');
      break;
    }
    if (isLoggedOut()) return draft.release();
    if (stored?.state === 'refused') drawn = undefined;
    isSent = !!drawn;
    const again = drawn ? 'İmzayı Gönder' : 'İmzala';
    const unsigned = translate._('Servis formu kaydedildi, ancak imzası yok.');
    const question = `${about}\n${unsigned}`;
    const answer = await io.ask('Mobil İmza', question, [again, 'Sonra', 'Formu Sil'], 'Warning');
    if (answer === again) continue;
    if (answer !== 'Formu Sil') {
      if (!isLoggedOut()) io.say(LATER, 'Warning');
      return draft.release();
    }
    const gone = await io.call('shy_servisformu_sil', { key: keyText(form), params: '' });
    if (gone.state === 'done') {
      const text = `${gone.reply.msg ?? ''} ${translate._('İmza alınamadığı için servis formu silinmiştir!')}`;
      io.say(text.trim(), 'Warning');
      break;
    }
    io.say('Servis formu silinemedi, imzasız duruyor.', 'Error');
  }
  await draft.forget();
}

async function settleLate(io: Io, draft: Draft<Loose>, loose: Loose): Promise<void> {
  const { session_id } = data;
  const rest = (loose.at ?? 0) + LATE_MS - Date.now();
  if (rest > 0) await new Promise(resolve => setTimeout(resolve, rest));
  // By then somebody else may work here.
  if (data.session_id === session_id) await settle(io, draft, loose);
  else draft.release();
}

/** Goes on with signatures that the closing of the app has interrupted. */
export async function finishSigning(io: Io, sign: Sign): Promise<void> {
  const loose = (await Draft.find<Loose>(LOOSE)).map(({ draft, head, state }) =>
    state === 'sealed' ? draft.forget() : settleLate(io, draft, head),
  );
  for (const { draft, head, state } of await Draft.find<Owed>(OWED)) {
    const isWaiting = state !== 'sealed' && (await isOwed(io, head));
    const question = `${head.about}\n${translate._('Kaydedilen servis formu imza bekliyor.')}`;
    const asks = async () => (await io.ask('Mobil İmza', question, ['İmzala', 'Sonra'], 'Info')) === 'İmzala';
    if (isWaiting === false) await draft.forget();
    // What was drawn has only to be sent.
    else if (isWaiting && (head.png || (await asks()))) await signStored(io, sign, head, draft);
    else draft.release();
  }
  await Promise.all(loose);
}

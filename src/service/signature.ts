import { data } from '@/core/data';
import { whileSending } from '@/core/info';
import { hasKey, type Key, type Row, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { CallOptions, Outcome } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { Draft } from '@/framework/kept/draft';
import { patient } from '@/framework/session/patientCall';
import { rowNow } from './row';
import { surely } from './sure';

export interface Signature {
  _key: Key;
  /** PNG as Base64, without prefix. */
  data: string;
  _key_shy_servisformu_tipi_sureci: Key;
}

/** Lets the customer sign what `about` says. Undefined: he doesn't. */
export type Sign = (about: string) => Promise<string | undefined>;

const REMOVE = 'shy_servisformu_imza_sil';
const STEP = '_key_shy_servisformu_tipi_sureci';
const TURNS = 2;
const LOST = 'İmza sunucuya ulaşmadı. İmza duruyor, yeniden gönderilebilir.';
const MOST = 100;
/** The customer stands there. What comes later than this is found. */
export const PATIENCE_MS = 20_000;

/** The signatures of a service form; undefined when they couldn't be read. */
export async function signaturesOf(
  io: Io,
  form: unknown,
  options?: CallOptions,
): Promise<Signature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: form }];
  const args = { filters, sorts: '', params: '', limit: MOST };
  const outcome = await io.call(methods.servisImzaListele, args, options);
  return outcome.state === 'done' ? ((outcome.reply.result as Signature[]) ?? []) : undefined;
}

export const isFor = (process: unknown, png?: string) => (one: Signature) =>
  sameKey(one._key_shy_servisformu_tipi_sureci, process) && (!png || one.data === png);

/**
 * Whether a stored form still stands at a step that nobody has signed; undefined when that can't be read now. It may be
 * gone, or others have gone on with it.
 */
export async function isOwed(
  io: Io,
  { form, process }: { form: unknown; process: unknown },
): Promise<boolean | undefined> {
  const row = await rowNow(io, form, { silent: true });
  if (!row) return row === null ? false : undefined;
  if (!sameKey(row[STEP], process)) return false;
  const stored = await signaturesOf(io, form, { silent: true });
  return stored && !stored.some(isFor(process));
}

const put = (call: Io['call'], { form, process, png }: Loose, options: CallOptions): Promise<Outcome> =>
  call(
    'shy_servisformu_imza_ekle',
    { kart: { _key_shy_servisformu_tipi_sureci: process, _key_shy_servisformu: form, data: png } },
    options,
  );

/**
 * Stores what somebody signed for a process. The reply's `key` is the signature's.
 * @param isAgain an earlier try got no answer
 */
export async function storeSignature(
  io: Io,
  form: unknown,
  process: unknown,
  png: string,
  isAgain = false,
): Promise<Outcome> {
  const one: Loose = { form, process, png, isStored: true };
  const kept = await remember(one);
  const call = patient((...args) => whileSending(io.call(...args)));
  const send = async () => {
    const outcome = await put(call, one, { ms: PATIENCE_MS });
    if (outcome.state === 'unknown' && !outcome.unsent) one.isUnheard = true;
    return outcome;
  };
  const find = async () => (await signaturesOf(io, form))?.filter(isFor(process, png));
  const outcome = await surely(io, LOST, send, find, { isAgain });
  // Another one is drawn in its place.
  if (outcome.state === 'refused') one.isStored = undefined;
  void settle(io, kept, one);
  return outcome;
}

async function removeAll(io: Io, signatures: readonly Row[]): Promise<void> {
  for (const { _key } of signatures) await io.call(REMOVE, { key: _key }, { silent: true });
}

/** A signature on its way: it is the form's own only when the form is stored as it was signed. */
interface Loose {
  form: unknown;
  process: unknown;
  png: string;
  /** One of it stays: the network may have sent it again. */
  isStored?: true;
  /** As soon as the server has said it. */
  key?: unknown;
  /** Stands for a step that the form may have taken all the same; this is said when it hasn't. */
  unlessMoved?: string;
  isTold?: true;
  /** The step before. A form that stands at neither has been moved on, perhaps from the signed one. */
  from?: unknown;
  /** A call of it got no answer: the server may still carry it out. */
  isUnheard?: true;
  /** Removed again, though the server may still take its step. */
  isTakenBack?: true;
  /** When it was written down, on the device's clock. */
  at?: number;
}
const LOOSE = 'service signature loose';
/** So long can what a closed app has sent still arrive. */
const LATE_MS = 60_000;
/** By then nobody looks for a twin any more: not every server lists signatures. */
const OLD_MS = 24 * 60 * 60_000;

/** Writes it down on the device: should the app be closed now, the next visit finds out what became of it. */
export async function remember(loose: Loose, draft = Draft.start<Loose>(LOOSE)): Promise<Draft<Loose>> {
  const at = Date.now();
  draft.keep(() => ({ head: { at, ...loose } }));
  await draft.settled();
  return draft;
}

/** A removal that was refused can have met a dropped login: only the list tells. */
async function takeBack(io: Io, { form, process, png, key, isStored }: Loose): Promise<boolean> {
  for (let turn = 0; ; turn++) {
    const all = (await signaturesOf(io, form, { silent: true }))?.filter(isFor(process, png));
    const stored = all?.slice(isStored ? 1 : 0);
    if (!stored && hasKey(key)) return (await io.call(REMOVE, { key })).state === 'done';
    if (!stored?.length || turn === TURNS) return stored?.length === 0;
    await removeAll(io, stored);
  }
}

/** Whether the form has taken the step that was signed; undefined when that can't be told now. */
async function hasTaken(io: Io, { form, process, from, unlessMoved }: Loose): Promise<boolean | undefined> {
  if (!unlessMoved) return false;
  const row = await rowNow(io, form);
  if (!row) return row === null ? false : undefined;
  const step = row[STEP];
  return sameKey(step, process) || (hasKey(from) && !sameKey(step, from));
}

/** A step that was taken after all has its signature again. */
async function giveBack(io: Io, loose: Loose): Promise<boolean> {
  if (!loose.isTakenBack) return true;
  const isMissing = await isOwed(io, loose);
  if (!isMissing) return isMissing === false;
  return (await put(io.call, loose, { silent: true })).state === 'done';
}

/**
 * Nothing may stay signed that didn't happen. What can't be found out or taken back now is left to the next visit. True:
 * the form has taken the step that was signed.
 */
export async function settle(io: Io, draft: Draft<Loose>, loose: Loose): Promise<boolean> {
  const hasMoved = await hasTaken(io, loose);
  const isRight = hasMoved ? await giveBack(io, loose) : hasMoved === false && (await takeBack(io, loose));
  const { at = Date.now() } = loose;
  const isOld = loose.isStored && Date.now() - at > OLD_MS;
  const next: Loose = { ...loose, at, ...(hasMoved === false && { isTold: true }) };
  if (loose.isUnheard && hasMoved === false && Date.now() - at < LATE_MS) {
    const late: Loose = { ...next, ...(isRight && { isTakenBack: true }) };
    await remember(late, draft);
    void settleLate(io, draft, late);
  } else if (isRight || isOld) await draft.forget();
  else {
    await remember(next, draft);
    draft.release();
  }
  const isNews = hasMoved === false && !loose.isTold;
  if (isNews && loose.unlessMoved) await io.ask('Mobil İmza', loose.unlessMoved, ['Tamam'], 'Warning');
  return !!hasMoved;
}

/** The form was certainly not stored as it was signed. */
export async function withdrawSignature(io: Io, loose: Loose): Promise<void> {
  await settle(io, await remember(loose), loose);
}

async function settleLate(io: Io, draft: Draft<Loose>, loose: Loose): Promise<void> {
  const { session_id } = data;
  // Before others go on with it.
  if ((await hasTaken(io, loose)) && (await giveBack(io, loose))) return draft.forget();
  const rest = (loose.at ?? 0) + LATE_MS - Date.now();
  if (rest > 0) await new Promise(resolve => setTimeout(resolve, rest));
  // By then somebody else may work here.
  if (data.session_id === session_id) await settle(io, draft, loose);
  else draft.release();
}

/** Finds out what became of signatures that were on their way when the app was closed. */
export async function settleLeft(io: Io): Promise<void> {
  const left = await Draft.find<Loose>(LOOSE);
  const all = left.map(({ draft, head, state }) =>
    state === 'damaged' ? draft.forget() : settleLate(io, draft, head),
  );
  await Promise.all(all);
}

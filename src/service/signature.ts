import { data } from '@/core/data';
import { whileSending } from '@/core/info';
import { type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import type { Outcome } from '@/core/webservice';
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

const LOST = 'İmza sunucuya ulaşmadı. İmza duruyor, yeniden gönderilebilir.';
const MOST = 10;
/** The customer stands there. What comes later than this is found. */
export const PATIENCE_MS = 20_000;

/** The signatures of a service form; undefined when they couldn't be read. */
export async function signaturesOf(io: Io, form: unknown): Promise<Signature[] | undefined> {
  const filters = [{ field: '_key_shy_servisformu', operator: '=', value: form }];
  const args = { filters, sorts: '', params: '', limit: MOST };
  const outcome = await io.call(methods.servisImzaListele, args);
  return outcome.state === 'done' ? ((outcome.reply.result as Signature[]) ?? []) : undefined;
}

export const isFor = (process: unknown, png?: string) => (one: Signature) =>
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
    { isAgain },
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

/**
 * Nothing may stay signed that didn't happen. What can't be found out or taken back now is left to the next visit. True:
 * the form has taken the step that was signed.
 */
export async function settle(io: Io, draft: Draft<Loose>, loose: Loose): Promise<boolean> {
  const row = loose.unlessMoved ? await rowNow(io, loose.form) : null;
  const hasMoved = !!row && sameKey(row._key_shy_servisformu_tipi_sureci, loose.process);
  const isGone = !hasMoved && row !== undefined && (await takeBack(io, loose));
  if (!hasMoved && !isGone) {
    draft.release();
    return false;
  }
  await draft.forget();
  if (isGone && loose.unlessMoved) await io.ask('Mobil İmza', loose.unlessMoved, ['Tamam'], 'Warning');
  return hasMoved;
}

/** The form was certainly not stored as it was signed. */
export async function withdrawSignature(io: Io, loose: Loose): Promise<void> {
  await settle(io, await remember(loose), loose);
}

async function settleLate(io: Io, draft: Draft<Loose>, loose: Loose): Promise<void> {
  const { session_id } = data;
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
    state === 'sealed' ? draft.forget() : settleLate(io, draft, head),
  );
  await Promise.all(all);
}

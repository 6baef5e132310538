import { data } from '@/core/data';
import { whileSending } from '@/core/info';
import { hasKey, keyNumber, keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import type { Outcome } from '@/core/webservice';
import { isLike } from '@/framework/delivery/same';
import type { Io } from '@/framework/io';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { serviceSession } from '../form/serviceSession';
import { asksSignature, asksWork, type Process } from '../process';
import { rowNow, type ServiceRow, signedFor } from '../row';
import { remember, settle, storeSignature } from '../signature';
import { surely } from '../sure';
import type { Work } from './askWork';

/** What the user does in between: a signature on the glass, the work done. Nothing of it is sent before all is there. */
export interface Hands {
  sign(about: string): Promise<string | undefined>;
  work(): Promise<(Work & { text: string }) | undefined>;
}

const LOST = 'Sunucudan yanıt alınamadı, değişikliğin yapıldığı kesin değil.';

const TWICE =
  'Bağlantı kesilince ağ kaydı yeniden göndermiş: yapılan işlem formda iki kez var. Fazlasını formdan silin.';

const about = (row: ServiceRow, process: Process, what: string) =>
  `${row.fisno} numaralı servis formu ${process.aciklama} ${what}`;

/** A closed form takes no change from the list. */
export function isClosed(io: Pick<Io, 'say'>, row: ServiceRow): boolean {
  if (row.durum !== 'K') return false;
  io.say(`${row.fisno} numaralı servis formu kapatılmıştır, kontrol ediniz!`, 'Warning');
  return true;
}

/**
 * Changes fields of a form. `times`: how often a change without an answer has arrived; undefined when that can't be told
 * now. `twins` hears when the network has made two of it.
 */
async function sendChange(
  io: Io,
  row: ServiceRow,
  values: Record<string, unknown>,
  times: () => Promise<number | undefined>,
  twins?: () => void,
): Promise<Outcome | undefined> {
  if (isClosed(io, row)) return undefined;
  const send = () =>
    whileSending(io.call('shy_servisformu_guncelle', { kart: { _key: row._key, ...values } }));
  const find = async () => {
    const count = await times();
    return count === undefined ? undefined : Array(count).fill({});
  };
  const outcome = await surely(io, LOST, send, find, { twins });
  if (outcome.state === 'unknown') io.say(`${row.fisno}: ${translate._(LOST)}`, 'Error');
  // One that was looked for has no text of its own.
  if (outcome.state === 'done')
    io.say(outcome.reply.msg || `${row.fisno}: ${translate._('Değişiklik yapıldı.')}`, 'Success');
  return outcome;
}

/** The same of fields that are listed: `isIn` tells from the row as it is now. */
export const updateForm = (
  io: Io,
  row: ServiceRow,
  values: Record<string, unknown>,
  isIn: (now: ServiceRow) => boolean,
): Promise<Outcome | undefined> =>
  sendChange(io, row, values, async () => {
    const now = await rowNow(io, row._key);
    return now === undefined ? undefined : Number(now !== null && isIn(now));
  });

const workLine = (
  { solution, time, unit, text }: Work & { text: string },
  process: unknown,
  department: unknown,
) => ({
  _key: 0,
  _key_shy_soruncozumturu: keyNumber(solution),
  harcananzaman: time,
  harcananzamanturu: unit,
  _key_sis_kullanici: keyText(data.kullaniciDict?._key) || 0,
  aciklama: text,
  _key_shy_servisformu_tipi_sureci: process,
  _key_sis_departman: department || 0,
});

/** Moves a form on; true when it stands there. Its signature is stored just before, and withdrawn when the form stays. */
export async function changeProcess(
  io: Io,
  row: ServiceRow,
  process: Process,
  hands: Hands,
): Promise<boolean> {
  if (isClosed(io, row)) return false;
  const png = asksSignature(process) ? await hands.sign(signedFor(row)) : '';
  if (png === undefined) return false;
  const work = asksWork(process) ? await hands.work() : null;
  if (work === undefined) return false;

  const signed = png && {
    form: row._key,
    process: process._key,
    png,
    unlessMoved: about(row, process, 'süreci imzası alınamamıştır.'),
  };
  const kept = signed && (await remember(signed));
  const from = row._key_shy_servisformu_tipi_sureci;
  let isOut = false;
  const stays = async (outcome?: Outcome) => {
    if (!kept) return false;
    const reasons = outcome?.state === 'refused' ? outcome.reasons : [];
    const unlessMoved = [...reasons, signed.unlessMoved].join('\n');
    const isUnheard = outcome?.state === 'unknown' || undefined;
    return settle(io, kept, { ...signed, unlessMoved, isUnheard, ...(isOut && isUnheard && { from }) });
  };
  if (signed) {
    const stored = await storeSignature(io, row._key, process._key, png);
    if (stored.state !== 'done') return stays(stored);
    io.say(about(row, process, 'süreci imzası alınmıştır.'), 'Success');
  }
  const department = keyOf(process._key_sis_departman);
  const values = {
    ...(work && { m_yapilanislemler: [workLine(work, process._key, department)] }),
    _key_shy_servisformu_tipi_sureci: process._key,
    ...(!work && hasKey(department) && { _key_sis_departman: department }),
  };
  if (kept) await remember({ ...signed, from }, kept);
  isOut = true;
  const outcome = await updateForm(io, row, values, now =>
    sameKey(now._key_shy_servisformu_tipi_sureci, process._key),
  );
  if (outcome?.state !== 'done') return stays(outcome);
  if (kept) await kept.forget();
  return true;
}

/** Records what was done without moving the form on. */
export async function recordWork(io: Io, row: ServiceRow, work: Work & { text: string }): Promise<boolean> {
  const line = workLine(work, row._key_shy_servisformu_tipi_sureci, row._key_sis_departman);
  // The list doesn't show it. The same work can have been done before.
  const session = new EditingSession(serviceSession, io.call);
  const count = async () => {
    const lines: Row[] | undefined = (await session.peek(row._key))?.m_yapilanislemler;
    return lines?.filter(one => isLike(line, one)).length;
  };
  const before = await whileSending(count());
  const times = async () => {
    const now = before === undefined ? undefined : await count();
    return now === undefined ? undefined : Math.max(0, now - before!);
  };
  const twins = () => void io.ask('Uyarı!', `${row.fisno}: ${translate._(TWICE)}`, ['Tamam'], 'Warning');
  const outcome = await sendChange(io, row, { m_yapilanislemler: [line] }, times, twins);
  return outcome?.state === 'done';
}

const followers = ({ takipcikullanicikeys: keys }: ServiceRow) =>
  String(keys || '')
    .split(',')
    .filter(Boolean);

/** Whoever has begun to follow it since the list was read goes on doing so. */
export async function follow(io: Io, listed: ServiceRow): Promise<boolean> {
  const row = await whileSending(rowNow(io, listed._key));
  if (!row) return false;
  const keys = [...followers(row), data.kullaniciKey].map(keyNumber);
  const isIn = (now: ServiceRow) => followers(now).some(key => sameKey(key, data.kullaniciKey));
  return (await updateForm(io, row, { takipcikullanicikeys: keys }, isIn))?.state === 'done';
}

import { data, userKeys } from '@/core/data';
import { showWhileSending } from '@/core/infoPanel';
import { hasKey, keyNumber, keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { isMatch } from '@/framework/sending/compare';
import { type PendingRequest, type SendResult, sendOnce } from '@/framework/sending/sendOnce';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { serviceSession } from '../form/serviceSession';
import { asksSignature, asksWork, type Process } from '../process';
import { isUnsaved, rowNow, type ServiceRow, UNSAVED } from '../row';
import {
  bring,
  draw,
  dropEarlier,
  keeper,
  leaveOnServer,
  overGlass,
  type Sign,
  type Signed,
  startDraft,
} from '../signature';
import type { Work } from './askWork';

/** What the user does in between: a signature on the glass, the work done. Nothing of it is sent before all is there. */
export interface Hands {
  sign: Sign;
  work(): Promise<(Work & { text: string }) | undefined>;
}

const STEP = '_key_shy_servisformu_tipi_sureci';
const AGAIN = 'Tekrar Dene';
const UNSIGNED =
  'İmza sunucuya ulaşmadı, süreç değişmedi. Bağlantı gelince tekrar deneyin; uygulama kapanırsa imza yeniden alınır.';
const LOST = 'Sunucudan yanıt alınamadı, değişikliğin yapıldığı kesin değil.';

const TWICE =
  'Bağlantı kesilince ağ kaydı yeniden göndermiş: yapılan işlem formda iki kez var. Fazlasını formdan silin.';

const about = (row: ServiceRow, process: Process, what: string) =>
  `${row.fisno} numaralı servis formu ${process.aciklama} ${what}`;

/** A closed form takes no change from the list. */
export function isClosed(io: Pick<AppServices, 'showMessage'>, row: ServiceRow): boolean {
  if (row.durum !== 'K') return false;
  io.showMessage(`${row.fisno} numaralı servis formu kapatılmıştır, kontrol ediniz!`, 'Warning');
  return true;
}

const STOPPED: SendResult = { state: 'stopped' };

/** Sends for as long as the user wants, where nobody knows whether it has arrived. */
async function surely(app: AppServices, lost: string, send: () => Promise<SendResult>): Promise<SendResult> {
  for (;;) {
    const fate = await send();
    const isOpen = data.session_id && (fate.state === 'unknown' || fate.state === 'unsent');
    if (!isOpen || (await app.askUser('Uyarı!', lost, [AGAIN, 'Vazgeç'], 'Warning')) !== AGAIN) return fate;
  }
}

/**
 * Changes fields of a form. `times`: how often a change without an answer has arrived; undefined when that can't be told
 * now. `twins` hears when the network has made two of it.
 */
async function sendChange(
  app: AppServices,
  row: ServiceRow,
  values: Record<string, unknown>,
  times: () => Promise<number | undefined>,
  onDuplicates?: () => void,
): Promise<SendResult> {
  if (isClosed(app, row)) return { state: 'stopped' };
  let earlierTry: PendingRequest | undefined;
  const last = await surely(app, LOST, () =>
    sendOnce<PendingRequest>({
      earlierTry,
      prepare: () => ({}),
      notePending: async sent => {
        earlierTry = sent;
      },
      send: () =>
        showWhileSending(app.callServer('shy_servisformu_guncelle', { kart: { _key: row._key, ...values } })),
      find: async () => {
        const count = await times();
        return count === undefined ? undefined : { matches: Array(count).fill({}) };
      },
      askWhichRecord: async () => undefined,
      onDuplicates,
    }),
  );
  // A refusal says nothing of an earlier try that can still arrive.
  const fate: SendResult =
    last.state === 'refused' && earlierTry ? { state: 'unknown', candidates: [] } : last;
  if (fate.state === 'unknown' || fate.state === 'unsent')
    app.showMessage(`${row.fisno}: ${translate._(LOST)}`, 'Error');
  // One that was looked for has no text of its own.
  if (fate.state === 'stored')
    app.showMessage(fate.reply.msg || `${row.fisno}: ${translate._('Değişiklik yapıldı.')}`, 'Success');
  return fate;
}

/** The same of fields that are listed: `isIn` tells from the row as it is now. */
export const updateForm = (
  app: AppServices,
  row: ServiceRow,
  values: Record<string, unknown>,
  isIn: (now: ServiceRow) => boolean,
): Promise<SendResult> =>
  sendChange(app, row, values, async () => {
    const now = await rowNow(app, row._key);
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

/** Moves a form on; true when it stands there. Its signature goes ahead, and is taken back when the form stays. */
export async function changeProcess(
  app: AppServices,
  row: ServiceRow,
  process: Process,
  { sign, work: askWork }: Hands,
): Promise<boolean> {
  if (isClosed(app, row)) return false;
  // The customer would sign without the material that only this device knows.
  if (asksSignature(process) && (await isUnsaved(row))) {
    await app.askUser('Uyarı!', `${row.fisno}\n${translate._(UNSAVED)}`, ['Tamam'], 'Warning');
    return false;
  }
  const { _key, _key_sis_departman } = process;
  const signed: Signed = { form: row._key, process: _key, from: row[STEP], ...overGlass(row) };
  if (asksSignature(process) && !(await draw(app, sign, signed, signed))) return false;
  const work = asksWork(process) ? await askWork() : null;
  if (work === undefined) return false;

  const department = keyOf(_key_sis_departman);
  const values = {
    ...(work && { m_yapilanislemler: [workLine(work, _key, department)] }),
    [STEP]: _key,
    ...(!work && hasKey(department) && { _key_sis_departman: department }),
  };
  const change = async () => {
    const fate = await updateForm(app, row, values, now => sameKey(now[STEP], _key));
    if (fate.state === 'stored') void dropEarlier(app, row);
    return fate;
  };
  if (!signed.png) return (await change()).state === 'stored';

  const draft = startDraft();
  const keep = keeper(signed, draft);
  let fate = await surely(app, UNSIGNED, async () => (await bring(app, sign, signed, keep)) ?? STOPPED);
  if (fate.state === 'stored') {
    app.showMessage(about(row, process, 'süreci imzası alınmıştır.'), 'Success');
    const { sent } = signed;
    await keep({ sent: { at: Date.now() } });
    fate = await change();
    // The next visit finds out whether it has taken the step.
    if (fate.state === 'unknown') draft.release();
    if (fate.state === 'unknown') return false;
    await keep({ sent });
  }
  const isMoved = fate.state === 'stored';
  const settled = leaveOnServer(app, signed, isMoved ? 1 : 0, draft);
  if (isMoved) return true;
  await settled;
  const reasons = fate.state === 'refused' ? fate.reasons : [];
  const text = [...reasons, about(row, process, 'süreci imzası alınamamıştır.')].join('\n');
  await app.askUser('Mobil İmza', text, ['Tamam'], 'Warning');
  return false;
}

/** The work that stands in a form, which no list shows; undefined when it can't be read. */
export async function workIn(
  io: Pick<AppServices, 'callServer'>,
  { _key }: ServiceRow,
): Promise<Row[] | undefined> {
  const session = new EditingSession(serviceSession, io.callServer);
  return resultOf(await session.fetchStoredRecord(_key))?.m_yapilanislemler;
}

/** Records what was done without moving the form on. */
export async function recordWork(
  app: AppServices,
  row: ServiceRow,
  work: Work & { text: string },
): Promise<boolean> {
  const line = workLine(work, row._key_shy_servisformu_tipi_sureci, row._key_sis_departman);
  // The same work can have been done before.
  const count = async () => (await workIn(app, row))?.filter(one => isMatch(line, one)).length;
  const before = await showWhileSending(count());
  const times = async () => {
    const now = before === undefined ? undefined : await count();
    return now === undefined ? undefined : Math.max(0, now - before!);
  };
  const twins = () => void app.askUser('Uyarı!', `${row.fisno}: ${translate._(TWICE)}`, ['Tamam'], 'Warning');
  return (await sendChange(app, row, { m_yapilanislemler: [line] }, times, twins)).state === 'stored';
}

const followers = ({ takipcikullanicikeys: keys }: ServiceRow) =>
  String(keys || '')
    .split(',')
    .filter(Boolean);

/** Whoever has begun to follow it since the list was read goes on doing so. */
export async function follow(app: AppServices, listed: ServiceRow): Promise<boolean> {
  const row = await showWhileSending(rowNow(app, listed._key));
  if (!row) return false;
  const keys = [...followers(row), ...userKeys()].map(keyNumber);
  const isIn = (now: ServiceRow) => followers(now).some(key => sameKey(key, data.kullaniciKey));
  return (await updateForm(app, row, { takipcikullanicikeys: keys }, isIn)).state === 'stored';
}

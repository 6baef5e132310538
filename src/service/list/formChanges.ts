import { data, userKeys } from '@/core/data';
import { showWhileSending } from '@/core/infoPanel';
import { hasKey, keyNumber, keyOf, keyText, sameKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { isMatch } from '@/framework/sending/compare';
import { type PendingRequest, type SendResult, sendOnce } from '@/framework/sending/sendOnce';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { serviceSession } from '@/service/form/serviceSession';
import { fetchRow, HAS_DRAFT_TEXT, hasDraft, type ServiceFormRow } from '@/service/serviceFormRow';
import { requiresSignature, requiresWork, type ServiceStep } from '@/service/serviceSteps';
import {
  type AskForSignature,
  cleanUpEarlierSignatures,
  cleanUpSignature,
  contentToSign,
  createDraftUpdater,
  obtainSignature,
  type PendingSignature,
  signAndSend,
  startSignatureDraft,
} from '@/service/signature';
import type { WorkDone } from './WorkDialog';

/** What the user does in between: a signature on the glass, the work done. Nothing of it is sent before all is there. */
export interface StepDialogs {
  askForSignature: AskForSignature;
  askForWork(): Promise<(WorkDone & { text: string }) | undefined>;
}

const STEP = '_key_shy_servisformu_tipi_sureci';
const TRY_AGAIN = 'Tekrar Dene';
const SIGNATURE_NOT_SENT =
  'İmza sunucuya ulaşmadı, süreç değişmedi. Bağlantı gelince tekrar deneyin; uygulama kapanırsa imza yeniden alınır.';
const NO_ANSWER = 'Sunucudan yanıt alınamadı, değişikliğin yapıldığı kesin değil.';

const WORK_STORED_TWICE =
  'Bağlantı kesilince ağ kaydı yeniden göndermiş: yapılan işlem formda iki kez var. Fazlasını formdan silin.';

const describeStep = (row: ServiceFormRow, step: ServiceStep, outcome: string) =>
  `${row.fisno} numaralı servis formu ${step.aciklama} ${outcome}`;

/** A closed form takes no change from the list. */
export function refuseIfClosed(app: Pick<AppServices, 'showMessage'>, row: ServiceFormRow): boolean {
  if (row.durum !== 'K') return false;
  app.showMessage(`${row.fisno} numaralı servis formu kapatılmıştır, kontrol ediniz!`, 'Warning');
  return true;
}

const STOPPED: SendResult = { state: 'stopped' };

/** Sends for as long as the user wants, where nobody knows whether it has arrived. */
async function sendWithRetry(
  app: AppServices,
  question: string,
  send: () => Promise<SendResult>,
): Promise<SendResult> {
  for (;;) {
    const result = await send();
    const isUndecided = data.session_id && (result.state === 'unknown' || result.state === 'unsent');
    if (
      !isUndecided ||
      (await app.askUser('Uyarı!', question, [TRY_AGAIN, 'Vazgeç'], 'Warning')) !== TRY_AGAIN
    )
      return result;
  }
}

/**
 * Changes fields of a form. `times`: how often a change without an answer has arrived; undefined when that can't be told
 * now. `twins` hears when the network has made two of it.
 */
async function sendValues(
  app: AppServices,
  row: ServiceFormRow,
  values: Record<string, unknown>,
  countArrived: () => Promise<number | undefined>,
  onDuplicates?: () => void,
): Promise<SendResult> {
  if (refuseIfClosed(app, row)) return { state: 'stopped' };
  let earlierTry: PendingRequest | undefined;
  const lastResult = await sendWithRetry(app, NO_ANSWER, () =>
    sendOnce<PendingRequest>({
      earlierTry,
      prepare: () => ({}),
      notePending: async sent => {
        earlierTry = sent;
      },
      send: () =>
        showWhileSending(app.callServer('shy_servisformu_guncelle', { kart: { _key: row._key, ...values } })),
      find: async () => {
        const count = await countArrived();
        return count === undefined ? undefined : { matches: Array(count).fill({}) };
      },
      askWhichRecord: async () => undefined,
      onDuplicates,
    }),
  );
  // A refusal says nothing of an earlier try that can still arrive.
  const result: SendResult =
    lastResult.state === 'refused' && earlierTry ? { state: 'unknown', candidates: [] } : lastResult;
  if (result.state === 'unknown' || result.state === 'unsent')
    app.showMessage(`${row.fisno}: ${translate._(NO_ANSWER)}`, 'Error');
  // One that was looked for has no text of its own.
  if (result.state === 'stored')
    app.showMessage(result.reply.msg || `${row.fisno}: ${translate._('Değişiklik yapıldı.')}`, 'Success');
  return result;
}

/** The same of fields that are listed: `isIn` tells from the row as it is now. */
export const updateListedValues = (
  app: AppServices,
  row: ServiceFormRow,
  values: Record<string, unknown>,
  isApplied: (currentRow: ServiceFormRow) => boolean,
): Promise<SendResult> =>
  sendValues(app, row, values, async () => {
    const currentRow = await fetchRow(app, row._key);
    return currentRow === undefined ? undefined : Number(currentRow !== null && isApplied(currentRow));
  });

const createWorkLine = (
  { solution, time, unit, text }: WorkDone & { text: string },
  stepKey: unknown,
  departmentKey: unknown,
) => ({
  _key: 0,
  _key_shy_soruncozumturu: keyNumber(solution),
  harcananzaman: time,
  harcananzamanturu: unit,
  _key_sis_kullanici: keyText(data.kullaniciDict?._key) || 0,
  aciklama: text,
  _key_shy_servisformu_tipi_sureci: stepKey,
  _key_sis_departman: departmentKey || 0,
});

/** Moves a form on; true when it stands there. Its signature goes ahead, and is taken back when the form stays. */
export async function changeStep(
  app: AppServices,
  row: ServiceFormRow,
  step: ServiceStep,
  { askForSignature, askForWork }: StepDialogs,
): Promise<boolean> {
  if (refuseIfClosed(app, row)) return false;
  // The customer would sign without the material that only this device knows.
  if (requiresSignature(step) && (await hasDraft(row))) {
    await app.askUser('Uyarı!', `${row.fisno}\n${translate._(HAS_DRAFT_TEXT)}`, ['Tamam'], 'Warning');
    return false;
  }
  const { _key, _key_sis_departman } = step;
  const signature: PendingSignature = {
    form: row._key,
    process: _key,
    from: row[STEP],
    ...contentToSign(row),
  };
  if (requiresSignature(step) && !(await obtainSignature(app, askForSignature, signature, signature)))
    return false;
  const work = requiresWork(step) ? await askForWork() : null;
  if (work === undefined) return false;

  const departmentKey = keyOf(_key_sis_departman);
  const values = {
    ...(work && { m_yapilanislemler: [createWorkLine(work, _key, departmentKey)] }),
    [STEP]: _key,
    ...(!work && hasKey(departmentKey) && { _key_sis_departman: departmentKey }),
  };
  const sendStep = async () => {
    const result = await updateListedValues(app, row, values, currentRow => sameKey(currentRow[STEP], _key));
    if (result.state === 'stored') void cleanUpEarlierSignatures(app, row);
    return result;
  };
  if (!signature.png) return (await sendStep()).state === 'stored';

  const draft = startSignatureDraft();
  const updateDraft = createDraftUpdater(signature, draft);
  let result = await sendWithRetry(
    app,
    SIGNATURE_NOT_SENT,
    async () => (await signAndSend(app, askForSignature, signature, updateDraft)) ?? STOPPED,
  );
  if (result.state === 'stored') {
    app.showMessage(describeStep(row, step, 'süreci imzası alınmıştır.'), 'Success');
    const { sent } = signature;
    await updateDraft({ sent: { at: Date.now() } });
    result = await sendStep();
    // The next visit finds out whether it has taken the step.
    if (result.state === 'unknown') draft.release();
    if (result.state === 'unknown') return false;
    await updateDraft({ sent });
  }
  const hasTakenStep = result.state === 'stored';
  const cleaningUp = cleanUpSignature(app, signature, hasTakenStep ? 1 : 0, draft);
  if (hasTakenStep) return true;
  await cleaningUp;
  const reasons = result.state === 'refused' ? result.reasons : [];
  const text = [...reasons, describeStep(row, step, 'süreci imzası alınamamıştır.')].join('\n');
  await app.askUser('Mobil İmza', text, ['Tamam'], 'Warning');
  return false;
}

/** The work that stands in a form, which no list shows; undefined when it can't be read. */
export async function fetchWorkLines(
  app: Pick<AppServices, 'callServer'>,
  { _key }: ServiceFormRow,
): Promise<Row[] | undefined> {
  const session = new EditingSession(serviceSession, app.callServer);
  return resultOf(await session.fetchStoredRecord(_key))?.m_yapilanislemler;
}

/** Records what was done without moving the form on. */
export async function addWork(
  app: AppServices,
  row: ServiceFormRow,
  work: WorkDone & { text: string },
): Promise<boolean> {
  const line = createWorkLine(work, row._key_shy_servisformu_tipi_sureci, row._key_sis_departman);
  // The same work can have been done before.
  const countSameWork = async () =>
    (await fetchWorkLines(app, row))?.filter(one => isMatch(line, one)).length;
  const countBefore = await showWhileSending(countSameWork());
  const countArrived = async () => {
    const countNow = countBefore === undefined ? undefined : await countSameWork();
    return countNow === undefined ? undefined : Math.max(0, countNow - countBefore!);
  };
  const showDuplicates = () =>
    void app.askUser('Uyarı!', `${row.fisno}: ${translate._(WORK_STORED_TWICE)}`, ['Tamam'], 'Warning');
  return (
    (await sendValues(app, row, { m_yapilanislemler: [line] }, countArrived, showDuplicates)).state ===
    'stored'
  );
}

const followerKeys = ({ takipcikullanicikeys: keys }: ServiceFormRow) =>
  String(keys || '')
    .split(',')
    .filter(Boolean);

/** Whoever has begun to follow it since the list was read goes on doing so. */
export async function followForm(app: AppServices, listedRow: ServiceFormRow): Promise<boolean> {
  const row = await showWhileSending(fetchRow(app, listedRow._key));
  if (!row) return false;
  const keys = [...followerKeys(row), ...userKeys()].map(keyNumber);
  const isApplied = (currentRow: ServiceFormRow) =>
    followerKeys(currentRow).some(key => sameKey(key, data.kullaniciKey));
  return (await updateListedValues(app, row, { takipcikullanicikeys: keys }, isApplied)).state === 'stored';
}

import { MAY_NOT_LIST_USERS } from '@/core/backgroundData';
import { data, userKeys } from '@/core/data';
import { showWhileSending } from '@/core/infoPanel';
import { hasKey, keyNumber, keyOf, keyText, sameKey } from '@/core/keys';
import type {
  EditedServiceForm,
  ServiceForm,
  ServiceFormRow,
  ServiceFormWork,
  ServiceStep,
} from '@/core/records/service';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { isMatch } from '@/framework/sending/compare';
import { type PendingRequest, type SendResult, sendOnce } from '@/framework/sending/sendOnce';
import { EditingSession } from '@/framework/session/editingSession';
import { type DEPARTMENT, STEP } from '../fields';
import { serviceSession } from '../form/serviceSession';
import { fetchRow, HAS_DRAFT_TEXT, hasDraft } from '../serviceFormRow';
import { requiresSignature, requiresWork } from '../serviceSteps';
import {
  type AskForSignature,
  cleanUpSignature,
  contentToSign,
  createDraftUpdater,
  obtainSignature,
  type PendingSignature,
  signAndSend,
  startSignatureDraft,
} from '../signature';
import { cleanUpEarlierSignatures } from '../signSavedForms';
import type { WorkDone } from './WorkDialog';

/** Work done, with the name of the solution (`text`). */
export type NamedWork = WorkDone & { text: string };

/** What `changeStep` asks if the step requires it. */
export interface StepDialogs {
  askForSignature: AskForSignature;
  askForWork(): Promise<NamedWork | undefined>;
}

/** New values of a form, by field. Lines are added to those that are there. */
type FormChange = { [F in keyof ServiceForm]?: unknown };

const TRY_AGAIN = 'Tekrar Dene';
const SIGNATURE_NOT_SENT =
  'İmza sunucuya ulaşmadı, süreç değişmedi. Bağlantı gelince tekrar deneyin; uygulama kapanırsa imza yeniden alınır.';
const NO_ANSWER = 'Sunucudan yanıt alınamadı, değişikliğin yapıldığı kesin değil.';

const WORK_STORED_TWICE =
  'Bağlantı kesilince ağ kaydı yeniden göndermiş: yapılan işlem formda iki kez var. Fazlasını formdan silin.';

/**
 * Returns a message such as "SRV000010 numaralı servis formu Onarım süreci imzası alınmıştır.": `outcome` is its end.
 */
const describeStep = (row: ServiceFormRow, step: ServiceStep, outcome: string): string =>
  `${row.fisno} numaralı servis formu ${step.aciklama} ${outcome}`;

/** A closed form can't be changed, as its work is finished. Goes by this row, without asking the server. */
export function ensureNotClosed(app: Pick<AppServices, 'showMessage'>, row: ServiceFormRow): boolean {
  if (row.durum !== 'K') return true;
  app.showMessage(`${row.fisno} numaralı servis formu kapatılmıştır, kontrol ediniz!`, 'Warning');
  return false;
}

/** Tells the user that a form isn't in his list any more, such as because a colleague has deleted it. */
export const showFormNotFound = (
  app: Pick<AppServices, 'showMessage'>,
  { fisno }: Pick<ServiceFormRow, 'fisno'>,
): void => app.showMessage(`${fisno} numaralı servis formu bulunamadı.`);

const STOPPED: SendResult = { state: 'stopped' };

/**
 * Calls `send`. As long as there is no answer or no connection, asks the user whether to try again (`question` is what
 * he reads). Returns the last result; the caller shows a refusal, and that it was given up. Doesn't ask again after a
 * refusal, or when the login has ended.
 */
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
 * Does what `updateListedValues` says for any change, also of values that the list doesn't show.
 * @param countArrived returns how often the change is in the form, undefined if the server can't tell now
 * @param onDuplicates called if the network has sent the change twice and the server has stored both
 */
async function sendValues(
  app: AppServices,
  row: ServiceFormRow,
  values: FormChange,
  countArrived: () => Promise<number | undefined>,
  onDuplicates?: () => void,
): Promise<SendResult> {
  if (!ensureNotClosed(app, row)) return { state: 'stopped' };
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
  // After a refusal an earlier try can still arrive.
  const result: SendResult =
    lastResult.state === 'refused' && earlierTry ? { state: 'unknown', candidates: [] } : lastResult;
  if (result.state === 'unknown' || result.state === 'unsent')
    app.showMessage(`${row.fisno}: ${translate._(NO_ANSWER)}`, 'Error');
  // A change that was found after a lost answer comes without the server's message.
  if (result.state === 'stored')
    app.showMessage(result.reply.msg || `${row.fisno}: ${translate._('Değişiklik yapıldı.')}`, 'Success');
  return result;
}

/**
 * Changes fields of a stored form on the server, and tells the user the result, whatever it is; the caller reloads the
 * list. Without an answer looks whether the change has arrived, and if not asks him whether to try again. If the form
 * is closed, tells him so, sends nothing, and returns "stopped". `isApplied`: whether a listed form has the new values.
 */
export const updateListedValues = (
  app: AppServices,
  row: ServiceFormRow,
  values: FormChange,
  isApplied: (currentRow: ServiceFormRow) => boolean,
): Promise<SendResult> =>
  sendValues(app, row, values, async () => {
    const currentRow = await fetchRow(app, row._key);
    return currentRow === undefined ? undefined : Number(currentRow !== null && isApplied(currentRow));
  });

/**
 * Returns a new line of work done (`m_yapilanislemler`) as the server takes it, with the user as the one who did it, or
 * nobody if he may not read the users. Its description is the solution's name.
 */
const createWorkLine = (
  { solution, time, unit, text }: NamedWork,
  stepKey: unknown,
  departmentKey: unknown,
): Record<keyof ServiceFormWork | typeof STEP | typeof DEPARTMENT, unknown> => ({
  _key: 0,
  _key_shy_soruncozumturu: keyNumber(solution),
  harcananzaman: time,
  harcananzamanturu: unit,
  _key_sis_kullanici: keyText(data.kullaniciDict?._key) || 0,
  aciklama: text,
  _key_shy_servisformu_tipi_sureci: stepKey,
  _key_sis_departman: departmentKey || 0,
});

/**
 * Moves a stored form to another step on the server, and returns whether it has taken the step. Before that lets the
 * customer sign and the user enter the work done, if the step requires it. Refuses a closed form, and a signature while
 * this device has a draft of the form. The caller reloads the list.
 *
 * The signature is sent first, and deleted again if the form doesn't take the step. If that isn't known for lack of an
 * answer, the app finds out when the list is opened next.
 */
export async function changeStep(
  app: AppServices,
  row: ServiceFormRow,
  step: ServiceStep,
  { askForSignature, askForWork }: StepDialogs,
): Promise<boolean> {
  if (!ensureNotClosed(app, row)) return false;
  // Material that is only in a draft on this device would be missing in what the customer signs.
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
    // Keep the draft: when the list is opened next, the app finds out whether the form has taken the step.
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

/** Fetches the lines of work done in a stored form. Doesn't show why the server has refused. */
export async function fetchWorkLines(
  app: Pick<AppServices, 'callServer'>,
  { _key }: Pick<ServiceFormRow, '_key'>,
): Promise<ServiceFormWork[] | undefined> {
  const session = new EditingSession<EditedServiceForm>(serviceSession, app.callServer);
  return resultOf(await session.fetchStoredRecord(_key))?.m_yapilanislemler;
}

/**
 * Adds work done to a stored form without changing its step, and tells the user the result, whatever it is. Returns
 * true if it is stored. Without an answer looks whether it has arrived, and if not asks him whether to try again. If
 * the network has stored it twice, tells him to delete one. If the form is closed, tells him so and sends nothing.
 */
export async function addWork(app: AppServices, row: ServiceFormRow, work: NamedWork): Promise<boolean> {
  const line = createWorkLine(work, row._key_shy_servisformu_tipi_sureci, row._key_sis_departman);
  // The form may have had the same work before, so a lost line is found by counting.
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

/** Returns the keys of the users who follow a form: ["12", "15"]. */
const followerKeys = ({
  takipcikullanicikeys: keys,
}: Pick<ServiceFormRow, 'takipcikullanicikeys'>): string[] =>
  String(keys || '')
    .split(',')
    .filter(Boolean);

/**
 * Makes the user a follower of a stored form, without a question, and tells him the result. Colleagues who follow it
 * stay followers: it is read again first. Returns whether he follows it now: not if he may not read the users, because
 * his key isn't known then.
 */
export async function followForm(app: AppServices, listedRow: ServiceFormRow): Promise<boolean> {
  if (!userKeys().length) {
    // Without his key he can't be added, and the server would call it a success.
    app.showMessage(MAY_NOT_LIST_USERS, 'Warning');
    return false;
  }
  const row = await showWhileSending(fetchRow(app, listedRow._key));
  if (row === null) showFormNotFound(app, listedRow);
  if (!row) return false;
  const keys = [...followerKeys(row), ...userKeys()].map(keyNumber);
  const isApplied = (currentRow: ServiceFormRow) =>
    followerKeys(currentRow).some(key => sameKey(key, data.kullaniciKey));
  return (await updateListedValues(app, row, { takipcikullanicikeys: keys }, isApplied)).state === 'stored';
}

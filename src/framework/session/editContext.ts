import type { AlertType } from '@/core/enums';
import { hasKey } from '@/core/keys';
import { type CallOutcome, checkConnection, collectTexts } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { ChangeQueue } from './changeQueue';
import type { EditingSession, LineId, Row } from './editingSession';

/** What every function that changes an open record is given: its editing session, and the app's dialogs and calls. */
export interface EditContext {
  session: EditingSession;
  app: AppServices;
  /**
   * Call it before each change. If the server has ended the session, rebuilds the record in a new one, which may ask
   * the user. Returns false if nothing can be changed now; the user knows why.
   */
  ensureSession(): Promise<boolean>;
  /**
   * Returns the key of the warehouse that the goods of a line leave; without a line, that of the record. Undefined or
   * missing if none leave.
   */
  sourceWarehouse?(line?: Row): unknown;
  /** See `takeTypedQuantity` in `ScanQueue`. */
  takeTypedQuantity?(code: Row, ownQuantity: string): string | undefined;
}

/** An open record, as far as the editors of its lines need it. */
export interface OpenRecord {
  session: EditingSession;
  context: EditContext;
  changeQueue: ChangeQueue;
  /** Shows the header values that the server has changed because of the lines. */
  refreshHeader(): void;
}

const MAX_RETRIES = 3;
/** Result when `ensureSession` returned false. The user has been told why, so nothing more is shown. */
const USER_STOPPED: CallOutcome<any> = { state: 'refused', reply: { code: -1 }, reasons: [] };

/**
 * Runs `call` in a live editing session. If the session has ended, first rebuilds the record in a new one, which may
 * ask the user; if that fails, returns a refusal without reasons, as he knows why. Runs `call` again, up to three
 * times, only if the session ended meanwhile, not for any other missing answer. The caller shows other refusals.
 */
export async function callInLiveSession(
  { session, ensureSession }: EditContext,
  call: () => Promise<CallOutcome<any>>,
): Promise<CallOutcome<any>> {
  for (let tries = 0; ; tries++) {
    if (!(await ensureSession())) return USER_STOPPED;
    const { sessionNumber } = session;
    const outcome = await call();
    // The new session can end as well, so give up after some tries.
    const isSessionLost = outcome.state === 'unknown' && session.hasEndedSince(sessionNumber);
    if (!isSessionLost || tries === MAX_RETRIES) return outcome;
  }
}

/**
 * Sends scanned codes to the open record, or only to its `line`. Without an answer reads the record again: sends the
 * codes once more only if the session has ended, else returns "unknown", and `session.wasCarriedOut(outcome)` tells
 * whether they are in. The caller shows a refusal. `before`: the lines just before the codes. Undefined if the session
 * can't be rebuilt; the user knows why.
 */
export async function sendCodes(
  { session, ensureSession }: EditContext,
  codeType: string,
  codes: Row[],
  line?: LineId,
): Promise<{ outcome: CallOutcome<any>; before: Map<LineId, Row> } | undefined> {
  while (await ensureSession()) {
    const before = session.linesById();
    const { sessionNumber } = session;
    const outcome = await session.scanCodes(codeType, codes, line, {}, before);
    if (outcome.state !== 'unknown') return { outcome, before };
    // The codes may have been added: read the record to find out.
    await session.rereadRecord();
    if (!session.hasEndedSince(sessionNumber))
      return { outcome, before: session.wasCarriedOut(outcome) ? before : session.linesById() };
  }
  return undefined;
}

const MAY_BE_UNSENT = 'Sunucuya ulaşılamadı: son girdiğiniz belgeye geçmemiş olabilir.';

/**
 * Makes a change over a bad connection. Without an answer repeats it once by itself, then asks the user before each
 * further try, and tells him when one has arrived. Returns "unknown" if he gives up; the caller shows a refusal.
 * `isAlreadyDone`: for calls that mustn't be carried out twice; it is asked after the record was read again, and true
 * ends the retries with "done".
 */
export async function callWithRetry(
  context: EditContext,
  call: () => Promise<CallOutcome<any>>,
  isAlreadyDone?: (outcome: CallOutcome) => boolean,
): Promise<CallOutcome<any>> {
  const { session, app } = context;
  /**
   * Asks the user whether to try again, unless `mayAskUser` is false, and checks the connection. Returns false if he
   * doesn't want to.
   */
  const waitForRetry = async (mayAskUser = true) => {
    const wantsRetry =
      !mayAskUser || (await confirm(app, 'Uyarı!', MAY_BE_UNSENT, 'Warning', ['Tekrar Dene', 'Vazgeç']));
    // Calls are refused while the connection counts as lost, so check it first.
    if (wantsRetry) await checkConnection();
    return wantsRetry;
  };
  const showArrived = () => app.showMessage('Son girdiğiniz belgeye geçti.', 'Success');
  for (let tries = 0; ; tries++) {
    const outcome = await callInLiveSession(context, call);
    if (outcome.state === 'done' && tries) showArrived();
    if (outcome.state !== 'unknown' || session.state.ended) return outcome;
    if (!(await waitForRetry(tries > 0))) return outcome;
    if (!isAlreadyDone) continue;
    while (!(await session.rereadRecord()) && !session.state.ended)
      if (!(await waitForRetry())) return outcome;
    // Whatever an ended session contained has to be sent again.
    if (session.state.ended || !isAlreadyDone(outcome)) continue;
    showArrived();
    return { state: 'done', reply: { code: 200 } };
  }
}

/**
 * Deletes a line of the open record on the server, without asking for confirmation, and tells the user that it is
 * deleted or why not; the record isn't saved by that. Without an answer tries once more by itself, then asks him
 * whether to go on trying. Returns false if the line is still there or may be.
 */
export async function removeLine(context: EditContext, id: LineId): Promise<boolean> {
  const { session, app } = context;
  // If another line has the same product, the record doesn't show which of them was deleted.
  const isGone = (sent: CallOutcome) => session.indexOf(id) < 0 || session.wasCarriedOut(sent);
  const outcome = await callWithRetry(context, () => session.deleteLine(id), isGone);
  showRefusal(app, outcome);
  if (outcome.state === 'done') app.showMessage('Kalem silindi.', 'Warning');
  return outcome.state === 'done';
}

/** A question or notice in a server's answer that the user has to see before the call is repeated. */
export interface ServerQuestion {
  name: string;
  text: string;
  /** The material or order that it is about. */
  _key?: unknown;
  /** Only informs: there is nothing to decide. */
  isNotice: boolean;
  value: unknown;
}

/**
 * Returns the questions that a server's answer contains (`s_warnings`), in their order, with notices that leave nothing
 * to decide (`isNotice`). [] if there are none. Only reads the answer: the caller asks the user.
 */
export const serverQuestionsIn = (reply: Row | undefined): ServerQuestion[] =>
  (Array.isArray(reply?.s_warnings) ? reply.s_warnings : reply?.s_warnings ? [reply.s_warnings] : []).flatMap(
    (entry: Row) => {
      const name = Object.keys(entry).find(one => one !== '_key');
      if (!name) return [];
      const value = entry[name];
      return [
        { name, value, text: String(value), _key: entry._key, isNotice: name.split('.')[0] === 'info' },
      ];
    },
  );

/**
 * Shows the user a question that the server has sent, and waits. Returns true only if he presses the yes button, so
 * false if he closes it; a notice has one button and always gives true. Sends nothing: the caller tells the server his
 * answer.
 */
export async function askServerQuestion(
  app: AppServices,
  { text, isNotice }: ServerQuestion,
  title: string,
  yesButton = 'Tamam',
  noButton = 'Vazgeç',
): Promise<boolean> {
  if (isNotice) {
    await app.askUser(title, text, ['Tamam'], 'Info');
    return true;
  }
  return (await app.askUser(title, text, [yesButton, noButton], 'Warning')) === yesButton;
}

/** Asks the user a yes-or-no question and waits. Returns true only if he presses the first button. */
export const confirm = async (
  app: AppServices,
  title: string,
  text: string,
  type: AlertType = 'Warning',
  [yes, no]: [string, string] = ['Tamam', 'Vazgeç'],
): Promise<boolean> => (await app.askUser(title, text, [yes, no], type)) === yes;

/**
 * Returns why the server refused a call. Undefined if it didn't, and for connection or login failures, which
 * `webservice` has already shown.
 */
export const refusalReasons = (outcome: CallOutcome<any>): readonly string[] | undefined =>
  outcome.state === 'refused' && [0, 202].includes(Number(outcome.reply.code)) ? outcome.reasons : undefined;

/** Shows why the server refused a call. Does nothing if it didn't, or if `webservice` has shown the failure already. */
export function showRefusal(app: AppServices, outcome: CallOutcome<any>): void {
  const reasons = refusalReasons(outcome);
  if (reasons) app.showMessage(reasons, 'Error');
}

/** Shows the warnings in a server's answer, if any. */
export function showWarnings(app: AppServices, reply: Row): void {
  const warnings = collectTexts(reply.warnings);
  if (warnings.length) app.showMessage(warnings, 'Warning');
}

/** Returns the key, or 0 if there is none: so the server wants an empty reference. */
export const keyOrZero = (key: unknown): any => (hasKey(key) ? key : 0);

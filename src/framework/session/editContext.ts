import type { AlertType } from '@/core/enums';
import { hasKey } from '@/core/keys';
import { type CallOutcome, checkConnection, collectTexts } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { ChangeQueue } from './changeQueue';
import type { EditingSession, LineId, Row } from './editingSession';

export interface EditContext {
  session: EditingSession;
  app: AppServices;
  /**
   * Before a change is sent: builds the document up in a new session if the old one has ended. False: the user
   * doesn't go on.
   */
  ensureSession(): Promise<boolean>;
}

/** An open record as the editors of its lines know it. */
export interface OpenRecord {
  session: EditingSession;
  context: EditContext;
  changeQueue: ChangeQueue;
  /** Its header follows what the lines have changed. */
  refreshHeader(): void;
}

const MAX_RETRIES = 3;
/** The outcome when the user doesn't go on. He has been told why. */
const USER_STOPPED: CallOutcome<any> = { state: 'refused', reply: { code: -1 }, reasons: [] };

/**
 * Makes a change, and makes it again if the session has ended under it. Only for changes that can be made twice
 * without harm. If the document is being built up again, that is waited for: its old values would replace the new
 * one.
 */
export async function callInLiveSession(
  { session, ensureSession }: EditContext,
  call: () => Promise<CallOutcome<any>>,
): Promise<CallOutcome<any>> {
  for (let tries = 0; ; tries++) {
    if (!(await ensureSession())) return USER_STOPPED;
    const { sessionNumber } = session;
    const outcome = await call();
    // The new session can end too. After some tries it is left to the user.
    const isSessionLost = outcome.state === 'unknown' && session.hasEndedSince(sessionNumber);
    if (!isSessionLost || tries === MAX_RETRIES) return outcome;
  }
}

/**
 * Sends codes, again for as long as their session ends under them. The lines as they stood before tell what has come in.
 * Undefined: the user doesn't go on.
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
    // The codes may be in although the answer was lost: read the record to find out.
    await session.rereadRecord();
    if (!session.hasEndedSince(sessionNumber))
      return { outcome, before: session.wasCarriedOut(outcome) ? before : session.linesById() };
  }
  return undefined;
}

const MAY_BE_UNSENT = 'Sunucuya ulaşılamadı: son girdiğiniz belgeye geçmemiş olabilir.';

/**
 * Makes a change over a bad connection: repeats it once by itself, then as often as the user wants. For what must not
 * come in twice, `isIn` says whether the document has it already; the document is read again before that.
 */
export async function callWithRetry(
  context: EditContext,
  call: () => Promise<CallOutcome<any>>,
  isAlreadyDone?: (outcome: CallOutcome) => boolean,
): Promise<CallOutcome<any>> {
  const { session, app } = context;
  const waitForRetry = async (mayAskUser = true) => {
    const wantsRetry =
      !mayAskUser || (await confirm(app, 'Uyarı!', MAY_BE_UNSENT, 'Warning', ['Tekrar Dene', 'Vazgeç']));
    // The record is read first, which doesn't look by itself whether there is a connection again.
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
    // What an ended session had is gone with it: a new one is asked for first.
    if (session.state.ended || !isAlreadyDone(outcome)) continue;
    showArrived();
    return { state: 'done', reply: { code: 200 } };
  }
}

/** Takes a line out of the record, and tells the user what came of it. */
export async function removeLine(context: EditContext, id: LineId): Promise<boolean> {
  const { session, app } = context;
  // Of two lines with the same goods the one that is left can't be told from the one that is gone.
  const isGone = (sent: CallOutcome) => session.indexOf(id) < 0 || session.wasCarriedOut(sent);
  const outcome = await callWithRetry(context, () => session.deleteLine(id), isGone);
  showRefusal(app, outcome);
  if (outcome.state === 'done') app.showMessage('Kalem silindi.', 'Warning');
  return outcome.state === 'done';
}

/** Something the server wants to know before it goes on. */
export interface ServerQuestion {
  name: string;
  text: string;
  /** The material or order that it is about. */
  _key?: unknown;
  /** Nothing to decide. */
  isNotice: boolean;
  value: unknown;
}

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

/** Puts one question. Leaving it is a no: only a button agrees. */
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

export const confirm = async (
  app: AppServices,
  title: string,
  text: string,
  type: AlertType = 'Warning',
  [yes, no]: [string, string] = ['Tamam', 'Vazgeç'],
): Promise<boolean> => (await app.askUser(title, text, [yes, no], type)) === yes;

/** Why the server refused a call. Failures of the connection have been said by `webservice` already. */
export const refusalReasons = (outcome: CallOutcome<any>): readonly string[] | undefined =>
  outcome.state === 'refused' && [0, 202].includes(Number(outcome.reply.code)) ? outcome.reasons : undefined;

export function showRefusal(app: AppServices, outcome: CallOutcome<any>): void {
  const reasons = refusalReasons(outcome);
  if (reasons) app.showMessage(reasons, 'Error');
}

export function showWarnings(app: AppServices, reply: Row): void {
  const warnings = collectTexts(reply.warnings);
  if (warnings.length) app.showMessage(warnings, 'Warning');
}

export const keyOrZero = (key: unknown): any => (hasKey(key) ? key : 0);

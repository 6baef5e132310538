import type { AlertType } from '@/core/enums';
import { hasKey } from '@/core/keys';
import { connectionIsBack, type Outcome, textsOf } from '@/core/webservice';
import type { Io } from '@/framework/io';
import type { EditingSession, LineId, Row } from './editingSession';
import type { Order } from './order';

export interface SessionRoad {
  session: EditingSession;
  io: Io;
  /**
   * Before a change is sent: builds the document up in a new session if the old one has ended. False: the user
   * doesn't go on.
   */
  renewed(): Promise<boolean>;
}

/** An open record as the editors of its lines know it. */
export interface OpenRecord {
  session: EditingSession;
  road: SessionRoad;
  order: Order;
  /** Its header follows what the lines have changed. */
  showHeader(): void;
}

const TRIES = 3;
/** The outcome when the user doesn't go on. He has been told why. */
const STOPPED: Outcome<any> = { state: 'refused', reply: { code: -1 }, reasons: [] };

/**
 * Makes a change, and makes it again if the session has ended under it. Only for changes that can be made twice
 * without harm. If the document is being built up again, that is waited for: its old values would replace the new
 * one.
 */
export async function steady(
  { session, renewed }: SessionRoad,
  run: () => Promise<Outcome<any>>,
): Promise<Outcome<any>> {
  for (let tries = 0; ; tries++) {
    if (!(await renewed())) return STOPPED;
    const { generation } = session;
    const outcome = await run();
    // The new session can end too. After some tries it is left to the user.
    const lost = outcome.state === 'unknown' && session.hasEndedSince(generation);
    if (!lost || tries === TRIES) return outcome;
  }
}

/**
 * Sends codes, again for as long as their session ends under them. The lines as they stood before tell what has come in.
 * Undefined: the user doesn't go on.
 */
export async function scanInto(
  { session, renewed }: SessionRoad,
  kind: string,
  rows: Row[],
  line?: LineId,
): Promise<{ outcome: Outcome<any>; before: Map<LineId, Row> } | undefined> {
  while (await renewed()) {
    const before = session.linesById();
    const { generation } = session;
    const outcome = await session.scan(kind, rows, line, {}, before);
    if (outcome.state !== 'unknown') return { outcome, before };
    // The codes may be in although the answer was lost: read the record to find out.
    await session.refresh();
    if (!session.hasEndedSince(generation))
      return { outcome, before: session.wasDone(outcome) ? before : session.linesById() };
  }
  return undefined;
}

const UNSENT = 'Sunucuya ulaşılamadı: son girdiğiniz belgeye geçmemiş olabilir.';

/**
 * Makes a change over a bad connection: repeats it once by itself, then as often as the user wants. For what must not
 * come in twice, `isIn` says whether the document has it already; the document is read again before that.
 */
export async function insist(
  road: SessionRoad,
  run: () => Promise<Outcome<any>>,
  isIn?: (outcome: Outcome) => boolean,
): Promise<Outcome<any>> {
  const { session, io } = road;
  const again = async (asks = true) => {
    const goesOn = !asks || (await confirm(io, 'Uyarı!', UNSENT, 'Warning', ['Tekrar Dene', 'Vazgeç']));
    // The record is read first, which doesn't look by itself whether there is a connection again.
    if (goesOn) await connectionIsBack();
    return goesOn;
  };
  const sayIn = () => io.say('Son girdiğiniz belgeye geçti.', 'Success');
  for (let tries = 0; ; tries++) {
    const outcome = await steady(road, run);
    if (outcome.state === 'done' && tries) sayIn();
    if (outcome.state !== 'unknown' || session.state.ended) return outcome;
    if (!(await again(tries > 0))) return outcome;
    if (!isIn) continue;
    while (!(await session.refresh()) && !session.state.ended) if (!(await again())) return outcome;
    // What an ended session had is gone with it: a new one is asked for first.
    if (session.state.ended || !isIn(outcome)) continue;
    sayIn();
    return { state: 'done', reply: { code: 200 } };
  }
}

/** Takes a line out of the record, and tells the user what came of it. */
export async function removeLine(road: SessionRoad, id: LineId): Promise<boolean> {
  const { session, io } = road;
  // Of two lines with the same goods the one that is left can't be told from the one that is gone.
  const isGone = (sent: Outcome) => session.indexOf(id) < 0 || session.wasDone(sent);
  const outcome = await insist(road, () => session.deleteLine(id), isGone);
  sayRefusal(io, outcome);
  if (outcome.state === 'done') io.say('Kalem silindi.', 'Warning');
  return outcome.state === 'done';
}

/** Something the server wants to know before it goes on. */
export interface ServerQuestion {
  name: string;
  text: string;
  /** The material or order that it is about. */
  _key?: unknown;
  /** Nothing to decide. */
  notice: boolean;
  value: unknown;
}

export const questionsOf = (reply: Row | undefined): ServerQuestion[] =>
  (Array.isArray(reply?.s_warnings) ? reply.s_warnings : reply?.s_warnings ? [reply.s_warnings] : []).flatMap(
    (entry: Row) => {
      const name = Object.keys(entry).find(one => one !== '_key');
      if (!name) return [];
      const value = entry[name];
      return [{ name, value, text: String(value), _key: entry._key, notice: name.split('.')[0] === 'info' }];
    },
  );

/** Puts one question. Leaving it is a no: only a button agrees. */
export async function answerTo(
  io: Io,
  { text, notice }: ServerQuestion,
  title: string,
  yes = 'Tamam',
  no = 'Vazgeç',
): Promise<boolean> {
  if (notice) {
    await io.ask(title, text, ['Tamam'], 'Info');
    return true;
  }
  return (await io.ask(title, text, [yes, no], 'Warning')) === yes;
}

export const confirm = async (
  io: Io,
  title: string,
  text: string,
  type: AlertType = 'Warning',
  [yes, no]: [string, string] = ['Tamam', 'Vazgeç'],
): Promise<boolean> => (await io.ask(title, text, [yes, no], type)) === yes;

/** Why the server refused a call. Failures of the connection have been said by `webservice` already. */
export const refusalIn = (outcome: Outcome<any>): readonly string[] | undefined =>
  outcome.state === 'refused' && [0, 202].includes(Number(outcome.reply.code)) ? outcome.reasons : undefined;

export function sayRefusal(io: Io, outcome: Outcome<any>): void {
  const reasons = refusalIn(outcome);
  if (reasons) io.say(reasons, 'Error');
}

export function sayWarnings(io: Io, reply: Row): void {
  const warnings = textsOf(reply.warnings);
  if (warnings.length) io.say(warnings, 'Warning');
}

export const keyOrZero = (key: unknown): any => (hasKey(key) ? key : 0);

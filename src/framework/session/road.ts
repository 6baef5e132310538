import type { AlertType } from '@/core/enums';
import { hasKey } from '@/core/keys';
import { type Outcome, textsOf } from '@/core/webservice';
import type { Io } from '@/framework/io';
import type { EditingSession, LineId, Row } from './editingSession';

export interface SessionRoad {
  session: EditingSession;
  io: Io;
  /** After the session has ended: whether the document stands in a new one, and the user goes on with it. */
  renewed(): Promise<boolean>;
}

/** An open record as the editors of its lines know it. */
export interface OpenRecord {
  session: EditingSession;
  road: SessionRoad;
  /** Its header follows what the lines have changed. */
  showHeader(): void;
}

const TURNS = 3;
/** The user doesn't go on: why has been said. */
const STOPPED: Outcome<any> = { state: 'refused', reply: { code: -1 }, reasons: [] };

/**
 * Makes a change again that met the end of the session. Only for what can be done twice without harm. A document that
 * is being built up again gets its old values first, so that they don't replace the new one.
 */
export async function steady(
  { session, renewed }: SessionRoad,
  run: () => Promise<Outcome<any>>,
): Promise<Outcome<any>> {
  for (let turn = 0; ; turn++) {
    if (!(await renewed())) return STOPPED;
    const { generation } = session;
    const outcome = await run();
    // The new session can end as well before the change is in it; one that always does is left to the user.
    const lost = outcome.state === 'unknown' && session.hasEndedSince(generation);
    if (!lost || turn === TURNS) return outcome;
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
    const before = session.standing();
    const { generation } = session;
    const outcome = await session.scan(kind, rows, line, {}, before);
    if (outcome.state !== 'unknown') return { outcome, before };
    // They may be in all the same: only the record can tell.
    await session.refresh();
    if (!session.hasEndedSince(generation))
      return { outcome, before: session.wasDone(outcome) ? before : session.standing() };
  }
  return undefined;
}

const UNSENT = 'Sunucuya ulaşılamadı: son girdiğiniz belgeye geçmemiş olabilir.';

/**
 * Carries what the user entered through a bad connection: once more by itself, then for as long as the user wants.
 * What must not come in twice says with `isIn` whether the document has it, which is read again first: mostly the session
 * knows it.
 */
export async function insist(
  road: SessionRoad,
  run: () => Promise<Outcome<any>>,
  isIn?: (outcome: Outcome) => boolean,
): Promise<Outcome<any>> {
  const { session, io } = road;
  const again = () => confirm(io, 'Uyarı!', UNSENT, 'Warning', ['Tekrar Dene', 'Vazgeç']);
  const sayIn = () => io.say('Son girdiğiniz belgeye geçti.', 'Success');
  for (let turn = 0; ; turn++) {
    const outcome = await steady(road, run);
    if (outcome.state === 'done' && turn) sayIn();
    if (outcome.state !== 'unknown' || session.state.ended) return outcome;
    if (turn && !(await again())) return outcome;
    if (!isIn) continue;
    while (!(await session.refresh())) if (!(await again())) return outcome;
    if (!isIn(outcome)) continue;
    sayIn();
    return { state: 'done', reply: { code: 200 } };
  }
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

/** Says why a call was refused. What failed on the way has been said by the road of all calls. */
export function sayRefusal(io: Io, outcome: Outcome<any>): void {
  if (outcome.state === 'refused' && [0, 202].includes(Number(outcome.reply.code)))
    io.say(outcome.reasons, 'Error');
}

export function sayWarnings(io: Io, reply: Row): void {
  const warnings = textsOf(reply.warnings);
  if (warnings.length) io.say(warnings, 'Warning');
}

export const keyOrZero = (key: unknown): any => (hasKey(key) ? key : 0);

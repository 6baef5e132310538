import { keyOf, type Row } from '@/core/keys';
import { translate } from '@/core/translate';
import type { Outcome, WsReply } from '@/core/webservice';
import { sendsAgain } from '@/platform/network';
import { claim } from './traces';

/** What the device remembers of something that went out, until its fate is known. Both moments are on its own clock. */
export interface Sent {
  /** From when on it can be there. */
  at: number;
  /** The last moment at which it can still arrive. */
  until?: number;
}

/** What the server has of it. */
export interface Traces {
  /** Made by this sending: more than one thing when the network sent it twice. */
  own: Row[];
  /** Given where nobody but the user can tell: records that it may be, if there are any. */
  like?: Row[];
}

/** Looks for it on the server; undefined when that can't tell now. `isStored`: it is there, but perhaps not alone. */
type Find<S> = (sent: S, isStored?: boolean) => Promise<Traces | undefined>;

/** One thing on its way to the server; what kinds of things have of their own. */
export interface Delivery<S extends Sent> {
  /** An earlier try that nobody has answered. */
  before?: S;
  /** What goes out now, once it is clear that nothing of it is there; undefined: nothing after all. */
  now(): Promise<Omit<S, 'at'> | undefined> | Omit<S, 'at'>;
  /** Writes it down on the device before it goes, and strikes it out when nothing can have been stored. */
  mark(sent?: S): Promise<unknown>;
  send(): Promise<Outcome>;
  /** Of what lives in a login: it has been dropped with it, and is to stand in the new one. False: the user doesn't go on. */
  renew?(): Promise<boolean>;
  find: Find<S>;
  /** Name of the method that lists such records. */
  list?: string;
  /** Has the user say whether it is there: one of these, or where there are none, what he has found; undefined: he doesn't know. */
  ask(like: Row[]): Promise<Row | 'missing' | undefined>;
  /** Whether a second sending makes more of it, as it does unless this says no: values can be changed twice. */
  doubles?(sent: S): boolean;
  /** The network has made more of it than the user: all of it stays until he removes it. */
  twins?(records: Row[]): void;
}

/**
 * `unheard`: the answer was lost, but this is there. `earlier`: as it was at an earlier try. `refused`: why the server
 * didn't take it, though it is there.
 */
export interface Stored {
  state: 'stored';
  reply: WsReply;
  unheard?: Row;
  earlier?: true;
  refused?: readonly string[];
}

/** What is true of something that was sent. */
export type Fate =
  | Stored
  | { state: 'refused'; reply: WsReply; reasons: readonly string[] }
  /** Not stored, for want of a connection: it didn't even go. */
  | { state: 'unsent' }
  /** It may be stored, or may still arrive. */
  | { state: 'unknown'; like: Row[] }
  /** The user has thought better of it. */
  | { state: 'stopped' };

/** Longer than the app ever waits for an answer: where it was closed meanwhile, nobody knows when the call ended. */
const WAITS_MS = 5 * 60_000;
/** What has left the device when its call ends is with the server by then, or never. */
const TRAVELS_MS = 30_000;
/** All calls of an earlier run have ended. */
const STARTED = Date.now();

const found = (record: Row) => ({
  state: 'stored' as const,
  reply: { code: 200, key: record._key, result: record },
  unheard: record,
});
const unknown = (traces: Traces | undefined) => ({ state: 'unknown' as const, like: traces?.like ?? [] });

/** Looks for what was sent, and tells what the network has made of it. */
async function look<S extends Sent>(
  { find, twins }: Pick<Delivery<S>, 'find' | 'twins'>,
  sent: S,
  isStored?: boolean,
): Promise<Traces | undefined> {
  const traces = await find(sent, isStored);
  if (traces && traces.own.length > 1) twins?.(traces.own);
  return traces;
}

/** Nothing of it can arrive any more. */
export const isOver = ({ at, until = at + WAITS_MS }: Sent): boolean =>
  Date.now() > (at < STARTED ? Math.min(until, STARTED + TRAVELS_MS) : until);

/**
 * What has become of something that went out, as far as anybody can tell without the user. Only when all the time was read
 * in which it could arrive, it isn't there.
 */
export async function whatBecame<S extends Sent>(
  sent: S,
  by: Pick<Delivery<S>, 'find' | 'twins'>,
): Promise<Stored | { state: 'missing' } | { state: 'unknown' }> {
  const isLast = isOver(sent);
  const traces = await look(by, sent);
  const [record] = traces?.own ?? [];
  if (record) return { ...found(record), earlier: true };
  return { state: traces && !traces.like && isLast ? 'missing' : 'unknown' };
}

/** Behind the user's back: whoever waits for what was stored has no use for it. A line that sends twice also loses answers. */
async function findTwins<S extends Sent>(by: Delivery<S>, sent: S): Promise<void> {
  let traces: Traces | undefined;
  for (let tries = 0; tries < 3 && !traces; tries++) traces = await look(by, sent, true);
  const rest = (by.before?.until ?? 0) - Date.now();
  if (rest <= 0 || (traces && traces.own.length > 1)) return;
  // The earlier try wasn't there, and can still come in.
  await new Promise(resolve => setTimeout(resolve, rest));
  await look(by, { ...sent, until: Date.now() });
}

/** A server that drops every login must not keep us busy. */
const LOGINS = 3;

async function carry<S extends Sent>(delivery: Delivery<S>): Promise<Fate> {
  const { before, now, mark, send, renew, list, ask, twins, doubles = () => true } = delivery;
  /** By itself the network sends again only in browsers; and an earlier try can come in late. */
  const canBeTwo = sendsAgain || !!before;

  if (before) {
    const traces = await look(delivery, before);
    const its = traces?.own[0] ?? (traces?.like && (doubles(before) ? await ask(traces.like) : 'missing'));
    if (!traces || (traces.like && !its)) return unknown(traces);
    if (its && its !== 'missing') return { ...found(its), earlier: true };
  }
  let goes = await now();
  for (let logins = 0; goes; ) {
    // What got lost on the way can still arrive: it is looked for since the first try.
    const sent = { ...goes, at: before?.at ?? Date.now(), until: Date.now() + WAITS_MS } as S;
    await mark(sent);
    const outcome = await send();
    if (outcome.state === 'done') {
      if (list) claim(list, outcome.reply.key ?? keyOf(outcome.reply.result), sent);
      if (twins && canBeTwo && doubles(sent))
        void findTwins(delivery, { ...sent, until: Date.now() }).catch(() => {});
      return { state: 'stored', reply: outcome.reply };
    }
    if (outcome.state === 'unknown' && outcome.unsent) {
      await mark(before);
      return { state: 'unsent' };
    }
    const isRefused = outcome.state === 'refused';
    if (isRefused && outcome.dropped && !renew) {
      // Nothing was carried out, and without a login nobody can look.
      await mark(before);
      return { state: 'refused', reply: outcome.reply, reasons: outcome.reasons };
    }
    const gone = isRefused ? sent : { ...sent, until: Date.now() + TRAVELS_MS };
    if (!isRefused) await mark(gone);
    // Also what is refused can be there, where it can come twice: the second call meets what the first one has stored.
    const traces = isRefused && !canBeTwo ? { own: [] } : await look(delivery, gone);
    const [own] = traces?.own ?? [];
    if (own) return { ...found(own), ...(isRefused && { refused: outcome.reasons }) };
    // The first of two may be there when the second has met a dropped login: where nobody can tell, that isn't known.
    const isNotThere = traces && !(isRefused && outcome.dropped ? traces.like : traces.like?.length);
    if (isRefused && isNotThere && outcome.dropped && renew && logins++ < LOGINS) {
      await mark(before);
      if (!(await renew())) return { state: 'stopped' };
      continue;
    }
    if (isRefused && (isNotThere || !outcome.dropped)) {
      if (isNotThere) await mark();
      return { state: 'refused', reply: outcome.reply, reasons: outcome.reasons };
    }
    // Without one that it could be, the user has to look for it himself first.
    const its = traces?.like?.length ? await ask(traces.like) : undefined;
    if (!its) return unknown(traces);
    if (its !== 'missing') return found(its);
    goes = await now();
  }
  return { state: 'stopped' };
}

const FAULT = 'Beklenmeyen hata, kayıt gönderilmedi:';

/**
 * The one way to the server for all that must be stored once. Nothing is sent again before it is known that it isn't
 * there, and nothing is called stored or not stored that isn't known to be.
 */
export async function deliver<S extends Sent>(delivery: Delivery<S>): Promise<Fate> {
  let isOut = !!delivery.before;
  const mark = (sent?: S) => {
    isOut = !!sent;
    return delivery.mark(sent);
  };
  try {
    return await carry({ ...delivery, mark });
  } catch (error) {
    // A fault of our own.
    console.error(error);
    const reasons = [`${translate._(FAULT)} ${(error as Error).message}`];
    return isOut ? unknown(undefined) : { state: 'refused', reply: { code: 0 }, reasons };
  }
}

const UNSURE =
  'Sunucudan yanıt alınamadı: kayıt yapılmış olabilir. Girdikleriniz duruyor; yeniden denediğinizde önce sunucuda aranır.';
const NOT_SENT =
  'Bağlantı yok, kayıt gönderilmedi. Girdiğiniz bilgiler duruyor; bağlantı gelince tekrar kaydedin.';

/** What the user reads of something that isn't stored, or perhaps not. */
export function whyNot(fate: Fate): string {
  if (fate.state === 'refused') return fate.reasons.join('\n');
  if (fate.state === 'unsent') return translate._(NOT_SENT);
  return fate.state === 'unknown' ? translate._(UNSURE) : '';
}

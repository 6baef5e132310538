import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { translate } from '@/core/translate';
import type { Outcome, WsReply } from '@/core/webservice';

/** What the device remembers of something that went out, until its fate is known. */
export interface Sent {
  /** On the device's clock. */
  at: number;
}

/** What the server has of it. */
export interface Traces {
  /** Made by this sending: more than one thing when the network sent it twice. */
  own: Row[];
  /** Given where nobody but the user can tell: records that it may be, if there are any. */
  like?: Row[];
}

/** One thing on its way to the server; what kinds of things have of their own. */
export interface Delivery<S extends Sent> {
  /** An earlier try that nobody has answered. */
  before?: S;
  /** What goes out now, once it is clear that nothing of it is there; undefined: nothing after all. */
  now(): Promise<Omit<S, 'at'> | undefined> | Omit<S, 'at'>;
  /** Writes it down on the device before it goes, and strikes it out when nothing can have been stored. */
  mark(sent?: S): Promise<unknown>;
  send(): Promise<Outcome>;
  /** Looks for it on the server; undefined when that can't tell now. `isStored`: it is there, but perhaps not alone. */
  find(sent: S, isStored?: boolean): Promise<Traces | undefined>;
  /** Has the user say whether it is there: one of these, or where there are none, what he has found; undefined: he doesn't know. */
  ask(like: Row[]): Promise<Row | 'missing' | undefined>;
  /** Whether a second sending makes more of it, as it does unless this says no: values can be changed twice. */
  doubles?(sent: S): boolean;
  /** The network has made more of it than the user: all of it stays until he removes it. */
  twins?(records: Row[]): void;
}

/** What is true of something that was sent. */
export type Fate =
  /**
   * `unheard`: the answer was lost, but this is there. `earlier`: as it was at an earlier try. `refused`: why the server
   * didn't take it, though it is there.
   */
  | { state: 'stored'; reply: WsReply; unheard?: Row; earlier?: true; refused?: readonly string[] }
  | { state: 'refused'; reply: WsReply; reasons: readonly string[] }
  /** Not stored. `unsent`: for want of a connection it didn't even go. */
  | { state: 'missing'; unsent?: true }
  /** It may be stored. */
  | { state: 'unknown'; like: Row[] }
  /** The user has thought better of it. */
  | { state: 'stopped' };

const found = (record: Row) => ({
  state: 'stored' as const,
  reply: { code: 200, key: record._key, result: record },
  unheard: record,
});
const unknown = (traces: Traces | undefined) => ({ state: 'unknown' as const, like: traces?.like ?? [] });

/** While one is still being looked for, another like it would be taken for its twin. */
let looking: Promise<unknown> = Promise.resolve();

/** A dropped login has done nothing: there is a new one now. */
async function sendOnce(send: () => Promise<Outcome>): Promise<Outcome> {
  const { sessionSerial } = data;
  const outcome = await send();
  const isRenewed = sessionSerial !== data.sessionSerial;
  return isRenewed && outcome.state === 'refused' && outcome.dropped ? send() : outcome;
}

async function carry<S extends Sent>(delivery: Delivery<S>): Promise<Fate> {
  const { before, now, mark, send, find, ask, twins, doubles = () => true } = delivery;
  const look = async (sent: S, isStored?: boolean): Promise<Traces | undefined> => {
    const traces = await find(sent, isStored);
    if (traces && traces.own.length > 1) twins?.(traces.own);
    return traces;
  };

  /** The network that sends twice also loses answers. */
  const lookAgain = async (sent: S): Promise<void> => {
    for (let tries = 0; tries < 3; tries++) if (await look(sent, true)) return;
  };

  await looking;
  if (before) {
    const traces = await look(before);
    const its = traces?.own[0] ?? (traces?.like && (doubles(before) ? await ask(traces.like) : 'missing'));
    if (!traces || (traces.like && !its)) return unknown(traces);
    if (its && its !== 'missing') return { ...found(its), earlier: true };
  }
  for (;;) {
    const goes = await now();
    if (!goes) return { state: 'stopped' };
    // What got lost on the way can still arrive: it is looked for since the first try.
    const sent = { ...goes, at: before?.at ?? Date.now() } as S;
    await mark(sent);
    const outcome = await sendOnce(send);
    if (outcome.state === 'done') {
      // A connection that ends before the first byte of an answer is opened again by browser and phone, by themselves.
      if (twins && doubles(sent)) looking = lookAgain(sent).catch(() => {});
      return { state: 'stored', reply: outcome.reply };
    }
    if (outcome.state === 'unknown' && outcome.unsent) {
      await mark(before);
      return { state: 'missing', unsent: true };
    }
    const traces = await look(sent);
    const [own] = traces?.own ?? [];
    // Also what is refused can be there: the second call meets what the first one has stored.
    if (own) return { ...found(own), ...(outcome.state === 'refused' && { refused: outcome.reasons }) };
    if (outcome.state === 'refused') {
      if (traces && !traces.like?.length) await mark();
      return { state: 'refused', reply: outcome.reply, reasons: outcome.reasons };
    }
    if (traces && !traces.like) return { state: 'missing' };
    // Without one that it could be, the user has to look for it himself first.
    const its = traces?.like?.length ? await ask(traces.like) : undefined;
    if (!its) return unknown(traces);
    if (its !== 'missing') return found(its);
  }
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
  'Sunucudan yanıt alınamadı: kayıt yapılmış olabilir. Girdikleriniz duruyor; "Kaydet"e yeniden bastığınızda önce sunucuda aranır.';
const MISSING = 'Sunucudan yanıt alınamadı, kayıt yapılmamış. Girdikleriniz duruyor; tekrar kaydedin.';
const NOT_SENT =
  'Bağlantı yok, kayıt gönderilmedi. Girdiğiniz bilgiler duruyor; bağlantı gelince tekrar kaydedin.';

/** What the user reads of something that isn't stored, or perhaps not. */
export function whyNot(fate: Fate): string {
  if (fate.state === 'refused') return fate.reasons.join('\n');
  if (fate.state === 'missing') return translate._(fate.unsent ? NOT_SENT : MISSING);
  return fate.state === 'unknown' ? translate._(UNSURE) : '';
}

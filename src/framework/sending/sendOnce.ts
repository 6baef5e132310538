import { loginAndPeriodId } from '@/core/backgroundData';
import { keyOf, type Row } from '@/core/keys';
import { translate } from '@/core/translate';
import { type CallOutcome, checkConnection, type WsReply } from '@/core/webservice';
import { systemMayResend } from '@/platform/network';
import { noteRecordOfRequest } from './findSentRecord';

/** What the device remembers of something that went out, until its fate is known. Both moments are on its own clock. */
export interface PendingRequest {
  /** From when on it can be there. */
  at: number;
  /** The last moment at which it can still arrive. */
  until?: number;
}

/** What the server has of it. */
export interface SearchResult {
  /** Made by this sending: more than one thing when the network sent it twice. */
  matches: Row[];
  /** Records that may be the one that was sent. Given, even if empty, where only the user can tell. */
  candidates?: Row[];
  /** Nothing was found, in a way that not every server knows: tells what that proves. */
  verifyNotFound?: () => Promise<SearchResult | undefined>;
}

/**
 * Looks on the server for what was sent; undefined when the server can't tell now. `isStored`: we know that it was
 * stored, and only want to know whether it is there twice.
 */
type FindSent<S> = (sent: S, isStored?: boolean) => Promise<SearchResult | undefined>;

/**
 * One thing that must be stored once. Each kind, such as a form's record or a restaurant's order, does these steps in
 * its own way.
 */
export interface OnceRequest<S extends PendingRequest> {
  /** An earlier try that nobody has answered. */
  earlierTry?: S;
  /**
   * What is sent now. Asked only when it is clear that no earlier try was stored; undefined: there is nothing to send
   * after all.
   */
  prepare(): Promise<Omit<S, 'at'> | undefined> | Omit<S, 'at'>;
  /** Writes it down on the device before it goes, and strikes it out when nothing can have been stored. */
  notePending(sent?: S): Promise<unknown>;
  send(): Promise<CallOutcome>;
  /**
   * For a record that the server holds only as long as a login: builds it up again in the new one, and answers what is
   * sent now. Undefined: the user doesn't go on.
   */
  prepareAfterNewLogin?(): Promise<Omit<S, 'at'> | undefined>;
  find: FindSent<S>;
  /** Name of the method that lists such records. */
  listMethod?: string;
  /**
   * Asks the user which of these records is the one that was sent. If there are none, he looks for it himself and
   * says what he has found. Undefined: he doesn't know.
   */
  askWhichRecord(candidates: Row[]): Promise<Row | 'missing' | undefined>;
  /**
   * Whether sending it twice would store it twice. True if not given; a change that only sets values can be repeated
   * without harm.
   */
  isStoredTwice?(sent: S): boolean;
  /**
   * Hears of the records when the network has sent one thing twice and the server has stored both. They stay until
   * the user removes one.
   */
  onDuplicates?(records: Row[]): void;
}

/**
 * `unheard`: the record as it was found on the server, after its answer was lost. `earlier`: an earlier try has
 * stored it, with the values of that time. `refused`: why the server refused the call, although the record is there.
 */
export interface StoredResult {
  state: 'stored';
  reply: WsReply;
  recoveredRecord?: Row;
  isEarlierTry?: true;
  refused?: readonly string[];
}

/** What is true of something that was sent. */
export type SendResult =
  | StoredResult
  | { state: 'refused'; reply: WsReply; reasons: readonly string[] }
  /** Not stored, for want of a connection: it didn't even go. */
  | { state: 'unsent' }
  /** It may be stored, or may still arrive. */
  | { state: 'unknown'; candidates: Row[] }
  /** The user has thought better of it. */
  | { state: 'stopped' };

/** Longer than the app ever waits for an answer: where it was closed meanwhile, nobody knows when the call ended. */
const MAX_CALL_MS = 5 * 60_000;
/**
 * How long a request can still be under way after its call was given up. Later than that the server has it, or never
 * gets it.
 */
const MAX_TRANSIT_MS = 30_000;
/** When the app was started. The calls of earlier runs had ended by then. */
const APP_STARTED_AT = Date.now();

const foundResult = (record: Row) => ({
  state: 'stored' as const,
  reply: { code: 200, key: record._key, result: record },
  recoveredRecord: record,
});
const unknownResult = (search: SearchResult | undefined) => ({
  state: 'unknown' as const,
  candidates: search?.candidates ?? [],
});

/**
 * For work that goes on behind the user's back: whether the company and the books are still open in which it was begun. In others
 * it would be stored in the wrong place, and not finding it would prove nothing.
 */
function createPeriodCheck(): () => boolean {
  const periodAtStart = loginAndPeriodId();
  return () => periodAtStart === loginAndPeriodId();
}

/** Looks for what was sent, and tells what the network has made of it. `answer`: what the server has said of it. */
async function searchForSent<S extends PendingRequest>(
  { find, onDuplicates }: Pick<OnceRequest<S>, 'find' | 'onDuplicates'>,
  sent: S,
  serverSaid?: 'stored' | 'refused',
): Promise<SearchResult | undefined> {
  const result = await find(sent, serverSaid === 'stored');
  if (result && result.matches.length > 1) onDuplicates?.(result.matches);
  return result?.verifyNotFound && !serverSaid ? result.verifyNotFound() : result;
}

/** Whether it is too late for the request to reach the server. */
export const canNoLongerArrive = ({ at, until = at + MAX_CALL_MS }: PendingRequest): boolean =>
  Date.now() > (at < APP_STARTED_AT ? Math.min(until, APP_STARTED_AT + MAX_TRANSIT_MS) : until);

/**
 * What has become of something that was sent, as far as can be told without asking the user. It is "missing" only if
 * we looked after the last moment at which it could arrive: before that, it could arrive right after our look.
 */
export async function fetchRequestState<S extends PendingRequest>(
  sent: S,
  request: Pick<OnceRequest<S>, 'find' | 'onDuplicates'>,
): Promise<StoredResult | { state: 'missing' } | { state: 'unknown' }> {
  const isTooLate = canNoLongerArrive(sent);
  const isSamePeriod = createPeriodCheck();
  const search = await searchForSent(request, sent);
  if (!isSamePeriod()) return { state: 'unknown' };
  const [record] = search?.matches ?? [];
  if (record) return { ...foundResult(record), isEarlierTry: true };
  return { state: search && !search.candidates && isTooLate ? 'missing' : 'unknown' };
}

/**
 * Looks whether the network has stored something twice. The user doesn't wait for this. It tries three times, since a
 * connection that repeats calls also loses answers.
 */
async function reportDuplicates<S extends PendingRequest>(request: OnceRequest<S>, sent: S): Promise<void> {
  let search: SearchResult | undefined;
  for (let tries = 0; tries < 3 && !search; tries++) search = await searchForSent(request, sent, 'stored');
  const remainingMs = (request.earlierTry?.until ?? 0) - Date.now();
  if (remainingMs <= 0 || (search && search.matches.length > 1)) return;
  // The earlier try wasn't found, but can still arrive: look again when that time is over.
  await new Promise(resolve => setTimeout(resolve, remainingMs));
  await searchForSent(request, { ...sent, until: Date.now() });
}

/**
 * How often something is sent again after its login was dropped: a server that drops every login would keep us
 * sending for ever.
 */
const MAX_LOGINS = 3;

async function searchThenSend<S extends PendingRequest>(request: OnceRequest<S>): Promise<SendResult> {
  const {
    earlierTry,
    prepare,
    notePending,
    send,
    prepareAfterNewLogin,
    listMethod,
    askWhichRecord,
    onDuplicates,
    isStoredTwice = () => true,
  } = request;
  const isSamePeriod = createPeriodCheck();
  /** Whether the server can get it twice: browsers repeat calls by themselves, and an earlier try can arrive late. */
  const canArriveTwice = systemMayResend || !!earlierTry;
  /** The earlier try, if it can arrive even after we have looked for it. */
  const lateTry = earlierTry && !canNoLongerArrive(earlierTry) ? earlierTry : undefined;

  if (earlierTry) {
    // Looking for it doesn't tell whether there is a connection again.
    await checkConnection();
    const search = await searchForSent(request, earlierTry);
    const record =
      search?.matches[0] ??
      (search?.candidates &&
        (isStoredTwice(earlierTry) ? await askWhichRecord(search.candidates) : 'missing'));
    if (!search || (search.candidates && !record)) return unknownResult(search);
    if (record && record !== 'missing') return { ...foundResult(record), isEarlierTry: true };
  }
  let next = await prepare();
  for (let newLogins = 0; next && isSamePeriod(); ) {
    // The first try can still arrive, so we look for records since then.
    const sent = { ...next, at: lateTry?.at ?? Date.now(), until: Date.now() + MAX_CALL_MS } as S;
    await notePending(sent);
    const outcome = await send();
    if (outcome.state === 'done') {
      if (listMethod) noteRecordOfRequest(listMethod, outcome.reply.key ?? keyOf(outcome.reply.result), sent);
      if (onDuplicates && canArriveTwice && isStoredTwice(sent))
        void reportDuplicates(request, { ...sent, until: Date.now() }).catch(() => {});
      return { state: 'stored', reply: outcome.reply };
    }
    if (outcome.state === 'unknown' && outcome.unsent) {
      await notePending(lateTry);
      return { state: 'unsent' };
    }
    const refusal = outcome.state === 'refused' ? outcome : undefined;
    // If the server can get it twice, it can be stored although this call was refused: the first one was stored, and
    // the second was refused because of that. Without a login nobody can look.
    const isFinal = refusal && (!canArriveTwice || (refusal.isLoginLost && !prepareAfterNewLogin));
    const givenUp = { ...sent, until: Date.now() + MAX_TRANSIT_MS };
    if (!isFinal) await notePending(givenUp);
    const serverSaid = refusal && !refusal.isLoginLost ? 'refused' : undefined;
    if (!isFinal && !isSamePeriod()) return unknownResult(undefined);
    const search: SearchResult | undefined = isFinal
      ? { matches: [] }
      : await searchForSent(request, givenUp, serverSaid);
    const [match] = search?.matches ?? [];
    if (match) return { ...foundResult(match), ...(refusal && { refused: refusal.reasons }) };
    if (refusal) {
      // If the second call has met a dropped login, the first may still have been stored. Where only the user could
      // tell, we don't know that it is missing.
      const isMissing = search && !(refusal.isLoginLost ? search.candidates : search.candidates?.length);
      if (isMissing) await notePending(lateTry);
      if (isMissing && refusal.isLoginLost && prepareAfterNewLogin && newLogins++ < MAX_LOGINS) {
        next = await prepareAfterNewLogin();
        continue;
      }
      if (isMissing || !refusal.isLoginLost)
        return { state: 'refused', reply: refusal.reply, reasons: refusal.reasons };
    }
    // Without a record to show him we don't ask: the user has to look for it himself first.
    const chosen = search?.candidates?.length ? await askWhichRecord(search.candidates) : undefined;
    if (!chosen) return unknownResult(search);
    if (chosen !== 'missing') return foundResult(chosen);
    next = await prepare();
  }
  return { state: 'stopped' };
}

const APP_ERROR = 'Beklenmeyen hata, kayıt gönderilmedi:';

/**
 * The one way to the server for all that must be stored once. Nothing is sent again before it is known that it isn't
 * there, and nothing is called stored or not stored that isn't known to be.
 */
export async function sendOnce<S extends PendingRequest>(request: OnceRequest<S>): Promise<SendResult> {
  let mayBeStored = !!request.earlierTry;
  const notePending = (sent?: S) => {
    mayBeStored = !!sent;
    return request.notePending(sent);
  };
  try {
    return await searchThenSend({ ...request, notePending });
  } catch (error) {
    // An error in the app, not on the network.
    console.error(error);
    const reasons = [`${translate._(APP_ERROR)} ${(error as Error).message}`];
    return mayBeStored ? unknownResult(undefined) : { state: 'refused', reply: { code: 0 }, reasons };
  }
}

const UNSURE =
  'Sunucudan yanıt alınamadı: kayıt yapılmış olabilir. Girdikleriniz duruyor; yeniden denediğinizde önce sunucuda aranır.';
const NOT_SENT =
  'Bağlantı yok, kayıt gönderilmedi. Girdiğiniz bilgiler duruyor; bağlantı gelince tekrar kaydedin.';

/** "Kayıt güncellendi." */
const GENERIC_MESSAGE = /^Kayıt \S+$/;

/** What the user reads of something that is stored: `own` words, where the server only says that a record is. */
export const savedMessage = (
  serverMessage: string | undefined,
  appMessage: string | undefined,
): string | undefined =>
  appMessage && (!serverMessage || GENERIC_MESSAGE.test(serverMessage)) ? appMessage : serverMessage;

/** What the user reads of something that isn't stored, or perhaps not. */
export function failureText(result: SendResult): string {
  if (result.state === 'refused') return result.reasons.join('\n');
  if (result.state === 'unsent') return translate._(NOT_SENT);
  return result.state === 'unknown' ? translate._(UNSURE) : '';
}

import { loginAndPeriodId } from '@/core/backgroundData';
import { keyOf, type Row } from '@/core/keys';
import { wait } from '@/core/timeout';
import { translate } from '@/core/translate';
import { type CallOutcome, checkConnection, type WsReply } from '@/core/webservice';
import { systemMayResend } from '@/platform/network';
import { noteRecordOfRequest } from './findSentRecord';

/**
 * What the device notes of a request before it is sent, to search for it later. Times are on the device's clock.
 * Devices have stored its field names.
 */
export interface PendingRequest {
  /** Only records stored since then can be from this request. */
  at: number;
  /** After this time the request can't arrive any more. */
  until?: number;
}

/** What was found on the server of a request that got no answer. */
export interface SearchResult {
  /** Records that the request has surely created or changed: several if the network has sent it twice. */
  matches: Row[];
  /** Records that may be from the request. Set, even if empty, when only the user can tell. */
  candidates?: Row[];
  /**
   * Set if nothing was found in a way that not every server supports. Finds out whether this server does, and returns
   * the result that counts.
   */
  verifyNotFound?: () => Promise<SearchResult | undefined>;
}

/**
 * Searches the server for a sent request. Undefined if the server can't tell now. `isStored`: it is known to be stored,
 * so only duplicates are searched.
 */
type FindSent<S> = (sent: S, isStored?: boolean) => Promise<SearchResult | undefined>;

/** How one kind of change is sent and found again, such as a form's record or a restaurant's order. See `sendOnce`. */
export interface OnceRequest<S extends PendingRequest> {
  /** An earlier try that got no answer. */
  earlierTry?: S;
  /**
   * Returns what is noted of the request. Called right before sending, once it is clear that no earlier try was stored.
   * Undefined: nothing is sent after all.
   */
  prepare(): Promise<Omit<S, 'at'> | undefined> | Omit<S, 'at'>;
  /**
   * Stores the note on the device before the request is sent. Deletes it, without `sent`, when nothing can have been
   * stored.
   */
  notePending(sent?: S): Promise<unknown>;
  /** Sends the change to the server. */
  send(): Promise<CallOutcome>;
  /**
   * For a record that the server holds only for one login: rebuilds it in the new login, and returns what is noted of
   * it. Undefined: the user doesn't go on.
   */
  prepareAfterNewLogin?(): Promise<Omit<S, 'at'> | undefined>;
  find: FindSent<S>;
  /** Method that lists this kind of record. */
  listMethod?: string;
  /**
   * Asks the user which of these records is the one that was sent. Without candidates he searches himself and says what
   * he has found. Undefined if he doesn't know.
   */
  askWhichRecord(candidates: Row[]): Promise<Row | 'missing' | undefined>;
  /**
   * Returns whether the server would store the change twice if it was sent twice. If not given, it would. A change that
   * only sets values can be repeated without harm.
   */
  isStoredTwice?(sent: S): boolean;
  /**
   * Called with the records if the network has sent the request twice and the server has stored both. They stay until
   * the user deletes one.
   */
  onDuplicates?(records: Row[]): void;
}

/** The change is stored. */
export interface StoredResult {
  state: 'stored';
  reply: WsReply;
  /** The record as it was found on the server, if the answer was lost. */
  recoveredRecord?: Row;
  /** An earlier try has stored it, with the values of that time. Nothing was sent now. */
  isEarlierTry?: true;
  /** Why the server refused the call, although the record is there. */
  refused?: readonly string[];
}

/** What is known of a change after it was sent and searched for. */
export type SendResult =
  | StoredResult
  | { state: 'refused'; reply: WsReply; reasons: readonly string[] }
  /** Not stored: there was no connection, so nothing was sent. */
  | { state: 'unsent' }
  /** It may be stored, or may still arrive. */
  | { state: 'unknown'; candidates: Row[] }
  /** Nothing was sent: the user has stopped, or has changed company or fiscal period. */
  | { state: 'stopped' };

/** Longer than any call waits for its answer. If the app was closed meanwhile, nobody knows when the call ended. */
const MAX_CALL_MS = 5 * 60_000;
/** How long a request can still be under way after its call was given up. */
const MAX_TRANSIT_MS = 30_000;
/** Calls of earlier runs of the app had ended by then. */
const APP_STARTED_AT = Date.now();

/** Returns the result for a record that was found on the server. */
const foundResult = (record: Row) => ({
  state: 'stored' as const,
  reply: { code: 200, key: record._key, result: record },
  recoveredRecord: record,
});
/** Returns the result for a change that may be stored or not. */
const unknownResult = (search: SearchResult | undefined) => ({
  state: 'unknown' as const,
  candidates: search?.candidates ?? [],
});

/**
 * Returns a function that tells whether login, company and fiscal period are still the same. In others the change would
 * be stored in the wrong place, and a search would prove nothing.
 */
function createPeriodCheck(): () => boolean {
  const periodAtStart = loginAndPeriodId();
  return () => periodAtStart === loginAndPeriodId();
}

/**
 * Searches the server for a sent request, and reports it to `onDuplicates` if it is stored more than once.
 * `serverSaid`: what the server has answered to the request, if it has. Returns undefined if the server can't tell now.
 */
async function searchForSent<S extends PendingRequest>(
  { find, onDuplicates }: Pick<OnceRequest<S>, 'find' | 'onDuplicates'>,
  sent: S,
  serverSaid?: 'stored' | 'refused',
): Promise<SearchResult | undefined> {
  const result = await find(sent, serverSaid === 'stored');
  if (result && result.matches.length > 1) onDuplicates?.(result.matches);
  return result?.verifyNotFound && !serverSaid ? result.verifyNotFound() : result;
}

/**
 * Returns whether it is too late for a request to reach the server. Only from then on a search can prove that it isn't
 * stored.
 */
export const canNoLongerArrive = ({ at, until = at + MAX_CALL_MS }: PendingRequest): boolean =>
  Date.now() > (at < APP_STARTED_AT ? Math.min(until, APP_STARTED_AT + MAX_TRANSIT_MS) : until);

/**
 * Finds out whether a request that got no answer is stored, without asking the user or sending it again. "stored", with
 * the record; "missing": it isn't stored and can't arrive any more; "unknown": that can't be told now, as without a
 * connection or when only the user can tell. Shows nothing.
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
 * Searches the server for a second record that the network may have created, and reports both to `onDuplicates`.
 * Deletes and shows nothing. Can take minutes, so don't wait for it: an earlier try can still arrive.
 */
async function reportDuplicates<S extends PendingRequest>(request: OnceRequest<S>, sent: S): Promise<void> {
  let search: SearchResult | undefined;
  for (let tries = 0; tries < 3 && !search; tries++) search = await searchForSent(request, sent, 'stored');
  const remainingMs = (request.earlierTry?.until ?? 0) - Date.now();
  if (remainingMs <= 0 || (search && search.matches.length > 1)) return;
  // The earlier try wasn't found, but can still arrive: search again when that time is over.
  await wait(remainingMs);
  await searchForSent(request, { ...sent, until: Date.now() });
}

/**
 * How often a change is sent again after its login was lost. A server that ends every login would otherwise get it for
 * ever.
 */
const MAX_LOGINS = 3;

/** Searches for the earlier try, sends, and searches again if there is no answer. */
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
  /** Browsers repeat calls by themselves, and an earlier try can arrive late. */
  const canArriveTwice = systemMayResend || !!earlierTry;
  /** The earlier try, if it can still arrive after the search. */
  const lateTry = earlierTry && !canNoLongerArrive(earlierTry) ? earlierTry : undefined;

  if (earlierTry) {
    // Calls are refused while the connection counts as lost, so check it first.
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
    // The earlier try can still arrive, so later searches must include its records.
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
    // If the network can have sent it twice, a refusal may only mean that the first call has stored it. Without a login
    // nobody can search.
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
      // If only the second call was refused for the lost login, the first may have stored it. If only the user can
      // tell, it doesn't count as missing.
      const isMissing = search && !(refusal.isLoginLost ? search.candidates : search.candidates?.length);
      if (isMissing) await notePending(lateTry);
      if (isMissing && refusal.isLoginLost && prepareAfterNewLogin && newLogins++ < MAX_LOGINS) {
        next = await prepareAfterNewLogin();
        continue;
      }
      if (isMissing || !refusal.isLoginLost)
        return { state: 'refused', reply: refusal.reply, reasons: refusal.reasons };
    }
    // Without a candidate to show him the user isn't asked: first he has to search himself.
    const chosen = search?.candidates?.length ? await askWhichRecord(search.candidates) : undefined;
    if (!chosen) return unknownResult(search);
    if (chosen !== 'missing') return foundResult(chosen);
    next = await prepare();
  }
  return { state: 'stopped' };
}

const APP_ERROR = 'Beklenmeyen hata, kayıt gönderilmedi:';

/**
 * Sends a change so that it is stored once at most. If an earlier try got no answer, searches the server for that
 * first, and sends nothing if it is stored. Without a connection sends nothing, now or later ("unsent"). May ask the
 * user which record is his. Never throws. The caller shows a failure with `failureText`; after "unknown" the change may
 * be stored.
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

/** Such as "Kayıt güncellendi." */
const GENERIC_MESSAGE = /^Kayıt \S+$/;

/**
 * Returns the message to show after a save: the server's, or `appMessage` if the server only says that something was
 * saved.
 */
export const savedMessage = (
  serverMessage: string | undefined,
  appMessage: string | undefined,
): string | undefined =>
  appMessage && (!serverMessage || GENERIC_MESSAGE.test(serverMessage)) ? appMessage : serverMessage;

/**
 * Returns the text to show the user for a change that isn't stored, or may not be. Empty if it is stored or the user
 * has stopped.
 */
export function failureText(result: SendResult): string {
  if (result.state === 'refused') return result.reasons.join('\n');
  if (result.state === 'unsent') return translate._(NOT_SENT);
  return result.state === 'unknown' ? translate._(UNSURE) : '';
}

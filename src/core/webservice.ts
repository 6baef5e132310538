import { credentials } from '@/platform/credentials';
import { explainConnectionError, isHasNetwork } from '@/platform/network';
import { appinfo } from './appinfo';
import { connection } from './connection';
import { data } from './data';
import type { AlertType } from './enums';
import { postJson } from './httpPost';
import { infoPanel } from './infoPanel';
import { parseJson, toJson } from './json';
import type { Key } from './keys';
import { methods, moduleOf } from './methods';
import { normalizeReply } from './normalizeReply';
import { isDoneWithin } from './timeout';
import { translate } from './translate';

export interface WsReply<T = any> {
  /** 200 is success; some methods give it as text. */
  code: number | string;
  msg?: string;
  result?: T;
  /** Business errors, with code 202. */
  errors?: unknown;
  /** Texts to show after a success. */
  warnings?: unknown;
  /** Questions that the user has to answer before the server finishes the call. */
  s_warnings?: any;
  key?: Key;
  [field: string]: any;
}

/** How a call has ended. Only after "done" may a form be closed or a draft be deleted. */
export type CallOutcome<T = any> =
  | { state: 'done'; reply: WsReply<T> }
  /** `isLoginLost`: refused only because the login had ended. Nothing was carried out. */
  | { state: 'refused'; reply: WsReply<T>; reasons: string[]; isLoginLost?: true }
  /** `unsent`: there was no connection, so nothing can have been stored. */
  | { state: 'unknown'; unsent?: true };

/** Returns whether a call was sent but not answered: the server may have carried it out. */
export const mayBeCarriedOut = (outcome: CallOutcome): boolean =>
  outcome.state === 'unknown' && !outcome.unsent;

/**
 * Returns the text that tells the user why a call has failed: the server's reasons, or the translated `fallback` if
 * there was no answer.
 */
export const failureReason = (outcome: CallOutcome, fallback = 'Sunucuya erişilemiyor!'): string =>
  (outcome.state === 'refused' && outcome.reasons.join('\n')) || translate._(fallback);

/** Returns the result of a successful call; undefined after any other outcome. */
export const resultOf = <T>(outcome: CallOutcome<T> | undefined): T | undefined =>
  outcome?.state === 'done' ? outcome.reply.result : undefined;

/** Returns the rows that a successful call has read, [] if there are none. Undefined if the call wasn't successful. */
export const rowsOf = <T>(outcome: CallOutcome<T[]> | undefined): T[] | undefined =>
  outcome?.state === 'done' ? (outcome.reply.result ?? []) : undefined;

/**
 * Reads a list page by page, and returns all its rows: calls `fetchPage` with the offset of each page, until one isn't
 * full. [] if there are none, undefined as soon as a page is.
 */
export async function fetchAllPages<T>(
  pageLength: number,
  fetchPage: (offset: number) => Promise<T[] | undefined>,
): Promise<T[] | undefined> {
  const rows: T[] = [];
  for (;;) {
    const page = await fetchPage(rows.length);
    if (!page) return undefined;
    rows.push(...page);
    if (page.length < pageLength) return rows;
  }
}

export type CallArguments = Record<string, unknown>;

/**
 * Calls a method of the server and returns the outcome; never rejects. Adds the login's id, company and fiscal period
 * unless `args` names them. After a failure the user has been told why, unless the call is silent.
 */
export type ServerCall = <T = any>(
  method: string,
  args?: CallArguments,
  options?: CallOptions,
) => Promise<CallOutcome<T>>;

/** Arguments that keep company and fiscal period out of a call. */
export const withoutCompany = { firma_kodu: undefined, donem_kodu: undefined };

/**
 * Returns the arguments of a method that reads rows: those given, and "" for filters, sorts, params, limit and offset
 * where they are missing, as the server expects them all.
 */
export const listArguments = (query: CallArguments = {}): CallArguments => ({
  filters: '',
  sorts: '',
  params: '',
  limit: '',
  offset: '',
  ...query,
});

export interface CallOptions {
  /** The app calls by itself: the user isn't told of a failure, unless it is one of the login. */
  silent?: boolean;
  /** Time limit for the answer, in milliseconds. */
  ms?: number;
  /** False for calls that find out whether there is a connection. */
  checkNetwork?: boolean;
  /** The call is about something that the server holds for this login only. It isn't repeated after a new login. */
  onlyInThisLogin?: boolean;
  /**
   * The caller shows why the server has refused. A lost connection, and what has the code 400, 401, 419, 500 or 501, is on
   * the info bar all the same.
   */
  callerShowsRefusal?: boolean;
}

const TIMEOUT_MS = 90_000;
const PING_INTERVAL_MS = 60_000;
const PING_INTERVAL_WHEN_LOST_MS = 20_000;
const PING_TIMEOUT_MS = 18_000;
/** The login continues without the client's proof if that takes longer. */
const PROOF_TIMEOUT_MS = 4000;
/** For calls that the user has to wait for before he can go on. */
export const SHORT_TIMEOUT_MS = 20_000;

/**
 * Returns a call that is repeated if no answer comes: up to three times, 20 seconds each. Gives the last outcome.
 * Doesn't repeat it after a refusal or without a connection. Only for methods that read.
 */
export const withRetries =
  (call: ServerCall): ServerCall =>
  async (method, args, options) => {
    for (let tries = 1; ; tries++) {
      const outcome = await call<any>(method, args, { ms: SHORT_TIMEOUT_MS, ...options });
      if (!mayBeCarriedOut(outcome) || tries === 3) return outcome;
    }
  };

const hasCode = (reply: WsReply | undefined, code: number): boolean => Number(reply?.code) === code;

/** Returns whether a login was refused only because the two-factor code is missing or wrong. */
export const needsTwoFactorCode = (reply: WsReply): boolean =>
  ['TWOFACTORCODE_ERROR', 'FAILED_TWOFACTORCODE'].includes(String(reply.msg));

/**
 * Returns all texts in a value: the server sends errors as a text, a list, or lists in a list. [] if there are none.
 */
export function collectTexts(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(collectTexts);
  return value && typeof value === 'object' ? Object.values(value).flatMap(collectTexts) : [];
}

/**
 * Returns the server's address for a member code: "https://abc.…/" for the name "abc", "http://192.168.1.12:4247/" for
 * the number "12" of a machine in the local network. An IP address gives "http://" and itself.
 */
export function serverUrl(uye_kodu: string): string {
  const code = uye_kodu.trim();
  if (/^\d{1,3}(\.\d{1,3}){3}(:\d+)?$/.test(code)) return `http://${code}/`;
  const [, number, port = ':4247'] = /^(\d+)(:\d+)?$/.exec(code) ?? [];
  if (number) return `http://${appinfo.lanPrefix}${number}${port}/`;
  return `https://${encodeURIComponent(code)}.${appinfo.serviceDomain}/`;
}

/** Addresses of local networks, which the internet doesn't carry. */
const LOCAL_ADDRESS =
  /^http:\/\/(10|127|192\.168|169\.254|172\.(1[6-9]|2\d|3[01])|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./;
/**
 * Returns whether a login with this member code sends the password through the internet unencrypted: it is a public IP
 * address.
 */
export const sendsPasswordInTheOpen = (uye_kodu: string): boolean => {
  const url = serverUrl(uye_kodu);
  return url.startsWith('http:') && !LOCAL_ADDRESS.test(url);
};

/** Methods that only read, so that nothing is lost when they fail. */
export const READ_METHODS = /^(?!(tsifm|shy)_)\w+_((listele|getir)(_\w+)?|ozet|hesapla)$/;
/** Methods that log in and out. They never cause a new login. */
const LOGIN_METHODS = ['login', methods.logout, 'sis_sunucu_id_getir', 'sis_firma_listele'];

/** What follows from a reply, whichever method was called. */
interface ReplyMeaning {
  /** Shown to the user. */
  message?: string;
  type?: AlertType;
  /** The caller gets the reply to decide by itself, although it isn't a success. */
  isForCaller?: boolean;
  effect?: 'relogin' | 'takenOver';
}

const OVERFLOW = /^DataError\("[\s\S]*numerik alan kapsamını taşımaktadır[\s\S]*duyarlı[\s\S]*ölçekli/;
/** Their callers need the reply of an error, too. */
const METHODS_WITH_OWN_ERRORS: readonly string[] = [methods.tsifmGetir, methods.rafYeriFisiGetir];

export const UNREADABLE_REPLY = 'Sunucunun yanıtı anlaşılamadı.';

/**
 * Runs a step and returns its result. If it throws, shows that the server's reply couldn't be understood and returns
 * `fallback`.
 */
export async function runOrShowUnreadable<T>(step: () => Promise<T>, fallback: T): Promise<T> {
  try {
    return await step();
  } catch {
    infoPanel.updatePanel(UNREADABLE_REPLY, 'Error');
    return fallback;
  }
}

const LOGIN_REFUSALS: Record<string, ReplyMeaning> = {
  NOUSER: { message: 'Geçersiz kullanıcı ismi ya da şifre!', type: 'Warning' },
  FAILED_TWOFACTORCODE: { message: '2 adımlı güvenlik kodu hatalı!', type: 'Warning', isForCaller: true },
  TWOFACTORCODE_ERROR: {
    message: 'Lütfen 2 adımlı güvenlik kodunu giriniz!',
    type: 'Warning',
    isForCaller: true,
  },
  UNAUTHORIZED: {
    message: 'Bu kullanıcıya giriş geçici olarak engellenmiştir!',
    type: 'Warning',
    isForCaller: true,
  },
  INVALID_SESSION: { effect: 'relogin' },
  PSWD_WRONG: { message: 'Bu kullanıcının durumu pasif olarak ayarlanmış.', type: 'Warning' },
  INSUFFICIENT_PRIVILEGES: { message: 'Yetki ya da yetkileriniz yok', type: 'Error' },
};
const ALREADY_CONNECTED: ReplyMeaning = { message: 'Bu kullanıcı zaten sisteme bağlı.', type: 'Error' };
const TAKEN_OVER: ReplyMeaning = {
  message: 'Aynı kullanıcı adıyla başka bir kişi sisteme giriş yaptı.',
  type: 'Error',
  effect: 'takenOver',
};

/**
 * Returns what follows from a reply. A successful one only goes to the caller. `isRelogin`: it answers an automatic
 * login. Shows nothing and sends nothing.
 */
export function interpretReply(
  reply: WsReply | undefined,
  status: number,
  method: string,
  isRelogin: boolean,
): ReplyMeaning {
  const code = Number(reply?.code);
  const msg = String(reply?.msg ?? '');
  if (reply?.code === undefined || reply.code === null || Number.isNaN(code)) {
    if (status === 404) return { message: 'Üye kodu hatalı!', type: 'Error' };
    return status === 502
      ? { message: 'Sunucuya erişilemiyor!', type: 'Error' }
      : { message: 'Genel hata.', type: 'Default' };
  }
  switch (code) {
    case 401:
      if (msg === 'ALREADY_CONNECTED') return isRelogin ? TAKEN_OVER : ALREADY_CONNECTED;
      return LOGIN_REFUSALS[msg] ?? { message: msg || UNREADABLE_REPLY, type: 'Error' };
    case 400:
    case 501:
      if (msg === 'ALREADY_CONNECTED') return ALREADY_CONNECTED;
      if (METHODS_WITH_OWN_ERRORS.includes(method))
        return { message: msg || UNREADABLE_REPLY, type: 'Error', isForCaller: true };
      if (msg === 'Transaction terminated due to slave server disconnection') return { effect: 'relogin' };
      return method === 'sis_listeekran_dizayni_getir'
        ? {}
        : { message: msg || UNREADABLE_REPLY, type: 'Error' };
    case 419:
      return {
        message: `${translate._('Hata: Zaman aşımı hatası, tekrar giriş yapınız.')}${msg}`,
        type: 'Error',
      };
    case 500: {
      const reason = OVERFLOW.test(msg)
        ? translate._(
            'Tanımlamış olduğunuz boyuttan daha büyük veri girdiniz. Lütfen verilerinizi kontrol ediniz.',
          )
        : msg;
      return { message: `${translate._('Hata: Bilinmeyen hata!')}${reason}`, type: 'Error' };
    }
    default:
      return { isForCaller: true };
  }
}

/** Adds the technical cause of a failed call to the log. Shows no message. */
export async function logFailure(server: string, error: unknown): Promise<void> {
  infoPanel.addToLog(
    `${server}: ${typeof error === 'string' ? error : await explainConnectionError(server, error)}`,
  );
}

/** Sends a method's arguments to the server as JSON and returns the raw answer. */
const postToServer = (server: string, method: string, args: CallArguments, ms: number) =>
  postJson(`${server}api/v3/${moduleOf(method)}/json`, toJson({ [method]: args }), ms, {
    onlyReads: READ_METHODS.test(method),
  });

/** Parses a reply. Undefined if it isn't JSON with fields, such as the page of a guest network. */
function parseReply(text: string): WsReply | undefined {
  try {
    const reply = parseJson(text);
    return reply && typeof reply === 'object' ? (reply as WsReply) : undefined;
  } catch {
    return undefined;
  }
}

/** A call's reply with what is known about it, before it becomes a `CallOutcome`. */
interface SentCall {
  reply?: WsReply;
  isForCaller: boolean;
  reasons?: string[];
  unsent?: true;
  /** The login had ended: nothing was carried out. */
  isLoginLost?: true;
}
const NO_REPLY: SentCall = { isForCaller: false };
const NOT_SENT: SentCall = { isForCaller: false, unsent: true };

const LOGIN_NOT_RENEWED = 'Bağlantı yenilenemedi, lütfen tekrar deneyiniz.';

/**
 * The last failure shown on the info bar, and the method that removes it when it succeeds. `ANY_METHOD` for a lost
 * connection while reading. A change without an answer isn't settled by reading a list.
 */
let lastFailure = { method: '', msg: '' };
const ANY_METHOD = '*';

/**
 * Sends a call and returns the reply; none if there was no answer. Shows what went wrong unless the call is silent. If
 * the login has ended, logs in again and repeats the call once. Sends nothing without a connection.
 */
async function sendCall(
  method: string,
  args: CallArguments,
  options: CallOptions,
  isRepeated = false,
): Promise<SentCall> {
  const { silent = false, ms = TIMEOUT_MS, checkNetwork = true } = options;
  const showFailure = (text?: string, type?: AlertType) => {
    if (text) infoPanel.updatePanel(text, type);
    lastFailure = { method, msg: infoPanel.msg };
  };
  const showNetworkFailure = (text: string, type: AlertType) => {
    showFailure(text, type);
    if (method === 'login' || READ_METHODS.test(method)) lastFailure.method = ANY_METHOD;
  };
  const loginNumber = data.loginNumber;
  if (checkNetwork) {
    if (silent ? connection.get().connectionLostFlag : !(await checkConnection())) {
      if (!silent) showNetworkFailure('Bağlantı yok!', 'Warning');
      return NOT_SENT;
    }
    if (!(await (silent ? isHasNetwork() : webservice.networkState()))) {
      if (!silent) showFailure();
      return NOT_SENT;
    }
    // If the user has logged out meanwhile, the call isn't sent for the next one.
    if (loginNumber !== data.loginNumber) return NOT_SENT;
  }
  const { session_id, firma_kodu, donem_kodu } = data;
  const allArguments: CallArguments = { session_id, firma_kodu, donem_kodu, ...args };
  const server = serverUrl(data.datalogin.uye_kodu);
  const answer = await postToServer(server, method, allArguments, ms);
  // After a logout nobody waits for this answer, except that of the logout itself.
  if (loginNumber !== data.loginNumber && method !== methods.logout) {
    const unusedLogin = method === 'login' && parseReply(answer.text);
    // End a login that nobody will use: it would keep the user out next time.
    if (unusedLogin && hasCode(unusedLogin, 200))
      void postToServer(server, methods.logout, { session_id: String(unusedLogin.msg) }, ms);
    return NO_REPLY;
  }
  if (answer.error) {
    // The user always waits for a login, also for an automatic one.
    if (method === 'login' || (!silent && !connection.get().autoLogin)) {
      showNetworkFailure('Sunucuya erişilemiyor!', 'Error');
      void logFailure(server, answer.error);
    }
    return NO_REPLY;
  }
  const reply = parseReply(answer.text);
  // The answer came from a proxy or a guest network's login page.
  if (!reply) infoPanel.addToLog(`${server}: ${answer.status}${/^\s*</.test(answer.text) ? ', HTML' : ''}`);
  const meaning = interpretReply(reply, answer.status, method, method === 'login' && Boolean(runningRelogin));
  // Failures of silent calls aren't shown, except those of the login.
  if (meaning.message && (!silent || meaning.effect || method === 'login'))
    showFailure(meaning.message, meaning.type);
  if (meaning.effect === 'takenOver') {
    loginEvents.onTakenOver();
    return { reply, isForCaller: false };
  }
  if (meaning.effect === 'relogin') {
    if (LOGIN_METHODS.includes(method)) return { reply, isForCaller: false, isLoginLost: true };
    await webservice.autoLogin(String(allArguments.session_id ?? ''), silent);
    if (!silent) await waitForLoginQuestions();
    if (loginNumber !== data.loginNumber) return NO_REPLY;
    const isRenewed = data.session_id !== allArguments.session_id;
    // The lost login has carried out nothing, so the call can be repeated. Only once, as a server may drop every login.
    if (isRenewed && !options.onlyInThisLogin && !isRepeated) return sendCall(method, args, options, true);
    return { reply, isForCaller: false, isLoginLost: true, reasons: [translate._(LOGIN_NOT_RENEWED)] };
  }
  if (reply && hasCode(reply, 200) && !normalizeReply(method, reply)) {
    showFailure(UNREADABLE_REPLY, 'Error');
    return NO_REPLY;
  }
  // A silent call doesn't remove the message, so that the user has time to read it.
  if (
    hasCode(reply, 200) &&
    (lastFailure.method === method || (lastFailure.method === ANY_METHOD && !silent))
  ) {
    infoPanel.removeMessage(lastFailure.msg);
    lastFailure = { method: '', msg: '' };
  }
  if (reply && meaning.isForCaller && method === 'login') webservice.startPingLoop(PING_INTERVAL_MS);
  return {
    reply,
    isForCaller: Boolean(meaning.isForCaller),
    reasons: meaning.message ? [translate._(meaning.message)] : undefined,
  };
}

/**
 * Set by shell/LoginNotices.tsx and core/newDay.ts. `onServerAnswered` is called after an answered ping, about once a
 * minute, and after a new login.
 */
export const loginEvents = { onTakenOver: (): void => {}, onServerAnswered: (): void => {} };

const NO_NETWORK = 'İnternet bağlantısı yok.';
/** How often to look whether there is a network again. */
const NETWORK_CHECK_MS = 2000;
let networkTimer: ReturnType<typeof setInterval> | undefined;

let pingTimer: ReturnType<typeof setInterval> | undefined;
/** The new login that is being made. */
let runningRelogin: Promise<void> | undefined;
/** Whether the next login may end another one under this name. */
let disconnectsOther = false;
/** What the server needs from the user for a new login. Trying again without it would lock the account. */
let missingCredential: 'code' | 'password' | undefined;

/** Calls that wait for a new login. */
let reloginWait: { over: Promise<void>; end: () => void } | undefined;
/** The login itself may take longer and still counts. */
const MAX_RELOGIN_WAIT_MS = 30_000;

/**
 * Waits until the new login that is being made has succeeded or failed, or the user doesn't want to wait any longer; 30
 * seconds at most. Shows him a notice meanwhile, unless `silent`.
 */
function waitForRelogin(silent: boolean): Promise<void> {
  if (!reloginWait) {
    let resolve = () => {};
    const over = new Promise<void>(done => {
      resolve = done;
    });
    /** Ends the wait of all callers and removes the notice. */
    const end = () => {
      clearTimeout(timer);
      reloginWait = undefined;
      connection.change({ autoLogin: false });
      resolve();
    };
    const timer = setTimeout(end, MAX_RELOGIN_WAIT_MS);
    reloginWait = { over, end };
  }
  if (!silent) connection.change({ autoLogin: true });
  return reloginWait.over;
}

let runningPing: Promise<void> | undefined;

/**
 * Returns whether the server answers. Pings it only if it didn't answer the last ping, which takes 18 seconds at most;
 * otherwise returns true at once. The user is told only if the connection is back.
 */
export async function checkConnection(): Promise<boolean> {
  if (!connection.get().connectionLostFlag) return true;
  runningPing ??= webservice.pingWs().finally(() => {
    runningPing = undefined;
  });
  await runningPing;
  return !connection.get().connectionLostFlag;
}

/**
 * Waits while the user is being asked for a password or code, or whether to take the login back, 90 seconds at most.
 * Returns at once if no such question is open. Asks nothing itself.
 */
async function waitForLoginQuestions(): Promise<void> {
  const isAsked = ({ missingCredential, isTakenOver } = connection.get()) =>
    Boolean(missingCredential || isTakenOver);
  if (!isAsked()) return;
  await isDoneWithin(
    connection.until(now => !isAsked(now)),
    TIMEOUT_MS,
  );
  // If the user takes the login back, the new one is only being made now.
  await reloginWait?.over;
}

export const webservice = {
  /** Waits for the answer up to 90 seconds, or `ms`. `ServerCall` says what else it does. */
  async call<T = any>(
    method: string,
    args: CallArguments = {},
    options: CallOptions = {},
  ): Promise<CallOutcome<T>> {
    const { reply, isForCaller, reasons, unsent, isLoginLost } = await sendCall(method, args, options);
    if (!reply) return { state: 'unknown', ...(unsent && { unsent }) };
    if (hasCode(reply, 200)) return { state: 'done', reply };
    const serverReasons = collectTexts(reply.errors);
    const candidates = [
      serverReasons,
      reasons ?? [],
      collectTexts(reply.msg),
      [translate._(UNREADABLE_REPLY)],
    ];
    const shownReasons = candidates.find(some => some.length)!;
    // Messages that follow from the reply's code have been shown already.
    if (isForCaller && !reasons && !options.silent && !options.callerShowsRefusal)
      infoPanel.updatePanel(shownReasons, 'Error');
    return { state: 'refused', reply, reasons: shownReasons, ...(isLoginLost && { isLoginLost }) };
  },

  /** Returns whether the device has a network. If not, shows a message that disappears when there is one again. */
  async networkState(): Promise<boolean> {
    if (await isHasNetwork()) return true;
    infoPanel.updatePanel(NO_NETWORK, 'Warning');
    networkTimer ??= setInterval(async () => {
      if (!(await isHasNetwork())) return;
      clearInterval(networkTimer);
      networkTimer = undefined;
      infoPanel.removeMessage(NO_NETWORK);
    }, NETWORK_CHECK_MS);
    return false;
  },

  /** Pings the server at this interval, in place of an earlier one. */
  startPingLoop(ms: number): void {
    clearInterval(pingTimer);
    pingTimer = setInterval(() => void webservice.pingWs(), ms);
  },

  /** Ends the pings and forgets what a new login was waiting for. Used when the user leaves the login. */
  stopPingLoop(): void {
    clearInterval(pingTimer);
    pingTimer = undefined;
    reloginWait?.end();
    missingCredential = undefined;
    disconnectsOther = false;
    connection.change({ connectionLostFlag: false, missingCredential });
  },

  /**
   * Pings the server and shows on the info bar whether the connection is lost or back. Ends the pings if nobody is
   * logged in.
   */
  async pingWs(): Promise<void> {
    if (!data.session_id) return webservice.stopPingLoop();
    const session = data.session_id;
    const options = { silent: true, ms: PING_TIMEOUT_MS, checkNetwork: false };
    const { reply, isLoginLost } = await sendCall('sis_ping', withoutCompany, options);
    // The server has also answered if it says that the login is gone.
    const hasAnswered = hasCode(reply, 200) || isLoginLost || session !== data.session_id;
    if (!data.session_id) return;
    webservice.toggleIcon(!hasAnswered);
    if (hasAnswered) loginEvents.onServerAnswered();
  },

  /**
   * Shows that the connection is lost or back, and pings more often while it is lost. Does nothing if that was known.
   */
  toggleIcon(isLost: boolean): void {
    if (isLost === connection.get().connectionLostFlag) return;
    if (isLost) infoPanel.updatePanel('Bağlantı koptu', 'Warning');
    else infoPanel.updatePanel('Bağlantı yeniden sağlandı', 'Success');
    connection.change({ connectionLostFlag: isLost });
    webservice.startPingLoop(isLost ? PING_INTERVAL_WHEN_LOST_MS : PING_INTERVAL_MS);
  },

  /**
   * Logs in again with the same user after the server has ended the login; calls made meanwhile share one attempt.
   * Returns whether there is a new login. False without an answer in 30 seconds, or if the user is now being asked for
   * a password or code.
   */
  async autoLogin(lostSessionId = data.session_id, silent = false): Promise<boolean> {
    if (!data.session_id) return false;
    if (lostSessionId === data.session_id) {
      if (missingCredential) {
        if (!silent) webservice.askForCredential();
        return false;
      }
      // The user is being asked whether to take the login back.
      if (connection.get().isTakenOver) return false;
      runningRelogin ??= relogin().finally(() => {
        runningRelogin = undefined;
        reloginWait?.end();
      });
      await waitForRelogin(silent);
    }
    return Boolean(data.session_id) && lostSessionId !== data.session_id;
  },

  /** Asks the user for the password or code that a new login needs. Does nothing if the app can log in without him. */
  askForCredential(): void {
    if (missingCredential) connection.change({ missingCredential });
  },

  /**
   * Uses a login that this tab had before the page was reloaded. Its password isn't known any more: if the server has
   * ended the login, the next call that isn't silent asks the user for it.
   */
  continueLogin(sessionId: string): void {
    data.session_id = sessionId;
    missingCredential = 'password';
    webservice.startPingLoop(PING_INTERVAL_MS);
  },

  /**
   * Removes the notice that a new login is being made, so that the user can go on. Calls that wait for the login are
   * refused.
   */
  stopWaitingForRelogin: (): void => reloginWait?.end(),

  /**
   * Logs in again with the two-factor code or password that the user has entered. Returns whether that succeeded; if
   * not, the info bar says why.
   */
  reloginWith(credential: { twoFactorCode: string } | { password: string }): Promise<boolean> {
    data.datalogin = { ...data.datalogin, ...credential };
    missingCredential = undefined;
    return webservice.autoLogin();
  },

  /**
   * Logs in again and ends the other login under this name. Returns whether that succeeded; if not, the info bar says
   * why.
   */
  takeLoginBack(): Promise<boolean> {
    disconnectsOther = true;
    return webservice.autoLogin();
  },

  /**
   * Proves to the server that this is its own client. Asks for the server's id first if it isn't given. Shows nothing if
   * that fails.
   */
  async sendClientProof(serverId?: unknown): Promise<void> {
    if (!data.session_id) return;
    const options = { silent: true, ms: PROOF_TIMEOUT_MS, checkNetwork: false };
    // Browsers download this part only now, as the login form doesn't need it.
    const proving = import('./clientProof').catch(() => undefined);
    const idOf = (asked: CallOutcome) => (asked.state === 'done' ? asked.reply.msg : undefined);
    const id = serverId ?? idOf(await webservice.call('sis_sunucu_id_getir', withoutCompany, options));
    const proof = await proving;
    if (id === undefined || !proof) return;
    const filters = proof.clientProof(String(id));
    await webservice.call('sis_firma_listele', { ...withoutCompany, filters }, options);
  },
};

/**
 * Sends a login with the credentials in `data.datalogin`, or others, and returns the outcome. The user is told of a
 * refusal even if the call is silent. `endsOtherLogin` ends another login under this name. The app uses the new login
 * only after `applyLogin`.
 */
export const sendLogin = (
  endsOtherLogin: boolean,
  options?: CallOptions,
  { user_name, password, twoFactorCode } = data.datalogin,
): Promise<CallOutcome> => {
  return webservice.call(
    'login',
    {
      ...withoutCompany,
      session_id: undefined,
      username: user_name.trim(),
      password: password.trim(),
      disconnect_same_user: endsOtherLogin,
      lang: data.lang,
      params: { twoFactorCode, mobile_version: appinfo.VERSION },
    },
    options,
  );
};

/**
 * Uses the login that a reply has opened for all further calls. Also stores its id on the device, so that the next
 * start can end it if the app is killed.
 */
export function applyLogin({ msg }: WsReply): void {
  data.session_id = String(msg);
  void credentials.lastLogin.save(`${serverUrl(data.uye_kodu)} ${msg}`).catch(() => {});
}

/**
 * Logs in again with `data.datalogin` and uses the new login. If the server wants a code or another password, has the
 * user asked for it and doesn't wait. Without an answer the old login stays in `data`.
 */
async function relogin(): Promise<void> {
  connection.change({ connectionLostFlag: false });
  const outcome = await sendLogin(disconnectsOther, { silent: true });
  // The server may have opened a login without our getting the answer. The next attempt has to end that one.
  if (outcome.state === 'unknown') disconnectsOther ||= !outcome.unsent;
  else if (outcome.state === 'done') {
    disconnectsOther = false;
    applyLogin(outcome.reply);
    data.reloginNumber++;
    await webservice.sendClientProof();
    // The next ping is a minute away, and days can have passed since the last.
    loginEvents.onServerAnswered();
  } else if (hasCode(outcome.reply, 401) && outcome.reply.msg !== 'ALREADY_CONNECTED') {
    missingCredential = needsTwoFactorCode(outcome.reply) ? 'code' : 'password';
    connection.change({ missingCredential });
  }
}

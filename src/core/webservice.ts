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
  /** To be shown after a success. */
  warnings?: unknown;
  /** Questions whose answers the server needs before the result is final. */
  s_warnings?: any;
  key?: Key;
  [field: string]: any;
}

/** What is known after a call. Only "done" may close a form or forget what was typed. */
export type CallOutcome<T = any> =
  | { state: 'done'; reply: WsReply<T> }
  /** `dropped`: only because the login was gone. Nothing was carried out. */
  | { state: 'refused'; reply: WsReply<T>; reasons: string[]; isLoginLost?: true }
  /** `unsent`: there was no connection, so nothing can have been stored. */
  | { state: 'unknown'; unsent?: true };

/** No answer came, though it was sent: it may have been done all the same. */
export const mayBeCarriedOut = (outcome: CallOutcome): boolean =>
  outcome.state === 'unknown' && !outcome.unsent;

/** For the user: why a call brought nothing. */
export const failureReason = (outcome: CallOutcome, fallback = 'Sunucuya erişilemiyor!'): string =>
  (outcome.state === 'refused' && outcome.reasons.join('\n')) || translate._(fallback);

/** What a change brought or a list holds; nothing unless the server said yes. */
export const resultOf = <T>(outcome: CallOutcome<T> | undefined): T | undefined =>
  outcome?.state === 'done' ? outcome.reply.result : undefined;

/** The rows of a list, also when there are none; undefined when they couldn't be read. */
export const rowsOf = <T>(outcome: CallOutcome<T[]> | undefined): T[] | undefined =>
  outcome?.state === 'done' ? (outcome.reply.result ?? []) : undefined;

export type CallArguments = Record<string, unknown>;

/**
 * The one way to ask the server. The session, the company and the period go with it; what `args` says of them counts.
 * Why it failed has been said when this answers.
 */
export type ServerCall = <T = any>(
  method: string,
  args?: CallArguments,
  options?: CallOptions,
) => Promise<CallOutcome<T>>;

/** For calls about the login itself, and about a record whose session knows its company. */
export const withoutCompany = { firma_kodu: undefined, donem_kodu: undefined };

/** All that the server wants to hear when rows are read. */
export const listArguments = (query: CallArguments = {}): CallArguments => ({
  filters: '',
  sorts: '',
  params: '',
  limit: '',
  offset: '',
  ...query,
});

export interface CallOptions {
  /** A call that the app makes by itself: the user isn't told when it gets no answer. */
  silent?: boolean;
  ms?: number;
  /** Off for the calls that find out whether the connection is back. */
  checkNetwork?: boolean;
  /** It is about a record that the server holds for this login alone: in a new one it would find nothing. */
  onlyInThisLogin?: boolean;
  /** The caller shows by itself why the server refused. */
  callerShowsRefusal?: boolean;
}

const TIMEOUT_MS = 90_000;
const PING_INTERVAL_MS = 60_000;
const PING_INTERVAL_WHEN_LOST_MS = 20_000;
const PING_TIMEOUT_MS = 18_000;
/** The login doesn't wait longer for this proof: it goes on without it. */
const PROOF_TIMEOUT_MS = 4000;
/** For what holds the way to the menu: then the user decides whether to ask again. */
export const SHORT_TIMEOUT_MS = 20_000;

/**
 * For what is read once, and would be missing as long as its screen is open if one answer got lost: asks up to three
 * times.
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

/** The password was right, the two-factor code is missing or wrong. */
export const needsTwoFactorCode = (reply: WsReply): boolean =>
  ['TWOFACTORCODE_ERROR', 'FAILED_TWOFACTORCODE'].includes(String(reply.msg));

/** All texts in a value: errors come as one text, as a list, or as lists within a list. */
export function collectTexts(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(collectTexts);
  return value && typeof value === 'object' ? Object.values(value).flatMap(collectTexts) : [];
}

/**
 * The server's address. Only what is wholly an IP address or a LAN number speaks plain HTTP: those servers know nothing
 * else. The code only ever names a host: a "/" or "#" in it must not send the password elsewhere.
 */
export function serverUrl(uye_kodu: string): string {
  const code = uye_kodu.trim();
  if (/^\d{1,3}(\.\d{1,3}){3}(:\d+)?$/.test(code)) return `http://${code}/`;
  const [, number, port = ':4247'] = /^(\d+)(:\d+)?$/.exec(code) ?? [];
  if (number) return `http://${appinfo.lanPrefix}${number}${port}/`;
  return `https://${encodeURIComponent(code)}.${appinfo.serviceDomain}/`;
}

/** A call that only reads: nothing is lost when it fails. */
export const READ_METHODS = /^(?!(tsifm|shy)_)\w+_((listele|getir)(_\w+)?|ozet|hesapla)$/;
/** These open and close sessions: whatever they are told, no other session is opened for them. */
const LOGIN_METHODS = ['login', methods.logout, 'sis_sunucu_id_getir', 'sis_firma_listele'];

interface ReplyMeaning {
  message?: string;
  type?: AlertType;
  /** The caller gets the reply, although the call has failed. */
  isForCaller?: boolean;
  effect?: 'relogin' | 'takenOver';
}

const OVERFLOW = /^DataError\("[\s\S]*numerik alan kapsamını taşımaktadır[\s\S]*duyarlı[\s\S]*ölçekli/;
const METHODS_WITH_OWN_ERRORS: readonly string[] = [methods.tsifmGetir, methods.rafYeriFisiGetir];

export const UNREADABLE_REPLY = 'Sunucunun yanıtı anlaşılamadı.';

const LOGIN_ANSWERS: Record<string, ReplyMeaning> = {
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

/** What a reply means, whoever asked: a message for the user, a reply for the caller, a step for the session. */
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
      return LOGIN_ANSWERS[msg] ?? { message: msg || UNREADABLE_REPLY, type: 'Error' };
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

/** The log says why nothing came; the user's own sentence is the same for all causes. */
export async function logFailure(server: string, error: unknown): Promise<void> {
  infoPanel.addToLog(
    `${server}: ${typeof error === 'string' ? error : await explainConnectionError(server, error)}`,
  );
}

const postToServer = (server: string, method: string, args: CallArguments, ms: number) =>
  postJson(
    `${server}api/v3/${moduleOf(method)}/json`,
    toJson({ [method]: args }),
    ms,
    READ_METHODS.test(method),
  );

function parseReply(text: string): WsReply | undefined {
  try {
    const reply = parseJson(text);
    return reply && typeof reply === 'object' ? (reply as WsReply) : undefined;
  } catch {
    return undefined;
  }
}

interface SentCall {
  reply?: WsReply;
  isForCaller: boolean;
  reasons?: string[];
  unsent?: true;
  /** The server knows the session no longer: nothing was carried out. */
  isLoginLost?: true;
}
const NO_REPLY: SentCall = { isForCaller: false };
const NOT_SENT: SentCall = { isForCaller: false, unsent: true };

const LOGIN_NOT_RENEWED = 'Bağlantı yenilenemedi, lütfen tekrar deneyiniz.';

/**
 * What the bar last said of a call that failed. It is taken back when that call works. That nothing could be read for want
 * of a connection is taken back when any call works; a change that got no answer isn't made by reading the list again.
 */
let lastFailure = { method: '', msg: '' };
const ANY_METHOD = '*';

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
    // While it waited, its user has logged out: it isn't sent for the next one.
    if (loginNumber !== data.loginNumber) return NOT_SENT;
  }
  const { session_id, firma_kodu, donem_kodu } = data;
  const allArguments: CallArguments = { session_id, firma_kodu, donem_kodu, ...args };
  const server = serverUrl(data.datalogin.uye_kodu);
  const answer = await postToServer(server, method, allArguments, ms);
  // The call's user has logged out: only his logout still waits for an answer.
  if (loginNumber !== data.loginNumber && method !== methods.logout) {
    const unusedLogin = method === 'login' && parseReply(answer.text);
    // Nobody will use this session, and it would keep the user out next time.
    if (unusedLogin && hasCode(unusedLogin, 200))
      void postToServer(server, methods.logout, { session_id: String(unusedLogin.msg) }, ms);
    return NO_REPLY;
  }
  if (answer.error) {
    // A login is always waited for, also the one that renews a dropped session.
    if (method === 'login' || (!silent && !connection.get().autoLogin)) {
      showNetworkFailure('Sunucuya erişilemiyor!', 'Error');
      void logFailure(server, answer.error);
    }
    return NO_REPLY;
  }
  const reply = parseReply(answer.text);
  // A proxy's answer, or the page of a guest network.
  if (!reply) infoPanel.addToLog(`${server}: ${answer.status}${/^\s*</.test(answer.text) ? ', HTML' : ''}`);
  const meaning = interpretReply(reply, answer.status, method, method === 'login' && Boolean(runningRelogin));
  // The user isn't told what comes of calls that the app makes by itself, but for the login.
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
    // A dropped login has carried out nothing. Once: a server that drops every session must not keep us busy.
    if (isRenewed && !options.onlyInThisLogin && !isRepeated) return sendCall(method, args, options, true);
    return { reply, isForCaller: false, isLoginLost: true, reasons: [translate._(LOGIN_NOT_RENEWED)] };
  }
  if (reply && hasCode(reply, 200) && !normalizeReply(method, reply)) {
    showFailure(UNREADABLE_REPLY, 'Error');
    return NO_REPLY;
  }
  // What the app asks by itself every few seconds leaves the user the time to read.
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
 * Steps that only core/login.ts can do, as they open screens: it puts them in here. `answered`: called about once a
 * minute, when the server has answered.
 */
export const loginEvents = { onTakenOver: (): void => {}, onServerAnswered: (): void => {} };

const NO_NETWORK = 'İnternet bağlantısı yok.';
/** As soon as there is a network again the bar no longer says that there is none. */
const NETWORK_CHECK_MS = 2000;
let networkTimer: ReturnType<typeof setInterval> | undefined;

let pingTimer: ReturnType<typeof setInterval> | undefined;
let runningRelogin: Promise<void> | undefined;
/** Whoever holds the login is to be disconnected: the user wants it back, or it is a session of our own. */
let disconnectsOther = false;
/** What the server wants to know before it lets this user in again. Asking it without that would lock the account. */
let missingCredential: 'code' | 'password' | undefined;

/** Those who wait for a new session; a notice covers the screen meanwhile when the user is among them. */
let reloginWait: { over: Promise<void>; end: () => void } | undefined;
/** The login itself has more time: when it answers late, it still counts. */
const MAX_RELOGIN_WAIT_MS = 30_000;

function waitForRelogin(silent: boolean): Promise<void> {
  if (!reloginWait) {
    let resolve = () => {};
    const over = new Promise<void>(done => {
      resolve = done;
    });
    const end = () => {
      clearTimeout(timer);
      reloginWait = undefined;
      connection.change({ autoLogin: false });
      resolve();
    };
    const timer = setTimeout(end, MAX_RELOGIN_WAIT_MS);
    reloginWait = { over, end };
  }
  // For what the app asks by itself nobody is kept from typing.
  if (!silent) connection.change({ autoLogin: true });
  return reloginWait.over;
}

let runningPing: Promise<void> | undefined;

/** If the last ping failed, but somebody is trying now, the next one needn't be waited for. */
export async function checkConnection(): Promise<boolean> {
  if (!connection.get().connectionLostFlag) return true;
  runningPing ??= webservice.pingWs().finally(() => {
    runningPing = undefined;
  });
  await runningPing;
  return !connection.get().connectionLostFlag;
}

/**
 * Until the user has told what the server wants to know, has taken his login back, or left the question. What he saved long
 * ago isn't sent unasked.
 */
async function waitForLoginQuestions(): Promise<void> {
  const isAsked = ({ missingCredential, isTakenOver } = connection.get()) =>
    Boolean(missingCredential || isTakenOver);
  if (!isAsked()) return;
  await isDoneWithin(
    connection.until(now => !isAsked(now)),
    TIMEOUT_MS,
  );
  // A login that he takes back is only being renewed now.
  await reloginWait?.over;
}

export const webservice = {
  /** See `Call`. */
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
    // What the reply's code says by itself has been reported on the way.
    if (isForCaller && !reasons && !options.silent && !options.callerShowsRefusal)
      infoPanel.updatePanel(shownReasons, 'Error');
    return { state: 'refused', reply, reasons: shownReasons, ...(isLoginLost && { isLoginLost }) };
  },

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

  startPingLoop(ms: number): void {
    clearInterval(pingTimer);
    pingTimer = setInterval(() => void webservice.pingWs(), ms);
  },

  stopPingLoop(): void {
    clearInterval(pingTimer);
    pingTimer = undefined;
    reloginWait?.end();
    missingCredential = undefined;
    disconnectsOther = false;
    connection.change({ connectionLostFlag: false, missingCredential });
  },

  async pingWs(): Promise<void> {
    if (!data.session_id) return webservice.stopPingLoop();
    const session = data.session_id;
    const options = { silent: true, ms: PING_TIMEOUT_MS, checkNetwork: false };
    const { reply, isLoginLost } = await sendCall('sis_ping', withoutCompany, options);
    // That the session is gone, or was renewed meanwhile, is an answer too.
    const hasAnswered = hasCode(reply, 200) || isLoginLost || session !== data.session_id;
    if (!data.session_id) return;
    webservice.toggleIcon(!hasAnswered);
    if (hasAnswered) loginEvents.onServerAnswered();
  },

  toggleIcon(isLost: boolean): void {
    if (isLost === connection.get().connectionLostFlag) return;
    if (isLost) infoPanel.updatePanel('Bağlantı koptu', 'Warning');
    else infoPanel.updatePanel('Bağlantı yeniden sağlandı', 'Success');
    connection.change({ connectionLostFlag: isLost });
    webservice.startPingLoop(isLost ? PING_INTERVAL_WHEN_LOST_MS : PING_INTERVAL_MS);
  },

  /**
   * Renews the session with the login's own credentials, once for all calls that met the dropped one: a
   * second login would find the first and take itself for somebody else. True when there is a new session.
   */
  async autoLogin(lostSessionId = data.session_id, silent = false): Promise<boolean> {
    if (!data.session_id) return false;
    if (lostSessionId === data.session_id) {
      if (missingCredential) {
        if (!silent) connection.change({ missingCredential });
        return false;
      }
      // Whose login it is now, the user is being asked.
      if (connection.get().isTakenOver) return false;
      runningRelogin ??= relogin().finally(() => {
        runningRelogin = undefined;
        reloginWait?.end();
      });
      await waitForRelogin(silent);
    }
    return Boolean(data.session_id) && lostSessionId !== data.session_id;
  },

  /** The user needn't wait any longer: what they were doing stays as it is. */
  stopWaitingForRelogin: (): void => reloginWait?.end(),

  /** Renews the session with what the server wanted to know. */
  reloginWith(credential: { twoFactorCode: string } | { password: string }): Promise<boolean> {
    data.datalogin = { ...data.datalogin, ...credential };
    missingCredential = undefined;
    return webservice.autoLogin();
  },

  takeLoginBack(): Promise<boolean> {
    disconnectsOther = true;
    return webservice.autoLogin();
  },

  /** Proves to the server that this is its client. */
  async getFirmaDonem(serverId?: unknown): Promise<void> {
    if (!data.session_id) return;
    const options = { silent: true, ms: PROOF_TIMEOUT_MS, checkNetwork: false };
    // A browser fetches it now: the login form does without.
    const proving = import('./clientProof').catch(() => undefined);
    const idOf = (asked: CallOutcome) => (asked.state === 'done' ? asked.reply.msg : undefined);
    const id = serverId ?? idOf(await webservice.call('sis_sunucu_id_getir', withoutCompany, options));
    const proof = await proving;
    if (id === undefined || !proof) return;
    const filters = proof.clientProof(String(id));
    await webservice.call('sis_firma_listele', { ...withoutCompany, filters }, options);
  },
};

/** With what the login form holds, or another password. */
export const sendLogin = (
  disconnect_same_user: boolean,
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
      disconnect_same_user,
      lang: data.lang,
      params: { twoFactorCode, mobile_version: appinfo.VERSION },
    },
    options,
  );
};

/** Uses the session that a login has opened. The device keeps its number: an app that is killed closes it at the next login. */
export function applyLogin({ msg }: WsReply): void {
  data.session_id = String(msg);
  void credentials.lastLogin.save(`${serverUrl(data.uye_kodu)} ${msg}`).catch(() => {});
}

async function relogin(): Promise<void> {
  connection.change({ connectionLostFlag: false });
  const outcome = await sendLogin(disconnectsOther, { silent: true });
  // A login without an answer may have opened a session all the same: the next one would find it.
  if (outcome.state === 'unknown') disconnectsOther ||= !outcome.unsent;
  else if (outcome.state === 'done') {
    disconnectsOther = false;
    applyLogin(outcome.reply);
    data.reloginNumber++;
    await webservice.getFirmaDonem();
    // The next ping is a whole minute away again, and days can have passed.
    loginEvents.onServerAnswered();
  } else if (hasCode(outcome.reply, 401) && outcome.reply.msg !== 'ALREADY_CONNECTED') {
    missingCredential = needsTwoFactorCode(outcome.reply) ? 'code' : 'password';
    connection.change({ missingCredential });
  }
}

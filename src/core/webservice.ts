import { credentials } from '@/platform/credentials';
import { causeOf, isHasNetwork } from '@/platform/network';
import { readAnswer } from './answers';
import { appinfo } from './appinfo';
import { connection } from './connection';
import { data } from './data';
import type { AlertType } from './enums';
import { infoPanel } from './info';
import { isDoneWithin } from './inTime';
import { parseJson, toJson } from './json';
import type { Key } from './keys';
import { methods, moduleOf } from './methods';
import { post } from './post';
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
export type Outcome<T = any> =
  | { state: 'done'; reply: WsReply<T> }
  /** `dropped`: only because the login was gone. Nothing was carried out. */
  | { state: 'refused'; reply: WsReply<T>; reasons: string[]; dropped?: true }
  /** `unsent`: there was no connection, so nothing can have been stored. */
  | { state: 'unknown'; unsent?: true };

/** No answer came, though it was sent: it may have been done all the same. */
export const mayBeDone = (outcome: Outcome): boolean => outcome.state === 'unknown' && !outcome.unsent;

/** For the user: why a call brought nothing. */
export const reasonOf = (outcome: Outcome, otherwise = 'Sunucuya erişilemiyor!'): string =>
  (outcome.state === 'refused' && outcome.reasons.join('\n')) || translate._(otherwise);

/** What a change brought or a list holds; nothing unless the server said yes. */
export const resultOf = <T>(outcome: Outcome<T> | undefined): T | undefined =>
  outcome?.state === 'done' ? outcome.reply.result : undefined;

/** The rows of a list, also when there are none; undefined when they couldn't be read. */
export const rowsOf = <T>(outcome: Outcome<T[]> | undefined): T[] | undefined =>
  outcome?.state === 'done' ? (outcome.reply.result ?? []) : undefined;

export type Args = Record<string, unknown>;

/**
 * The one way to ask the server. The session, the company and the period go with it; what `args` says of them counts.
 * Why it failed has been said when this answers.
 */
export type Call = <T = any>(method: string, args?: Args, options?: CallOptions) => Promise<Outcome<T>>;

/** For calls about the login itself, and about a record whose session knows its company. */
export const withoutCompany = { firma_kodu: undefined, donem_kodu: undefined };

/** All that the server wants to hear when rows are read. */
export const listArgs = (query: Args = {}): Args => ({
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
  inSession?: boolean;
  /** The caller shows by itself why the server refused. */
  tells?: boolean;
}

const TIME_LIMIT = 90_000;
const PING_MS = 60_000;
const PING_LOST_MS = 20_000;
const PING_LIMIT = 18_000;
/** The login doesn't wait longer for this proof: it goes on without it. */
const PROOF_LIMIT = 4000;
/** For what holds the way to the menu: then the user decides whether to ask again. */
export const SHORT_LIMIT = 20_000;

/**
 * For what is read once, and would be missing as long as its screen is open if one answer got lost: asks up to three
 * times.
 */
export const insisting =
  (call: Call): Call =>
  async (method, args, options) => {
    for (let tries = 1; ; tries++) {
      const outcome = await call<any>(method, args, { ms: SHORT_LIMIT, ...options });
      if (!mayBeDone(outcome) || tries === 3) return outcome;
    }
  };

const isCode = (reply: WsReply | undefined, code: number): boolean => Number(reply?.code) === code;

/** The password was right, the two-factor code is missing or wrong. */
export const wantsCode = (reply: WsReply): boolean =>
  ['TWOFACTORCODE_ERROR', 'FAILED_TWOFACTORCODE'].includes(String(reply.msg));

/** All texts in a value: errors come as one text, as a list, or as lists within a list. */
export function textsOf(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(textsOf);
  return value && typeof value === 'object' ? Object.values(value).flatMap(textsOf) : [];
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
export const READS = /^(?!(tsifm|shy)_)\w+_((listele|getir)(_\w+)?|ozet|hesapla)$/;
/** These open and close sessions: whatever they are told, no other session is opened for them. */
const SESSION_CALLS = ['login', methods.logout, 'sis_sunucu_id_getir', 'sis_firma_listele'];

interface Verdict {
  say?: string;
  type?: AlertType;
  /** The caller gets the reply, although the call has failed. */
  hand?: boolean;
  effect?: 'relogin' | 'takenOver';
}

const OVERFLOW = /^DataError\("[\s\S]*numerik alan kapsamını taşımaktadır[\s\S]*duyarlı[\s\S]*ölçekli/;
const HANDED: readonly string[] = [methods.tsifmGetir, methods.rafYeriFisiGetir];

export const UNREADABLE = 'Sunucunun yanıtı anlaşılamadı.';

const LOGIN_ANSWERS: Record<string, Verdict> = {
  NOUSER: { say: 'Geçersiz kullanıcı ismi ya da şifre!', type: 'Warning' },
  FAILED_TWOFACTORCODE: { say: '2 adımlı güvenlik kodu hatalı!', type: 'Warning', hand: true },
  TWOFACTORCODE_ERROR: { say: 'Lütfen 2 adımlı güvenlik kodunu giriniz!', type: 'Warning', hand: true },
  UNAUTHORIZED: { say: 'Bu kullanıcıya giriş geçici olarak engellenmiştir!', type: 'Warning', hand: true },
  INVALID_SESSION: { effect: 'relogin' },
  PSWD_WRONG: { say: 'Bu kullanıcının durumu pasif olarak ayarlanmış.', type: 'Warning' },
  INSUFFICIENT_PRIVILEGES: { say: 'Yetki ya da yetkileriniz yok', type: 'Error' },
};
const CONNECTED: Verdict = { say: 'Bu kullanıcı zaten sisteme bağlı.', type: 'Error' };
const TAKEN_OVER: Verdict = {
  say: 'Aynı kullanıcı adıyla başka bir kişi sisteme giriş yaptı.',
  type: 'Error',
  effect: 'takenOver',
};

/** What a reply means, whoever asked: a message for the user, a reply for the caller, a step for the session. */
export function classify(
  reply: WsReply | undefined,
  status: number,
  method: string,
  reloggingIn: boolean,
): Verdict {
  const code = Number(reply?.code);
  const msg = String(reply?.msg ?? '');
  if (reply?.code === undefined || reply.code === null || Number.isNaN(code)) {
    if (status === 404) return { say: 'Üye kodu hatalı!', type: 'Error' };
    return status === 502
      ? { say: 'Sunucuya erişilemiyor!', type: 'Error' }
      : { say: 'Genel hata.', type: 'Default' };
  }
  switch (code) {
    case 401:
      if (msg === 'ALREADY_CONNECTED') return reloggingIn ? TAKEN_OVER : CONNECTED;
      return LOGIN_ANSWERS[msg] ?? { say: msg || UNREADABLE, type: 'Error' };
    case 400:
    case 501:
      if (msg === 'ALREADY_CONNECTED') return CONNECTED;
      if (HANDED.includes(method)) return { say: msg || UNREADABLE, type: 'Error', hand: true };
      if (msg === 'Transaction terminated due to slave server disconnection') return { effect: 'relogin' };
      return method === 'sis_listeekran_dizayni_getir' ? {} : { say: msg || UNREADABLE, type: 'Error' };
    case 419:
      return {
        say: `${translate._('Hata: Zaman aşımı hatası, tekrar giriş yapınız.')}${msg}`,
        type: 'Error',
      };
    case 500: {
      const reason = OVERFLOW.test(msg)
        ? translate._(
            'Tanımlamış olduğunuz boyuttan daha büyük veri girdiniz. Lütfen verilerinizi kontrol ediniz.',
          )
        : msg;
      return { say: `${translate._('Hata: Bilinmeyen hata!')}${reason}`, type: 'Error' };
    }
    default:
      return { hand: true };
  }
}

/** The log says why nothing came; the user's own sentence is the same for all causes. */
export async function noteFailure(server: string, error: unknown): Promise<void> {
  infoPanel.note(`${server}: ${typeof error === 'string' ? error : await causeOf(server, error)}`);
}

const postTo = (server: string, method: string, args: Args, ms: number) =>
  post(`${server}api/v3/${moduleOf(method)}/json`, toJson({ [method]: args }), ms, READS.test(method));

function readReply(text: string): WsReply | undefined {
  try {
    const reply = parseJson(text);
    return reply && typeof reply === 'object' ? (reply as WsReply) : undefined;
  } catch {
    return undefined;
  }
}

interface Sent {
  reply?: WsReply;
  handed: boolean;
  reasons?: string[];
  unsent?: true;
  /** The server knows the session no longer: nothing was carried out. */
  dropped?: true;
}
const NOTHING: Sent = { handed: false };
const UNSENT: Sent = { handed: false, unsent: true };

const NOT_RENEWED = 'Bağlantı yenilenemedi, lütfen tekrar deneyiniz.';

/**
 * What the bar last said of a call that failed. It is taken back when that call works. That nothing could be read for want
 * of a connection is taken back when any call works; a change that got no answer isn't made by reading the list again.
 */
let complaint = { method: '', msg: '' };
const ANY = '*';

async function send(method: string, args: Args, options: CallOptions, isAgain = false): Promise<Sent> {
  const { silent = false, ms = TIME_LIMIT, checkNetwork = true } = options;
  const complain = (text?: string, type?: AlertType) => {
    if (text) infoPanel.updatePanel(text, type);
    complaint = { method, msg: infoPanel.msg };
  };
  const complainOfNetwork = (text: string, type: AlertType) => {
    complain(text, type);
    if (method === 'login' || READS.test(method)) complaint.method = ANY;
  };
  const serial = data.loginSerial;
  if (checkNetwork) {
    if (silent ? connection.get().connectionLostFlag : !(await checkConnection())) {
      if (!silent) complainOfNetwork('Bağlantı yok!', 'Warning');
      return UNSENT;
    }
    if (!(await (silent ? isHasNetwork() : webservice.networkState()))) {
      if (!silent) complain();
      return UNSENT;
    }
    // While it waited, its user has logged out: it isn't sent for the next one.
    if (serial !== data.loginSerial) return UNSENT;
  }
  const { session_id, firma_kodu, donem_kodu } = data;
  const given: Args = { session_id, firma_kodu, donem_kodu, ...args };
  const server = serverUrl(data.datalogin.uye_kodu);
  const answer = await postTo(server, method, given, ms);
  // The call's user has logged out: only his logout still waits for an answer.
  if (serial !== data.loginSerial && method !== methods.logout) {
    const opened = method === 'login' && readReply(answer.text);
    // Nobody will use this session, and it would keep the user out next time.
    if (opened && isCode(opened, 200))
      void postTo(server, methods.logout, { session_id: String(opened.msg) }, ms);
    return NOTHING;
  }
  if (answer.error) {
    // A login is always waited for, also the one that renews a dropped session.
    if (method === 'login' || (!silent && !connection.get().autoLogin)) {
      complainOfNetwork('Sunucuya erişilemiyor!', 'Error');
      void noteFailure(server, answer.error);
    }
    return NOTHING;
  }
  const reply = readReply(answer.text);
  // A proxy's answer, or the page of a guest network.
  if (!reply) infoPanel.note(`${server}: ${answer.status}${/^\s*</.test(answer.text) ? ', HTML' : ''}`);
  const verdict = classify(reply, answer.status, method, method === 'login' && Boolean(relogin));
  // The user isn't told what comes of calls that the app makes by itself, but for the login.
  if (verdict.say && (!silent || verdict.effect || method === 'login')) complain(verdict.say, verdict.type);
  if (verdict.effect === 'takenOver') {
    sessionEvents.takenOver();
    return { reply, handed: false };
  }
  if (verdict.effect === 'relogin') {
    if (SESSION_CALLS.includes(method)) return { reply, handed: false, dropped: true };
    await webservice.autoLogin(String(given.session_id ?? ''), silent);
    if (!silent) await userAnswered();
    if (serial !== data.loginSerial) return NOTHING;
    const renewed = data.session_id !== given.session_id;
    // A dropped login has carried out nothing. Once: a server that drops every session must not keep us busy.
    if (renewed && !options.inSession && !isAgain) return send(method, args, options, true);
    return { reply, handed: false, dropped: true, reasons: [translate._(NOT_RENEWED)] };
  }
  if (reply && isCode(reply, 200) && !readAnswer(method, reply)) {
    complain(UNREADABLE, 'Error');
    return NOTHING;
  }
  // What the app asks by itself every few seconds leaves the user the time to read.
  if (isCode(reply, 200) && (complaint.method === method || (complaint.method === ANY && !silent))) {
    infoPanel.takeBack(complaint.msg);
    complaint = { method: '', msg: '' };
  }
  if (reply && verdict.hand && method === 'login') webservice.startPingLoop(PING_MS);
  return {
    reply,
    handed: Boolean(verdict.hand),
    reasons: verdict.say ? [translate._(verdict.say)] : undefined,
  };
}

/**
 * Steps that only core/session.ts can do, as they open screens: it puts them in here. `answered`: called about once a
 * minute, when the server has answered.
 */
export const sessionEvents = { takenOver: (): void => {}, answered: (): void => {} };

const NO_NETWORK = 'İnternet bağlantısı yok.';
/** As soon as there is a network again the bar no longer says that there is none. */
const NETWORK_MS = 2000;
let untilNetwork: ReturnType<typeof setInterval> | undefined;

let pingLoop: ReturnType<typeof setInterval> | undefined;
let relogin: Promise<void> | undefined;
/** Whoever holds the login is to be disconnected: the user wants it back, or it is a session of our own. */
let takesBack = false;
/** What the server wants to know before it lets this user in again. Asking it without that would lock the account. */
let wanted: 'code' | 'password' | undefined;

/** Those who wait for a new session; a notice covers the screen meanwhile when the user is among them. */
let waiting: { over: Promise<void>; end: () => void } | undefined;
/** The login itself has more time: when it answers late, it still counts. */
const RENEWAL_WAIT_MS = 30_000;

function renewalOver(silent: boolean): Promise<void> {
  if (!waiting) {
    let resolve = () => {};
    const over = new Promise<void>(done => {
      resolve = done;
    });
    const end = () => {
      clearTimeout(timer);
      waiting = undefined;
      connection.change({ autoLogin: false });
      resolve();
    };
    const timer = setTimeout(end, RENEWAL_WAIT_MS);
    waiting = { over, end };
  }
  // For what the app asks by itself nobody is kept from typing.
  if (!silent) connection.change({ autoLogin: true });
  return waiting.over;
}

let asked: Promise<void> | undefined;

/** If the last ping failed, but somebody is trying now, the next one needn't be waited for. */
export async function checkConnection(): Promise<boolean> {
  if (!connection.get().connectionLostFlag) return true;
  asked ??= webservice.pingWs().finally(() => {
    asked = undefined;
  });
  await asked;
  return !connection.get().connectionLostFlag;
}

/**
 * Until the user has told what the server wants to know, has taken his login back, or left the question. What he saved long
 * ago isn't sent unasked.
 */
async function userAnswered(): Promise<void> {
  const isAsked = ({ wanted, takenOver } = connection.get()) => Boolean(wanted || takenOver);
  if (!isAsked()) return;
  await isDoneWithin(
    connection.until(now => !isAsked(now)),
    TIME_LIMIT,
  );
  // A login that he takes back is only being renewed now.
  await waiting?.over;
}

export const webservice = {
  /** See `Call`. */
  async call<T = any>(method: string, args: Args = {}, options: CallOptions = {}): Promise<Outcome<T>> {
    const { reply, handed, reasons, unsent, dropped } = await send(method, args, options);
    if (!reply) return { state: 'unknown', ...(unsent && { unsent }) };
    if (isCode(reply, 200)) return { state: 'done', reply };
    const told = textsOf(reply.errors);
    const all = [told, reasons ?? [], textsOf(reply.msg), [translate._(UNREADABLE)]];
    const why = all.find(some => some.length)!;
    // What the reply's code says by itself has been reported on the way.
    if (handed && !reasons && !options.silent && !options.tells) infoPanel.updatePanel(why, 'Error');
    return { state: 'refused', reply, reasons: why, ...(dropped && { dropped }) };
  },

  async networkState(): Promise<boolean> {
    if (await isHasNetwork()) return true;
    infoPanel.updatePanel(NO_NETWORK, 'Warning');
    untilNetwork ??= setInterval(async () => {
      if (!(await isHasNetwork())) return;
      clearInterval(untilNetwork);
      untilNetwork = undefined;
      infoPanel.takeBack(NO_NETWORK);
    }, NETWORK_MS);
    return false;
  },

  startPingLoop(ms: number): void {
    clearInterval(pingLoop);
    pingLoop = setInterval(() => void webservice.pingWs(), ms);
  },

  stopPingLoop(): void {
    clearInterval(pingLoop);
    pingLoop = undefined;
    waiting?.end();
    wanted = undefined;
    takesBack = false;
    connection.change({ connectionLostFlag: false, wanted });
  },

  async pingWs(): Promise<void> {
    if (!data.session_id) return webservice.stopPingLoop();
    const session = data.session_id;
    const options = { silent: true, ms: PING_LIMIT, checkNetwork: false };
    const { reply, dropped } = await send('sis_ping', withoutCompany, options);
    // That the session is gone, or was renewed meanwhile, is an answer too.
    const answered = isCode(reply, 200) || dropped || session !== data.session_id;
    if (!data.session_id) return;
    webservice.toggleIcon(!answered);
    if (answered) sessionEvents.answered();
  },

  toggleIcon(lost: boolean): void {
    if (lost === connection.get().connectionLostFlag) return;
    if (lost) infoPanel.updatePanel('Bağlantı koptu', 'Warning');
    else infoPanel.updatePanel('Bağlantı yeniden sağlandı', 'Success');
    connection.change({ connectionLostFlag: lost });
    webservice.startPingLoop(lost ? PING_LOST_MS : PING_MS);
  },

  /**
   * Renews the session with the login's own credentials, once for all calls that met the dropped one: a
   * second login would find the first and take itself for somebody else. True when there is a new session.
   */
  async autoLogin(droppedSession = data.session_id, silent = false): Promise<boolean> {
    if (!data.session_id) return false;
    if (droppedSession === data.session_id) {
      if (wanted) {
        if (!silent) connection.change({ wanted });
        return false;
      }
      // Whose login it is now, the user is being asked.
      if (connection.get().takenOver) return false;
      relogin ??= renew().finally(() => {
        relogin = undefined;
        waiting?.end();
      });
      await renewalOver(silent);
    }
    return Boolean(data.session_id) && droppedSession !== data.session_id;
  },

  /** The user needn't wait any longer: what they were doing stays as it is. */
  stopWaiting: (): void => waiting?.end(),

  /** Renews the session with what the server wanted to know. */
  answerWanted(answer: { twoFactorCode: string } | { password: string }): Promise<boolean> {
    data.datalogin = { ...data.datalogin, ...answer };
    wanted = undefined;
    return webservice.autoLogin();
  },

  takeBack(): Promise<boolean> {
    takesBack = true;
    return webservice.autoLogin();
  },

  /** Proves to the server that this is its client. */
  async getFirmaDonem(serverId?: unknown): Promise<void> {
    if (!data.session_id) return;
    const options = { silent: true, ms: PROOF_LIMIT, checkNetwork: false };
    // A browser fetches it now: the login form does without.
    const proving = import('./proof').catch(() => undefined);
    const idOf = (asked: Outcome) => (asked.state === 'done' ? asked.reply.msg : undefined);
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
): Promise<Outcome> => {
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
export function beginSession({ msg }: WsReply): void {
  data.session_id = String(msg);
  void credentials.session.set(`${serverUrl(data.uye_kodu)} ${msg}`).catch(() => {});
}

async function renew(): Promise<void> {
  connection.change({ connectionLostFlag: false });
  const outcome = await sendLogin(takesBack, { silent: true });
  // A login without an answer may have opened a session all the same: the next one would find it.
  if (outcome.state === 'unknown') takesBack ||= !outcome.unsent;
  else if (outcome.state === 'done') {
    takesBack = false;
    beginSession(outcome.reply);
    data.sessionSerial++;
    await webservice.getFirmaDonem();
    // The next ping is a whole minute away again, and days can have passed.
    sessionEvents.answered();
  } else if (isCode(outcome.reply, 401) && outcome.reply.msg !== 'ALREADY_CONNECTED') {
    wanted = wantsCode(outcome.reply) ? 'code' : 'password';
    connection.change({ wanted });
  }
}

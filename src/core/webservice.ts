import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { isHasNetwork } from '@/platform/network';
import { appinfo } from './appinfo';
import { SisWebServiceBody, type WsRequestBody } from './bodies';
import { data } from './data';
import type { AlertType } from './enums';
import { infoPanel } from './info';
import { parseJson, toJson } from './json';
import type { Key } from './keys';
import { store } from './store';
import { connectionSlice } from './store/connection';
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
  | { state: 'refused'; reply: WsReply<T>; reasons: string[] }
  /** `unsent`: there was no connection, so nothing can have been stored. */
  | { state: 'unknown'; unsent?: true };

export interface CallOptions {
  /** A background call: its time-out or lost connection is nobody's news. */
  silent?: boolean;
  ms?: number;
  /** Off for the calls that find out whether the connection is back. */
  checkNetwork?: boolean;
  /** What meets a dropped session is sent again by the caller, so the user isn't asked to do it again. */
  repeats?: boolean;
}

const TIME_LIMIT = 90_000;
const PING_MS = 60_000;
const PING_LOST_MS = 20_000;
const PING_LIMIT = 18_000;

const connection = () => store.getState().connectionReducer;
const setConnection = (change: Partial<ReturnType<typeof connection>>) =>
  store.dispatch(connectionSlice.actions.setConnection(change));

export const isCode = (reply: WsReply | undefined, code: number): boolean => Number(reply?.code) === code;

/** All texts in a value: errors come as one text, as a list, or as lists within a list. */
export function textsOf(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : [];
  if (Array.isArray(value)) return value.flatMap(textsOf);
  return value && typeof value === 'object' ? Object.values(value).flatMap(textsOf) : [];
}

/**
 * The server's address. An IP address and a LAN number speak plain HTTP: those servers know nothing else. The code
 * only ever names a host: a "/" or "#" in it must not send the password elsewhere.
 */
export function serverUrl(uye_kodu: string): string {
  const code = uye_kodu.trim();
  const host = encodeURIComponent(code).replaceAll('%3A', ':');
  if (/\d{1,3}(\.\d{1,3}){3}/.test(code)) return `http://${host}/`;
  if (/^[+-]?\d/.test(code)) return `http://${appinfo.lanPrefix}${host}:4247/`;
  return `https://${host}.${appinfo.serviceDomain}/`;
}

interface Verdict {
  say?: string;
  type?: AlertType;
  /** The caller receives the reply although it is a failure. */
  hand?: boolean;
  effect?: 'relogin' | 'takenOver';
}

const OVERFLOW = /^DataError\("[\s\S]*numerik alan kapsamını taşımaktadır[\s\S]*duyarlı[\s\S]*ölçekli/;
const HANDED = ['tsifm_getir', 'scf_rafyeri_fisi_getir'];

const LOGIN_ANSWERS: Record<string, Verdict> = {
  NOUSER: { say: 'Geçersiz kullanıcı ismi ya da şifre!', type: 'Warning' },
  FAILED_TWOFACTORCODE: { say: 'Geçersiz kullanıcı ismi ya da şifre!', type: 'Warning', hand: true },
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
      return LOGIN_ANSWERS[msg] ?? { say: msg, type: 'Error' };
    case 400:
    case 501:
      if (msg === 'ALREADY_CONNECTED') return CONNECTED;
      if (HANDED.includes(method)) return { say: msg, type: 'Error', hand: true };
      if (msg === 'Transaction terminated due to slave server disconnection') return { effect: 'relogin' };
      return method === 'sis_listeekran_dizayni_getir' ? {} : { say: msg, type: 'Error' };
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

/** Any answer counts, whatever its status; a refused or cut connection ends the wait at once. */
async function post(
  url: string,
  body: WsRequestBody,
  ms: number,
): Promise<{ status: number; text: string } | undefined> {
  const cancel = new AbortController();
  const timer = setTimeout(() => cancel.abort(), ms);
  try {
    const response = await fetch(url, {
      method: 'POST',
      headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
      body: toJson(body),
      signal: cancel.signal,
    });
    return { status: response.status, text: await response.text() };
  } catch {
    return undefined;
  } finally {
    clearTimeout(timer);
  }
}

function readReply(text: string): WsReply | undefined {
  try {
    const reply = parseJson(text);
    return reply && typeof reply === 'object' ? (reply as WsReply) : undefined;
  } catch {
    return undefined;
  }
}

type Sent = { reply?: WsReply; handed: boolean; reasons?: string[]; unsent?: true };
const NOTHING: Sent = { handed: false };
const UNSENT: Sent = { handed: false, unsent: true };

const RENEWED = 'Bağlantı yenilendi, lütfen tekrar deneyiniz.';
const NOT_RENEWED = 'Bağlantı yenilenemedi, lütfen tekrar deneyiniz.';

async function send(body: WsRequestBody, module: string, options: CallOptions): Promise<Sent> {
  const { silent = false, ms = TIME_LIMIT, checkNetwork = true } = options;
  if (checkNetwork) {
    if (connection().connectionLostFlag) {
      infoPanel.updatePanel('Bağlantı yok!', 'Warning');
      return UNSENT;
    }
    if (!(await webservice.networkState())) return UNSENT;
  }
  const serial = data.loginSerial;
  const method = Object.keys(body)[0]!;
  const answer = await post(`${serverUrl(data.datalogin.uye_kodu)}api/v3/${module}/json`, body, ms);
  if (serial !== data.loginSerial) return NOTHING;
  if (!answer) {
    // A login is always waited for, also the one that renews a dropped session.
    if (method === 'login' || (!silent && !connection().autoLogin))
      infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
    return NOTHING;
  }
  const reply = readReply(answer.text);
  const verdict = classify(reply, answer.status, method, method === 'login' && connection().autoLogin);
  if (verdict.say) infoPanel.updatePanel(verdict.say, verdict.type);
  if (verdict.effect === 'takenOver') {
    setConnection({ autoLogin: false });
    sessionEvents.takenOver();
    return NOTHING;
  }
  if (verdict.effect === 'relogin') {
    const renewed = await webservice.autoLogin(String(body[method]?.session_id ?? ''));
    if (serial !== data.loginSerial) return NOTHING;
    const reason = renewed ? RENEWED : NOT_RENEWED;
    // What the user has just done was not carried out; why there is no new session has been said already.
    if (renewed && !silent && !options.repeats) infoPanel.updatePanel(reason, 'Warning');
    return { reply, handed: false, reasons: [translate._(reason)] };
  }
  if (reply && verdict.hand && method === 'login') webservice.startPingLoop(PING_MS);
  return {
    reply,
    handed: Boolean(verdict.hand),
    reasons: verdict.say ? [translate._(verdict.say)] : undefined,
  };
}

/** core/session.ts fills this in: the road of calls can't know the screens. */
export const sessionEvents = { takenOver: (): void => {} };

let pingLoop: ReturnType<typeof setInterval> | undefined;
let relogin: Promise<boolean> | undefined;
/** The user wants the login back from whoever has taken it over. */
let takesBack = false;

export const webservice = {
  /** The reply, for the caller to test and read, or nothing; what failed has then been said already. */
  async _getir<T = any>(
    body: WsRequestBody,
    module: string,
    silent = false,
    ms = TIME_LIMIT,
    checkNetwork = true,
  ): Promise<WsReply<T> | undefined> {
    const sent = await send(body, module, { silent, ms, checkNetwork });
    return sent.handed ? sent.reply : undefined;
  },

  async call<T = any>(body: WsRequestBody, module: string, options: CallOptions = {}): Promise<Outcome<T>> {
    const { reply, reasons, unsent } = await send(body, module, options);
    if (!reply) return { state: 'unknown', ...(unsent && { unsent }) };
    if (isCode(reply, 200)) return { state: 'done', reply };
    const told = textsOf(reply.errors);
    return { state: 'refused', reply, reasons: told.length ? told : (reasons ?? textsOf(reply.msg)) };
  },

  async networkState(): Promise<boolean> {
    if (await isHasNetwork()) return true;
    setConnection({ autoLogin: false });
    infoPanel.updatePanel('Network hatası: Internet bağlantısını kontrol ediniz!.', 'Warning');
    return false;
  },

  startPingLoop(ms: number): void {
    clearInterval(pingLoop);
    pingLoop = setInterval(() => void webservice.pingWs(), ms);
  },

  stopPingLoop(): void {
    clearInterval(pingLoop);
    pingLoop = undefined;
    setConnection({ connectionLostFlag: false, autoLogin: false, twoFactorCodeVisible: false });
  },

  async pingWs(): Promise<void> {
    if (!data.session_id) return webservice.stopPingLoop();
    const session = data.session_id;
    const reply = await webservice._getir(SisWebServiceBody.getPing(), 'sis', true, PING_LIMIT, false);
    // A session renewed meanwhile is an answer too.
    if (data.session_id) webservice.toggleIcon(!isCode(reply, 200) && session === data.session_id);
  },

  toggleIcon(lost: boolean): void {
    if (lost === connection().connectionLostFlag) return;
    if (lost) infoPanel.updatePanel('Bağlantı koptu', 'Warning');
    else {
      setConnection({ autoLogin: false, twoFactorCodeVisible: false });
      infoPanel.updatePanel('Bağlantı yeniden sağlandı', 'Success');
    }
    setConnection({ connectionLostFlag: lost });
    webservice.startPingLoop(lost ? PING_LOST_MS : PING_MS);
  },

  /**
   * Renews the session with the login's own credentials, once for all calls that met the dropped one: a
   * second login would find the first and take itself for somebody else.
   */
  autoLogin(droppedSession = data.session_id): Promise<boolean> {
    if (!data.session_id) return Promise.resolve(false);
    if (droppedSession !== data.session_id) return Promise.resolve(true);
    relogin ??= renew().finally(() => {
      relogin = undefined;
    });
    return relogin;
  },

  takeBack(): Promise<boolean> {
    takesBack = true;
    return webservice.autoLogin();
  },

  /** Proves to the server that this is its client. */
  async getFirmaDonem(serverId?: unknown, silent = true): Promise<void> {
    if (!data.session_id) return;
    const id =
      serverId ??
      (await webservice._getir(SisWebServiceBody.getSunucuId(), 'sis', silent, TIME_LIMIT, false))?.msg;
    if (id === undefined) return;
    await webservice._getir(
      SisWebServiceBody.getFirmaListele(clientProof(String(id))),
      'sis',
      silent,
      TIME_LIMIT,
      false,
    );
  },
};

export const clientProof = (serverId: string): string =>
  bytesToHex(sha256(utf8ToBytes(appinfo.proofPrefix + serverId + appinfo.proofSuffix)));

async function renew(): Promise<boolean> {
  setConnection({ autoLogin: true, connectionLostFlag: false });
  const reply = await webservice._getir(SisWebServiceBody.getLogin(takesBack), 'sis', true);
  if (isCode(reply, 200)) {
    takesBack = false;
    data.session_id = String(reply!.msg);
    data.sessionSerial++;
    await webservice.getFirmaDonem();
    setConnection({ autoLogin: false, twoFactorCodeVisible: false });
    void webservice.pingWs();
    return true;
  }
  const needsCode = ['TWOFACTORCODE_ERROR', 'FAILED_TWOFACTORCODE'].includes(String(reply?.msg));
  setConnection({ autoLogin: false, twoFactorCodeVisible: needsCode });
  return false;
}

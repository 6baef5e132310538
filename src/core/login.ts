import { Platform } from 'react-native';
import { isYes } from '@/core/flags';
import { credentials } from '@/platform/credentials';
import { requestPushToken } from '@/platform/push';
import { storage } from '@/platform/storage';
import { installUpdate } from '@/platform/updates';
import { appinfo } from './appinfo';
import { dailyRates, serverKind, userRecord } from './backgroundData';
import { chat } from './chat';
import { connection } from './connection';
import { type CompanyData, createCompanyData, type Depo, data, type PeriodRecord, type Sube } from './data';
import { type Day, today } from './days';
import { infoPanel } from './infoPanel';
import { deepCopy, parseStored, toJson } from './json';
import { keyText, type Row, sameKey } from './keys';
import { methods } from './methods';
import { hasAnyUnsavedChanges, navigation } from './navigation';
import { checkForNewDay } from './newDay';
import { Observable } from './observable';
import { type Dictionary, translate } from './translate';
import {
  applyLogin,
  type CallOutcome,
  collectTexts,
  failureReason,
  logFailure,
  loginEvents,
  mayBeCarriedOut,
  needsTwoFactorCode,
  resultOf,
  SHORT_TIMEOUT_MS,
  sendLogin,
  serverUrl,
  UNREADABLE_REPLY,
  type WsReply,
  webservice,
  withoutCompany,
} from './webservice';

/** A row of the list of companies: the user's branches, warehouses and defaults in it, and its periods. */
export interface CompanyRow {
  firmakodu: number;
  firmaadi: string;
  ontanimlifirmakodu?: number;
  donemler: PeriodRecord[];
  subeler?: { _key: Sube['_key']; subeadi: string; depolar: Depo[] }[];
  [field: string]: any;
}

export type LoginStep =
  /** The remembered company is open: on to the menu. */
  | 'menu'
  /** A company has to be chosen. */
  | 'company'
  | 'twoFactor'
  /** The server lets a user in once, and somebody is. */
  | 'connected'
  /** This build is older than the server accepts. */
  | 'outdated'
  | 'failed';

export interface LoginForm {
  uye_kodu: string;
  user_name: string;
  password: string;
  twoFactorCode?: string;
  remember: boolean;
  disconnect: boolean;
  /** For this once: ends the session that keeps the user out. */
  endOther?: boolean;
}

const LOGOUT_MS = 5000;

/** Counts the attempts to log in: an answer to an earlier attempt is ignored. */
let attempt = 0;
/** What the server said to an attempt that has opened a session and is still loading what belongs to it. */
let entering: WsReply | undefined;

/** The server that has answered the latest first contact. */
const reached = new Observable('');

/**
 * The first contact: whether the member code leads to a server, before any password is sent there. Made while the form is
 * still being filled, so nobody hears that it failed. However late, an answer counts.
 */
export async function contactServer(uye_kodu: string): Promise<unknown> {
  const server = serverUrl(uye_kodu);
  if (server === reached.get()) return undefined;
  try {
    await fetch(server, { method: 'GET' });
    reached.set(server);
  } catch (error) {
    return error;
  }
}

async function serverAnswers(uye_kodu: string): Promise<boolean> {
  const server = serverUrl(uye_kodu);
  // The contact that the form has made may still bring its answer, or hang.
  const error = await Promise.race([reached.until(now => now === server), contactServer(uye_kodu)]);
  if (error) void logFailure(server, error);
  return !error;
}

/** Logins and logouts without an answer yet: through them the server can take the user for somebody else. */
const underWay = new Set<Promise<unknown>>();
function track<T>(call: Promise<T>): Promise<T> {
  underWay.add(call);
  const end = () => underWay.delete(call);
  call.then(end, end);
  return call;
}

/** Until the sessions that nobody will use are closed, but no longer than a logout may take. */
async function othersClosed(): Promise<void> {
  const until = Date.now() + LOGOUT_MS;
  while (underWay.size && Date.now() < until) await new Promise(resolve => setTimeout(resolve, 100));
}

/** Closes the session that this app still had when it was killed. One that a colleague has under the same name stays. */
async function closeKilled(): Promise<void> {
  const kept = await credentials.lastLogin.get().catch(() => null);
  const [server, id] = kept?.split(' ') ?? [];
  if (id && server === serverUrl(data.uye_kodu)) endSession(id);
}

/** A session of this app that nobody uses is no reason to keep the user out: one given up may be opened only now. */
async function openDoor(endOther: boolean, mine: number): Promise<CallOutcome> {
  await left;
  const outcome = await track(sendLogin(endOther));
  const isConnected = outcome.state === 'refused' && outcome.reply.msg === 'ALREADY_CONNECTED';
  if (!isConnected || mine !== attempt) return outcome;
  await closeKilled();
  if (!underWay.size) return outcome;
  await othersClosed();
  return mine === attempt ? track(sendLogin(endOther)) : outcome;
}

/**
 * Called again while it still waits, it goes on with the session that is already open.
 * @param onAnswer hears of each answer on the way: the server is there, though more has to come
 */
export async function login(form: LoginForm, onAnswer: () => void = () => {}): Promise<LoginStep> {
  const mine = ++attempt;
  /** Asked after each answer. */
  const isGivenUp = () => {
    if (mine === attempt) onAnswer();
    return mine !== attempt;
  };
  const refusal = entering ? undefined : await connect(form, mine, isGivenUp);
  if (refusal) return refusal;

  onAnswer();
  const step = await readable(() => enter(form, entering!, isGivenUp), 'failed');
  if (mine !== attempt) return 'failed';
  if (step === 'failed') cancelLogin();
  entering = undefined;
  return step;
}

/** Opens a session, or tells why the login leads no further. */
async function connect(
  form: LoginForm,
  mine: number,
  isGivenUp: () => boolean,
): Promise<LoginStep | undefined> {
  if (!(await webservice.networkState())) return 'failed';
  const answers = await serverAnswers(form.uye_kodu);
  if (isGivenUp()) return 'failed';
  if (!answers) {
    infoPanel.updatePanel('Yanlış Sunucu Adı veya Zaman Aşımı', 'Error');
    return 'failed';
  }

  const { uye_kodu, user_name, password, twoFactorCode } = form;
  data.datalogin = {
    uye_kodu,
    user_name,
    password,
    twoFactorCode: twoFactorCode || data.datalogin.twoFactorCode,
  };
  data.disconnect_same_user = form.disconnect;
  const outcome = await openDoor(form.disconnect || Boolean(form.endOther), mine);
  const refusal = refusalOf(outcome, mine);
  if (refusal) return refusal;
  entering = (outcome as { reply: WsReply }).reply;
  applyLogin(entering);
  return undefined;
}

/** An answer of the wrong kind ends the step: the user hears of it and can try again. */
async function readable<T>(step: () => Promise<T>, otherwise: T): Promise<T> {
  try {
    return await step();
  } catch {
    infoPanel.updatePanel(UNREADABLE_REPLY, 'Error');
    return otherwise;
  }
}

/** Why a login leads no further. A session that nobody will use is closed: it would keep the user out next time. */
function refusalOf(outcome: CallOutcome, mine: number): LoginStep | undefined {
  if (outcome.state === 'unknown') return 'failed';
  const { reply } = outcome;
  if (outcome.state === 'refused') {
    if (mine !== attempt) return 'failed';
    if (needsTwoFactorCode(reply)) return 'twoFactor';
    return reply.msg === 'ALREADY_CONNECTED' ? 'connected' : 'failed';
  }
  if (mine === attempt && buildIsAccepted(reply)) return undefined;
  endSession(String(reply.msg));
  return mine === attempt ? 'outdated' : 'failed';
}

/** Everything between the open session and the first screen that uses it. */
async function enter(form: LoginForm, reply: WsReply, isGivenUp: () => boolean): Promise<LoginStep> {
  void serverKind.ensureLoaded();
  void checkForNewDay(true);
  await rememberLogin(form).catch(() => {});
  const remembered = await rememberedChoice();
  await Promise.all([updateApp(reply), webservice.getFirmaDonem()]);
  if (isGivenUp()) return 'failed';
  let step: LoginStep = 'company';
  if (remembered) {
    // Asked for with the list, and used only if that still has the company.
    const asked = askFor(remembered.firmakodu, true);
    const language = loadLanguage();
    const rows = await fetchCompanies();
    if (isGivenUp()) return 'failed';
    const company = rows?.find(row => row.firmakodu === remembered.firmakodu);
    const period = company?.donemler.find(p => sameKey(p._key, remembered.periodKey));
    if (company && period) {
      if ((await openCompany(company, period, rows!, isGivenUp, remembered.chosenOn, asked)) === undefined) {
        await language;
        step = 'menu';
      }
      if (isGivenUp()) return 'failed';
    }
    // Forgotten only when it is known to be gone: whoever meets another company in its place works in the wrong one.
    else if (rows) await storage.set('kullaniciKodu', '').catch(() => {});
  }
  greet(reply);
  void registerForPush();
  return step;
}

/** Gives up a login that is under way, with the session that it may have opened. */
export function cancelLogin(): void {
  attempt++;
  if (!entering) return;
  entering = undefined;
  endSession(data.session_id);
  webservice.stopPingLoop();
  data.setLogoutDefaultObject();
}

const sendLogout = (session_id: string) =>
  webservice.call(
    methods.logout,
    { ...withoutCompany, session_id },
    { silent: true, ms: LOGOUT_MS, checkNetwork: false },
  );

/** The latest logout: until it has arrived, the server takes the user for somebody else. */
let left: Promise<unknown> = Promise.resolve();
/** Where the server can't be reached, it hears of it later. */
function endSession(id: string): void {
  const server = serverUrl(data.uye_kodu);
  const ending = track(sendLogout(id));
  left = ending;
  void ending.then(async ({ state }) => {
    if (state !== 'unknown') return;
    await new Promise(resolve => setTimeout(resolve, LOGOUT_MS));
    if (server === serverUrl(data.uye_kodu)) endSession(id);
  });
}

/** Trying the product out: a fixed account, nothing of it is remembered. */
export async function loginDemo(endOther = false): Promise<LoginStep> {
  const mine = ++attempt;
  data.datalogin = { ...appinfo.demo, twoFactorCode: undefined };
  const outcome = await openDoor(endOther, mine);
  const refusal = refusalOf(outcome, mine);
  if (refusal) return refusal;
  const { reply } = outcome as { reply: WsReply };
  applyLogin(reply);
  infoPanel.removeLogs();
  infoPanel.updatePanel('Demo sisteme giriş yapıldı.', 'Success');
  await updateApp(reply);
  return 'company';
}

function buildIsAccepted(reply: WsReply): boolean {
  const lowest = Number(reply.mobile_version_keys?.versionCode);
  return !(lowest && appinfo.BUILD < lowest);
}

const updateApp = (reply: WsReply): Promise<void> =>
  installUpdate(
    reply.mobile_version_keys?.[Platform.OS],
    () => infoPanel.updatePanel('Uygulama güncelleniyor lütfen bekleyiniz !', 'Info'),
    // A session left open would keep the user out of the new version.
    () => sendLogout(data.session_id),
  );

function greet(reply: WsReply): void {
  infoPanel.removeLogs();
  const warnings = collectTexts(reply.warnings);
  if (warnings.length) infoPanel.updatePanel(warnings.join(','), 'Warning');
  else infoPanel.updatePanel(`${data.user_name} ${translate._('kullanıcısı sisteme bağlandı.')}`, 'Success');
}

async function registerForPush(): Promise<void> {
  try {
    const token = await requestPushToken();
    if (token) await webservice.call(methods.token, { token }, { silent: true });
  } catch {
    // Without a token messages wait until the app asks for them.
  }
}

// What the login form offers again

export async function rememberedLogin(): Promise<LoginForm & { lang: string }> {
  const [password = '', uye_kodu, user_name, lang, remember, disconnect] = await Promise.all([
    credentials.getPassword(),
    ...['uyekodu', 'user_name', 'lang', 'remember', 'disconnect'].map(storage.get),
  ]);
  return {
    uye_kodu: uye_kodu ?? '',
    user_name: user_name ?? '',
    password,
    lang: lang || 'tr',
    remember: remember === 'true',
    disconnect: disconnect === 'true',
  };
}

async function rememberLogin(form: LoginForm): Promise<void> {
  await storage.set('uyekodu', form.uye_kodu);
  if (!form.remember) return forgetLogin();
  await storage.set('user_name', form.user_name);
  await storage.set('remember', 'true');
  await storage.set('disconnect', String(form.disconnect));
  await credentials.savePassword(form.password);
}

/** The member code stays: it names the server, not the person. */
export async function forgetLogin(): Promise<void> {
  await Promise.all([
    ...['user_name', 'remember', 'disconnect'].map(storage.remove),
    credentials.deletePassword(),
  ]);
}

const CHOICE = [
  'firmaadi',
  'firmalist',
  'donemadi',
  'donemlist',
  'rememberFirmaDonemCheck',
  'dataUserName',
  'kullaniciKodu',
  'donemsecimi',
];

export const formatPeriod = (p: PeriodRecord): string =>
  `[${p.donemkodu}] ${p.baslangictarihi}/${p.bitistarihi}${isYes(p.ontanimli) ? ' *' : ''}`;

/** A company and a period, and the day on which the user has chosen them. */
export interface RememberedChoice {
  firmakodu: unknown;
  periodKey: unknown;
  chosenOn: Day;
}

export async function rememberChoice(
  company: { firmakodu: unknown; firmaadi: string },
  period: PeriodRecord,
): Promise<void> {
  const values = [
    company.firmaadi,
    toJson({ firmakodu: company.firmakodu, firmaadi: company.firmaadi }),
    formatPeriod(period),
    toJson(period),
    'true',
    data.user_name,
    data.uye_kodu,
    data.periodChosen,
  ];
  await Promise.all(CHOICE.map((key, i) => storage.set(key, String(values[i]))));
}

export async function forgetChoice(): Promise<void> {
  await Promise.all(CHOICE.map(key => storage.set(key, '')));
}

/** The company and period kept on this device, if this same user on this same server asked for it. */
export async function rememberedChoice(): Promise<RememberedChoice | undefined> {
  const [, company, , period, check, user, member, on] = await Promise.all(CHOICE.map(storage.get));
  if (!check || user !== data.user_name || member !== data.uye_kodu) return undefined;
  const firmakodu = parseStored<CompanyRow>(company)?.firmakodu;
  const periodKey = parseStored<PeriodRecord>(period)?._key;
  return firmakodu === undefined || periodKey === undefined
    ? undefined
    : { firmakodu, periodKey, chosenOn: on ?? '' };
}

// Company and period

/**
 * The user's companies, undefined when they couldn't be read; the reply also names the server, to which the client
 * proves itself.
 */
export async function fetchCompanies(silent = false): Promise<CompanyRow[] | undefined> {
  const options = { ms: SHORT_TIMEOUT_MS, silent };
  const outcome = await webservice.call<CompanyRow[]>(methods.firmaDonem, withoutCompany, options);
  const rows = resultOf(outcome);
  if (outcome.state !== 'done' || !Array.isArray(rows)) return undefined;
  void webservice.getFirmaDonem(outcome.reply.msg);
  return rows
    .filter(Boolean)
    .map(row => ({ ...row, donemler: (row.donemler ?? []).filter(Boolean).map(withDays) }));
}

/** Its first and its last day, without a time that may stand behind them. */
const withDays = (period: PeriodRecord): PeriodRecord => ({
  ...period,
  baslangictarihi: String(period.baslangictarihi ?? '').slice(0, 10),
  bitistarihi: String(period.bitistarihi ?? '').slice(0, 10),
});

/** The rights on a warehouse, and which lists of branches and warehouses follow from each. */
const RIGHTS = [
  ['hareket_gorebilme', 'subeListHareket', 'depoListHareket'],
  ['islem_yapabilme', 'subeListIslem', 'depoListIslem'],
  ['miktar_gorebilme', 'subeListMiktar', 'depoListMiktar'],
] as const;

/** A right can come as a flag letter. */
const held = (value: unknown): boolean => isYes(value, Boolean(value));

const branchFilter = (subeler: Sube[]): CompanyData['yetkiliSubelerJson'] => ({
  field: '_key_sis_sube',
  operator: 'IN',
  value: subeler.map(sube => keyText(sube._key)).join(','),
});

function branchesOf(
  company: CompanyRow,
): Pick<
  CompanyData,
  'subeler' | 'depolar' | 'yetkiliSubelerJson' | 'yetkiliSubelerHareketJson' | (typeof RIGHTS)[number][1 | 2]
> {
  const subeler = (company.subeler ?? []).flatMap((sube, i): Sube[] =>
    sube
      ? [
          {
            _key: sube._key,
            subeadi: sube.subeadi,
            depolar: (sube.depolar ?? []).filter(Boolean),
            aktifpasif: company.aktifpasifsubeler?.[i],
          },
        ]
      : [],
  );
  const withBranch = (sube: Sube) => sube.depolar.map(depo => ({ ...depo, subeadi: sube.subeadi }));
  const lists = RIGHTS.map(([right, subeList, depoList]) => {
    const allowed = subeler
      .map(sube => ({ ...sube, depolar: withBranch(sube).filter(depo => held(depo[right])) }))
      .filter(sube => sube.depolar.length);
    return { [subeList]: deepCopy(allowed), [depoList]: allowed.flatMap(sube => sube.depolar) };
  });
  const byRight = Object.assign({}, ...lists) as Pick<CompanyData, (typeof RIGHTS)[number][1 | 2]>;
  return {
    subeler,
    depolar: subeler.flatMap(withBranch),
    yetkiliSubelerJson: branchFilter(subeler),
    yetkiliSubelerHareketJson: branchFilter(byRight.subeListHareket),
    ...byRight,
  };
}

/** Each row [code, key, kind, description]. */
function authorityCodes(rows: unknown): CompanyData['ontanimliyetkikodlari'] {
  const codes: CompanyData['ontanimliyetkikodlari'] = { sif: [], malzeme: [] };
  for (const [kodu, key, kind, aciklama] of Array.isArray(rows) ? rows.filter(Boolean) : []) {
    codes[String(kind)] ??= [];
    codes[String(kind)]!.push({ key, kodu, aciklama });
  }
  return codes;
}

/** What a company's session needs from the server: its parameters, the user's rights and menu. */
const askFor = (firma_kodu: unknown, silent = false) => {
  const ask = (method: string) =>
    webservice.call(method, { ...withoutCompany, firma_kodu }, { ms: SHORT_TIMEOUT_MS, silent });
  return Promise.all([
    ask('sis_parametreler_getir'),
    ask('sis_firma_yetki_listesi_getir'),
    ask('sis_mobile_menu_getir'),
  ]);
};

/**
 * Opens a company and period. Everything is loaded first and written in one step, so that no screen ever runs on
 * one company's code with another one's rights. Otherwise the session stays as it was, and this says why.
 */
export const openCompany = (
  company: CompanyRow,
  period: PeriodRecord,
  rows: CompanyRow[],
  isGivenUp: () => boolean,
  chosen = today(),
  asked = askFor(company.firmakodu),
): Promise<string | undefined> =>
  readable(() => setUp(company, period, rows, isGivenUp, chosen, asked), UNREADABLE_REPLY);

async function setUp(
  company: CompanyRow,
  period: PeriodRecord,
  rows: CompanyRow[],
  isGivenUp: () => boolean,
  periodChosen: Day,
  asked: ReturnType<typeof askFor>,
): Promise<string | undefined> {
  const serial = data.loginNumber;
  const [parameters, rights, menu] = await asked;
  if (serial !== data.loginNumber || isGivenUp()) return 'Vazgeçildi.';
  if (parameters.state !== 'done') return failureReason(parameters);
  if (rights.state !== 'done') return failureReason(rights);

  const next: CompanyData = createCompanyData();
  for (const name of Object.keys(next) as (keyof CompanyData)[])
    if (company[name] !== undefined && company[name] !== null)
      (next as Record<string, unknown>)[name] = company[name];
  Object.assign(data, next, branchesOf(company), {
    firmsInfo: company,
    firma_kodu: company.firmakodu,
    firma_adi: company.firmaadi,
    donem_kodu: period.donemkodu,
    donem_adi: formatPeriod(period),
    donem_baslangic_tarihi: period.baslangictarihi,
    donem_bitis_tarihi: period.bitistarihi,
    periodChosen,
    donemler: company.donemler,
    donemlerAllData: rows,
    anadovizkey: keyText(company.anadovizkey),
    raporlamadovizkey: keyText(company._key_sis_doviz_raporlama),
    ontanimli_sube_key: company.ontanimli__key_sis_sube ?? 0,
    ontanimliyetkikodlari: authorityCodes(company.ontanimliyetkikodlari),
    parameters: Object.fromEntries(
      (parameters.reply.result ?? []).filter(Boolean).map((row: Row) => [row.kodu, row.degeri]),
    ),
    menu: resultOf(menu),
    firmaYetkiListesi: Object.fromEntries((rights.reply.result ?? []).map((key: string) => [key, true])),
    loginInfo: true,
  });
  void dailyRates.ensureLoaded();
  void userRecord.ensureLoaded();
  return undefined;
}

// Language pack

const PART = 20_000;

/**
 * Loads the dictionary of the session's language; the device keeps the last one and sends only its size. Only who has
 * none waits for it.
 */
export async function loadLanguage(): Promise<void> {
  const [length, lang, ...texts] = await Promise.all(
    ['@erp:DictionaryLength', '@erp:DictionaryLang', '@erp:Dictionary1', '@erp:Dictionary2'].map(storage.get),
  );
  const halves = texts.map(text => parseStored<Dictionary>(text));
  const kept = lang === data.lang && halves.every(Boolean);
  // Messages are codes without it: until the server answers, and when it doesn't, the last one speaks.
  if (kept) translate.setLangDictionary(Object.assign({}, ...halves));
  const newer = readLanguage(kept ? Number(length) || 0 : 0);
  if (!kept) await newer;
}

async function readLanguage(adet: number): Promise<void> {
  const outcome = await webservice.call<Dictionary | ''>(
    methods.ceviri,
    { adet },
    { silent: true, ms: SHORT_TIMEOUT_MS },
  );
  if (outcome.state !== 'done') return;
  const { result, msg } = outcome.reply;
  if (result && typeof result === 'object') {
    translate.setLangDictionary(result);
    await keepDictionary(result).catch(() => storage.set('@erp:DictionaryLength', '0').catch(() => {}));
  }
  if (msg) {
    data.lang = 'tr';
    await Promise.all([storage.set('@erp:DictionaryLength', '0'), storage.set('lang', 'tr')]).catch(() => {});
    infoPanel.updatePanel(msg, 'Warning');
  }
}

async function keepDictionary(dictionary: Dictionary): Promise<void> {
  const entries = Object.entries(dictionary);
  await storage.set('@erp:Dictionary1', toJson(Object.fromEntries(entries.slice(0, PART))));
  await storage.set('@erp:Dictionary2', toJson(Object.fromEntries(entries.slice(PART))));
  await storage.set('@erp:DictionaryLang', data.lang);
  await storage.set('@erp:DictionaryLength', String(entries.length));
}

// Who am I, password, leaving

/** A remembered password is replaced by the one now in use. */
export async function rememberPassword(): Promise<void> {
  if (await credentials.getPassword())
    await credentials.savePassword(data.datalogin.password).catch(() => {});
}

/**
 * Whether this is the user's password now; undefined when nobody knows. Asked once of each and never again: an account
 * gets locked after a few wrong ones.
 */
async function isPassword(password: string): Promise<boolean | undefined> {
  const outcome = await sendLogin(false, { ms: SHORT_TIMEOUT_MS }, { ...data.datalogin, password });
  if (outcome.state === 'unknown') return undefined;
  if (outcome.state === 'done') endSession(String(outcome.reply.msg));
  return (
    outcome.state === 'done' || outcome.reply.msg === 'ALREADY_CONNECTED' || needsTwoFactorCode(outcome.reply)
  );
}

/** The next dropped session is renewed with the new password, so it replaces the old one everywhere. */
export async function changePassword(of: {
  parolaeski: string;
  parola: string;
  parolatekrar: string;
}): Promise<boolean> {
  // As the login will send it.
  const parola = of.parola.trim();
  const parolaeski = of.parolaeski.trim();
  const all = { parolaeski, parola, parolatekrar: of.parolatekrar.trim() };
  const outcome = await webservice.call(methods.parolaDegistir, all, { ms: SHORT_TIMEOUT_MS });
  // A browser may have sent it twice: the second time the old password is wrong because the first has changed it.
  const isRefusedTwin = async () =>
    outcome.state === 'refused' &&
    !outcome.isLoginLost &&
    parolaeski === data.datalogin.password.trim() &&
    (await isPassword(parolaeski)) === false;
  if (mayBeCarriedOut(outcome) || (await isRefusedTwin())) {
    const changed = await isPassword(parola);
    if (changed === undefined)
      infoPanel.updatePanel(
        'Şifreniz değişmiş olabilir. Sonraki girişte önce yeni şifreyi deneyin.',
        'Warning',
      );
    if (changed === false) infoPanel.updatePanel('Şifreniz değişmedi, lütfen tekrar deneyiniz.', 'Error');
    if (!changed) return false;
  } else if (outcome.state !== 'done') return false;
  data.datalogin = { ...data.datalogin, password: parola };
  await rememberPassword();
  infoPanel.updatePanel(`[${data.user_name}] ${translate._('sis00264')}`, 'Success');
  return true;
}

/** Leaves the session: nothing of this user stays for the next one. */
function leave(isGivenUp = false): void {
  data.userGaveUpChanges = isGivenUp;
  credentials.lastLogin.hideFromTab();
  webservice.stopPingLoop();
  data.setLogoutDefaultObject();
  translate.setLangDictionary({});
  chat.clear();
  navigation.setRoot('Sis2102');
}

/**
 * The login form is there at once; who restarts the app waits until the server knows. One that `goesOn` afterwards finds
 * again what was typed.
 */
export async function logout(goesOn = false): Promise<void> {
  endSession(data.session_id);
  infoPanel.removeLogs();
  infoPanel.updatePanel(`${data.user_name} ${translate._('kullanıcısı sistemden çıkış yaptı.')}`, 'Warning');
  leave(!goesOn);
  await left;
}

/** Somebody else works under this name now. */
export function leaveLogin(): void {
  // The bar still says what happened; the messages before it are the user's own.
  infoPanel.removeLogs();
  leave();
}

/** What was typed and not saved isn't thrown away unasked: the user may take the login back. */
loginEvents.onTakenOver = () => {
  if (!hasAnyUnsavedChanges()) return leaveLogin();
  webservice.stopPingLoop();
  connection.change({ isTakenOver: true });
};

loginEvents.onServerAnswered = () => void checkForNewDay();

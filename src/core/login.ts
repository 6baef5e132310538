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
import {
  type CompanyData,
  createCompanyData,
  data,
  type PeriodRecord,
  type UserBranch,
  type UserWarehouse,
} from './data';
import { type Day, today } from './days';
import { infoPanel } from './infoPanel';
import { deepCopy, parseStored, toJson } from './json';
import { keyText, type Row, sameKey } from './keys';
import { methods } from './methods';
import { hasAnyUnsavedChanges, navigation, reloadableScreens, type StoredScreen } from './navigation';
import { checkForNewDay } from './newDay';
import { Observable } from './observable';
import { waitForAllScreens } from './screenRegistry';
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

/**
 * A company that the user may open, with his branches, warehouses and defaults in it, and its fiscal periods. Devices
 * store it, so its fields keep their names.
 */
export interface CompanyRow {
  firmakodu: number;
  firmaadi: string;
  ontanimlifirmakodu?: number;
  donemler: PeriodRecord[];
  subeler?: { _key: UserBranch['_key']; subeadi: string; depolar: UserWarehouse[] }[];
  [field: string]: any;
}

/** Where the login form continues after an attempt to log in. */
export type LoginStep =
  /** The company stored on the device is open: show the main menu. */
  | 'menu'
  /** The user has to choose a company. */
  | 'company'
  | 'twoFactor'
  /** The user is logged in elsewhere, and the server allows that only once. */
  | 'connected'
  /** The server needs a newer version of the app. */
  | 'outdated'
  | 'failed';

export interface LoginForm {
  uye_kodu: string;
  user_name: string;
  password: string;
  twoFactorCode?: string;
  remember: boolean;
  /** End another login under this name, each time. */
  disconnect: boolean;
  /** End another login under this name, only this time. */
  endsOtherLogin?: boolean;
}

const LOGOUT_MS = 5000;

/** Counts the attempts to log in. Answers to earlier ones are ignored. */
let latestAttempt = 0;
/** The server's reply to a login that is open, but whose data is still being loaded. */
let openedLogin: WsReply | undefined;

/** Address of the server that was reached last. */
const reachedServer = new Observable('');

/**
 * Contacts the server of a member code before a password is sent there. Returns undefined if anything answers, else the
 * error. Shows nothing. Doesn't ask again if this server was the last one reached.
 */
export async function contactServer(uye_kodu: string): Promise<unknown> {
  const server = serverUrl(uye_kodu);
  if (server === reachedServer.get()) return undefined;
  try {
    await fetch(server, { method: 'GET' });
    reachedServer.set(server);
  } catch (error) {
    return error;
  }
}

/**
 * Returns whether the server of a member code can be reached. If not, adds the cause to the log; the caller tells the
 * user.
 */
async function canReachServer(uye_kodu: string): Promise<boolean> {
  const server = serverUrl(uye_kodu);
  // A contact made earlier by the form may still be answered.
  const error = await Promise.race([reachedServer.until(now => now === server), contactServer(uye_kodu)]);
  if (error) void logFailure(server, error);
  return !error;
}

/** Logins and logouts under way. Until they end, the server can take the user for somebody else. */
const unansweredCalls = new Set<Promise<unknown>>();
/** Adds a login or logout to `unansweredCalls` until it has ended, and returns the same promise. */
function trackUntilAnswered<T>(call: Promise<T>): Promise<T> {
  unansweredCalls.add(call);
  const end = () => unansweredCalls.delete(call);
  call.then(end, end);
  return call;
}

/** Waits until all logins and logouts under way have ended, 5 seconds at most. */
async function waitForUnansweredCalls(): Promise<void> {
  const until = Date.now() + LOGOUT_MS;
  while (unansweredCalls.size && Date.now() < until) await new Promise(resolve => setTimeout(resolve, 100));
}

/**
 * Ends the login that this app still had when it was killed, without waiting. Does nothing if there is none, or if it
 * was on another server. A colleague's login under the same name stays.
 */
async function logoutKilledApp(): Promise<void> {
  const lastLogin = await credentials.lastLogin.get().catch(() => null);
  const [server, id] = lastLogin?.split(' ') ?? [];
  if (id && server === serverUrl(data.uye_kodu)) logoutInBackground(id);
}

/**
 * Waits for the last logout, sends a login and returns the outcome. If the server says that the user is connected
 * already, ends old logins of this app and tries once more. `endsOtherLogin` ends any other login of his.
 */
async function sendLoginAndRetry(endsOtherLogin: boolean, attempt: number): Promise<CallOutcome> {
  await latestLogout;
  const outcome = await trackUntilAnswered(sendLogin(endsOtherLogin));
  const isConnected = outcome.state === 'refused' && outcome.reply.msg === 'ALREADY_CONNECTED';
  if (!isConnected || attempt !== latestAttempt) return outcome;
  await logoutKilledApp();
  if (!unansweredCalls.size) return outcome;
  await waitForUnansweredCalls();
  return attempt === latestAttempt ? trackUntilAnswered(sendLogin(endsOtherLogin)) : outcome;
}

/**
 * Logs in, loads the user's data and opens the remembered company. Returns what the caller shows next: "menu",
 * "company" to choose one, "twoFactor" to ask for a code, "connected" to ask whether to end another login under this
 * name, "outdated" if the app is too old; "failed" after telling him why, or if he has given up. Called again while
 * data is being loaded, continues with the same login.
 */
export async function login(form: LoginForm, onAnswer: () => void = () => {}): Promise<LoginStep> {
  const attempt = ++latestAttempt;
  /** Asked after each answer. */
  const isGivenUp = () => {
    if (attempt === latestAttempt) onAnswer();
    return attempt !== latestAttempt;
  };
  const refusal = openedLogin ? undefined : await startLogin(form, attempt, isGivenUp);
  if (refusal) return refusal;

  onAnswer();
  const step = await runOrShowUnreadable(
    () => openRememberedCompany(form, openedLogin!, isGivenUp),
    'failed',
  );
  if (attempt !== latestAttempt) return 'failed';
  if (step === 'failed') cancelLogin();
  openedLogin = undefined;
  return step;
}

/**
 * Sends the login and uses it. Returns undefined if that succeeded, else where the login form continues, such as
 * "twoFactor" to ask for a code. The user has then been told why, except that he needs a newer app ("outdated").
 */
async function startLogin(
  form: LoginForm,
  attempt: number,
  isGivenUp: () => boolean,
): Promise<LoginStep | undefined> {
  if (!(await webservice.networkState())) return 'failed';
  const isReachable = await canReachServer(form.uye_kodu);
  if (isGivenUp()) return 'failed';
  if (!isReachable) {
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
  const outcome = await sendLoginAndRetry(form.disconnect || Boolean(form.endsOtherLogin), attempt);
  const refusal = stepAfterRefusal(outcome, attempt);
  if (refusal) return refusal;
  openedLogin = (outcome as { reply: WsReply }).reply;
  applyLogin(openedLogin);
  return undefined;
}

/**
 * Runs a step and returns its result. If it throws, shows that the server's reply couldn't be understood and returns
 * `fallback`.
 */
async function runOrShowUnreadable<T>(step: () => Promise<T>, fallback: T): Promise<T> {
  try {
    return await step();
  } catch {
    infoPanel.updatePanel(UNREADABLE_REPLY, 'Error');
    return fallback;
  }
}

/**
 * Returns undefined if a login has succeeded and can be used. Else "twoFactor" if a code is missing, "connected" if
 * there is another login under this name, "outdated" if the app is too old, or "failed". Ends a login on the server
 * that was given up or needs a newer app. Shows nothing.
 */
function stepAfterRefusal(outcome: CallOutcome, attempt: number): LoginStep | undefined {
  if (outcome.state === 'unknown') return 'failed';
  const { reply } = outcome;
  if (outcome.state === 'refused') {
    if (attempt !== latestAttempt) return 'failed';
    if (needsTwoFactorCode(reply)) return 'twoFactor';
    return reply.msg === 'ALREADY_CONNECTED' ? 'connected' : 'failed';
  }
  if (attempt === latestAttempt && isBuildAccepted(reply)) return undefined;
  logoutInBackground(String(reply.msg));
  return attempt === latestAttempt ? 'outdated' : 'failed';
}

/** Says why the user has to choose a company again. */
const COMPANY_UNREAD = 'Son seçtiğiniz firmanın bilgileri okunamadı. Lütfen tekrar bağlanın.';

/**
 * Stores what the login form shows next time, updates the app and opens the company stored on the device. Returns
 * "menu" if that succeeded, "company" if the user has to choose one. He is told if that is because the stored one
 * couldn't be read. "failed" if he has given up.
 */
async function openRememberedCompany(
  form: LoginForm,
  reply: WsReply,
  isGivenUp: () => boolean,
): Promise<LoginStep> {
  void serverKind.ensureLoaded();
  void checkForNewDay({ always: true });
  await rememberLogin(form).catch(() => {});
  const remembered = await rememberedChoice();
  await Promise.all([updateApp(reply), webservice.getFirmaDonem()]);
  if (isGivenUp()) return 'failed';
  const result = remembered && (await openChosenCompany(remembered, isGivenUp));
  if (isGivenUp()) return 'failed';
  // Forget the choice only if the company is surely gone. Opening another one unasked could lead to work in the wrong
  // company.
  if (result === 'gone') await storage.set('kullaniciKodu', '').catch(() => {});
  showGreeting(reply);
  if (result === 'failed') infoPanel.updatePanel(COMPANY_UNREAD, 'Warning');
  void registerForPush();
  return result === 'open' ? 'menu' : 'company';
}

/**
 * Opens a company and fiscal period that the user has chosen before, and loads the translations. Returns "open" if that
 * succeeded, "gone" if he can't choose them any more, "failed" if something couldn't be read or he has given up. The
 * caller tells him so.
 */
async function openChosenCompany(
  { firmakodu, periodKey, chosenOn }: RememberedChoice,
  isGivenUp: () => boolean,
): Promise<'open' | 'gone' | 'failed'> {
  // Fetched together with the companies, and used only if the company is still among them.
  const companySettings = fetchCompanySettings(firmakodu, { silent: true });
  const language = loadLanguage();
  const rows = await fetchCompanies();
  if (!rows || isGivenUp()) return 'failed';
  const company = rows.find(row => row.firmakodu === firmakodu);
  const period = company?.donemler.find(({ _key }) => sameKey(_key, periodKey));
  if (!company || !period) return 'gone';
  const failure = await openCompany(company, period, rows, isGivenUp, chosenOn, companySettings);
  if (failure !== undefined) return 'failed';
  await language;
  return 'open';
}

// Going on after the page was reloaded

/** What a reloaded page needs besides the login's id. */
interface ReloadState {
  uye_kodu: string;
  user_name: string;
  lang: string;
  /** Undefined if the user hasn't chosen a company yet. */
  choice?: RememberedChoice;
  screens: StoredScreen[];
}

/**
 * Stores in the browser's tab which company and screens are open, so that a reloaded page continues there. Call it
 * whenever screens have opened or closed. Does nothing on a device or without a login.
 */
export function saveReloadState(): void {
  if (Platform.OS !== 'web' || !data.session_id) return;
  const { uye_kodu, user_name, lang } = data;
  const choice = openChoice();
  const save = (screens: StoredScreen[]) =>
    credentials.reloadState.save(
      toJson({ uye_kodu, user_name, lang, choice, screens } satisfies ReloadState),
    );
  try {
    save(choice ? reloadableScreens() : []);
  } catch {
    // Without room a reloaded page continues where this was last stored.
  }
}

/** Returns whether this page was reloaded during a login. The server may have ended it meanwhile. */
export const hasLoginToContinue = (): boolean => credentials.reloadState.get() !== null;

/**
 * Continues in the login that the page had before it was reloaded. Returns "open" after opening the same company and
 * its screens again, or the choice of a company if that one is gone. Returns "login" if the server no longer knows the
 * login, "failed" if it doesn't answer: the caller shows that. Undefined if another try has begun or the user has
 * logged out.
 */
export async function continueLogin(): Promise<'open' | 'login' | 'failed' | undefined> {
  const attempt = ++latestAttempt;
  const { loginNumber } = data;
  const isGivenUp = () => attempt !== latestAttempt || loginNumber !== data.loginNumber;
  const state = parseStored<ReloadState>(credentials.reloadState.get());
  const [server, id] = (await credentials.lastLogin.get())?.split(' ') ?? [];
  if (isGivenUp()) return undefined;
  if (!state || !id || server !== serverUrl(state.uye_kodu)) return endContinuedLogin();
  const { uye_kodu, user_name, lang, choice, screens } = state;
  if (!data.session_id) {
    data.lang = lang;
    data.datalogin = { ...data.datalogin, uye_kodu, user_name };
    webservice.continueLogin(id);
  }
  const options = { silent: true, ms: SHORT_TIMEOUT_MS, checkNetwork: false };
  const ping = await webservice.call('sis_ping', withoutCompany, options);
  if (isGivenUp()) return undefined;
  if (ping.state === 'refused') return endContinuedLogin();
  if (ping.state === 'unknown') return 'failed';
  void serverKind.ensureLoaded();
  void checkForNewDay({ always: true });
  const allScreens = waitForAllScreens().catch(() => {});
  const result = choice && (await openChosenCompany(choice, isGivenUp));
  await allScreens;
  if (isGivenUp()) return undefined;
  if (result === 'failed') return 'failed';
  if (result === 'open') navigation.setRoot('Sis2100', undefined, screens);
  else navigation.setRoot('Sis2101');
  return 'open';
}

/** Forgets a login that can't be continued: clears its data in the app, and sends nothing. Returns "login". */
function endContinuedLogin(): 'login' {
  credentials.lastLogin.hideFromTab();
  webservice.stopPingLoop();
  data.setLogoutDefaultObject();
  return 'login';
}

/**
 * Gives up a login that is under way. If the server has accepted it already, ends it there and clears its data. Does
 * nothing once `login` has returned.
 */
export function cancelLogin(): void {
  latestAttempt++;
  if (!openedLogin) return;
  openedLogin = undefined;
  logoutInBackground(data.session_id);
  webservice.stopPingLoop();
  data.setLogoutDefaultObject();
}

/** Sends a logout to the server and returns the outcome. Changes nothing in the app. */
const sendLogout = (session_id: string) =>
  webservice.call(
    methods.logout,
    { ...withoutCompany, session_id },
    { silent: true, ms: LOGOUT_MS, checkNetwork: false },
  );

/** The last logout that was sent. Until it has arrived, the server takes the user for somebody else. */
let latestLogout: Promise<unknown> = Promise.resolve();
/**
 * Ends a login on the server without waiting or telling the user. Tries again every few seconds until the server has
 * answered or another member code is used.
 */
function logoutInBackground(sessionId: string): void {
  const server = serverUrl(data.uye_kodu);
  const logoutCall = trackUntilAnswered(sendLogout(sessionId));
  latestLogout = logoutCall;
  void logoutCall.then(async ({ state }) => {
    if (state !== 'unknown') return;
    await new Promise(resolve => setTimeout(resolve, LOGOUT_MS));
    if (server === serverUrl(data.uye_kodu)) logoutInBackground(sessionId);
  });
}

/**
 * Logs in to the demo company with a fixed account, which isn't stored for the next time. Returns "company" if that
 * succeeded: the caller lets the user choose one. Else "connected" if the account is in use, "outdated" if the app is
 * too old, or "failed". `endsOtherLogin` ends another login of this account.
 */
export async function loginDemo({ endsOtherLogin = false } = {}): Promise<LoginStep> {
  const attempt = ++latestAttempt;
  data.datalogin = { ...appinfo.demo, twoFactorCode: undefined };
  const outcome = await sendLoginAndRetry(endsOtherLogin, attempt);
  const refusal = stepAfterRefusal(outcome, attempt);
  if (refusal) return refusal;
  const { reply } = outcome as { reply: WsReply };
  applyLogin(reply);
  infoPanel.removeLogs();
  infoPanel.updatePanel('Demo sisteme giriş yapıldı.', 'Success');
  await updateApp(reply);
  return 'company';
}

/** Returns whether this build is new enough for the server. */
function isBuildAccepted(reply: WsReply): boolean {
  const lowest = Number(reply.mobile_version_keys?.versionCode);
  return !(lowest && appinfo.BUILD < lowest);
}

/**
 * Downloads a newer version of the app, if there is one, tells the user so, logs out and restarts with it; doesn't ask
 * him. Does nothing in a browser, or if the download fails or takes too long.
 */
const updateApp = (reply: WsReply): Promise<void> =>
  installUpdate(
    reply.mobile_version_keys?.[Platform.OS],
    () => infoPanel.updatePanel('Uygulama güncelleniyor lütfen bekleyiniz !', 'Info'),
    // A login left open would keep the user out after the restart.
    () => sendLogout(data.session_id),
  );

/** Empties the log and shows on the info bar the server's warnings, or else that the user is connected. */
function showGreeting(reply: WsReply): void {
  infoPanel.removeLogs();
  const warnings = collectTexts(reply.warnings);
  if (warnings.length) infoPanel.updatePanel(warnings.join(','), 'Warning');
  else infoPanel.updatePanel(`${data.user_name} ${translate._('kullanıcısı sisteme bağlandı.')}`, 'Success');
}

/**
 * Asks the user's permission for push messages, if that hasn't been done, and sends the device's token to the server.
 * Does nothing if he refuses; a failure isn't shown.
 */
async function registerForPush(): Promise<void> {
  try {
    const token = await requestPushToken();
    if (token) await webservice.call(methods.token, { token }, { silent: true });
  } catch {
    // Without a token the user sees new messages when the app asks for them.
  }
}

// Values stored on the device for the next login

/**
 * Reads what the login form shows at the start: the values stored on this device, "" where there are none. A browser
 * stores no password.
 */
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

/** Stores the member code on the device. Also stores user name and password if `form.remember`, else deletes them. */
async function rememberLogin(form: LoginForm): Promise<void> {
  await storage.set('uyekodu', form.uye_kodu);
  if (!form.remember) return forgetLogin();
  await storage.set('user_name', form.user_name);
  await storage.set('remember', 'true');
  await storage.set('disconnect', String(form.disconnect));
  await credentials.savePassword(form.password);
}

/** Deletes user name, password and the form's ticks from the device. The member code stays, as it names the server. */
export async function forgetLogin(): Promise<void> {
  await Promise.all([
    ...['user_name', 'remember', 'disconnect'].map(storage.remove),
    credentials.deletePassword(),
  ]);
}

const CHOICE_STORAGE_NAMES = [
  'firmaadi',
  'firmalist',
  'donemadi',
  'donemlist',
  'rememberFirmaDonemCheck',
  'dataUserName',
  'kullaniciKodu',
  'donemsecimi',
];

/** Formats a fiscal period for the choice: "[1] 2026-01-01/2026-12-31", with " *" if it is the company's default. */
export const formatPeriod = (p: PeriodRecord): string =>
  `[${p.donemkodu}] ${p.baslangictarihi}/${p.bitistarihi}${isYes(p.ontanimli) ? ' *' : ''}`;

/** A company and fiscal period, and the day on which the user has chosen them. */
export interface RememberedChoice {
  firmakodu: unknown;
  periodKey: unknown;
  chosenOn: Day;
}

/** Returns the company and fiscal period that are open now. Undefined after a login, before one is chosen. */
export const openChoice = (): RememberedChoice | undefined =>
  data.loginInfo
    ? {
        firmakodu: data.firma_kodu,
        periodKey: data.donemler.find(({ donemkodu }) => donemkodu === data.donem_kodu)?._key,
        chosenOn: data.periodChosen,
      }
    : undefined;

/** Stores company and fiscal period on the device, to be opened at this user's next login to the same server. */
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
  await Promise.all(CHOICE_STORAGE_NAMES.map((key, i) => storage.set(key, String(values[i]))));
}

/** Deletes the company and fiscal period stored for the next login. */
export async function forgetChoice(): Promise<void> {
  await Promise.all(CHOICE_STORAGE_NAMES.map(key => storage.set(key, '')));
}

/**
 * Reads from the device which company and fiscal period are opened at the next login. Undefined if there are none, or
 * if they belong to another user or server.
 */
export async function rememberedChoice(): Promise<RememberedChoice | undefined> {
  const [, company, , period, check, user, member, on] = await Promise.all(
    CHOICE_STORAGE_NAMES.map(storage.get),
  );
  if (!check || user !== data.user_name || member !== data.uye_kodu) return undefined;
  const firmakodu = parseStored<CompanyRow>(company)?.firmakodu;
  const periodKey = parseStored<PeriodRecord>(period)?._key;
  return firmakodu === undefined || periodKey === undefined
    ? undefined
    : { firmakodu, periodKey, chosenOn: on ?? '' };
}

// Company and fiscal period

/**
 * Fetches the companies that the user may open, with their fiscal periods; [] if there are none. Undefined if they
 * couldn't be read; he is told why unless `silent`.
 */
export async function fetchCompanies({ silent = false } = {}): Promise<CompanyRow[] | undefined> {
  const options = { ms: SHORT_TIMEOUT_MS, silent };
  const outcome = await webservice.call<CompanyRow[]>(methods.firmaDonem, withoutCompany, options);
  const rows = resultOf(outcome);
  if (outcome.state !== 'done' || !Array.isArray(rows)) return undefined;
  void webservice.getFirmaDonem(outcome.reply.msg);
  return rows
    .filter(Boolean)
    .map(row => ({ ...row, donemler: (row.donemler ?? []).filter(Boolean).map(withoutTimes) }));
}

/** Returns the fiscal period with days in place of timestamps. */
const withoutTimes = (period: PeriodRecord): PeriodRecord => ({
  ...period,
  baslangictarihi: String(period.baslangictarihi ?? '').slice(0, 10),
  bitistarihi: String(period.bitistarihi ?? '').slice(0, 10),
});

/** The rights on a warehouse, each with the lists of branches and warehouses that it decides about. */
const WAREHOUSE_RIGHTS = [
  ['hareket_gorebilme', 'subeListHareket', 'depoListHareket'],
  ['islem_yapabilme', 'subeListIslem', 'depoListIslem'],
  ['miktar_gorebilme', 'subeListMiktar', 'depoListMiktar'],
] as const;

/** Returns whether a right on a warehouse is given. The server sends a flag, or any value for yes. */
const hasWarehouseRight = (value: unknown): boolean => isYes(value, Boolean(value));

/** Returns a list filter for records of these branches. */
const branchFilter = (subeler: UserBranch[]): CompanyData['yetkiliSubelerJson'] => ({
  field: '_key_sis_sube',
  operator: 'IN',
  value: subeler.map(sube => keyText(sube._key)).join(','),
});

/**
 * Returns the user's branches and warehouses in a company: all of them, and for each right (see movements, work, see
 * quantities) those where he has it. Leaves out a branch where he has it in no warehouse.
 */
function branchesAndWarehouses(
  company: CompanyRow,
): Pick<
  CompanyData,
  | 'subeler'
  | 'depolar'
  | 'yetkiliSubelerJson'
  | 'yetkiliSubelerHareketJson'
  | (typeof WAREHOUSE_RIGHTS)[number][1 | 2]
> {
  const subeler = (company.subeler ?? []).flatMap((sube, i): UserBranch[] =>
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
  const withBranch = (sube: UserBranch) => sube.depolar.map(depo => ({ ...depo, subeadi: sube.subeadi }));
  const lists = WAREHOUSE_RIGHTS.map(([right, subeList, depoList]) => {
    const allowed = subeler
      .map(sube => ({ ...sube, depolar: withBranch(sube).filter(depo => hasWarehouseRight(depo[right])) }))
      .filter(sube => sube.depolar.length);
    return { [subeList]: deepCopy(allowed), [depoList]: allowed.flatMap(sube => sube.depolar) };
  });
  const byRight = Object.assign({}, ...lists) as Pick<CompanyData, (typeof WAREHOUSE_RIGHTS)[number][1 | 2]>;
  return {
    subeler,
    depolar: subeler.flatMap(withBranch),
    yetkiliSubelerJson: branchFilter(subeler),
    yetkiliSubelerHareketJson: branchFilter(byRight.subeListHareket),
    ...byRight,
  };
}

/**
 * Returns the user's default authority codes by kind of record: `{ sif: [{ key, kodu, aciklama }], malzeme: [] }`. []
 * for "sif" and "malzeme" if he has none. The server sends rows of [code, key, kind, description].
 */
function authorityCodes(rows: unknown): CompanyData['ontanimliyetkikodlari'] {
  const codes: CompanyData['ontanimliyetkikodlari'] = { sif: [], malzeme: [] };
  for (const [kodu, key, kind, aciklama] of Array.isArray(rows) ? rows.filter(Boolean) : []) {
    codes[String(kind)] ??= [];
    codes[String(kind)]!.push({ key, kodu, aciklama });
  }
  return codes;
}

/**
 * Fetches a company's parameters, the user's rights and the menu at the same time. Returns the three outcomes in this
 * order. The user is told of failures unless `silent`.
 */
const fetchCompanySettings = (
  firma_kodu: unknown,
  { silent = false } = {},
): Promise<[parameters: CallOutcome, rights: CallOutcome, menu: CallOutcome]> => {
  const fetchSetting = (method: string) =>
    webservice.call(method, { ...withoutCompany, firma_kodu }, { ms: SHORT_TIMEOUT_MS, silent });
  return Promise.all([
    fetchSetting('sis_parametreler_getir'),
    fetchSetting('sis_firma_yetki_listesi_getir'),
    fetchSetting('sis_mobile_menu_getir'),
  ]);
};

/**
 * Opens a company and fiscal period: loads parameters, rights and menu, then writes everything to `data` in one step.
 * Returns undefined if that succeeded, else the reason as a text; the former company then stays open. Shows no other
 * screen.
 */
export const openCompany = (
  company: CompanyRow,
  period: PeriodRecord,
  companies: CompanyRow[],
  isGivenUp: () => boolean,
  chosenOn = today(),
  companySettings = fetchCompanySettings(company.firmakodu),
): Promise<string | undefined> =>
  runOrShowUnreadable(
    () => applyCompany(company, period, companies, isGivenUp, chosenOn, companySettings),
    UNREADABLE_REPLY,
  );

/**
 * Waits for a company's settings and writes everything to `data` in one step. Returns undefined if that succeeded, else
 * the reason as a text, and `data` is unchanged. Shows nothing. Succeeds without the menu, which the main menu fetches
 * again.
 */
async function applyCompany(
  company: CompanyRow,
  period: PeriodRecord,
  companies: CompanyRow[],
  isGivenUp: () => boolean,
  periodChosen: Day,
  companySettings: ReturnType<typeof fetchCompanySettings>,
): Promise<string | undefined> {
  const loginNumber = data.loginNumber;
  const [parameters, rights, menu] = await companySettings;
  if (loginNumber !== data.loginNumber || isGivenUp()) return 'Vazgeçildi.';
  if (parameters.state !== 'done') return failureReason(parameters);
  if (rights.state !== 'done') return failureReason(rights);

  const next: CompanyData = createCompanyData();
  for (const name of Object.keys(next) as (keyof CompanyData)[])
    if (company[name] !== undefined && company[name] !== null)
      (next as Record<string, unknown>)[name] = company[name];
  Object.assign(data, next, branchesAndWarehouses(company), {
    firmsInfo: company,
    firma_kodu: company.firmakodu,
    firma_adi: company.firmaadi,
    donem_kodu: period.donemkodu,
    donem_adi: formatPeriod(period),
    donem_baslangic_tarihi: period.baslangictarihi,
    donem_bitis_tarihi: period.bitistarihi,
    periodChosen,
    donemler: company.donemler,
    donemlerAllData: companies,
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

// Translations

const WORDS_PER_PART = 20_000;

/**
 * Loads the translations for the user's language. Uses those stored on the device at once and newer ones later; waits
 * for the server only if none are stored. Without an answer the texts stay Turkish.
 */
export async function loadLanguage(): Promise<void> {
  const [length, lang, ...texts] = await Promise.all(
    ['@erp:DictionaryLength', '@erp:DictionaryLang', '@erp:Dictionary1', '@erp:Dictionary2'].map(storage.get),
  );
  const halves = texts.map(text => parseStored<Dictionary>(text));
  const isStored = lang === data.lang && halves.every(Boolean);
  // Without translations some messages are only codes, so the stored ones are used until the server answers.
  if (isStored) translate.setLangDictionary(Object.assign({}, ...halves));
  const newer = fetchDictionary(isStored ? Number(length) || 0 : 0);
  if (!isStored) await newer;
}

/**
 * Fetches the translations if the server has others than the `knownCount` on the device, uses them and stores them. If
 * the server refuses the language, changes to Turkish and tells the user.
 */
async function fetchDictionary(knownCount: number): Promise<void> {
  const outcome = await webservice.call<Dictionary | ''>(
    methods.ceviri,
    { adet: knownCount },
    { silent: true, ms: SHORT_TIMEOUT_MS },
  );
  if (outcome.state !== 'done') return;
  const { result, msg } = outcome.reply;
  if (result && typeof result === 'object') {
    translate.setLangDictionary(result);
    await saveDictionary(result).catch(() => storage.set('@erp:DictionaryLength', '0').catch(() => {}));
  }
  if (msg) {
    data.lang = 'tr';
    await Promise.all([storage.set('@erp:DictionaryLength', '0'), storage.set('lang', 'tr')]).catch(() => {});
    infoPanel.updatePanel(msg, 'Warning');
  }
}

/** Stores the translations on the device, in two parts. Rejects if that fails. */
async function saveDictionary(dictionary: Dictionary): Promise<void> {
  const entries = Object.entries(dictionary);
  await storage.set('@erp:Dictionary1', toJson(Object.fromEntries(entries.slice(0, WORDS_PER_PART))));
  await storage.set('@erp:Dictionary2', toJson(Object.fromEntries(entries.slice(WORDS_PER_PART))));
  await storage.set('@erp:DictionaryLang', data.lang);
  await storage.set('@erp:DictionaryLength', String(entries.length));
}

// Password and logout

/** Stores the present password on the device if the user had one stored there. */
export async function updateRememberedPassword(): Promise<void> {
  if (await credentials.getPassword())
    await credentials.savePassword(data.datalogin.password).catch(() => {});
}

/**
 * Returns whether this is the user's password, undefined if the server doesn't answer. Tries to log in with it and ends
 * that login: call it once only, as accounts are locked after a few wrong passwords.
 */
async function checkPassword(password: string): Promise<boolean | undefined> {
  const outcome = await sendLogin(false, { ms: SHORT_TIMEOUT_MS }, { ...data.datalogin, password });
  if (outcome.state === 'unknown') return undefined;
  if (outcome.state === 'done') logoutInBackground(String(outcome.reply.msg));
  return (
    outcome.state === 'done' || outcome.reply.msg === 'ALREADY_CONNECTED' || needsTwoFactorCode(outcome.reply)
  );
}

/**
 * Changes the user's password on the server and uses the new one from now on. Returns true if that surely succeeded;
 * shows the result in any case. If no answer comes, finds out by logging in with the new password.
 */
export async function changePassword(texts: {
  parolaeski: string;
  parola: string;
  parolatekrar: string;
}): Promise<boolean> {
  // The login sends it without blanks, too.
  const parola = texts.parola.trim();
  const parolaeski = texts.parolaeski.trim();
  const all = { parolaeski, parola, parolatekrar: texts.parolatekrar.trim() };
  const outcome = await webservice.call(methods.parolaDegistir, all, { ms: SHORT_TIMEOUT_MS });
  // A browser may have sent the change twice. The second one is refused, as the first has changed the password.
  const wasChangedBySameCall = async () =>
    outcome.state === 'refused' &&
    !outcome.isLoginLost &&
    parolaeski === data.datalogin.password.trim() &&
    (await checkPassword(parolaeski)) === false;
  if (mayBeCarriedOut(outcome) || (await wasChangedBySameCall())) {
    const changed = await checkPassword(parola);
    if (changed === undefined)
      infoPanel.updatePanel(
        'Şifreniz değişmiş olabilir. Sonraki girişte önce yeni şifreyi deneyin.',
        'Warning',
      );
    if (changed === false) infoPanel.updatePanel('Şifreniz değişmedi, lütfen tekrar deneyiniz.', 'Error');
    if (!changed) return false;
  } else if (outcome.state !== 'done') return false;
  data.datalogin = { ...data.datalogin, password: parola };
  await updateRememberedPassword();
  infoPanel.updatePanel(`[${data.user_name}] ${translate._('sis00264')}`, 'Success');
  return true;
}

/**
 * Clears everything about the user from the app and shows the login form, without asking him. Doesn't log out on the
 * server. Drafts of the open forms stay on the device only if `keepsDrafts`.
 */
function clearLogin({ keepsDrafts }: { keepsDrafts: boolean }): void {
  data.userGaveUpChanges = !keepsDrafts;
  credentials.lastLogin.hideFromTab();
  webservice.stopPingLoop();
  data.setLogoutDefaultObject();
  translate.setLangDictionary({});
  chat.clear();
  navigation.setRoot('Sis2102');
}

/**
 * Logs out, clears everything about the user and shows the login form at once, without asking him. Drafts of the open
 * forms are deleted. Waits for the server's answer, 5 seconds at most.
 */
export async function logout(): Promise<void> {
  logoutInBackground(data.session_id);
  infoPanel.removeLogs();
  infoPanel.updatePanel(`${data.user_name} ${translate._('kullanıcısı sistemden çıkış yaptı.')}`, 'Warning');
  clearLogin({ keepsDrafts: false });
  await latestLogout;
}

/**
 * Clears everything about the user and shows the login form, because somebody else is logged in under his name now.
 * Sends no logout and keeps drafts.
 */
export function leaveLogin(): void {
  // The message on the info bar stays. Earlier ones belong to the user who leaves.
  infoPanel.removeLogs();
  clearLogin({ keepsDrafts: true });
}

/**
 * Somebody else has logged in under this name. Shows the login form, or asks the user first if there are unsaved
 * changes.
 */
loginEvents.onTakenOver = () => {
  if (!hasAnyUnsavedChanges()) return leaveLogin();
  webservice.stopPingLoop();
  connection.change({ isTakenOver: true });
};

loginEvents.onServerAnswered = () => void checkForNewDay();

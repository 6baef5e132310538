import { Platform } from 'react-native';
import { requestPushToken } from '@/platform/push';
import { storage } from '@/platform/storage';
import { installUpdate } from '@/platform/updates';
import { appinfo } from '../appinfo';
import { serverKind } from '../backgroundData';
import { data } from '../data';
import { infoPanel } from '../infoPanel';
import { methods } from '../methods';
import { checkForNewDay } from '../newDay';
import { Observable } from '../observable';
import { translate } from '../translate';
import {
  applyLogin,
  type CallOutcome,
  collectTexts,
  logFailure,
  needsTwoFactorCode,
  runOrShowUnreadable,
  serverUrl,
  type WsReply,
  webservice,
} from '../webservice';
import { openChosenCompany, rememberedChoice } from './chosenCompany';
import { logoutInBackground, sendLoginAndRetry, sendLogout } from './loginCalls';
import { type LoginForm, rememberLogin } from './rememberedLogin';

/** Where the login form continues after an attempt to log in. */
export type LoginStep =
  /** The company stored on the device is open: show the main menu. */
  | 'menu'
  /** The user has to choose a company. */
  | 'company'
  /** The code of the user's second device is missing or wrong. */
  | 'twoFactor'
  /** The user is logged in elsewhere, and the server allows that only once. */
  | 'connected'
  /** The server needs a newer version of the app. */
  | 'outdated'
  | 'failed';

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

/**
 * Logs in, loads the user's data and opens the remembered company. Returns where the login form continues, "failed"
 * after telling the user why or if he has given up. Called again while data is being loaded, continues with the same
 * login.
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
 * Sends the login and uses it. Returns undefined if that succeeded, else where the login form continues. The user has
 * then been told why, except that he needs a newer app ("outdated").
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
  const outcome = await sendLoginAndRetry(
    form.disconnect || Boolean(form.endsOtherLogin),
    () => attempt !== latestAttempt,
  );
  const refusal = stepAfterRefusal(outcome, attempt);
  if (refusal) return refusal;
  openedLogin = (outcome as { reply: WsReply }).reply;
  applyLogin(openedLogin);
  return undefined;
}

/**
 * Returns undefined if a login has succeeded and can be used, else where the login form continues. Ends a login on the
 * server that was given up or needs a newer app. Shows nothing.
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
  void logoutInBackground(String(reply.msg));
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
  await Promise.all([updateApp(reply), webservice.sendClientProof()]);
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
 * Gives up a login that is under way. If the server has accepted it already, ends it there and clears its data. Does
 * nothing once `login` has returned.
 */
export function cancelLogin(): void {
  latestAttempt++;
  if (!openedLogin) return;
  openedLogin = undefined;
  void logoutInBackground(data.session_id);
  webservice.stopPingLoop();
  data.setLogoutDefaultObject();
}

/**
 * Logs in to the demo company with a fixed account, which isn't stored for the next time. Returns the same as `login`,
 * but opens no company: the user chooses one. `endsOtherLogin` ends another login of this account.
 */
export async function loginDemo({ endsOtherLogin = false } = {}): Promise<LoginStep> {
  const attempt = ++latestAttempt;
  data.datalogin = { ...appinfo.demo, twoFactorCode: undefined };
  const outcome = await sendLoginAndRetry(endsOtherLogin, () => attempt !== latestAttempt);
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

import { credentials } from '@/platform/credentials';
import { data } from '../data';
import { methods } from '../methods';
import { wait } from '../timeout';
import { type CallOutcome, sendLogin, serverUrl, webservice, withoutCompany } from '../webservice';

const LOGOUT_MS = 5000;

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
  while (unansweredCalls.size && Date.now() < until) await wait(100);
}

/** Sends a logout to the server and returns the outcome. Changes nothing in the app. */
export const sendLogout = (session_id: string) =>
  webservice.call(
    methods.logout,
    { ...withoutCompany, session_id },
    { silent: true, ms: LOGOUT_MS, checkNetwork: false },
  );

/** The last logout that was sent. */
let latestLogout: Promise<unknown> = Promise.resolve();

/**
 * Ends a login on the server without waiting or telling the user. Tries again every few seconds until the server has
 * answered or another member code is used; the returned promise ends with the first try.
 */
export function logoutInBackground(sessionId: string): Promise<unknown> {
  const server = serverUrl(data.uye_kodu);
  const logoutCall = trackUntilAnswered(sendLogout(sessionId));
  latestLogout = logoutCall;
  void logoutCall.then(async ({ state }) => {
    if (state !== 'unknown') return;
    await wait(LOGOUT_MS);
    if (server === serverUrl(data.uye_kodu)) void logoutInBackground(sessionId);
  });
  return logoutCall;
}

/**
 * Ends the login that this app still had when it was killed, without waiting. Does nothing if there is none, or if it
 * was on another server. A colleague's login under the same name stays.
 */
async function logoutKilledApp(): Promise<void> {
  const lastLogin = await credentials.lastLogin.get().catch(() => null);
  const [server, id] = lastLogin?.split(' ') ?? [];
  if (id && server === serverUrl(data.uye_kodu)) void logoutInBackground(id);
}

/**
 * Waits for the last logout, sends a login and returns the outcome. If the server says that the user is connected
 * already, ends old logins of this app and tries once more. `endsOtherLogin` ends any other login of his.
 */
export async function sendLoginAndRetry(
  endsOtherLogin: boolean,
  isGivenUp: () => boolean,
): Promise<CallOutcome> {
  await latestLogout;
  const outcome = await trackUntilAnswered(sendLogin(endsOtherLogin));
  const isConnected = outcome.state === 'refused' && outcome.reply.msg === 'ALREADY_CONNECTED';
  if (!isConnected || isGivenUp()) return outcome;
  await logoutKilledApp();
  if (!unansweredCalls.size) return outcome;
  await waitForUnansweredCalls();
  return isGivenUp() ? outcome : trackUntilAnswered(sendLogin(endsOtherLogin));
}

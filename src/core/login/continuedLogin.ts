import { Platform } from 'react-native';
import { credentials } from '@/platform/credentials';
import { serverKind } from '../backgroundData';
import { data } from '../data';
import { parseStored, toJson } from '../json';
import { navigation, reloadableScreens, type StoredScreen } from '../navigation';
import { checkForNewDay } from '../newDay';
import { waitForAllScreens } from '../screenRegistry';
import { SHORT_TIMEOUT_MS, serverUrl, webservice, withoutCompany } from '../webservice';
import { openChoice, openChosenCompany, type RememberedChoice } from './chosenCompany';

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

/** Counts the tries to continue. Answers to earlier ones are ignored. */
let latestTry = 0;

/**
 * Continues in the login that the page had before it was reloaded. Returns "open" after opening the same company and
 * its screens again, or the choice of a company if that one is gone. Returns "login" if the server no longer knows the
 * login, "failed" if it doesn't answer: the caller shows that. Undefined if another try has begun or the user has
 * logged out.
 */
export async function continueLogin(): Promise<'open' | 'login' | 'failed' | undefined> {
  const thisTry = ++latestTry;
  const { loginNumber } = data;
  const isGivenUp = () => thisTry !== latestTry || loginNumber !== data.loginNumber;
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

/** Forgets a login that can't be continued: clears its data in the app, and sends nothing. */
function endContinuedLogin(): 'login' {
  credentials.lastLogin.hideFromTab();
  webservice.stopPingLoop();
  data.setLogoutDefaultObject();
  return 'login';
}

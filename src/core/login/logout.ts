import { credentials } from '@/platform/credentials';
import { chat } from '../chat';
import { connection } from '../connection';
import { data } from '../data';
import { infoPanel } from '../infoPanel';
import { hasAnyUnsavedChanges, navigation } from '../navigation';
import { translate } from '../translate';
import { webservice } from '../webservice';
import { logoutInBackground } from './loginCalls';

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
  const answered = logoutInBackground(data.session_id);
  infoPanel.removeLogs();
  infoPanel.updatePanel(`${data.user_name} ${translate._('kullanıcısı sistemden çıkış yaptı.')}`, 'Warning');
  clearLogin({ keepsDrafts: false });
  await answered;
}

/**
 * Shows the login form, because somebody else is logged in under the user's name now. Sends no logout and keeps drafts.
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
export function endTakenOverLogin(): void {
  if (hasAnyUnsavedChanges()) {
    webservice.stopPingLoop();
    connection.change({ isTakenOver: true });
  } else leaveLogin();
}

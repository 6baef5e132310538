import { data } from '../data';
import { infoPanel } from '../infoPanel';
import { methods } from '../methods';
import { translate } from '../translate';
import { mayBeCarriedOut, needsTwoFactorCode, SHORT_TIMEOUT_MS, sendLogin, webservice } from '../webservice';
import { logoutInBackground } from './loginCalls';
import { updateRememberedPassword } from './rememberedLogin';

/**
 * Returns whether this is the user's password, undefined if the server doesn't answer. Tries to log in with it and ends
 * that login: call it once only, as accounts are locked after a few wrong passwords.
 */
async function checkPassword(password: string): Promise<boolean | undefined> {
  const outcome = await sendLogin(false, { ms: SHORT_TIMEOUT_MS }, { ...data.datalogin, password });
  if (outcome.state === 'unknown') return undefined;
  if (outcome.state === 'done') void logoutInBackground(String(outcome.reply.msg));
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

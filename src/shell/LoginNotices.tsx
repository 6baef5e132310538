import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { connection } from '@/core/connection';
import { fonts } from '@/core/fonts';
import { alerts, infoPanel } from '@/core/infoPanel';
import { endTakenOverLogin, leaveLogin } from '@/core/login/logout';
import { updateRememberedPassword } from '@/core/login/rememberedLogin';
import { route } from '@/core/navigation';
import { type Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { loginEvents, webservice } from '@/core/webservice';
import { askForText, askUser, DialogBox, Overlay } from '@/ui/dialogs/dialogs';
import { layers } from '@/ui/dialogs/layers';
import { isTextInputFocused } from '@/ui/fields/editing';
import { showCodeRefused } from '@/ui/scanner/codeHandling';
import { passCodeToScreen } from '@/ui/scanner/keyRouting';

/** A new login that takes less time shows no notice. */
const NOTICE_MS = 800;
const RENEWING = 'Bağlantı Tekrar Kuruluyor...';

/** Shows a notice while a new login is being made and the user waits for it. */
export const LoginNotices = () =>
  useObservable(connection, now => now.autoLogin) ? <ReloginNotice /> : null;

/**
 * Calls `run` whenever the selected part of an observable value changes, as long as the app runs. Doesn't call it at
 * once.
 */
function onChange<T, S>(cell: Observable<T>, select: (value: T) => S, run: (now: S) => void): void {
  let before = select(cell.get());
  cell.watch(() => {
    const now = select(cell.get());
    if (Object.is(now, before)) return;
    before = now;
    run(now);
  });
}

/**
 * Starts to show questions about the login and the messages in `alerts` in dialogs, whatever screen is open. Closes
 * them when the login ends. Call it once.
 */
export function startLoginNotices(): void {
  loginEvents.onTakenOver = endTakenOverLogin;
  onChange(
    connection,
    now => now.missingCredential,
    wanted => wanted && void askForCredential(wanted),
  );
  onChange(
    connection,
    now => now.isTakenOver,
    takenOver => takenOver && void askToTakeLoginBack(),
  );
  onChange(
    alerts,
    all => all[0],
    alert =>
      alert &&
      void askUser({ type: alert.alertType, title: alert.title, text: alert.subject }).then(() =>
        alerts.set(alerts.get().slice(1)),
      ),
  );
  // At the login form, close questions and messages of the former login.
  onChange(
    route,
    name => name === 'Sis2102',
    atLogin => {
      if (!atLogin) return;
      alerts.set([]);
      layers.leaveAll();
    },
  );
}

const QUESTIONS = {
  code: { title: 'Lütfen 2 adımlı güvenlik kodunu giriniz!', kind: 'digits' },
  password: {
    title: 'Oturumunuz kapandı',
    text: 'Devam etmek için parolanızı giriniz. Yazdıklarınız duruyor.',
    label: 'Parola',
    kind: 'password',
  },
} as const;

/**
 * Asks the user for the two-factor code or password that a new login needs, and logs in again with it. The dialog stays
 * open and says why if that fails. If he leaves it, the next call that isn't silent asks again. Unsaved changes stay.
 */
async function askForCredential(wanted: keyof typeof QUESTIONS): Promise<void> {
  const stillWanted = () => connection.get().missingCredential === wanted;
  const answer = await askForText({
    ...QUESTIONS[wanted],
    required: true,
    // The question can open while somebody is scanning.
    onCode: code => void (passCodeToScreen(code) || showCodeRefused(code)),
    async findProblem(text) {
      const given = wanted === 'code' ? { twoFactorCode: text } : { password: text };
      if ((await webservice.reloginWith(given)) || !stillWanted()) return undefined;
      return infoPanel.msg;
    },
  });
  // If the server needs something else now, the next question is open already.
  if (!stillWanted()) return;
  connection.change({ missingCredential: undefined });
  if (answer === undefined) return;
  showRenewed(true);
  if (wanted === 'password') await updateRememberedPassword();
}

/**
 * Tells the user that somebody else has logged in under his name, and asks whether to take the login back or leave.
 * Taking it back logs him in again, and what he has typed stays on the screen; leaving shows the login form. If he
 * closes the question, neither happens.
 */
async function askToTakeLoginBack(): Promise<void> {
  const answer = await askUser({
    type: 'Error',
    title: 'Uyarı!',
    text: 'Aynı kullanıcı adıyla başka bir kişi sisteme giriş yaptı. Kaydetmediğiniz bilgiler duruyor: oturumu geri alıp devam edebilirsiniz.',
    choices: ['Oturumu Geri Al', 'Çıkış'],
  });
  connection.change({ isTakenOver: false });
  if (answer === 'Çıkış') {
    // Let a waiting save end first, so that its draft notes that nothing was stored.
    await new Promise(resolve => setTimeout(resolve));
    leaveLogin();
  } else if (answer) showRenewed(await webservice.takeLoginBack());
}

/** Shows on the info bar that the connection is back, if it is. */
function showRenewed(done: boolean): void {
  if (done) infoPanel.updatePanel('Bağlantı yeniden sağlandı', 'Success');
}

/** Shows that a new login is being made: on the info bar while the user is typing, else in a dialog. */
function ReloginNotice() {
  const [late, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => {
      // A dialog would close the keyboard while the user is typing.
      if (isTextInputFocused()) infoPanel.updatePanel(RENEWING, 'Warning');
      else setLate(true);
    }, NOTICE_MS);
    return () => {
      clearTimeout(timer);
      infoPanel.removeMessage(RENEWING);
    };
  }, []);
  if (!late) return null;
  return (
    <Overlay title="Bağlantı Hatası" onLeave={webservice.stopWaitingForRelogin}>
      <DialogBox
        title="Bağlantı Hatası"
        color={colors.ALERTINFOBACKGROUNDCOLORS}
        buttons={[{ text: 'Ekrana Dön', onPress: webservice.stopWaitingForRelogin }]}
      >
        <View style={styles.notice}>
          <ActivityIndicator size="large" color={colors.BUTTONDARK} />
          <Text style={styles.text}>{translate._(RENEWING)}</Text>
        </View>
      </DialogBox>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  notice: { alignItems: 'center', gap: 16, paddingVertical: 12 },
  text: { fontSize: fonts.FONTSIZETEXTMODAL, color: colors.TEXTMODAL, textAlign: 'center' },
});

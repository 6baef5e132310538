import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { connection } from '@/core/connection';
import { fonts } from '@/core/fonts';
import { alerts, infoPanel } from '@/core/infoPanel';
import { leaveLogin, rememberPassword } from '@/core/login';
import { route } from '@/core/navigation';
import { type Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { askForText, askUser, DialogBox, Overlay } from '@/ui/dialogs/dialogs';
import { layers } from '@/ui/dialogs/layers';
import { isTextInputFocused } from '@/ui/fields/editing';

/** A quick re-login goes unnoticed. */
const NOTICE_MS = 800;
const RENEWING = 'Bağlantı Tekrar Kuruluyor...';

export const SessionNotices = () =>
  useObservable(connection, now => now.autoLogin) ? <ReloginNotice /> : null;

function follow<T, S>(cell: Observable<T>, read: (value: T) => S, run: (now: S) => void): void {
  let before = read(cell.get());
  cell.watch(() => {
    const now = read(cell.get());
    if (Object.is(now, before)) return;
    before = now;
    run(now);
  });
}

/** What the session has to say, whatever screen is open. Asked by no component: those can be made anew meanwhile. */
export function followSession(): void {
  follow(
    connection,
    now => now.missingCredential,
    wanted => wanted && void renewWith(wanted),
  );
  follow(
    connection,
    now => now.isTakenOver,
    takenOver => takenOver && void offerLoginBack(),
  );
  follow(
    alerts,
    all => all[0],
    alert =>
      alert &&
      void askUser({ type: alert.alertType, title: alert.title, text: alert.subject }).then(() =>
        alerts.set(alerts.get().slice(1)),
      ),
  );
  // Back at the login the session has ended: what it still wanted to say or ask is nobody's any more.
  follow(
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

/** The session has ended and the server wants more than it was told: what was typed waits behind the question. */
async function renewWith(wanted: keyof typeof QUESTIONS): Promise<void> {
  const stillWanted = () => connection.get().missingCredential === wanted;
  const answer = await askForText({
    ...QUESTIONS[wanted],
    required: true,
    async findProblem(text) {
      const given = wanted === 'code' ? { twoFactorCode: text } : { password: text };
      if ((await webservice.reloginWith(given)) || !stillWanted()) return undefined;
      return infoPanel.msg;
    },
  });
  // Otherwise the next question is open already.
  if (!stillWanted()) return;
  connection.change({ missingCredential: undefined });
  if (answer === undefined) return;
  sayRenewed(true);
  if (wanted === 'password') await rememberPassword();
}

async function offerLoginBack(): Promise<void> {
  const answer = await askUser({
    type: 'Error',
    title: 'Uyarı!',
    text: 'Aynı kullanıcı adıyla başka bir kişi sisteme giriş yaptı. Kaydetmediğiniz bilgiler duruyor: oturumu geri alıp devam edebilirsiniz.',
    choices: ['Oturumu Geri Al', 'Çıkış'],
  });
  connection.change({ isTakenOver: false });
  if (answer === 'Çıkış') {
    // A save that has waited for the answer ends first, so that the copy on the device says that it isn't stored.
    await new Promise(resolve => setTimeout(resolve));
    leaveLogin();
  } else if (answer) sayRenewed(await webservice.takeLoginBack());
}

/** In place of the reason why the user was asked. */
function sayRenewed(done: boolean): void {
  if (done) infoPanel.updatePanel('Bağlantı yeniden sağlandı', 'Success');
}

function ReloginNotice() {
  const [late, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => {
      // A dialog would take the keyboard from under the user's fingers.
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

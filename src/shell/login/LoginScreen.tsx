import { useEffect, useRef, useState } from 'react';
import {
  ActivityIndicator,
  Keyboard,
  Platform,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import { appinfo } from '@/core/appinfo';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { hasLoginToContinue } from '@/core/login/continuedLogin';
import { cancelLogin, contactServer, type LoginStep, login, loginDemo } from '@/core/login/login';
import { forgetLogin, type LoginForm, rememberedLogin } from '@/core/login/rememberedLogin';
import { navigation } from '@/core/navigation';
import { waitForAllScreens } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { sendsPasswordInTheOpen } from '@/core/webservice';
import { storage } from '@/platform/storage';
import { reloadPage } from '@/platform/updates';
import { Checkbox } from '@/shell/Checkbox';
import { ChoiceField } from '@/shell/ChoiceField';
import { Logo } from '@/shell/Logo';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { useIsJustOpened } from '@/ui/dialogs/useIsJustOpened';
import { Columns, useHasLittleHeight } from '@/ui/page/columns';
import { useRetry } from '@/ui/page/LoadingWithRetry';
import { ContinuedLogin } from './ContinuedLogin';
import { confirmDemo } from './confirmDemo';
import { LoginTextField, type TextBox } from './LoginTextField';
import { languageOf, languages, loginTexts, WELCOME } from './loginTexts';
import { openReleaseNotes, showNewReleaseNotes } from './releases';
import { askTwoFactorCode } from './twoFactor';

const EMPTY: LoginForm = { uye_kodu: '', user_name: '', password: '', remember: false, disconnect: false };

/**
 * Asks the user whether to end the other login under his name, which may be a colleague's, or his own that he never
 * closed. Returns false if he says no or leaves. Ends nothing itself.
 */
const confirmEndOtherSession = async (): Promise<boolean> => {
  const end = 'Diğer Oturumu Kapat';
  const question = { type: 'Warning', title: 'Bu kullanıcı zaten sisteme bağlı.' } as const;
  const text = 'Diğer oturum kapatılsın mı? Orada kaydedilmemiş bilgiler varsa kaybolur.';
  return (await askUser({ ...question, text, choices: [end, 'Vazgeç'] })) === end;
};

/** Tells the user to update the app. In a browser it offers to load the page again, which does that. */
async function askToUpdate(): Promise<void> {
  const choices = Platform.OS === 'web' ? ['Yenile', 'Vazgeç'] : ['Tamam'];
  const text = 'Lütfen uygulamayı güncelleyiniz!';
  if ((await askUser({ type: 'Warning', title: 'Uyarı!', text, choices })) === 'Yenile') reloadPage();
}

/** Starts to look for the server of a member code while the user fills in the other fields. */
const findServer = (uye_kodu: string) => void (uye_kodu.trim() && contactServer(uye_kodu));

/** Shows the login form. If a browser's page was reloaded during a login, continues there instead. */
export function LoginScreen() {
  const [isContinued, setContinued] = useState(hasLoginToContinue);
  return isContinued ? <ContinuedLogin onEnded={() => setContinued(false)} /> : <LoginPage />;
}

/** Shows the login form, and opens the menu or the choice of company after a login. */
function LoginPage() {
  const [form, setForm] = useState(EMPTY);
  const [lang, setLang] = useState(() => languageOf(data.lang));
  /** The answers waited for so far, with the one to come; 0 while nothing is tried. */
  const [answersAwaited, setAnswersAwaited] = useState(0);
  const busy = answersAwaited > 0;
  const [problem, setProblem] = useState('');
  const user = useRef<TextBox>(null);
  const password = useRef<TextBox>(null);
  /** An attempt that was given up or overtaken changes nothing on the screen any more. */
  const lastAttempt = useRef(0);
  /** What is being tried, to be tried anew. */
  const repeatAttempt = useRef(() => {});
  const [isLong, retry] = useRetry(answersAwaited, () => repeatAttempt.current());
  // After a double tap, the second tap would hit "Vazgeç", which replaces the login button.
  const isFirstMoment = useIsJustOpened(busy);
  const texts = loginTexts[lang];
  const isLowWindow = useHasLittleHeight();

  const changeForm = (part: Partial<LoginForm>) => setForm(before => ({ ...before, ...part }));
  /** Changes the app's language, also that of the greeting on the info bar. Stores nothing. */
  function switchLanguage(code: string) {
    const isGreeted = code !== data.lang && infoPanel.msg === translate._(WELCOME);
    data.lang = code;
    if (isGreeted) infoPanel.updatePanel(WELCOME);
    // Screen readers and hyphenation in a browser depend on it.
    if (Platform.OS === 'web') document.documentElement.lang = code;
    setLang(languageOf(code));
  }

  useEffect(() => {
    void rememberedLogin().then(({ lang: rememberedLanguage, ...remembered }) => {
      switchLanguage(rememberedLanguage);
      findServer(remembered.uye_kodu);
      // The user may have begun to type before the device answers.
      setForm(typed => ({
        ...remembered,
        uye_kodu: typed.uye_kodu || remembered.uye_kodu,
        user_name: typed.user_name || remembered.user_name,
        password: typed.password || remembered.password,
      }));
    });
    showNewReleaseNotes().catch(() => {});
    return cancelLogin;
  }, []);

  /**
   * Runs an attempt to log in, then opens the menu or the choice of company, asks for an update, or shows why it
   * failed.
   */
  async function tryLogin(attempt: (onAnswer: () => void) => Promise<LoginStep>) {
    const attemptNumber = ++lastAttempt.current;
    repeatAttempt.current = () => void tryLogin(attempt);
    Keyboard.dismiss();
    setProblem('');
    setAnswersAwaited(1);
    // The menu needs them, so they load while the server answers.
    waitForAllScreens().catch(() => {});
    const step = await attempt(
      () => attemptNumber === lastAttempt.current && setAnswersAwaited(count => count + 1),
    );
    if (attemptNumber !== lastAttempt.current) return;
    setAnswersAwaited(0);
    if (step === 'company') navigation.setRoot('Sis2101');
    else if (step === 'menu') navigation.setRoot('Sis2100');
    else if (step === 'outdated') void askToUpdate();
    else {
      const { msg } = infoPanel;
      // The message stays above the buttons, so the message bar needn't show it as well.
      if (msg) setProblem(msg);
      infoPanel.removeMessage(msg);
    }
  }

  /**
   * Logs in with what is in the form. If the server wants that, asks for a two-factor code, or whether to end another
   * login, and tries again. Does nothing while an attempt is running.
   */
  async function logIn() {
    if (busy) return;
    if (!form.uye_kodu.trim() || !form.user_name.trim())
      return void showWarningDialog('Gerekli alanları doldurun.');
    await tryLogin(async onAnswer => {
      let sent = form;
      let step = await login(sent, onAnswer);
      while (step === 'twoFactor' || step === 'connected') {
        // The question that follows says the same as the message bar.
        const { msg } = infoPanel;
        infoPanel.removeMessage(msg);
        if (step === 'connected') {
          if (!(await confirmEndOtherSession())) return 'failed';
          sent = { ...sent, endsOtherLogin: true };
        } else {
          const twoFactorCode = await askTwoFactorCode(sent.twoFactorCode && msg);
          if (!twoFactorCode) return 'failed';
          sent = { ...sent, twoFactorCode };
        }
        step = await login(sent, onAnswer);
      }
      return step;
    });
  }

  /** Logs in to the demo company if the user agrees. Does nothing while an attempt is running. */
  async function logInToDemo() {
    if (busy || !(await confirmDemo())) return;
    await tryLogin(async () => {
      const step = await loginDemo();
      return step === 'connected' && (await confirmEndOtherSession())
        ? loginDemo({ endsOtherLogin: true })
        : step;
    });
  }

  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
      <View role="form" style={[styles.form, isLowWindow && styles.wide]}>
        <Logo />
        <Columns isWide={isLowWindow}>
          <LoginTextField
            label={texts.member}
            icon="cloud"
            value={form.uye_kodu}
            onChange={uye_kodu => changeForm({ uye_kodu })}
            onSubmit={() => user.current?.focus()}
            onLeave={() => findServer(form.uye_kodu)}
            autoComplete="off"
            returnKeyType="next"
            readonly={busy}
            warning={sendsPasswordInTheOpen(form.uye_kodu) ? texts.unencrypted : undefined}
          />
          <LoginTextField
            ref={user}
            label={texts.user}
            icon="person"
            value={form.user_name}
            onChange={user_name => changeForm({ user_name })}
            onSubmit={() => password.current?.focus()}
            autoComplete="username"
            textContentType="username"
            returnKeyType="next"
            readonly={busy}
          />
          <LoginTextField
            ref={password}
            label={texts.password}
            icon="lock"
            value={form.password}
            onChange={text => changeForm({ password: text })}
            onSubmit={logIn}
            revealLabels={[texts.show, texts.hide]}
            autoComplete="current-password"
            textContentType="password"
            returnKeyType="go"
            readonly={busy}
          />
          <ChoiceField
            label={texts.language}
            icon="translate"
            options={languages}
            value={lang}
            onChange={code => {
              switchLanguage(code);
              void storage.set('lang', code).catch(() => {});
            }}
          />
        </Columns>
        <View style={styles.options}>
          <Checkbox
            label={texts.remember}
            on={form.remember}
            onPress={() => {
              changeForm({ remember: !form.remember });
              if (form.remember) void forgetLogin().catch(() => {});
            }}
          />
          <Checkbox
            label={texts.disconnect}
            on={form.disconnect}
            onPress={() => changeForm({ disconnect: !form.disconnect })}
          />
        </View>
        <Text role="alert" style={[styles.problem, isLong && styles.waiting]}>
          {isLong ? texts.waiting : problem}
        </Text>
        <View style={[styles.buttons, isFirstMoment && styles.deaf]}>
          {busy ? (
            <>
              <ActivityIndicator
                size="large"
                color={colors.BUTTONDARK}
                style={isLong ? null : styles.button}
              />
              <NuvButton
                text={texts.cancel}
                color={colors.PAGEBACKGROUNDLIGHTCOLOR}
                textColor={colors.BUTTONDARK}
                onPress={() => {
                  cancelLogin();
                  lastAttempt.current++;
                  setAnswersAwaited(0);
                }}
                style={styles.button}
              />
              {isLong ? <NuvButton text={texts.retry} onPress={retry} style={styles.button} /> : null}
            </>
          ) : (
            <>
              {appinfo.demo.uye_kodu ? (
                <NuvButton
                  text={texts.demo}
                  color={colors.PAGEBACKGROUNDLIGHTCOLOR}
                  textColor={colors.BUTTONDARK}
                  onPress={logInToDemo}
                  style={styles.button}
                />
              ) : null}
              <NuvButton
                text={texts.login}
                color={colors.ACTIONPOSITIVE}
                onPress={logIn}
                style={styles.button}
              />
            </>
          )}
        </View>
        <Pressable
          role="button"
          accessibilityHint="Sürüm Yenilikleri"
          onPress={openReleaseNotes}
          style={styles.version}
        >
          <Text style={styles.versionText}>{appinfo.VERSION}</Text>
        </Pressable>
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, justifyContent: 'center', padding: 20, paddingBottom: 40 },
  form: { width: '100%', maxWidth: 420, alignSelf: 'center' },
  wide: { maxWidth: 800 },
  options: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 12 },
  // Keeps its height without a text, so that the buttons don't move.
  problem: {
    minHeight: 28,
    color: colors.TEXTERROR,
    fontSize: fonts.FONTSIZETEXT,
    textAlign: 'center',
    paddingTop: 8,
  },
  waiting: { color: colors.TEXTDARK },
  buttons: { flexDirection: 'row', gap: 12, paddingTop: 12 },
  deaf: { pointerEvents: 'none' },
  button: { flex: 1, minHeight: 52 },
  version: {
    alignSelf: 'flex-end',
    minHeight: 44,
    minWidth: 44,
    justifyContent: 'center',
    alignItems: 'flex-end',
  },
  versionText: { fontSize: 13, color: colors.LISTGRAYDARK },
});

/*
 * A form of three password fields whose texts live in one state object, which goes whole to
 * `changePassword`. While the answer is awaited the button is disabled and the spinner shows.
 * Success pops the screen; failure leaves the typed texts in place and puts the reason in the line
 * below the button. That line also tells of a long wait, which takes precedence over a reason.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/infoPanel';
import { changePassword } from '@/core/login/password';
import { navigation, useUnsavedCheck } from '@/core/navigation';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { FieldChain } from '@/ui/fields/FieldChain';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { useLongWait } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { NuvSpinner } from '@/ui/page/NuvSpinner';

/**
 * `FIELDS` takes its names from these keys, so renaming one here makes the compiler reject the old
 * name there.
 */
const EMPTY = { parolaeski: '', parola: '', parolatekrar: '' };
/**
 * The position in this list is also the field's `order` in the chain: 0 for the current password,
 * 2 for the repetition.
 */
const FIELDS: [keyof typeof EMPTY, string][] = [
  ['parolaeski', 'Mevcut Şifre'],
  ['parola', 'Şifre'],
  ['parolatekrar', 'Şifre (Tekrar)'],
];

/** Lets the user change his password. */
export function PasswordScreen({ componentId }: { componentId: string }) {
  const [texts, setTexts] = useState(EMPTY);
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState('');
  const long = useLongWait(busy);
  // A single character in one field is enough; three empty strings give false.
  useUnsavedCheck(() => Object.values(texts).some(Boolean));

  /** Changes the password and closes the screen. If that fails, stays and shows why beside the button. */
  async function send() {
    // Otherwise the reason for the last failure would still be there during the new try.
    setProblem('');
    setBusy(true);
    const changed = await changePassword(texts);
    setBusy(false);
    if (changed) return navigation.pop(componentId);
    // The reason is shown beside the button and removed from the info bar.
    const { msg } = infoPanel;
    // State holds its own copy of the text, so the reason stays readable here until the next press
    // clears it.
    setProblem(msg);
    infoPanel.removeMessage(msg);
  }

  return (
    <View style={styles.page}>
      <NuvNavbar title="Şifre Değiştir" onBack={() => navigation.pop(componentId)} />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.form}>
        <FieldChain>
          {FIELDS.map(([name, label], order) => (
            <NuvTextInput
              key={name}
              label={label}
              kind="password"
              order={order}
              value={texts[name]}
              onChange={text => setTexts({ ...texts, [name]: text ?? '' })}
            />
          ))}
        </FieldChain>
        <NuvButton
          text={translate._('Şifre Değiştir')}
          icon="checkmark"
          disabled={busy}
          onPress={send}
          style={styles.button}
        />
        <NuvSpinner visible={busy} />
        <Text role="alert" style={[styles.waiting, problem ? styles.problem : null]}>
          {long ? translate._('Sunucu henüz yanıt vermedi.') : problem}
        </Text>
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  form: { padding: 20, width: '100%', maxWidth: 480, alignSelf: 'center' },
  button: { minHeight: 52, marginTop: 8 },
  waiting: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, textAlign: 'center' },
  problem: { color: colors.TEXTERROR, paddingTop: 12 },
});

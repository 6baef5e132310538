/*
 * A form of three password fields, kept in one state object that `changePassword` receives as it
 * is. The button is disabled until the answer is in. Success closes the screen; otherwise it stays
 * open with the texts still typed in, and this component renders no reason itself.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { navigation, useUnsaved } from '@/core/navigation';
import { changePassword } from '@/core/session';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { FieldChain } from '@/ui/fields/FieldChain';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

/**
 * Starting with empty strings, and with `onChange` turning a missing text into '', each value
 * stays a string.
 */
const EMPTY = { parolaeski: '', parola: '', parolatekrar: '' };
const FIELDS: [keyof typeof EMPTY, string][] = [
  ['parolaeski', 'Mevcut Şifre'],
  ['parola', 'Şifre'],
  ['parolatekrar', 'Şifre (Tekrar)'],
];

export function Sis4201({ componentId }: { componentId: string }) {
  const [texts, setTexts] = useState(EMPTY);
  const [busy, setBusy] = useState(false);
  // True as soon as one of the three texts isn't empty, whichever it is.
  useUnsaved(() => Object.values(texts).some(Boolean));

  async function send() {
    setBusy(true);
    const changed = await changePassword(texts);
    setBusy(false);
    // After a falsy result `texts` is untouched, so the user can correct one field and send again.
    if (changed) navigation.pop(componentId);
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
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  form: { padding: 20, width: '100%', maxWidth: 480, alignSelf: 'center' },
  button: { minHeight: 52, marginTop: 8 },
});

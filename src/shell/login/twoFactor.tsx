/*
 * Asks for a code in a dialog and hands it back through the promise of `openDialog`. The keypad
 * and the text field change the same state, so both ways of entering can be mixed. `close` ends
 * the dialog: with the code from the first button or on submit, without a value from the second.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';

const TITLE = 'Sunucu Mesajı:';
/**
 * Laid out in rows of three by `styles.key`. 'Sil' takes off the last character; a digit is
 * appended.
 */
const KEYS = ['7', '8', '9', '4', '5', '6', '1', '2', '3', '0', '', 'Sil'];

/** Asks the user for the code of his second device. `problem`: why he is asked again. Undefined if he leaves. */
export const askTwoFactorCode = (problem?: string): Promise<string | undefined> =>
  openDialog<string>(TITLE, close => <TwoFactorDialog problem={problem} close={close} />, {
    isQuestion: true,
  });

/** Shows the field for the code and a keypad. */
function TwoFactorDialog({ problem, close }: { problem?: string; close: (code?: string) => void }) {
  // Kept as text, so that leading zeros survive: '0' and then '7' gives '07'. While it is empty,
  // the first button is disabled, submitting does nothing and `problem` is shown; the first digit
  // hides the problem, and deleting everything brings it back.
  const [code, setCode] = useState('');
  return (
    <DialogBox
      title={TITLE}
      maxWidth={360}
      buttons={[
        { text: 'Giriş Yap', color: colors.ACTIONPOSITIVE, disabled: !code, onPress: () => close(code) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <Text style={styles.text}>{`${translate._('Lütfen 2FA cihazınızdaki kodu giriniz')}:`}</Text>
      <NuvTextInput
        label="Lütfen 2FA cihazınızdaki kodu giriniz"
        hideLabel
        kind="digits"
        autoFocus
        showSoftInputOnFocus={false}
        error={code ? undefined : problem}
        value={code}
        onChange={text => setCode(text ?? '')}
        onSubmit={() => code && close(code)}
      />
      <View style={styles.keys}>
        {KEYS.map((key, at) =>
          key ? (
            <NuvButton
              key={key}
              text={translate._(key)}
              color={colors.PAGEBACKGROUNDLIGHTCOLOR}
              textColor={colors.BUTTONDARK}
              onPress={() => setCode(key === 'Sil' ? code.slice(0, -1) : code + key)}
              style={styles.key}
              styleText={styles.digit}
            />
          ) : (
            <View key={at} style={styles.key} />
          ),
        )}
      </View>
    </DialogBox>
  );
}

/**
 * Three keys of 30% and two gaps of 8 fit in a row, a fourth doesn't; `flexGrow` shares out what
 * is left.
 */
const styles = StyleSheet.create({
  text: {
    fontSize: fonts.FONTSIZETEXTMODAL,
    color: colors.TEXTMODAL,
    textAlign: 'center',
    paddingBottom: 12,
  },
  keys: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, justifyContent: 'center' },
  key: { flexBasis: '30%', flexGrow: 1, minHeight: 52 },
  digit: { fontSize: 20 },
});

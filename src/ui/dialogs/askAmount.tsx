import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { decimalMark } from '@/core/numbers';
import { translate } from '@/core/translate';
import { KeyPad, padText } from '../buttons/KeyPad';
import { NuvButton } from '../buttons/NuvButton';
import { DialogBox, show } from './dialogs';

interface Wanted {
  title?: string;
  text?: string;
  value?: string;
  limit?: number | string;
  /** Under the number: what follows from it. */
  below?: (value: string) => ReactNode;
}

/** A number typed with a thumb on large keys. Undefined: it was given up. */
export const askAmount = (wanted: Wanted = {}): Promise<string | undefined> =>
  show<string>(wanted.title ?? 'Numaratör', close => <Pad {...wanted} close={close} />, { question: true });

function Pad({
  title = 'Numaratör',
  text,
  value = '0',
  limit,
  below,
  close,
}: Wanted & { close: (answer?: string) => void }) {
  const [typed, setTyped] = useState(value);
  // What was proposed gives way to the first digit.
  const [isProposed, setProposed] = useState(value !== '0');
  const type = (next: string) => {
    const key = next.slice(typed.length);
    setTyped(isProposed && key ? padText('0', `0${key}`, limit) : padText(typed, next, limit));
    setProposed(false);
  };
  return (
    <DialogBox
      title={title}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, onPress: () => close(typed) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      {text ? <Text style={styles.text}>{translate._(text)}</Text> : null}
      <View style={styles.line}>
        <Text testID="numarator" role="status" style={[styles.value, isProposed && styles.proposed]}>
          {typed.replace('.', decimalMark())}
        </Text>
        <NuvButton
          icon="close"
          testID="numarator-temizle"
          label={translate._('Temizle')}
          color={colors.ACTIONNEGATIVE}
          onPress={() => {
            setTyped('0');
            setProposed(false);
          }}
        />
      </View>
      {below?.(typed)}
      <KeyPad text={typed} onType={type} />
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  text: {
    paddingBottom: 12,
    fontSize: fonts.FONTSIZETEXTMODAL,
    textAlign: 'center',
    color: colors.TEXTMODAL,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, marginBottom: 12 },
  value: {
    flex: 1,
    minHeight: 48,
    lineHeight: 48,
    borderRadius: 8,
    fontSize: 26,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTDARK,
    backgroundColor: colors.DISABLEDBACKGROUND,
  },
  proposed: { color: colors.TEXTINFO },
});

import { type ComponentRef, type ReactNode, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { decimalMark } from '@/core/numbers';
import { translate } from '@/core/translate';
import { KeyPad, padText } from '../buttons/KeyPad';
import { NuvButton } from '../buttons/NuvButton';
import { useLowWindow } from '../page/columns';
import { DialogBox, show } from './dialogs';
import { type Shown, useNumberKeys } from './numberKeys';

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
  const [shown, setShown] = useState<Shown>({ typed: value, isProposed: value !== '0' });
  const { typed, isProposed } = shown;
  const type = (next: string) => {
    const key = next.slice(typed.length);
    const text = isProposed && key ? padText('0', `0${key}`, limit) : padText(typed, next, limit);
    setShown({ typed: text, isProposed: false });
  };
  const box = useRef<ComponentRef<typeof View>>(null);
  const isLow = useLowWindow();
  useNumberKeys({ box, shown, show: setShown, type, done: () => close(typed) });
  return (
    <DialogBox
      title={title}
      buttons={[
        { text: 'Tamam', color: colors.ACTIONPOSITIVE, onPress: () => close(typed) },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <View style={isLow && styles.beside}>
        <View style={isLow && styles.half}>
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
              onPress={() => setShown({ typed: '0', isProposed: false })}
            />
          </View>
          {below?.(typed)}
        </View>
        <View ref={box} style={isLow && styles.half}>
          <KeyPad text={typed} onType={type} />
        </View>
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  // On its side a phone shows all keys only beside the number.
  beside: { flexDirection: 'row', gap: 16 },
  half: { flex: 1 },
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

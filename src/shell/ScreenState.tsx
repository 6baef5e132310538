import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { RenewButton, useNewer } from './newRelease';

/** Something wasn't read: why, and another try where that may help. */
export function Failed({
  text,
  onRetry,
  children,
}: {
  text: string | readonly string[];
  onRetry?: () => void;
  children?: ReactNode;
}) {
  return (
    <View style={styles.center}>
      {[text].flat().map(reason => (
        <Text key={reason} role="alert" style={styles.text}>
          {translate._(reason)}
        </Text>
      ))}
      {onRetry ? <NuvButton text={translate._('Tekrar Dene')} icon="refresh" onPress={onRetry} /> : null}
      {children}
    </View>
  );
}

const PATIENCE_MS = 5000;

/** Whether one has been waiting for a while: then the user may ask anew, or turn back. */
export function useLongWait(waits = true): boolean {
  const [long, setLong] = useState(false);
  useEffect(() => {
    setLong(false);
    if (!waits) return;
    const timer = setTimeout(() => setLong(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [waits]);
  return long;
}

/** What is needed to go on. */
export function Awaited({
  text,
  onRetry,
  onGiveUp,
}: {
  text: string;
  onRetry: () => void;
  onGiveUp?: () => void;
}) {
  const long = useLongWait();
  return (
    <View style={styles.page}>
      <NuvSpinnerWithoutModal _text={text} />
      {long ? (
        <View style={styles.buttons}>
          {onGiveUp ? (
            <NuvButton
              text={translate._('Vazgeç')}
              color={colors.BUTTONLIGHT}
              textColor={colors.BUTTONDARK}
              onPress={onGiveUp}
              style={styles.button}
            />
          ) : null}
          <NuvButton
            text={translate._('Tekrar Dene')}
            icon="refresh"
            onPress={onRetry}
            style={styles.button}
          />
        </View>
      ) : null}
    </View>
  );
}

export const ScreenLoading = () => <NuvSpinnerWithoutModal />;

/** It has no bar of its own, and not every device a back key. */
export function ScreenFailed({ onRetry, onBack }: { onRetry: () => void; onBack: () => void }) {
  const isOld = useNewer();
  return (
    <Failed
      text={isOld ? ['Ekran açılamadı.', 'Uygulamanın yeni sürümü hazır.'] : 'Ekran açılamadı.'}
      onRetry={isOld ? undefined : onRetry}
    >
      {isOld ? <RenewButton /> : null}
      <NuvButton
        text={translate._('Geri')}
        color={colors.BUTTONLIGHT}
        textColor={colors.BUTTONDARK}
        onPress={onBack}
      />
    </Failed>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  buttons: { position: 'absolute', bottom: 0, left: 0, right: 0, flexDirection: 'row', gap: 12, padding: 20 },
  button: { flex: 1, minHeight: 52 },
  center: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT, textAlign: 'center' },
});

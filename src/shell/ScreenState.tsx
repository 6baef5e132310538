import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { RenewButton, useNewer } from './AppUpdate';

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
  center: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT, textAlign: 'center' },
});

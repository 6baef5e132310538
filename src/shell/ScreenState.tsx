import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';

/** Something wasn't read: why, and another try. */
export function Failed({
  text,
  onRetry,
  children,
}: {
  text: string | readonly string[];
  onRetry: () => void;
  children?: ReactNode;
}) {
  return (
    <View style={styles.center}>
      {[text].flat().map(reason => (
        <Text key={reason} role="alert" style={styles.text}>
          {translate._(reason)}
        </Text>
      ))}
      <NuvButton text={translate._('Tekrar Dene')} icon="refresh" onPress={onRetry} />
      {children}
    </View>
  );
}

export const ScreenLoading = () => <NuvSpinnerWithoutModal />;

export const ScreenFailed = ({ onRetry }: { onRetry: () => void }) => (
  <Failed text="Ekran açılamadı." onRetry={onRetry} />
);

const styles = StyleSheet.create({
  center: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT, textAlign: 'center' },
});

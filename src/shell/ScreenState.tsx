import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvSpinnerWithoutModal } from '@/ui/page/NuvSpinner';
import { UpdateButton, useUpdateAvailable } from './AppUpdate';

/** Shows why something couldn't be loaded, and a button to try again if `onRetry` is given. */
export function LoadFailure({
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

/** Shows that a screen is being loaded. */
export const ScreenLoading = () => <NuvSpinnerWithoutModal />;

/**
 * Shows that a screen couldn't be opened, with buttons to try again and to go back. If there is a newer version of the
 * app, offers that in place of another try.
 */
export function ScreenFailed({ onRetry, onBack }: { onRetry: () => void; onBack: () => void }) {
  const isOld = useUpdateAvailable();
  return (
    <LoadFailure
      text={isOld ? ['Ekran açılamadı.', 'Uygulamanın yeni sürümü hazır.'] : 'Ekran açılamadı.'}
      onRetry={isOld ? undefined : onRetry}
    >
      {isOld ? <UpdateButton /> : null}
      <NuvButton
        text={translate._('Geri')}
        color={colors.BUTTONLIGHT}
        textColor={colors.BUTTONDARK}
        onPress={onBack}
      />
    </LoadFailure>
  );
}

const styles = StyleSheet.create({
  center: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  text: { color: colors.TEXTDARK, fontSize: fonts.FONTSIZETEXT, textAlign: 'center' },
});

import { useEffect } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';

const Wheel = () => (
  <ActivityIndicator
    size="large"
    color={colors.ACTIONBUTTONCOLOR}
    accessibilityLabel={translate._('Yükleniyor')}
  />
);

export function NuvSpinner({ visible }: { visible: boolean }) {
  if (!visible) return null;
  return (
    <View style={styles.spinner}>
      <Wheel />
    </View>
  );
}

let loadingPages = 0;
/** Returns whether a page is still loading. Codes scanned for it wait until then. */
export const isPageLoading = (): boolean => loadingPages > 0;
/**
 * Makes `isPageLoading` true while the component is shown. For whatever takes the place of a page that is still
 * loading.
 */
export const useMarkPageLoading = (): void =>
  useEffect(() => {
    loadingPages++;
    return () => void loadingPages--;
  }, []);

/** Fills the page with a spinner and "Stoklar Yükleniyor ...", or with only the special text. */
export function NuvSpinnerWithoutModal({
  _text = '',
  specialText,
}: {
  _text?: string;
  specialText?: string;
}) {
  useMarkPageLoading();
  return (
    <View testID="spinner-without-modal" role="status" style={styles.page}>
      <Wheel />
      <Text style={styles.text}>
        {specialText ?? `${translate._(_text)} ${translate._('Yükleniyor')} ...`.trimStart()}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  spinner: { padding: 12, alignItems: 'center' },
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  text: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', textAlign: 'center', color: colors.BUTTONDARK },
});

/*
 * Draws a strip with a text between a cancel and a confirm button. It keeps no state: each press
 * goes straight to the caller's callback, and the strip stays until the caller stops rendering it.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { NuvButton } from '../buttons/NuvButton';

/** Shows under a picture what is about to happen to it, between a "no" and a "yes" button. */
export function ConfirmBar(p: { text: string; onNo: () => void; onYes: () => void }) {
  // `p.text` is passed untranslated, as it is translated here, once for the middle and once as the
  // label of the "yes" button.
  return (
    <View style={styles.bar}>
      <NuvButton icon="close" label={translate._('Vazgeç')} color={colors.ACTIONNEGATIVE} onPress={p.onNo} />
      <Text style={styles.text}>{translate._(p.text)}</Text>
      <NuvButton
        icon="checkmark"
        label={translate._(p.text)}
        color={colors.ACTIONPOSITIVE}
        onPress={p.onYes}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 12, backgroundColor: '#000000' },
  text: {
    flex: 1,
    textAlign: 'center',
    color: colors.TEXTLIGHT,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
  },
});

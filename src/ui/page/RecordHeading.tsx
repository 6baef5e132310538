import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';

/**
 * Shows, below a page's title, the name and code of the record that the page belongs to. Nothing if both are missing.
 */
export function RecordHeading({ title, code }: { title?: string; code?: string }) {
  if (!title && !code) return null;
  return (
    <View style={styles.line}>
      <Text style={styles.title} numberOfLines={3}>
        {title}
      </Text>
      <Text style={styles.code}>{code}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    paddingTop: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  title: { flex: 1, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  code: {
    flexShrink: 1,
    maxWidth: '50%',
    textAlign: 'right',
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.LISTGRAYDARK,
  },
});

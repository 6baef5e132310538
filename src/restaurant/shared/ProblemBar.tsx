/*
 * Translates a message and shows it as a bold, centred bar that screen readers announce as an
 * alert. A caller can keep it mounted and only change its text.
 */
import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';

/** Shows why something wasn't stored. Shows nothing for "". */
export const ProblemBar = ({ text }: { text: string }) =>
  text ? (
    <Text role="alert" style={styles.problem}>
      {translate._(text)}
    </Text>
  ) : null;

const styles = StyleSheet.create({
  problem: {
    padding: 10,
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTLIGHT,
    backgroundColor: colors.ALERTWARNINGBACKGROUND,
  },
});

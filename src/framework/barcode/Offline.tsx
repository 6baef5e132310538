import { StyleSheet, Text } from 'react-native';
import { type Cell, useCell } from '@/core/cell';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';

/** Says, while there is no connection, what becomes of codes that are read all the same. */
export const Offline = ({ offline, text }: { offline: Cell<boolean>; text: string }) =>
  useCell(offline) ? (
    <Text role="alert" style={styles.notice}>
      {translate._(text)}
    </Text>
  ) : null;

const styles = StyleSheet.create({
  notice: {
    marginHorizontal: 12,
    padding: 10,
    borderRadius: 8,
    backgroundColor: '#FFF3D6',
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTDARK,
  },
});

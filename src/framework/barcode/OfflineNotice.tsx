import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { connection } from '@/core/connection';
import { fonts } from '@/core/fonts';
import { type Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';

/**
 * Shows that there is no connection or no login, followed by `consequence`: what happens to scanned codes meanwhile.
 * Shows nothing while `isOffline` is false.
 */
export function OfflineNotice({
  isOffline,
  consequence,
}: {
  isOffline: Observable<boolean>;
  consequence: string;
}) {
  const isLoggedOut = useObservable(connection, ({ missingCredential }) => !!missingCredential);
  if (!useObservable(isOffline)) return null;
  const why = translate._(isLoggedOut ? 'Oturum kapandı.' : 'Bağlantı yok.');
  return (
    <Text role="alert" style={styles.notice}>
      {`${why} ${translate._(consequence)}`}
    </Text>
  );
}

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

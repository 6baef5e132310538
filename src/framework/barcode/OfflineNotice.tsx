import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import type { ScanCalls } from './scanCalls';

/**
 * Shows that there is no connection or no login, followed by `consequence`: what happens to scanned codes meanwhile.
 * Shows nothing while no call waits for that.
 */
export function OfflineNotice({ calls, consequence }: { calls: ScanCalls; consequence: string }) {
  const waitsFor = useObservable(calls.waitsFor);
  if (!waitsFor) return null;
  const why = translate._(waitsFor === 'login' ? 'Oturum kapandı.' : 'Bağlantı yok.');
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

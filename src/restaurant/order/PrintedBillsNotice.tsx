import { StyleSheet, Text } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import type { OpenOrder } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { billsOfPersons } from '@/restaurant/board/boardTables';

/**
 * Tells the waiter that bills were printed, and what happens to them with a new dish. Shows nothing if there are none.
 */
export function PrintedBillsNotice({ order, mayTakeBack }: { order?: OpenOrder; mayTakeBack: boolean }) {
  const persons = billsOfPersons(order).filter(mark => mark.isPrinted);
  if (!persons.length) return null;
  const who = persons.map(mark => mark.person).join(', ');
  const then = mayTakeBack
    ? 'Yeni sipariş gönderilirken hesap geri alınır.'
    : 'Yeni sipariş için önce hesap iptal edilmeli.';
  return (
    <Text role="status" style={styles.billed}>
      {`${translate._('Hesap alındı')} (${translate._('Kişi')}: ${who}). ${translate._(then)}`}
    </Text>
  );
}

const styles = StyleSheet.create({
  billed: {
    padding: 10,
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTLIGHT,
    backgroundColor: colors.ALERTWARNINGBACKGROUND,
  },
});

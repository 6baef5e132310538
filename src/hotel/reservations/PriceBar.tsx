/*
 * Draws a bar with the number of nights on the left and the total on the right, both read live
 * from the form. A single flag decides whether the total is shown in bold or a text says that it
 * hasn't been computed.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { toBigOrZero } from '@/core/numbers';
import type { Reservation } from '@/core/records/hotel';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import type { LiveForm } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';
import { isPriceCurrent } from './stayPrice';

/**
 * Shows on every page how many nights the stay has, and what it costs. Says so if the price hasn't been computed for
 * the present values.
 */
export function PriceBar({ form }: { form: LiveForm<Reservation> }) {
  // An empty or unreadable number of nights counts as 0. The price is known only if the total is
  // above 0 and still current, so a total of 0.0 shows the text, even if nothing has changed
  // since.
  const [nights, total, isPriceKnown] = useForm(form, f => [
    Number(f.values.geceleme) || 0,
    f.values.toplamodafiyatidvz,
    toBigOrZero(f.values.toplamodafiyatidvz).gt(0) && isPriceCurrent(f),
  ]);
  return (
    <View style={styles.bar}>
      <Text style={styles.text}>{`${nights} ${translate._('gece')}`}</Text>
      <Text style={[styles.text, isPriceKnown && styles.total]}>
        {isPriceKnown ? zxcommon.zxNumericEdit(total, 'yerelpara') : translate._('Fiyat hesaplanmadı')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    alignItems: 'center',
    paddingHorizontal: 16,
    paddingVertical: 8,
    backgroundColor: colors.TEXTLIGHT,
    borderBottomWidth: 1,
    borderColor: colors.BORDERCOLOR,
  },
  text: { fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
  total: { fontWeight: 'bold' },
});

import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { LiveForm } from '@/framework/form/types';
import { useForm } from '@/framework/form/useForm';
import { totals } from '@/framework/form/vouchers';
import { mustBalance } from './kinds';

/** What the lines come to: whoever types twenty of them sees what is still missing. */
export function Balance({ form }: { form: LiveForm }) {
  const { borc, alacak } = useForm(form, f => totals(f.lines('m_kalemler')));
  const rest = borc.minus(alacak);
  const open = !rest.eq(0) && mustBalance(form);
  const sums = [
    ['Borç', borc],
    ['Alacak', alacak],
    ['Fark', rest.abs()],
  ] as const;
  return (
    <View style={styles.bar}>
      {sums.map(([title, sum]) => (
        <View key={title} style={styles.sum}>
          <Text style={styles.title}>{translate._(title)}</Text>
          <Text
            style={[styles.amount, title === 'Fark' && open && styles.open]}
            numberOfLines={1}
            adjustsFontSizeToFit
          >
            {showNumber(sum.toFixed(), 2)}
          </Text>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 6,
    backgroundColor: colors.TEXTLIGHT,
  },
  sum: { flex: 1 },
  title: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
  amount: {
    fontSize: fonts.FONTSIZETEXT,
    fontWeight: 'bold',
    color: colors.TEXTDARK,
    fontVariant: ['tabular-nums'],
  },
  open: { color: colors.TEXTERROR },
});
